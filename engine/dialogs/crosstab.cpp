// The dialog in which the user chooses the columns, rows and values of a crosstab.
#include "engine/crosstab/crosstab.h"
#include "engine/crosstab/cells.h"
#include "engine/crosstab/date_texts.h"
#include "engine/dialogs/dialogs.h"
#include "engine/dialogs/item_list.h"
#include "engine/expr/compile.h"
#include "engine/model/names.h"
#include "engine/props/delegates.h"
#include "engine/window/dialogs.h"
#include "platform/text/unicode.h"

#include <algorithm>
#include <array>

namespace {

// `columns`, `rows`, `values` and `source` are also the ids by which the dialog addresses its
// lists. All ids are above 0, because drop() treats 0 as no list.
enum Control { help = 110, columns, rows, values, source, firstHint, secondHint, thirdHint, rebuilds, keysHint };

// clang-format off
constexpr DialogItem items[] = {
    {u"static", u"Source Data", -1, 2, 5, 120, 8},
    {u"static", u"Source Data", source, 2, 14, 120, 90, styleBorder},
    {u"static", u"1) Click and Drag items", firstHint, 127, 5, 200, 8},
    {u"static", u"2) Drop over COLUMNS, ROWS or VALUES", secondHint, 127, 15, 200, 8},
    {u"static", u"3) Double-click to edit item", thirdHint, 127, 25, 200, 8},
    {u"static", u"Keys: C, R and V place an item, Ctrl with an arrow moves it, Delete removes it, F2 edits it.", keysHint, 127, 35, 200, 17},
    {u"static", u"Columns", -1, 127, 53, 52, 8},
    {u"static", u"Columns", columns, 127, 62, 120, 42, styleBorder},
    {u"static", u"Rows", -1, 2, 106, 52, 8},
    {u"static", u"Rows", rows, 2, 115, 120, 42, styleBorder},
    {u"static", u"Values", -1, 127, 106, 52, 8},
    {u"static", u"Values", values, 127, 115, 120, 42, styleBorder},
    {u"button", u"OK", answerOk, 288, 62, 38, 14, styleTabStop | buttonDefault},
    {u"button", u"Cancel", answerCancel, 288, 87, 38, 14, styleTabStop},
    {u"button", u"&Help", help, 288, 104, 38, 14, styleTabStop},
    {u"button", u"&Rebuild columns at runtime", rebuilds, 2, 164, 200, 10, buttonCheckBox | std::uint32_t{styleDisabled}}};
// clang-format on

constexpr std::u16string_view range = u" for crosstab)";

// Returns "amount" for "sum(amount for crosstab)", and a null text for a value that does not end with " for crosstab)".
Text argumentOf(const Text& value) {
    const std::u16string_view text = trimmed(value);
    // The first parenthesis counts, so "sum(abs(amount) for crosstab)" gives "abs(amount)". The
    // size check keeps the subtraction below from wrapping around.
    const std::size_t open = text.find(u'(');
    if (open == text.npos || text.size() < open + range.size()) return {};
    // For "sum(amount for crosstab)", `open` is 3, the size is 24 and `range` has 14 characters.
    // So `end` is 10, and the 6 characters from position 4 are "amount".
    const std::size_t end = text.size() - range.size();
    if (end <= open || !sameName(text.substr(end), range)) return {};
    return Text(trimmed(text.substr(open + 1, end - open - 1)));
}

// Lets the user arrange items in three lists next to the list of source columns. The constructor
// reads the stored definition, begin() copies it into the list controls, and drop() and key()
// change only those controls. accept() checks the items and writes them to `result`, which is of
// use only after run() has succeeded.
class CrosstabDialog final : public ListDialog {
public:
    CrosstabDialog(VX_INSTANCE& instance, VX_INSTANCE& rowSource, const VX_GOB_CROSSTAB& crosstab)
        : ListDialog(instance, u"CRFDILOG"),
          source_(rowSource),
          lists_{{{columns, crosstabItems(rowSource, crosstab.columns), &CrosstabLists::columns},
                  {rows, crosstabItems(rowSource, crosstab.rows), &CrosstabLists::rows},
                  {values, crosstabItems(rowSource, crosstab.values), &CrosstabLists::values}}} {}

    // Must be asked before run(): a list that starts out empty means that crosstabItems() gave no
    // items for that part of the definition.
    bool isUsable() const {
        return std::ranges::none_of(lists_, [](const ListOfItems& list) { return list.items.empty(); });
    }
    CrosstabLists result;

private:
    void begin() override {
        offerHelp(help, instance_.help.crosstab);
        makeList(source);
        for (const VX_COLUMN_DESC& column : source_.table->columns) {
            if (column.isDestroyed) continue;
            // In expressions, a column with the name "3=total" is #3.
            const std::u16string_view name = column.name;
            const bool isNumber = !name.empty() && isDigit(name[0]);
            list(source).add(isNumber ? Text(u"#" + std::u16string(name.substr(0, name.find(u'=')))) : column.name);
        }
        for (const ListOfItems& each : lists_) {
            makeList(each.id);
            for (const Attr& item : each.items) list(each.id).add(item->source);
            list(each.id).makeCurrent(0);
        }
        list(source).makeCurrent(0);
        // The check box is disabled in `items`, so the user sees it ticked but cannot change it.
        setChecked(item(rebuilds), true);
        // Sets the first state of the OK button, now that the lists are filled.
        itemsChanged();
    }

    bool takes(int id) override { return id != source; }
    VX_INSTANCE& meaning() override { return source_; }
    CompiledExpr read(const Text& item) override { return readItem(source_, item); }

    void drop(Carried item, int to, int before) override {
        // Within one list, a drop only changes the order. The source list keeps its order.
        if (to == item.list) {
            if (to != source && before != item.row) list(to).move(item.row, before);
            return;
        }
        // An item dropped on no list (0) skips this block and is just removed from its list below.
        if (to != 0) {
            const Text text = changed(list(item.list).text(item.row), item.list, to);
            // In another list, a value such as "sum(amount for crosstab)" becomes "amount". A value that does not end
            // with " for crosstab)" cannot be moved there, so it stays where it is.
            if (!text.given()) return;
            addTo(to, before, text);
        }
        // Items from the source are copied, not moved, so the same column can be used several
        // times.
        if (item.list != source) list(item.list).remove(item.row);
    }

    // Returns the text that an item gets when it is moved to another list. The list of values contains aggregates, such
    // as "sum(amount for crosstab)". In the other lists, the same item is "amount".
    Text changed(const Text& item, int from, int to) {
        // An item that comes from the values loses its aggregate, whichever list it goes to.
        if (from == values) return argumentOf(item);
        if (to != values) return item;
        const Attr value = read(item).value;
        // A numeric column "amount" becomes "sum(amount for crosstab)", and a text column "region"
        // becomes "count(region for crosstab)". An item that does not compile is counted, too.
        const bool isNumber = value && columnTypeOf(value) == ColumnType::number;
        return Text((isNumber ? u"sum(" : u"count(") + std::u16string(item.view()).append(range));
    }

    bool key(Carried current, int pressed) override {
        for (const auto& [letter, id] : {std::pair{'C', columns}, {'R', rows}, {'V', values}}) {
            if (pressed != letter) continue;
            // The item goes to the end of the list. If it is already in that list, nothing moves,
            // but the key still counts as handled.
            if (id != current.list) drop(current, id, list(id).count());
            itemsChanged();
            return true;
        }
        return false;
    }

    void itemsChanged() override {
        // A crosstab needs at least one column, row and value, so OK is enabled only while none of
        // the three lists is empty.
        const bool isWhole =
            std::ranges::all_of(lists_, [&](const ListOfItems& each) { return list(each.id).count() > 0; });
        enableWindow(item(answerOk), isWhole);
    }

    // Compiles each item against the source report and joins the items of a list, such as "region,
    // year". The first item that fails is selected and given the focus after a message. `result`
    // may then be partly filled, but the next successful call overwrites all three texts.
    bool accept() override {
        for (const ListOfItems& each : lists_) {
            std::u16string texts;
            for (int row = 0; row < list(each.id).count(); ++row) {
                const Text text = list(each.id).text(row);
                const CompiledExpr typed = read(text);
                if (!typed.value) {
                    tell(typed.error.empty() ? vxFormatMessage(MessageName::badExpression) : typed.error);
                    list(each.id).makeCurrent(row);
                    setFocus(list(each.id).window());
                    return false;
                }
                texts.append(texts.empty() ? u"" : u", ").append(text);
            }
            if (texts.empty()) return false;
            // `text` is a pointer to a member, so each list writes to its own field of `result`.
            result.*each.text = Text(texts);
        }
        return true;
    }

    // One of the three target lists: its control id, the items it starts with, and the field of
    // CrosstabLists for its text. The items are not updated later; the current ones are in the
    // list control.
    struct ListOfItems {
        int id;
        std::vector<Attr> items;
        Text CrosstabLists::*text;
    };
    VX_INSTANCE& source_;
    const std::array<ListOfItems, 3> lists_;
};

}  // namespace

int crosstabDialog(VX_INSTANCE& instance) {
    const VX_GOB_CROSSTAB* const crosstab = vxGetCrosstabDef(instance);
    if (!crosstab || !canAsk(instance) || !crosstab->columns || !crosstab->rows || !crosstab->values) return 0;
    // The items are compiled against this report, which describes the retrieved data, and not
    // against the crosstab itself.
    VX_INSTANCE* const source = vxDescribeRetrieveResult(instance);
    if (!source) return 0;
    Operation operation(instance);
    // The dialog keeps references to both reports while it handles messages, so both belong to the
    // operation.
    operation.pin(*source);
    CrosstabDialog dialog(instance, *source, *crosstab);
    if (!dialog.isUsable()) {
        vxMessageBox(instance, vxFormatMessage(MessageName::cannotRecreate));
        return 0;
    }
    // Returns 0 without touching the crosstab if the user cancels.
    if (!dialog.run({u"Crosstab Definition", 330, 180, items})) return 0;
    // Lives until the function returns, so it covers the whole rebuild.
    const WaitCursor waiting;
    return vxCrosstabRebuild(instance, dialog.result);
}
