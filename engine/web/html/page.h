// What surrounds the objects of an HTML page: scripts, the form, and a script for each row.
#pragma once

#include "engine/web/html/gen_args.h"
#include "engine/web/html/renderer.h"

class CvxHTMLPageRenderer : public CvxHTMLRenderer {
public:
    explicit CvxHTMLPageRenderer(std::unique_ptr<CvxHTMLGenArgs> settings)
        : CvxHTMLRenderer(*settings, *settings->tagWriter), htmlArgs_(std::move(settings)) {}

    RowRange GetRowRange() override;
    void BeginDocument() override;
    void BeginRow(int row, bool outer) override;
    void EndRow(int, bool) override {}
    void RenderBand(VX_BAND& band, int row, bool isOnce) override {
        CreateRegion(band)->RenderRow(row, isOnce, CvxTextRegion::noLimit);
    }
    void EndDocument(std::u16string& page) override;

    const CvxHTMLGenArgs& settings() const { return *htmlArgs_; }
    CvxHTML32& writer() { return *htmlArgs_->tagWriter; }

protected:
    // Whether each control needs a form of its own. In old versions of Netscape, each positioned element is a layer,
    // and a form can't extend over several layers.
    bool hasLayeredForms() const { return htmlArgs_->positionedLayout && htmlArgs_->isOldNetscape(); }
    std::u16string getGroupName(const VX_GOB& object) const override;
    void beginControl(HtmlStyle& style, bool isGroup) override;
    void endControl(bool isGroup) override;

    const std::unique_ptr<CvxHTMLGenArgs> htmlArgs_;

private:
    int layerForms_ = 0;
};
