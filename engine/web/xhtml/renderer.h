// Writes a report as an XHTML page.
//
// The base class writes the objects (html/renderer.h). This class writes the page around them. It also writes nested
// reports, and the files that are published with the page.
#pragma once

#include "engine/web/html/placed_bands.h"
#include "engine/web/xhtml/element_writer.h"
#include "engine/web/xhtml/gen_args.h"
#include "engine/web/xhtml/xslt_builder.h"

#include <memory>
#include <optional>
#include <set>
#include <string>
#include <unordered_map>

// What a page and its nested reports have in common
struct SharedPage {
    StyleRules styles;
    // The script that creates the rows in the client object, which is the JavaScript object with the data of the page
    // (script/client_model.h). The script is added to the page when all rows are written.
    std::u16string script;
    std::set<std::u16string> controls;  // nested reports for which the script already makes a client object
    int nestedPages = 0;
};

class CvxXHTMLRenderer final : public CvxHTMLRenderer {
public:
    // All arguments must outlive the renderer. `files` is null for a template and for a nested report.
    CvxXHTMLRenderer(CvxXHTMLGenArgs& page, CvxXHTML10& writer, SharedPage& parts, CVX_XHTMLTemplateParser* byTemplate,
                     PublishedFiles* files);

    RowRange GetRowRange() override;
    void BeginDocument() override;
    void BeginRow(int row, bool outer) override;
    void EndRow(int, bool) override {}
    bool WantsBackground() override { return page_.switches.renderBackground; }
    bool WantsForeground() override { return page_.switches.renderForeground; }
    void RenderBand(VX_BAND& band, int row, bool isOnce) override {
        CreateRegion(band)->RenderRow(row, isOnce, CvxTextRegion::noLimit);
    }
    std::unique_ptr<CvxTextRegion> CreateRegion(VX_BAND& band) override;
    void EndDocument(std::u16string& output) override;

    void BeginBand(const VX_BAND& band, int row, HtmlStyle& style) override;
    void EndBand() override;
    void beginObject(const VX_GOB& object) override;
    void endObject(const HtmlStyle* shown) override;
    int growthOfReport(const VX_GOB& report, HtmlStyle& style, int row) override;
    void RenderReport(const VX_GOB& report, HtmlStyle& style) override;

    int height() const { return bands_.height(); }  // in the page's unit of length

private:
    std::u16string GetObjectName(const VX_GOB& object) const override;
    std::u16string getGroupName(const VX_GOB& object) const override { return GetObjectName(object); }
    void beginControl(HtmlStyle& style, bool isGroup) override;
    void endControl(bool isGroup) override;
    std::u16string textEvents(const VX_GOB& object, HtmlStyle& style) override;

    ChoiceInRow choiceInRow() const;
    void markOrder();
    std::u16string nameOfForm() const;
    std::u16string ownNameOf(const VX_GOB& object) const;
    void writePageScript();
    void writeControlCompletion();
    void writeStyleOfPage();
    void publishStyleSheet();
    void startTransform();
    bool bandsShowValues() const;
    void writeTransform();
    std::optional<int> renderNested(VX_INSTANCE& child, const VX_GOB& report);  // returns its height

    CvxXHTMLGenArgs& page_;
    CvxXHTML10& writer_;
    SharedPage& parts_;
    CVX_XHTMLTemplateParser* const template_;
    PublishedFiles* const files_;
    std::unique_ptr<CvxXSLTBuilder> transform_;  // for pages that the browser makes from data
    PlacedBands bands_{*this};
    RowRange rows_;
    int lastScripted_ = -1;  // the last row with a script
    int bandsBegun_ = 0, details_ = 0;
    // Numbers by which the template knows the bands, except for the detail band.
    std::unordered_map<const VX_BAND*, int> bandsOfTemplate_;
    XmlNode beforeBand_;
    const VX_GOB* object_ = nullptr;  // the object that is being written
    XmlNode beforeObject_;
    // Numbers for the objects without a name. The style sheet needs a different name for each of them.
    std::unordered_map<const VX_GOB*, int> unnamed_;
    std::unordered_map<const VX_GOB*, std::unique_ptr<CvxXML>> nested_;  // the pages of nested reports in this band
    std::u16string gridLines_;                                           // selectors of the lines between columns
    int gridLineCount_ = 0, lastLeft_ = VX_GOB_STYLE::notGiven;
};
