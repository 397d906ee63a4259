// Attributes of nested reports, charts, crosstabs, documents and drawings.
#include "engine/model/embedded.h"
#include "engine/compiler/attributes/forms.h"
#include "engine/compiler/attributes/place.h"
#include "engine/compiler/attributes/tables.h"
#include "engine/compiler/context.h"
#include "engine/compiler/write.h"

using enum Form;
using enum Then;

namespace {

// Describe and modify work on an object that exists already. A row that refuses both can still be
// set by a definition.
constexpr By live = By::describe | By::modify;

// The result of `as` isn't tested, so the owner has to be a nested report. That holds for the two
// functions below because only `reportRows` uses them.
VX_GOB_REPORT& reportOf(Subject subject) { return *as<VX_GOB_REPORT>(static_cast<VX_GOB*>(subject.owner)); }

// Reads the whole list before it changes the report. If the list can't be read, `arguments` and
// `hasArguments` both keep their earlier values.
bool readNestArguments(CompileContext& context, Subject subject, const AttributeEntry&) {
    auto arguments = readValueList(context);
    if (!arguments) return false;
    reportOf(subject).arguments = std::move(*arguments);
    // Set for an empty list as well. This keeps a report whose arguments were given as an empty
    // list apart from one without the attribute, and `writeNestArguments` depends on the
    // difference.
    reportOf(subject).hasArguments = true;
    return true;
}
// There are three results: nothing if the attribute wasn't given, a question mark if the list is
// empty, and otherwise a list in parentheses. Two arguments give `((first),(second))`, each source
// passed through `quotedText`.
void writeNestArguments(std::u16string& out, Subject subject, const AttributeEntry&) {
    const VX_GOB_REPORT& report = reportOf(subject);
    if (!report.hasArguments) return;
    out += u"nest_arguments=\n";
    if (report.arguments.empty()) {
        out += u"? ";
        return;
    }
    out += u'(';
    for (const Attr& argument : report.arguments) {
        // The comparison is by address, so two arguments with the same text still get a comma
        // between them. The loop variable must remain a reference: the address of a copy would
        // never match and the list would begin with a comma.
        if (&argument != &report.arguments.front()) out += u',';
        out += u'(' + quotedText(argument->source) + u')';
    }
    out += u") ";
}

// Size, place and content of a nested report affect the rows around it, so those attributes ask
// for `relayoutRows`. `criteria` and `nest_arguments` have no consequences. The arguments are a
// list that no common form covers, hence `own` with a reader and a writer. `moveable` and
// `resizeable` can be described but not modified.
constexpr Attribute reportRows[] = {
    {"x", at<&VX_GOB::x>, across, relayoutRows, {.required = true}},
    {"y", at<&VX_GOB::y>, down, relayoutRows, {.required = true}},
    {"width", at<&VX_GOB::width>, across, relayoutRows, {.required = true}},
    {"moveable", at<&VX_GOB::moveable>, zeroOne, nothing, {.refuse = By::modify}},
    {"resizeable", at<&VX_GOB::resizeable>, zeroOne, nothing, {.refuse = By::modify}},
    {"hidesnaked", at<&VX_GOB::hideSnaked>, zeroOne, nothing, {.refuse = live, .listed = false}},
    {"slideleft", at<&VX_GOB::slideLeft>, yesNo, invalidate | relayoutRows},
    {"dataobject", at<&VX_GOB_REPORT::dataObject>, quoted, relayoutRows, {.lenient = true}},
    {"criteria", at<&VX_GOB_REPORT::criteria>, quoted, nothing, {.lenient = true}},
    {"nest_arguments",
     at<&VX_GOB_REPORT::arguments>,
     own,
     nothing,
     {.compile = readNestArguments, .write = writeNestArguments}},
    {"newpage", at<&VX_GOB_REPORT::newPage>, yesNo, relayoutRows},
    {"trail_footer", at<&VX_GOB_REPORT::trailFooter>, yesNo, relayoutRows},
    {"height.autosize", at<&VX_GOB::heightAutosize>, yesNo, relayoutRows},
    {"border", at<&VX_GOB::border>, whole, relayoutRows},
};
constexpr AttributeGroup reportGroups[] = {
    {"", itself, commonTable},
    {"", itself, positionTable},
    {"accessible", in<&VX_GOB::accessible>, accessibleTable},
};
// Only `trail_footer` is marked `When::always`; `newpage`, of the same form, is not.
constexpr WrittenItem reportOrder[] = {"common.",    "position.", "border",     {"trail_footer", When::always},
                                       "newpage",    "criteria",  "dataobject", "nest_arguments",
                                       "accessible."};

constexpr Attribute graphTextRows[] = {
    {"alignment", at<&GraphTextAttrs::alignment>, whole},
    {"autosize", at<&GraphTextAttrs::autosize>, whole},
    {"backcolor", at<&GraphTextAttrs::backColor>, whole},
    {"format", at<&GraphTextAttrs::format>, text},
    {"textcolor", at<&GraphTextAttrs::textColor>, whole},
    {"displayexpression", at<&GraphTextAttrs::displayExpression>, text},
};
constexpr AttributeGroup graphTextGroups[] = {{"font.", in<&GraphTextAttrs::font>, fontTable}};
constexpr WrittenItem graphTextOrder[] = {"alignment", "autosize",  "backcolor",        "font.",
                                          "format",    "textcolor", "displayexpression"};
// Five parts of a chart share this table: the values and labels of an axis, the title, the legend
// and the pie text. A row added above is therefore known under all of their prefixes.
const AttributeTable graphTextTable{"dispattr.", graphTextRows, graphTextGroups, graphTextOrder};

// The ends of the scale exist twice, as numbers with the form `real` and as dates with the form
// `moment`, each in a member of its own. Setting one kind doesn't touch the other. The data and
// the sorting of an axis aren't here but in `graphRows`.
constexpr Attribute axisRows[] = {
    {"autoscale", at<&VX_GRAPH_AXIS::autoscale>, whole},
    {"displayeverynlabels", at<&VX_GRAPH_AXIS::displayEveryNLabels>, whole},
    {"droplines", at<&VX_GRAPH_AXIS::dropLines>, whole},
    {"frame", at<&VX_GRAPH_AXIS::frame>, whole},
    {"label", at<&VX_GRAPH_AXIS::label>, text},
    {"majordivisions", at<&VX_GRAPH_AXIS::majorDivisions>, whole},
    {"majorgridline", at<&VX_GRAPH_AXIS::majorGridline>, whole},
    {"majortic", at<&VX_GRAPH_AXIS::majorTic>, whole},
    {"maximumvalue", at<&VX_GRAPH_AXIS::maximumValue>, real},
    {"minimumvalue", at<&VX_GRAPH_AXIS::minimumValue>, real},
    {"maxvaldatetime", at<&VX_GRAPH_AXIS::maximumDate>, moment},
    {"minvaldatetime", at<&VX_GRAPH_AXIS::minimumDate>, moment},
    {"minordivisions", at<&VX_GRAPH_AXIS::minorDivisions>, whole},
    {"minorgridline", at<&VX_GRAPH_AXIS::minorGridline>, whole},
    {"minortic", at<&VX_GRAPH_AXIS::minorTic>, whole},
    {"originline", at<&VX_GRAPH_AXIS::originLine>, whole},
    {"primaryline", at<&VX_GRAPH_AXIS::primaryLine>, whole},
    {"roundto", at<&VX_GRAPH_AXIS::roundTo>, real},
    {"roundtounit", at<&VX_GRAPH_AXIS::roundToUnit>, whole},
    {"scaletype", at<&VX_GRAPH_AXIS::scaleType>, whole},
    {"scalevalue", at<&VX_GRAPH_AXIS::scaleValue>, whole},
    {"secondaryline", at<&VX_GRAPH_AXIS::secondaryLine>, whole},
    {"shadebackedge", at<&VX_GRAPH_AXIS::shadeBackEdge>, whole},
};
// Prefixes add up along the nesting. The alignment of the labels on the series axis is
// `series.labeldispattr.alignment`: `series.` from `graphGroups`, `labeldispattr.` from here and
// the row from `graphTextRows`.
constexpr AttributeGroup axisGroups[] = {
    {"dispattr.", in<&VX_GRAPH_AXIS::values>, graphTextTable, By::nobody, nothing, true},
    {"labeldispattr.", in<&VX_GRAPH_AXIS::labels>, graphTextTable, By::nobody, nothing, true},
};
constexpr WrittenItem axisOrder[] = {
    "autoscale",      "displayeverynlabels", "droplines",      "frame",         "label",
    "majordivisions", "majorgridline",       "majortic",       "maximumvalue",  "minimumvalue",
    "maxvaldatetime", "minvaldatetime",      "minordivisions", "minorgridline", "minortic",
    "originline",     "primaryline",         "roundto",        "roundtounit",   "scaletype",
    "scalevalue",     "secondaryline",       "shadebackedge",  "dispattr.",     "labeldispattr.",
};
const AttributeTable axisTable{"axis.", axisRows, axisGroups, axisOrder};

// `at` takes two members for the axis data: the first leads from the chart to the axis, the second
// to the field in it. The bare name `series` thus means the data, and `series.` with a dot means
// the axis settings. `series.sort` and `category.sort` are rows here because `axisRows` has no
// `sort`, and so `values` has none at all.
constexpr Attribute graphRows[] = {
    {"hidesnaked", at<&VX_GOB::hideSnaked>, zeroOne, watchPointer, {.listed = false}},
    {"graphtype", at<&VX_GOB_GRAPH::graphType>, whole},
    {"title", at<&VX_GOB_GRAPH::title>, text},
    {"backcolor", at<&VX_GOB_GRAPH::backColor>, whole},
    {"border", at<&VX_GOB::border>, whole, widenReport},
    {"color", at<&VX_GOB_GRAPH::color>, whole},
    {"depth", at<&VX_GOB_GRAPH::depth>, whole},
    {"elevation", at<&VX_GOB_GRAPH::elevation>, whole},
    {"legend", at<&VX_GOB_GRAPH::legend>, whole},
    {"overlappercent", at<&VX_GOB_GRAPH::overlapPercent>, whole},
    {"perspective", at<&VX_GOB_GRAPH::perspective>, whole},
    {"rotation", at<&VX_GOB_GRAPH::rotation>, whole},
    {"shadecolor", at<&VX_GOB_GRAPH::shadeColor>, whole},
    {"spacing", at<&VX_GOB_GRAPH::spacing>, whole},
    {"plotnulldata", at<&VX_GOB_GRAPH::plotNullData>, real},
    {"range", at<&VX_GOB_GRAPH::range>, number},
    {"sizetodisplay", at<&VX_GOB::sizeToDisplay>, zeroOne, invalidate | relayoutIfAutosized},
    {"series", at<&VX_GOB_GRAPH::series, &VX_GRAPH_AXIS::data>, list},
    {"category", at<&VX_GOB_GRAPH::category, &VX_GRAPH_AXIS::data>, list},
    {"values", at<&VX_GOB_GRAPH::values, &VX_GRAPH_AXIS::data>, list},
    {"series.sort", at<&VX_GOB_GRAPH::series, &VX_GRAPH_AXIS::sort>, whole},
    {"category.sort", at<&VX_GOB_GRAPH::category, &VX_GRAPH_AXIS::sort>, whole},
};
// The fourth field names who is refused. The `accessible` attributes of a chart can be read and
// described but not modified, unlike those of a nested report. The same `axisTable` serves three
// axes, each through its own member.
constexpr AttributeGroup graphGroups[] = {
    {"", itself, commonTable},
    {"", itself, positionTable},
    {"accessible", in<&VX_GOB::accessible>, accessibleTable, By::modify},
    {"category.", in<&VX_GOB_GRAPH::category>, axisTable},
    {"values.", in<&VX_GOB_GRAPH::values>, axisTable},
    {"series.", in<&VX_GOB_GRAPH::series>, axisTable},
    {"title.dispattr.", in<&VX_GOB_GRAPH::titleText>, graphTextTable, By::nobody, nothing, true},
    {"legend.dispattr.", in<&VX_GOB_GRAPH::legendText>, graphTextTable, By::nobody, nothing, true},
    {"pie.dispattr.", in<&VX_GOB_GRAPH::pieText>, graphTextTable, By::nobody, nothing, true},
};
// `values` and `values.` are different items: the first is the row with the data, the second the
// group with the axis settings. The item for `range` brings its own blanks and marks the place of
// the value with `@`.
constexpr WrittenItem graphOrder[] = {
    "common.",
    "position.",
    "graphtype",
    "title",
    "title.dispattr.",
    "pie.dispattr.",
    "backcolor",
    "border",
    "color",
    "depth",
    "elevation",
    "legend",
    "legend.dispattr.",
    "overlappercent",
    "perspective",
    "rotation",
    "shadecolor",
    "spacing",
    "plotnulldata",
    "series",
    "series.sort",
    "category",
    "category.sort",
    "values",
    "series.",
    "category.",
    "values.",
    {" range=@ ", When::always},
    "accessible.",
};

// `band` has a reader of its own because a band is looked up, not converted from text. It has no
// item in `crosstabOrder`; the writer of `crosstabonly` supplies one instead.
constexpr Attribute crosstabRows[] = {
    {"band",
     at<&VX_GOB::band>,
     own,
     nothing,
     {.listed = false,
      .compile =
          [](CompileContext& context, Subject subject, const AttributeEntry&) {
              // Assigns first and then tests what was assigned. If `readBand` gives null, the
              // attribute fails and the object's band is null, too, so here a failed read doesn't
              // keep the earlier value.
              return (static_cast<VX_GOB*>(subject.owner)->band = readBand(context)) != nullptr;
          }}},
    {"columns", at<&VX_GOB_CROSSTAB::columns>, list},
    {"rows", at<&VX_GOB_CROSSTAB::rows>, list},
    {"values", at<&VX_GOB_CROSSTAB::values>, list},
    {"sourcenames", at<&VX_GOB_CROSSTAB::sourceNames>, quoted, nothing, {.listed = false}},
    {"crosstabonly",
     at<&VX_GOB_CROSSTAB::crosstabOnly>,
     yesNo,
     nothing,
     {.listed = false,
      .write =
          [](std::u16string& out, Subject subject, const AttributeEntry& entry) {
              // The band that follows the value is fixed text and isn't taken from the object. It
              // comes out together with `crosstabonly`, so removing that item from the order would
              // remove the band as well.
              out += u"crosstabonly=";
              appendValue(out, subject, entry);
              out += u"  band=foreground ";
          }}},
};
constexpr AttributeGroup crosstabGroups[] = {{"accessible", in<&VX_GOB::accessible>, accessibleTable}};
// The item for `sourcenames` spells out blanks on both sides of the equals sign, which the names
// written by the functions here don't have.
constexpr WrittenItem crosstabOrder[] = {"columns",          "rows",         "values",
                                         "sourcenames = @ ", "crosstabonly", "accessible."};

constexpr Range flagLike = {0, 1};
// Where a row has a `range`, its `compileRange` is set separately, so definitions aren't held to 0
// to 1, or 0 to 2 for `contentsallowed`. `type` and `binaryindex` are refused to modify, and
// `sizetodisplay` can only come from a definition.
constexpr Attribute oleRows[] = {
    {"clientname", at<&VX_GOB_OLE::clientName>, quoted},
    {"type", at<&VX_GOB_OLE::type>, number, nothing, {.refuse = By::modify}},
    {"range", at<&VX_GOB_OLE::range>, number},
    {"sizetodisplay", at<&VX_GOB::sizeToDisplay>, zeroOne, nothing, {.refuse = live}},
    {"binaryindex", at<&VX_GOB_OLE::binaryIndex>, number, nothing, {.refuse = By::modify}},
    {"activation",
     at<&VX_GOB_OLE::activation>,
     number,
     nothing,
     {.listed = false, .range = flagLike, .compileRange = {}}},
    {"displaytype", at<&VX_GOB_OLE::displayType>, number, nothing, {.range = flagLike, .compileRange = {}}},
    {"contentsallowed", at<&VX_GOB_OLE::contentsAllowed>, number, nothing, {.range = {0, 2}, .compileRange = {}}},
    {"linkupdateoptions", at<&VX_GOB_OLE::linkOptions>, number, nothing, {.range = flagLike, .compileRange = {}}},
    {"groupby", at<&VX_GOB_OLE::groupBy>, list},
    {"target", at<&VX_GOB_OLE::target>, list},
    {"border", at<&VX_GOB::border>, whole, nothing, {.refuse = By::describe}},
};
constexpr AttributeGroup oleGroups[] = {
    {"", itself, carriedPointerTable},
    {"", itself, commonTable},
    {"", itself, positionTable},
    {"accessible", in<&VX_GOB::accessible>, accessibleTable},
};
constexpr WrittenItem oleOrder[] = {
    "common.",
    "position.",
    "border",
    "groupby",
    "target",
    "clientname",
    {"range", When::always},
    {"displaytype", When::always},
    {"activation", When::always},
    {"contentsallowed", When::always},
    {"linkupdateoptions", When::always},
    {"binaryindex", When::always},
    "type",
    "accessible.",
};

// Modify may have set the name as a plain text. Definitions need an expression, so the text becomes a string literal.
void writeClientName(std::u16string& out, Subject subject, const AttributeEntry& entry) {
    const Attr& name = *entry.look<Attr>(subject.owner);
    // An empty attribute writes nothing, and the test has to come before `name` is used below.
    if (!name) return;
    std::u16string_view expression = name->source;
    // Declared outside the branches because `expression` is only a view and may point into it. A
    // string local to the last branch would be gone before the view is used.
    std::u16string literal;
    // Only a value with `readAsText` can have a text before the tab. In other values a tab is part
    // of the expression and must not cut it.
    const std::size_t tab = name->readAsText ? expression.find(u'\t') : expression.npos;
    // After a tab the rest is already an expression: a source of `abc`, tab, `name` leaves `name`.
    // Without one, a value that has neither a tree nor a pending expression is plain text and
    // becomes a literal. In the remaining case the source is an expression and is used as it
    // stands.
    if (tab != expression.npos)
        expression = expression.substr(tab + 1);
    else if (!name->tree && !name->pending)
        expression = literal = quotedText(expression);
    // This quoting is for the attribute value and applies to every case. A plain text is therefore
    // quoted twice, first as a literal inside the expression and then as a whole.
    out += u"clientname=" + quotedText(expression) + u" ";
}

constexpr Attribute tableBlobRows[] = {
    {"clientname",
     at<&VX_GOB_TABLEBLOB::clientName>,
     expression,
     nothing,
     {.required = true, .write = writeClientName}},
    {"oleclass", at<&VX_GOB_TABLEBLOB::oleClass>, text},
    {"border", at<&VX_GOB::border>, whole, widenReport},
    {"hidesnaked", at<&VX_GOB::hideSnaked>, zeroOne, nothing, {.refuse = live, .listed = false}},
};
// `blobTable` has an empty prefix but works on `source`, so its names stand beside the object's
// own although the values are kept one level deeper.
constexpr AttributeGroup tableBlobGroups[] = {
    {"", itself, commonTable},
    {"", itself, positionTable},
    {"", in<&VX_GOB_TABLEBLOB::source>, blobTable},
    {"accessible", in<&VX_GOB::accessible>, accessibleTable},
};
constexpr WrittenItem tableBlobOrder[] = {
    "common.",  "id",         "position.", {"table", When::always}, {"keyclause", When::always}, "template",
    "oleclass", "clientname", "border",    "accessible.",
};

// `template` goes through `source` to `fileTemplate` and can only come from a definition. The last
// two rows bar names that `editStyleOrder` writes for a column from the same `inkTable`. They have
// to stand here as rows, because the group `ink.` brings in that table as a whole.
constexpr Attribute inkPictureRows[] = {
    {"backimage", at<&VX_GOB_INKPIC::backImage>, text, quiet, {.required = true}},
    {"border", at<&VX_GOB::border>, whole, widenReport},
    {"hidesnaked", at<&VX_GOB::hideSnaked>, zeroOne, nothing, {.refuse = live, .listed = false}},
    {"template", at<&VX_GOB_INKPIC::source, &BlobSource::fileTemplate>, text, nothing, {.refuse = live}},
    {"enabled", at<&VX_GOB_INKPIC::enabled>, yesNo},
    {"inkpic.autoerase", at<&VX_GOB_INKPIC::autoErase>, yesNo},
    {"inkpic.backcolor", at<&VX_GOB_INKPIC::backColor>, number},
    {"inkpic.collectionmode", at<&VX_GOB_INKPIC::collectionMode>, number},
    {"inkpic.dynamicrendering", at<&VX_GOB_INKPIC::dynamicRendering>, yesNo},
    {"inkpic.editmode", at<&VX_GOB_INKPIC::editMode>, number},
    {"inkpic.erasermode", at<&VX_GOB_INKPIC::eraserMode>, number},
    {"inkpic.eraserwidth", at<&VX_GOB_INKPIC::eraserWidth>, number},
    {"inkpic.highcontrastink", at<&VX_GOB_INKPIC::highContrastInk>, yesNo},
    {"inkpic.inkenabled", at<&VX_GOB_INKPIC::inkEnabled>, yesNo},
    {"inkpic.marginx", at<&VX_GOB_INKPIC::marginX>, number},
    {"inkpic.marginy", at<&VX_GOB_INKPIC::marginY>, number},
    {"inkpic.picturesizemode", at<&VX_GOB_INKPIC::pictureSizeMode>, number},
    {"ink.fittocurve", itself, own, nothing, {.refuse = By::compile | live}},
    {"ink.rasteroperation", itself, own, nothing, {.refuse = By::compile | live}},
};
// `accessible` refuses describe here, where the chart refuses modify, so the two entries can't be
// copied from one another.
constexpr AttributeGroup inkPictureGroups[] = {
    {"", itself, commonTable},
    {"", itself, positionTable},
    {"", in<&VX_GOB_INKPIC::source>, blobTable},
    {"ink.", in<&VX_GOB_INKPIC::ink>, inkTable},
    {"accessible", in<&VX_GOB::accessible>, accessibleTable, By::describe},
};
// The ink settings are listed singly. An item `ink.` would stand for the whole group, including
// `ink.fittocurve` and `ink.rasteroperation`, which this object refuses.
constexpr WrittenItem inkPictureOrder[] = {
    "common.",
    "id",
    "position.",
    "border",
    {"table", When::always},
    {"keyclause", When::always},
    "template",
    "backimage",
    "inkpic.autoerase",
    "inkpic.backcolor",
    {"inkpic.dynamicrendering", When::always},
    {"inkpic.highcontrastink", When::always},
    {"inkpic.inkenabled", When::always},
    {"enabled", When::always},
    "ink.antialiased",
    "ink.ignorepressure",
    "inkpic.collectionmode",
    "inkpic.editmode",
    "inkpic.eraserwidth",
    "inkpic.erasermode",
    "inkpic.marginx",
    "inkpic.marginy",
    "inkpic.picturesizemode",
    "ink.color",
    "ink.height",
    "ink.width",
    "ink.pentip",
    "ink.transparency",
    "accessible.",
};

}  // namespace

const AttributeTable reportTable{"report", reportRows, reportGroups, reportOrder};
const AttributeTable graphTable{"graph", graphRows, graphGroups, graphOrder};
const AttributeTable crosstabTable{"crosstab", crosstabRows, crosstabGroups, crosstabOrder};
const AttributeTable oleTable{"ole", oleRows, oleGroups, oleOrder};
const AttributeTable tableBlobTable{"tableblob", tableBlobRows, tableBlobGroups, tableBlobOrder};
const AttributeTable inkPictureTable{"inkpic", inkPictureRows, inkPictureGroups, inkPictureOrder};
