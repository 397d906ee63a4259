// Computes the texts that a chart shows.
//
// Each text has an expression in the language of reports. A small hidden report evaluates it: title, series,
// percentofseries and so on are columns of its only row, and the expressions are its computed fields. To get a text
// that belongs to a series, category, item or tick, the values of this part are stored in that row first.
#pragma once

#include "engine/graph/graph.h"
#include "engine/model/life.h"

struct CompiledReport;
struct VX_GOB_COMPUTE;

class CgrExpressionAnchor {
public:
    // Creates a hidden report with the columns that make sense in an expression for this text. GraphText::graph means
    // all columns.
    explicit CgrExpressionAnchor(const CgrGraph& graph, GraphText text = GraphText::graph);
    ~CgrExpressionAnchor();
    CgrExpressionAnchor(const CgrExpressionAnchor&) = delete;
    CgrExpressionAnchor& operator=(const CgrExpressionAnchor&) = delete;

    InstanceHandle report() const { return handle_; }
    int fieldNumber(GraphText text) const;  // of the computed field for a text; 0 for none

    void useText(GraphText text);  // call this after a change of the text's expression or format
    void useGraph();               // call this after a change of the title, or of the label of an axis
    void useSeries(int number);
    void useCategory(int position);
    void useItem(int series, int item);
    void useValue(GraphAxis axis, const Value& value);  // of a tick

    struct Shown {
        Text text;
        std::optional<Color> color;  // the colour that the format has for this value
    };
    Shown show(GraphText text) const;

private:
    void start();
    VX_GOB_COMPUTE* fieldOf(GraphText text) const;  // null if there is no such field (any more)
    // Compiles the definition of the hidden report that evaluates the texts of the chart. If `onlyField` is set, all
    // other expressions are treated as plain texts.
    CompiledReport compile(std::optional<GraphText> onlyField = {}) const;
    void set(int column, const Value& value);
    void setPart(int column, double part, double whole, const Value& ofNothing = {});

    const CgrGraph& graph_;
    std::vector<int> columns_;             // the columns of the report that evaluates the texts
    InstanceHandle handle_ = 0;            // not a pointer, because expressions can run code that destroys the report
    ByKind<GraphText, bool> isLiteral_{};  // the text is not a valid expression, so it is shown as it is
    double graphSum_ = 0, seriesSum_ = 0, categorySum_ = 0;
    // The sum of the current series, to which the percentages of its items refer. In a pie, this is the sum of the
    // values above 0.
    double shownOfSeries_ = 0;
};
