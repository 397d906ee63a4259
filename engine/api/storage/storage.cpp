// Exported functions for stored reports.
#include "engine/storage/storage.h"

#include "engine/api/functions.h"
#include "engine/api/host_memory.h"
#include "engine/api/storage/library.h"
#include "engine/api/storage/storages.h"
#include "engine/data/data.h"
#include "engine/data/target.h"
#include "engine/export/save_picture.h"
#include "engine/notify/notify.h"
#include "engine/storage/data_stream.h"
#include "orvex/storage.h"
#include "platform/files/file_lock.h"
#include "platform/text/unicode.h"

#include <limits>

namespace {

// Runs the work of an exported function. Returns `failed` if the work throws an exception.
template <class Result, class Work>
Result forHost(const char* function, Status failed, Work work) {
    try {
        return toHost<Result>(work());
    } catch (const std::exception& reason) {
        logFailure(function, reason);
        return toHost<Result>(failed);
    }
}

// Whether changeFile() saves an incomplete result. A result is incomplete if the change has returned
// Status::storageFailed.
enum class Partly : std::uint8_t { refused, saved };
// Changes an existing file. If something fails, the file stays as it was, unless `partly` allows an incomplete result.
// Meanwhile the file is locked. Otherwise two programs could change it at the same time, and the changes of one of them
// would be lost.
template <class Change>
Status changeFile(const char16_t* name, Change change, Partly partly = Partly::refused) {
    if (!name) return Status::badArgument;
    const std::string path = toUtf8(name);
    const std::optional<FileLock> lock = FileLock::take(path);
    std::shared_ptr<Storage> file = lock ? openStorage(path) : nullptr;
    if (!file) return Status::storageFailed;
    Status result = change(*file);
    if (result == Status::storageFailed && file->format() == StorageFormat::compound) {
        // The rows of deeply nested reports are stored under long names, which only the portable format allows. So the
        // file is converted to this format.
        const auto portable = std::make_shared<Storage>(StorageFormat::portable);
        portable->classId = file->classId;
        if (const auto old = openStorage(path); old && old->copyTo(*portable)) {
            file = portable;
            result = change(*file);
        }
    }
    if (result != Status::ok && (result != Status::storageFailed || partly == Partly::refused)) return result;
    return saveStorage(*file, path) ? result : Status::storageFailed;
}

// Saves the definition of a report, with the changes that the program has made. It is compiled again, because a live
// crosstab has other columns and objects, which depend on its rows.
bool saveDefinitionOf(VX_INSTANCE& instance, Storage& storage, const char16_t* text) {
    const std::unique_ptr<VX_INSTANCE> compiled = compiledCopy(instance);
    return compiled && saveDefinition(storage, text, *compiled);
}

VX_HANDLE begin(std::unique_ptr<VX_INSTANCE> instance) {
    if (!instance) return 0;
    return activateReport(std::move(instance)).handle;
}

// Runs the work on the report that owns the rows. Several reports can show the same rows, but only one owns them.
template <class Save>
Status onReport(const char* function, VX_HANDLE report, Save save) {
    return answerHost<Status>(function, report, Status::badArgument, [&](VX_INSTANCE& instance) {
        return onRows(instance, Target::Rows::ofOwner, Status::badArgument, save);
    });
}

// Stores an empty list of rows.
Status saveNothing(Storage& storage) {
    const auto data = storage.createStream(u"data");
    if (!data || !storage.createStorage(u"neststg")) return Status::storageFailed;
    data->bytes.resize(sizeof(std::uint32_t));
    return Status::ok;
}

Status saveData(Storage& storage, VX_HANDLE report, RowState state) {
    if (report == 0) return saveNothing(storage);
    return onReport("vxSaveData", report,
                    [&](VX_INSTANCE& instance) { return vxSaveDataStreams(instance, storage, state); });
}

Status copyData(Storage& to, const Storage& from, std::initializer_list<const char16_t*> around) {
    const auto data = from.stream(u"data");
    const auto copied = data ? to.createStream(u"data") : nullptr;
    if (copied) removeRowsOfEarlierSave(to);
    bool isWhole = copied != nullptr;
    if (isWhole) copied->bytes = data->bytes;
    for (const char16_t* name : around) {
        const auto source = from.storage(name);
        if (!source || !isWhole) continue;
        const auto target = to.createStorage(name);
        isWhole = target && source->copyTo(*target);
    }
    if (isWhole) return Status::ok;
    std::ignore = saveNothing(to);
    return Status::storageFailed;
}

Status loadData(const char* function, VX_HANDLE report, const Storage& storage, RowState state) {
    return onReport(function, report, [&](VX_INSTANCE& instance) { return loadStoredRows(instance, storage, state); });
}

std::shared_ptr<Storage> fileCalled(const char16_t* name) { return name ? openStorage(toUtf8(name)) : nullptr; }

// Full state

Expected<int> getFullState(VX_INSTANCE& instance, void** blob, int* rowCount) {
    if (!blob || !rowCount) return Status::badArgument;
    Storage state(StorageFormat::portable);
    const Expected<int> rows = onRows(instance, Target::Rows::own, Status::badArgument, [&](VX_INSTANCE& target) {
        return vxSaveFullState(target, state, RowState::full);
    });
    *rowCount = toHost<int>(rows);
    if (!rows) return rows.status();
    const std::size_t size = sizeOfStorage(state);
    if (size == 0 || size > std::size_t{std::numeric_limits<int>::max()}) return Status::failed;
    *blob = copyForHost(instance, size, [&](std::byte* room) { moveStorage(std::move(state), room); });
    return static_cast<int>(size);
}

VX_METAFILE_PICTURE* metafile(VX_INSTANCE& addressed, int width, int height) {
    return onRows(addressed, Target::Rows::own, nullptr, [&](VX_INSTANCE& instance) -> VX_METAFILE_PICTURE* {
        const auto picture = drawPicture(instance, MetafileKind::old, {width, height});
        if (!picture) return nullptr;
        constexpr int stretches = 8, hundredthsPerInch = 2540;
        const auto hundredths = [&](int pixels) {
            return pixels * hundredthsPerInch / instance.devicePixelsPerInchAcross;
        };
        ByteWriter block;
        for (const int number : {stretches, hundredths(picture->size.width), hundredths(picture->size.height),
                                 static_cast<int>(picture->file.size())})
            block.put(number);
        block.put(picture->file);
        return static_cast<VX_METAFILE_PICTURE*>(copyForHost(instance, block.bytes));
    });
}

int freeBlob(VX_INSTANCE&, void* blob) {
    freeForHost(blob);
    return 0;
}

// Copies the view settings and the function for events from a report that is replaced.
void takeView(const VX_INSTANCE& from, VX_INSTANCE& to) {
    to.zoom = from.zoom;
    to.previewZoom = from.previewZoom;
    to.print.preview = from.print.preview;
    to.print.previewIsOurs = from.print.previewIsOurs;
    to.readOnly = from.readOnly;
    if (!from.notify) return;
    NotifyState& notify = notifyState(to);
    notify.function = from.notify->function;
    std::ranges::copy(from.notify->masks, notify.masks);
    if (!to.hostContext) to.hostContext = from.hostContext;  // the function for events may use it
}

enum Replacement { fits = 1, differs = 2, isNew = 3 };
Replacement compare(const VX_INSTANCE* old, const VX_INSTANCE& instance) {
    if (!old) return isNew;
    if (!vxTableColumnsCompatible(*old->table, *instance.table)) return differs;
    if (old->processing == instance.processing) return fits;
    return instance.processing == Processing::composite ? isNew : differs;
}

}  // namespace

int vxSaveFile(const char16_t* fileName, const char16_t* definition, VX_HANDLE report) {
    return answerHost<int>("vxSaveFile", report, 0, [&](VX_INSTANCE& instance) {
        if (!fileName || !definition) return 0;
        Storage file(StorageFormat::compound);
        file.createStorage(u"olestg");
        return int{saveDefinitionOf(instance, file, definition) && saveStorage(file, toUtf8(fileName))};
    });
}

int vxSaveStorage(VX_STORAGE* storage, const char16_t* definition, VX_HANDLE report) {
    return answerHost<int>("vxSaveStorage", report, 0, [&](VX_INSTANCE& instance) {
        return int{storage && definition && saveDefinitionOf(instance, *storageBehind(storage), definition)};
    });
}

int vxSaveObjects(const char16_t* fileName, VX_HANDLE report) {
    return codeOf(onReport("vxSaveObjects", report, [&](VX_INSTANCE& instance) {
        return changeFile(fileName, [&](Storage& file) { return vxSaveChildReports(instance, file); });
    }));
}

int vxSaveOle(const char16_t* fileName, VX_HANDLE report) {
    return codeOf(onReport("vxSaveOle", report, [&](VX_INSTANCE& instance) {
        return changeFile(fileName, [&](Storage& file) { return vxSaveOleObjects(instance, file); });
    }));
}

VX_HANDLE vxLoadFile(const char16_t* fileName, void* context) {
    return forHost<VX_HANDLE>("vxLoadFile", Status::failed, [&] {
        const std::shared_ptr<Storage> file = fileCalled(fileName);
        return file ? begin(vxLoadFileBlob(*file, context)) : 0;
    });
}

VX_HANDLE vxLoadStorage(VX_STORAGE* storage, void* context) {
    return forHost<VX_HANDLE>("vxLoadStorage", Status::failed,
                              [&] { return storage ? begin(loadDefinition(*storageBehind(storage), context)) : 0; });
}

VX_HANDLE vxLoadVX(VX_HANDLE parent, const char16_t* name) {
    return answerHost<VX_HANDLE>("vxLoadVX", parent, 0,
                                 [&](VX_INSTANCE& instance) { return begin(loadStoredChild(instance, Text(name))); });
}

int vxSaveData(const char16_t* fileName, VX_HANDLE report) {
    return forHost<int>("vxSaveData", Status::storageFailed, [&] {
        return changeFile(
            fileName, [&](Storage& file) { return saveData(file, report, RowState::values); }, Partly::saved);
    });
}

int vxSaveDataStorage(VX_STORAGE* storage, VX_HANDLE report) {
    return forHost<int>("vxSaveDataStorage", Status::storageFailed, [&] {
        return storage ? saveData(*storageBehind(storage), report, RowState::shown) : Status::badArgument;
    });
}

int vxSaveDataCopy(const char16_t* to, const char16_t* from) {
    return forHost<int>("vxSaveDataCopy", Status::storageFailed, [&] {
        if (!to || !from) return Status::badArgument;
        const std::shared_ptr<Storage> source = fileCalled(from);
        return source ? changeFile(to, [&](Storage& file) { return copyData(file, *source, {u"neststg"}); })
                      : Status::storageFailed;
    });
}

int vxSaveDataCopyStorage(VX_STORAGE* to, VX_STORAGE* from) {
    return forHost<int>("vxSaveDataCopyStorage", Status::storageFailed, [&] {
        if (!to || !from) return Status::badArgument;
        return copyData(*storageBehind(to), *storageBehind(from), {u"neststg", u"vxstg", u"olestg"});
    });
}

int vxLoadData(const char16_t* fileName, VX_HANDLE report) {
    return forHost<int>("vxLoadData", Status::storageFailed, [&] {
        if (!fileName || !instanceBehind(report)) return Status::badArgument;
        const std::shared_ptr<Storage> file = fileCalled(fileName);
        return file ? loadData("vxLoadData", report, *file, RowState::values) : Status::storageFailed;
    });
}
int vxLoadDataProg(const char16_t* fileName, VX_HANDLE report) { return vxLoadData(fileName, report); }

int vxLoadDataStorage(VX_STORAGE* storage, VX_HANDLE report, int withState) {
    if (!storage) return codeOf(Status::badArgument);
    return codeOf(
        loadData("vxLoadDataStorage", report, *storageBehind(storage), withState ? RowState::full : RowState::values));
}

void vxLoadDataOle(const char16_t* fileName, VX_HANDLE report) {
    answerHost<int>("vxLoadDataOle", report, 0, [&](VX_INSTANCE& instance) {
        if (const auto file = fileCalled(fileName)) loadOleObjects(instance, *file);
        return 0;
    });
}

int vxGetVxrDataVersion(const char16_t* fileName) {
    return forHost<int>("vxGetVxrDataVersion", Status::failed, [&]() -> Expected<int> {
        const std::shared_ptr<Storage> file = fileCalled(fileName);
        const auto data = file ? file->stream(u"data") : nullptr;
        return data ? dataStreamVersion(data->bytes) : Status::failed;
    });
}

int vxSetFullState(VX_HANDLE oldReport, const void* blob, void* context, int length, VX_STORAGE** storage,
                   VX_HANDLE* newReport) {
    if (storage) *storage = nullptr;
    if (newReport) *newReport = 0;
    if (!storage || !newReport || !blob || length <= 0) return codeOf(Status::failed);
    return forHost<int>("vxSetFullState", Status::failed, [&]() -> Expected<int> {
        std::shared_ptr<Storage> state =
            readStorage({static_cast<const std::byte*>(blob), static_cast<std::size_t>(length)});
        VX_INSTANCE* const instance = state ? findInstance(begin(vxLoadFileBlob(*state, context))) : nullptr;
        if (!instance) return Status::failed;
        VX_INSTANCE* const old = instanceBehind(oldReport);
        const Replacement replacement = compare(old, *instance);
        if (old) {
            shareLibraries(*old, *instance);
            instance->isDataStore = old->isDataStore;
        }
        if (replacement == fits) takeView(*old, *instance);
        *storage = handOutStorage(std::move(state));
        *newReport = instance->handle;
        return int{replacement};
    });
}

ORVEX_FUNCTION(int, vxGetFullState, -5, getFullState, (void** blob, int* rowCount), (blob, rowCount))
ORVEX_FUNCTION(VX_METAFILE_PICTURE*, vxMetaFile, nullptr, metafile, (int width, int height), (width, height))
ORVEX_FUNCTION(int, vxFreeBlob, -5, freeBlob, (void* blob), (blob))
