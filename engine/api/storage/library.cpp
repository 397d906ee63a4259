/*
 * Loads reports from folders or from memory, puts them into service and saves them as compiled
 * files. A loader creates an instance, activateReport() registers it and starts its parts, and
 * then the folders it came from are remembered under its handle. When that report needs a nested
 * report or a list, Libraries::open() searches the same folders and hands them on to the new
 * report. The list of folders is shared between threads and guarded by a lock.
 */
#include "engine/api/storage/library.h"

#include "engine/accessible/accessible.h"
#include "engine/api/functions.h"
#include "engine/compiler/compile.h"
#include "engine/crosstab/crosstab.h"
#include "engine/data/data.h"
#include "engine/data/nest.h"
#include "engine/data/report_library.h"
#include "engine/data/target.h"
#include "engine/edit/edit.h"
#include "engine/export/save_as.h"
#include "engine/grid/grid.h"
#include "engine/items/drop_down.h"
#include "engine/items/item_text.h"
#include "engine/layout/layout.h"
#include "engine/messages/messages.h"
#include "engine/model/embedded.h"
#include "engine/model/names.h"
#include "engine/model/web_settings.h"
#include "engine/props/describe.h"
#include "engine/richtext/richtext.h"
#include "engine/storage/image/image.h"
#include "engine/storage/storage.h"
#include "engine/window/window.h"
#include "orvex/library.h"
#include "orvex/storage.h"
#include "platform/files/output_file.h"
#include "platform/text/unicode.h"

#include <filesystem>
#include <fstream>
#include <iterator>
#include <map>
#include <mutex>
#include <optional>
#include <span>

namespace {

// Whether this is a name, and not a path that could lead out of the folder.
bool isPlainName(std::u16string_view name) {
    return !name.empty() && name[0] != u'.' && name.find_first_of(u"/\\") == std::u16string_view::npos;
}

// Returns the name of an entry without the ending of compiled reports.
Text withoutEnding(const char16_t* entry) {
    // A missing entry becomes an empty name, which isPlainName() refuses later, so callers need no
    // test of their own.
    std::u16string_view name = entry ? entry : u"";
    if (name.ends_with(u".vxo")) name.remove_suffix(4);
    return Text(name);
}

using FolderList = std::vector<std::string>;

FolderList foldersFrom(const char16_t* const* names, int count) {
    FolderList folders;
    // A null array gives an empty list, and null names in it are skipped. The order is kept,
    // because loadEntry() takes the first folder that has the entry.
    for (int i = 0; names && i < count; ++i)
        if (names[i]) folders.push_back(toUtf8(names[i]));
    return folders;
}

// Finds the file of an entry. Upper and lower case can differ between the name of the file and the name in a
// definition.
std::filesystem::path fileOf(const std::string& folder, const Text& name, const char* ending) {
    // Receives the errors of the file system, so that a folder that is missing or cannot be read
    // gives an empty path and no exception.
    std::error_code failed;
    // The name as written and its lower-case form are tried directly first. The slower walk
    // through the whole folder below is needed just for other spellings, such as a file
    // "Sales.orvex" for the entry "SALES".
    for (const Text& written : {name, lowerCase(name)}) {
        std::filesystem::path file = std::filesystem::path(folder) / (toUtf8(written) + ending);
        if (std::filesystem::is_regular_file(file, failed)) return file;
    }
    const Text wanted = lowerCase(fromUtf8(toUtf8(name) + ending));
    std::filesystem::directory_iterator files(folder, failed);
    for (; !failed && files != std::filesystem::directory_iterator(); files.increment(failed))
        if (lowerCase(fromUtf8(files->path().filename().string())) == wanted && files->is_regular_file(failed))
            return files->path();
    return {};
}

// Tells a missing file from an empty one: the first gives no value, the second an empty string.
// loadEntry() depends on this to decide whether to look further. Binary mode keeps the bytes of
// compiled reports unchanged.
std::optional<std::string> contentOf(const std::string& folder, const Text& name, const char* ending) {
    const std::filesystem::path file = fileOf(folder, name, ending);
    if (file.empty()) return {};
    std::ifstream content(file, std::ios::binary);
    return std::string{std::istreambuf_iterator<char>(content), {}};
}

// Loads an entry from the first folder that has it, as a definition or as a compiled report.
std::unique_ptr<VX_INSTANCE> loadEntry(const FolderList& folders, const Text& name, void* hostContext, Text& reason) {
    // The reason is set in advance, so it is there if no folder has the entry. If a definition is
    // found, the error from compiling it takes its place.
    reason = vxFormatMessage(isPlainName(name) ? MessageName::noSuchReport : MessageName::reportElsewhere);
    if (!isPlainName(name)) return nullptr;
    // Within a folder the definition is preferred to the compiled report. The first folder that
    // has either one decides: if its definition does not compile, the result is null and the
    // compiler's error, even if a later folder holds a working report.
    for (const std::string& folder : folders) {
        if (const auto text = contentOf(folder, name, ".orvex")) {
            CompiledReport report = compileText(fromUtf8(*text), hostContext);
            reason = report.error;
            return std::move(report.instance);
        }
        if (const auto image = contentOf(folder, name, ".vxo")) {
            // The documents embedded in the report are stored in a file of their own next to it,
            // as saveEntry() writes them. Without that file the report is loaded with no
            // documents.
            const std::string documents = contentOf(folder, name, ".bin").value_or("");
            auto instance = loadCompiled(std::as_bytes(std::span(*image)), std::as_bytes(std::span(documents)));
            // Unlike compileText(), loadCompiled() is not given the host's context, so it is set
            // here.
            if (instance) instance->hostContext = hostContext;
            return instance;
        }
    }
    return nullptr;
}

class Libraries final : public ReportLibrary {
public:
    // Opens a report by its name. Looks first among the reports that were stored together with `forWhom`, then in its
    // folders. The name of a nested report can also be the path of a file.
    VX_INSTANCE* open(VX_INSTANCE& forWhom, const Text& name, ReportUse use, Text& reason) override {
        const FolderList folders = foldersOf(forWhom);
        std::unique_ptr<VX_INSTANCE> instance = loadStoredChild(forWhom, name);
        if (!instance) instance = loadEntry(folders, name, forWhom.hostContext, reason);
        // The last attempt, for nested reports alone: the name is taken as the path of a file.
        // This gets round the test for plain names in loadEntry(), which refuses paths.
        if (!instance && use == ReportUse::nested)
            if (const std::shared_ptr<Storage> file = openStorage(toUtf8(name)))
                instance = vxLoadFileBlob(*file, forWhom.hostContext);
        if (!instance) return nullptr;
        VX_INSTANCE& opened = activateReport(std::move(instance));
        // Has to follow activateReport(), because keep() files the folders under the handle and
        // drops entries whose handle belongs to no registered report.
        if (!folders.empty()) keep(opened, folders);
        startWithoutWindow(opened);
        return &opened;
    }
    void share(const VX_INSTANCE& from, const VX_INSTANCE& with) override {
        // A report without folders does not overwrite those the other one already has. foldersOf()
        // and keep() each take the lock for themselves; holding it here as well would block, since
        // std::mutex cannot be locked twice by one thread.
        if (FolderList folders = foldersOf(from); !folders.empty()) keep(with, std::move(folders));
    }
    // An absolute path, or one that exists relative to the working directory, is returned as it
    // is. Otherwise the first folder that contains the file wins. If none does, the name comes
    // back unchanged, so the caller notices the absence when it opens the file.
    Text find(const VX_INSTANCE& forWhom, const Text& file) override {
        const std::filesystem::path given = toUtf8(file);
        std::error_code failed;
        if (given.is_absolute() || std::filesystem::exists(given, failed)) return file;
        for (const std::string& folder : foldersOf(forWhom))
            if (const auto beside = folder / given; std::filesystem::exists(beside, failed))
                return fromUtf8(beside.string());
        return file;
    }
    void keep(const VX_INSTANCE& instance, FolderList folders) {
        const std::lock_guard guard(lock_);
        // Removes the entries of reports that no longer exist. It happens whenever folders are
        // stored, so closing a report does not have to tell this class.
        std::erase_if(folders_, [](const auto& each) { return !findInstance(each.first); });
        folders_[instance.handle] = std::move(folders);
    }

private:
    // Returns a copy, so that callers can go through the folders after the lock is released while
    // another thread replaces the list.
    FolderList foldersOf(const VX_INSTANCE& instance) {
        const std::lock_guard guard(lock_);
        const auto known = folders_.find(instance.handle);
        return known == folders_.end() ? FolderList() : known->second;
    }

    std::mutex lock_;  // needed because threads can open different reports at the same time
    std::map<InstanceHandle, FolderList> folders_;
};

// Created on first use, which C++ guarantees to happen once even if several threads arrive
// together.
Libraries& libraries() {
    static Libraries all;
    return all;
}

Status setLibrary(VX_INSTANCE& instance, const char16_t* const* names, int count) {
    // A nested report gets the folders of its parent when it is opened.
    if (isNestedChild(instance)) return Status::refused;
    // The new folders have to be in place before the next two lines, which cause reports and lists
    // to be searched for again.
    libraries().keep(instance, foldersFrom(names, count));
    nestState(instance).unopened.clear();  // so that reports that were not found are searched for again
    retryMissingLists(instance);
    return Status::ok;
}

// Returns the handle of the report behind an object: the list of a column, or the nested report of
// a report object. For other objects and unknown names the result is 0. The name is looked up in
// lower case, so its spelling does not matter.
VX_HANDLE childBehind(VX_INSTANCE& instance, const char16_t* name) {
    const VX_GOB* const object = objectNamed(instance, lowerCase(Text(name)));
    if (const auto* column = as<VX_GOB_COLUMN>(object)) {
        const VX_INSTANCE* list = listReport(instance, *column);
        return list ? list->handle : 0;
    }
    const auto* report = as<VX_GOB_REPORT>(object);
    if (!report) return 0;
    return onRows(instance, Target::Rows::own, VX_HANDLE{0}, [&](VX_INSTANCE& parent) -> VX_HANDLE {
        makeTheOneRow(parent);  // the nested reports of a composite report need its only row
        // The nested report is created on demand for the first row, index 0, so a program can get
        // its handle before it has been shown.
        return vxNestCreateChild(parent, *report, 0) ? sharedChild(parent, *report)->handle : 0;
    });
}

// Counts as written only if finish() succeeds too, so an error at the very end is reported to the
// caller as well.
bool write(std::span<const std::byte> bytes, const std::string& path) {
    const auto file = OutputFile::replace(path);
    return file && file->write(bytes) && file->finish();
}

// Writes the compiled report and, if there are embedded documents, a second file for them. Returns
// 1 on success and 0 otherwise. The name is put into lower case, a form that fileOf() tries
// directly.
int saveEntry(VX_INSTANCE& instance, const char16_t* library, const char16_t* entry) {
    const Text name = lowerCase(withoutEnding(entry));
    const std::unique_ptr<VX_INSTANCE> copy = library && isPlainName(name) ? compiledCopy(instance) : nullptr;
    if (!copy) return 0;
    const std::string path = std::filesystem::path(toUtf8(library)) / toUtf8(name);
    // The report is written from the compiled copy, but the documents are taken from the instance
    // itself.
    const std::vector<std::byte> image = vxSerialWriteInstance(*copy), documents = oleChunksOf(instance);
    if (image.empty() || !write(image, path + ".vxo")) return 0;
    if (!documents.empty()) return write(documents, path + ".bin");
    std::error_code missing;
    // Removes a file of documents from an earlier save. If it stayed, loadEntry() would attach the
    // old documents to the new report. Usually there is no such file, so the error is ignored.
    std::filesystem::remove(path + ".bin", missing);
    return 1;
}

template <class Load>
VX_HANDLE load(const char* function, Load load) {
    // Exceptions end here, because they must not reach the program that called the exported
    // function. Activation is inside the block too, so a failure while the report is started is
    // also logged and gives 0.
    try {
        std::unique_ptr<VX_INSTANCE> instance = load();
        return instance ? activateReport(std::move(instance)).handle : 0;
    } catch (const std::exception& reason) {
        logFailure(function, reason);
        return 0;
    }
}

}  // namespace

void shareLibraries(VX_INSTANCE& from, VX_INSTANCE& with) { libraries().share(from, with); }

// Takes over a loaded instance and gives it to the register, which owns it from then on; callers
// keep just the reference. Registration comes before the start functions, which work on the
// registered instance. The steps for crosstabs and rich text run only for reports of that kind,
// and the grid columns are built after them.
VX_INSTANCE& activateReport(std::unique_ptr<VX_INSTANCE> compiled) {
    useReportLibrary(&libraries());
    VX_INSTANCE& instance = registerInstance(std::move(compiled));
    startRows(instance);
    startItems(instance);
    startProperties(instance);
    connectEditDelegates(instance);
    connectExportDelegates();
    exposeReportsToScreenReaders();
    if (instance.processing == Processing::crosstab) startCrosstab(instance);
    if (instance.processing == Processing::richText) startRichText(instance);
    vxBuildGridColumns(instance);
    return instance;
}

// The second stage for reports that are opened without a window of their own. It expects an
// instance that went through activateReport(), and it arranges the rows before it starts the
// layout.
void startWithoutWindow(VX_INSTANCE& instance) {
    instance.isDataStore = isStoreOnly(instance);
    startWebSettings(instance);
    // A report with nested reports begins in the preview.
    if (instance.hasReports) instance.print.previewAnyway();
    arrangeRows(instance);
    startLayout(instance);
}

VX_HANDLE vxLoadLibrary(const char16_t* const* names, int count, const char16_t* entry, void* context) {
    const FolderList folders = foldersFrom(names, count);
    const Text name = withoutEnding(entry);
    Text reason;
    const VX_HANDLE report = load("vxLoadLibrary", [&] { return loadEntry(folders, name, context, reason); });
    // After a failed load the handle is 0 and there is no instance to name. Otherwise the folders
    // are kept, so that nested reports and lists can be found in them later.
    if (VX_INSTANCE* const instance = findInstance(report)) {
        instance->entryName = name;
        libraries().keep(*instance, folders);
    }
    return report;
}

VX_HANDLE vxLoadMemory(const void* entry, int length) {
    // The pointer can also be the handle of a report that is already open. Then nothing is loaded
    // and the same handle is returned. This has to come before the test of the length, which has
    // no meaning for a handle.
    if (const VX_HANDLE report = reinterpret_cast<VX_HANDLE>(entry); findInstance(report)) return report;
    if (!entry || length <= 0) return 0;
    return load("vxLoadMemory", [&] {
        // Works on a copy, because the first letters are replaced and the caller's block must stay
        // as it is.
        std::string image(static_cast<const char*>(entry), static_cast<std::size_t>(length));
        image.replace(0, 3, "KVX");  // loadCompiled() expects these letters; a block in memory may begin with others
        return loadCompiled(std::as_bytes(std::span(image)));
    });
}

ORVEX_FUNCTION(int, vxSaveLibrary, 0, saveEntry, (const char16_t* library, const char16_t* entry), (library, entry))
ORVEX_FUNCTION(VX_HANDLE, vxOpGetChildWindow, 0, childBehind, (const char16_t* object), (object))
ORVEX_FUNCTION(int, vxSetLibrary, -5, setLibrary, (const char16_t* const* folders, int count), (folders, count))
