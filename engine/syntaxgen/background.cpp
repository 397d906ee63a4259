// One object that fills the report: a chart, or a document of another program.
#include "engine/syntaxgen/generated_report.h"

#include <algorithm>

namespace {

// What a chart shows until somebody chooses: the last number that is no key, for each value of the first other column.
struct Shown {
    explicit Shown(const GeneratedReport& report) {
        const std::vector<GeneratedColumn>& columns = report.table.columns;
        for (std::size_t i = 0; i < columns.size(); ++i) {
            if (columns[i].isComputed()) continue;  // no object would show it
            if (columns[i].isNumeric() && !columns[i].isIdentifier) {
                value = &columns[i];
                values = u"sum(" + report.nameOf(i) + u" for graph)";
            } else if (!category && !columns[i].isNumeric()) {
                category = &columns[i];
                categories = report.nameOf(i);
            }
        }
    }
    const GeneratedColumn* category = nullptr;
    const GeneratedColumn* value = nullptr;
    std::u16string categories, values;
};

Text titleOf(const GeneratedColumn* column, MessageName otherwise) {
    return column ? Text(column->heading) : Text(vxMessageText(otherwise));
}

struct TextLook {
    std::u16string_view name;
    int alignment, weight = 400, direction = 0;
};
void writeTextLook(SyntaxText& out, const TextLook& text) {
    const auto write = [&](std::u16string_view attribute, const auto& value) {
        out(u" %n.%s=\"%s\"", text.name, attribute, value);
    };
    for (const auto& [attribute, value] : {std::pair(u"backcolor", 0x20000000),
                                           {u"alignment", text.alignment},
                                           {u"autosize", 1},
                                           {u"textcolor", 0},
                                           {u"font.charset", 0},
                                           {u"font.escapement", text.direction},
                                           {u"font.family", 2},
                                           {u"font.height", 1},
                                           {u"font.pitch", 2},
                                           {u"font.weight", text.weight}})
        out(u" %n.%s=\"%d\"", text.name, attribute, value);
    write(u"font.face", u"Tahoma");
    write(u"format", u"[general]");
}

void writeAxis(SyntaxText& out, std::u16string_view name, const Text& label, int originLine, int shadeBackEdge) {
    out(u" %n.label=\"%s\"", name, label);
    for (const auto& [attribute, value] : {std::pair(u"autoscale", 1),
                                           {u"droplines", 0},
                                           {u"frame", 1},
                                           {u"majordivisions", 0},
                                           {u"majorgridline", 0},
                                           {u"majortic", 3},
                                           {u"minordivisions", 0},
                                           {u"minorgridline", 0},
                                           {u"minortic", 1},
                                           {u"originline", originLine},
                                           {u"primaryline", 1},
                                           {u"roundto", 0},
                                           {u"scaletype", 1},
                                           {u"scalevalue", 1},
                                           {u"secondaryline", 0},
                                           {u"shadebackedge", shadeBackEdge}})
        out(u" %n.%s=\"%d\"", name, attribute, value);
}

}  // namespace

void writeGraph(GeneratedReport& report) {
    SyntaxText& out = report.out;
    const Shown shown(report);
    out(u"\r\ndetail(height=0)\r\ngraph(band=background x=\"1\" y=\"1\" height=\"1\" width=\"1\" graphtype=\"7\" "
        u"perspective=\"2\" rotation=\"-20\" color=\"0\" backcolor=\"16777215\" shadecolor=\"8355711\" range=0 "
        u"border=\"3\" "
        u"overlappercent=\"0\" spacing=\"100\" plotnulldata=\"0\" elevation=\"20\" depth=\"100\" name=gr_1 "
        u"resizeable=0 "
        u"moveable=0 sizetodisplay=1 legend=\"4\"");
    out(u" category=\"%s\" values=\"%s\" title=\"%s\"", shown.categories, shown.values,
        report.wanted.title.given() ? report.wanted.title : titleOf(shown.value, MessageName::title));
    writeAxis(out, u"series", titleOf(nullptr, MessageName::none), 1, 0);
    writeAxis(out, u"category", titleOf(shown.category, MessageName::none), 0, 1);
    writeAxis(out, u"values", titleOf(shown.value, MessageName::none), 1, 0);
    constexpr TextLook texts[] = {{u"title.dispattr", 2, 700}, {u"legend.dispattr", 0},
                                  {u"series.dispattr", 0},     {u"series.labeldispattr", 2},
                                  {u"category.dispattr", 2},   {u"category.labeldispattr", 2},
                                  {u"values.dispattr", 1},     {u"values.labeldispattr", 2, 400, 900}};
    for (const TextLook& text : texts) writeTextLook(out, text);
    out(u")");
}

void writeOle(GeneratedReport& report) {
    report.out(
        u"\r\ndetail(height=0)\r\nole(band=background x=\"1\" y=\"1\" height=\"1\" width=\"1\" sizetodisplay=1)");
}
