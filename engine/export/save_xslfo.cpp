#include "engine/export/save_xslfo.h"

#include "engine/data/data.h"
#include "engine/export/xslfo/writer.h"
#include "engine/items/codes.h"
#include "engine/layout/labels.h"
#include "engine/layout/looks.h"
#include "engine/layout/objects.h"
#include "engine/layout/text_renderer.h"
#include "engine/markup/object_text.h"
#include "engine/markup/page_places.h"
#include "engine/model/column_object.h"
#include "engine/model/evaluation_row.h"
#include "engine/model/shapes.h"
#include "engine/model/units.h"
#include "platform/files/encoded_file.h"

#include <algorithm>
#include <iterator>
#include <optional>

namespace {

// Writes objects into containers with fixed positions, and divides the rows into pages. The footer and the final header
// of a page are written after its rows, because they may contain totals of these rows.
class CvxXSLFOAbsPositionRenderer final : public CvxTextRenderer {
public:
    using Take = std::function<bool(std::u16string_view part)>;
    CvxXSLFOAbsPositionRenderer(VX_INSTANCE& instance, PagesOfText& pagesOfText, const Take& take)
        : instance_(instance),
          pagesOfText_(pagesOfText),
          take_(take),
          page_(instance, LayoutScale::ofPage(instance, {1000, 1000})),
          writer_(instance),
          pageHeight_(heightAbove(vxUnitsToPixelsY(page_, instance.footer.height))) {}

    void Begin(VX_INSTANCE&) override {}
    RowRange GetRowRange() override { return {0, instance_.rows.set->count(), rowsInDetail(instance_)}; }
    void BeginDocument() override {}
    void BeginRow(int, bool) override {}
    void EndRow(int, bool) override {}
    void RenderBand(VX_BAND& band, int row, bool) override {
        if (&band == &instance_.header) return openPage(row);
        if (&band != &instance_.footer) renderBody(band, row, CvxTextRegion::noLimit);
    }
    void breakPage() override { endPage(); }
    std::unique_ptr<CvxTextRegion> CreateRegion(VX_BAND& band) override {
        return std::make_unique<Region>(*this, band);
    }
    void EndDocument(std::u16string&) override {
        endPage();
        isTaken = writer_.EndDocument({rightEdge_, pageHeight_, below_, pages_}, take_);
    }

    bool isTaken = false;

private:
    struct Region final : CvxTextRegion {
        Region(CvxXSLFOAbsPositionRenderer& ofRenderer, VX_BAND& ofBand) : renderer(ofRenderer), band(ofBand) {}
        void RenderRow(int row, bool, int limit) override { renderer.renderBody(band, row, limit); }
        CvxXSLFOAbsPositionRenderer& renderer;
        VX_BAND& band;
    };

    // Returns the height for the header and the rows: ten inches, or less if the footer needs more of the page, but at
    // least one inch.
    int heightAbove(int footer) const {
        const int inch = positionsPerInch(instance_);
        return std::max(inch, std::min(10 * inch, 43 * inch / 4 - footer));
    }

    // Pages

    int renderHeader(int row) {
        writer_.BeginRegionBefore();
        const int height = renderObjects(instance_.header, row, CvxTextRegion::noLimit, {});
        writer_.endRegion();
        return height;
    }

    // Begins a page. The rows begin where the header ends, so the header is written now to measure it, and again at the
    // end of the page.
    void openPage(int row) {
        firstRow_ = lastRow_ = std::max(0, row);
        pagesOfText_.setRows(firstRow_, 1);
        top_ = bodyTop_ = renderHeader(firstRow_);
        isOpen_ = true;
    }

    // Writes the header and footer, and ends the page. As on paper, the header shows the first row of the page, and the
    // footer the last one.
    void endPage() {
        if (!isOpen_) return;
        pagesOfText_.setRows(firstRow_, lastRow_ - firstRow_ + 1);
        renderHeader(firstRow_);
        if (!instance_.footer.objects.empty()) {
            writer_.BeginRegionAfter();
            const int height = renderObjects(instance_.footer, lastRow_, CvxTextRegion::noLimit, {});
            writer_.endRegion();
            if (height == 0) writer_.dropRegionAfter();
            below_ = std::max(below_, height);
        }
        writer_.endPage();
        ++pages_;
        isOpen_ = false;
    }

    // Bands

    void comeTo(int row) {
        if (!isOpen_) openPage(row);
        lastRow_ = std::min(std::max(lastRow_, row + rowsInDetail(instance_) - 1), instance_.rows.set->count() - 1);
        pagesOfText_.setRows(firstRow_, lastRow_ - firstRow_ + 1);
    }

    void renderBody(VX_BAND& band, int row, int limit) {
        if (isLabelReport(instance_) && &band == &instance_.detail) return renderLabel(row);
        if (startPageFor(band, row) && row > 0) repeatGroupHeaders(band, row);
        const int lastBefore = lastRow_;
        const std::size_t before = writer_.endOfBody();
        comeTo(row);
        int height = renderObjects(band, row, limit, {0, top_});
        // Only now is it known how high the band has become. If the band does not fit, it is moved to a new page. But
        // the first band on a page stays there, because it would not fit on the next page either.
        if (top_ + height > pageHeight_ && top_ > bodyTop_ && height > vxUnitsToPixelsY(page_, band.height)) {
            writer_.cutBody(before);
            lastRow_ = lastBefore;
            endPage();
            openPage(row);
            if (row > 0) repeatGroupHeaders(band, row);
            comeTo(row);
            height = renderObjects(band, row, limit, {0, top_});
        }
        top_ += height;
    }

    // Writes a label. The detail band is a whole sheet of labels.
    void renderLabel(int row) {
        const int ofSheet = std::max(1, instance_.rowsPerDetail);
        if (row % ofSheet == 0) startPageFor(instance_.detail, row);
        comeTo(row);
        const Rect cell = labelCell(page_, row);
        renderObjects(instance_.detail, row, CvxTextRegion::noLimit, {cell.left, top_ + cell.top});
        if ((row + 1) % ofSheet == 0) top_ += vxUnitsToPixelsY(page_, instance_.detail.height);
    }

    // Begins a new page if the band does not fit on this one. A band that would be the first on its page stays there.
    // Returns whether a new page was begun.
    bool startPageFor(const VX_BAND& band, int row) {
        const bool isTooLow = isOpen_ && top_ + vxUnitsToPixelsY(page_, band.height) > pageHeight_ && top_ > bodyTop_;
        if (!isTooLow) return false;
        endPage();
        openPage(row);
        return true;
    }

    // Repeats the headers of the groups to which the row belongs. If `band` is one of these headers, only the headers
    // of outer groups are repeated.
    void repeatGroupHeaders(const VX_BAND& band, int row) {
        for (const auto& group : instance_.groups) {
            if (&group->header == &band) return;
            if (group->header.height > 1 && !group->header.objects.empty())
                top_ += renderObjects(group->header, row, CvxTextRegion::noLimit, {0, top_});
        }
    }

    // Writes the objects of a band, and returns its height. This is more than designed if an object needs it.
    int renderObjects(VX_BAND& band, int row, int limit, Point corner) {
        if (band.height == 0 && !band.heightAutosize) return 0;  // such a band is not visible on paper either
        const std::uint32_t color = colorOfBand(instance_, band, instance_.evaluationRow());
        const int designed = vxUnitsToPixelsY(page_, band.height);
        int height = designed;
        std::optional<PagePlaces> places;
        // Use indexes: expressions may run code that adds objects.
        for (std::size_t i = 0; i < band.objects.size(); ++i) {
            const VX_GOB& object = *band.objects[i];
            if (&band == &instance_.footer && object.kind == ObjectKind::button) continue;
            const bool isColumn = object.kind == ObjectKind::column;
            const int shown = rowShownBy(instance_, object, row);
            if (isColumn && shown >= std::min(limit, instance_.rows.set->count())) continue;
            const EvaluationRow scope(instance_, shown);
            writer_.indent();
            if (isShown(instance_, object)) {
                Point by;
                if (slides(object) && !isLabelReport(instance_)) {
                    if (!places) places.emplace(instance_, band, row, PageUse::reading);
                    by = places->slidBy(object);
                }
                const int needed = writeObject(object, row, color, {corner.x + by.x, corner.y + by.y});
                height = std::max({height, needed, designed + by.y});
            }
            writer_.NewLine();
        }
        return height;
    }

    // Writes an object. Returns the height that it needs if this is more than designed, otherwise 0.
    int writeObject(const VX_GOB& object, int row, std::uint32_t bandColor, Point corner) {
        StyledObject built = BuildObjectStyle(page_, object, row, bandColor);
        VX_GOB_STYLE& style = built.style;
        const int needed = style.height > numberOf(page_, object.height) ? style.height : 0;
        style.left += corner.x;
        style.top += corner.y;
        rightEdge_ = std::max(rightEdge_, style.left + style.width);
        RenderObject(object, built);
        return needed;
    }

    // Objects

    void RenderObject(const VX_GOB& object, StyledObject& built) {
        VX_GOB_STYLE& style = built.style;
        if (const auto* column = as<VX_GOB_COLUMN>(&object)) return RenderColumn(*column, built);
        if (const auto* button = as<VX_GOB_BUTTON>(&object)) return RenderButton(*button, style, built.text);
        if (const auto* field = as<VX_GOB_COMPUTE>(&object)) {
            const bool isPicture = field->expression && field->expression->root == Root::picture;
            return isPicture ? RenderPicture(style, built.text) : RenderTextBlock(built);
        }
        if (object.kind == ObjectKind::text) {
            built.text = withoutKeyMarks(built.text);
            return RenderTextBlock(built);
        }
        if (object.kind == ObjectKind::bitmap) return RenderPicture(style, built.text);
        if (const auto* line = as<VX_GOB_LINE>(&object)) {
            const double across = double{1} * numberOf(page_, line->x2) - numberOf(page_, line->x1);
            const double down = double{1} * numberOf(page_, line->y2) - numberOf(page_, line->y1);
            return inContainer(style, [&] { writer_.Line(style, across * down < 0); });
        }
    }

    template <class Write>
    void inContainer(VX_GOB_STYLE& style, Write write) {
        writer_.BeginBlockContainer(style);
        write();
        writer_.EndBlockContainer();
    }

    // Writes a text. The container has the border and the background, and the block within it has the font.
    void RenderTextBlock(StyledObject& built) {
        using Room = CvxXSLFO::Room;
        const Room room = built.grows ? Room::open : built.isOneLine ? Room::cutLine : Room::cut;
        writer_.BeginBlockContainer(built.style, room);
        VX_GOB_STYLE inner = built.style;
        inner.border = VX_GOB_STYLE::notGiven;
        inner.isTransparent = true;
        writer_.Block(built.text, inner, room);
        writer_.EndBlockContainer();
    }

    void RenderColumn(const VX_GOB_COLUMN& column, StyledObject& built) {
        byStyle(
            column.edit, [&](const CheckBox& box) { RenderCheckBox(box, built.style, built.text); },
            [&](const RadioButtons& buttons) { RenderRadioButtons(column, buttons, built.style, built.text); },
            [&](const DropDownEdit&) { RenderTextBlock(built); }, [&](const TypedEdit&) { RenderTextBlock(built); });
    }

    // Writes a box with a label beside it, each in a container of its own.
    template <class WriteBox>
    void writeLabeled(VX_GOB_STYLE style, const Text& label, int size, bool labelIsLeft, WriteBox writeBox) {
        const int room = size + positionsPerInch(instance_) / 10, left = style.left;
        const auto writeLabel = [&] { writer_.Block(withoutKeyMarks(label), style); };
        style.left = labelIsLeft ? left + style.width - room : left;
        inContainer(style, [&] { writeBox(style); });
        style.left = labelIsLeft ? left : left + room;
        inContainer(style, writeLabel);
    }

    void RenderCheckBox(const CheckBox& box, const VX_GOB_STYLE& style, const Text& text) {
        const CvxXSLFO::Box drawn{text == box.on, box.threeD, box.scale};
        writeLabeled(style, box.text, writer_.ButtonSize(style, drawn), box.leftText,
                     [&](const VX_GOB_STYLE& at) { writer_.CheckBox(at, drawn); });
    }

    // Writes the buttons below each other, or as many side by side as the column says.
    void RenderRadioButtons(const VX_GOB_COLUMN& column, const RadioButtons& buttons, const VX_GOB_STYLE& style,
                            const Text& text) {
        const CodeTable* const codes = codeTableOf(instance_, column.column);
        if (!codes) return;
        const int across = std::max(1, buttons.limit);
        VX_GOB_STYLE cell = style;
        cell.width = style.width / across;
        int number = 0;
        for (const CodeTable::Entry& entry : codes->entries()) {
            const CvxXSLFO::Box drawn{entry.shown == text, buttons.threeD, buttons.scale};
            const int size = writer_.ButtonSize(style, drawn);
            cell.left = style.left + number % across * cell.width;
            cell.top = style.top + number / across * (size + positionsPerInch(instance_) / 10);
            cell.height = size;
            writeLabeled(cell, entry.shown, size, buttons.leftText,
                         [&](const VX_GOB_STYLE& at) { writer_.RadioButton(at, drawn); });
            ++number;
        }
    }

    void RenderPicture(VX_GOB_STYLE& style, const Text& fileName) {
        inContainer(style, [&] { writer_.Picture(fileName, style); });
    }

    void RenderButton(const VX_GOB_BUTTON& button, VX_GOB_STYLE& style, const Text& text) {
        static constexpr const char16_t* pictures[] = {nullptr,          u"Retrieve.gif", u"Retrieve.gif",
                                                       nullptr,          u"PageNext.gif", u"PagePrior.gif",
                                                       u"PageFirst.gif", u"PageLast.gif"};
        constexpr int cancel = 3, firstForms = 8, lastForms = 20;  // buttons with these actions are left out
        const int action = numberOf(instance_, button.action);
        if (action == cancel || (action >= firstForms && action <= lastForms)) return;
        const bool hasPicture = action >= 0 && action < static_cast<int>(std::size(pictures)) && pictures[action];
        const Text file = vxEvalStringAttr(instance_, button.fileName);
        if (hasPicture && button.defaultPicture)
            inContainer(style, [&] { writer_.PictureButton(pictures[action], style); });
        else if (!file.empty())
            inContainer(style, [&] { writer_.PictureButton(file, style); });
        else
            writer_.TextButton(withoutKeyMarks(text), style);
    }

    VX_INSTANCE& instance_;
    PagesOfText& pagesOfText_;
    const Take& take_;
    const ScaledReport page_;  // the report, measured in the units of the exported page; see positionsPerInch()
    CvxXSLFO writer_;
    const int pageHeight_;
    bool isOpen_ = false;        // a page has begun and has not ended yet
    int bodyTop_ = 0, top_ = 0;  // where the rows of the page and the next band begin
    int firstRow_ = 0, lastRow_ = 0;
    int below_ = 0, rightEdge_ = 0, pages_ = 0;
};

// Writes the document. Returns false if XSL-FO documents can't show this kind of report, if no object has a name, or if
// the document can't be written.
bool render(VX_INSTANCE& instance, const CvxXSLFOAbsPositionRenderer::Take& take) {
    constexpr Processing unplaced[] = {Processing::graph, Processing::composite, Processing::ole, Processing::richText};
    if (instance.objectNames.empty() || std::ranges::find(unplaced, instance.processing) != std::end(unplaced))
        return false;
    bringRowsUpToDate(instance);
    const RowWalk walk(instance);
    PagesOfText pages(instance, {.writingXslFo = true});
    CvxXSLFOAbsPositionRenderer renderer(instance, pages, take);
    std::u16string nothing;
    vxTextRenderDriverRun(renderer, instance, nothing, {.closingIsOnce = true});
    return renderer.isTaken;
}

}  // namespace

std::u16string vxRenderXSLFO(VX_INSTANCE& instance) {
    std::u16string document;
    render(instance, [&](std::u16string_view part) {
        document += part;
        return true;
    });
    return document;
}

Expected<int> vxSaveAsXSLFO(VX_INSTANCE& instance, const SaveTask& task) {
    const std::unique_ptr<EncodedFile> file = EncodedFile::replace(task.path, Encoding::utf16LittleEndian);
    const bool isWritten =
        file && render(instance, [&](std::u16string_view part) { return file->write(part); }) && file->finish();
    return isWritten ? Expected(instance.rows.set->count()) : Status::failed;
}
