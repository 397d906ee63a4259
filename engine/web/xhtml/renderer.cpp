/*
 * Turns a report into a page of elements, with a script for the client object and a style sheet.
 * BeginDocument must run first, since it sets the row range, the numbers of unnamed objects and
 * the script model that later calls use. Between BeginBand and EndBand, objects are written one by
 * one, while rows add their script to the shared parts. EndDocument completes what depends on the
 * whole page, such as its height, and publishes the files. A nested page leaves its styles and
 * script in the shared parts, and the outer page publishes them.
 */
#include "engine/web/xhtml/renderer.h"

#include "engine/data/nest.h"
#include "engine/data/query/query_mode.h"
#include "engine/expr/attr_value.h"
#include "engine/expr/tree.h"
#include "engine/items/item_text.h"
#include "engine/layout/labels.h"
#include "engine/model/embedded.h"
#include "engine/model/units.h"
#include "engine/web/script/values.h"
#include "engine/web/xhtml/generate.h"
#include "platform/text/unicode.h"
#include "platform/values/number_text.h"

#include <algorithm>
#include <cstdint>

namespace {

// The flag 0x40000000 is the window's own colour, 0x20000000 is "transparent".
constexpr std::uint32_t windowColors = 0x60000000;

}  // namespace

CvxXHTMLRenderer::CvxXHTMLRenderer(CvxXHTMLGenArgs& page, CvxXHTML10& writer, SharedPage& parts,
                                   CVX_XHTMLTemplateParser* byTemplate, PublishedFiles* files)
    : CvxHTMLRenderer(page, writer),
      page_(page),
      writer_(writer),
      parts_(parts),
      template_(byTemplate),
      files_(files) {}

// With files and a page size, the range covers pageSize detail lines of step rows each, but stops
// at the last row. For pageFirstRow 40, pageSize 20, rowsPerDetail 2 and 70 rows, the end is
// min(40 + 20 * 2, 70) = 70. Otherwise firstRow and end give the range, and a negative end means
// all rows up to the last.
CvxTextRenderer::RowRange CvxXHTMLRenderer::GetRowRange() {
    const int count = rowCount(), step = std::max(1, instance_->rowsPerDetail);
    if (files_ && page_.pageSize > 0) {
        // In a label report, a line is a whole sheet of labels. So a page shows only one line.
        const std::int64_t lines = isLabelReport(*instance_) ? 1 : page_.pageSize;
        const std::int64_t end = std::min<std::int64_t>(page_.pageFirstRow + lines * step, count);
        return {page_.pageFirstRow, static_cast<int>(end), step};
    }
    return {std::max(0, page_.firstRow), page_.end < 0 ? count : std::min(page_.end, count), step};
}

std::u16string CvxXHTMLRenderer::nameOfForm() const {
    return template_ ? template_->GetObjectName() + u"_dataForm" : dataFormName();
}

// The page

void CvxXHTMLRenderer::BeginDocument() {
    rows_ = GetRowRange();
    // The first unnamed object gets 1, the second 2. The numbers stay fixed for the whole page, so
    // ownNameOf gives an object the same name in each row.
    forEachObject(*instance_, [&](const VX_GOB& object) {
        if (object.name.empty()) unnamed_.emplace(&object, static_cast<int>(unnamed_.size()) + 1);
    });
    // Made before the returns below, because BeginBand also uses it on nested pages and in
    // templates.
    script_ = std::make_unique<ClientModel>(*instance_, page_, PageRows{rows_.first, rows_.end});
    const XmlNode root = writer_.CreatePageDocument(page_.isTemplate && !page_.isNested ? u"form" : u"div");
    if (page_.isNested) return;
    if (page_.isTemplate) {
        root.setAttribute(u"name", nameOfForm());
        root.setAttribute(u"method", u"");
        root.setAttribute(u"action", u"");
        root.setAttribute(u"onsubmit", u"{return false;}");
        return;
    }
    // Must come before the first band ends, because EndBand hands the band to transform_ if there
    // is one.
    if (page_.xmlWeb) startTransform();
    if (page_.generateJavaScript)
        writePageScript();
    else if (page_.xmlWeb)
        writer_.writeScript(script_->writeTransform());
    // EndDocument closes this form under the same condition. The two conditions must agree, or the
    // start and the end of the form no longer match.
    if (!page_.switches.fourGlWeb) writer_.WriteFormStart(nameOfForm(), {}, {}, eventsOfDataForm);
}

// Writes the script of the page into a file. Pages with the same script can share the file.
void CvxXHTMLRenderer::writePageScript() {
    const ClientScript script = script_->WritePageScript();
    writer_.writeBeside(true);
    if (!page_.switches.fourGlWeb) writeSubmitForm();
    writer_.writeBeside(false);
    writer_.writeScript({script.files, {}});
    writer_.writeScriptFile(files_->put(PageFile::controlScript, scriptFileText(script.code)));
}

void CvxXHTMLRenderer::BeginRow(int row, bool outer) {
    currentRow_ = row == 0 && rowCount() == 0 ? -1 : row;
    // The comparison expects rows in rising order. After row 4 was scripted, another call for row
    // 4 or a lower one adds nothing, so the client object doesn't get the same row twice.
    if (!hasScript() || !page_.inputForm || page_.isTemplate || outer || row <= lastScripted_) return;
    lastScripted_ = row;
    ClientScript script = script_->WriteRowCreation(row);
    writer_.writeScript({std::move(script.files), {}});
    parts_.script += script.code;
}

std::unique_ptr<CvxTextRegion> CvxXHTMLRenderer::CreateRegion(VX_BAND& band) {
    // RenderBand calls RenderRow on the result without a check. So a nested report without rows
    // gets a region that writes nothing, not a null pointer.
    struct Nothing final : CvxTextRegion {
        void RenderRow(int, bool, int) override {}
    };
    if (page_.isNested && rowCount() == 0) return std::make_unique<Nothing>();
    return bands_.CreateRegion(band);
}

// The order matters here. The height is known only after the last band, the style sheet must wait
// for the last rule, and the transformation converts the root, which must have its style and id by
// then.
void CvxXHTMLRenderer::EndDocument(std::u16string& output) {
    if (!gridLines_.empty()) {
        const int border = instance_->units == DisplayUnits::pixels ? 1 : 30;
        // A nested page passes its own lines, which get a rule of their own. The outer page passes
        // an empty list, which sets the height in the common rule. Otherwise the height of a
        // nested page would also apply to the lines of the outer one.
        parts_.styles.setGridHeight(page_.isNested ? gridLines_ : std::u16string(),
                                    writer_.lengthText(std::max(0, height() - border)));
    }
    if (page_.isTemplate) return;
    const bool hasCalendar = calendarUsed_ && page_.inputForm && hasScript();
    if (hasCalendar && script_->hasSection(u"DatetimeManagement")) writer_.WriteCalendarFrame(page_.objectName);
    if (!page_.switches.fourGlWeb && !page_.isNested) writer_.WriteFormEnd();
    writeStyleOfPage();
    if (page_.isNested) return;
    if (page_.generateJavaScript) writeControlCompletion();
    publishStyleSheet();
    if (page_.xmlWeb) writeTransform();
    output += page_.xmlWeb ? writer_.tags() : writer_.document().savePage();
}

void CvxXHTMLRenderer::writeStyleOfPage() {
    const int height = instance_->processing == Processing::graph ? clientSize().height : bands_.height();
    std::u16string style = page_.isNested ? u"position:absolute;height:" : u"position:relative;height:";
    style += writer_.lengthText(height) + u";width:";
    // Browsers draw the frames of some fields outside their width, and cut off what is outside the grid. So make the
    // grid wider.
    constexpr int framePixels = 8;
    const int frame =
        page_.gridLayout && page_.inputForm ? vxUnitsToPixelsX(onPage(), vxPixelsToUnitsX(*instance_, framePixels)) : 0;
    style += bands_.width() > 0 ? writer_.lengthText(bands_.width() + frame) : u"100%";
    const std::uint32_t color = instance_->color;
    // A value with one of the two flags is not a colour to be written. 0x000000FF has neither
    // flag, so it goes to colorText. 0x40000000 has one, so no background is written, except that
    // IE gets an explicit "transparent".
    if (!(color & windowColors))
        style += u";background-color:" + writer_.colorText(color);
    else if (page_.isIE())
        style += u";background-color:transparent";
    if (page_.gridLayout) style += u";border-style:ridge;border-width:1px;overflow:hidden";
    const XmlNode root = writer_.document().root();
    root.setAttribute(u"style", style + u';');
    root.setAttribute(u"id", GetControlName());
}

void CvxXHTMLRenderer::writeControlCompletion() {
    ClientScript script = script_->WriteControlCompletion(nameOfForm());
    parts_.script += script.code;
    if (page_.inlineXml) return writer_.writeScript({std::move(script.files), parts_.script});
    writer_.writeScript({std::move(script.files), {}});
    writer_.writeScriptFile(files_->put(PageFile::rowScript, scriptFileText(parts_.script)));
}

// Publishes the style sheet. Old browsers read only the beginning of a long one, so it is divided into two files.
void CvxXHTMLRenderer::publishStyleSheet() {
    constexpr std::size_t most = 0x2C000;
    std::string text = parts_.styles.cssText();
    if (text.size() > most) {
        // In cssText, each rule ends with a line break, so a cut behind a line break falls between
        // rules. A text of 240,000 bytes is cut behind the first line break from byte 80,000 on.
        // The text is ASCII, so the cut can't split a character.
        const std::size_t end = text.find('\n', text.size() / 3) + 1;
        writer_.StyleSheetLink(files_->put(PageFile::secondStyleSheet, text.substr(end)));
        text.resize(end);
    }
    writer_.StyleSheetLink(files_->put(PageFile::styleSheet, std::move(text)));
}

// The data and the style sheet from which the browser makes the page

void CvxXHTMLRenderer::startTransform() {
    const int perDetail = std::max(1, instance_->rowsPerDetail);
    transform_ = std::make_unique<CvxXSLTBuilder>(
        XsltPage{.objectName = page_.objectName,
                 .rowsPerDetail = perDetail,
                 .isLabels = isLabelReport(*instance_),
                 .isSortable = page_.gridLayout && perDetail == 1,
                 .bandsKeepLooks = page_.gridLayout && perDetail == 1 && bandsShowValues(),
                 .firstRow = rows_.first,
                 .legacyXsl = page_.legacyXsl});
}

// Whether the height or colour of a band depends on the values of its row. Stripes, whose colour depends only on the
// number of the row, don't count: they stay where they are when the user sorts the rows.
bool CvxXHTMLRenderer::bandsShowValues() const {
    const VX_BAND& detail = instance_->detail;
    const auto isReport = [](const auto& object) { return object->kind == ObjectKind::report; };
    // A nested report counts because its page may have a different height in each row. For the
    // colour, it is enough that the expression refers to a column or a computed field; it isn't
    // evaluated here.
    return detail.heightAutosize || std::ranges::any_of(detail.objects, isReport) ||
           !vxExprCollectColumnRefs(detail.color).empty() || !vxExprCollectComputeRefs(detail.color).empty();
}

void CvxXHTMLRenderer::writeTransform() {
    CvxXSLTBuilder& builder = *transform_;
    builder.ConvertNode(writer_.document().root());
    // linkStyleSheet needs the name that put returns, so the style sheet is published before the
    // text of the data is made.
    const std::u16string styleSheet = files_->put(PageFile::transform, toUtf8(builder.styleSheetAsText()));
    builder.linkStyleSheet(styleSheet);
    const std::u16string data = builder.DataAsText();

    const std::u16string_view section = page_.transform == ClientTransform::mozilla
                                            ? (page_.inlineXml ? u"TransformInlineMozilla" : u"TransformMozilla")
                                        : page_.transform == ClientTransform::msxml25 ? u"TransformMSXML25"
                                        : page_.inlineXml                             ? u"TransformInlineMSXML40"
                                                                                      : u"TransformMSXML40";
    CvxHTMLTemplateArgs args(page_);
    args.a = scriptText(styleSheet);
    args.b = scriptText(page_.inlineXml ? data : files_->put(PageFile::data, toUtf8(data)));
    clientTemplate().ExpandSectionWithArgs(section, writer_.tags(), args);
}

// Bands and their objects

void CvxXHTMLRenderer::BeginBand(const VX_BAND& band, int row, HtmlStyle& style) {
    const bool isDetail = &band == &instance_->detail;
    std::u16string name = (template_ ? template_->GetObjectName() : page_.idPrefix) + u'_';
    if (page_.isNested) name += decimalText(page_.nestedNumber) + u'_';
    // Detail bands and other bands are counted separately, from 0. With the prefix p, the third
    // detail band of nested page 2 is named p_2_detail_2.
    name += (isDetail ? u"detail_" : u"band_") + decimalText(isDetail ? details_++ : bandsBegun_++);
    if (template_ && isDetail) template_->SetContext(u"detail_0");
    if (template_ && !isDetail) {  // the template contains the bands of groups only once
        // A band gets the next free number when it first begins, and keeps it. If a group header
        // is the second such band, it is band_1 for each group, while the number in the name above
        // goes on rising.
        const int place = bandsOfTemplate_.try_emplace(&band, static_cast<int>(bandsOfTemplate_.size())).first->second;
        template_->SetContext(u"band_" + decimalText(place));
    }
    const std::u16string id = page_.isTemplate || page_.isNested ? std::u16string() : GetBandName(band, row);
    script_->beginBand(currentRow_);
    std::u16string attributes = RegionEvents(band);
    const bool isBeforeAll = &band == instance_->foreground.get();
    // Browsers add the rows last. Without the z-index, the rows would cover the foreground.
    if (isBeforeAll && page_.xmlWeb) attributes += u" style=\"z-index:1\"";
    beforeBand_ = writer_.last();
    writer_.BeginBand({.name = name, .id = id, .events = attributes, .row = currentRow_, .isDetail = isDetail}, style);
    lastLeft_ = VX_GOB_STYLE::notGiven;
}

void CvxXHTMLRenderer::EndBand() {
    // The pages are stored by report object, and the same object serves each row. If the next row
    // failed to make its page, RenderReport would insert the page of this row.
    nested_.clear();
    writer_.writeBlockEnd();
    if (transform_)
        transform_->convertBand(writer_.last());
    else if (!page_.isTemplate)
        writer_.finishBehind(beforeBand_);
}

void CvxXHTMLRenderer::beginObject(const VX_GOB& object) {
    object_ = &object;
    beforeObject_ = writer_.last();
    const bool isInRow = object.band == &instance_->detail && !page_.isTemplate;
    // The row counts from the first row of the page: row 45 on a page that starts at row 40 gives
    // 5. An object outside the detail band, or in a template, gets -1.
    writer_.beginObject(object, isInRow ? rowOf(object) - rows_.first : -1);
}

// Completes an object that was written. In a grid, also writes the lines between the columns, but only in the first
// band, because these lines are as high as the page.
void CvxXHTMLRenderer::endObject(const HtmlStyle* shown) {
    if (!shown) return;
    // If the last element is still the one from beginObject, the object has written nothing.
    // Without this test, the template would be applied to the element of an earlier object.
    if (template_ && writer_.last() != beforeObject_) template_->ApplyTemplate(writer_.last(), choiceInRow());
    if (transform_ && page_.gridLayout && object_->band == &instance_->detail && writer_.last() != beforeObject_)
        markOrder();
    // The two counters add up to 1 only during the first band. An object with the same left edge
    // as the one before gets no line: the edges 10, 10 and 90 give two lines.
    if (!page_.gridLayout || bandsBegun_ + details_ != 1 || shown->left == lastLeft_) return;
    lastLeft_ = shown->left;
    std::u16string name = page_.namePrefix;
    if (page_.isNested) name += decimalText(page_.nestedNumber) + u'_';
    name += u"vr" + decimalText(++gridLineCount_) + u"_0";
    writer_.VerticalRule(name, *shown);
    if (!gridLines_.empty()) gridLines_ += u',';
    gridLines_ += classSelector(name);
}

// Objects other than check boxes and radio buttons give an empty choice. Without a script, or in a
// template, a check box still gets its value, but there are no events.
ChoiceInRow CvxXHTMLRenderer::choiceInRow() const {
    const auto* column = as<VX_GOB_COLUMN>(object_);
    const AnyEditStyle* edit = column ? &editOf(*instance_, *column, shownRow_) : nullptr;
    const auto* box = edit ? as<CheckBox>(*edit) : nullptr;
    if (!edit || (!box && !as<RadioButtons>(*edit))) return {};
    ChoiceInRow choice;
    if (box) choice.value = shownText(*instance_, *column, shownRow_).text;
    if (!hasScript() || page_.isTemplate) return choice;
    choice.buttonEvents = events("InputEventsRadio", *column);
    choice.boxEvents = [this, column](const Text& on, const Text& off) {
        return script_->eventsOf(
            {.section = "InputEventsCheckbox", .object = column, .row = rowOf(*column), .on = on, .off = off});
    };
    return choice;
}

std::u16string CvxXHTMLRenderer::ownNameOf(const VX_GOB& object) const {
    const auto unnamed = unnamed_.find(&object);
    if (unnamed == unnamed_.end()) return std::u16string(object.name.view());
    return unnamed->second == 1 ? u"no_name" : u"no_name" + decimalText(unnamed->second);
}

// In the detail band, the row makes the names differ. With the prefix p, the object "price" in row
// 45 of a page that starts at row 40 is named pprice_5.
std::u16string CvxXHTMLRenderer::GetObjectName(const VX_GOB& object) const {
    const std::u16string name = page_.namePrefix + ownNameOf(object);
    if (page_.isTemplate) return name;
    if (object.band == &instance_->detail) return name + u'_' + decimalText(rowOf(object) - rows_.first);
    return page_.isNested ? name + u"_nested" : name;
}

void CvxXHTMLRenderer::beginControl(HtmlStyle& style, bool isGroup) {
    const std::u16string name = isGroup ? GetObjectName(*object_) : std::u16string();
    if (isGroup) writer_.writeBlockStart({.name = name}, &style);
}
void CvxXHTMLRenderer::endControl(bool isGroup) {
    if (isGroup) writer_.writeBlockEnd();
}

// Returns the event handlers of a text. In a grid that the browser makes from data, a click on a heading sorts the rows
// by the column below it.
std::u16string CvxXHTMLRenderer::textEvents(const VX_GOB& object, HtmlStyle& style) {
    const bool isHeading = style.isHeading && page_.xmlWeb && page_.gridLayout && !page_.isTemplate && hasScript();
    if (!isHeading) return CvxHTMLRenderer::textEvents(object, style);
    // The column is found by its place alone: its x, converted to the unit of the page, must equal
    // the left edge of the heading. If several objects match, the first one wins. If none does,
    // the heading gets its ordinary events.
    const VX_GOB* below = nullptr;
    const auto& objects = instance_->detail.objects;
    // Don't use iterators here. Expressions may run code that adds or moves objects.
    for (std::size_t i = 0; i < objects.size() && !below; ++i) {
        const VX_GOB& each = *objects[i];
        const bool hasValue =
            each.kind == ObjectKind::column || each.kind == ObjectKind::compute || each.kind == ObjectKind::text;
        if (hasValue && numberOf(onPage(), each.x) == style.left) below = &each;
    }
    if (!below) return CvxHTMLRenderer::textEvents(object, style);
    const auto* column = as<VX_GOB_COLUMN>(below);
    const auto* field = as<VX_GOB_COMPUTE>(below);
    // Sorted as text, 10 would come before 9, so the script is told whether the values are
    // numbers.
    const bool isNumber = column ? holdsNumbers(instance_->table->column(column->column).type)
                                 : field && field->expression && field->expression->root == Root::number;
    style.isClickable = true;
    return script_->eventsOf({.section = "TextEventsSort",
                              .object = &object,
                              .row = currentRow_,
                              .action = Text(elementName(page_.namePrefix + std::u16string(below->name.view()))),
                              .dataType = isNumber ? u"number" : u"text"});
}

// Adds the value by which the browser sorts the rows. Formatted texts would be in the wrong order: 1,000.00 would come
// before 2.00, and 31.12.2025 after 01.01.2026.
void CvxXHTMLRenderer::markOrder() {
    const auto* column = as<VX_GOB_COLUMN>(object_);
    const auto* field = as<VX_GOB_COMPUTE>(object_);
    const Value value = column  ? itemValue(*instance_, rowOf(*column), column->column)
                        : field ? evalExpr(*instance_, field->expression)
                                : Value();
    // Nulls and texts get no sort value, and neither do objects other than columns and computed
    // fields, because their value stays null here.
    if (!isNull(value) && !std::holds_alternative<Text>(value))
        writer_.last().setAttribute(u"sortedby", sortText(value));
}

// Nested reports. The page of each is made once, when its height is needed, and inserted later.

int CvxXHTMLRenderer::growthOfReport(const VX_GOB& report, HtmlStyle& style, int row) {
    constexpr int deepest = 32, screenPerInch = 96, pagePerInch = 1000;
    RenderObject(report, style, row, HtmlStyle::transparentColor);
    // Making a nested page leads back to this method for the reports inside it. The limit ends the
    // recursion if a report contains itself.
    if (vxNestDepth(*instance_) >= deepest) return 0;
    vxNestCreateChild(*instance_, *as<VX_GOB_REPORT>(&report), std::max(0, row));
    checkPinned();
    const EnteredChild child(*instance_, report, std::max(0, row));
    if (!child) return 0;
    const std::optional<int> height = renderNested(*child, report);
    if (!height) return 0;
    const bool inPixels = instance_->units == DisplayUnits::pixels,
               childInPixels = child->units == DisplayUnits::pixels;
    const int designed = style.height;
    // On a page in pixels, a child page 2000 thousandths of an inch high gets 2000 * 96 / 1000 =
    // 192. The other way, 192 pixels become 2000. The division drops fractions.
    style.height = inPixels == childInPixels ? *height
                   : inPixels                ? *height * screenPerInch / pagePerInch
                                             : *height * pagePerInch / screenPerInch;
    // The style takes the new height in any case, but the band grows only if both the detail band
    // and the report are autosized. A designed height of 100 and a page of 260 give 160. A lower
    // page gives 0, so the band doesn't shrink.
    const bool grows = report.band == &instance_->detail && instance_->detail.heightAutosize && report.heightAutosize;
    return grows ? std::max(0, style.height - designed) : 0;
}

// Makes the page of a nested report. The script creates only one client object for it, whatever the number of rows.
std::optional<int> CvxXHTMLRenderer::renderNested(VX_INSTANCE& child, const VX_GOB& report) {
    CvxXHTMLGenArgs args(child, page_, ownNameOf(report), ++parts_.nestedPages);
    // insert reports a new name only once, so later rows add no second client object. The other
    // conditions are tested first, so a name is recorded only when its script is written.
    if (hasScript() && !page_.isTemplate && parts_.controls.insert(std::u16string(args.objectName)).second)
        parts_.script += script_->writeNestedControl(args.objectName);
    NestedPage page = vxGenerateNestedXHTML(child, args, parts_);
    if (!page.document) return {};
    nested_[&report] = std::move(page.document);
    return page.height;
}

void CvxXHTMLRenderer::RenderReport(const VX_GOB& report, HtmlStyle& style) {
    // A report has no page here if it is nested too deeply or its page could not be made. Then
    // nothing is inserted.
    if (const auto page = nested_.find(&report); page != nested_.end()) writer_.ImportPositioned(*page->second, style);
}
