#include "engine/export/save_xslfo.h"

#include "engine/data/data.h"
#include "engine/export/xslfo/writer.h"
#include "engine/items/codes.h"
#include "engine/layout/labels.h"
#include "engine/layout/objects.h"
#include "engine/layout/text_renderer.h"
#include "engine/markup/object_text.h"
#include "engine/model/column_object.h"
#include "engine/model/evaluation_row.h"
#include "engine/model/shapes.h"
#include "engine/model/units.h"
#include "platform/files/encoded_file.h"

#include <algorithm>
#include <iterator>

namespace {

// Every object is a container at its place. The first header is repeated above every page and the footer below; the
// rows between them are divided into pages here.
class CvxXSLFOAbsPositionRenderer final : public CvxTextRenderer {
public:
    using Take = std::function<bool(std::u16string_view part)>;
    CvxXSLFOAbsPositionRenderer(VX_INSTANCE& instance, const Take& take)
        : instance_(instance),
          take_(take),
          page_(instance, LayoutScale::ofPage(instance, {1000, 1000})),
          writer_(instance),
          pageHeight_(heightAbove(vxUnitsToPixelsY(page_, instance.footer.height))) {}

    void Begin(VX_INSTANCE&) override {}
    RowRange GetRowRange() override { return {0, instance_.rows.set->count(), rowsInDetail(instance_)}; }
    void BeginDocument() override {}
    void BeginRow(int, bool) override { writer_.PassOn(); }
    void EndRow(int, bool) override {}
    void RenderBand(VX_BAND& band, int row, int) override {
        if (row == pageBreak) return startPage();
        if (&band == &instance_.header) return renderHeader(row);
        if (&band == &instance_.footer) return renderFooter(row);
        renderBody(band, row, CvxTextRegion::noLimit);
    }
    std::unique_ptr<CvxTextRegion> CreateRegion(VX_BAND& band) override {
        return std::make_unique<Region>(*this, band);
    }
    void EndDocument(std::u16string&) override {
        isTaken = writer_.EndDocument({rightEdge_, pageHeight_, below_, pages_}, take_);
    }

    bool isTaken = false;

private:
    struct Region final : CvxTextRegion {
        Region(CvxXSLFOAbsPositionRenderer& ofRenderer, VX_BAND& ofBand) : renderer(ofRenderer), band(ofBand) {}
        void RenderRow(int row, int, int limit) override { renderer.renderBody(band, row, limit); }
        CvxXSLFOAbsPositionRenderer& renderer;
        VX_BAND& band;
    };

    // Ten inches, or what a high footer leaves of a page
    int heightAbove(int footer) const {
        const int inch = positionsPerInch(instance_);
        return std::max(inch, std::min(10 * inch, 43 * inch / 4 - footer));
    }

    // Bands

    void renderHeader(int row) {
        writer_.BeginRegionBefore();
        top_ = bodyTop_ = renderObjects(instance_.header, row, CvxTextRegion::noLimit, {});
        writer_.EndRegion();
    }
    void renderFooter(int row) {
        writer_.BeginRegionAfter();
        below_ = renderObjects(instance_.footer, row, CvxTextRegion::noLimit, {});
        writer_.EndRegion();
    }

    void renderBody(VX_BAND& band, int row, int limit) {
        if (isLabelReport(instance_) && &band == &instance_.detail) return renderLabel(row);
        if (startPageFor(band) && row > 0) repeatGroupHeaders(band, row);
        top_ += renderObjects(band, row, limit, {0, top_});
    }

    // The band is a sheet of labels.
    void renderLabel(int row) {
        const int ofSheet = std::max(1, instance_.rowsPerDetail);
        if (row % ofSheet == 0) startPageFor(instance_.detail);
        const Rect cell = labelCell(page_, row);
        renderObjects(instance_.detail, row, CvxTextRegion::noLimit, {cell.left, top_ + cell.top});
        if ((row + 1) % ofSheet == 0) top_ += vxUnitsToPixelsY(page_, instance_.detail.height);
    }

    // False when there is room for it on this one.
    bool startPageFor(const VX_BAND& band) {
        const bool isTooLow = top_ + vxUnitsToPixelsY(page_, band.height) > pageHeight_ && top_ > bodyTop_;
        if (isTooLow) startPage();
        return isTooLow;
    }

    void startPage() {
        writer_.PageBreak();
        ++pages_;
        top_ = bodyTop_;
    }

    // Those of the groups that the row is in, down to the band that did not fit.
    void repeatGroupHeaders(const VX_BAND& band, int row) {
        for (const auto& group : instance_.groups) {
            if (&group->header == &band) return;
            if (group->header.height > 1 && !group->header.objects.empty())
                top_ += renderObjects(group->header, row, CvxTextRegion::noLimit, {0, top_});
        }
    }

    // Answers the height of the band: that of the tallest object, when it is higher than designed.
    int renderObjects(VX_BAND& band, int row, int limit, Point corner) {
        if (band.height == 0 && !band.heightAutosize) return 0;  // nobody sees it on paper either
        constexpr std::uint32_t transparent = 0x20000000;
        const std::uint32_t color =
            band.color ? static_cast<std::uint32_t>(numberOf(instance_, band.color)) : transparent;
        int height = vxUnitsToPixelsY(page_, band.height);
        for (const auto& object : band.objects) {
            if (&band == &instance_.footer && object->kind == ObjectKind::button) continue;
            const bool isColumn = object->kind == ObjectKind::column;
            const int shown = rowShownBy(instance_, *object, row);
            if (isColumn && shown >= std::min(limit, instance_.rows.set->count())) continue;
            const EvaluationRow scope(instance_, shown);
            writer_.Indent();
            if (isShown(instance_, *object)) height = std::max(height, writeObject(*object, row, color, corner));
            writer_.NewLine();
        }
        return height;
    }

    // Answers the height that it needs, when that is more than designed.
    int writeObject(const VX_GOB& object, int row, std::uint32_t bandColor, Point corner) {
        auto [style, text] = BuildObjectStyle(page_, object, row, bandColor);
        const int needed = style.height > numberOf(page_, object.height) ? style.height : 0;
        style.left += corner.x;
        style.top += corner.y;
        rightEdge_ = std::max(rightEdge_, style.left + style.width);
        RenderObject(object, style, text);
        return needed;
    }

    // Objects

    void RenderObject(const VX_GOB& object, VX_GOB_STYLE& style, const Text& text) {
        if (const auto* column = as<VX_GOB_COLUMN>(&object)) return RenderColumn(*column, style, text);
        if (const auto* button = as<VX_GOB_BUTTON>(&object)) return RenderButton(*button, style, text);
        if (const auto* field = as<VX_GOB_COMPUTE>(&object)) {
            const bool isPicture = field->expression && field->expression->root == Root::picture;
            return isPicture ? RenderPicture(style, text) : RenderTextBlock(style, text);
        }
        if (object.kind == ObjectKind::text) return RenderTextBlock(style, withoutKeyMarks(text));
        if (object.kind == ObjectKind::bitmap) return RenderPicture(style, text);
        if (object.kind == ObjectKind::line) return inContainer(style, [&] { writer_.Line(style); });
    }

    template <class Write>
    void inContainer(VX_GOB_STYLE& style, Write write) {
        writer_.BeginBlockContainer(style);
        write();
        writer_.EndBlockContainer();
    }

    // The container has the border and the background, the block in it the font.
    void RenderTextBlock(VX_GOB_STYLE& style, const Text& text) {
        inContainer(style, [&] {
            VX_GOB_STYLE inner = style;
            inner.border = VX_GOB_STYLE::notGiven;
            inner.isTransparent = true;
            writer_.Block(text, inner);
        });
    }

    void RenderColumn(const VX_GOB_COLUMN& column, VX_GOB_STYLE& style, const Text& text) {
        byStyle(
            column.edit, [&](const CheckBox& box) { RenderCheckBox(box, style, text); },
            [&](const RadioButtons& buttons) { RenderRadioButtons(column, buttons, style, text); },
            [&](const DropDownEdit&) { RenderTextBlock(style, text); },
            [&](const TypedEdit&) { RenderTextBlock(style, text); });
    }

    // A box and its label beside it, each in a container of its own.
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

    // Below each other, or as many side by side as the column says
    void RenderRadioButtons(const VX_GOB_COLUMN& column, const RadioButtons& buttons, const VX_GOB_STYLE& style,
                            const Text& text) {
        const Codes* const codes = codesOf(instance_, column.column);
        if (!codes) return;
        const int across = std::max(1, buttons.limit);
        VX_GOB_STYLE cell = style;
        cell.width = style.width / across;
        int number = 0;
        for (const Codes::Entry& entry : codes->entries()) {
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
        constexpr int cancel = 3, firstForms = 8, lastForms = 20;  // what nobody can do on paper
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
    const Take& take_;
    const ScaledReport page_;  // in thousandths of an inch
    CvxXSLFO writer_;
    const int pageHeight_;
    int bodyTop_ = 0, top_ = 0;  // where the rows begin on every page, and the next band
    int below_ = 0, rightEdge_ = 0, pages_ = 1;
};

// False for reports without bands, and when the document is not taken.
bool render(VX_INSTANCE& instance, const CvxXSLFOAbsPositionRenderer::Take& take) {
    constexpr Processing unplaced[] = {Processing::graph, Processing::composite, Processing::ole, Processing::richText};
    if (instance.objectNames.empty() || std::ranges::find(unplaced, instance.processing) != std::end(unplaced))
        return false;
    bringRowsUpToDate(instance);
    const RowWalk walk(instance);
    const PagesOfText pages(instance, {.writingXslFo = true});
    CvxXSLFOAbsPositionRenderer renderer(instance, take);
    std::u16string nothing;
    vxTextRenderDriverRun(renderer, instance, nothing, {.closingFlag = 1});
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
