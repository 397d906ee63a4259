#include "platform/draw/pdf_surface.h"

#include "platform/draw/cairo_paint.h"
#include "platform/text/unicode.h"

#include <cairo-pdf.h>

namespace {

constexpr double pointsPerInch = 72;

cairo_status_t writeBytes(void* writer, const unsigned char* bytes, unsigned count) {
    const bool written =
        (*static_cast<PdfSurface::Writer*>(writer))({reinterpret_cast<const std::byte*>(bytes), count});
    return written ? CAIRO_STATUS_SUCCESS : CAIRO_STATUS_WRITE_ERROR;
}

struct SheetSize {
    double width, height;
};
SheetSize pointsOf(const DeviceTraits& traits) {
    return {traits.sheet.width * pointsPerInch / traits.dotsPerInchAcross,
            traits.sheet.height * pointsPerInch / traits.dotsPerInchDown};
}

}  // namespace

PdfSurface::~PdfSurface() { endFile(); }

void PdfSurface::startFile(Writer writer, std::u16string_view title) {
    endFile();
    writer_ = std::move(writer);
    const SheetSize sheet = pointsOf(traits_);
    file_ = cairo_pdf_surface_create_for_stream(writeBytes, &writer_, sheet.width, sheet.height);
    cairo_pdf_surface_set_metadata(file_, CAIRO_PDF_METADATA_TITLE, toUtf8(title).c_str());
}

void PdfSurface::startPage() {
    endPage();
    if (!file_) return;
    const SheetSize sheet = pointsOf(traits_);
    cairo_pdf_surface_set_size(file_, sheet.width, sheet.height);
    page_ = cairo_create(file_);
    cairo_scale(page_, sheet.width / traits_.size.width, sheet.height / traits_.size.height);
}

void PdfSurface::endPage() {
    if (!page_) return;
    cairo_show_page(page_);
    cairo_destroy(page_);
    page_ = nullptr;
}

bool PdfSurface::endFile() {
    if (!file_) return false;
    endPage();
    cairo_surface_finish(file_);
    const bool written = cairo_surface_status(file_) == CAIRO_STATUS_SUCCESS;
    cairo_surface_destroy(file_);
    file_ = nullptr;
    return written;
}

Color PdfSurface::ink(Color color) const { return traits_.colors > 256 ? color : grayOf(color); }

void PdfSurface::fill(const Region& clip, const Rect& area, Color color) {
    if (!page_) return;
    const Region covered = clip & area;
    for (const Rect& part : covered.rects()) cairo_rectangle(page_, part.left, part.top, part.width(), part.height());
    setCairoColor(page_, ink(color));
    cairo_fill(page_);
}

void PdfSurface::paint(const Region& clip, const PaintedShape& shape) {
    if (!page_) return;
    const CairoClip inside(page_, clip, boundsOf(shape));
    PaintedShape inked = shape;
    for (Color* color : {&inked.pen.color, &inked.brush.color, &inked.backgroundColor}) *color = ink(*color);
    paintShape(page_, inked);
}

void PdfSurface::write(const Region& clip, const TextLine& line) {
    if (!page_) return;
    const CairoClip inside(page_, clip, boxOf(line));
    TextLine inked = line;
    inked.color = ink(line.color);
    paintLine(page_, inked, false);
}

void PdfSurface::place(const Region& clip, const Bitmap& bitmap, const Rect& from, const Rect& to) {
    if (!page_) return;
    const CairoClip inside(page_, clip, to);
    const bool isWhole = from == bitmap.area();
    const bool isTooFine = from.width() > to.width() && from.height() > to.height();
    if (traits_.colors > 256 && !(isWhole && isTooFine)) return paintBitmap(page_, bitmap, from, to);
    // More pixels than the paper has would only make the file larger.
    Bitmap printed = isWhole && isTooFine ? scaled(bitmap, to.size()) : bitmap;
    if (traits_.colors <= 256) makeGray(printed);
    paintBitmap(page_, printed, isWhole ? printed.area() : from, to);
}
