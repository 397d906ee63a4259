// Exported functions that describe a report to design tools.
#include "orvex/info.h"

#include "engine/api/functions.h"
#include "engine/api/host_memory.h"
#include "engine/api/report/arguments.h"
#include "engine/api/templates/templates.h"
#include "engine/compiler/attributes/tables.h"
#include "engine/data/database/select.h"
#include "engine/data/nest.h"
#include "engine/edit/edit.h"
#include "engine/expr/functions.h"
#include "engine/info/context.h"
#include "engine/info/objects.h"
#include "engine/info/report.h"
#include "engine/info/statements.h"
#include "engine/model/units.h"
#include "engine/storage/storage.h"
#include "orvex/storage.h"
#include "platform/text/unicode.h"
#include "platform/windows/lists.h"

#include <algorithm>
#include <cstring>

namespace {

// Runs the work on the report that a context describes. Returns 0 or null if vxInfoBegin() has not started the context,
// or if the report no longer exists.
template <class Result, class Worker>
Result inContext(const char* function, VX_INFO_CONTEXT* context, Worker worker) {
    // The workers below dereference the context without a check of their own, so this test has to
    // come before they run.
    if (!context || !context->lists) return Result{};
    return answerHost<Result>(function, context->report, Result{}, worker);
}

int begin(VX_INSTANCE& instance, VX_INFO_CONTEXT& context) {
    beginInfo(instance, context);
    return 0;
}

// Fills a record about one object through the InfoOfKind entry of its kind: first record.fill()
// from the subject of the object, then finish(), if the kind has one. The caller must pass a
// record of the type that belongs to the kind, because the void pointer carries no type that could
// be checked here.
void giveObject(const char* function, VX_INFO_CONTEXT* context, const VX_GOB* object, ObjectKind kind, void* record) {
    if (!record) return;
    const InfoOfKind& info = infoOf(kind);
    // Clearing comes before the context and the object are checked. If either is unusable, the
    // program finds a cleared record and not the values of an earlier call.
    info.record.clear(record);
    inContext<int>(function, context, [&](VX_INSTANCE& instance) {
        VX_GOB* const found = objectIn(instance, object);
        // An object of another kind is treated like one that is not found, because its subject
        // would not fit the layout of this record.
        if (!found || found->kind != kind) return 0;
        info.record.fill(record, subjectOf(instance, *found), arenaIn(*context));
        if (info.finish) info.finish(record, instance, *found, arenaIn(*context));
        return 0;
    });
}

// Does for a record about the whole report what giveObject() does for one object. The type is
// known here, so a plain assignment resets the record, again before the context is checked.
template <class Record>
void giveWhole(const char* function, VX_INFO_CONTEXT* context, Record* record,
               void (*give)(VX_INSTANCE&, Record&, InfoArena&)) {
    if (!record) return;
    *record = {};
    inContext<int>(function, context, [&](VX_INSTANCE& instance) {
        give(instance, *record, arenaIn(*context));
        return 0;
    });
}

int widthOf(VX_INSTANCE& instance) {
    const PrintSettings& print = instance.print;
    // Fewer than two print columns means that the objects themselves set the width, through the
    // rightmost edge. Otherwise the columns stand side by side: 3 columns with a columnsWidth of
    // 2000 make 6000 units, which are then converted to pixels.
    return vxUnitsToPixelsX(instance, print.columns < 2 ? instance.rightmostEdge : print.columns * print.columnsWidth);
}
// The number of the enumerator goes to the program as it is, so renumbering Processing would
// change the answers of vxInfoProcessType().
int processingOf(VX_INSTANCE& instance) { return static_cast<int>(instance.processing); }

// Returns a list of texts as one block, which contains both the pointers and the characters. So the program can free
// everything with one call.
const VX_INFO_TEXTS* handOutList(const std::vector<Text>& texts) {
    // Counts UTF-16 units, with one more per text for its closing 0. The texts "ab" and "" need 3
    // + 1 = 4 units.
    std::size_t units = 0;
    for (const Text& text : texts) units += text.size() + 1;
    const std::size_t head = sizeof(VX_INFO_TEXTS) + texts.size() * sizeof(const char16_t*);
    // The block holds the VX_INFO_TEXTS head, then the pointers, then the characters. The pointers
    // come before the characters because they need the stricter alignment. An empty list still
    // gets a block, with a count of 0.
    auto* const list = static_cast<VX_INFO_TEXTS*>(allocateForHost(head + units * sizeof(char16_t)));
    auto* const pointers = reinterpret_cast<const char16_t**>(list + 1);
    auto* next = reinterpret_cast<char16_t*>(pointers + texts.size());
    *list = {static_cast<std::int32_t>(texts.size()), pointers};
    for (std::size_t i = 0; i < texts.size(); ++i) {
        pointers[i] = next;
        // The copy includes the closing 0, and copy_n() returns the position after it, which is
        // where the next text starts.
        next = std::copy_n(texts[i].c_str(), texts[i].size() + 1, next);
    }
    return list;
}

// Returns an empty optional if there is no statement or if the check throws. The exception is
// logged here, so that it does not leave the exported functions that call this.
std::optional<std::vector<Text>> check(const char* function, VX_INFO_STATEMENT* statement, CheckedAs kind) {
    if (!statement) return {};
    try {
        return checkStatement(*statement, instanceBehind(statement->report), kind);
    } catch (const std::exception& reason) { logFailure(function, reason); }
    return {};
}

// Turns the number of a range into the word that function examples show: -2 gives "page", -3
// "crosstab", 0 "all" and 2 "group 2". The two special numbers must be tested first, because they
// are below 1 as well and would otherwise end as "all".
Text rangeText(int range) {
    constexpr int page = -2, crosstab = -3;
    if (range == page) return u"page";
    if (range == crosstab) return u"crosstab";
    if (range < 1) return u"all";
    std::u16string text = u"group ";
    appendNumber(text, range);
    return Text(text);
}

// vxDefaultArgs() returns these two values through the same int as the number of an unused
// argument, so they have to stay out of the range of real argument numbers.
enum ArgumentUse { allAreUsed = 0xFFFF, noStatement = 0xFFFE };

// Passes the work to the overload of vxDefaultArgs() with three parameters, not to the exported
// one below, which calls this function. The result is empty if there is no SELECT.
std::optional<std::u16string> withoutArguments(const char16_t* select, VX_HANDLE transaction,
                                               const std::vector<RetrievalArgument>& arguments) {
    if (!select) return {};
    return vxDefaultArgs(std::u16string_view(select), arguments, findDatabase(transaction).get());
}

}  // namespace

// The context is emptied before the report is looked up. If there is no such report, lists stays
// null and later calls stop at the check in inContext(). A context that is in use should go
// through vxInfoEnd() first, because the reset discards its pointers without calling endInfo().
void vxInfoBegin(VX_HANDLE report, VX_INFO_CONTEXT* context) {
    if (!context) return;
    *context = {};
    answerHost<int>("vxInfoBegin", report, 0, [&](VX_INSTANCE& instance) { return begin(instance, *context); });
}
// Does not go through inContext(), so a context reaches endInfo() even if its report has been
// destroyed in the meantime.
void vxInfoEnd(VX_INFO_CONTEXT* context) {
    if (context) endInfo(*context);
}

int vxInfoRegionFirst(VX_INFO_CONTEXT* context, VX_INFO_REGION* region) {
    // Without a region the answer is 0, and firstRegion() is not called. The && also turns the
    // result into 0 or 1.
    return inContext<int>("vxInfoRegionFirst", context,
                          [&](VX_INSTANCE&) { return region && firstRegion(*context, *region); });
}
int vxInfoRegionNext(VX_INFO_CONTEXT* context, VX_INFO_REGION* region) {
    return inContext<int>("vxInfoRegionNext", context,
                          [&](VX_INSTANCE&) { return region && nextRegion(*context, *region); });
}

VX_GOB* vxInfoGetFirstObject(VX_INFO_CONTEXT* context) {
    return inContext<VX_GOB*>("vxInfoGetFirstObject", context,
                              [&](VX_INSTANCE& instance) { return firstObject(instance, *context); });
}
VX_GOB* vxInfoGetNextObject(VX_INFO_CONTEXT* context) {
    return inContext<VX_GOB*>("vxInfoGetNextObject", context,
                              [&](VX_INSTANCE& instance) { return nextObject(instance, *context); });
}
int vxInfoGetObjectType(VX_INFO_CONTEXT* context, const VX_GOB* object) {
    // The kind leaves the worker through this variable and not as its result. inContext() answers
    // 0 on failure, which a program could not tell from a kind with the number 0, while -1 clearly
    // means that no object was found.
    int kind = -1;
    inContext<int>("vxInfoGetObjectType", context, [&](VX_INSTANCE& instance) {
        if (const VX_GOB* const found = objectIn(instance, object)) kind = static_cast<int>(found->kind);
        return 0;
    });
    return kind;
}

int vxInfoGetNextColumn(VX_INFO_CONTEXT* context, VX_INFO_COLUMNDEF* column) {
    return inContext<int>("vxInfoGetNextColumn", context,
                          [&](VX_INSTANCE& instance) { return column && nextColumn(instance, *context, *column); });
}
int vxInfoGetFirstColumn(VX_INFO_CONTEXT* context, VX_INFO_COLUMNDEF* column) {
    // Columns are counted from 1. The search starts again there and then goes on as for any next
    // column. This write happens before inContext() checks the context, so it needs its own test
    // for null.
    if (context) context->column = 1;
    return vxInfoGetNextColumn(context, column);
}

// Defines one exported function per record type, and passes its name on for messages. The Record
// and the kind in each line below must belong together, since giveObject() sees just a void
// pointer. The oval and the rectangle share VX_INFO_SHAPE but differ in kind.
#define ORVEX_OBJECT_RECORD(function, Record, kind)                                 \
    void function(VX_INFO_CONTEXT* context, const VX_GOB* object, Record* record) { \
        giveObject(#function, context, object, ObjectKind::kind, record);           \
    }
ORVEX_OBJECT_RECORD(vxInfoBitmap, VX_INFO_BITMAP, bitmap)
ORVEX_OBJECT_RECORD(vxInfoColumn, VX_INFO_COLUMN, column)
ORVEX_OBJECT_RECORD(vxInfoCompute, VX_INFO_COMPUTE, compute)
ORVEX_OBJECT_RECORD(vxInfoOval, VX_INFO_SHAPE, ellipse)
ORVEX_OBJECT_RECORD(vxInfoRect, VX_INFO_SHAPE, rectangle)
ORVEX_OBJECT_RECORD(vxInfoRoundRect, VX_INFO_ROUNDRECT, roundRectangle)
ORVEX_OBJECT_RECORD(vxInfoLine, VX_INFO_LINE, line)
ORVEX_OBJECT_RECORD(vxInfoText, VX_INFO_TEXT, text)
ORVEX_OBJECT_RECORD(vxInfoGroupBox, VX_INFO_GROUPBOX, groupBox)
ORVEX_OBJECT_RECORD(vxInfoButton, VX_INFO_BUTTON, button)
ORVEX_OBJECT_RECORD(vxInfoReport, VX_INFO_REPORT, report)
ORVEX_OBJECT_RECORD(vxInfoOle, VX_INFO_OLE, ole)
ORVEX_OBJECT_RECORD(vxInfoBlob, VX_INFO_BLOB, tableBlob)
ORVEX_OBJECT_RECORD(vxInfoInkpic, VX_INFO_INKPIC, inkPicture)
ORVEX_OBJECT_RECORD(vxInfoGraph, VX_INFO_GRAPH, graph)

void vxInfoCrosstab(VX_INFO_CONTEXT* context, const VX_GOB* object, VX_INFO_CROSSTAB* record) {
    // This field belongs to the program, but giveObject() clears the whole record. So the value is
    // saved before and put back afterwards, even if no object was found.
    void* const ofProgram = record ? record->context : nullptr;
    giveObject("vxInfoCrosstab", context, object, ObjectKind::crosstab, record);
    if (record) record->context = ofProgram;
}

void vxInfoOrvex(VX_INFO_CONTEXT* context, VX_INFO_ORVEX* record) {
    // The record type is written out because a template cannot deduce it from a lambda.
    // vxInfoTable() passes a real function and can leave it out. The lambda must not capture
    // anything, or it would no longer convert to a function pointer.
    giveWhole<VX_INFO_ORVEX>(
        "vxInfoOrvex", context, record, [](VX_INSTANCE& instance, VX_INFO_ORVEX& report, InfoArena& arena) {
            giveReport(instance, report, arena);
            // The export lists have to be in the record first, because the import list in the next
            // line is made from them.
            report.export_templates = arena.object(exportListsOf(instance));
            report.import_templates = arena.object(importListOf(instance, *report.export_templates));
        });
}
void vxInfoTable(VX_INFO_CONTEXT* context, VX_INFO_TABLE* record) {
    giveWhole("vxInfoTable", context, record, giveTable);
}
const char16_t* vxInfoSparse(VX_INFO_CONTEXT* context) {
    // The text is placed in the arena of the context, not in a block of its own from
    // allocateForHost().
    return inContext<const char16_t*>(
        "vxInfoSparse", context, [&](VX_INSTANCE& instance) { return arenaIn(*context).text(instance.sparseNames); });
}

ORVEX_FUNCTION(int, vxInfoProcessType, 0, processingOf, (), ())
ORVEX_FUNCTION(int, vxInfoGetVXWidth, -5, widthOf, (), ())
const VX_TABLE* vxInfoTableExtract(VX_HANDLE report) {
    const VX_INSTANCE* const instance = instanceBehind(report);
    // The table still belongs to the report. The program gets a plain pointer, which it must not
    // free and must not use after the report is destroyed.
    return instance ? instance->table.get() : nullptr;
}

int vxInfoVerifyCompute(VX_INFO_STATEMENT* statement) {
    return check("vxInfoVerifyCompute", statement, CheckedAs::compute).has_value();
}
int vxInfoVerifyFilter(VX_INFO_STATEMENT* statement) {
    return check("vxInfoVerifyFilter", statement, CheckedAs::filter).has_value();
}
const VX_INFO_TEXTS* vxInfoVerifyStmt(VX_INFO_STATEMENT* statement) {
    const auto expressions = check("vxInfoVerifyStmt", statement, CheckedAs::list);
    // Null means that the check gave no result. A check that succeeds without expressions gives a
    // list with a count of 0 instead.
    return expressions ? handOutList(*expressions) : nullptr;
}
const VX_INFO_TEXTS* vxInfoParseStmt(VX_INFO_STATEMENT* statement) { return vxInfoVerifyStmt(statement); }

// Puts the examples into a list box or returns them as a list. If both are given, the list box
// wins and texts is not written. The range matters for the list box alone: the returned examples
// contain %s in its place.
void vxInfoFunctions(VX_HANDLE listBox, int range, int* count, const VX_INFO_TEXTS** texts) {
    if (!listBox && !texts) return;
    const std::vector<Text> functions = functionExamples(listBox ? rangeText(range) : Text(u"%s"));
    if (listBox)
        for (const Text& each : functions) addToList(listBox, each);
    else
        *texts = handOutList(functions);
    if (count) *count = static_cast<int>(functions.size());
}

const char16_t* vxDefaultArgs(const char16_t* select, VX_HANDLE transaction, const VX_INFO_ARGS* arguments,
                              int* unused) {
    // Set before any work, so that a null SELECT or an exception leaves this value behind.
    if (unused) *unused = noStatement;
    return guarded<const char16_t*>("vxDefaultArgs", [&]() -> const char16_t* {
        const std::vector<RetrievalArgument> declared = argumentsOf(arguments);
        const auto complete = withoutArguments(select, transaction, declared);
        // Has to come before unusedArgument(), which receives the same SELECT without a test for
        // null.
        if (!complete) return nullptr;
        const int argument = unusedArgument(select, declared);
        // A negative number means that no argument is left over. The braces make both branches an
        // int.
        if (unused) *unused = argument < 0 ? int{allAreUsed} : argument;
        return copyForHost(Text(*complete));
    });
}
void vxDefaultArgsFree(const void* given) { freeForHost(given); }

const VX_INFO_TEXTS* vxInfoResourceNames(const char16_t* library, const char16_t* entry) {
    // Loads the entry as a temporary report, just to read its names. The library is passed as an
    // array of one path.
    const VX_HANDLE report = vxLoadLibrary(&library, 1, entry, nullptr);
    const auto names =
        answerHost<const VX_INFO_TEXTS*>("vxInfoResourceNames", report, nullptr,
                                         [](VX_INSTANCE& instance) { return handOutList(resourceNames(instance)); });
    // The names are a copy in memory of the program, so the report can go before they are
    // returned. It is looked up again because loading may have failed.
    if (VX_INSTANCE* const loaded = findInstance(report)) destroyInstance(*loaded);
    // After a failure the program gets a list with a count of 0, so it can read the count without
    // testing for null.
    return names ? names : handOutList({});
}

void vxInfoSetVXRFileName(VX_HANDLE report, const char16_t* fileName) {
    answerHost<int>("vxInfoSetVXRFileName", report, 0, [&](VX_INSTANCE& instance) {
        const auto file = fileName ? openStorage(toUtf8(fileName)) : nullptr;
        if (!file) return 0;
        // The new file has to be in use before the searches are repeated below. Without a name, or
        // if the file cannot be opened, nothing in the report changes.
        useReportsWithin(instance, *file);
        nestState(instance).unopened.clear();  // so that reports that were not found are searched for again
        retryMissingLists(instance);
        return 0;
    });
}
