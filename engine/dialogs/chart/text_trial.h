// One text of a chart with another expression or format, before the chart has them.
#pragma once

#include "engine/graph/anchor.h"
#include "engine/model/instance.h"

class GraphTextTrial {
public:
    // Shows what the first series, category and item give.
    GraphTextTrial(const CgrGraph& graph, GraphText code);

    enum class Taken : std::uint8_t { asExpression, asText, no };  // as text: it stands for itself
    Taken setExpression(const Text& expression);
    void setFormat(const Text& format);

    GraphData dataType() const;  // of what the expression yields
    CgrExpressionAnchor::Shown shown() const { return anchor_.show(code_); }
    VX_INSTANCE* report() const { return findInstance(anchor_.report()); }  // whose columns the expression may use

private:
    const VX_GOB* field() const;
    void assign(std::u16string_view attribute, const Text& value);

    const GraphText code_;
    CgrExpressionAnchor anchor_;
};
