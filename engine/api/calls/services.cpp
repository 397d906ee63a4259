// The services of the engine as one table (orvex/services.h). Most of them call an exported function.
#include "orvex/services.h"

#include "engine/api/entry.h"
#include "engine/api/host_memory.h"
#include "engine/api/output/devices.h"
#include "engine/api/storage/library_entries.h"
#include "engine/api/storage/storages.h"
#include "engine/data/target.h"
#include "engine/edit/edit.h"
#include "engine/graph/report_graph.h"
#include "engine/layout/layout.h"
#include "engine/layout/target.h"
#include "engine/model/names.h"
#include "engine/notify/notify.h"
#include "engine/paint/paint.h"
#include "engine/storage/storage.h"
#include "engine/window/window.h"
#include "orvex/columns.h"
#include "orvex/control.h"
#include "orvex/current_item.h"
#include "orvex/documents.h"
#include "orvex/expressions.h"
#include "orvex/items.h"
#include "orvex/library.h"
#include "orvex/methods.h"
#include "orvex/places.h"
#include "orvex/properties.h"
#include "orvex/report.h"
#include "orvex/transaction.h"
#include "orvex/web_script.h"
#include "platform/memory/temporary_change.h"
#include "platform/text/unicode.h"
#include "platform/values/decimal.h"
#include "platform/windows/queue.h"

#include <algorithm>
#include <iterator>
#include <utility>

namespace {

using std::intptr_t;

VX_HANDLE eitherOf(VX_HANDLE window, VX_HANDLE report) { return report ? report : window; }

// Templates that make services from exported functions. This one stores the result of the function at the address that
// is the last argument.
template <auto function>
struct Answering;
template <class Result, class... Arguments, Result (*function)(Arguments...)>
struct Answering<function> {
    static intptr_t run(VX_SERVICES*, Arguments... arguments, Result* result) {
        tell(result, function(arguments...));
        return 1;
    }
};

// Makes a service from a function. The last argument of the service is an address, where the service stores what the
// function returns. The service itself returns 0 if the function returns 0 or null, and otherwise 1.
template <auto function>
struct Making;
template <class Result, class... Arguments, Result (*function)(Arguments...)>
struct Making<function> {
    static intptr_t run(VX_SERVICES*, Arguments... arguments, Result* result) {
        const Result made = function(arguments...);
        tell(result, made);
        return made != Result{};
    }
};

// Makes a service from a function that returns a number for a report. If there is no such report, `result` receives -5,
// and the service returns `withoutReport`.
template <auto function, int withoutReport = 1>
struct Number;
template <class... Arguments, int (*function)(VX_HANDLE, Arguments...), int withoutReport>
struct Number<function, withoutReport> {
    static intptr_t run(VX_SERVICES*, VX_HANDLE report, Arguments... arguments, intptr_t* result) {
        const bool isThere = instanceBehind(report);
        tell(result, isThere ? function(report, arguments...) : codeOf(Status::badArgument));
        return isThere ? 1 : withoutReport;
    }
};

// Makes a service from a function whose result the caller does not get. The service returns 1 if the result is
// `success`. It returns 0 if the result is another one, or if there is no such report. By default, every result counts
// as success.
constexpr int anything = -1000;
template <auto function, int success = anything>
struct Doing;
template <class Result, class... Arguments, Result (*function)(VX_HANDLE, Arguments...), int success>
struct Doing<function, success> {
    static intptr_t run(VX_SERVICES*, VX_HANDLE report, Arguments... arguments) {
        if (!instanceBehind(report)) return 0;
        const auto answer = function(report, arguments...);
        return success == anything || answer == success;
    }
};

// Calls `work` with the report to which a handle belongs, and returns 1. Returns 0 if there is no such report.
// `service` is the name of the calling function in VX_SERVICE_LIST.
template <class Work>
intptr_t onReport(const char* service, VX_HANDLE report, Work&& work) {
    return answerHost<int>(service, report, 0, [&](VX_INSTANCE& instance) {
        std::forward<Work>(work)(instance);
        return 1;
    });
}

// Reports

intptr_t createObjectStorage(VX_SERVICES*, VX_HANDLE report, VX_PATH_ERROR_FUNCTION onError, void* context,
                             VX_OBJECT_STORAGE** object) {
    if (!instanceBehind(report)) return 0;
    tell(object, vxCreateObjectStorage(report, onError, context));
    return 1;
}
intptr_t isAlive(VX_SERVICES*, VX_HANDLE report, VX_HANDLE window, intptr_t* result) {
    if (!result) return 0;
    VX_INSTANCE* const instance = instanceBehind(report);
    *result = instance && (!windowOf(*instance) || instanceBehind(window) == instance);
    return 1;
}
intptr_t setAnswer(VX_SERVICES*, VX_HANDLE window, VX_HANDLE report, int answer) {
    return vxSetRC(eitherOf(window, report), answer) == 0;
}
intptr_t setEventFlags(VX_SERVICES*, VX_HANDLE window, VX_HANDLE report, std::uint32_t mask1, std::uint32_t mask2) {
    vxSetEventFlags(eitherOf(window, report), mask1, mask2);
    return 1;
}
intptr_t send(VX_SERVICES*, VX_HANDLE window, VX_HANDLE report, unsigned message, std::uintptr_t word, intptr_t value) {
    const VX_INSTANCE* const instance = instanceBehind(eitherOf(window, report));
    if (!instance) return 0;
    const WindowHandle own = windowOf(*instance);
    const bool isWithin = own && window != own && isWindow(window) && parentOf(window) == own;
    return isWithin ? sendMessage(window, message, word, value) : vxSendMessage(instance->handle, message, word, value);
}
intptr_t setBehavior(VX_SERVICES*, int behavior, int* before) {
    tell(before, vxSetVureDirudHWndBehavior(behavior));
    return 1;
}
intptr_t loadRows(VX_SERVICES*, VX_HANDLE report, const char16_t* fileName) {
    if (!instanceBehind(report)) return 0;
    vxLoadData(fileName, report);
    return 1;
}
intptr_t loadRowsFrom(VX_SERVICES*, VX_HANDLE report, VX_STORAGE* storage, int) {
    if (!instanceBehind(report)) return 0;
    vxLoadDataStorage(storage, report, 1);
    return 1;
}

intptr_t describeControl(VX_SERVICES*, VX_HANDLE report, VX_CONTROL_INFO* info) {
    constexpr std::uint32_t listens = 0x1000, scrollsAcross = 0x100000, clips = 0x6000000, mirrored = 0x6000;
    if (!info) return 1;
    info->className = u"krvx100";
    std::ranges::fill(info->reserved, 0);
    info->style |= listens;
    VX_INSTANCE* const instance = instanceBehind(report);
    if (!instance) return 1;
    if (instance->processing == Processing::richText) {
        info->className = u"KRRTC80VX";
        return 1;
    }
    if (info->style & styleSplits) info->style |= scrollsAcross;
    info->style |= clips;
    if (info->style & styleRightToLeft) info->extendedStyle |= mirrored;
    if (!info->report) info->report = instance->handle;
    return 1;
}

// Memory

intptr_t freeBlock(VX_SERVICES*, void*, const void* block) {
    freeForHost(block);
    return 1;
}

intptr_t syntaxForTransaction(VX_SERVICES*, VX_HANDLE transaction, const char16_t* select, const char16_t* description,
                              const VX_ARGUMENT_LIST* arguments, const char16_t** error, const char16_t** syntax) {
    char16_t mistake[256] = u"";
    const char16_t* const written = vxSyntaxFromSQL(transaction, select, arguments, description, mistake);
    if (error) *error = copyForHost(Text(mistake));
    tell(syntax, written);
    return written != nullptr;
}

// Documents, and the position of the mouse

intptr_t activeDocument(VX_SERVICES*, VX_HANDLE window, void** item) {
    if (!instanceBehind(window)) return 0;
    tell(item, nullptr);
    return 1;
}
intptr_t deactivate(VX_SERVICES*, VX_HANDLE window, void*, int flag, intptr_t* result) {
    tell(result, vxOleDeactivate(window, flag, 0));
    return 1;
}
intptr_t pointerPlace(VX_SERVICES*, VX_HANDLE window, VX_HANDLE report, VX_POINTER_PLACE* place) {
    if (!place) return 0;
    return onReport("GetPointerEventRecord", eitherOf(window, report), [&](VX_INSTANCE& instance) {
        const Point mouse = toClient(windowOf(instance), cursorPosition());
        *place = {mouse.x, mouse.y, 0, {}};
        const char16_t* object = nullptr;
        vxDragObjectCreate(instance.handle, mouse.x, mouse.y, &object, &place->row);
        giveText(Text(object ? object : u""), place->object, static_cast<int>(std::size(place->object)));
        freeForHost(object);
    });
}

// Items as texts

using ReadText = int (*)(VX_HANDLE report, int row, int column, char16_t* text, int size, int buffer, int original);

int formattedItem(VX_HANDLE report, int row, int column, char16_t* text, int size, int buffer, int original) {
    VX_METHODS* const methods = CreateSemanticFunctions();
    intptr_t code = 0;
    methods->table->GetItemFormattedString(methods, report, row, column, text, size, buffer, original, &code);
    return static_cast<int>(code);
}

enum class Tells { done, code };
template <ReadText read, Tells tells = Tells::done>
intptr_t itemText(VX_SERVICES*, VX_HANDLE report, int row, int column, int buffer, int original, intptr_t* text) {
    const VX_INSTANCE* const instance = instanceBehind(report);
    int code = instance ? vxGetItemLength(report, row, column, buffer, original) : codeOf(Status::badArgument);
    if (code >= 0) {
        constexpr std::size_t roomForFormat = 256;
        std::u16string item(static_cast<std::size_t>(code) + roomForFormat, u'\0');
        const auto fill = [&] {
            code = read(report, row, column, item.data(), static_cast<int>(item.size()), buffer, original);
            return code >= 0 && item.find(u'\0') >= item.size() - 1;
        };
        // A computed field can have a longer text than vxGetItemLength() returns.
        while (fill()) item.assign(item.size() * 2, u'\0');
        if (code >= 0) tell(text, reinterpret_cast<intptr_t>(copyForHost(Text(item.c_str()))));
    }
    if (code < 0) tell(text, code);
    return tells == Tells::code ? code : instance != nullptr;
}

// Libraries

template <LibraryText kind>
intptr_t libraryLength(VX_SERVICES*, const char16_t* library, int* length) {
    if (!library || !length) return 1;
    *length = 0;
    return guarded<int>("GetLibraryDirectoryLength", [&]() -> Expected<int> {
        const auto text = listLibrary(toUtf8(library), kind);
        if (text) *length = static_cast<int>(text->size());
        return int{text.has_value()};
    });
}
template <LibraryText kind>
intptr_t libraryText(VX_SERVICES*, const char16_t* library, char16_t* to, int size) {
    if (!library || !to || size <= 0) return 1;
    *to = 0;
    return guarded<int>("GetLibraryDirectory", [&]() -> Expected<int> {
        const auto text = listLibrary(toUtf8(library), kind);
        if (text) to[text->copy(to, static_cast<std::size_t>(size) - 1)] = 0;
        return int{text.has_value()};
    });
}

// The kind of a report, and its style

int presentationOf(const VX_INSTANCE& instance) {
    constexpr int besideEachOther = 7;
    if (instance.rowsPerDetail > 1 && instance.processing != Processing::label) return besideEachOther;
    switch (instance.processing) {
        case Processing::form:
            return 1;
        case Processing::grid:
            return 2;
        case Processing::label:
            return 6;
        case Processing::graph:
            return 4;
        case Processing::crosstab:
            return 8;
        case Processing::composite:
            return 9;
        case Processing::ole:
        case Processing::richText:
            return 0;
    }
    return 0;
}
intptr_t presentation(VX_SERVICES*, VX_HANDLE report, intptr_t* result) {
    return onReport("GetPresentationCode", report, [&](VX_INSTANCE& i) { tell(result, presentationOf(i)); });
}
intptr_t childKind(VX_SERVICES*, VX_HANDLE report, intptr_t* result) {
    enum { none, list, nested };
    return onReport("GetChildKind", report, [&](VX_INSTANCE& i) {
        tell(result, hasStyle(i, styleDropDown) || ownerOfList(i) ? list : isNestedChild(i) ? nested : none);
    });
}
intptr_t writeFromRight(VX_SERVICES*, VX_HANDLE report, int kind, int) {
    return onReport("SetObjectsRightToLeft", report, [&](VX_INSTANCE& instance) {
        forEachObject(instance, [&](VX_GOB& object) {
            if (static_cast<int>(object.kind) == kind) object.rightToLeft = true;
        });
    });
}
intptr_t styleOf(VX_SERVICES*, VX_HANDLE report, std::uint32_t* style, int) {
    return onReport("GetStyle", report, [&](VX_INSTANCE& instance) {
        const std::uint32_t store = instance.isDataStore && !windowOf(instance) ? std::uint32_t{styleWithoutWindow} : 0;
        tell(style, styleOfReport(instance) | store);
    });
}
intptr_t setStyle(VX_SERVICES*, VX_HANDLE report, std::uint32_t style, int) {
    return onReport("SetStyle", report, [&](VX_INSTANCE& instance) { styleOfReport(instance) = style; });
}
intptr_t hasGraph(VX_SERVICES*, VX_HANDLE report, const char16_t* name, int* hasGraph, intptr_t* result) {
    if (!instanceBehind(report)) tell(result, codeOf(Status::noInstance));
    return onReport("GraphObjectHasGraph", report, [&](VX_INSTANCE& instance) {
        const auto* graph = as<VX_GOB_GRAPH>(objectNamed(instance, Text(name)));
        if (graph) tell(hasGraph, graphOf(instance, *graph) != nullptr);
        tell(result, graph ? 0 : codeOf(Status::badArgument));
    });
}
intptr_t isUpdatable(VX_SERVICES*, VX_HANDLE report, intptr_t* result) {
    return onReport("IsUpdatable", report, [&](const VX_INSTANCE& instance) {
        const VX_TABLE& table = *instance.table;
        tell(result, !table.updateTable.empty() || table.insertMethod || table.updateMethod || table.deleteMethod);
    });
}
intptr_t dataSource(VX_SERVICES*, VX_HANDLE report, intptr_t* result) {
    if (!instanceBehind(report)) tell(result, codeOf(Status::noInstance));
    return onReport("GetDataSourceKind", report,
                    [&](const VX_INSTANCE& instance) { tell(result, static_cast<int>(instance.table->dataSource)); });
}

// Decimals

// Whether a decimal has the same digits after the point as the text from which it was made. Every digit counts, even a
// 0 at the end. If the text or the decimal has no point, the result is true.
bool isWhole(std::u16string_view text, std::u16string_view made) {
    const std::size_t point = text.find(u'.'), madePoint = made.find(u'.');
    if (point == text.npos || madePoint == made.npos) return true;
    text.remove_prefix(point);
    made.remove_prefix(madePoint);
    const std::size_t common = std::min(text.size(), made.size());
    const auto goesOn = [&](std::u16string_view all) {
        return all.size() > common && all[common] >= u'0' && all[common] <= u'9';
    };
    return text.substr(0, common) == made.substr(0, common) && !goesOn(text) && !goesOn(made);
}
intptr_t readDecimal(VX_SERVICES*, const char16_t* text, VX_DECIMAL* decimal, int* isExact) {
    if (!text || !decimal) return 0;
    const auto read = parseDecimal(text, keepScale, NumberForm::neutral);
    if (read) *decimal = *read;
    tell(isExact, read && isWhole(text, plainText(*read).view()));
    return 1;
}
intptr_t writeDecimalText(VX_SERVICES*, const VX_DECIMAL* decimal, char16_t* text, int* isDone) {
    if (!decimal || !text) return 0;
    const Text written = plainText(*decimal);
    *std::ranges::copy(written.view(), text).out = 0;
    tell(isDone, 1);
    return 1;
}

// Pictures and dialogs

// While this object exists, the report is laid out for another size, because it is painted on a device of the program.
// The program gets no events about charts that are made for this size.
class ShownElsewhere {
public:
    ShownElsewhere(VX_INSTANCE& instance, Size size)
        : instance_(instance), before_(targetOf(instance).client), heard_(mask() & charts) {
        mask() &= ~charts;
        vxLayoutBandsForClient(instance, size.width, size.height);
    }
    ShownElsewhere(const ShownElsewhere&) = delete;
    ShownElsewhere& operator=(const ShownElsewhere&) = delete;
    ~ShownElsewhere() {
        mask() |= heard_;
        if (!instance_.isAlive) return;
        vxLayoutBandsForClient(instance_, before_.width, before_.height);
        vxFreeAllGraphGobGraphs(instance_);
    }

private:
    static constexpr std::uint32_t charts = 0x800000;
    std::uint32_t& mask() const { return notifyState(instance_).masks[0]; }

    VX_INSTANCE& instance_;
    const Size before_;
    const std::uint32_t heard_;
};
intptr_t paintOn(VX_SERVICES*, VX_HANDLE report, VX_HANDLE device, const VX_RECTANGLE* area) {
    if (!area) return 0;
    return onReport("PaintToDC", report, [&](VX_INSTANCE& instance) {
        const Rect rectangle{area->left, area->top, area->right, area->bottom};
        onRows(instance, Target::Rows::own, false, [&](VX_INSTANCE& painted) {
            return drawOn(device, [&](DeviceContext& to) {
                const ShownElsewhere shown(painted, {rectangle.width(), rectangle.height()});
                to.setClip(Region(rectangle));
                vxPaint(painted, to);
            });
        });
    });
}

intptr_t askExpression(VX_SERVICES*, VX_HANDLE report, VX_HANDLE owner, const char16_t* title, int mayBeEmpty,
                       const char16_t** text, intptr_t* result) {
    return onReport("ExpressionDialog", report, [&](VX_INSTANCE& instance) {
        const TemporaryChange prompts(instance.noUserPrompt, false), tells(instance.hostWantsNoMessages, false),
            isShown(instance.isDataStore, false);
        tell(result, vxExprDialog(report, owner, title, text, mayBeEmpty));
    });
}

// The following two functions pass rows as a block of bytes. The bytes contain a tree of streams, which
// vxStgOpenFromMemory() can open as a VX_STORAGE.

intptr_t rowsAsBlock(VX_SERVICES*, VX_HANDLE report, void** bytes, int* length, intptr_t* result) {
    if (!bytes || !length) {
        tell(result, codeOf(Status::badArgument));
        return 0;
    }
    *bytes = nullptr;
    *length = 0;
    return onReport("GetDataBlob", report, [&](VX_INSTANCE& instance) {
        VX_STORAGE* storage = nullptr;
        vxStgCreateInMemory(nullptr, 0, 0, &storage);
        const Status saved = onRows(instance, Target::Rows::ofOwner, Status::badArgument, [&](VX_INSTANCE& rows) {
            return vxSaveDataStreams(rows, *storageBehind(storage), RowState::full);
        });
        if (saved == Status::ok) *bytes = vxStgSaveToMemory(storage, report, length);
        storage->table->Release(storage);
        tell(result, codeOf(saved));
    });
}
intptr_t rowsFromBlock(VX_SERVICES*, VX_HANDLE report, const void* bytes, int length, intptr_t* result) {
    VX_STORAGE* storage = nullptr;
    if (vxStgOpenFromMemory(bytes, length, nullptr, 0, nullptr, 0, &storage) < 0) {
        tell(result, -1);
        return 0;
    }
    const bool isThere = instanceBehind(report) != nullptr;
    if (isThere) tell(result, vxLoadDataStorage(storage, report, 1));
    storage->table->Release(storage);
    return isThere;
}

intptr_t writeScripts(VX_SERVICES*, const char16_t* fileName, int parts, int clients, intptr_t* result) {
    enum { done = 0, noName = -1, unwritable = -2, otherFailure = -3 };
    if (!fileName) {
        tell(result, noName);
        return 0;
    }
    const auto bit = [](int of, int number) { return of >> number & 1; };
    const VX_JS_FILE_OPTIONS options = {
        bit(parts, 0), bit(parts, 1), bit(parts, 2), bit(parts, 3), bit(clients, 0), bit(clients, 1), 1};
    const std::int32_t written = vxGenJSFile(fileName, &options);
    tell(result, written >= 0 ? done : written == VX_JS_FILE_UNWRITABLE ? unwritable : otherFailure);
    return 1;
}
intptr_t showSampleData(VX_SERVICES*, VX_HANDLE report, int isShown) {
    return onReport("SetGraphSampleData", report, [&](VX_INSTANCE& i) { setGraphSampleData(i, isShown != 0); });
}

constexpr VX_SERVICE_TABLE table = {
    .Release = [](VX_SERVICES*) { return 1; },
    .Destroy = [](VX_SERVICES* services, int) -> void* { return services; },
    .CreateControlEx = Answering<vxCreateWindowEx>::run,
    .CreateControl = Answering<vxCreateWindow>::run,
    .CreateObjectStorage = createObjectStorage,
    .LoadDataFromFile = loadRows,
    .SetNotifyFunc = Doing<DS_SetNotifyFunc>::run,
    .LoadLibraryEntry = Answering<vxLoadLibrary>::run,
    .LoadFile = Answering<vxLoadFile>::run,
    .Compile = Answering<vxCompile>::run,
    .IsInstanceAlive = isAlive,
    .SetRC = setAnswer,
    .DestroyInstance = Doing<vxFree>::run,
    .SetEventFlags = setEventFlags,
    .SetLibraryList = Doing<vxSetLibrary, 0>::run,
    .FreeInstance = Doing<vxFree>::run,
    .SaveLibraryEntry = Doing<vxSaveLibrary, 1>::run,
    .FreeInstanceMemory = Doing<vxStgFree>::run,
    .FreeWindowMemory = Doing<vxStgFree>::run,
    .FreePoolMemory = freeBlock,
    .SyntaxFromDesc = Making<vxSyntaxFromDesc>::run,
    .SyntaxFromSQLForTrans = syntaxForTransaction,
    .SyntaxFromSQL = Making<vxSyntaxFromSQL>::run,
    .StyleChange = Doing<vxStyleChange, 0>::run,
    .InfoResourceNames = Answering<vxInfoResourceNames>::run,
    .DragObjectCreate = Doing<vxDragObjectCreate, 0>::run,
    .DragObjectDestroy = Doing<vxDragObjectDestroy>::run,
    .DefaultArgs = Answering<vxDefaultArgs>::run,
    .FreePoolMemoryIfSet = freeBlock,
    .GetActiveOleItem = activeDocument,
    .OleIPActivate = Doing<vxOleIPactivate>::run,
    .OleDeactivate = deactivate,
    .OleIPResize = Doing<vxOleIPResize>::run,
    .GetPointerEventRecord = pointerPlace,
    .GetColumnNumber = Number<vxGetColumnNumber>::run,
    .GetDBErrorLength = Number<vxGetDBErrorLength>::run,
    .GetColumnFormatLength = Number<vxGetColumnFormatLength>::run,
    .GetColumnType = Number<vxGetColumnType>::run,
    .GetItemLength = Number<vxGetItemLength>::run,
    .GetItemLengthByWindow = Number<vxGetItemLength, 0>::run,
    .GetItemText = itemText<vxGetItemString, Tells::code>,
    .GetItemTextByWindow = itemText<vxGetItemString>,
    .GetItemTextComputed = itemText<vxGetItemString>,
    .GetItemFormattedText = itemText<formattedItem>,
    .GetCurrentTextLength = Number<vxGetCurrentTextLength>::run,
    .GetDBvendorLength = Number<vxGetDBvendorLength>::run,
    .GetDBlogidLength = Number<vxGetDBlogidLength>::run,
    .GetDBlogpassLength = Number<vxGetDBlogpassLength>::run,
    .GetDBserverLength = Number<vxGetDBserverLength>::run,
    .GetDBdatabaseLength = Number<vxGetDBdatabaseLength>::run,
    .GetDBuseridLength = Number<vxGetDBuseridLength>::run,
    .GetDBdatabasepassLength = Number<vxGetDBdatabasepassLength>::run,
    .GetDBparmLength = Number<vxGetDBparmLength>::run,
    .GetColumnValidationLength = Number<vxGetColumnValidationLength>::run,
    .GetColumnValueLength = Number<vxGetColumnValueLength>::run,
    .InitInstance = Doing<vxInstanceInit, 1>::run,
    .SendToControl = send,
    .SendToControl2 = send,
    .SetVureDirudWindowBehavior = setBehavior,
    .GetLibraryEntryListLength = libraryLength<LibraryText::names>,
    .GetLibraryEntryList = libraryText<LibraryText::names>,
    .GetLibraryDirectoryLength = libraryLength<LibraryText::lines>,
    .GetLibraryDirectory = libraryText<LibraryText::lines>,
    .GetEditControl = Answering<vxGetEditControl>::run,
    .GetControlCreateInfo = describeControl,
    .LoadDataStorage = loadRowsFrom,
    .GetPresentationCode = presentation,
    .GetChildKind = childKind,
    .SetObjectsRightToLeft = writeFromRight,
    .GetStyle = styleOf,
    .SetStyle = setStyle,
    .GraphObjectHasGraph = hasGraph,
    .IsUpdatable = isUpdatable,
    .TextToDecimal = readDecimal,
    .DecimalToText = writeDecimalText,
    .GetDataSourceKind = dataSource,
    .PaintToDC = paintOn,
    .SetWebRenderCallback = Doing<vxSetWebRenderCallback>::run,
    .ExpressionDialog = askExpression,
    .GetDataBlob = rowsAsBlock,
    .SetDataBlob = rowsFromBlock,
    .GenerateScriptFile = writeScripts,
    .SetGraphSampleData = showSampleData,
    .SharedLibraryHook = [](VX_SERVICES*) -> intptr_t { return 1; },
};

}  // namespace

// Returns the table of services. It has no state, so all callers get the same one.
VX_SERVICES* CreateExternalFunctions() {
    static VX_SERVICES services{&table};
    return &services;
}
