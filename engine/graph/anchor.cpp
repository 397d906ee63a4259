/*
 * Writes the source of a small report, compiles it and evaluates the texts of a chart with it. The
 * constructor finds out which expressions are valid, registers the report and stores the values
 * that belong to the whole chart. Callers then store a series, category, item or tick in its row
 * and call show(). Values stay in the row until they are overwritten, and the sums are kept in
 * members, so useSeries() must come before useItem().
 */
#include "engine/graph/anchor.h"

#include "engine/compiler/compile.h"
#include "engine/data/data.h"
#include "engine/expr/attr_value.h"
#include "engine/expr/compile.h"
#include "engine/expr/tree.h"
#include "engine/graph/data.h"
#include "engine/model/column_object.h"
#include "engine/model/names.h"
#include "platform/text/scanner.h"
#include "platform/values/decimal.h"

#include <algorithm>
#include <string>

namespace {

// The order counts: columnNames follows it from 1 on, and the column of an axis is found by adding
// the axis number. For example, seriesColumn + 1 is categoryColumn, and seriesLabelColumn + 1 is
// categoryLabelColumn.
enum Column {
    titleColumn = 1,
    seriesLabelColumn,
    categoryLabelColumn,
    valuesLabelColumn,
    seriesColumn,
    categoryColumn,
    valueColumn,
    graphSumColumn,
    seriesSumColumn,
    categorySumColumn,
    percentOfGraphColumn,
    percentOfSeriesColumn,
    percentOfCategoryColumn,
    seriesPercentColumn,
    categoryPercentColumn,
    seriesCountColumn,
    categoryCountColumn,
    graphTypeColumn,
    seriesNumberColumn,
    categoryNumberColumn,
};

constexpr std::u16string_view columnNames[] = {
    u"title",          u"seriesaxislabel", u"categoryaxislabel", u"valuesaxislabel",      u"series",
    u"category",       u"value",           u"sumforgraph",       u"sumforseries",         u"sumforcategory",
    u"percentofgraph", u"percentofseries", u"percentofcategory", u"seriespercentofgraph", u"categorypercentofgraph",
    u"seriescount",    u"categorycount",   u"graphtype",         u"seriesnumber",         u"categorynumber",
};

constexpr std::u16string_view fieldNames[] = {
    u"",
    u"displaytitle",
    u"displayserieslabel",
    u"displaycategorylabel",
    u"displayvalueslabel",
    u"displayseries",
    u"displaycategory",
    u"displayvalues",
    u"displaylegend",
    u"displaypie",
};

std::u16string typeName(const CgrGraph& graph, int column) {
    // The first decimal among the categories sets the scale for the whole column, so a scale of 2
    // gives decimal(2). Without a decimal, the type of the axis decides.
    if (column == categoryColumn)
        for (const Value& category : graph.categories)
            if (const auto* decimal = std::get_if<VX_DECIMAL>(&category))
                return u"decimal(" + decimalText(scaleOf(*decimal)) + u")";
    static constexpr std::u16string_view names[] = {u"", u"char(255)", u"number", u"datetime", u"date", u"time"};
    const GraphData type = column <= valuesLabelColumn ? GraphData::text
                           : column > valueColumn      ? GraphData::number
                                                       : graph.axis(GraphAxis{column - seriesColumn}).dataType;
    return std::u16string(names[static_cast<int>(type)]);
}

std::u16string quoted(std::u16string_view text, char16_t quote) {
    std::u16string out(1, quote);
    appendEscaped(out, text, std::u16string{quote, u'~'});
    return out += quote;
}

// The columns that make sense in the expression of a text. For example, the text of a category should not use the name
// of a series, because a category belongs to all series.
std::vector<int> columnsFor(const CgrGraph& graph, GraphText text) {
    const bool ofAll = text == GraphText::graph || text == GraphText::values || text == GraphText::pie;
    const bool isLegend = text == GraphText::legend, isOfPie = graph.base == GraphBase::pie;
    // A legend gets the columns of a category in a pie, and those of a series in other charts.
    const bool ofSeries = text == GraphText::series || (isLegend && !isOfPie);
    const bool ofCategory = text == GraphText::categories || (isLegend && isOfPie);
    std::vector<int> columns = {titleColumn,    seriesLabelColumn, categoryLabelColumn, valuesLabelColumn,
                                graphSumColumn, seriesCountColumn, categoryCountColumn, graphTypeColumn};
    const auto add = [&](bool isValid, std::initializer_list<int> others) {
        if (isValid) columns.insert(columns.end(), others);
    };
    add(ofAll || ofSeries, {seriesColumn, seriesSumColumn, seriesPercentColumn, seriesNumberColumn});
    add(ofAll || ofCategory, {categoryColumn, categorySumColumn, categoryPercentColumn, categoryNumberColumn});
    add(ofAll, {valueColumn, percentOfGraphColumn, percentOfSeriesColumn, percentOfCategoryColumn});
    // set() does a binary search in this list, and the groups above are not added in ascending
    // order.
    std::ranges::sort(columns);
    return columns;
}

std::u16string declarationsOf(const CgrGraph& graph, const std::vector<int>& columns) {
    std::u16string text;
    for (const int column : columns) {
        const std::u16string name(columnNames[column - 1]);
        text.append(u"column=(type=").append(typeName(graph, column));
        text += u" name=" + name + u" dbname=\"" + name + u"\")\n";
    }
    return text;
}

VX_GOB_COMPUTE* findField(const VX_INSTANCE* report, GraphText code) {
    return report ? as<VX_GOB_COMPUTE>(objectNamed(*report, Text(fieldNames[static_cast<int>(code)]))) : nullptr;
}

bool isUnderstood(const CompiledReport& report, GraphText code) {
    const VX_GOB_COMPUTE* const field = findField(report.instance.get(), code);
    return field && field->expression && !field->expression->pending;
}

}  // namespace

CgrExpressionAnchor::CgrExpressionAnchor(const CgrGraph& graph, GraphText text)
    : graph_(graph), columns_(columnsFor(graph, text)) {
    // This must come first, because set() can store nothing until the report is registered and has
    // its row.
    start();
    useGraph();
    set(graphSumColumn, graphSum_ = grGraphSum(graph));
    set(seriesCountColumn, double(graph.seriesCount()));
    set(categoryCountColumn, double(graph.categoryCount()));
    set(graphTypeColumn, double(graphTypeFacts(graph.type)->number));
}

CgrExpressionAnchor::~CgrExpressionAnchor() {
    if (VX_INSTANCE* instance = findInstance(handle_)) destroyInstance(*instance);
}

VX_GOB_COMPUTE* CgrExpressionAnchor::fieldOf(GraphText text) const { return findField(findInstance(handle_), text); }

int CgrExpressionAnchor::fieldNumber(GraphText text) const {
    const bool isText = text >= GraphText::title && text <= GraphText::pie;
    const VX_GOB_COMPUTE* const field = isText ? fieldOf(text) : nullptr;
    return field ? field->number : 0;
}

void CgrExpressionAnchor::useText(GraphText text) {
    if (text == GraphText::graph) text = GraphText::legend;
    VX_GOB_COMPUTE* const field = fieldOf(text);
    if (!field) return;
    // The flag is cleared before the test. Otherwise compile() would quote the new expression, and
    // any text would seem to be valid.
    isLiteral_[text] = false;
    isLiteral_[text] = !isUnderstood(compile(text), text);
    // Compiled with the final flag, so `made` has the expression if it is valid, and otherwise its
    // characters as a plain text.
    const CompiledReport report = compile(text);
    const VX_GOB_COMPUTE* const made = findField(report.instance.get(), text);
    if (!made) return;
    // Compiles the expression again for the hidden report. In `report`, the fields of all other texts are plain texts,
    // so they can have other types than in the hidden report.
    field->expression =
        vxCompileExpr(symbolsOf(*findInstance(handle_)), made->expression->source, Root::any, Written::expression)
            .value;
    field->format = vxExprCopy(made->format);
}

void CgrExpressionAnchor::useGraph() {
    set(titleColumn, graph_.title);
    for (const CgrAxis& axis : graph_.axes) set(seriesLabelColumn + static_cast<int>(axis.kind), axis.label);
}

CompiledReport CgrExpressionAnchor::compile(std::optional<GraphText> onlyField) const {
    std::u16string text =
        u"release 10;\norvex(units=0 timer_interval=0 color=1073741824 processing=0)\n"
        u"header(height=1) summary(height=1) footer(height=1) detail(height=10)\ntable(" +
        declarationsOf(graph_, columns_) + u")\n";
    for (const GraphText code : ownTexts) {
        const CgrText& shown = *grTextByCode(graph_, code);
        const bool isLiteral = isLiteral_[code] || (onlyField && onlyField != code);
        const std::u16string expression(shown.expression.view());
        // A plain text is quoted twice, first as a literal of the expression language and then as
        // the value of the property. So the text abc becomes "'abc'", while the expression abc
        // becomes "abc".
        text += u"compute(band=detail x=\"0\" y=\"0\" width=\"9\" height=\"9\" format=" + quoted(shown.format, u'"') +
                u" expression=" + quoted(isLiteral ? quoted(expression, u'\'') : expression, u'"');
        text.append(u" name=").append(fieldNames[static_cast<int>(code)]).append(u")\n");
    }
    return compileText(text, graph_.hostContext);
}

// Creates the hidden report. If the expression of a text is not valid, the expression itself is shown, as a plain text.
// An expression can also fail only because it uses the field of such a text. So each expression that failed is compiled
// once more, with plain texts in place of all others.
void CgrExpressionAnchor::start() {
    CompiledReport report = compile();
    // Only expressions that failed are tried alone. If one is invalid and a second uses its field,
    // both fail at first, but the second compiles alone and stays an expression.
    for (const GraphText code : ownTexts)
        if (!isUnderstood(report, code)) isLiteral_[code] = !isUnderstood(compile(code), code);
    // Once a text has become a literal, its field and the fields that use it must be compiled in
    // the new form.
    if (std::ranges::find(isLiteral_, true) != isLiteral_.end()) report = compile();
    if (!report.instance) return;

    VX_INSTANCE& instance = registerInstance(std::move(report.instance));
    handle_ = instance.handle;
    startRows(instance);
    instance.rows.set->append();
}

void CgrExpressionAnchor::set(int column, const Value& value) {
    // Columns that this text does not have are skipped, so callers can store all they know. The
    // place in the list is the column number in the report, not the enum value: for the text of a
    // series, graphSumColumn is 8 but sixth in the list, so it is stored in column 6.
    const auto place = std::ranges::lower_bound(columns_, column);
    if (place == columns_.end() || *place != column) return;
    if (VX_INSTANCE* instance = findInstance(handle_))
        instance->rows.set->store(1, static_cast<int>(place - columns_.begin()) + 1, value);
}

// Stores a fraction, so 30 of 120 gives 0.25. If `whole` is 0, `ofNothing` is stored instead of a
// division by 0.
void CgrExpressionAnchor::setPart(int column, double part, double whole, const Value& ofNothing) {
    set(column, whole != 0 ? Value(part / whole) : ofNothing);
}

void CgrExpressionAnchor::useSeries(int number) {
    const CgrSeries* series = graph_.seriesAt(number);
    if (!series) return;
    seriesSum_ = grSeriesSum(*series);
    // With the values 30, 10 and -10, the plain sum is 30, but the slices of a pie share 40. So
    // the first item has 0.75 of the pie, not 1.
    shownOfSeries_ = graph_.base == GraphBase::pie ? grRingSum(*series) : seriesSum_;
    set(seriesColumn, series->label);
    set(seriesNumberColumn, double(number));
    set(seriesSumColumn, seriesSum_);
    setPart(seriesPercentColumn, seriesSum_, graphSum_);
}

void CgrExpressionAnchor::useCategory(int position) {
    categorySum_ = grCategorySum(graph_, position);
    if (graph_.hasCategories())
        set(categoryColumn, position <= graph_.categoryCount() ? graph_.categories[position - 1] : Value());
    set(categoryNumberColumn, double(position));
    set(categorySumColumn, categorySum_);
    // A negative total counts as 0, so the percentage is left empty. The percentage of a series is
    // divided by the total as it is.
    setPart(categoryPercentColumn, categorySum_, std::max(0.0, graphSum_));
}

// The series must exist, and useSeries() must have been called for it, because shownOfSeries_ is
// only read here. The category is stored by this method itself. Without an item, the row keeps its
// earlier values.
void CgrExpressionAnchor::useItem(int series, int position) {
    const CgrItem* item = graph_.seriesAt(series)->item(position);
    if (!item) return;
    useCategory(position);
    if (!graph_.hasCategories()) set(categoryColumn, item->x);
    // A value without a number counts as 0 in the percentages, but the value column still gets it
    // unchanged.
    const double number = grNumberOf(item->y).value_or(0);
    set(valueColumn, item->y);
    setPart(percentOfGraphColumn, number, graphSum_, 0.0);
    setPart(percentOfSeriesColumn, number, shownOfSeries_, 0.0);
    setPart(percentOfCategoryColumn, number, std::max(0.0, categorySum_));
}

// Changes only the column of this axis. Sums and percentages in the row remain those of the
// earlier calls.
void CgrExpressionAnchor::useValue(GraphAxis axis, const Value& value) {
    set(seriesColumn + static_cast<int>(axis), value);
}

CgrExpressionAnchor::Shown CgrExpressionAnchor::show(GraphText text) const {
    const VX_GOB_COMPUTE* const field = fieldOf(text);
    if (!field) return {};
    VX_EVAL_CONTEXT context(*findInstance(handle_), 0);
    const DisplayText shown = vxComputeDisplayText(*field, context);
    return {grExpandEscapes(shown.text), shown.color};
}
