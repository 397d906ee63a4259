// Computes a text of a chart with another expression or format, before these are stored in the chart.
#pragma once

#include "engine/graph/anchor.h"
#include "engine/model/instance.h"

class GraphTextTrial {
public:
    // The text is computed for the first series, category and item.
    GraphTextTrial(const CgrGraph& graph, GraphText code);

    // `asText` means that the text is not an expression, so it is shown as it is.
    enum class Taken : std::uint8_t { asExpression, asText, no };
    Taken setExpression(const Text& expression);
    void setFormat(const Text& format);

    GraphData dataType() const;  // the type of the values that the expression returns
    CgrExpressionAnchor::Shown shown() const { return anchor_.show(code_); }
    // Returns the report whose columns the expression can use.
    VX_INSTANCE* report() const { return findInstance(anchor_.report()); }

private:
    const VX_GOB* field() const;
    void assign(std::u16string_view attribute, const Text& value);

    const GraphText code_;
    CgrExpressionAnchor anchor_;
};
