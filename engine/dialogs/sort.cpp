// The dialog in which the user chooses how to sort the rows.
#include "engine/data/data.h"
#include "engine/dialogs/dialogs.h"
#include "engine/dialogs/expression_parts.h"
#include "engine/dialogs/item_list.h"
#include "engine/expr/compile.h"
#include "platform/text/unicode.h"

#include <algorithm>

namespace {

// Lets the user build a list of sort keys and returns it as one text in the notation of sortBy(),
// without sorting anything itself. The source list offers the names of columns and computed
// fields, and the user copies them into the list of keys, where they can be ordered, reversed,
// edited and removed. Names and keys belong to the report that owns the rows, which can differ
// from the report for which the dialog is opened. accept() compiles each key before it adds it to
// the result.
enum Control { keys = 111, source, firstHint, secondHint, thirdHint, help };

// clang-format off
constexpr DialogItem items[] = {
    {u"static", u"1) Drag and Drop items.", firstHint, 7, 6, 300, 9},
    {u"static", u"2) Double-click column to edit expression.", secondHint, 7, 16, 300, 9},
    {u"static", u"Keys: Space adds a column or reverses its order, Ctrl with an arrow moves it, Delete removes it, F2 edits it.", thirdHint, 7, 26, 300, 18},
    {u"static", u"Source Data", -1, 7, 47, 100, 9},
    {u"static", u"Columns", -1, 152, 47, 80, 9},
    {u"static", u"Ascending", -1, 268, 47, 50, 9},
    {u"static", u"Source Data", source, 7, 57, 138, 82, styleBorder},
    {u"static", u"Columns", keys, 152, 57, 166, 82, styleBorder},
    {u"button", u"OK", answerOk, 327, 7, 46, 14, styleTabStop | buttonDefault},
    {u"button", u"Cancel", answerCancel, 327, 25, 46, 14, styleTabStop},
    {u"button", u"&Help", help, 327, 43, 46, 14, styleTabStop}};
// clang-format on

bool isDescending(SortOrder order) { return order == SortOrder::descending || order == SortOrder::descendingByCode; }

// Some columns can only be used in expressions by their number. The list "Source Data" then shows the name in a
// comment, for example "#3 /* staff.age */".
constexpr std::u16string_view hint = u" /* ";
Text withoutHint(const Text& name) { return Text(name.view().substr(0, name.view().find(hint))); }

std::vector<Text> sortableNames(VX_INSTANCE& owner) {
    std::vector<Text> names;
    for (const int number : columnsToOffer(*owner.table)) {
        const VX_COLUMN_DESC& column = owner.table->column(number);
        if (canBeNamed(column.name)) {
            names.push_back(column.name);
            continue;
        }
        // The number alone identifies the column. If there is neither a name nor a database name
        // to show, the entry is just "#3".
        std::u16string name = u"#";
        appendNumber(name, number);
        const Text& called = column.name.empty() ? column.databaseName : column.name;
        if (!called.empty()) name.append(hint).append(called.view()).append(u" */");
        names.emplace_back(name);
    }
    // Computed fields are offered only from the detail band, and only with a name, since an
    // expression needs one to refer to them.
    for (const auto& object : owner.detail.objects)
        if (object->kind == ObjectKind::compute && !object->name.empty()) names.push_back(object->name);
    return names;
}

class SortDialog final : public ListDialog {
public:
    explicit SortDialog(VX_INSTANCE& instance) : ListDialog(instance, u"PSORTDLG"), owner_(ownerOfRows(instance)) {}

    // Each key is followed by its order and a space, for example "age a name d ". It is complete
    // only after accept() has returned true.
    std::u16string result;  // in the notation of sortBy()

private:
    void begin() override {
        offerHelp(help, instance_.help.sort);
        makeList(source);
        makeList(keys, ItemList::Shows::textsAndOrder);
        // A copy, because the list notifies accessibility listeners of the program, which may sort the report by other
        // keys.
        std::vector<std::pair<Text, bool>> sorted;
        // Entries without a compiled expression have no source text to show and are left out.
        for (const SortKey& key : owner_.table->sort.keys)
            if (key.key) sorted.emplace_back(key.key->source, !isDescending(key.order));
        for (const auto& [source, isAscending] : sorted) list(keys).add(source, isAscending);
        for (const Text& column : sortableNames(owner_)) list(source).add(column);
        for (const int id : {keys, source}) list(id).makeCurrent(0);
    }

    // Since the source list cannot be changed, a key that is dropped on it arrives in drop() with
    // list 0 and is removed.
    bool takes(int id) override { return id == keys; }

    void drop(Carried item, int to, int before) override {
        if (to == 0 && item.list == keys) return list(keys).remove(item.row);
        if (to != keys) return;
        // Source items are copied and stay in their list, so the same column can be added again.
        // The comment after a number must not become part of the key.
        if (item.list == source)
            addTo(keys, before, withoutHint(list(source).text(item.row)));
        else if (before != item.row)
            list(keys).move(item.row, before);
    }

    // Space appends the current source column after the last key. Other keys, and those pressed in
    // the list of keys, are left to ListDialog.
    bool key(Carried current, int pressed) override {
        if (current.list != source || pressed != keySpace) return false;
        drop(current, keys, list(keys).count());
        return true;
    }

    bool accept() override {
        // An earlier attempt that stopped at a bad key may have left the keys before it here.
        result.clear();
        for (int row = 0; row < list(keys).count(); ++row) {
            const Text key = list(keys).text(row);
            if (isBlank(key)) continue;
            // Compiled only as a check. If it fails, the dialog makes the bad row current, so that
            // the user can correct it.
            if (!vxCompileExpr(symbolsOf(owner_), key, Root::any, Written::expression).value) {
                tell(vxFormatMessage(MessageName::badSort));
                list(keys).makeCurrent(row);
                setFocus(list(keys).window());
                return false;
            }
            result.append(trimmed(key)).append(orderOf(key, list(keys).isAscending(row)));
        }
        // With no keys left, the result is a single space and not an empty text.
        if (result.empty()) result = u" ";
        return true;
    }

    // Returns the order of a key in the notation of sortBy(). If the key compared texts by code unit before, it still
    // does.
    std::u16string_view orderOf(const Text& key, bool isAscending) const {
        const auto& old = owner_.table->sort.keys;
        const bool byCode = std::ranges::any_of(old, [&](const SortKey& each) {
            // The comparison relies on SortOrder listing the orders by code unit last. A key is
            // recognized by its exact text, so an edited expression starts with the ordinary
            // order.
            return each.key && each.key->source == key && each.order >= SortOrder::ascendingByCode;
        });
        // Only the kind of comparison is kept, while the direction comes from the check box: a key
        // that was descending by code unit and is now checked gets " s ".
        if (byCode) return isAscending ? u" s " : u" ds ";
        return isAscending ? u" a " : u" d ";
    }

    VX_INSTANCE& owner_;  // the report that owns the rows
};

}  // namespace

// Returns nothing if the user cannot be asked or cancels, which differs from the single space for
// an empty list of keys.
std::optional<Text> vxRunSortDialog(VX_INSTANCE& instance) {
    if (!canAsk(instance)) return {};
    const Operation operation(ownerOfRows(instance));
    SortDialog dialog(instance);
    if (!dialog.run({u"Specify Sort Columns", 380, 145, items})) return {};
    return Text(dialog.result);
}
