#include "engine/web/html/page.h"

#include "engine/layout/labels.h"

#include <algorithm>
#include <cstdint>

CvxTextRenderer::RowRange CvxHTMLPageRenderer::GetRowRange() {
    const int count = rowCount();
    // A label report shows several labels side by side only if the page positions its objects. Otherwise each label is
    // a row of its own.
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
            writer().writeScript(script_->WritePageScript());
        }
        if (!htmlArgs_->switches.fourGlWeb && !hasLayeredForms())
            writer().WriteFormStart(dataFormName(), {}, {}, eventsOfDataForm);
    } else if (htmlArgs_->actionUrl.given() && !hasLayeredForms()) {
        writer().WriteFormStart({}, u"POST", htmlArgs_->actionUrl);
    }
}

void CvxHTMLPageRenderer::BeginRow(int row, bool outer) {
    writer().passOn();
    currentRow_ = row == 0 && rowCount() == 0 ? -1 : row;
    if (!hasScript() || !htmlArgs_->inputForm || outer || currentRow_ < 0) return;
    writer().writeBlockStart({}, nullptr);
    writer().writeScript(script_->WriteRowCreation(row));
    writer().writeBlockEnd();
}

void CvxHTMLPageRenderer::EndDocument(std::u16string& page) {
    if (htmlArgs_->webOrvex) {
        const bool hasCalendar = calendarUsed_ && htmlArgs_->html40 && htmlArgs_->inputForm && hasScript();
        if (hasCalendar && script_->hasSection(u"DatetimeManagement"))
            writer().WriteCalendarFrame(htmlArgs_->objectName);
        if (!htmlArgs_->switches.fourGlWeb && !hasLayeredForms()) writer().WriteFormEnd();
        if (htmlArgs_->generateJavaScript) writer().writeScript(script_->WriteControlCompletion(dataFormName()));
    } else if (htmlArgs_->actionUrl.given() && !hasLayeredForms()) {
        writer().WriteFormEnd();
    }
    writer().TakeText(page);
}

std::u16string CvxHTMLPageRenderer::getGroupName(const VX_GOB& object) const {
    return hasLayeredForms() ? GetObjectName(object) : CvxHTMLRenderer::getGroupName(object);
}

void CvxHTMLPageRenderer::beginControl(HtmlStyle& style, bool isGroup) {
    if (!hasLayeredForms()) return CvxHTMLRenderer::beginControl(style, isGroup);
    writer().writeBlockStart({}, &style);
    writer().WriteFormStart(dataFormName(), {}, {});
}

void CvxHTMLPageRenderer::endControl(bool isGroup) {
    if (!hasLayeredForms()) return CvxHTMLRenderer::endControl(isGroup);
    writer().WriteFormEnd();
    if (hasScript()) writer().writeScript(script_->WriteLayerFormControl(layerForms_++));
    writer().writeBlockEnd();
}
