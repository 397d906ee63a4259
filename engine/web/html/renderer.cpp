#include "engine/web/html/renderer.h"

#include "engine/data/rows.h"
#include "engine/expr/attr_value.h"
#include "engine/layout/labels.h"
#include "engine/layout/looks.h"
#include "engine/model/units.h"
#include "platform/text/unicode.h"

#include <algorithm>
#include <cstdint>

namespace {

int rowCountOf(const VX_INSTANCE& instance) { return instance.rows.set ? instance.rows.set->count() : 0; }

std::u16string numbered(std::u16string text, int number) {
    appendNumber(text, number);
    return text;
}

}  // namespace

CvxHTMLRenderer::CvxHTMLRenderer(std::unique_ptr<CvxHTMLGenArgs> settings) : args_(std::move(settings)) {}

void CvxHTMLRenderer::Begin(VX_INSTANCE& instance) {
    instance_ = &instance;
    onePixel_ = vxUnitsToPixelsY(onPage(), vxPixelsToUnitsY(instance, 1));
}

CvxTextRenderer::RowRange CvxHTMLRenderer::GetRowRange() {
    const int count = rowCountOf(*instance_);
    // Without places there are no sheets of labels either.
    const int step = std::max(1, args_->positionedLayout ? instance_->rowsPerDetail : rowsInDetail(*instance_));
    if (args_->webOrvex && args_->pageSize > 0) {
        const std::int64_t end = args_->pageFirstRow + std::int64_t{args_->pageSize} * step;
        return {args_->pageFirstRow, static_cast<int>(std::min<std::int64_t>(end, count)), step};
    }
    if (args_->inputForm && args_->firstRow >= 0)
        return {args_->firstRow, args_->end < 0 ? count : std::min(args_->end, count), step};
    return {0, count, step};
}

void CvxHTMLRenderer::BeginDocument() {
    const RowRange rows = GetRowRange();
    script_ = clientScriptFor({*instance_, *args_, rows.first, rows.end});
    if (args_->webOrvex) {
        currentRow_ = -1;
        if (args_->generateJavaScript) writer().WriteRaw(script_->WritePageScript());
        // The script sends what people do through a form of its own.
        if (!args_->switches.fourGlWeb && !hasLayeredForms())
            writer().WriteFormStart(dataFormName(), {}, {}, u" onSubmit=\"{return false;}\"");
    } else if (args_->actionUrl.given() && !hasLayeredForms()) {
        writer().WriteFormStart({}, u"POST", args_->actionUrl);
    }
}

void CvxHTMLRenderer::BeginRow(int row, bool outer) {
    currentRow_ = row == 0 && rowCountOf(*instance_) == 0 ? -1 : row;
    if (!hasScript() || !args_->inputForm || outer) return;
    const std::u16string script = script_->WriteRowCreation(row);
    if (script.empty()) return;
    writer().WriteSpanStart({}, nullptr);
    writer().WriteRaw(script);
    writer().WriteSpanEnd();
}

void CvxHTMLRenderer::EndDocument(std::u16string& page) {
    if (args_->webOrvex) {
        const bool hasCalendar = calendarUsed_ && args_->html40 && args_->inputForm && hasScript();
        if (hasCalendar && script_->knowsDates()) writer().WriteCalendarFrame(args_->objectName);
        if (!args_->switches.fourGlWeb && !hasLayeredForms()) writer().WriteFormEnd();
        if (args_->generateJavaScript) writer().WriteRaw(script_->WriteControlCompletion());
    } else if (args_->actionUrl.given() && !hasLayeredForms()) {
        writer().WriteFormEnd();
    }
    writer().TakeText(page);
}

// Names

std::u16string CvxHTMLRenderer::GetObjectName(const VX_GOB& object) const {
    const std::u16string name(object.name.empty() ? u"no_name" : object.name.view());
    return object.band == &instance_->detail ? numbered(name + u'_', currentRow_) : name;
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
    if (&band == &instance_->detail) return numbered(start + u"_detail_", row);
    for (const auto& each : single)
        if (each.band == &band) return start + std::u16string(each.name);
    for (std::size_t i = 0; i < instance_->furtherHeaders.size(); ++i)
        if (instance_->furtherHeaders[i].get() == &band) return numbered(start + u"_header", static_cast<int>(i) + 1);
    for (const auto& group : instance_->groups) {
        if (&band != &group->header && &band != &group->trailer) continue;
        const char16_t* part = &band == &group->header ? u"_groupheader" : u"_grouptrailer";
        return numbered(numbered(start + part, group->level + 1) + u'_', row);
    }
    return {};
}

std::u16string CvxHTMLRenderer::RegionEvents(const VX_BAND& band) const {
    return hasScript() ? script_->eventsOf({.section = "RegionEvents", .band = &band, .row = currentRow_})
                       : std::u16string();
}

HtmlStyle CvxHTMLRenderer::StyleOfBand(const VX_BAND& band, std::uint32_t& color) {
    HtmlStyle style;
    color = band.color ? static_cast<std::uint32_t>(numberOf(*instance_, band.color)) : HtmlStyle::transparentColor;
    style.backgroundColor = color;
    style.isTransparent = band.height == 0 || isTransparent(color);
    style.height = vxUnitsToPixelsY(onPage(), band.height);
    return style;
}
