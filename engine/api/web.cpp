// Web pages for programs, and what people do on them.
#include "orvex/web.h"

#include "engine/api/functions.h"
#include "engine/api/handed_texts.h"
#include "engine/api/target.h"
#include "engine/data/data.h"
#include "engine/data/rows.h"
#include "engine/expr/compare.h"
#include "engine/expr/sort_spec.h"
#include "engine/expr/tree.h"
#include "engine/items/item_text.h"
#include "engine/layout/viewport.h"
#include "engine/notify/notify.h"
#include "engine/web/html/context.h"
#include "engine/web/gen_args.h"
#include "engine/web/html/generate.h"
#include "engine/window/state.h"
#include "orvex/current_item.h"
#include "orvex/items.h"
#include "orvex/rows.h"
#include "orvex/transaction.h"
#include "platform/draw/bitmap.h"
#include "platform/text/unicode.h"
#include "platform/values/date_time.h"
#include "platform/values/decimal.h"
#include "platform/values/number_text.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace {

// Carries what a person did on a web page back into the report, and makes the page itself. A
// posted context is parsed and its changes are replayed on the rows; then the named action runs,
// and the settings in WebPage (first row shown, row of the action, sort text) link the two steps.
// Rows count from 0 on the page and from 1 in the report, so places are shifted by one on the way
// in. Results below 0 are errors and stop the work.
constexpr int notChangeable = int(Status::badColumn), refused = int(Status::wrongType);
constexpr int badArgument = int(Status::badArgument);

// Posted values

// Not what a person types, but what the page writes: numbers and dates in their neutral form.
std::optional<Value> posted(const Text& text, const VX_COLUMN_DESC& column) {
    // These helpers turn a failed parse into nullopt, which callers take as unreadable input. A
    // null value is something else: it is a Value that holds nothing.
    const auto ifRead = [](const auto& value) { return value ? std::optional<Value>(*value) : std::nullopt; };
    const auto asNumber = [](const auto& number) {
        return number ? std::optional<Value>(static_cast<double>(*number)) : std::nullopt;
    };
    // Text that was not given is a null for a column of whatever type, so it never reaches the
    // parsers.
    if (!text.given()) return Value();
    switch (column.type) {
        case ColumnType::text:
            return text;
        case ColumnType::datetime:
        case ColumnType::date:
        case ColumnType::time:
            // The mode is the number of the column type less 2, so the three date types and
            // DateTimeMode have to keep the same order.
            return ifRead(parseDateTime(text, static_cast<DateTimeMode>(int(column.type) - 2)));
        case ColumnType::decimal:
            return ifRead(parseDecimal(text, keepScale, NumberForm::neutral));
        case ColumnType::real: {
            const std::optional<double> number = parseNumber(text, NumberForm::neutral);
            // The range is checked before the cast, since converting a double beyond the range of
            // float is undefined. NaN fails the comparison and is refused as well.
            const bool fits = number && std::abs(*number) <= std::numeric_limits<float>::max();
            // Going through float gives the value float precision: 0.1 becomes about 0.100000001,
            // which a comparison with a number kept as float needs.
            return fits ? std::optional<Value>(double{static_cast<float>(*number)}) : std::nullopt;
        }
        case ColumnType::wholeNumber:
            // Whole numbers travel as double too, so one setter and one comparison serve all the
            // number types.
            return asNumber(parseLong(text, NumberForm::neutral));
        case ColumnType::unsignedNumber:
            return asNumber(parseULong(text, NumberForm::neutral));
        case ColumnType::number:
            return ifRead(parseNumber(text, NumberForm::neutral));
        default:
            return std::nullopt;
    }
}

int setItem(VX_INSTANCE& instance, int row, const VX_HTML_VALUE& given) {
    // Checked first, because the description of the column is needed to read the text.
    if (!instance.table->hasColumn(given.column)) return int(Status::badColumn);
    const VX_COLUMN_DESC& column = instance.table->column(given.column);
    const VX_HANDLE report = instance.handle;
    const std::optional<Value> value = posted(given.text, column);
    if (!value) return badArgument;
    switch (column.type) {
        case ColumnType::text:
            // An empty text and a null stay apart here: only text that was not given is passed as
            // a null pointer.
            return vxSetItemString(report, row, given.column, given.text.given() ? given.text.c_str() : nullptr);
        case ColumnType::datetime:
        case ColumnType::date:
        case ColumnType::time:
            // For a null, get_if finds no date in the value and yields a null pointer, which is
            // what the setter receives. The decimal and number branches rely on the same.
            return vxSetItemDateTime(report, row, given.column, std::get_if<VX_DATETIME>(&*value));
        case ColumnType::decimal:
            return vxSetItemDecimal(report, row, given.column, std::get_if<VX_DECIMAL>(&*value));
        default:
            return vxSetItemDouble(report, row, given.column, std::get_if<double>(&*value));
    }
}

// Values are compared as such: what was posted never becomes part of an expression.
bool isSame(const Value& value, const Value& wanted) {
    // Two nulls match each other, and a null matches nothing else. Past this line both sides hold
    // a value.
    if (isNull(value) || isNull(wanted)) return isNull(value) && isNull(wanted);
    // std::get throws if the wanted value is not a text, so both values must belong to the same
    // column.
    if (const Text* text = std::get_if<Text>(&value)) return equalButForBlanks(*text, std::get<Text>(wanted));
    return compareValues(value, wanted) == 0;
}

// The row with the values of a key, from 1; 0 for none.
int vxFindRowByKey(VX_INSTANCE& instance, const std::vector<VX_HTML_VALUE>& key) {
    // The key is converted once, before the search, and then compared with row after row.
    std::vector<std::pair<int, Value>> wanted;
    for (const VX_HTML_VALUE& given : key) {
        // An unknown column or an unreadable value means that no row can match, so the answer is 0
        // and not an error code.
        if (!instance.table->hasColumn(given.column)) return 0;
        std::optional<Value> value = posted(given.text, instance.table->column(given.column));
        if (!value) return 0;
        wanted.emplace_back(given.column, *std::move(value));
    }
    // all_of is true for an empty list, so without this check an empty key would match the first
    // row.
    if (wanted.empty()) return 0;
    return onData(instance, Target::Rows::own, 0, [&](VX_INSTANCE& target) {
        // The first match wins if several rows share the key. The loop counts from 0, the answer
        // from 1.
        for (int row = 0; row < target.rows.set->count(); ++row)
            if (std::ranges::all_of(
                    wanted, [&](const auto& each) { return isSame(itemValue(target, row, each.first), each.second); }))
                return row + 1;
        return 0;
    });
}

// Posted changes

// The page calls a row by the key that the database knows, which may since have been changed here. Without a key any
// row may be the one.
bool mayBeRow(VX_INSTANCE& instance, int row, const std::vector<VX_HTML_VALUE>& key) {
    return onData(instance, Target::Rows::own, false, [&](VX_INSTANCE& target) {
        const RowSet& rows = *target.rows.set;
        // The place comes from the page and may lie outside the rows of now, so it is checked
        // before it is used as an index.
        if (row < 1 || row > rows.count()) return false;
        const RowId id = rows.rows()[static_cast<std::size_t>(row - 1)];
        return std::ranges::all_of(key, [&](const VX_HTML_VALUE& given) {
            // A part of the key that was not given rules nothing out.
            if (!given.text.given()) return true;
            if (!target.table->hasColumn(given.column)) return false;
            const std::optional<Value> wanted = posted(given.text, target.table->column(given.column));
            // Compares with the value from before the changes made here. If a key went from 7 to 9
            // in this report, a page that still says 7 fits the row.
            return wanted && isSame(rows.valueBefore(id, given.column), *wanted);
        });
    });
}

using Changes = std::vector<VX_HTML_CHANGE>;

// A row that the page added has no key yet: it is found where an earlier change put it. 0 for a row that is gone: the
// one in its place belongs to somebody else.
int rowOf(VX_INSTANCE& instance, const VX_HTML_CHANGE& change, const Changes* earlier) {
    const int onPage = change.pageRow + 1;
    // Only the first key value is looked at: if it was not given, the row counts as added on the
    // page.
    const bool isNew = !change.key.empty() && !change.key.front().text.given();
    if (isNew && onPage > 0) return onPage;
    if (earlier) {
        // Changes carried out before have their row filled in, so one for the same page row tells
        // where that row is now. A negative page row names no place and is left out.
        const auto found = std::ranges::find(*earlier, change.pageRow, &VX_HTML_CHANGE::pageRow);
        if (found != earlier->end() && change.pageRow >= 0 && found->row > 0) return found->row;
    }
    const int found = vxFindRowByKey(instance, change.key);
    // The key decides first. Only if it finds nothing does the place on the page count, and then
    // only if the key fits the old values there. For page row 4 that is row 5.
    return found > 0 ? found : mayBeRow(instance, onPage, change.key) ? onPage : 0;
}

int setValues(VX_INSTANCE& instance, int row, const std::vector<VX_HTML_VALUE>& values, bool withNulls) {
    for (const VX_HTML_VALUE& value : values) {
        // A new row is filled without nulls, so columns that were not given keep what the
        // insertion put there. A modified row takes the nulls, because there a null is a change.
        if (!value.text.given() && !withNulls) continue;
        const int result = setItem(instance, row, value);
        checkPinned();
        // The first result other than 0 ends the row, and the values after it are not set. Only a
        // negative one is reported as an error.
        if (result != 0) return std::min(result, 0);
    }
    return 0;
}

int carryOut(VX_INSTANCE& instance, VX_HTML_CHANGE& change, const Changes* earlier) {
    const VX_HANDLE report = instance.handle;
    switch (change.kind) {
        case VX_HTML_CHANGE::insert:
            // The row is stored in the change so that rowOf can find it for a later change. A page
            // row of -1 gives 0, the same argument that appendRow uses.
            change.row = vxOpInsertRow(report, change.pageRow + 1, 0);
            checkPinned();
            return change.row > 0 ? setValues(instance, change.row, change.values, false) : std::min(change.row, 0);
        case VX_HTML_CHANGE::modify:
            // The row is stored before it is checked; 0 means that it is gone, and nothing is
            // written then.
            change.row = rowOf(instance, change, earlier);
            if (change.row < 1) return int(Status::badRow);
            return setValues(instance, change.row, change.values, true);
        case VX_HTML_CHANGE::remove: {
            // Row 0 would be the current one, which nobody asked to delete.
            change.row = vxFindRowByKey(instance, change.key);
            const int result = change.row > 0 ? vxOpDeleteRow(report, change.row) : int(Status::badRow);
            checkPinned();
            return std::min(result, 0);
        }
        case VX_HTML_CHANGE::unmodify:
            // Goes by the place on the page alone; the key is not consulted.
            return std::min(0, vxSetItemStatus(report, change.pageRow + 1, 0, 0, 0));
        default:
            // Other kinds change nothing, but they still fail if no row has the key.
            return vxFindRowByKey(instance, change.key) > 0 ? 0 : int(Status::badRow);
    }
}

// Stops at the first error. Changes carried out before it stay in the rows; nothing is taken back
// here.
int carryOutAll(VX_INSTANCE& instance, Changes& changes, const Changes* earlier) {
    for (VX_HTML_CHANGE& change : changes)
        if (const int result = carryOut(instance, change, earlier); result < 0) return result;
    return 0;
}

void setCurrentCell(VX_INSTANCE& instance, const CvxHTMLVXContext& context) {
    // A negative number means that the page named no row or no column. If it named only one of
    // them, the other is taken from the report, so that it does not move.
    if (context.currentRow < 0 && context.currentColumn < 0) return;
    const VX_HANDLE report = instance.handle;
    const int row = context.currentRow >= 0 ? context.currentRow + 1 : vxOpGetRow(report);
    const int column = context.currentColumn >= 0 ? context.currentColumn : vxOpGetColumn(report);
    vxSetCurrentRowCol(report, row, column);
    checkPinned();
}

int vxRestoreHTMLContext(VX_INSTANCE& instance, WebPage& page, std::u16string_view text) {
    std::optional<CvxHTMLVXContext> context = parseContext(text);
    // Nothing has been touched yet, so an unreadable context leaves both the rows and the page as
    // they were.
    if (!context) return badArgument;
    // The page was made from other rows than those here: they need the changes of then, too.
    const bool isOtherPage = context->generation != std::int64_t{page.generation};
    int result = isOtherPage ? carryOutAll(instance, context->knownToServer, nullptr) : 0;
    // The older changes come first, since those from the page build on them. They are passed along
    // as well, so that a row inserted by one of them can be found by its page row.
    if (result == 0) result = carryOutAll(instance, context->fromPage, isOtherPage ? &context->knownToServer : nullptr);
    // The first row and the current cell are restored even if a change failed. The settings after
    // the check for errors are taken over only on success.
    if (context->pageFirstRow >= 0) page.firstRow = context->pageFirstRow;
    setCurrentCell(instance, *context);
    if (result < 0) return result;
    // insertRow and deleteRow work on this row, and the sort action reads the text stored next.
    page.actionRow = context->actionRow;
    page.sort = context->sort;
    page.session = context->session;
    page.sessionPage = context->sessionPage;
    return 0;
}

// Actions

// A sort text comes from the browser and is an expression. Whoever sends it may order the rows by what they show, but
// not read files, ask for the definition or call functions of the program.
bool onlyOrdersRows(VX_INSTANCE& instance, const Text& sort) {
    VX_SORT_KEYS keys;
    // A text that does not parse as sort keys is refused like one that does too much.
    if (!vxTableSetSortKeys(symbolsOf(ownerOfRows(instance)), sort, keys)) return false;
    // Once false it stays false: the walk covers the nodes of each key, however deep, and one call
    // or one listed kind is enough to refuse the text.
    bool isHarmless = true;
    for (const SortKey& key : keys.keys)
        if (key.key)
            forEachNode(key.key->tree.get(), [&](const VX_EXPR_NODE& node) {
                constexpr ExprKind others[] = {ExprKind::describe, ExprKind::profileString, ExprKind::profileInt};
                isHarmless &=
                    formOf(node.kind) != ExprForm::call && std::ranges::find(others, node.kind) == std::end(others);
            });
    return isHarmless;
}

// One action on one report. An object serves a single action, because the row count is taken when
// it is made and the paging methods calculate with it.
class HtmlAction {
public:
    HtmlAction(VX_INSTANCE& instance, WebPage& page)
        : instance_(instance), report_(instance.handle), page_(page), rows_(vxOpRowCount(report_)) {}

    int carryOut(std::u16string_view name) {
        // To add an action, add its name and method here. The flag marks those that change or save
        // rows, which are refused if the report has no tab stop.
        constexpr struct {
            std::string_view name;
            int (HtmlAction::*run)();
            bool changesRows = false;
        } actions[] = {
            {"appendrow", &HtmlAction::appendRow, true},
            {"deleterow", &HtmlAction::deleteRow, true},
            {"insertrow", &HtmlAction::insertRow, true},
            {"pagefirst", &HtmlAction::pageFirst},
            {"pagelast", &HtmlAction::pageLast},
            {"pagenext", &HtmlAction::pageNext},
            {"pageprior", &HtmlAction::pagePrior},
            {"retrieve", &HtmlAction::retrieve},
            {"sort", &HtmlAction::sort},
            {"update", &HtmlAction::update, true},
        };
        const auto action = std::ranges::find_if(actions, [&](const auto& each) { return isWord(name, each.name); });
        if (action == std::end(actions)) return badArgument;
        if (action->changesRows && tabOrder(instance_).stops == 0) return notChangeable;
        const int result = (this->*action->run)();
        checkPinned();
        return result;
    }

private:
    int rowsOfPage() const {
        constexpr std::int64_t most = 1'000'000'000;
        // With 20 details to a page and 3 rows to a detail, a page has 60 rows. The product is
        // taken in 64 bits and capped, which leaves room to add the first row to it as int.
        return static_cast<int>(std::min(most, std::int64_t{page_.size} * std::max(1, instance_.rowsPerDetail)));
    }
    // Without a page size everything is on one page, so it starts at 0. Negative starts become 0
    // too, which spares the callers that check.
    void showFrom(int row) { page_.firstRow = page_.size > 0 ? std::max(0, row) : 0; }
    int group(int row) {
        checkPinned();
        // Groups are calculated again only if a row was really inserted. The row or error passes
        // through unchanged.
        if (row > 0) vxGroupCalc(report_);
        return row;
    }

    int appendRow() {
        const int row = group(vxOpInsertRow(report_, 0, 0));
        // The count is from before the insertion, hence the 1. With 25 rows and pages of 10 the
        // page starts at 16 and ends with the new row, 25.
        if (row > 0) showFrom(rows_ - rowsOfPage() + 1);
        return row;
    }
    int insertRow() { return group(vxOpInsertRow(report_, page_.actionRow + 1, 0)); }
    int deleteRow() {
        const int result = vxOpDeleteRow(report_, page_.actionRow + 1);
        checkPinned();
        // Uses a fresh count, as a row may be gone. If the page began at 20 and 20 rows are left,
        // it now begins at 19; with no rows left, at 0.
        page_.firstRow = std::max(0, std::min(page_.firstRow, vxOpRowCount(report_) - 1));
        return result;
    }
    int pageFirst() { return page_.firstRow = 0; }
    // Shows a full page that ends with the last row: 25 rows in pages of 10 start at 15, not at
    // 20.
    int pageLast() { return showFrom(rows_ - rowsOfPage()), 0; }
    int pageNext() {
        // Stays put if the next page would begin past the last row. With 25 rows in pages of 10,
        // 10 leads to 20, and 20 stays.
        if (page_.firstRow + rowsOfPage() < rows_) showFrom(page_.firstRow + rowsOfPage());
        return 0;
    }
    int pagePrior() { return showFrom(page_.firstRow - rowsOfPage()), 0; }

    int retrieve() { return instance_.queryMode ? 0 : vxOpRetrieve(report_, 0, nullptr); }
    int sort() {
        // A sort text that is refused or cannot be set is no error: the action answers 0 and the
        // rows keep their order.
        if (!onlyOrdersRows(instance_, page_.sort) || vxOpSetSort(report_, page_.sort.c_str()) < 0) return 0;
        const WindowHandle window = windowOf(instance_);
        // Drawing is off until the groups fit the new order, so the state in between is not
        // painted.
        setRedraw(window, false);
        const int result = vxOpSort(report_);
        vxGroupCalc(report_);
        setRedraw(window, true);
        return result;
    }
    int update() {
        if (instance_.queryMode) return 0;
        if (instance_.table->updateTable.empty()) return notChangeable;
        const int result = vxOpUpdate(report_, 0, 0);
        checkPinned();
        if (result < 0) return result;
        // The first row is kept across the retrieval, so the person stays at the same place after
        // saving.
        const int first = page_.firstRow;
        vxOpRetrieve(report_, 0, nullptr);
        checkPinned();
        page_.firstRow = first;
        return 1;
    }

    // Members are initialized in this order, and the row count is read through the handle, so the
    // handle must stay above the count.
    VX_INSTANCE& instance_;
    const VX_HANDLE report_;
    WebPage& page_;
    const int rows_;  // before the action
};

int vxApplyHTMLAction(VX_INSTANCE& instance, const char16_t* action, const char16_t* context) {
    WebPage& page = pageOf(instance);
    const Text name(action), posted(context);
    int result = 0;
    // A retrieval ignores the posted context, and so the changes in it are not replayed.
    if (!isWord(name, "retrieve") && !posted.empty()) result = vxRestoreHTMLContext(instance, page, posted);
    // An empty name is allowed: then the context is restored and nothing else happens.
    if (name.empty() || result != 0) return result;
    constexpr int refuse = 1;
    // The program is asked after the context is restored, so it sees the rows as the person left
    // them. Its answer of 1 stops the action.
    if (vxNotifyHost(instance, VX_EVENT_HTML_ACTION, {name}) == refuse) return refused;
    result = HtmlAction(instance, page).carryOut(name);
    // A sort text serves one action only, so a later action does not find it still there.
    page.sort = Text();
    return result;
}

// Charts

int publishBy(VX_INSTANCE& instance, VX_WEB_RENDER_FUNC function) {
    pageOf(instance);  // makes the settings where there are none
    auto& publish = instance.web->htmlGen->publishPicture;
    // A null function therefore removes the one set before.
    publish = nullptr;
    if (function)
        publish = [function](VX_INSTANCE& report, const Bitmap& picture, const Text& object, int row) {
            constexpr int longestAddress = 1024;
            std::u16string address(longestAddress, u'\0');
            const bool isThere = function(report.handle, picture.pixels.data(), picture.width, picture.height,
                                          object.c_str(), row, address.data(), longestAddress) != 0;
            // Adds a terminator behind the 1024 characters offered to the function, in case it
            // fills them all and writes none. If it writes nothing, the zeros make an empty text.
            address.push_back(u'\0');
            return isThere ? Text(address.c_str()) : Text();
        };
    return 0;
}

}  // namespace

int vxGenerateHTMLForm(VX_HANDLE report, const char16_t** markup, const char16_t** extra, const char16_t* actionUrl,
                       int firstRow, int lastRow, int firstColumn, int lastColumn, int) {
    // Cleared before anything can fail, so the caller finds null and not an old pointer after an
    // error.
    if (markup) *markup = nullptr;
    if (extra) *extra = nullptr;
    return answerHost<int>("vxGenerateHTMLForm", report, badArgument, [&](VX_INSTANCE& instance) {
        const auto page = makeHTMLForm(instance, {actionUrl, firstRow, lastRow, firstColumn, lastColumn});
        if (!page) return badArgument;
        if (markup) *markup = handOut(instance, Text(*page));
        if (extra) *extra = handOut(instance, Text(u"  "));
        return 0;
    });
}
ORVEX_CALLABLE(vxGenerateHTMLForm)
int vxSetWebRenderCallback(VX_HANDLE report, VX_WEB_RENDER_FUNC function) {
    return answerHost<int>("vxSetWebRenderCallback", report, badArgument,
                           [&](VX_INSTANCE& instance) { return publishBy(instance, function); });
}
ORVEX_FUNCTION(int, vxSetHTMLAction, -5, vxApplyHTMLAction, (const char16_t* action, const char16_t* context),
               (action, context))
