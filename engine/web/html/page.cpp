#include "engine/web/html/page.h"

#include "engine/layout/labels.h"

#include <algorithm>
#include <cstdint>

CvxTextRenderer::RowRange CvxHTMLPageRenderer::GetRowRange() {
    const int count = rowCount();
    // Without places there are no sheets of labels either.
    const int step = std::max(1, htmlArgs_->positionedLayout ? instance_->rowsPerDetail : rowsInDetail(*instance_));
    if (htmlArgs_->webOrvex && htmlArgs_->pageSize > 0) {
        const std::int64_t end = htmlArgs_->pageFirstRow + std::int64_t{htmlArgs_->pageSize} * step;
        return {htmlArgs_->pageFirstRow, static_cast<int>(std::min<std::int64_t>(end, count)), step};
    }
    if (htmlArgs_->inputForm && htmlArgs_->firstRow >= 0)
        return {htmlArgs_->firstRow, htmlArgs_->end < 0 ? count : std::min(htmlArgs_->end, count), step};
    return {0, count, step};
}

void CvxHTMLPageRenderer::BeginDocument() {
    if (htmlArgs_->webOrvex) {
        const RowRange rows = GetRowRange();
        htmlArgs_->generationId = startPage(*instance_);
        script_ = std::make_unique<ClientModel>(*instance_, *htmlArgs_, PageRows{rows.first, rows.end});
        currentRow_ = -1;
        if (htmlArgs_->generateJavaScript) {
            if (!htmlArgs_->switches.fourGlWeb) writeSubmitForm();
            writer().WriteScript(script_->WritePageScript());
        }
        if (!htmlArgs_->switches.fourGlWeb && !hasLayeredForms())
            writer().WriteFormStart(dataFormName(), {}, {}, eventsOfDataForm);
    } else if (htmlArgs_->actionUrl.given() && !hasLayeredForms()) {
        writer().WriteFormStart({}, u"POST", htmlArgs_->actionUrl);
    }
}

void CvxHTMLPageRenderer::BeginRow(int row, bool outer) {
    writer().PassOn();
    currentRow_ = row == 0 && rowCount() == 0 ? -1 : row;
    if (!hasScript() || !htmlArgs_->inputForm || outer || currentRow_ < 0) return;
    writer().WriteBlockStart({}, nullptr);
    writer().WriteScript(script_->WriteRowCreation(row));
    writer().WriteBlockEnd();
}

void CvxHTMLPageRenderer::EndDocument(std::u16string& page) {
    if (htmlArgs_->webOrvex) {
        const bool hasCalendar = calendarUsed_ && htmlArgs_->html40 && htmlArgs_->inputForm && hasScript();
        if (hasCalendar && script_->hasSection(u"DatetimeManagement"))
            writer().WriteCalendarFrame(htmlArgs_->objectName);
        if (!htmlArgs_->switches.fourGlWeb && !hasLayeredForms()) writer().WriteFormEnd();
        if (htmlArgs_->generateJavaScript) writer().WriteScript(script_->WriteControlCompletion(dataFormName()));
    } else if (htmlArgs_->actionUrl.given() && !hasLayeredForms()) {
        writer().WriteFormEnd();
    }
    writer().TakeText(page);
}

std::u16string CvxHTMLPageRenderer::GetGroupName(const VX_GOB& object) const {
    return hasLayeredForms() ? GetObjectName(object) : CvxHTMLRenderer::GetGroupName(object);
}

void CvxHTMLPageRenderer::BeginControl(HtmlStyle& style, bool isGroup) {
    if (!hasLayeredForms()) return CvxHTMLRenderer::BeginControl(style, isGroup);
    writer().WriteBlockStart({}, &style);
    writer().WriteFormStart(dataFormName(), {}, {});
}

void CvxHTMLPageRenderer::EndControl(bool isGroup) {
    if (!hasLayeredForms()) return CvxHTMLRenderer::EndControl(isGroup);
    writer().WriteFormEnd();
    if (hasScript()) writer().WriteScript(script_->WriteLayerFormControl(layerForms_++));
    writer().WriteBlockEnd();
}
