// Makes the objects of a crosstab: first the columns with row keys, then the columns with values. If there are totals,
// the rows are grouped by each column with row keys, except for the last one, and each group ends with its totals. The
// grand totals are at the end of the report.
#include "engine/syntaxgen/generated_report.h"

#include "platform/text/unicode.h"
#include "platform/values/number_text.h"

#include <algorithm>

namespace {

// Returns the expression for the total of a column, in a group or in the whole crosstab. The values of the column are
// results of functions themselves, so counts are added up and not counted. Returns an empty text if the column has no
// total.
std::u16string totalOf(const Text& computation, const std::u16string& name, const std::u16string& range) {
    static constexpr std::string_view functions[] = {"sum", "max", "min", "avg"};
    const bool isCount = isWord(computation, "count");
    const bool isKnown =
        isCount || std::ranges::any_of(functions, [&](std::string_view word) { return isWord(computation, word); });
    if (!isKnown) return {};
    return (isCount ? u"sum" : std::u16string(lowerCase(computation).view())) + u"(" + name + u" for " + range + u")";
}

std::u16string groupRange(int level) { return u"group " + decimalText(level); }

}  // namespace

void makeCrosstab(GeneratedReport& report) {
    makeTabular(report);
    const Presentation::Crosstab& crosstab = report.wanted.crosstab;
    const std::vector<GeneratedColumn>& columns = report.table.columns;
    const std::size_t rowColumns = std::min(columns.size(), static_cast<std::size_t>(std::max(0, crosstab.rowCount)));
    if (rowColumns > 1) {
        std::u16string names;  // keys that vxSuppressRepeatingValues() may leave blank
        for (std::size_t i = 0; i + 1 < rowColumns; ++i) names += (i ? u"\t" : u"") + report.nameOf(i);
        report.definition.sparseNames = Text(names);
    }
    if (std::ranges::all_of(columns, &Text::empty, &GeneratedColumn::total)) return;

    const std::vector<Box> boxes = placesSideBySide(report);
    // A line with totals begins with a name, such as "Grand Total", in one of the columns with row keys. The columns
    // with row keys to the right of the name are empty in this line, so the name can extend over them.
    const auto boxOfName = [&](std::size_t column) {
        Box box = boxes[column];
        const Box& last = boxes[std::max(column + 1, rowColumns) - 1];
        box.width = last.x + last.width - box.x;
        return box;
    };
    const auto addTotals = [&](VX_BAND& band, const std::u16string& range) {
        for (std::size_t i = rowColumns; i < columns.size(); ++i) {
            const std::u16string total = totalOf(columns[i].total, report.nameOf(i), range);
            const GeneratedLook* look = columns[i].look ? &*columns[i].look : nullptr;
            if (!total.empty()) report.field(band, boxes[i], {total, 1, columns[i].format, {}, look});
        }
    };
    VX_BAND& summary = report.definition.summary;
    summary.height = std::max(report.wanted.least.summary, report.detailHeight());
    for (std::size_t i = 0; i + 1 < rowColumns; ++i) {
        const std::u16string name = report.nameOf(i);
        const bool isText = columns[i].stored.type == ColumnType::text;
        VX_BAND& trailer = report.addGroup(0, report.detailHeight(), {name}).trailer;
        report.field(trailer, boxOfName(i), {(isText ? name : u"string(" + name + u")") + u" + \" Total\""});
        addTotals(trailer, groupRange(static_cast<int>(i) + 1));
    }
    report.field(summary, boxOfName(0), {u"\"Grand Total\""});
    addTotals(summary, u"all");
}
