// The methods of a report as one table (orvex/methods.h). Most of them call the exported function that does the same.
#include "orvex/methods.h"

#include "engine/api/calls/window_messages.h"
#include "engine/api/entry.h"
#include "engine/api/functions.h"
#include "engine/api/rows/items.h"
#include "engine/data/target.h"
#include "engine/expr/attr_value.h"
#include "engine/items/delegates.h"
#include "engine/layout/layout.h"
#include "engine/layout/target.h"
#include "engine/model/column_object.h"
#include "engine/model/evaluation_row.h"
#include "engine/model/names.h"
#include "engine/props/names.h"
#include "engine/window/window.h"
#include "orvex/changes.h"
#include "orvex/columns.h"
#include "orvex/control.h"
#include "orvex/current_item.h"
#include "orvex/dialogs.h"
#include "orvex/documents.h"
#include "orvex/import.h"
#include "orvex/items.h"
#include "orvex/library.h"
#include "orvex/places.h"
#include "orvex/print.h"
#include "orvex/properties.h"
#include "orvex/report.h"
#include "orvex/result_set.h"
#include "orvex/rows.h"
#include "orvex/save.h"
#include "orvex/storage.h"
#include "orvex/web.h"
#include "platform/text/unicode.h"
#include "platform/values/decimal.h"

#include <algorithm>
#include <iterator>
#include <string>

namespace {

constexpr int noReport = codeOf(Status::noInstance);

// What a method does for a rich text report without a window: it works as for other reports, does nothing, or returns
// an error.
enum class InRichText { done, nothing, failed };

template <auto function, InRichText inRichText = InRichText::done>
struct Method;
template <class Result, class... Arguments, Result (*function)(VX_HANDLE, Arguments...), InRichText inRichText>
struct Method<function, inRichText> {
    static int run(VX_METHODS*, VX_HANDLE report, Arguments... arguments, std::intptr_t* result) {
        VX_INSTANCE* instance = instanceBehind(report);
        if (!instance) {
            tell(result, noReport);
            return 0;
        }
        const bool lacksWindow = instance->processing == Processing::richText && !windowOf(*instance);
        if (inRichText == InRichText::done || !lacksWindow)
            tell(result, function(report, arguments...));
        else if (inRichText == InRichText::failed)
            tell(result, codeOf(Status::failed));
        return 1;
    }
};

// Makes a method from a function that returns a text for a report. If there is no such report, the method returns 0 and
// does not change `text`.
template <auto function>
struct TextMethod;
template <class... Arguments, const char16_t* (*function)(VX_HANDLE, Arguments...)>
struct TextMethod<function> {
    static int run(VX_METHODS*, VX_HANDLE report, Arguments... arguments, const char16_t** text) {
        if (!instanceBehind(report)) return 0;
        tell(text, function(report, arguments...));
        return 1;
    }
};

// Rows

template <class Work>
int inBuffer(const char* method, VX_HANDLE report, int buffer, Work work) {
    return answerHost<int>(method, report, noReport, [&](VX_INSTANCE& instance) -> Expected<int> {
        if (!isBuffer(buffer)) return Status::badArgument;
        return onData(instance, Target::Rows::own, Status::badArgument, work);
    });
}
int rowIdOf(VX_HANDLE report, int row, int buffer) {
    return inBuffer("GetRowIdFromRow", report, buffer, [&](VX_INSTANCE& instance) {
        return vxGetRowIdFromRow(instance, rowFromHost(row), static_cast<RowBuffer>(buffer));
    });
}
int rowOfId(VX_HANDLE report, int rowId, int buffer) {
    return inBuffer("GetRowFromRowId", report, buffer, [&](VX_INSTANCE& instance) {
        const Expected<int> row = vxGetRowFromRowId(instance, rowId, static_cast<RowBuffer>(buffer));
        return row ? Expected(*row + 1) : row;
    });
}
int saveAs(VX_HANDLE report, int format, const char16_t* fileName, int headings) {
    return vxOpSaveAs(report, fileName, headings ? -format : format, VX_ENCODING_UTF16_LITTLE_ENDIAN);
}
int insertRow(VX_HANDLE report, int row) { return vxOpInsertRow(report, row, 0); }
int filterRows(VX_METHODS*, VX_HANDLE report) { return instanceBehind(report) ? (vxOpFilter(report), 1) : 0; }
int shareData(VX_HANDLE report, VX_HANDLE view) { return instanceBehind(view) ? vxShareData(report, view) : noReport; }

int updatePosition(VX_METHODS*, VX_HANDLE report, int* row, int* buffer) {
    if (!instanceBehind(report)) return 0;
    tell(row, vxUpdateSQLGetRow(report));
    tell(buffer, vxUpdateSQLGetQ(report));
    return 1;
}

int getSelect(VX_METHODS*, VX_HANDLE report, const char16_t** select, std::intptr_t* result) {
    const char16_t* const text = vxOpGetSQLSelect(report);
    tell(select, text);
    tell(result, !instanceBehind(report) ? noReport : text ? 0 : codeOf(Status::failed));
    return instanceBehind(report) ? 1 : 0;
}

int setParameters(VX_METHODS*, VX_HANDLE report, const char16_t* database, const char16_t* vendor,
                  const char16_t* databasePassword, const char16_t* loginId, const char16_t* loginPassword,
                  const char16_t* server, const char16_t* userId, const char16_t* driverParameters,
                  std::intptr_t* result) {
    if (!instanceBehind(report)) {
        tell(result, noReport);
        return 0;
    }
    const auto orEmpty = [](const char16_t* text) { return text ? text : u""; };
    vxSetDBdatabase(report, orEmpty(database));
    vxSetDBvendor(report, orEmpty(vendor));
    vxSetDBdatabasepass(report, orEmpty(databasePassword));
    vxSetDBlogid(report, orEmpty(loginId));
    vxSetDBlogpass(report, orEmpty(loginPassword));
    vxSetDBserver(report, orEmpty(server));
    vxSetDBuserid(report, orEmpty(userId));
    const int answer = vxSetDBparm(report, orEmpty(driverParameters));
    if (driverParameters) tell(result, answer);
    return 1;
}

// Items

int formattedString(VX_HANDLE report, int row, int column, char16_t* text, int size, int buffer, int original) {
    if (column >= firstComputedField) return vxGetItemString(report, row, column, text, size, buffer, original);
    if (!text || size < 1) return codeOf(Status::badArgument);
    const int length = vxGetItemLength(report, row, column, buffer, original);
    if (length == codeOf(Status::isNull)) *text = 0;
    if (length < 0) return length;
    return answerHost<int>("GetItemFormattedString", report, noReport, [&](VX_INSTANCE& instance) {
        if (instance.table->column(column).type != ColumnType::text) return Status::wrongType;
        std::u16string value(static_cast<std::size_t>(length) + 1, u'\0');
        vxGetItemString(report, row, column, value.data(), length + 1, buffer, original);
        value.resize(length);
        const EvaluationRow evaluated(instance, row - 1);
        const VX_GOB_COLUMN* shown = objectShowing(instance, column);
        const auto format = shown ? vxEvalFormatAttr(instance, shown->format) : nullptr;
        giveText(format ? formattedValue(Text(value), *format).text : Text(value), text, size);
        return Status::ok;
    });
}

template <auto set>
struct Setter;
template <class Item, int (*set)(VX_HANDLE, int, int, const Item*)>
struct Setter<set> {
    static int run(VX_HANDLE report, int row, int column, const void* value) {
        return set(report, row, column, static_cast<const Item*>(value));
    }
};
constexpr struct {
    ColumnType type;
    int (*set)(VX_HANDLE, int row, int column, const void* value);
} setters[] = {
    {ColumnType::text, Setter<vxSetItemString>::run},
    {ColumnType::number, Setter<vxSetItemDouble>::run},
    {ColumnType::datetime, Setter<vxSetItemDateTime>::run},
    {ColumnType::date, Setter<vxSetItemDateTime>::run},
    {ColumnType::time, Setter<vxSetItemDateTime>::run},
    {ColumnType::decimal, Setter<vxSetItemDecimal>::run},
    {ColumnType::real, Setter<vxSetItemReal>::run},
    {ColumnType::wholeNumber, Setter<vxSetItemLong>::run},
    {ColumnType::unsignedNumber, Setter<vxSetItemULong>::run},
};

// Stores a value in an item. `type` is the type of the value and decides which of the `setters` is called. For a type
// that is not in `setters`, nothing is stored and `result` is not changed.
int setItem(VX_METHODS*, VX_HANDLE report, int type, int row, int column, const void* value, std::intptr_t* result) {
    if (!instanceBehind(report)) {
        tell(result, noReport);
        return 0;
    }
    const auto setter = std::ranges::find(setters, type, [](const auto& each) { return static_cast<int>(each.type); });
    if (setter != std::end(setters)) tell(result, setter->set(report, row, column, value));
    return 1;
}
int setItemNull(VX_METHODS* methods, VX_HANDLE report, int row, int column, std::intptr_t* result) {
    const int type = column < firstComputedField ? vxGetItemType(report, column) : codeOf(Status::badColumn);
    if (instanceBehind(report) && type < 0) {
        tell(result, type);
        return 1;
    }
    return setItem(methods, report, type, row, column, nullptr, result);
}

int setDecimalText(VX_HANDLE report, int row, int column, const char16_t* text) {
    const auto decimal = text ? parseDecimal(text, keepScale, NumberForm::neutral) : std::nullopt;
    return decimal ? vxSetItemDecimal(report, row, column, &*decimal) : codeOf(Status::badArgument);
}

bool holdsNothing(const RowSet& rows, RowId row, int column, bool original) {
    const LargeObject* object = rows.largeObject(row, column);
    if (!object) return isNull(original ? rows.valueBefore(row, column) : rows.value(row, column));
    const bool isChanged = original && rows.original(row, column);
    return isChanged ? !object->inDatabase || !object->inDatabase->given() : !object->content.given();
}

int isItemNull(VX_HANDLE report, int row, int column, int buffer, int original, int* isNull) {
    if (!isNull) return codeOf(Status::badArgument);
    *isNull = 0;
    if (column >= firstComputedField) return 0;
    return answerHost<int>("IsItemNull", report, noReport, [&](VX_INSTANCE& addressed) {
        return onData(addressed, Target::Rows::own, Status::badArgument, [&](VX_INSTANCE& instance) {
            if (!instance.table->hasColumn(column)) return Status::badColumn;
            if (!isBuffer(buffer)) return Status::badArgument;
            const RowSet& rows = *instance.rows.set;
            const auto ids = rows.rows(static_cast<RowBuffer>(buffer));
            if (row < 1 || row > static_cast<int>(ids.size())) return Status::badRow;
            const RowId id = ids[row - 1];
            *isNull = holdsNothing(rows, id, column, original != 0);
            return Status::ok;
        });
    });
}

// Import, changes, and result sets

int importFile(VX_HANDLE report, int, const char16_t* fileName) {
    const VX_IMPORT_REQUEST request = {fileName, VX_IMPORT_BY_ENDING};
    return vxOpImportFile(report, fileName && *fileName ? &request : nullptr);
}
int getChanges(VX_HANDLE report, void** blob, int, int* rows) { return vxGetChanges(report, blob, rows); }
int setChanges(VX_HANDLE report, const void* blob, int length, int) { return vxSetChanges(report, blob, length); }
int createResultSet(VX_HANDLE report, int buffer, void** set) {
    return vxCreateResultSet(report, buffer, reinterpret_cast<IKR_ResultSet**>(set));
}
int sendServerResultSet(VX_HANDLE report, std::intptr_t buffer) {
    return vxSendServerResultSet(report, static_cast<int>(buffer));
}
int createFromResultSet(VX_METHODS*, VX_HANDLE window, VX_HANDLE report, void* set, VX_HANDLE* newReport,
                        std::intptr_t* result) {
    tell(result, vxCreateFromResultSet(window, report, static_cast<IKR_ResultSet*>(set), newReport));
    return 1;
}

// Objects

void describeObject(const VX_GOB& object, int kind, VX_NAME* text) {
    constexpr std::size_t roomForNumbers = 30;
    std::u16string info;
    appendNumber(info, kind);
    info += u'\t';
    info += object.name.view().substr(0, std::size(*text) - roomForNumbers);
    if (const int column = columnShownBy(object)) {
        info += u'\t';
        appendNumber(info, column);
    }
    giveText(Text(info), *text, static_cast<int>(std::size(*text)));
}

// Runs the work of a method that sets `result` only if it fails.
template <class Work>
int tellMistake(VX_HANDLE report, std::intptr_t* result, Work work) {
    VX_INSTANCE* instance = instanceBehind(report);
    const Status mistake = instance ? work(*instance) : Status::noInstance;
    if (mistake != Status::ok) tell(result, codeOf(mistake));
    return instance ? 1 : 0;
}
int objectInfo(VX_METHODS*, VX_HANDLE report, const char16_t* name, VX_NAME* text, std::intptr_t* result) {
    return tellMistake(report, result, [&](VX_INSTANCE& instance) {
        const VX_GOB* object = objectNamed(instance, Text(name));
        if (!object || !text) return Status::badArgument;
        describeObject(*object, static_cast<int>(object->kind), text);
        return Status::ok;
    });
}
int columnInfo(VX_METHODS*, VX_HANDLE report, int column, VX_NAME* text, std::intptr_t* result) {
    return tellMistake(report, result, [&](VX_INSTANCE& instance) {
        if (!instance.table->hasColumn(column)) return Status::badColumn;
        const VX_GOB* object = instance.table->column(column).shownBy;
        if (!object || !text) return Status::badArgument;
        describeObject(*object, static_cast<int>(object->kind), text);
        return Status::ok;
    });
}
int tabOrderOf(VX_METHODS*, VX_HANDLE report, const char16_t* name, int* place, std::intptr_t* result) {
    return tellMistake(report, result, [&](VX_INSTANCE& instance) {
        const auto* column = as<VX_GOB_COLUMN>(objectNamed(instance, Text(name)));
        if (!column) return Status::badArgument;
        tell(place, column->tabSequence == VX_GOB_COLUMN::noTabStop ? 0 : column->tabSequence);
        return Status::ok;
    });
}

int childCalled(VX_METHODS*, VX_HANDLE report, const char16_t* name, VX_HANDLE* child, VX_HANDLE* window) {
    if (!instanceBehind(report)) return 0;
    const VX_INSTANCE* const found = instanceBehind(vxOpGetChildWindow(report, name));
    tell(child, found ? found->handle : 0);
    tell(window, found ? windowOf(*found) : 0);
    return 1;
}

template <int (*find)(VX_HANDLE, VX_NAME*)>
int nameUnderMouse(VX_METHODS*, VX_HANDLE report, VX_NAME* text) {
    return instanceBehind(report) ? (find(report, text), 1) : 0;
}

// The current item

const char16_t* columnName(VX_HANDLE report) { return reinterpret_cast<const char16_t*>(vxGetCurrentCol(report, 1)); }
int setColumn(VX_HANDLE report, int column) { return vxSetCurrentRowCol(report, vxOpGetRow(report), column); }
int setRow(VX_HANDLE report, int row) { return vxSetCurrentRowCol(report, row, vxOpGetColumn(report)); }
int setIndicator(VX_HANDLE report, int kind, int position) { return vxSetRowFocusIndicator(report, position, kind); }

int scroll(VX_METHODS*, VX_HANDLE report, int message, int row, std::intptr_t* result) {
    constexpr struct {
        int message;
        int (*scroll)(VX_HANDLE);
    } moves[] = {{1316, vxOpScrollNextRow},   {1317, vxOpScrollPriorRow}, {1318, vxOpScrollNextPage},
                 {1319, vxOpScrollPriorPage}, {1324, vxOpScrollFirstRow}, {1326, vxOpScrollLastRow}};
    constexpr int toRow = 1315;
    if (!instanceBehind(report)) {
        tell(result, noReport);
        return 0;
    }
    const auto move = std::ranges::find_if(moves, [&](const auto& each) { return each.message == message; });
    if (message == toRow) tell(result, vxOpScrollToRow(report, row));
    if (move != std::end(moves)) tell(result, move->scroll(report));
    return 1;
}

// Others

int compile(VX_METHODS*, const char16_t* definition, char16_t* error, std::intptr_t* result) {
    tell(result, vxCompile(definition, error, nullptr, nullptr));
    return 1;
}
int columnFormat(VX_METHODS*, VX_HANDLE report, int column, char16_t** text, int size) {
    if (!instanceBehind(report) || !text) return 0;
    vxGetColumnFormat(report, column, *text, size);
    return 1;
}
int codeEntry(VX_HANDLE report, int column, int entry, char16_t* text, int size) {
    return vxGetColumnValue(report, column, text, size, entry);
}
int cancelPrint(VX_METHODS*, VX_HANDLE report, std::intptr_t* result) {
    return tellMistake(report, result, [&](VX_INSTANCE&) { return vxOpPrintCancel(report), Status::ok; });
}

// Full state

int takeFullState(VX_HANDLE report, const void* blob, void* context, int length, void** storage, VX_HANDLE* newReport,
                  std::intptr_t* result) {
    tell(storage, nullptr);
    tell(newReport, 0);
    tell(result, codeOf(Status::failed));
    if (!storage || !newReport || !result || !blob) return 0;
    VX_STORAGE* rows = nullptr;
    *result = vxSetFullState(report, blob, context, length, &rows, newReport);
    *storage = rows;
    return 1;
}
int setFullState(VX_METHODS*, VX_HANDLE report, const void* blob, int length, void** storage, VX_HANDLE* newReport,
                 std::intptr_t* result) {
    return takeFullState(report, blob, nullptr, length, storage, newReport, result);
}

std::vector<WindowHandle> siblingsAbove(WindowHandle window) {
    if (parentOf(window) == 0) return {};
    const std::vector<WindowHandle> all = childrenOf(parentOf(window));
    const auto found = std::ranges::find(all, window);
    return {found == all.end() ? found : found + 1, all.end()};
}

// Creates a window for the new report at the position of the window `old`, and behind the same sibling windows. If the
// report only stores rows (`isStore`), the window has no size and stays empty.
VX_HANDLE showInPlaceOf(WindowHandle old, bool isStore, VX_INSTANCE& instance) {
    const std::vector<WindowHandle> above = siblingsAbove(old);
    const WindowHandle parent = parentOf(old);
    VX_INSTANCE* const shown = reportIn(old);
    std::uint32_t style = shown ? styleOfReport(*shown) | (styleOf(old) & styleVisible) : styleOf(old);
    Rect area;
    if (isStore) {
        style |= styleWithoutWindow;
    } else {
        const Rect onScreen = windowRect(old);
        const Point corner = {onScreen.left, onScreen.top};
        area = rectAt(parent ? toClient(parent, corner) : corner, {onScreen.width(), onScreen.height()});
    }
    const VX_HANDLE made = vxCreateWindow(nullptr, u"", style, area.left, area.top, area.width(), area.height(), parent,
                                          idOf(old), nullptr, instance.handle);
    for (const WindowHandle sibling : above) raiseWindow(sibling);
    return made;
}

void scrollLike(VX_INSTANCE& instance, const ScrollPosition& before) {
    scrollDown(instance, ScrollTo::position, before.y);
    scrollAcross(instance, ScrollTo::position, false, before.left);
}

int createFromFullState(VX_METHODS*, VX_HANDLE oldReport, VX_HANDLE window, const void* blob, int length,
                        std::uint32_t styles, void* options, void* context, void*, void** storage, VX_HANDLE* newReport,
                        VX_HANDLE* newWindow, std::intptr_t* result) {
    tell(newWindow, 0);
    const VX_HANDLE old = oldReport ? oldReport : window;
    if (!takeFullState(old, blob, options ? options : context, length, storage, newReport, result)) return 0;
    VX_INSTANCE* const instance = findInstance(*newReport);
    if (!instance) return 1;
    VX_INSTANCE* const replaced = instanceBehind(old);
    const WindowHandle place = replaced ? windowOf(*replaced) : isWindow(window) ? window : 0;
    const bool isStore = place == 0 || (replaced && isStoreOnly(*replaced));
    // The program can turn off the windows of reports that only store rows (vxSetVureDirudHWndBehavior()). Then no
    // window is created here, and the program has to load the rows itself.
    if ((isStore || styles != 0) && !storesHaveWindows()) {
        vxInstanceInit(*newReport);
        return 1;
    }
    const ScrollPosition scrolled = replaced && place ? geometryOf(*replaced).target.scroll : ScrollPosition();
    tell(newWindow, showInPlaceOf(place, isStore, *instance));
    vxLoadDataStorage(static_cast<VX_STORAGE*>(*storage), *newReport, 1);
    if (VX_INSTANCE* const shown = findInstance(*newReport); shown && *result == 1) scrollLike(*shown, scrolled);
    return 1;
}

int release(VX_METHODS*) { return 1; }
void* destroy(VX_METHODS* methods, int) { return methods; }

constexpr InRichText quiet = InRichText::nothing, fails = InRichText::failed;

constexpr VX_METHOD_TABLE table = {
    .Release = release,
    .AcceptText = Method<vxOpAcceptText, quiet>::run,
    .ResetColumnValues = Method<vxResetColumnValues>::run,
    .Compile = compile,
    .CreateFromResultSet = createFromResultSet,
    .CrosstabDialog = Method<vxCrosstabDLG>::run,
    .DescribeByWindow = TextMethod<vxDescribe>::run,
    .Describe = TextMethod<vxDescribe>::run,
    .Find = Method<vxFind>::run,
    .FindGroupChange = Method<vxFindGroupChange>::run,
    .FindRequired = Method<vxFindRequired>::run,
    .CreateResultSet = Method<createResultSet>::run,
    .SendServerResultSet = Method<sendServerResultSet>::run,
    .GetBandUnderMouse = nameUnderMouse<vxGetBandUnderMouse>,
    .GetObjectUnderMouse = nameUnderMouse<vxGetObjectUnderMouse>,
    .GetChild = childCalled,
    .GetItemStatus = Method<vxGetItemStatus>::run,
    .GetNextModifiedRowByWindow = Method<vxGetNextModifiedRow>::run,
    .GetNextModifiedRow = Method<vxGetNextModifiedRow>::run,
    .GetSQLPreview = TextMethod<vxSQLGetSyntax>::run,
    .GetUpdatePosition = updatePosition,
    .GetChanges = Method<getChanges>::run,
    .GroupCalc = Method<vxGroupCalc>::run,
    .GetFullState = Method<vxGetFullState>::run,
    .GetRowIdFromRow = Method<rowIdOf>::run,
    .GetRowFromRowId = Method<rowOfId>::run,
    .ModifyByWindow = TextMethod<vxModify>::run,
    .Modify = TextMethod<vxModify>::run,
    .OleActivate = Method<vxOleActivateItem>::run,
    .ClearOriginalValues = Method<vxClearOriginalValues>::run,
    .SetItemStatus = Method<vxSetItemStatus>::run,
    .SetPosition = Method<vxPosition>::run,
    .SetSQLPreview = Method<vxSQLSetSyntax>::run,
    .ShareData = Method<shareData>::run,
    .ShareDataOff = Method<vxShareDataOff>::run,
    .DBCancel = Method<vxDBCancel>::run,
    .GetDBError = Method<vxGetDBError>::run,
    .DeletedCount = Method<vxOpDeletedCount, quiet>::run,
    .DeleteRow = Method<vxOpDeleteRow, quiet>::run,
    .Filter = filterRows,
    .FilteredCount = Method<vxOpFilteredCount, quiet>::run,
    .GetBorderStyle = Method<vxGetColumnBorder, quiet>::run,
    .GetClickedColumn = Method<vxOpGetClickedColumn, quiet>::run,
    .GetClickedRow = Method<vxOpGetClickedRow, quiet>::run,
    .GetColumnByWindow = Method<vxOpGetColumn, quiet>::run,
    .GetColumn = Method<vxOpGetColumn, quiet>::run,
    .GetColumnName = TextMethod<columnName>::run,
    .GetColumnFormat = columnFormat,
    .GetItemDateTimeByWindow = Method<vxGetItemDateTime>::run,
    .GetItemDateTime = Method<vxGetItemDateTime>::run,
    .GetItemDecimal = Method<vxGetItemDecimal>::run,
    .GetItemDouble = Method<vxGetItemDouble>::run,
    .GetItemString = Method<vxGetItemString>::run,
    .GetItemStringByWindow = Method<vxGetItemString>::run,
    .GetItemStringComputed = Method<vxGetItemString>::run,
    .GetItemFormattedString = Method<formattedString>::run,
    .GetRow = Method<vxOpGetRow, quiet>::run,
    .GetSelectedRow = Method<vxOpGetSelectedRow, quiet>::run,
    .GetSQLSelect = getSelect,
    .GetCurrentText = Method<vxGetCurrentText>::run,
    .GetDBvendor = Method<vxGetDBvendor>::run,
    .GetDBlogid = Method<vxGetDBlogid>::run,
    .GetDBlogpass = Method<vxGetDBlogpass>::run,
    .GetDBserver = Method<vxGetDBserver>::run,
    .GetDBdatabase = Method<vxGetDBdatabase>::run,
    .GetDBuserid = Method<vxGetDBuserid>::run,
    .GetDBdatabasepass = Method<vxGetDBdatabasepass>::run,
    .GetDBparm = Method<vxGetDBparm>::run,
    .GetColumnValidation = Method<vxGetColumnValidation>::run,
    .GetColumnValue = Method<codeEntry>::run,
    .ImportFile = Method<importFile, quiet>::run,
    .InsertRow = Method<insertRow, quiet>::run,
    .IsSelected = Method<vxOpIsSelected, quiet>::run,
    .GetMessageText = TextMethod<vxGetMessageText>::run,
    .SetDetailHeight = Method<vxSetDetailHeight>::run,
    .SetHTMLAction = Method<vxSetHTMLAction>::run,
    .Print = Method<vxOpPrint, fails>::run,
    .PrintEx = Method<vxOpPrintEx, fails>::run,
    .PrintCancel = cancelPrint,
    .RowsMove = Method<vxRowsMove>::run,
    .RowsDiscardByWindow = Method<vxRowsDiscard>::run,
    .RowsDiscard = Method<vxRowsDiscard>::run,
    .ModifiedCount = Method<vxOpModifiedCount, quiet>::run,
    .ResetByWindow = Method<vxOpReset, quiet>::run,
    .Reset = Method<vxOpReset, quiet>::run,
    .ReselectRow = Method<vxOpReselectRow, quiet>::run,
    .ResetTrans = Method<vxResetTrans>::run,
    .Retrieve = Method<vxOpRetrieve, fails>::run,
    .RowCount = Method<vxOpRowCount, quiet>::run,
    .SaveAs = Method<saveAs>::run,
    .SaveAsAscii = Method<vxSaveAsAscii>::run,
    .SaveAsAsciiEncoded = Method<vxSaveAsAsciiEncoded>::run,
    .Scroll = scroll,
    .SelectRow = Method<vxSelectRow, quiet>::run,
    .SetBorderStyle = Method<vxSetColumnBorder, quiet>::run,
    .SetColumnByWindow = Method<setColumn>::run,
    .SetColumn = Method<setColumn>::run,
    .SetFilter = Method<vxOpSetFilter, quiet>::run,
    .SetColumnFormat = Method<vxSetColumnFormat>::run,
    .SetChanges = Method<setChanges>::run,
    .SetFullState = setFullState,
    .CreateFromFullState = createFromFullState,
    .SetItem = setItem,
    .SetRowByWindow = Method<setRow>::run,
    .SetRow = Method<setRow>::run,
    .SetSQLSelect = Method<vxOpSetSQLSelect, quiet>::run,
    .SetSort = Method<vxOpSetSort, quiet>::run,
    .SetTabOrder = Method<vxSetColumnTabSequence, quiet>::run,
    .SetCurrentText = Method<vxSetCurrentText>::run,
    .SetTransParams = setParameters,
    .SetTrans = Method<vxSetTrans>::run,
    .SetColumnValidation = Method<vxSetColumnValidation>::run,
    .SetColumnValue = Method<vxSetColumnValue>::run,
    .Sort = Method<vxOpSort, quiet>::run,
    .Update = Method<vxOpUpdate, quiet>::run,
    .SetRowFocusIndicator = Method<setIndicator>::run,
    .IsItemNull = Method<isItemNull>::run,
    .SetItemNull = setItemNull,
    .GetObjectInfo = objectInfo,
    .GetColumnObjectInfo = columnInfo,
    .GetTabOrder = tabOrderOf,
    .SetItemDecimalText = Method<setDecimalText>::run,
    .PrintExDirect = Method<vxOpPrintEx>::run,
    .Destroy = destroy,
};

#define VX_METHOD(name, ...) \
    const FunctionRow name##InTable(#name, [](CallArguments& arguments) { return callByName(table.name, arguments); });
VX_METHOD_LIST(VX_METHOD)
#undef VX_METHOD

}  // namespace

// Returns the table of methods. It has no state, so all callers get the same one.
VX_METHODS* CreateSemanticFunctions() {
    static VX_METHODS methods{&table};
    return &methods;
}
