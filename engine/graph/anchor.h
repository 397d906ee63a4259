// The texts that a chart shows.
//
// Each is what an expression yields, written in the language of reports: title, series, percentofseries and so on are
// columns of a small report with one row, and the expressions are its computed fields. To get a text, the values of the
// series, category or item in question are stored in that row.
#pragma once

#include "engine/graph/graph.h"
#include "engine/model/life.h"

struct CompiledReport;
struct VX_GOB_COMPUTE;

class CgrExpressionAnchor {
public:
    // With the columns that mean something in one text; for the whole chart with all of them.
    explicit CgrExpressionAnchor(const CgrGraph& graph, GraphText text = GraphText::graph);
    ~CgrExpressionAnchor();
    CgrExpressionAnchor(const CgrExpressionAnchor&) = delete;
    CgrExpressionAnchor& operator=(const CgrExpressionAnchor&) = delete;

    InstanceHandle report() const { return handle_; }
    int fieldNumber(GraphText text) const;  // of the computed field for a text; 0 for none

    void useText(GraphText text);  // its expression and its format, after a change
    void useGraph();               // title and labels, after a change
    void useSeries(int number);
    void useCategory(int position);
    void useItem(int series, int item);
    void useValue(GraphAxis axis, const Value& value);  // of a tick

    struct Shown {
        Text text;
        std::optional<Color> color;  // that the format picks
    };
    Shown show(GraphText text) const;

private:
    void start();
    VX_GOB_COMPUTE* fieldOf(GraphText text) const;                          // null when the program destroyed it
    CompiledReport compile(std::optional<GraphText> onlyField = {}) const;  // others become plain texts
    void set(int column, const Value& value);
    void setPart(int column, double part, double whole, const Value& ofNothing = {});

    const CgrGraph& graph_;
    std::vector<int> columns_;             // that it has
    InstanceHandle handle_ = 0;            // the host's functions may run in expressions
    ByKind<GraphText, bool> isLiteral_{};  // the text is no expression, so it stands for itself
    double graphSum_ = 0, seriesSum_ = 0, categorySum_ = 0;
    double shownOfSeries_ = 0;  // what its items are parts of
};
