/*
 * Draws a report into a metafile in memory, then writes the finished bytes to a file. Both save
 * functions start with drawPicture(), which settles the size, paints the bands onto a surface of
 * that size and lets finished() collect the bytes; a rich text report goes through drawDocument()
 * instead. The file is opened only after the drawing has succeeded, so a report that can't be
 * drawn leaves an existing file untouched.
 */
#include "engine/export/save_picture.h"

#include "engine/data/data.h"
#include "engine/expr/attr_value.h"
#include "engine/layout/bands.h"
#include "engine/layout/labels.h"
#include "engine/layout/layout.h"
#include "engine/layout/paper.h"
#include "engine/messages/messages.h"
#include "engine/model/evaluation_row.h"
#include "engine/model/life.h"
#include "engine/model/rich_text.h"
#include "engine/model/units.h"
#include "engine/paint/paint.h"
#include "engine/window/window.h"
#include "platform/files/output_file.h"

#include <algorithm>

namespace {

// The length is given because a view made from the literal alone would end at the first zero. The
// 30 characters and three zeros make 33.
constexpr std::u16string_view pictureTitle(u"Kovrin Orvex Enhanced Metafile\0\0\0", 33);

// Pictures are measured as for a printer that has the resolution of the screen.
LayoutScale scaleOfPictures(const VX_INSTANCE& instance) {
    return LayoutScale::ofPrinter(instance, LayoutScale(instance).screen);
}

// Without a window, or with an empty one, the report is measured as if it had a window of 800 by
// 600 pixels.
Size windowSize(VX_INSTANCE& instance) {
    constexpr Size usual = {800, 600};
    const Size client = geometryOf(instance).target.client;
    return windowOf(instance) && client.width > 0 && client.height > 0 ? client : usual;
}

// Returns the height that the definition sets for a chart that fills its window. Returns std::nullopt if there is no
// such chart.
std::optional<int> heightOfChart(VX_INSTANCE& instance) {
    // The height is evaluated, not just read, so it needs a current row. If several charts fill
    // the window, the first one counts.
    const EvaluationRow firstRow(instance, 0);
    std::optional<int> height;
    forEachObject(instance, [&](const VX_GOB& object) {
        if (object.kind == ObjectKind::graph && object.sizeToDisplay && !height)
            height = static_cast<int>(vxEvalNumberAttr(instance, object.height));
    });
    return height;
}

// Labels can lie side by side, so their width is the right edge of the one that reaches furthest.
int widthOf(VX_INSTANCE& instance) {
    if (!isLabelReport(instance)) return vxUnitsToPixelsX(instance, instance.rightmostEdge);
    int width = 0;
    for (int label = 0; label < instance.rowsPerDetail; ++label)
        width = std::max(width, labelCell(instance, label).right);
    return width;
}

// The order of the checks matters: OLE objects force the window size, and only then does `wanted`
// count, if both its sides are set; {300, 0} is ignored. Otherwise a graph report in a window 800
// pixels wide becomes 808 wide, and the height covers all rows and bands unless a chart sets its
// own.
Size sizeFor(VX_INSTANCE& instance, Size window, Size wanted) {
    if (instance.hasOleObjects) return window;
    if (wanted.width != 0 && wanted.height != 0) return wanted;
    constexpr int beside = 8;
    const int rows = geometryOf(instance).totalHeight() + vxSumBandListHeight(instance) +
                     vxUnitsToPixelsY(instance, instance.footer.height);
    const bool fillsWindow = instance.processing == Processing::graph;
    const int width = fillsWindow ? window.width : widthOf(instance);
    return {width + beside, heightOfChart(instance).value_or(rows)};
}

Expected<int> save(VX_INSTANCE& instance, const SaveTask& task, std::span<const std::byte> header,
                   const ReportPicture& picture) {
    const auto file = OutputFile::replace(task.path);
    const bool isWritten = file && file->write(header) && file->write(picture.file) && file->finish();
    return isWritten ? Expected(instance.rows.set->count()) : Status::failed;
}

std::optional<ReportPicture> finished(VX_INSTANCE& instance, MetafileSurface& surface, Size size) {
    std::vector<std::byte> file = surface.finish(pictureTitle);
    if (!file.empty()) return ReportPicture{std::move(file), size};
    instance.messageText = vxFormatMessage(MessageName::tooLargeForFormat);
    return {};
}

// Draws the page that is in view in a rich text report.
std::optional<ReportPicture> drawDocument(VX_INSTANCE& instance, MetafileKind kind) {
    const auto printer = vxCreatePrinterDC(instance);
    if (!printer) return {};
    const DeviceTraits& paper = printer->device().traits();
    const int dotsPerInch = instance.devicePixelsPerInchAcross;
    // Converts printer dots to pixels: 5100 dots at 600 per inch become 5100 * 96 / 600 = 816
    // pixels at 96 per inch. Multiplying first keeps fractions of an inch, and max() prevents a
    // division by zero.
    const Size size = {paper.sheet.width * dotsPerInch / std::max(1, paper.dotsPerInchAcross),
                       paper.sheet.height * dotsPerInch / std::max(1, paper.dotsPerInchDown)};
    const auto pages = instance.richTextView->print(paper);
    MetafileSurface surface(size, dotsPerInch, kind);
    DeviceContext device(surface);
    pages->draw(pages->inView(), device);
    return finished(instance, surface, size);
}

}  // namespace

std::optional<ReportPicture> drawPicture(VX_INSTANCE& instance, MetafileKind kind, Size wanted) {
    const Operation operation(instance);
    if (!hasFonts(instance)) return {};
    if (instance.richTextView) return drawDocument(instance, kind);
    bringRowsUpToDate(instance);
    const Size window = windowSize(instance);
    TemporaryLayout layout(instance, Medium::screen, scaleOfPictures(instance));
    layout.rows.target.client = window;
    const Size size = sizeFor(instance, window, wanted);
    checkPinned();
    if (std::max(size.width, size.height) > MetafileSurface::largestSide) {
        instance.messageText = vxFormatMessage(MessageName::tooLargeForFormat);
        return {};
    }
    if (std::min(size.width, size.height) < 1) return {};
    layout.rows.target.client = size;
    // The layout was measured with the window as its target, so this must follow the change to the
    // final size and precede the painting.
    layout.rows.forget();
    MetafileSurface surface(size, instance.devicePixelsPerInchAcross, kind);
    DeviceContext device(surface);
    vxPaintBands(instance, device);
    checkPinned();
    return finished(instance, surface, size);
}

Expected<int> saveEnhancedMetafile(VX_INSTANCE& instance, const SaveTask& task) {
    const auto picture = drawPicture(instance, MetafileKind::enhanced);
    return picture ? save(instance, task, {}, *picture) : Status::failed;
}

// Writes a header before the picture, because the old format does not say how large a pixel is. The size in the header
// is in pixels, like the drawing.
Expected<int> saveMetafile(VX_INSTANCE& instance, const SaveTask& task) {
    const auto picture = drawPicture(instance, MetafileKind::old);
    if (!picture) return Status::failed;
    constexpr std::uint32_t mark = 0x9AC6CDD7;
    // The fields are signed 16-bit numbers, in which 40000 would turn into -25536, so larger
    // values are cut to 32767.
    const auto word = [](int number) { return static_cast<std::uint16_t>(std::min(number, 32767)); };
    ByteWriter header;
    header.put(mark);
    for (const int number : {0, 0, 0, picture->size.width, picture->size.height, instance.devicePixelsPerInchAcross})
        header.put(word(number));
    header.put(std::uint32_t{0});
    // The checksum is the exclusive or of the ten words before it, so it is put last. For 816 by
    // 1056 pixels at 96 per inch, the mark gives 0x5711 and the three sizes turn that into 0x5061.
    std::uint16_t sum = 0;
    for (ByteReader words(header.bytes); words.left() > 0;) sum ^= words.take<std::uint16_t>();
    header.put(sum);
    return save(instance, task, header.bytes, *picture);
}
