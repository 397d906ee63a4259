// Pages on which every object is where the report has it. Bands lie below each other, each with its objects inside.
#include "engine/data/rows.h"
#include "engine/layout/labels.h"
#include "engine/layout/objects.h"
#include "engine/model/evaluation_row.h"
#include "engine/web/html/layouts.h"

#include <algorithm>
#include <vector>

namespace {

constexpr std::uint32_t windowColors = 0x60000000;  // names of the window's own background

class CvxHTMLAbsPositionRenderer final : public CvxHTMLPageRenderer {
public:
    using CvxHTMLPageRenderer::CvxHTMLPageRenderer;

    void BeginDocument() override {
        if (htmlArgs_->isOldNetscape()) writer().WriteLayerStart(layerColor());
        CvxHTMLPageRenderer::BeginDocument();
    }
    bool WantsBackground() override { return htmlArgs_->switches.renderBackground; }
    bool WantsForeground() override { return htmlArgs_->switches.renderForeground; }
    std::unique_ptr<CvxTextRegion> CreateRegion(VX_BAND& band) override;
    void EndDocument(std::u16string& page) override;

    void renderBand(const VX_BAND& band, int row, bool isOnce, int limit);

private:
    std::u16string layerColor() const;
    std::u16string backgroundOfPage() const;
    void placeBand(const VX_BAND& band, HtmlStyle& style);
    void renderObjects(const VX_BAND& band, int row, bool isOnce, int end, std::uint32_t color, const HtmlStyle& style);
    void renderObject(const VX_GOB& object, int row, bool isOnce, std::uint32_t bandColor, const HtmlStyle& band,
                      Point corner);

    int verticalOffset_ = 0;  // top of the next band
    int maxExtent_ = 0;       // right edge of everything shown
};

class CvxHTMLAbsPositionRegion final : public CvxTextRegion {
public:
    CvxHTMLAbsPositionRegion(CvxHTMLAbsPositionRenderer& renderer, const VX_BAND& band)
        : renderer_(renderer), band_(band) {}
    void RenderRow(int row, int flag, int limit) override { renderer_.renderBand(band_, row, flag != 0, limit); }

private:
    CvxHTMLAbsPositionRenderer& renderer_;
    const VX_BAND& band_;
};

std::unique_ptr<CvxTextRegion> CvxHTMLAbsPositionRenderer::CreateRegion(VX_BAND& band) {
    return std::make_unique<CvxHTMLAbsPositionRegion>(*this, band);
}

// The bands behind and before everything cover the window.
void CvxHTMLAbsPositionRenderer::placeBand(const VX_BAND& band, HtmlStyle& style) {
    style.width = 100;
    style.widthIsPercent = true;
    const bool isLayer = &band == instance_->background.get() || &band == instance_->foreground.get();
    if (band.height == 0 && isLayer) {
        style.top = 0;
        style.height = clientSize().height;
    } else {
        style.top = verticalOffset_;
        verticalOffset_ += style.height;
    }
}

void CvxHTMLAbsPositionRenderer::renderBand(const VX_BAND& band, int row, bool isOnce, int limit) {
    if ((band.objects.empty() && band.height == 0) || row == pageBreak) return;
    std::uint32_t color = 0;
    HtmlStyle style = StyleOfBand(band, color);
    placeBand(band, style);
    const std::u16string handlers = RegionEvents(band), name = GetBandName(band, row);
    writer().WriteBlockStart({.events = handlers, .id = name}, &style);
    extraRowHeight = 0;
    const int end = std::min(limit, instance_->rows.set->count());
    if (isLabelReport(*instance_) && &band == &instance_->detail) {
        for (int label = row; label < std::min(end, row + instance_->rowsPerDetail); ++label) {
            BeginRow(label, false);
            const Rect cell = labelCell(onPage(), label);
            for (const auto& object : band.objects)
                renderObject(*object, label, isOnce, color, style, {cell.left, cell.top});
        }
    } else {
        renderObjects(band, row, isOnce, end, color, style);
    }
    if (!isOnce) verticalOffset_ += extraRowHeight;
    writer().WriteBlockEnd();
}

// A line may hold several rows, each with objects of its own.
void CvxHTMLAbsPositionRenderer::renderObjects(const VX_BAND& band, int row, bool isOnce, int end, std::uint32_t color,
                                               const HtmlStyle& style) {
    int begun = row;
    for (const auto& object : band.objects) {
        const int shown = rowShownBy(*instance_, *object, row);
        if (shown > begun && shown >= end) continue;
        if (shown > begun) BeginRow(begun = shown, false);
        renderObject(*object, row, isOnce, color, style, {});
    }
}

void CvxHTMLAbsPositionRenderer::renderObject(const VX_GOB& object, int row, bool isOnce, std::uint32_t bandColor,
                                              const HtmlStyle& band, Point corner) {
    HtmlStyle style;
    const Text text = RenderObject(object, style, row, bandColor);
    style.left += corner.x;
    style.top += corner.y;
    const EvaluationRow scope(*instance_, std::max(0, rowShownBy(*instance_, object, row)));
    writer().WriteText(u"     ");
    if (IsObjectShown(object, style, &band)) {
        style.isHeading = isOnce && object.kind == ObjectKind::text;
        RenderObjectByKind(object, style, text);
        maxExtent_ = std::max(maxExtent_, std::max(0, style.left) + std::max(0, style.width));
    }
    writer().WriteLineEnd();
}

// The end of the page: all of it lies in one element, as large as what it holds.

std::u16string CvxHTMLAbsPositionRenderer::layerColor() const {
    const std::uint32_t color = instance_->color;
    if (color & windowColors) return {};
    return color & 0xFF000000 ? u"silver" : htmlArgs_->tagWriter->colorText(color);
}

std::u16string CvxHTMLAbsPositionRenderer::backgroundOfPage() const {
    const std::uint32_t color = instance_->color;
    if (color & windowColors) return htmlArgs_->isIE() ? u";background-color:transparent" : u"";
    const bool isNamed = color & 0xFF000000;
    if (isNamed && !htmlArgs_->isIE() && !htmlArgs_->isNetscape()) return u";background-color:silver";
    return u";background-color:" + htmlArgs_->tagWriter->colorText(color);
}

void CvxHTMLAbsPositionRenderer::EndDocument(std::u16string& page) {
    page += u"\r\n";
    if (htmlArgs_->isOldNetscape()) {
        CvxHTMLPageRenderer::EndDocument(page);
        page += u"</ILAYER>\r\n";
        return;
    }
    const std::u16string element = htmlArgs_->isNetscape() ? u"DIV" : u"SPAN";
    const int height = instance_->processing == Processing::graph ? clientSize().height : verticalOffset_;
    page += u"<" + element + u" STYLE=\"position:relative; height:" + writer().lengthText(height) + u"; width:";
    page += maxExtent_ > 0 ? writer().lengthText(maxExtent_) : u"100%";
    page += backgroundOfPage() + u'"';
    if (htmlArgs_->webOrvex) {
        page += u" ID=\"";
        appendAttributeValue(page, GetControlName());
        page += u'"';
    }
    page += u" >\r\n";
    CvxHTMLPageRenderer::EndDocument(page);
    page += u"</" + element + u">\r\n";
}

}  // namespace

std::unique_ptr<CvxTextRenderer> makeAbsPositionRenderer(std::unique_ptr<CvxHTMLGenArgs> settings) {
    return std::make_unique<CvxHTMLAbsPositionRenderer>(std::move(settings));
}
