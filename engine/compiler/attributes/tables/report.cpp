// Attributes of the whole report, printing, labels, help and web pages. Describe and Modify know most of them by names
// such as "orvex.zoom". Definitions contain only some of them, in statements such as "orvex(" and "htmlgen(".
#include "engine/compiler/attributes/place.h"
#include "engine/compiler/attributes/tables.h"
#include "engine/compiler/context.h"
#include "engine/model/embedded.h"
#include "engine/model/export_settings.h"
#include "engine/model/names.h"
#include "engine/model/rich_text.h"
#include "engine/model/web_settings.h"

#include <algorithm>

using enum Form;
using enum Then;

namespace {

// These are sets of users to refuse. A row that refuses `live` is left to Compile, and a group
// that refuses `byCompile` is left to Describe and Modify.
constexpr By live = By::describe | By::modify, byCompile = By::compile;
// `positive` begins at 1 and `atLeastNone` at 0, neither with an upper limit given here.
// `shortNumber` ends at 32000.
constexpr Range positive = from(1), atLeastNone = from(0), shortNumber = {0, 32000};

// "oval" and "ellipse" share the number 3, so the stored shape does not tell which of the two
// words was read.
constexpr Word labelShapes[] = {{"rectangle", 5}, {"roundrectangle", 6}, {"oval", 3}, {"ellipse", 3}};

// Keeps a text in `context`, because the VX_TABLE to which it belongs may not exist yet.
template <Text CompileContext::*place>
bool keepText(CompileContext& context, Subject, const AttributeEntry&) {
    const auto text = readQuoted(context.scanner);
    // If no quoted text follows, the context keeps what it had and the caller gets false.
    if (text) context.*place = *text;
    return text.has_value();
}
// The answer goes into the context and not into the crosstab. readIgnoreNew sets the same member,
// so if a definition contains both attributes, the later one decides.
bool readDynamic(CompileContext& context, Subject, const AttributeEntry&) {
    const auto dynamic = readBoolean(context.scanner);
    if (dynamic) context.crosstabIsDynamic = *dynamic;
    return dynamic.has_value();
}
bool readIgnoreNew(CompileContext& context, Subject, const AttributeEntry&) {
    const auto ignore = readBoolean(context.scanner);
    // The attribute asks the opposite question: "crosstab.ignorenew=yes" stores false in
    // `crosstabIsDynamic`, and "no" stores true.
    if (ignore) context.crosstabIsDynamic = !*ignore;
    return ignore.has_value();
}
// Writes "yes" or nothing at all, never "no". A report without a crosstab also gets nothing, since
// crosstabOf may return null.
void writeDynamic(std::u16string& out, Subject subject, const AttributeEntry&) {
    // A dynamic crosstab makes columns for the keys in its rows. A definition with these columns does not say that the
    // crosstab is dynamic.
    const auto* crosstab = crosstabOf(subject.instance);
    // The table is checked first because an instance need not have one. Data for the crosstab in
    // the table is the sign that its columns have been made.
    const bool isMade = subject.instance.table && !subject.instance.table->crosstabData.empty();
    if (crosstab && crosstab->isDynamic && !isMade) out += u" crosstab.dynamic=yes";
}
bool readGridColor(CompileContext& context, Subject subject, const AttributeEntry&) {
    const auto color = readLong(context.scanner);
    // The member has 16 bits, so only the low 16 bits of a larger number are kept: 65537 becomes
    // 1. The row for "grid.color" names this function as its way to compile, which is why the
    // narrowing is done here.
    if (color) subject.instance.gridColor = static_cast<std::int16_t>(*color);
    return color.has_value();
}
// Used by Compile for "print.copies". The row has a range for the attribute as well, but a
// function of its own has to check the number itself.
bool readCopies(CompileContext& context, Subject subject, const AttributeEntry&) {
    const auto copies = readLong(context.scanner);
    // A missing number and a negative one are both failures, and the setting stays as it was.
    if (!copies || *copies < 0) return false;
    // Zero copies count as one: "copies=0" stores 1, while "copies=3" stores 3.
    subject.instance.print.copies = std::max(1, *copies);
    return true;
}
void writeGridColor(std::u16string& out, Subject subject, const AttributeEntry&) {
    // The member has no separate flag for a missing color, so -1 takes that role. A color of 0 is
    // an ordinary value and is written.
    constexpr int notGiven = -1;
    if (subject.instance.gridColor == notGiven) return;
    out += u" grid.color=";
    appendNumber(out, subject.instance.gridColor);
}
// The width means something only if there is more than one column. With 3 columns and a width of
// 500 this writes " print.columns.width=500". With 1 column, or with a width of 0, it writes
// nothing.
void writeColumnsWidth(std::u16string& out, Subject subject, const AttributeEntry&) {
    const PrintSettings& print = subject.instance.print;
    if (print.columns <= 1 || print.columnsWidth <= 0) return;
    out += u" print.columns.width=";
    appendNumber(out, print.columnsWidth);
}

void writePreview(std::u16string& out, Subject subject, const AttributeEntry&) {
    const PrintSettings& print = subject.instance.print;
    // `previewIsOurs` marks a preview that must not get into the definition, so `preview` alone is
    // not enough to write the attribute. A preview that is off is not written either.
    if (print.preview && !print.previewIsOurs) out += u" print.preview=yes";
}

// Attributes in the statement "orvex(". Describe and Modify know most of them by the same names.
constexpr Attribute orvexRows[] = {
    {"color", at<&VX_INSTANCE::color>, number, invalidate},
    {"processing",
     at<&VX_INSTANCE::processing>,
     number,
     relayoutRows | rebuildGrid,
     {.lenient = true, .range = {0, 7}}},
    {"units", at<&VX_INSTANCE::units>, number, nothing, {.refuse = By::modify, .range = {0, 3}}},
    {"timer_interval", at<&VX_INSTANCE::timerInterval>, number},
    {"rows_per_detail", at<&VX_INSTANCE::rowsPerDetail>, number, nothing, {.refuse = By::modify, .range = positive}},
    {"pointer", at<&VX_INSTANCE::pointer>, pointer, refreshCursor},
    {"message.title", at<&VX_INSTANCE::title>, escaped, nothing, {.lenient = true}},
    {"font.bias", at<&VX_INSTANCE::fontBias>, number, invalidate},
    {"row.resize",
     at<&VX_INSTANCE::rowResize>,
     number,
     invalidate,
     {.lenient = true, .range = atLeastNone, .compileRange = positive}},
    {"selected.mouse", at<&VX_INSTANCE::selectedMouse>, yesNo},
    {"nouserprompt", at<&VX_INSTANCE::noUserPrompt>, yesNo},
    {"hidegrayline", at<&VX_INSTANCE::hideGrayLine>, yesNo},
    {"htmlvx", at<&VX_INSTANCE::htmlRendering>, yesNo},
    {"grid.color",
     at<&VX_INSTANCE::gridColor>,
     number,
     nothing,
     {.refuse = live, .listed = false, .compile = readGridColor, .write = writeGridColor}},
    {"grid.columnmove", at<&VX_INSTANCE::gridColumnMove>, yesNo},
    {"grid.lines", at<&VX_INSTANCE::gridLines>, number, refreshCursor | invalidate},
    {"crosstab.dynamic",
     itself,
     own,
     nothing,
     {.refuse = By::describe, .listed = false, .compile = readDynamic, .write = writeDynamic}},
    {"crosstab.ignorenew", itself, own, nothing, {.refuse = By::describe, .listed = false, .compile = readIgnoreNew}},
    {"ole.client.class",
     at<&VX_INSTANCE::table, &VX_TABLE::oleClientClass>,
     escaped,
     nothing,
     {.compile = keepText<&CompileContext::oleClientClass>}},
    {"ole.client.name",
     at<&VX_INSTANCE::table, &VX_TABLE::oleClientName>,
     escaped,
     nothing,
     {.compile = keepText<&CompileContext::oleClientName>}},
    {"printer", at<&VX_INSTANCE::print, &PrintSettings::printerName>, quoted, setupPage},
};

// The way from the instance to one switch of `htmlgen`. The first three steps are the same for
// each switch, so a row has to name only the last one.
template <auto which>
constexpr AttributePlace pageSwitch = at<&VX_INSTANCE::web, &WebState::htmlGen, &HtmlGenSettings::switches, which>;

// Settings of a live report that are not in the "orvex(" statement of its definition
constexpr Attribute settingRows[] = {
    {"htmlgen.controldisable", pageSwitch<&HtmlGenSwitches::controlDisable>, yesNo, nothing, {.listed = false}},
    {"htmlgen.disabledatacontext", pageSwitch<&HtmlGenSwitches::disableDataContext>, yesNo, nothing, {.listed = false}},
    {"htmlgen.displayonly", pageSwitch<&HtmlGenSwitches::displayOnly>, yesNo, nothing, {.listed = false}},
    {"htmlgen.fourglweb",
     pageSwitch<&HtmlGenSwitches::fourGlWeb>,
     yesNo,
     nothing,
     {.missing = Missing::answersAndFails}},
    {"htmlgen.renderbackground", pageSwitch<&HtmlGenSwitches::renderBackground>, yesNo, nothing, {.listed = false}},
    {"htmlgen.renderforeground", pageSwitch<&HtmlGenSwitches::renderForeground>, yesNo, nothing, {.listed = false}},
    {"htmlgen.rendergraph", pageSwitch<&HtmlGenSwitches::renderGraph>, yesNo, nothing, {.listed = false}},
    {"htmlgen.standardcompliant", pageSwitch<&HtmlGenSwitches::standardCompliant>, yesNo, nothing, {.listed = false}},
    {"readonly", at<&VX_INSTANCE::readOnly>, yesNo, invalidate},
    {"replacetabwithspace", at<&VX_INSTANCE::replacesTabs>, yesNo, relayoutRows},
    {"retrieve.asneeded", at<&VX_INSTANCE::table, &VX_TABLE::retrieveAsNeeded>, yesNo},
    {"scrollbypage", at<&VX_INSTANCE::scrollsByPage>, yesNo},
    {"showbackcoloronxp", at<&VX_INSTANCE::showsBackColor>, yesNo},
    {"showdefinition", at<&VX_INSTANCE::showsDefinition>, yesNo, invalidate},
    {"sparse", at<&VX_INSTANCE::sparseNames>, quoted, invalidate, {.lenient = true, .absent = ""}},
    {"syntax.modified", at<&VX_INSTANCE::syntaxModified>, yesNo},
    {"print.preview.zoom", at<&VX_INSTANCE::previewZoom>, number},
    {"zoom", at<&VX_INSTANCE::zoom>, number, relayoutNow},
};
// The prefix is empty, so the rows carry their full names, such as "htmlgen.displayonly". They
// share prefixes with other groups: "print.preview.zoom" has no row in printTable and can be found
// only here. Keep the names distinct from those in the tables with a prefix, because otherwise one
// name would have two rows.
const AttributeTable settingTable{"", settingRows};

// Attributes for which Describe and Modify have code of their own, in engine/props.
constexpr AttributeOptions told{.refuse = By::modify};
// No row here has a member behind it: `itself` with `own` only makes the name known, together with
// who may use it and what has to be done after a change. `told` leaves Describe, "queryclear"
// leaves Modify, and a row without options leaves both. This `told` need not refuse Compile, as
// orvexGroups does so for the whole table.
constexpr Attribute commandRows[] = {
    {"attributes", itself, own, nothing, told},
    {"bands", itself, own, nothing, told},
    {"column.count", itself, own, nothing, told},
    {"crosstab.columns", itself, own},
    {"crosstab.rows", itself, own},
    {"crosstab.sourcenames", itself, own},
    {"crosstab.staticmode", itself, own},
    {"crosstab.values", itself, own},
    {"data", itself, own, nothing, told},
    {"data.html", itself, own, nothing, told},
    {"data.htmltable", itself, own, nothing, told},
    {"data.xhtml", itself, own, nothing, told},
    {"data.xml", itself, own, nothing, told},
    {"data.xmldtd", itself, own, nothing, told},
    {"data.xmlschema", itself, own, nothing, told},
    {"data.xmlweb", itself, own, nothing, told},
    {"data.xslfo", itself, own, nothing, told},
    {"detail.text", itself, own},
    {"firstrowonpage", itself, own, nothing, told},
    {"footer.text", itself, own},
    {"header", itself, own, nothing, {.refuse = live}},  // a group header needs its number: header.1.color
    {"header.text", itself, own},
    {"horizontalscrollmaximum", itself, own, nothing, told},
    {"horizontalscrollmaximum2", itself, own, nothing, told},
    {"horizontalscrollposition", itself, own},
    {"horizontalscrollposition2", itself, own},
    {"horizontalscrollsplit", itself, own},
    {"htmltable.stylesheet", itself, own, nothing, told},
    {"lastrowonpage", itself, own, nothing, told},
    {"name", itself, own, nothing, told},
    {"nested", itself, own, nothing, told},
    {"objects", itself, own, nothing, told},
    {"queryclear", itself, own, relayoutNow, {.refuse = By::describe, .listed = false}},
    {"querymode", itself, own, relayoutNow},
    {"querysort", itself, own, relayoutNow},
    {"selected", itself, own},
    {"selected.data", itself, own, nothing, told},
    {"storage", itself, own, nothing, told},
    {"storagefull", itself, own, nothing, told},
    {"storagepagesize", itself, own},
    {"syntax", itself, own, nothing, told},
    {"syntax.data", itself, own, nothing, told},
    {"table.arguments", itself, own, nothing, told},
    {"table.columns", itself, own, nothing, told},
    {"table.crosstabdata", itself, own, relayoutNow, {.indexed = true}},
    {"table.delete.arguments", itself, own},
    {"table.delete.method", itself, own},
    {"table.delete.type", itself, own},
    {"table.filter", itself, own},
    {"table.gridcolumns", itself, own, nothing, told},
    {"table.insert.arguments", itself, own},
    {"table.insert.method", itself, own},
    {"table.insert.type", itself, own},
    {"table.procedure", itself, own},
    {"table.select", itself, own},
    {"table.select.attribute", itself, own, nothing, told},
    {"table.sort", itself, own},
    {"table.sqlselect", itself, own, nothing, told},
    {"table.update.arguments", itself, own},
    {"table.update.method", itself, own},
    {"table.update.type", itself, own},
    {"trailer", itself, own, nothing, {.refuse = live}},
    {"type", itself, own, nothing, told},
    {"verticalscrollmaximum", itself, own, nothing, told},
    {"verticalscrollposition", itself, own},
    {"visualobjects", itself, own, nothing, told},
    {"vuredirudheight", itself, own, nothing, {.refuse = By::describe, .listed = false}},
    {"vuredirudwidth", itself, own, nothing, {.refuse = By::describe, .listed = false}},
};
// Like settingTable, this has an empty prefix and full names. "header.text" and "table.filter"
// therefore stand here, although the groups "header." and "table." exist as well.
const AttributeTable commandTable{"", commandRows};

// The name of an attribute and its member can differ: "typeid" is kept in `topic`, and
// "typeid.setsortexpr" in `sortExpression`. The texts have an empty text as their answer for an
// absent value, whereas "command" is a number and has none.
constexpr Attribute helpRows[] = {
    {"command", at<&HelpSettings::command>, number},
    {"file", at<&HelpSettings::file>, quoted, nothing, {.absent = ""}},
    {"typeid", at<&HelpSettings::topic>, quoted, nothing, {.absent = ""}},
    {"typeid.importfile", at<&HelpSettings::importFile>, quoted, nothing, {.absent = ""}},
    {"typeid.retrieve.argument", at<&HelpSettings::retrieveArgument>, quoted, nothing, {.absent = ""}},
    {"typeid.retrieve.criteria", at<&HelpSettings::retrieveCriteria>, quoted, nothing, {.absent = ""}},
    {"typeid.saveas", at<&HelpSettings::saveAs>, quoted, nothing, {.absent = ""}},
    {"typeid.setcrosstab", at<&HelpSettings::crosstab>, quoted, nothing, {.absent = ""}},
    {"typeid.setfilter", at<&HelpSettings::filter>, quoted, nothing, {.absent = ""}},
    {"typeid.setsort", at<&HelpSettings::sort>, quoted, nothing, {.absent = ""}},
    {"typeid.setsortexpr", at<&HelpSettings::sortExpression>, quoted, nothing, {.absent = ""}},
};
// There is no written order, and orvexOrder does not mention "help." either. Together with the
// refusal of Compile in orvexGroups, this keeps the help settings out of definitions in both
// directions.
const AttributeTable helpTable{"help.", helpRows};

// What has to be done after a print setting such as the printer or the size of the paper has changed. The columns of a
// grid are laid out again, because a column that does not fit on a page begins on the next one.
constexpr Then sheet = setupPage | layoutGrid;
constexpr Then page = relayoutNow | sheet;  // if the rows have to be laid out again, too
// The last flags say what a change at run time entails. The left and right margins add
// `rebuildGrid` to `page`, unlike the top and bottom ones. Where `compileRange` is given, a
// definition is held to other limits than Modify: "columns" must lie from 1 to 32000 for Modify,
// but a definition may go beyond that, for example with 40000. "printername" shares its member
// with "printer" in orvexRows, so a change through one name shows in the other.
constexpr Attribute printRows[] = {
    {"documentname", at<&PrintSettings::documentName>, escaped},
    {"filename", at<&PrintSettings::fileName>, escaped, nothing, {.absent = ""}},
    {"page.range", at<&PrintSettings::pageRange>, escaped, nothing, {.absent = ""}},
    {"printername", at<&PrintSettings::printerName>, quoted, sheet},
    {"margin.left", at<&PrintSettings::marginLeft>, number, page | rebuildGrid},
    {"margin.right", at<&PrintSettings::marginRight>, number, page | rebuildGrid},
    {"margin.top", at<&PrintSettings::marginTop>, number, page},
    {"margin.bottom", at<&PrintSettings::marginBottom>, number, page},
    {"orientation", at<&PrintSettings::orientation>, number, page, {.range = {0, 3}}},
    {"duplex", at<&PrintSettings::duplex>, number, nothing, {.lenient = true, .range = {0, 3}}},
    {"paper.size", at<&PrintSettings::paperSize>, number, page, {.lenient = true, .range = shortNumber}},
    {"paper.source", at<&PrintSettings::paperSource>, number, page, {.lenient = true, .range = shortNumber}},
    {"color", at<&PrintSettings::color>, number, page, {.lenient = true, .range = {0, 2}}},
    {"quality", at<&PrintSettings::quality>, number, nothing, {.lenient = true, .range = {0, 4}}},
    {"scale", at<&PrintSettings::scale>, number, page, {.lenient = true, .range = atLeastNone}},
    {"copies",
     at<&PrintSettings::copies>,
     number,
     nothing,
     {.lenient = true, .range = atLeastNone, .compile = readCopies}},
    {"page.rangeinclude", at<&PrintSettings::pageRangeInclude>, number, nothing, {.range = {0, 2}, .compileRange = {}}},
    {"columns",
     at<&PrintSettings::columns>,
     number,
     page,
     {.lenient = true, .range = {1, 32000}, .compileRange = positive}},
    {"columns.width",
     at<&PrintSettings::columnsWidth>,
     number,
     page,
     {.lenient = true, .range = atLeastNone, .write = writeColumnsWidth}},  // 0 means that no width was given
    {"custompage.width", at<&PrintSettings::customPageWidth>, number, sheet, {.range = positive}},
    {"custompage.length", at<&PrintSettings::customPageLength>, number, sheet, {.range = positive}},
    {"preview", at<&PrintSettings::preview>, yesNo, nothing, {.write = writePreview}},
    {"preview.rulers", at<&PrintSettings::previewRulers>, yesNo, nothing, {.refuse = byCompile}},
    {"preview.buttons", at<&PrintSettings::previewButtons>, yesNo, relayoutNow},
    {"collate", at<&PrintSettings::collate>, yesNo},
    {"prompt", at<&PrintSettings::prompt>, yesNo},
    {"buttons", at<&PrintSettings::buttons>, yesNo},
    {"canusedefaultprinter", at<&PrintSettings::canUseDefaultPrinter>, yesNo},
    {"overrideprintjob", at<&PrintSettings::overridePrintJob>, yesNo},
    {"cliptext", at<&PrintSettings::clipText>, yesNo},
};
// The order in which the print settings appear in a definition. Three rows of printRows are
// absent: "columns" and "columns.width", which orvexOrder writes further on, and "preview.rulers",
// which Compile refuses and which therefore must not be written. A new row that belongs in
// definitions needs an entry here, too.
constexpr WrittenItem printOrder[] = {
    " printername=@ ",
    " documentname=@ ",
    " filename=@ ",
    {" orientation=@", When::always},
    {" margin.left=@", When::always},
    {" margin.right=@", When::always},
    {" margin.top=@", When::always},
    {" margin.bottom=@", When::always},
    {" paper.size=@", When::always},
    {" paper.source=@", When::always},
    " canusedefaultprinter=@",
    " prompt=@",
    " buttons=@",
    " preview.buttons=@",
    " cliptext=@",
    " overrideprintjob=@",
    " duplex=@",
    " color=@",
    " quality=@",
    " scale=@",
    {" copies=@", When::several},
    {" collate=@", When::no},
    " page.range=@ ",
    " page.rangeinclude=@",
    " custompage.width=@",
    " custompage.length=@",
    " preview=@",
};
// The rows and the entries of the order leave out "print.". Where orvexOrder names such a row
// itself, it has to use the full name, as in " print.columns=@".
const AttributeTable printTable{"print.", printRows, {}, printOrder};

// Shared by the eight numeric label settings. Modify is held to 0 through 32000, while definitions
// have a `compileRange` of their own, so changing the one limit does not change the other.
constexpr AttributeOptions labelSize{.lenient = true, .range = shortNumber, .compileRange = {}};
// Every row asks for `setupLabels`, since each of these settings has a part in how the labels are
// laid out on the sheet. A new label setting will normally need it, too.
constexpr Attribute labelRows[] = {
    {"name", at<&LabelSettings::name>, escaped, setupLabels, {.lenient = true}},
    {"width", at<&LabelSettings::width>, number, setupLabels, labelSize},
    {"height", at<&LabelSettings::height>, number, setupLabels, labelSize},
    {"rows", at<&LabelSettings::rows>, number, setupLabels, labelSize},
    {"rows.spacing", at<&LabelSettings::rowsSpacing>, number, setupLabels, labelSize},
    {"columns", at<&LabelSettings::columns>, number, setupLabels, labelSize},
    {"columns.spacing", at<&LabelSettings::columnsSpacing>, number, setupLabels, labelSize},
    {"ellipse_height", at<&LabelSettings::ellipseHeight>, number, setupLabels, labelSize},
    {"ellipse_width", at<&LabelSettings::ellipseWidth>, number, setupLabels, labelSize},
    {"topdown", at<&LabelSettings::topDown>, yesNo, setupLabels},
    {"sheet", at<&LabelSettings::sheet>, yesNo, setupLabels},
    {"shape", at<&LabelSettings::shape>, choice, setupLabels, {.lenient = true, .words = labelShapes}},
};
// All twelve settings are written whatever their values are, so a label definition is complete
// without knowledge of the defaults. The order differs from that of the rows: the sizes of the
// ellipse come last, after the shape.
constexpr WrittenItem labelOrder[] = {
    {" name=@", When::always},
    {" width=@", When::always},
    {" height=@", When::always},
    {" rows=@", When::always},
    {" rows.spacing=@", When::always},
    {" columns=@", When::always},
    {" columns.spacing=@", When::always},
    {" topdown=@", When::always},
    {" sheet=@", When::always},
    {" shape=@", When::always},
    {" ellipse_height=@", When::always},
    {" ellipse_width=@", When::always},
};
// orvexOrder writes this group for reports in the label style only, although Compile accepts it
// from the "orvex(" statement without such a condition in the group.
const AttributeTable labelTable{"label.", labelRows, {}, labelOrder};

// Apart from "stylesheet", these rows use `Missing::fails`, which treats a value that was never
// set as a failure and not as an ordinary answer.
constexpr Attribute htmlTableRows[] = {
    {"border", at<&HtmlTableSettings::border>, whole, nothing, {.missing = Missing::fails}},
    {"cellpadding", at<&HtmlTableSettings::cellPadding>, whole, nothing, {.missing = Missing::fails}},
    {"cellspacing", at<&HtmlTableSettings::cellSpacing>, whole, nothing, {.missing = Missing::fails}},
    {"generatecss", at<&HtmlTableSettings::generateCss>, boolean, nothing, {.missing = Missing::fails}},
    {"nowrap", at<&HtmlTableSettings::noWrap>, boolean, nothing, {.missing = Missing::fails}},
    {"width", at<&HtmlTableSettings::width>, whole, nothing, {.missing = Missing::fails}},
    {"stylesheet", at<&HtmlTableSettings::styleSheet>, quoted},
};
// The names have capitals here but not in htmlTableRows, so the two spellings have to be kept the
// same except for case. " styleSheet=@ " gives its whole text, including the space after the
// value.
constexpr WrittenItem htmlTableOrder[] = {"border", "cellPadding", "cellSpacing",   "generateCSS",
                                          "noWrap", "width",       " styleSheet=@ "};

// For settings whose absence gives both an answer and a failure. settingRows stands before this
// constant, so its row for "htmlgen.fourglweb" has to spell out the same option.
constexpr AttributeOptions wanted{.missing = Missing::answersAndFails};
// "selflink" and "selflinkargs" work on the same VX_HTML_LINK. The first goes on to the text in
// `link`, the second hands over the whole object with `in`, because the form `links` needs more
// than one text. The rows without `wanted`, such as those for the script files, keep the usual
// treatment of a missing value.
constexpr Attribute htmlGenRows[] = {
    {"browser", at<&HtmlGenSettings::browser>, text, nothing, wanted},
    {"clientcomputedfields", at<&HtmlGenSettings::clientComputedFields>, boolean, nothing, wanted},
    {"clientevents", at<&HtmlGenSettings::clientEvents>, boolean, nothing, wanted},
    {"clientformatting", at<&HtmlGenSettings::clientFormatting>, boolean, nothing, wanted},
    {"clientscriptable", at<&HtmlGenSettings::clientScriptable>, boolean, nothing, wanted},
    {"clientvalidation", at<&HtmlGenSettings::clientValidation>, boolean, nothing, wanted},
    {"commonjsfile", at<&HtmlGenSettings::commonJsFile>, text},
    {"datejsfile", at<&HtmlGenSettings::dateJsFile>, text},
    {"encodeselflinkargs", at<&HtmlGenSettings::encodeSelfLinkArgs>, boolean},
    {"firstonpage", at<&HtmlGenSettings::firstOnPage>, boolean, nothing, wanted},
    {"generatejavascript", at<&HtmlGenSettings::generateJavaScript>, boolean, nothing, wanted},
    {"htmlversion", at<&HtmlGenSettings::htmlVersion>, text, nothing, wanted},
    {"netscapelayers", at<&HtmlGenSettings::netscapeLayers>, boolean},
    {"numberjsfile", at<&HtmlGenSettings::numberJsFile>, text},
    {"objectname", at<&HtmlGenSettings::objectName>, text, nothing, wanted},
    {"pagesize", at<&HtmlGenSettings::pageSize>, whole, nothing, wanted},
    {"resourcebase", at<&HtmlGenSettings::resourceBase>, text},
    {"stringjsfile", at<&HtmlGenSettings::stringJsFile>, text},
    {"tabindexbase", at<&HtmlGenSettings::tabIndexBase>, whole, nothing, wanted},
    {"userjsfile", at<&HtmlGenSettings::userJsFile>, text},
    {"selflink", at<&HtmlGenSettings::selfLink, &VX_HTML_LINK::link>, text},
    {"selflinkargs", in<&HtmlGenSettings::selfLink>, links},
};
// Each row of htmlGenRows has one entry here. The order is that of the written statement, so
// "selfLink" and its arguments stand before "stringJSFile", although their rows are the last ones.
// The arguments have a text with "@" of their own and end with a space.
constexpr WrittenItem htmlGenOrder[] = {
    "browser",          "clientComputedFields", "clientEvents",
    "clientFormatting", "clientScriptable",     "clientValidation",
    "commonJSFile",     "dateJSFile",           "encodeSelfLinkArgs",
    "firstOnPage",      "generateJavaScript",   "htmlVersion",
    "netscapeLayers",   "numberJSFile",         "objectName",
    "pageSize",         "resourceBase",         "selfLink",
    " selfLinkArgs=@ ", "stringJSFile",         "tabIndexBase",
    "userJSFile",
};

// The row uses `wanted` like its namesake in htmlGenRows, but the value is separate: it belongs to
// XhtmlGenSettings.
constexpr Attribute xhtmlGenRows[] = {{"browser", at<&XhtmlGenSettings::browser>, text, nothing, wanted}};
constexpr WrittenItem xhtmlGenOrder[] = {"browser"};

// The rows for style sheets, XML, XSLT and scripts all use PublishSettings, and each list shows
// only the members that apply. `sessionSpecific` can be reached here alone.
constexpr Attribute cssGenRows[] = {
    {"publishpath", at<&PublishSettings::publishPath>, text},
    {"resourcebase", at<&PublishSettings::resourceBase>, text},
    {"sessionspecific", at<&PublishSettings::sessionSpecific>, boolean},
};
constexpr WrittenItem cssGenOrder[] = {"publishPath", "resourceBase", "sessionSpecific"};
// `isInline` can be reached only through this list. Its attribute is called "inline", which is a
// keyword in C++ and cannot be the name of a member.
constexpr Attribute xmlGenRows[] = {
    {"publishpath", at<&PublishSettings::publishPath>, text},
    {"resourcebase", at<&PublishSettings::resourceBase>, text},
    {"inline", at<&PublishSettings::isInline>, boolean},
};
constexpr WrittenItem xmlGenOrder[] = {"publishPath", "resourceBase", "inline"};
// Shared by "xsltgen" and "jsgen", so a row added here appears in both. The values stay apart,
// because each group leads to its own PublishSettings object.
constexpr Attribute publishRows[] = {
    {"publishpath", at<&PublishSettings::publishPath>, text},
    {"resourcebase", at<&PublishSettings::resourceBase>, text},
};
// Goes with publishRows and is shared in the same way. A row added there is not written until it
// has an entry here.
constexpr WrittenItem publishOrder[] = {"publishPath", "resourceBase"};

// Leads from a prefix to the part of the instance that holds the values and to the table that
// knows the rest of the name: "print.margin.left" goes to `print` and then to the row
// "margin.left". Only the first three groups are open to Compile, so these are the ones that an
// "orvex(" statement may contain. The header and the footer share bandTable but have different
// places. Some names that begin with "table." or "header." are in commandTable, whose prefix is
// empty, so one prefix does not settle where a name belongs.
constexpr AttributeGroup orvexGroups[] = {
    {"print.", in<&VX_INSTANCE::print>, printTable},
    {"label.", in<&VX_INSTANCE::label>, labelTable},
    {"richtext.", in<&VX_INSTANCE::richText>, richTextTable},
    {"", itself, settingTable, byCompile},
    {"", itself, commandTable, byCompile},
    {"table.", in<&VX_INSTANCE::table>, liveTableTable, byCompile},
    {"help.", in<&VX_INSTANCE::help>, helpTable, byCompile},
    {"header.", in<&VX_INSTANCE::header>, bandTable, byCompile},
    {"detail.", in<&VX_INSTANCE::detail>, detailTable, byCompile},
    {"summary.", in<&VX_INSTANCE::summary>, summaryTable, byCompile},
    {"footer.", in<&VX_INSTANCE::footer>, bandTable, byCompile},
    {"htmltable.", in<&VX_INSTANCE::web, &WebState::htmlTable>, htmlTableTable, byCompile},
    {"htmlgen.", in<&VX_INSTANCE::web, &WebState::htmlGen>, htmlGenTable, byCompile},
    {"xhtmlgen.", in<&VX_INSTANCE::web, &WebState::xhtmlGen>, xhtmlGenTable, byCompile},
    {"cssgen.", in<&VX_INSTANCE::web, &WebState::cssGen>, cssGenTable, byCompile},
    {"xmlgen.", in<&VX_INSTANCE::web, &WebState::xmlGen>, xmlGenTable, byCompile},
    {"xsltgen.", in<&VX_INSTANCE::web, &WebState::xsltGen>, xsltGenTable, byCompile},
    {"jsgen.", in<&VX_INSTANCE::web, &WebState::jsGen>, jsGenTable, byCompile},
    {"export.xml.", in<&VX_INSTANCE::exports, &ExportState::xml>, xmlExportTable, byCompile},
    {"import.xml.", in<&VX_INSTANCE::exports, &ExportState::xmlImport>, xmlImportTable, byCompile},
    {"export.pdf.", in<&VX_INSTANCE::exports, &ExportState::pdf>, pdfExportTable, byCompile},
    {"export.xhtml.", in<&VX_INSTANCE::exports, &ExportState::xhtml>, xhtmlExportTable, byCompile},
};

// The order of the "orvex(" statement. An entry that ends with a dot, such as "print.", stands for
// a whole group in its own order. "print.columns" and its width follow " htmlvx=@" and not the
// other print settings, so they are listed singly. The third value limits an entry to certain
// styles: " grid.lines=@" is for tables, and "rows_per_detail" is for all but labels. Two rows
// have no entry: "printer", whose value appears as "print.printername", and "crosstab.ignorenew",
// whose effect appears as "crosstab.dynamic".
constexpr WrittenItem orvexOrder[] = {
    {" units=@", When::always},
    {" timer_interval=@", When::always},
    {" color=@", When::always},
    {" processing=@", When::always},
    " pointer=@ ",
    "print.",
    " htmlvx=@",
    {" print.columns=@", When::several},
    " print.columns.width=@",
    {" grid.lines=@", When::always, Styles::table},
    {" grid.columnmove=@", When::no, Styles::table},
    {" selected.mouse=@", When::always},
    " row.resize=@",
    " crosstab.dynamic=@",
    {"label.", When::always, Styles::label},
    {" rows_per_detail=@", When::several, Styles::notLabel},
    {"richtext.", When::set, Styles::richText},
    " message.title=@",
    " font.bias=@",
    " nouserprompt=@",
    " hidegrayline=@",
    " grid.color=@",
    " ole.client.class=@",
    " ole.client.name=@",
};

}  // namespace

// The one table here with groups. They refer to tables that are defined further down or in other
// files, which works because a group needs only their declarations from tables.h.
const AttributeTable orvexTable{"orvex", orvexRows, orvexGroups, orvexOrder};
// From here on, each table serves two purposes: it describes a statement of its own, such as
// "htmlgen(", and it is the target of a group in orvexGroups, where the prefix with the dot is
// given.
const AttributeTable htmlTableTable{"htmltable", htmlTableRows, {}, htmlTableOrder};
const AttributeTable htmlGenTable{"htmlgen", htmlGenRows, {}, htmlGenOrder};
const AttributeTable xhtmlGenTable{"xhtmlgen", xhtmlGenRows, {}, xhtmlGenOrder};
const AttributeTable cssGenTable{"cssgen", cssGenRows, {}, cssGenOrder};
const AttributeTable xmlGenTable{"xmlgen", xmlGenRows, {}, xmlGenOrder};
// Differs from jsGenTable in its name only. If one of them needs a setting that the other must not
// have, it needs rows and an order of its own, as cssGenTable and xmlGenTable have.
const AttributeTable xsltGenTable{"xsltgen", publishRows, {}, publishOrder};
const AttributeTable jsGenTable{"jsgen", publishRows, {}, publishOrder};
