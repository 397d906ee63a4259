// Leaves values blank that repeat those of the row before, if the definition asks for that.
#include "engine/data/delegates.h"
#include "engine/data/groups.h"
#include "engine/expr/attr_value.h"
#include "engine/expr/compare.h"
#include "engine/model/column_object.h"
#include "engine/model/evaluation_row.h"
#include "engine/model/names.h"
#include "platform/text/unicode.h"

#include <algorithm>

namespace {

// Finds an object by its name, or a column by its number.
VX_GOB* objectMeant(VX_INSTANCE& instance, std::u16string_view name) {
    if (name.empty()) return nullptr;
    if (!isDigit(name[0])) return objectNamed(instance, lowerCase(Text(name)));
    int column = 0;
    for (const char16_t digit : name.substr(0, std::min<std::size_t>(name.find_first_not_of(u"0123456789"), 6)))
        column = column * 10 + (digit - u'0');
    return instance.table->hasColumn(column) ? instance.table->column(column).shownBy : nullptr;
}

// Whether the row shows all its values, even those that repeat. The first row in the window does, and the first row of
// each page or column of a page. The first row of a group does, too, except in a crosstab.
bool showsAll(VX_INSTANCE& instance, int row) {
    DataEditDelegate& window = *instance.data->edit;
    return row <= 0 || row == window.rowsShown(instance).first || window.beginsPart(instance, row) ||
           (instance.processing != Processing::crosstab && groupStartingAt(instance, row) >= 0);
}

DisplayText textAt(VX_INSTANCE& instance, VX_GOB& field, int row) {
    const EvaluationRow scope(instance, row);
    return vxComputeDisplayText(instance, field);
}

bool repeats(VX_INSTANCE& instance, VX_GOB& object, int row) {
    if (const auto* column = as<VX_GOB_COLUMN>(&object)) {
        const RowSet& rows = *instance.rows.set;
        const auto valueAt = [&](int at) { return rows.value(rows.rows()[at], column->column); };
        return compareValues(valueAt(row - 1), valueAt(row)) == 0;
    }
    if (object.kind != ObjectKind::compute) return true;
    return compareByLocale(textAt(instance, object, row).text, textAt(instance, object, row - 1).text) == 0;
}

}  // namespace

std::vector<VX_GOB*> vxBuildSuppressList(VX_INSTANCE& instance) {
    std::vector<VX_GOB*> objects;
    std::u16string_view names = instance.sparseNames;
    while (!names.empty()) {
        const std::size_t end = std::min(names.find(u'\t'), names.size());
        if (VX_GOB* object = objectMeant(instance, names.substr(0, end))) objects.push_back(object);
        names.remove_prefix(std::min(end + 1, names.size()));
    }
    return objects;
}

std::vector<VX_GOB*> vxSuppressRepeatingValues(VX_INSTANCE& instance, int row) {
    std::vector<VX_GOB*> blank = vxBuildSuppressList(instance);
    if (blank.empty() || showsAll(instance, row)) return {};
    const auto differs = std::ranges::find_if(blank, [&](VX_GOB* object) { return !repeats(instance, *object, row); });
    blank.erase(differs, blank.end());  // after the first value that differs, all are shown
    return blank;
}
