#include "engine/web/html/renderer.h"

#include "engine/expr/attr_value.h"
#include "engine/layout/looks.h"
#include "engine/model/units.h"
#include "engine/web/escape.h"
#include "platform/values/number_text.h"

#include <cstdint>

void CvxHTMLRenderer::Begin(VX_INSTANCE& instance) {
    instance_ = &instance;
    // Measure a pixel of the screen, because those of the preview may be smaller.
    onePixel_ = vxUnitsToPixelsY(onPage(), vxPixelsToUnitsY(LayoutScale::ofScreen(instance), 1));
}

void CvxHTMLRenderer::writeSubmitForm() {
    const VX_HTML_LINK* link = args_->selfLink;
    const Text address = link ? vxEvalStringAttr(*instance_, link->link) : Text();
    const std::u16string name(args_->objectName);
    writer().WriteFormStart(name + u"_submitForm", u"POST",
                            address.given() ? address : Text(u"****** ERROR NO SELF LINK SPECIFIED! ******"));
    if (link)
        for (const LinkArgument& argument : link->arguments) {
            const Text value = vxEvalExprText(*instance_, argument.value);
            const bool isText = args_->encodeSelfLinkArgs;  // otherwise the text is already escaped
            writer().WriteHidden(argument.name, isText ? std::u16string(value) : withoutEscapes(value));
        }
    writer().WriteHidden(name + u"_action", u"none");
    writer().WriteHidden(name + u"_context", {});
    writer().WriteFormEnd();
}

void CvxHTMLRenderer::beginControl(HtmlStyle& style, bool isGroup) {
    if (isGroup && args_->positionedLayout) writer().writeBlockStart({}, &style);
}

void CvxHTMLRenderer::endControl(bool isGroup) {
    if (isGroup && args_->positionedLayout) writer().writeBlockEnd();
}

// Names

std::u16string CvxHTMLRenderer::GetObjectName(const VX_GOB& object) const {
    const std::u16string name(object.name.empty() ? u"no_name" : object.name.view());
    return object.band == &instance_->detail ? name + u'_' + decimalText(rowOf(object)) : name;
}

std::u16string CvxHTMLRenderer::getGroupName(const VX_GOB& object) const {
    return std::u16string(args_->objectName) + u'_' + GetObjectName(object);
}

std::u16string CvxHTMLRenderer::GetControlName() const { return std::u16string(args_->objectName) + u"_orvex"; }

std::u16string CvxHTMLRenderer::GetBandName(const VX_BAND& band, int row) const {
    if (!args_->webOrvex) return {};
    const std::u16string start(args_->objectName);
    const struct {
        const VX_BAND* band;
        std::u16string_view name;
    } single[] = {{&instance_->header, u"_header"},
                  {&instance_->footer, u"_footer"},
                  {&instance_->summary, u"_summary"},
                  {instance_->background.get(), u"_background"},
                  {instance_->foreground.get(), u"_foreground"}};
    if (&band == &instance_->detail) return start + u"_detail_" + decimalText(row);
    for (const auto& each : single)
        if (each.band == &band) return start + std::u16string(each.name);
    for (std::size_t i = 0; i < instance_->furtherHeaders.size(); ++i)
        if (instance_->furtherHeaders[i].get() == &band)
            return start + u"_header" + decimalText(static_cast<int>(i) + 1);
    for (const auto& group : instance_->groups) {
        if (&band != &group->header && &band != &group->trailer) continue;
        const char16_t* part = &band == &group->header ? u"_groupheader" : u"_grouptrailer";
        return start + part + decimalText(group->level + 1) + u'_' + decimalText(row);
    }
    return {};
}

std::u16string CvxHTMLRenderer::RegionEvents(const VX_BAND& band) const {
    return hasScript() ? script_->eventsOf({.section = "RegionEvents", .band = &band, .row = currentRow_})
                       : std::u16string();
}

void CvxHTMLRenderer::BeginBand(const VX_BAND& band, int row, HtmlStyle& style) {
    const std::u16string handlers = RegionEvents(band), name = GetBandName(band, row);
    writer().writeBlockStart({.events = handlers, .id = name}, &style);
}

HtmlStyle CvxHTMLRenderer::styleOfBand(const VX_BAND& band, std::uint32_t& color) {
    HtmlStyle style;
    color = colorOfBand(*instance_, band, instance_->evaluationRow());
    style.backgroundColor = color;
    style.isTransparent = band.height == 0 || isTransparent(color);
    style.height = vxUnitsToPixelsY(onPage(), band.height);
    return style;
}
