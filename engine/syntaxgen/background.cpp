// Makes reports that consist of one object: a chart, or a document of another application.
#include "engine/compiler/context.h"
#include "engine/model/embedded.h"
#include "engine/syntaxgen/generated_report.h"

#include <algorithm>

namespace {

// The data of a new chart: the sum of the last numeric column that does not belong to the primary key, for each value
// of the first column that is not numeric. Computed fields are not used.
struct Shown {
    // Goes through the columns once, in their order. The value is overwritten at each match, so
    // the last one remains, and the category is set only while it is null, so the first one
    // remains. With the columns region (text), id (a numeric key), price and amount, the category
    // is region and the value is amount; id is used for neither.
    explicit Shown(const GeneratedReport& report) {
        const std::vector<GeneratedColumn>& columns = report.table.columns;
        for (std::size_t i = 0; i < columns.size(); ++i) {
            if (columns[i].isComputed()) continue;
            if (columns[i].isNumeric() && !columns[i].isIdentifier) {
                value = &columns[i];
                values = u"sum(" + report.nameOf(i) + u" for graph)";
            } else if (!category && !columns[i].isNumeric()) {
                category = &columns[i];
                categories = report.nameOf(i);
            }
        }
    }
    // Both pointers refer to elements of report.table.columns, so they are valid only while that
    // vector keeps its elements in place. A pointer is null, and its text below is empty, if no
    // column is suitable.
    const GeneratedColumn* category = nullptr;
    const GeneratedColumn* value = nullptr;
    std::u16string categories, values;
};

Text titleOf(const GeneratedColumn* column, MessageName otherwise) {
    return column ? Text(column->heading) : Text(messageTemplate(otherwise));
}

// The alignment has no default, so each use has to name it; the weight and the direction can be
// left out.
struct TextLook {
    int alignment, weight = 400, direction = 0;
};
GraphTextAttrs textOf(const TextLook& look) {
    GraphTextAttrs text;
    text.backColor = asWritten(0x20000000);
    text.alignment = asWritten(look.alignment);
    text.autosize = asWritten(1);
    text.textColor = asWritten(0);
    text.format = asWritten(u"[general]");
    text.font.face = asWritten(u"Tahoma");
    text.font.charset = asWritten(0);
    text.font.family = asWritten(2);
    text.font.height = asWritten(1);
    text.font.pitch = asWritten(2);
    text.font.weight = asWritten(look.weight);
    text.font.escapement = asWritten(look.direction);
    return text;
}

// Sets what the three axes have in common. They differ only in the label and in the last two
// settings.
void makeAxis(VX_GRAPH_AXIS& axis, const Text& label, int originLine, int shadeBackEdge) {
    axis.label = asWritten(label);
    axis.autoscale = axis.frame = axis.minorTic = axis.primaryLine = axis.scaleType = axis.scaleValue = asWritten(1);
    axis.dropLines = axis.majorDivisions = axis.majorGridline = axis.minorDivisions = axis.minorGridline =
        axis.roundTo = axis.secondaryLine = asWritten(0);
    axis.majorTic = asWritten(3);
    axis.originLine = asWritten(originLine);
    axis.shadeBackEdge = asWritten(shadeBackEdge);
}

// Adds an object that fills the window or page.
template <class Object>
Object& addToBackground(GeneratedReport& report) {
    auto& object = report.add<Object>(backgroundBand(report.definition), {1, 1, 1, 1});
    object.sizeToDisplay = true;
    return object;
}

}  // namespace

// Works also if the report has no suitable columns: the data texts are then empty, and the titles
// come from the messages.
void makeGraph(GeneratedReport& report) {
    const Shown shown(report);
    auto& graph = addToBackground<VX_GOB_GRAPH>(report);
    graph.name = u"gr_1";
    graph.graphType = asWritten(7);
    // A title from the caller takes precedence, even over the heading of the value column.
    graph.title =
        asWritten(report.wanted.title.given() ? report.wanted.title : titleOf(shown.value, MessageName::title));
    graph.color = graph.overlapPercent = graph.plotNullData = asWritten(0);
    graph.backColor = asWritten(0xFFFFFF);
    graph.shadeColor = asWritten(0x7F7F7F);
    graph.border = asWritten(Border::resizable);
    graph.legend = asWritten(4);
    graph.perspective = asWritten(2);
    graph.rotation = asWritten(-20);
    graph.elevation = asWritten(20);
    graph.spacing = graph.depth = asWritten(100);
    graph.category.data = asWritten(shown.categories);
    graph.values.data = asWritten(shown.values);
    // No column supplies the series, so its axis gets the text of the message `none`. The other
    // axes use that text only if their column was not found.
    makeAxis(graph.series, titleOf(nullptr, MessageName::none), 1, 0);
    makeAxis(graph.category, titleOf(shown.category, MessageName::none), 0, 1);
    makeAxis(graph.values, titleOf(shown.value, MessageName::none), 1, 0);
    graph.titleText = textOf({2, 700});
    graph.legendText = graph.series.values = textOf({0});
    graph.series.labels = graph.category.values = graph.category.labels = textOf({2});
    graph.values.values = textOf({1});
    // Only these labels get a direction other than 0. The weight must be written here because it
    // comes before the direction in TextLook.
    graph.values.labels = textOf({2, 400, 900});
}

void makeOle(GeneratedReport& report) { addToBackground<VX_GOB_OLE>(report); }
