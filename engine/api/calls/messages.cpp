// Messages by which programs start operations of a report. Each row of the table has the number of a message and its
// operation, which gets the two values of the message.
#include "engine/api/calls/window_messages.h"

#include "engine/api/calls/automation_hook.h"
#include "engine/api/entry.h"
#include "engine/api/graph/shown.h"
#include "engine/api/output/devices.h"
#include "engine/data/database/connection.h"
#include "engine/data/nest.h"
#include "engine/edit/edit.h"
#include "engine/notify/host_codes.h"
#include "engine/window/delegates.h"
#include "engine/window/dialogs.h"
#include "engine/window/window.h"
#include "orvex/columns.h"
#include "orvex/control.h"
#include "orvex/current_item.h"
#include "orvex/events.h"
#include "orvex/import.h"
#include "orvex/library.h"
#include "orvex/print.h"
#include "orvex/rows.h"
#include "orvex/save.h"
#include "orvex/transaction.h"
#include "platform/db/db.h"
#include "platform/text/unicode.h"
#include "platform/windows/queue.h"

#include <algorithm>
#include <iterator>

namespace {

using Word = std::uintptr_t;
using Value = std::intptr_t;
using Operate = std::intptr_t (*)(VX_INSTANCE& instance, Word word, Value value);

const char16_t* textIn(Value value) { return reinterpret_cast<const char16_t*>(value); }
int number(Value value) { return static_cast<int>(value); }
int number(Word word) { return static_cast<int>(word); }
VX_HANDLE in(VX_INSTANCE& instance) { return instance.handle; }

std::intptr_t navigate(VX_INSTANCE& instance, Navigation action, int argument = 0) {
    return vxNavigateByMessage(instance, action, argument);
}

// Copies the name of the button that was pressed last, and returns its row.
std::intptr_t pressedButton(VX_INSTANCE& instance, Word size, Value buffer) {
    const PressedButton& pressed = lastPressedButton(instance);
    auto* const to = reinterpret_cast<char16_t*>(buffer);
    if (size > 0 && to && !pressed.name.empty()) {
        const std::u16string_view name = pressed.name.view().substr(0, size - 1);
        std::fill_n(to, size, u'\0');
        std::ranges::copy(name, to);
    }
    return pressed.row + 1;
}

std::intptr_t pressKey(VX_INSTANCE& instance, Word key, Value) {
    return pressAccelerator(instance, static_cast<char16_t>(key));
}

// Saves the report as a file. `request` is the address of a VX_SAVEAS_REQUEST. If it is 0, the user chooses the file
// and the format, and `format` is preselected.
std::intptr_t saveAs(VX_INSTANCE& instance, Word format, Value request) {
    const auto* given = reinterpret_cast<const VX_SAVEAS_REQUEST*>(request);
    return given ? vxOpSaveAs(in(instance), given->fileName, given->format, given->encoding)
                 : vxOpSaveAs(in(instance), nullptr, number(format), VX_ENCODING_UTF16_LITTLE_ENDIAN);
}

std::intptr_t getSelect(VX_INSTANCE& instance, Word, Value to) {
    auto* const select = reinterpret_cast<const char16_t**>(to);
    if (select) *select = vxOpGetSQLSelect(in(instance));
    return codeOf(select && *select ? Status::ok : Status::failed);
}

// Makes the report and its nested reports forget a transaction, because the program is about to end it.
std::intptr_t transactionGoes(VX_INSTANCE& instance, Word, Value transaction) {
    const std::shared_ptr<Database> gone = findDatabase(static_cast<VX_HANDLE>(transaction));
    const auto letGo = [&](VX_INSTANCE& report) {
        if (gone && connectionOf(report).transaction == gone) vxResetTrans(in(report));
    };
    forEachNestedChild(instance, letGo);
    letGo(instance);
    return 0;
}

std::intptr_t isDropDownCalled(VX_INSTANCE& instance, Word, Value name) {
    const Text wanted = name ? Text(textIn(name)) : Text();
    return !wanted.empty() && ownerOfList(instance) && isListCalled(instance, wanted);
}

// Sets the size of characters in the report to that of a font, plus one pixel.
std::intptr_t measureFont(VX_INSTANCE& instance, Word, Value font) {
    if (!font) return 0;
    const FontMetrics& metrics = (*reinterpret_cast<const FontHandle*>(font))->metrics();
    instance.characterHeight = metrics.height + 1;
    instance.characterWidth = metrics.averageWidth + 1;
    return 0;
}

// Asks the user for the settings, unless the user cannot be asked, and prints the report. `document` is a document from
// vxOpenPrinter(), or 0.
int printAfterAsking(VX_INSTANCE& instance, bool showsProgress, Value document) {
    return answerHost<int>("printing", in(instance), Status::failed, [&](VX_INSTANCE& printed) {
        return printAsAsked(printed, showsProgress, static_cast<VX_HANDLE>(document));
    });
}

std::intptr_t print(VX_INSTANCE& instance, Word flags, Value document) {
    constexpr Word asks = 0x10, progress = 1;
    const bool showsProgress = (flags & progress) != 0;
    return (flags & asks) != 0 ? printAfterAsking(instance, showsProgress, document)
                               : vxPrintObject(in(instance), showsProgress, static_cast<VX_HANDLE>(document));
}

std::intptr_t printAskingFirst(VX_INSTANCE& instance, Word showsProgress, Value document) {
    if (isNestedChild(instance)) return codeOf(Status::failed);
    const int result = printAfterAsking(instance, showsProgress != 0, document);
    return instance.processing == Processing::richText ? result : 0;
}

struct MessageRow {
    unsigned number;
    Operate operate;
};

// clang-format off
constexpr MessageRow rows[] = {
    {1302, [](VX_INSTANCE& i, Word, Value) -> std::intptr_t { vxMakeItemCurrent(i, ensureCurrentItem(i), {false, false}); return 0; }},
    {1303, print},
    {1304, [](VX_INSTANCE& i, Word w, Value v) -> std::intptr_t { return vxOpUpdate(in(i), number(w), number(v)); }},
    {1305, saveAs},
    {1306, [](VX_INSTANCE& i, Word w, Value v) -> std::intptr_t { return vxOpRetrieve(in(i), number(w), reinterpret_cast<const VX_ARG_VALUES*>(v)); }},
    {1307, [](VX_INSTANCE& i, Word, Value v) -> std::intptr_t { return vxOpDeleteRow(in(i), number(v)); }},
    {1308, [](VX_INSTANCE& i, Word, Value) -> std::intptr_t { return vxOpSort(in(i)); }},
    {1309, [](VX_INSTANCE& i, Word, Value v) -> std::intptr_t { return vxOpSetSort(in(i), textIn(v)); }},
    {1310, [](VX_INSTANCE& i, Word, Value) -> std::intptr_t { return vxOpFilter(in(i)); }},
    {1311, [](VX_INSTANCE& i, Word, Value v) -> std::intptr_t { return vxOpSetFilter(in(i), textIn(v)); }},
    {1312, [](VX_INSTANCE& i, Word, Value v) -> std::intptr_t { return vxOpInsertRow(in(i), number(v), 0); }},
    {1313, [](VX_INSTANCE& i, Word, Value) -> std::intptr_t { return vxOpGetRow(in(i)); }},
    {1314, [](VX_INSTANCE& i, Word w, Value) -> std::intptr_t { return vxGetCurrentCol(in(i), number(w)); }},
    {1315, [](VX_INSTANCE& i, Word, Value v) { return navigate(i, Navigation::row, rowFromHost(number(v))); }},
    {1316, [](VX_INSTANCE& i, Word, Value) { return navigate(i, Navigation::nextRow); }},
    {1317, [](VX_INSTANCE& i, Word, Value) { return navigate(i, Navigation::previousRow); }},
    {1318, [](VX_INSTANCE& i, Word, Value) { return navigate(i, Navigation::nextPage); }},
    {1319, [](VX_INSTANCE& i, Word, Value) { return navigate(i, Navigation::previousPage); }},
    {1320, [](VX_INSTANCE& i, Word, Value) -> std::intptr_t { return vxOpRowCount(in(i)); }},
    {1321, [](VX_INSTANCE& i, Word, Value) -> std::intptr_t { return vxOpDeletedCount(in(i)); }},
    {1322, [](VX_INSTANCE& i, Word, Value) -> std::intptr_t { return vxOpFilteredCount(in(i)); }},
    {1323, [](VX_INSTANCE& i, Word, Value) -> std::intptr_t { return vxOpModifiedCount(in(i)); }},
    {1324, [](VX_INSTANCE& i, Word, Value) { return navigate(i, Navigation::firstItem); }},
    {1325, [](VX_INSTANCE& i, Word, Value) { return navigate(i, Navigation::firstColumn); }},
    {1326, [](VX_INSTANCE& i, Word, Value) { return navigate(i, Navigation::lastItem); }},
    {1327, [](VX_INSTANCE& i, Word, Value) { return navigate(i, Navigation::lastColumn); }},
    {1328, [](VX_INSTANCE& i, Word, Value v) -> std::intptr_t { return vxOpImportFile(in(i), reinterpret_cast<const VX_IMPORT_REQUEST*>(v)); }},
    {1329, [](VX_INSTANCE& i, Word, Value) -> std::intptr_t { return vxOpReset(in(i)); }},
    {1330, [](VX_INSTANCE& i, Word w, Value v) -> std::intptr_t { return vxSetColumnTabSequence(in(i), number(w), number(v)); }},
    {1333, [](VX_INSTANCE& i, Word w, Value v) -> std::intptr_t { return vxSelectRow(in(i), number(v), w != 0); }},
    {1334, [](VX_INSTANCE& i, Word, Value v) -> std::intptr_t { return vxOpGetSelectedRow(in(i), number(v)); }},
    {1335, [](VX_INSTANCE& i, Word, Value) -> std::intptr_t { return vxOpGetClickedColumn(in(i)); }},
    {1336, [](VX_INSTANCE& i, Word, Value) -> std::intptr_t { return vxOpGetClickedRow(in(i)); }},
    {1337, [](VX_INSTANCE& i, Word, Value v) -> std::intptr_t { return vxOpIsSelected(in(i), number(v)); }},
    {1338, [](VX_INSTANCE& i, Word, Value) -> std::intptr_t { return vxOpAcceptText(in(i)); }},
    {1339, getSelect},
    {1340, [](VX_INSTANCE&, Word, Value) -> std::intptr_t { return codeOf(Status::failed); }},
    {1341, [](VX_INSTANCE& i, Word, Value v) -> std::intptr_t { return vxOpSetSQLSelect(in(i), textIn(v)); }},
    {1342, [](VX_INSTANCE& i, Word, Value v) -> std::intptr_t { return vxOpReselectRow(in(i), number(v)); }},
    {1343, [](VX_INSTANCE& i, Word w, Value) -> std::intptr_t { return vxGetColumnBorder(in(i), number(w)); }},
    {1344, [](VX_INSTANCE& i, Word w, Value v) -> std::intptr_t { return vxSetColumnBorder(in(i), number(w), number(v)); }},
    {1345, [](VX_INSTANCE& i, Word w, Value v) -> std::intptr_t { return vxSetRowFocusIndicator(in(i), number(v), w); }},
    {1346, [](VX_INSTANCE& i, Word, Value) -> std::intptr_t { closeList(i); return 0; }},
    {1347, [](VX_INSTANCE& i, Word, Value) -> std::intptr_t { return systemCharacter(i); }},
    {1348, [](VX_INSTANCE& i, Word w, Value) { return navigate(i, Navigation::column, number(w)); }},
    {1349, pressKey},
    {1350, transactionGoes},
    {1351, [](VX_INSTANCE& i, Word, Value) -> std::intptr_t { return vxOpPrintCancel(in(i)); }},
    {1353, [](VX_INSTANCE& i, Word, Value) -> std::intptr_t { return static_cast<std::intptr_t>(editControl(i)); }},
    {1354, [](VX_INSTANCE& i, Word, Value v) { return static_cast<std::intptr_t>(chartInReport(i, textIn(v))); }},
    {1355, [](VX_INSTANCE& i, Word, Value v) -> std::intptr_t { return static_cast<std::intptr_t>(vxOpGetChildWindow(in(i), textIn(v))); }},
    {1356, isDropDownCalled},
    {1357, [](VX_INSTANCE& i, Word, Value) -> std::intptr_t { return tabOrder(i).stops; }},
    {1358, [](VX_INSTANCE& i, Word, Value) -> std::intptr_t { return i.rows.set->lastId(); }},
    {1359, [](VX_INSTANCE& i, Word, Value v) -> std::intptr_t { return vxOpSetDataBlock(in(i), reinterpret_cast<const VX_DATA_BLOCK*>(v)); }},
    {1361, measureFont},
    {1362, [](VX_INSTANCE& i, Word w, Value) -> std::intptr_t { return vxRunAutoTestCommand(i, number(w)); }},
    {1363, [](VX_INSTANCE& i, Word, Value v) -> std::intptr_t { DS_SetNotifyFunc(in(i), reinterpret_cast<VX_NOTIFY_FUNC>(v)); return 0; }},
    {1364, pressedButton},
    {1365, [](VX_INSTANCE& i, Word, Value) -> std::intptr_t { return hasStyle(i, styleDropDown); }},
    {1366, printAskingFirst},
};
// clang-format on

std::optional<std::intptr_t> answer(VX_INSTANCE& instance, const Message& message) {
    const auto row = std::ranges::lower_bound(rows, message.number, {}, &MessageRow::number);
    if (row == std::end(rows) || row->number != message.number) return {};
    return row->operate(instance, message.word, message.value);
}

}  // namespace

void joinWindowMessages() { answerEngineMessages(answer); }
