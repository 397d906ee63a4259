#include "engine/documents/transfer.h"

#include "engine/data/data.h"
#include "engine/data/groups.h"
#include "engine/expr/attr_value.h"
#include "engine/expr/row_compare.h"
#include "engine/expr/tree.h"
#include "engine/model/evaluation_row.h"

namespace {

class Transfer {
public:
    Transfer(VX_INSTANCE& instance, const VX_GOB_OLE& object) : instance_(instance), object_(object) {}

    TransferTexts run(RowRange rows, FirstLine firstLine) {
        if (firstLine == FirstLine::headings) addHeadings();
        if (firstLine == FirstLine::empty) tabText_ += u"\r\n";
        addHead();
        const RowWalk walk(instance_);
        const bool isGrouped =
            object_.groupBy && !object_.groupBy->items.empty() &&
            std::ranges::any_of(targets(), [](const Attr& target) { return vxExprHasAggregate(target->tree.get()); });
        if (isGrouped)
            addGroups(rows);
        else
            for (int row = rows.first; row < rows.end; ++row) addLine(row, {row, row + 1});
        table_ += " \\pard \\par }";
        return {Text(tabText_), std::move(table_)};
    }

private:
    const std::vector<Attr>& targets() const { return object_.target->items; }

    void addHeadings() {
        for (const Attr& target : targets()) {
            if (&target != &targets().front()) tabText_ += u'\t';
            tabText_ += u'"' + std::u16string(target->source) + u'"';
        }
        tabText_ += u"\r\n";
    }

    // Adds a line of values for each group. Rows with equal keys are one group, even if they are not next to each
    // other.
    void addGroups(RowRange rows) {
        const int count = rows.end - rows.first;
        VX_EVAL_CONTEXT context(instance_, rows.first);
        std::vector<RowKeys> keys;
        for (const Attr& key : object_.groupBy->items)
            keys.emplace_back(key, SortOrder::ascending, context, rows.first, count);
        std::vector<int> sorted = orderOf(keys, count);
        std::vector<int> begins;
        for (int place = 0; place < count; ++place) {
            const auto differs = [&](const RowKeys& key) { return key.compare(sorted[place], sorted[place - 1]) != 0; };
            if (place == 0 || std::ranges::any_of(keys, differs)) begins.push_back(place);
        }
        begins.push_back(count);
        for (int& row : sorted) row += rows.first;
        const ObjectRowOrder order(instance_, sorted);
        for (std::size_t i = 0; i + 1 < begins.size(); ++i) addLine(sorted[begins[i]], {begins[i], begins[i + 1]});
    }

    // Adds a line with the values of `row`. Aggregates are computed for the rows in `line`.
    void addLine(int row, RowRange line) {
        vxCalcObjectAggregates(instance_, line.first, line.end);
        const EvaluationRow scope(instance_, row);
        beginTableRow();
        for (const Attr& target : targets()) {
            const Text value = vxEvalExprText(instance_, target);
            if (&target != &targets().front()) tabText_ += u'\t';
            const bool isNumber = vxExprResultType(target.get()) == ResultType::number;
            tabText_ += isNumber ? std::u16string(value) : u'"' + std::u16string(value) + u'"';
            addCell(value);
        }
        tabText_ += u"\r\n";
        table_ += "\\pard \\intbl \\row";
    }

    void beginTableRow() {
        constexpr int firstEdge = 1157, width = 1500;  // twentieths of a point
        const bool isFirst = std::exchange(isFirstRow_, false);
        if (!isFirst) table_ += ' ';
        table_ += "\\trowd \\trgaph108\\trleft-108 ";
        for (std::size_t i = 0; i < targets().size(); ++i)
            table_ += " \\cellx" + std::to_string(firstEdge + width * static_cast<int>(i));
        table_ += isFirst ? " \\pard\\plain \\intbl \\f4\\fs20 " : " \\pard \\intbl ";
    }

    void addCell(std::u16string_view value) {
        for (std::size_t i = 0; i < value.size(); ++i) {
            const char16_t unit = value[i];
            if (unit == u'\r' && i + 1 < value.size() && value[i + 1] == u'\n') continue;
            if (unit == u'\r' || unit == u'\n') {
                table_ += "\\line ";
                continue;
            }
            if (unit == u'\\' || unit == u'{' || unit == u'}') table_ += '\\';
            if (unit < 0x80)
                table_ += static_cast<char>(unit);
            else  // the number of the character, and a question mark for applications that cannot read the number
                table_ += "\\u" + std::to_string(static_cast<std::int16_t>(unit)) + '?';
        }
        table_ += "\\cell ";
    }

    void addHead() {
        table_ +=
            "{\\rtf1\\ansi \\deff4\\deflang1033{\\fonttbl{\\f4\\froman\\fcharset0\\fprq2 Times New "
            "Roman;}}{\\colortbl;";
        constexpr int colors[][3] = {{0, 0, 0},     {0, 0, 255},   {0, 255, 255},   {0, 255, 0},
                                     {255, 0, 255}, {255, 0, 0},   {255, 255, 0},   {255, 255, 255},
                                     {0, 0, 128},   {0, 128, 128}, {0, 128, 0},     {128, 0, 128},
                                     {128, 0, 0},   {128, 128, 0}, {128, 128, 128}, {192, 192, 192}};
        for (const auto& [red, green, blue] : colors)
            table_ += "\\red" + std::to_string(red) + "\\green" + std::to_string(green) + "\\blue" +
                      std::to_string(blue) + ';';
        table_ +=
            "}{\\stylesheet{\\f4\\fs20 \\snext0 Normal;}{\\*\\cs10 \\additive Default Paragraph Font;}}"
            "{\\info{\\version1}{\\edmins1}{\\nofpages0}{\\nofwords0}{\\nofchars0}{\\vern49203}}"
            "\\widowctrl\\ftnbj\\aenddoc\\formshade \\fet0\\sectd \\linex0\\endnhere ";
        constexpr const char* numbers[] = {"ucrm", "ucltr", "dec", "lcltr", "dec", "lcltr", "lcrm", "lcltr", "lcrm"};
        for (int level = 1; level <= 9; ++level) {
            table_ += "{\\*\\pnseclvl" + std::to_string(level) + "\\pn" + numbers[level - 1] +
                      "\\pnstart1\\pnindent720\\pnhang";
            if (level >= 5) table_ += "{\\pntxtb (}";
            table_ += level <= 3 ? "{\\pntxta .}}" : "{\\pntxta )}}";
        }
    }

    VX_INSTANCE& instance_;
    const VX_GOB_OLE& object_;
    std::u16string tabText_;
    std::string table_;
    bool isFirstRow_ = true;
};

}  // namespace

TransferTexts transferTexts(VX_INSTANCE& instance, const VX_GOB_OLE& object, FirstLine firstLine) {
    if (!object.target || object.target->items.empty()) return {};
    const RowRange rows = rowsInRange(instance, object.range);
    if (rows.end <= rows.first) return {};
    return Transfer(instance, object).run(rows, firstLine);
}
