/*
 * Makes and looks up names along separate paths. vxGenTableName() derives a lower-case name from a
 * column's source but does not check whether it is taken; UniqueNames keeps its own set and counts
 * up until a name is free. For objects of an instance, the objectNames map and the columns of the
 * table decide what is free. Source names of a crosstab are split and checked as one list, then
 * given to the columns by position, so a single bad name leaves the table unchanged.
 */
#include "engine/model/names.h"

#include "engine/model/embedded.h"
#include "platform/text/unicode.h"

#include <algorithm>
#include <string>
#include <utility>

namespace {

constexpr std::size_t longestName = 261;

void append(std::u16string& name, std::string_view ascii) { name.append(ascii.begin(), ascii.end()); }

// Pads with zeros but never cuts: 12 becomes "0012", and 12345 stays as it is.
std::string fourDigits(int number) {
    const std::string digits = std::to_string(number);
    return std::string(digits.size() < 4 ? 4 - digits.size() : 0, '0') + digits;
}

bool isColumnName(const VX_INSTANCE& instance, const Text& name) {
    return instance.table &&
           std::ranges::find(instance.table->columns, name, &VX_COLUMN_DESC::name) != instance.table->columns.end();
}

// Appends the column name for a source such as "emp.salary". This is "salary", or "emp_salary" if the select reads
// several tables.
void appendSource(std::u16string& name, std::u16string_view source, int tables) {
    const std::size_t dot = source.rfind(u'.');
    // With several tables, "dbo.emp.salary" becomes "emp_salary": the text before the last point
    // is "dbo.emp", and its own last point removes the owner.
    if (dot != std::u16string_view::npos && tables > 1) {
        const std::u16string_view table = source.substr(0, dot);
        const std::size_t owner = table.rfind(u'.');
        name += owner == std::u16string_view::npos ? table : table.substr(owner + 1);
        name += u'_';
    }
    name += dot == std::u16string_view::npos ? source : source.substr(dot + 1);
}

bool isSourceName(const Text& name) {
    static constexpr std::string_view reserved[] = {"column", "orvex", "data"};
    return !name.empty() && isLetter(name.view()[0]) && std::ranges::all_of(name.view(), isInName) &&
           std::ranges::none_of(reserved, [&](std::string_view word) { return isWord(name, word); });
}

}  // namespace

VX_GOB* objectNamed(const VX_INSTANCE& instance, const Text& name) {
    const auto found = instance.objectNames.find(name);
    return found == instance.objectNames.end() ? nullptr : found->second;
}

Text vxMakeUniqueObjectName(VX_INSTANCE& instance, VX_GOB* object) {
    // Starting after the number of known names usually finds a free one at once: with 6 names, the
    // first try is "obj_7". Names that are already in use are skipped.
    for (std::size_t number = instance.objectNames.size() + 1;; ++number) {
        std::u16string text;
        append(text, "obj_" + std::to_string(number));
        const Text name(text);
        if (instance.objectNames.contains(name) || isColumnName(instance, name)) continue;
        // Without an object the name is not reserved, so a second call can return the same one.
        if (object) {
            object->name = name;
            instance.objectNames[name] = object;
        }
        return name;
    }
}

Text UniqueNames::vxMakeUniqueName(std::u16string_view base, bool isTitle) {
    // Shortens the base until the suffix fits. A base of 261 characters with "_1" is too long, so
    // it loses two characters and the result has exactly 261. An empty base gives an empty name.
    for (base = base.substr(0, longestName); !base.empty(); base.remove_suffix(1)) {
        const Text lower = lowerCase(Text(base));
        // `number` refers to the stored counter, so the next call for this base continues after
        // the number used last instead of trying all of them again.
        for (int& number = ++tried_[lower];; ++number) {
            std::u16string name(lower.view());
            append(name, "_" + std::to_string(number) + (isTitle ? "_t" : ""));
            if (name.size() > longestName) break;
            if (add(Text(name))) return Text(name);
        }
    }
    return {};
}

Text vxGenTableName(const GeneratedName& column) {
    std::u16string name;
    if (column.isComputed)
        append(name, "compute_" + fourDigits(column.number));
    else
        appendSource(name, column.source, column.tables);
    // The name is still empty if, for example, the select reads one table and the source is "emp.Tel.". The column name
    // is the text after the last point, but this source ends with a point.
    if (name.empty()) append(name, "column_" + fourDigits(column.number));
    if (column.isTitle) name += u"_t";
    // Occurrence 0 gets "_1". The sum is made in 64 bits because adding 1 to the largest int would
    // overflow.
    if (column.rowsAcross != 1 && column.occurrence >= 0)
        append(name, "_" + std::to_string(std::int64_t{column.occurrence} + 1));

    // Cutting comes after the suffixes, so a very long source can lose them. The steps below
    // replace characters in place; only the short word "column" still grows, to "column_c".
    name.resize(std::min(name.size(), longestName));
    if (!name.empty() && !isLetter(name[0])) name[0] = u'c';
    if (isWord(name, "column")) name += u"_c";
    for (char16_t& character : name)
        if (!isInName(character)) character = u'_';
    return lowerCase(Text(name));
}

namespace {

template <class Condition>
const VX_GOB_CROSSTAB* findCrosstab(const VX_INSTANCE& instance, Condition isWanted) {
    // The foreground can be null, so it is checked before its objects are read.
    if (instance.processing != Processing::crosstab || !instance.foreground) return nullptr;
    for (const auto& object : instance.foreground->objects)
        if (const auto* crosstab = as<VX_GOB_CROSSTAB>(object.get()); crosstab && isWanted(*crosstab)) return crosstab;
    return nullptr;
}

}  // namespace

const VX_GOB_CROSSTAB* crosstabOf(const VX_INSTANCE& instance) {
    return findCrosstab(instance, [](const auto&) { return true; });
}
const VX_GOB_CROSSTAB* vxGetCrosstabDef(const VX_INSTANCE& instance) {
    return findCrosstab(instance, [](const auto& crosstab) { return crosstab.crosstabOnly; });
}

VX_GOB_CROSSTAB* vxGetCrosstabDef(VX_INSTANCE& instance) {
    // std::as_const selects the const overload; without it this function would call itself.
    // Casting const away is allowed because the caller's instance is not const.
    return const_cast<VX_GOB_CROSSTAB*>(vxGetCrosstabDef(std::as_const(instance)));
}

std::optional<std::vector<Text>> vxGetCrosstabSourceList(std::u16string_view names) {
    std::vector<Text> list;
    std::unordered_set<Text> known;
    while (!names.empty()) {
        const std::size_t comma = std::min(names.find(u','), names.size());
        const Text name(names.substr(0, comma));
        // Duplicates are compared in lower case, so "A, a" is refused, but the list keeps the
        // spelling that was given.
        if (!isSourceName(name) || !known.insert(lowerCase(name)).second) return {};
        list.push_back(name);
        // Both removals are limited to the remaining length, since remove_prefix() must not go
        // past the end. For "a, b" the first leaves " b" and the second "b".
        names.remove_prefix(std::min(comma + 1, names.size()));
        names.remove_prefix(std::min(names.find_first_not_of(u' '), names.size()));
    }
    return list.empty() ? std::nullopt : std::optional(std::move(list));
}

void vxApplyCrosstabSourceNames(const VX_INSTANCE& instance, VX_TABLE& table) {
    const VX_GOB_CROSSTAB* crosstab = crosstabOf(instance);
    const auto names = crosstab ? vxGetCrosstabSourceList(crosstab->sourceNames) : std::nullopt;
    if (!names) return;
    std::vector<VX_COLUMN_DESC*> columns;
    for (VX_COLUMN_DESC& column : table.columns)
        // Computed columns will be removed from the table.
        if (!column.compute && !column.isDestroyed) columns.push_back(&column);
    // Names are matched to columns only by order, so with a different count there is no telling
    // which name belongs where.
    if (names->size() != columns.size()) return;
    for (std::size_t i = 0; i < names->size(); ++i) columns[i]->name = lowerCase((*names)[i]);
}
