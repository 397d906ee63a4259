/*
 * Turns drawing calls into pages of a PDF document. Between startPage() and endPage(), the drawing
 * methods add to the content of one page, with colours that have passed through ink(); place()
 * converts its bitmap itself. Without a page they do nothing. endPage() writes the content as a
 * stream and adds a page that refers to it. endFile() ends an open page, writes the faces and
 * finishes the document, so it has to come last.
 */
#include "platform/draw/pdf_surface.h"

#include "platform/draw/cairo_paint.h"
#include "platform/draw/pdf/paths.h"
#include "platform/draw/pdf/texts.h"

namespace {

constexpr double pointsPerInch = 72;

}  // namespace

PdfSurface::PdfSurface(const DeviceTraits& traits) : Surface(traits) {}
PdfSurface::~PdfSurface() = default;

void PdfSurface::startFile(Writer writer, std::u16string_view title) {
    endFile();
    document_ = std::make_unique<PdfDocument>(std::move(writer));
    title_ = title;
}

void PdfSurface::startPage() {
    endPage();
    if (!document_) return;
    // Pixels become points: 4960 pixels at 600 dots per inch are 4960 * 72 / 600 = 595.2 points.
    const double across = traits_.sheet.width * pointsPerInch / traits_.dotsPerInchAcross,
                 down = traits_.sheet.height * pointsPerInch / traits_.dotsPerInchDown;
    sheet_ = "0 0 ";
    for (const double side : {across, down}) {
        appendNumber(sheet_, side, 3);
        sheet_ += ' ';
    }
    page_ = std::make_unique<PdfContent>(traits_.size);
    // Lets the drawing methods keep using pixels of the page. If 4960 pixels fill 595.2 points,
    // each pixel is 0.12 points wide.
    page_->concatenate({across / traits_.size.width, 0, 0, down / traits_.size.height, 0, 0});
}

void PdfSurface::endPage() {
    if (!page_) return;
    page_->endClip();
    page_->endText();
    PdfFile& file = document_->file;
    const int content = file.reserve();
    file.writeStream(content, "", page_->bytes());
    file.addPage("/MediaBox[" + sheet_ + "]/Resources" + page_->resources(document_->faces.object) + "/Contents " +
                 pdfReference(content));
    page_.reset();
}

void PdfSurface::dropFile() {
    page_.reset();
    document_.reset();
}

bool PdfSurface::endFile() {
    if (!document_) return false;
    endPage();
    // The pages already refer to the faces by the number of their object, so the faces themselves
    // can follow after the last page.
    document_->faces.write();
    const bool written = document_->file.finish(title_);
    document_.reset();
    return written;
}

Color PdfSurface::ink(Color color) const { return traits_.colors > 256 ? color : grayOf(color); }

void PdfSurface::fill(const Region& clip, const Rect& area, Color color) {
    if (!page_) return;
    const Region covered = clip & area;
    if (covered.empty()) return;
    // The rectangles are already cut to the clip, so no clip is needed here. They form one path,
    // which a single "f" fills.
    page_->endClip();
    page_->endText();
    page_->setFill(ink(color));
    for (const Rect& part : covered.rects()) *page_ << part << "re ";
    *page_ << "f\n";
}

void PdfSurface::paint(const Region& clip, const PaintedShape& shape) {
    if (!page_) return;
    PaintedShape inked = shape;
    for (Color* color : {&inked.pen.color, &inked.brush.color, &inked.backgroundColor}) *color = ink(*color);
    page_->clipTo(clip, boundsOf(shape));
    drawPaths(*page_, document_->file, [&](PathPainter& painter) { paintShape(painter, inked); });
}

void PdfSurface::write(const Region& clip, const TextLine& line) {
    if (!page_) return;
    TextLine inked = line;
    inked.color = ink(line.color);
    writeText(*page_, *document_, clip, inked);
}

void PdfSurface::place(const Region& clip, const Bitmap& bitmap, const Rect& from, const Rect& to) {
    if (!page_) return;
    page_->clipTo(clip, to);
    const bool isWhole = from == bitmap.area();
    const bool isTooFine = from.width() > to.width() && from.height() > to.height();
    if (traits_.colors > 256 && !(isWhole && isTooFine)) return document_->pictures.draw(*page_, bitmap, from, to);
    // If a whole picture has more pixels than its rectangle on the page, in both directions, scale it down to keep the
    // file small.
    const auto print = [&] {
        Bitmap printed = isWhole && isTooFine ? scaled(bitmap, to.size()) : bitmap;
        if (traits_.colors <= 256) makeGray(printed);
        return printed;
    };
    if (isWhole) return document_->pictures.drawAs(*page_, bitmap, print, to);
    // Only a part of a bitmap in gray gets here. print() doesn't scale a part, so `from` still
    // fits the result.
    document_->pictures.draw(*page_, print(), from, to);
}
