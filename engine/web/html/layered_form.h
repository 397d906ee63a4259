// A control in a layer needs a form of its own: the fields of a form cannot lie in several layers.
#pragma once

#include "engine/web/html/renderer.h"

class CvxHTMLRenderer::LayeredForm {
public:
    LayeredForm(CvxHTMLRenderer& renderer, HtmlStyle& style) : renderer_(renderer) {
        if (!renderer_.hasLayeredForms()) return;
        renderer_.writer().WriteSpanStart({}, &style);
        renderer_.writer().WriteFormStart(renderer_.dataFormName(), {}, {});
    }
    ~LayeredForm() {
        if (!renderer_.hasLayeredForms()) return;
        renderer_.writer().WriteFormEnd();
        if (renderer_.hasScript())
            renderer_.writer().WriteRaw(renderer_.script_->WriteLayerFormControl(renderer_.layerForms_++));
        renderer_.writer().WriteSpanEnd();
    }
    LayeredForm(const LayeredForm&) = delete;
    LayeredForm& operator=(const LayeredForm&) = delete;

private:
    CvxHTMLRenderer& renderer_;
};
