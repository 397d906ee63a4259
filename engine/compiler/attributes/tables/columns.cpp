// Columns with their edit styles, and computed fields.
#include "engine/compiler/attributes/forms.h"
#include "engine/compiler/attributes/place.h"
#include "engine/compiler/attributes/tables.h"
#include "engine/compiler/context.h"
#include "engine/compiler/write.h"

#include <algorithm>
#include <type_traits>

#include "platform/text/scanner.h"
#include "platform/text/unicode.h"

using enum Form;
using enum Then;

namespace {

constexpr int longestText = 32000;
constexpr By all = By::compile | By::describe | By::modify;

constexpr Word letterCases[] = {{"any", 0}, {"upper", 1}, {"lower", 2}};
constexpr Word letterCasesOrNumbers[] = {
    {"any", 0}, {"upper", 1}, {"lower", 2}, {"0", 0, By::compile}, {"1", 1, By::compile}, {"2", 2, By::compile}};

// Options of an edit style: the crosstab's copies take them too, and the column gets a new edit control.
constexpr Then option = newEditor | carry | relayoutIfAutosized;
// Those that a control takes without being made again, unless the column had another style.
constexpr Then laterOption = newEditorOnSwitch | carry | relayoutIfAutosized;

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
// A list cannot have more lines than that, and then has as many as it likes.
bool readLines(CompileContext& context, Subject subject, const Entry& entry) {
    const auto lines = readLong(context.scanner);
    if (!lines) return false;
    *static_cast<int*>(entry.reach(subject.owner, Purpose::compile)) = *lines > longestText ? 0 : *lines;
    return true;
}
void writeZoom(std::u16string& out, Subject subject, const Entry& entry) {
    const int* factor = entry.look<int>(subject.owner);
    if (!factor || *factor == 1) return;
    out += u"inkedit.zoomfactor=";
    appendNumber(out, *factor);
    out += u' ';
}
constexpr More limits{.compile = readLimit, .write = writeLimit};
constexpr More caseWords{.switchFirst = true, .words = letterCases};
constexpr More caseWordsOrNumbers{.switchFirst = true, .words = letterCasesOrNumbers};
constexpr More switches{.switchFirst = true};

constexpr Attribute radioRows[] = {
    {"columns", at<&RadioButtons::limit>, number, option},
    {"lefttext", at<&RadioButtons::leftText>, yesNo, option},
    {"scale", at<&RadioButtons::scale>, yesNo, option},
    {"threed", at<&RadioButtons::threeD>, yesNo, option},
    {"3d", at<&RadioButtons::threeD>, yesNo, option, {.sameAs = "threed"}},
};
constexpr WrittenItem radioOrder[] = {
    {"columns", When::always}, {"lefttext", When::always}, {"scale", When::always}, {"threed", When::always}};

constexpr Attribute ddlbRows[] = {
    {"allowedit", at<&DropDownList::allowEdit>, yesNo, option},
    {"autohscroll", at<&DropDownList::autoHScroll>, yesNo, option},
    {"case", at<&DropDownList::letterCase>, choice, option, caseWords},
    {"imemode", at<&DropDownList::imeMode>, number, option},
    {"limit", at<&DropDownList::limit>, number, option, limits},
    {"nilisnull", at<&DropDownList::nilIsNull>, yesNo, option},
    {"required", at<&DropDownList::required>, yesNo, option},
    {"showlist", at<&DropDownList::showList>, yesNo, option},
    {"sorted", at<&DropDownList::sorted>, yesNo, option},
    {"useasborder", at<&DropDownList::useAsBorder>, yesNo, option},
    {"vscrollbar", at<&DropDownList::vScrollBar>, yesNo, option},
};
constexpr WrittenItem ddlbOrder[] = {
    {"allowedit", When::always},   {"autohscroll", When::always}, {"imemode", When::always},
    {"limit", When::always},       {"showlist", When::always},    {"sorted", When::always},
    {"useasborder", When::always}, {"vscrollbar", When::always},  "case",
    {"nilisnull", When::always},   {"required", When::always}};

constexpr Attribute checkBoxRows[] = {
    {"text", at<&CheckBox::text>, quoted, laterOption, {.absent = ""}},
    {"on", at<&CheckBox::on>, quoted, laterOption, {.absent = ""}},
    {"off", at<&CheckBox::off>, quoted, laterOption, {.absent = ""}},
    {"other", at<&CheckBox::other>, quoted, laterOption, {.absent = ""}},
    {"lefttext", at<&CheckBox::leftText>, yesNo, option},
    {"scale", at<&CheckBox::scale>, yesNo, option},
    {"threed", at<&CheckBox::threeD>, yesNo, option},
    {"3d", at<&CheckBox::threeD>, yesNo, option, {.sameAs = "threed"}},
};
constexpr WrittenItem checkBoxOrder[] = {{"lefttext", When::always},
                                         {"scale", When::always},
                                         {"threed", When::always},
                                         {"text", When::always},
                                         {"on", When::always},
                                         {"off", When::always},
                                         "other"};

constexpr Attribute ddvxRows[] = {
    {"name", at<&DropDownOrvex::name>, wordAsWritten, option, {.absent = ""}},
    {"datacolumn", at<&DropDownOrvex::dataColumn>, word, option, {.absent = ""}},
    {"displaycolumn", at<&DropDownOrvex::displayColumn>, word, option, {.absent = ""}},
    {"allowedit", at<&DropDownOrvex::allowEdit>, yesNo, option},
    {"autohscroll", at<&DropDownOrvex::autoHScroll>, yesNo, option},
    {"autoretrieve", at<&DropDownOrvex::autoRetrieve>, yesNo, option},
    {"case", at<&DropDownOrvex::letterCase>, choice, option, caseWords},
    {"hscrollbar", at<&DropDownOrvex::hScrollBar>, yesNo, option},
    {"hsplitscroll", at<&DropDownOrvex::hSplitScroll>, yesNo, option},
    {"imemode", at<&DropDownOrvex::imeMode>, number, option},
    {"limit", at<&DropDownOrvex::limit>, number, option, limits},
    {"lines", at<&DropDownOrvex::lines>, number, option, {.compile = readLines}},
    {"nilisnull", at<&DropDownOrvex::nilIsNull>, yesNo, option},
    {"percentwidth", at<&DropDownOrvex::percentWidth>, number, option},
    {"required", at<&DropDownOrvex::required>, yesNo, option},
    {"showlist", at<&DropDownOrvex::showList>, yesNo, option},
    {"useasborder", at<&DropDownOrvex::useAsBorder>, yesNo, option},
    {"vscrollbar", at<&DropDownOrvex::vScrollBar>, yesNo, option},
};
constexpr WrittenItem ddvxOrder[] = {{"allowedit", When::always},
                                     {"autohscroll", When::always},
                                     {"autoretrieve", When::always},
                                     {"useasborder", When::always},
                                     "case",
                                     {"datacolumn", When::always},
                                     {"displaycolumn", When::always},
                                     {"hscrollbar", When::always},
                                     {"hsplitscroll", When::always},
                                     {"imemode", When::always},
                                     {"limit", When::always},
                                     {"name", When::always},
                                     {"nilisnull", When::always},
                                     {"percentwidth", When::always},
                                     "lines",
                                     {"required", When::always},
                                     {"showlist", When::always},
                                     {"vscrollbar", When::always}};

// The spin settings are written only with spinning on.
bool spins(Subject subject) {
    const auto* column = as<VX_GOB_COLUMN>(static_cast<VX_GOB*>(subject.owner));
    const auto* mask = column ? as<EditMask>(column->edit) : nullptr;
    return mask && mask->spin;
}
void writeWithSpin(std::u16string& out, Subject subject, const Entry& entry) {
    if (!spins(subject) || (entry.attribute->form == escaped && !isGiven(subject, entry))) return;
    out.append(entry.name.begin(), entry.name.end());
    out += u'=';
    appendValue(out, subject, entry);
    out += u' ';
}

constexpr Attribute editMaskRows[] = {
    {"mask", at<&EditMask::mask>, text, laterOption, switches},
    {"autoskip", at<&EditMask::autoSkip>, yesNo, option, switches},
    {"codetable", at<&EditMask::codeTable>, yesNo, option, switches},
    {"ddcalendar", at<&EditMask::calendar>, yesNo, option, switches},
    {"focusrectangle", at<&EditMask::focusRectangle>, yesNo, carry, switches},
    {"imemode", at<&EditMask::imeMode>, number, option},
    {"readonly", at<&EditMask::displayOnly>, yesNo, option, switches},
    {"required", at<&EditMask::required>, yesNo, option, switches},
    {"spin", at<&EditMask::spin>, yesNo, option, switches},
    {"spinincr",
     at<&EditMask::spinIncrement>,
     number,
     option,
     {.switchFirst = true, .lenient = true, .write = writeWithSpin}},
    {"spinrange", at<&EditMask::spinRange>, escaped, option, {.switchFirst = true, .write = writeWithSpin}},
    {"useformat", at<&EditMask::useFormat>, yesNo, newEditor},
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
    {"autohscroll", at<&InkEdit::autoHScroll>, yesNo, option},
    {"autoselect", at<&InkEdit::autoSelect>, yesNo, option},
    {"autovscroll", at<&InkEdit::autoVScroll>, yesNo, option},
    {"case", at<&InkEdit::letterCase>, choice, option, caseWordsOrNumbers},
    {"codetable", itself, own, nothing, {.refuse = all}},
    {"displayonly", at<&InkEdit::displayOnly>, yesNo, option},
    {"editbar", at<&InkEdit::editBar>, yesNo, option},
    {"factoid",
     at<&InkEdit::factoid>,
     quotedOrWord,
     carry,
     {.switchFirst = true, .absent = "DEFAULT", .noPart = "DEFAULT", .write = writeFactoid}},
    {"focusrectangle", at<&InkEdit::focusRectangle>, yesNo, laterOption, switches},
    {"format", itself, own, nothing, {.refuse = all}},
    {"hscrollbar", at<&InkEdit::hScrollBar>, yesNo, option},
    {"imemode", at<&InkEdit::imeMode>, number, nothing, {.refuse = By::modify}},
    {"inkmode", at<&InkEdit::inkMode>, number, newEditor},
    {"insertastext", at<&InkEdit::insertAsText>, yesNo, option},
    {"limit", at<&InkEdit::limit>, number, option, limits},
    {"nilisnull", at<&InkEdit::nilIsNull>, yesNo, option},
    {"password", itself, own, nothing, {.refuse = all}},
    {"recognitiontimer", at<&InkEdit::recognitionTimer>, number, newEditor},
    {"required", at<&InkEdit::required>, yesNo, option},
    {"status", at<&InkEdit::status>, number, nothing, {.noPart = "0", .noObject = "0"}},
    {"usemouseforinput", at<&InkEdit::useMouse>, yesNo, option},
    {"validatecode", itself, own, nothing, {.refuse = all}},
    {"vscrollbar", at<&InkEdit::vScrollBar>, yesNo, option},
    {"zoomfactor", at<&InkEdit::zoomFactor>, number, newEditor, {.write = writeZoom}},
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
                                        "zoomfactor",
                                        "status"};

constexpr Attribute editRows[] = {
    {"autohscroll", at<&EditField::autoHScroll>, yesNo, option},
    {"autoselect", at<&EditField::autoSelect>, yesNo, option},
    {"autovscroll", at<&EditField::autoVScroll>, yesNo, option},
    {"case", at<&EditField::letterCase>, choice, option, caseWordsOrNumbers},
    {"codetable", at<&EditField::codeTable>, yesNo, option},
    {"displayonly", at<&EditField::displayOnly>, yesNo, option},
    {"focusrectangle", at<&EditField::focusRectangle>, yesNo, laterOption, switches},
    {"format", at<&EditField::format>, format, laterOption, switches},
    {"hscrollbar", at<&EditField::hScrollBar>, yesNo, option},
    {"imemode", at<&EditField::imeMode>, number, option},
    {"limit", at<&EditField::limit>, number, option, limits},
    {"nilisnull", at<&EditField::nilIsNull>, yesNo, option},
    {"password", at<&EditField::password>, yesNo, option},
    {"required", at<&EditField::required>, yesNo, option},
    {"validatecode", at<&EditField::validateCode>, yesNo, option},
    {"vscrollbar", at<&EditField::vScrollBar>, yesNo, option},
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
    const VX_INSTANCE& instance = subject.instance;
    if (instance.rowsPerDetail == 1 || instance.processing == Processing::label) return;  // labels have one row each
    const int row = *entry.look<int>(subject.owner);
    out += u"row_in_detail=";
    appendNumber(out, row == 0 ? 1 : row);
    out += u' ';
}
// A column that the Tab key passes over is written with 0.
bool readTabSequence(CompileContext& context, Subject subject, const Entry&) {
    const auto place = readLong(context.scanner);
    if (!place) return false;
    auto* const column = as<VX_GOB_COLUMN>(static_cast<VX_GOB*>(subject.owner));
    column->tabSequence = *place == 0 ? VX_GOB_COLUMN::noTabStop : *place;
    column->hasTabSequence = true;
    return true;
}
void writeTabSequence(std::u16string& out, Subject subject, const Entry& entry) {
    const int place = *entry.look<int>(subject.owner);
    out += u"tabsequence=";
    appendNumber(out, place == VX_GOB_COLUMN::noTabStop ? 0 : place);
    out += u' ';
}

constexpr Attribute columnRows[] = {
    {"id",
     at<&VX_GOB_COLUMN::column>,
     number,
     nothing,
     {.refuse = By::modify, .required = true, .compile = readColumnNumber, .write = writeColumnNumber}},
    {"x", at<&VX_GOB::x>, across, widenReport | orderGrid, {.required = true}},
    {"width", at<&VX_GOB::width>, across, widenReport | layoutGrid | relayoutIfAutosized, {.required = true}},
    {"row_in_detail",
     at<&VX_GOB_COLUMN::rowInDetail>,
     number,
     nothing,
     {.refuse = By::describe | By::modify, .write = writeRowInDetail}},
    {"visible", at<&VX_GOB::visible>, whole, checkGrid | relayoutIfAutosized, {.absent = "1", .noObject = "0"}},
    {"color", at<&VX_GOB_COLUMN::color>, whole, carry},
    {"border", at<&VX_GOB::border>, whole, carry | widenReport},
    {"accent", at<&VX_GOB::border>, whole, carry | widenReport, {.listed = false, .sameAs = "border"}},
    {"alignment", at<&VX_GOB_COLUMN::alignment>, whole, option},
    {"format", at<&VX_GOB_COLUMN::format>, format, carry | relayoutIfAutosized},
    {"protect", at<&VX_GOB_COLUMN::protect>, whole, quiet, {.absent = "0"}},
    {"tabsequence",
     at<&VX_GOB_COLUMN::tabSequence>,
     number,
     nothing,
     {.lenient = true, .styles = Styles::notCrosstab, .compile = readTabSequence, .write = writeTabSequence}},
    {"bitmapname", at<&VX_GOB_COLUMN::showAsPicture>, yesNo},
    {"accelerator", at<&VX_GOB_COLUMN::accelerator>, character},
    {"edit.name", at<&VX_GOB_COLUMN::editName>, quoted, carry},
    {"edit.style", itself, own, nothing, {.refuse = By::compile | By::modify}},
    {"criteria.required", at<&VX_GOB_COLUMN::criteriaRequired>, yesNo},
    {"criteria.override_edit", at<&VX_GOB_COLUMN::criteriaOverridesEdit>, yesNo},
    {"crosstab.repeat",
     at<&VX_GOB_COLUMN::crosstabRepeat>,
     yesNo,
     nothing,
     {.refuse = By::describe | By::modify, .listed = false}},
    {"lineremove", at<&VX_GOB_COLUMN::lineRemove>, yesNo, nothing, {.styles = Styles::richText}},
    {"multiline", at<&VX_GOB_COLUMN::multiLine>, yesNo, nothing, {.styles = Styles::richText}},
    {"righttoleft", at<&VX_GOB::rightToLeft>, zeroOne, newEditor},
    {"height.autosize", at<&VX_GOB::heightAutosize>, yesNo, relayoutRows},
    {"width.autosize", at<&VX_GOB::widthAutosize>, yesNoAsNumber, relayoutRows, {.styles = Styles::richText}},
    {"html.valueishtml", at<&VX_GOB_COLUMN::valueIsHtml>, boolean, quiet},
    {"html.appendedhtml", at<&VX_GOB_COLUMN::appendedHtml>, text, quiet},
    {"useinternalleading", at<&VX_GOB_COLUMN::internalLeading>, yesNo, relayoutIfAutosized, {.refuse = By::compile}},
};
constexpr Group columnGroups[] = {
    {"", itself, carriedPointerTable},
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
    {"background.", in<&VX_GOB_COLUMN::background>, backgroundTable, By::nobody, newEditor | carry, true},
    {"font.", in<&VX_GOB_COLUMN::font>, fontTable, By::nobody, carry | relayoutIfAutosized, true},
    {"", elsewhere, tableColumnTable, By::compile, nothing, false, true},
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

template <class Style>
consteval bool isKnown() {
    const auto names = [](std::string_view name) { return name.starts_with(Style::word) && name.ends_with('.'); };
    return std::ranges::any_of(columnGroups, names, &Group::prefix) &&
           std::ranges::any_of(columnOrder, names, &WrittenItem::item);
}
template <class... Styles>
consteval bool areKnown(std::type_identity<std::variant<Styles...>>) {
    return (isKnown<Styles>() && ...);
}
static_assert(areKnown(std::type_identity<AnyEditStyle>()), "each edit style has a group and is written");

constexpr Attribute computeRows[] = {
    {"expression",
     at<&VX_GOB_COMPUTE::expression>,
     expression,
     recalcAggregates | relayoutIfAutosized,
     {.required = true}},
    {"x", at<&VX_GOB::x>, across, widenReport | orderGrid, {.required = true}},
    {"width", at<&VX_GOB::width>, across, widenReport | layoutGrid | relayoutIfAutosized, {.required = true}},
    {"color", at<&VX_GOB_COMPUTE::color>, whole, carry},
    {"format", at<&VX_GOB_COMPUTE::format>, format, carry | relayoutIfAutosized},
    {"alignment", at<&VX_GOB_COMPUTE::alignment>, whole, carry},
    {"border", at<&VX_GOB::border>, whole, carry | widenReport},
    {"accent", at<&VX_GOB::border>, whole, carry | widenReport, {.listed = false, .sameAs = "border"}},
    {"height.autosize", at<&VX_GOB::heightAutosize>, yesNo, relayoutRows},
    {"width.autosize", at<&VX_GOB::widthAutosize>, yesNoAsNumber, relayoutRows, {.styles = Styles::richText}},
    {"crosstab.repeat",
     at<&VX_GOB_COMPUTE::crosstabRepeat>,
     yesNo,
     nothing,
     {.refuse = By::describe | By::modify, .listed = false}},
    {"lineremove", at<&VX_GOB_COMPUTE::lineRemove>, yesNo, nothing, {.styles = Styles::richText}},
    {"multiline", at<&VX_GOB_COMPUTE::multiLine>, yesNo, nothing, {.styles = Styles::richText}},
    {"html.valueishtml", at<&VX_GOB_COMPUTE::valueIsHtml>, boolean, quiet},
    {"html.appendedhtml", at<&VX_GOB_COMPUTE::appendedHtml>, text, quiet},
    {"coltype", itself, own, nothing, {.refuse = By::compile | By::modify}},
};
constexpr Group computeGroups[] = {
    {"", itself, carriedPointerTable},
    {"", itself, commonTable},
    {"", itself, positionTable},
    {"accessible", in<&VX_GOB::accessible>, accessibleTable},
    {"html.", in<&VX_GOB_COMPUTE::link>, linkTable},
    {"background.", in<&VX_GOB_COMPUTE::background>, backgroundTable, By::nobody, carry, true},
    {"font.", in<&VX_GOB_COMPUTE::font>, fontTable, By::nobody, carry | relayoutIfAutosized, true},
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
