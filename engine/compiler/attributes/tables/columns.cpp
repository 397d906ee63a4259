// Columns with their edit styles, and computed fields.
#include "engine/compiler/attributes/forms.h"
#include "engine/compiler/attributes/place.h"
#include "engine/compiler/attributes/tables.h"
#include "engine/compiler/context.h"
#include "engine/compiler/write.h"

#include <algorithm>

#include "platform/text/scanner.h"
#include "platform/text/unicode.h"

using enum Form;
using enum Then;

namespace {

constexpr int longestText = 32000;

constexpr Word letterCases[] = {{"any", 0}, {"upper", 1}, {"lower", 2}};

// Longer limits are taken as the longest.
bool readLimit(CompileContext& context, Subject subject, const Entry& entry) {
    const auto limit = readLong(context.scanner);
    if (!limit) return false;
    *static_cast<int*>(entry.reach(subject.owner, Purpose::compile)) = std::min(*limit, longestText);
    return true;
}
void writeLimit(std::u16string& out, Subject subject, const Entry& entry) {
    if (const int* limit = entry.look<int>(subject.owner)) {
        out.append(entry.name.begin(), entry.name.end());
        out += u'=';
        appendNumber(out, *limit);
        out += u' ';
    }
}
constexpr More limits{.compile = readLimit, .write = writeLimit};

constexpr Attribute radioRows[] = {
    {"columns", at<&RadioButtons::columns>, number},
    {"lefttext", at<&RadioButtons::leftText>, yesNo},
    {"scale", at<&RadioButtons::scale>, yesNo},
    {"threed", at<&RadioButtons::threeD>, yesNo},
    {"3d", at<&RadioButtons::threeD>, yesNo, nothing, {.sameAs = "threed"}},
};
constexpr WrittenItem radioOrder[] = {
    {"columns", When::always}, {"lefttext", When::always}, {"scale", When::always}, {"threed", When::always}};

constexpr Attribute ddlbRows[] = {
    {"allowedit", at<&DropDownList::allowEdit>, yesNo},
    {"autohscroll", at<&DropDownList::autoHScroll>, yesNo},
    {"case", at<&DropDownList::letterCase>, choice, nothing, {.switchFirst = true, .words = letterCases}},
    {"imemode", at<&DropDownList::imeMode>, number},
    {"limit", at<&DropDownList::limit>, own, nothing, limits},
    {"nilisnull", at<&DropDownList::nilIsNull>, yesNo},
    {"required", at<&DropDownList::required>, yesNo},
    {"showlist", at<&DropDownList::showList>, yesNo},
    {"sorted", at<&DropDownList::sorted>, yesNo},
    {"useasborder", at<&DropDownList::useAsBorder>, yesNo},
    {"vscrollbar", at<&DropDownList::vScrollBar>, yesNo},
};
constexpr WrittenItem ddlbOrder[] = {
    {"allowedit", When::always},   {"autohscroll", When::always}, {"imemode", When::always},
    {"limit", When::always},       {"showlist", When::always},    {"sorted", When::always},
    {"useasborder", When::always}, {"vscrollbar", When::always},  "case",
    {"nilisnull", When::always},   {"required", When::always}};

constexpr Attribute checkBoxRows[] = {
    {"text", at<&CheckBox::text>, quoted},        {"on", at<&CheckBox::on>, quoted},
    {"off", at<&CheckBox::off>, quoted},          {"other", at<&CheckBox::other>, quoted},
    {"lefttext", at<&CheckBox::leftText>, yesNo}, {"scale", at<&CheckBox::scale>, yesNo},
    {"threed", at<&CheckBox::threeD>, yesNo},     {"3d", at<&CheckBox::threeD>, yesNo, nothing, {.sameAs = "threed"}},
};
constexpr WrittenItem checkBoxOrder[] = {{"lefttext", When::always},
                                         {"scale", When::always},
                                         {"threed", When::always},
                                         {"text", When::always},
                                         {"on", When::always},
                                         {"off", When::always},
                                         "other"};

constexpr Attribute ddvxRows[] = {
    {"name", at<&DropDownOrvex::name>, word},
    {"datacolumn", at<&DropDownOrvex::dataColumn>, word},
    {"displaycolumn", at<&DropDownOrvex::displayColumn>, word},
    {"allowedit", at<&DropDownOrvex::allowEdit>, yesNo},
    {"autohscroll", at<&DropDownOrvex::autoHScroll>, yesNo},
    {"autoretrieve", at<&DropDownOrvex::autoRetrieve>, yesNo},
    {"case", at<&DropDownOrvex::letterCase>, choice, nothing, {.switchFirst = true, .words = letterCases}},
    {"hscrollbar", at<&DropDownOrvex::hScrollBar>, yesNo},
    {"hsplitscroll", at<&DropDownOrvex::hSplitScroll>, yesNo},
    {"imemode", at<&DropDownOrvex::imeMode>, number},
    {"limit", at<&DropDownOrvex::limit>, own, nothing, limits},
    {"lines", at<&DropDownOrvex::lines>, number},
    {"nilisnull", at<&DropDownOrvex::nilIsNull>, yesNo},
    {"percentwidth", at<&DropDownOrvex::percentWidth>, number},
    {"required", at<&DropDownOrvex::required>, yesNo},
    {"showlist", at<&DropDownOrvex::showList>, yesNo},
    {"useasborder", at<&DropDownOrvex::useAsBorder>, yesNo},
    {"vscrollbar", at<&DropDownOrvex::vScrollBar>, yesNo},
};
constexpr WrittenItem ddvxOrder[] = {{"allowedit", When::always},
                                     {"autohscroll", When::always},
                                     {"autoretrieve", When::always},
                                     {"useasborder", When::always},
                                     "case",
                                     "datacolumn",
                                     "displaycolumn",
                                     {"hscrollbar", When::always},
                                     {"hsplitscroll", When::always},
                                     {"imemode", When::always},
                                     {"limit", When::always},
                                     "name",
                                     {"nilisnull", When::always},
                                     {"percentwidth", When::always},
                                     "lines",
                                     {"required", When::always},
                                     {"showlist", When::always},
                                     {"vscrollbar", When::always}};

// The spin settings are written only with spinning on.
bool spins(Subject subject) {
    const auto* column = as<VX_GOB_COLUMN>(static_cast<VX_GOB*>(subject.owner));
    const auto* mask = column ? std::get_if<EditMask>(&column->edit) : nullptr;
    return mask && mask->spin;
}
void writeWithSpin(std::u16string& out, Subject subject, const Entry& entry) {
    if (!spins(subject) || (entry.attribute->form == quoted && !isGiven(subject, entry))) return;
    out.append(entry.name.begin(), entry.name.end());
    out += u'=';
    appendValue(out, subject, entry);
    out += u' ';
}

constexpr Attribute editMaskRows[] = {
    {"mask", at<&EditMask::mask>, text},
    {"autoskip", at<&EditMask::autoSkip>, yesNo},
    {"codetable", at<&EditMask::codeTable>, yesNo},
    {"ddcalendar", at<&EditMask::calendar>, yesNo},
    {"focusrectangle", at<&EditMask::focusRectangle>, yesNo},
    {"imemode", at<&EditMask::imeMode>, number},
    {"readonly", at<&EditMask::readOnly>, yesNo},
    {"required", at<&EditMask::required>, yesNo},
    {"spin", at<&EditMask::spin>, yesNo},
    {"spinincr",
     at<&EditMask::spinIncrement>,
     number,
     nothing,
     {.switchFirst = true, .lenient = true, .write = writeWithSpin}},
    {"spinrange", at<&EditMask::spinRange>, quoted, nothing, {.switchFirst = true, .write = writeWithSpin}},
    {"useformat", at<&EditMask::useFormat>, yesNo},
};
constexpr WrittenItem editMaskOrder[] = {{"focusrectangle", When::always},
                                         {"autoskip", When::always},
                                         {"required", When::always},
                                         {"readonly", When::always},
                                         {"codetable", When::always},
                                         {"ddcalendar", When::always},
                                         {"spin", When::always},
                                         {"useformat", When::always},
                                         "spinincr",
                                         "spinrange",
                                         "mask",
                                         {"imemode", When::always}};

void writeFactoid(std::u16string& out, Subject subject, const Entry& entry) {
    if (isGiven(subject, entry)) out += u"inkedit.Factoid=" + quotedText(*entry.look<Text>(subject.owner)) + u" ";
}
constexpr Attribute inkEditRows[] = {
    {"autohscroll", at<&InkEdit::autoHScroll>, yesNo},
    {"autoselect", at<&InkEdit::autoSelect>, yesNo},
    {"autovscroll", at<&InkEdit::autoVScroll>, yesNo},
    {"case", at<&InkEdit::letterCase>, choice, nothing, {.switchFirst = true, .words = letterCases}},
    {"codetable", itself, own, nothing, {.refuse = By::compile}},
    {"displayonly", at<&InkEdit::displayOnly>, yesNo},
    {"editbar", at<&InkEdit::editBar>, yesNo},
    {"factoid", at<&InkEdit::factoid>, quoted, nothing, {.write = writeFactoid}},
    {"focusrectangle", at<&InkEdit::focusRectangle>, yesNo},
    {"format", itself, own, nothing, {.refuse = By::compile}},
    {"hscrollbar", at<&InkEdit::hScrollBar>, yesNo},
    {"imemode", at<&InkEdit::imeMode>, number},
    {"inkmode", at<&InkEdit::inkMode>, number},
    {"insertastext", at<&InkEdit::insertAsText>, yesNo},
    {"limit", at<&InkEdit::limit>, own, nothing, limits},
    {"nilisnull", at<&InkEdit::nilIsNull>, yesNo},
    {"password", itself, own, nothing, {.refuse = By::compile}},
    {"recognitiontimer", at<&InkEdit::recognitionTimer>, number},
    {"required", at<&InkEdit::required>, yesNo},
    {"status", at<&InkEdit::status>, number, nothing, {.noObject = "0"}},
    {"usemouseforinput", at<&InkEdit::useMouse>, yesNo},
    {"validatecode", itself, own, nothing, {.refuse = By::compile}},
    {"vscrollbar", at<&InkEdit::vScrollBar>, yesNo},
    {"zoomfactor", at<&InkEdit::zoomFactor>, number},
};
constexpr WrittenItem inkEditOrder[] = {{"focusrectangle", When::no},
                                        {"autoselect", When::always},
                                        {"displayonly", When::always},
                                        {"hscrollbar", When::always},
                                        {"imemode", When::always},
                                        {"limit", When::always},
                                        {"vscrollbar", When::always},
                                        {"nilisnull", When::always},
                                        {"required", When::always},
                                        "factoid",
                                        {"usemouseforinput", When::always},
                                        {"insertastext", When::always},
                                        {"recognitiontimer", When::always},
                                        {"inkmode", When::always},
                                        "case",
                                        "editbar",
                                        "autohscroll",
                                        "autovscroll",
                                        {"zoomfactor", When::always},
                                        "status"};

constexpr Attribute editRows[] = {
    {"autohscroll", at<&EditField::autoHScroll>, yesNo},
    {"autoselect", at<&EditField::autoSelect>, yesNo},
    {"autovscroll", at<&EditField::autoVScroll>, yesNo},
    {"case", at<&EditField::letterCase>, choice, nothing, {.switchFirst = true, .words = letterCases}},
    {"codetable", at<&EditField::codeTable>, yesNo},
    {"displayonly", at<&EditField::displayOnly>, yesNo},
    {"focusrectangle", at<&EditField::focusRectangle>, yesNo},
    {"format", at<&EditField::format>, format},
    {"hscrollbar", at<&EditField::hScrollBar>, yesNo},
    {"imemode", at<&EditField::imeMode>, number},
    {"limit", at<&EditField::limit>, own, nothing, limits},
    {"nilisnull", at<&EditField::nilIsNull>, yesNo},
    {"password", at<&EditField::password>, yesNo},
    {"required", at<&EditField::required>, yesNo},
    {"validatecode", at<&EditField::validateCode>, yesNo},
    {"vscrollbar", at<&EditField::vScrollBar>, yesNo},
};
constexpr WrittenItem editOrder[] = {"format",
                                     {"focusrectangle", When::no},
                                     {"autohscroll", When::always},
                                     {"autoselect", When::always},
                                     {"autovscroll", When::always},
                                     {"case", When::always},
                                     {"codetable", When::always},
                                     {"displayonly", When::always},
                                     {"hscrollbar", When::always},
                                     {"imemode", When::always},
                                     {"limit", When::always},
                                     {"password", When::always},
                                     {"vscrollbar", When::always},
                                     {"validatecode", When::always},
                                     {"nilisnull", When::always},
                                     {"required", When::always}};

const Table radioTable{"radiobuttons.", radioRows, {}, radioOrder};
const Table ddlbTable{"ddlb.", ddlbRows, {}, ddlbOrder};
const Table checkBoxTable{"checkbox.", checkBoxRows, {}, checkBoxOrder};
const Table ddvxTable{"ddvx.", ddvxRows, {}, ddvxOrder};
const Table editMaskTable{"editmask.", editMaskRows, {}, editMaskOrder};
const Table inkEditTable{"inkedit.", inkEditRows, {}, inkEditOrder};
const Table editTable{"edit.", editRows, {}, editOrder};

bool readColumnNumber(CompileContext& context, Subject subject, const Entry&) {
    const auto number = readLong(context.scanner);
    if (!number || !context.instance.table || !context.instance.table->hasColumn(*number)) return false;
    static_cast<VX_GOB_COLUMN*>(static_cast<VX_GOB*>(subject.owner))->column = *number;
    return true;
}
void writeColumnNumber(std::u16string& out, Subject subject, const Entry&) {
    const auto* column = as<VX_GOB_COLUMN>(static_cast<VX_GOB*>(subject.owner));
    out += u"id=";
    appendNumber(out, writtenColumnNumber(*subject.instance.table, column->column));
    out += u' ';
}
void writeRowInDetail(std::u16string& out, Subject subject, const Entry& entry) {
    if (subject.instance.rowsPerDetail == 1) return;
    out += u"row_in_detail=";
    appendNumber(out, *entry.look<int>(subject.owner));
    out += u' ';
}
// A column that the Tab key passes over is written with 0.
bool readTabSequence(CompileContext& context, Subject subject, const Entry& entry) {
    const auto place = readLong(context.scanner);
    if (!place) return false;
    *static_cast<int*>(entry.reach(subject.owner, Purpose::compile)) = *place == 0 ? VX_GOB_COLUMN::noTabStop : *place;
    return true;
}
void writeTabSequence(std::u16string& out, Subject subject, const Entry& entry) {
    const int place = *entry.look<int>(subject.owner);
    out += u"tabsequence=";
    appendNumber(out, place == VX_GOB_COLUMN::noTabStop ? 0 : place);
    out += u' ';
}

constexpr By ofTable = By::compile;  // described and changed as values of the table's column
constexpr Attribute columnRows[] = {
    {"id",
     at<&VX_GOB_COLUMN::column>,
     own,
     nothing,
     {.required = true, .compile = readColumnNumber, .write = writeColumnNumber}},
    {"row_in_detail", at<&VX_GOB_COLUMN::rowInDetail>, number, nothing, {.write = writeRowInDetail}},
    {"color", at<&VX_GOB_COLUMN::color>, whole, carry},
    {"border", at<&VX_GOB::border>, whole, carry | widenReport},
    {"accent", at<&VX_GOB::border>, whole, carry | widenReport, {.listed = false, .sameAs = "border"}},
    {"alignment", at<&VX_GOB_COLUMN::alignment>, whole, carry | newEditor},
    {"format", at<&VX_GOB_COLUMN::format>, format, carry},
    {"protect", at<&VX_GOB_COLUMN::protect>, whole, quiet},
    {"tabsequence",
     at<&VX_GOB_COLUMN::tabSequence>,
     own,
     nothing,
     {.lenient = true, .compile = readTabSequence, .write = writeTabSequence}},
    {"bitmapname", at<&VX_GOB_COLUMN::showAsPicture>, yesNo, repaint},
    {"accelerator", at<&VX_GOB_COLUMN::accelerator>, quoted},
    {"edit.name", at<&VX_GOB_COLUMN::editName>, quoted},
    {"edit.style", itself, own, nothing, {.refuse = By::compile | By::modify}},
    {"criteria.required", at<&VX_GOB_COLUMN::criteriaRequired>, yesNo},
    {"criteria.override_edit", at<&VX_GOB_COLUMN::criteriaOverridesEdit>, yesNo},
    {"crosstab.repeat", at<&VX_GOB_COLUMN::crosstabRepeat>, yesNo, nothing, {.listed = false}},
    {"lineremove", at<&VX_GOB_COLUMN::lineRemove>, yesNo},
    {"multiline", at<&VX_GOB_COLUMN::multiLine>, yesNo},
    {"righttoleft", at<&VX_GOB::rightToLeft>, zeroOne, newEditor},
    {"height.autosize", at<&VX_GOB::heightAutosize>, yesNo, relayoutRows},
    {"width.autosize", at<&VX_GOB::widthAutosize>, yesNo, relayoutRows},
    {"html.valueishtml", at<&VX_GOB_COLUMN::valueIsHtml>, boolean, quiet},
    {"html.appendedhtml", at<&VX_GOB_COLUMN::appendedHtml>, text, quiet},
    {"useinternalleading", itself, own, nothing, {.refuse = By::compile}},
    {"coltype", itself, own, nothing, {.refuse = ofTable}},
    {"compute", itself, own, nothing, {.refuse = ofTable}},
    {"criteria.dialog", itself, own, nothing, {.refuse = ofTable}},
    {"dbname", itself, own, nothing, {.refuse = ofTable}},
    {"identity", itself, own, nothing, {.refuse = ofTable}},
    {"initial", itself, own, nothing, {.refuse = ofTable}},
    {"key", itself, own, nothing, {.refuse = ofTable}},
    {"update", itself, own, nothing, {.refuse = ofTable}},
    {"updatewhereclause", itself, own, nothing, {.refuse = ofTable}},
    {"validation", itself, own, nothing, {.refuse = ofTable}},
    {"validationmsg", itself, own, nothing, {.refuse = ofTable}},
    {"values", itself, own, nothing, {.refuse = ofTable}},
};
constexpr Group columnGroups[] = {
    {"", itself, commonTable},
    {"", itself, positionTable},
    {"accessible", in<&VX_GOB::accessible>, accessibleTable},
    {"html.", in<&VX_GOB_COLUMN::link>, linkTable},
    {"radiobuttons.", inStyle<RadioButtons>, radioTable},
    {"ddlb.", inStyle<DropDownList>, ddlbTable},
    {"checkbox.", inStyle<CheckBox>, checkBoxTable},
    {"ddvx.", inStyle<DropDownOrvex>, ddvxTable},
    {"editmask.", inStyle<EditMask>, editMaskTable},
    {"inkedit.", inStyle<InkEdit>, inkEditTable},
    {"edit.", inStyle<EditField>, editTable},
    {"ink.", in<&VX_GOB_COLUMN::ink>, inkTable},
    {"background.", in<&VX_GOB_COLUMN::background>, backgroundTable, By::nobody, carry, true},
    {"font.", in<&VX_GOB_COLUMN::font>, fontTable, By::nobody, carry, true},
};
constexpr WrittenItem columnOrder[] = {
    "common.",
    "id",
    "row_in_detail",
    "x",
    "y",
    "height",
    "width",
    "color",
    "border",
    "alignment",
    "format",
    "html.appendedhtml",
    "protect",
    "bitmapname",
    "accelerator",
    "html.",
    "edit.name",
    "edit.",
    "inkedit.",
    "ddlb.",
    "checkbox.",
    "radiobuttons.",
    "ddvx.",
    "editmask.",
    {"ink.ignorepressure", When::always},
    {"ink.fittocurve", When::always},
    {"ink.antialiased", When::always},
    {"ink.color", When::always},
    {"ink.width", When::always},
    {"ink.height", When::always},
    {"ink.pentip", When::always},
    {"ink.transparency", When::always},
    {"ink.rasteroperation", When::always},
    {"criteria.required", When::always},
    {"criteria.override_edit", When::always},
    {"crosstab.repeat", When::always},
    "background.",
    "font.",
    "tabsequence",
    "lineremove",
    "multiline",
    "width.autosize",
    "html.valueishtml",
    "accessible.",
};

constexpr Attribute computeRows[] = {
    {"expression", at<&VX_GOB_COMPUTE::expression>, expression, recalcAggregates, {.required = true}},
    {"color", at<&VX_GOB_COMPUTE::color>, whole, carry},
    {"format", at<&VX_GOB_COMPUTE::format>, format, carry},
    {"alignment", at<&VX_GOB_COMPUTE::alignment>, whole, carry},
    {"border", at<&VX_GOB::border>, whole, carry | widenReport},
    {"accent", at<&VX_GOB::border>, whole, carry | widenReport, {.listed = false, .sameAs = "border"}},
    {"height.autosize", at<&VX_GOB::heightAutosize>, yesNo, relayoutRows},
    {"width.autosize", at<&VX_GOB::widthAutosize>, yesNo, relayoutRows},
    {"crosstab.repeat", at<&VX_GOB_COMPUTE::crosstabRepeat>, yesNo, nothing, {.listed = false}},
    {"lineremove", at<&VX_GOB_COMPUTE::lineRemove>, yesNo},
    {"multiline", at<&VX_GOB_COMPUTE::multiLine>, yesNo},
    {"html.valueishtml", at<&VX_GOB_COMPUTE::valueIsHtml>, boolean, quiet},
    {"html.appendedhtml", at<&VX_GOB_COMPUTE::appendedHtml>, text, quiet},
    {"coltype", itself, own, nothing, {.refuse = By::compile | By::modify}},
};
constexpr Group computeGroups[] = {
    {"", itself, commonTable},
    {"", itself, positionTable},
    {"accessible", in<&VX_GOB::accessible>, accessibleTable},
    {"html.", in<&VX_GOB_COMPUTE::link>, linkTable},
    {"background.", in<&VX_GOB_COMPUTE::background>, backgroundTable, By::nobody, carry, true},
    {"font.", in<&VX_GOB_COMPUTE::font>, fontTable, By::nobody, carry, true},
};
constexpr WrittenItem computeOrder[] = {
    "common.",
    "font.",
    "background.",
    "color",
    "position.",
    "format",
    "expression",
    "alignment",
    "border",
    "html.",
    {"crosstab.repeat", When::always},
    "lineremove",
    "multiline",
    "width.autosize",
    "html.valueishtml",
    "html.appendedhtml",
    "accessible.",
};

}  // namespace

const Table columnTable{"column", columnRows, columnGroups, columnOrder};
const Table computeTable{"compute", computeRows, computeGroups, computeOrder};
