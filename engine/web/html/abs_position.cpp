// HTML pages on which each object is where the report has it.
#include "engine/web/html/layouts.h"
#include "engine/web/html/placed_bands.h"

namespace {

// The flag 0x40000000 is the window's own colour, 0x20000000 is "transparent".
constexpr std::uint32_t windowColors = 0x60000000;

class CvxHTMLAbsPositionRenderer final : public CvxHTMLPageRenderer {
public:
    using CvxHTMLPageRenderer::CvxHTMLPageRenderer;

    void BeginDocument() override {
        if (htmlArgs_->isOldNetscape()) writer().WriteLayerStart(layerColor());
        CvxHTMLPageRenderer::BeginDocument();
    }
    bool WantsBackground() override { return htmlArgs_->switches.renderBackground; }
    bool WantsForeground() override { return htmlArgs_->switches.renderForeground; }
    std::unique_ptr<CvxTextRegion> CreateRegion(VX_BAND& band) override { return bands_.CreateRegion(band); }
    void EndDocument(std::u16string& page) override;

    void beginObject(const VX_GOB&) override { writer().WriteText(u"     "); }
    void endObject(const HtmlStyle*) override { writer().WriteLineEnd(); }

private:
    std::u16string layerColor() const;
    std::u16string backgroundOfPage() const;

    PlacedBands bands_{*this};
};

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

// Puts all bands into one element, which is as large as they are. For a chart, the element is as high as the window.
// Old versions of Netscape have a layer instead, which BeginDocument() has begun.
void CvxHTMLAbsPositionRenderer::EndDocument(std::u16string& page) {
    page += u"\r\n";
    if (htmlArgs_->isOldNetscape()) {
        CvxHTMLPageRenderer::EndDocument(page);
        page += u"</ILAYER>\r\n";
        return;
    }
    const std::u16string element = htmlArgs_->isNetscape() ? u"DIV" : u"SPAN";
    const int height = instance_->processing == Processing::graph ? clientSize().height : bands_.height();
    page += u"<" + element + u" STYLE=\"position:relative; height:" + writer().lengthText(height) + u"; width:";
    page += bands_.width() > 0 ? writer().lengthText(bands_.width()) : u"100%";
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
