/*
 * Opens the reports that other reports refer to by name, and starts compiled reports. setLibrary
 * stores the host's folders under the handle of a report and registers one shared Folders object.
 * When that report later needs another, open searches these folders in order, compiles the file
 * and hands the same folders on, so that reports nested more deeply are found too. A compiled
 * report first goes through bringToLife, which registers it and sets up its parts, and then, if it
 * has no window, through startWithoutWindow, which brings its rows into order and lays it out.
 */
#include "engine/api/library.h"

#include "engine/api/functions.h"
#include "engine/api/report_view.h"
#include "engine/compiler/compile.h"
#include "engine/crosstab/crosstab.h"
#include "engine/data/data.h"
#include "engine/data/nest.h"
#include "engine/data/report_library.h"
#include "engine/edit/edit.h"
#include "engine/edit/state.h"
#include "engine/grid/grid.h"
#include "engine/items/item_text.h"
#include "engine/layout/layout.h"
#include "engine/model/embedded.h"
#include "engine/model/web_settings.h"
#include "engine/props/describe.h"
#include "orvex/library.h"
#include "platform/text/encoding.h"
#include "platform/text/unicode.h"

#include <filesystem>
#include <fstream>
#include <iterator>
#include <map>

namespace {

// A name never leads out of its folder.
bool isPlainName(std::u16string_view name) {
    return !name.empty() && name[0] != u'.' && name.find_first_of(u"/\\") == std::u16string_view::npos;
}

class Folders final : public ReportLibrary {
public:
    // Null means that the asking report has no folders, the name is not plain, no folder has the
    // file, or the file does not compile. A file that does not compile ends the search; later
    // folders are not tried.
    VX_INSTANCE* open(VX_INSTANCE& forWhom, const Text& name) override {
        const auto known = folders_.find(forWhom.handle);
        if (known == folders_.end() || !isPlainName(name)) return nullptr;
        for (const std::string& folder : known->second) {
            // Only the lower-case name is looked for: "Sales" leads to sales.orvex, which matters
            // where the file system distinguishes case.
            const std::filesystem::path file = std::filesystem::path(folder) / (toUtf8(lowerCase(name)) + ".orvex");
            std::error_code failed;
            // With the error code, a folder that cannot be read counts as one without the file
            // instead of throwing.
            if (!std::filesystem::is_regular_file(file, failed)) continue;
            std::ifstream content(file, std::ios::binary);
            const std::string text{std::istreambuf_iterator<char>(content), {}};
            CompiledReport report = vxCompileText(fromUtf8(text), forWhom.hostContext);
            if (!report.instance) return nullptr;
            VX_INSTANCE& opened = bringToLife(std::move(report.instance));
            // Stored before startWithoutWindow, so that a search the new report makes while it
            // starts already has folders. `known` stays valid, because inserting into a std::map
            // moves no entries.
            folders_[opened.handle] = known->second;
            startWithoutWindow(opened);
            return &opened;
        }
        return nullptr;
    }
    void share(const VX_INSTANCE& from, const VX_INSTANCE& with) override {
        if (const auto known = folders_.find(from.handle); known != folders_.end())
            folders_[with.handle] = std::vector(known->second);
    }
    void use(const VX_INSTANCE& instance, std::vector<std::string> folders) {
        // Entries of reports that no longer exist are dropped here, which keeps the map from
        // growing with each report ever opened.
        std::erase_if(folders_, [](const auto& each) { return !findInstance(each.first); });
        folders_[instance.handle] = std::move(folders);
    }

private:
    std::map<InstanceHandle, std::vector<std::string>> folders_;
};

int setLibrary(VX_INSTANCE& instance, const char16_t* const* names, int count) {
    // Static, because useReportLibrary gets a pointer to it that is needed after this call, and
    // because the folders of other reports must be kept.
    static Folders library;
    std::vector<std::string> folders;
    // Null names are skipped. A null array gives an empty list, which replaces the earlier
    // folders, so nothing is found any more.
    for (int i = 0; names && i < count; ++i)
        if (names[i]) folders.push_back(toUtf8(names[i]));
    library.use(instance, std::move(folders));
    useReportLibrary(&library);
    nestState(instance).withoutChild.clear();  // they may be found now
    return 0;
}

// Returns 0 for a null or unknown name and for an object that is neither a column with a drop-down
// report nor a nested report. For a nested report the child of row 0 is created first, so its
// entry can be read afterwards.
VX_HANDLE childBehind(VX_INSTANCE& instance, const char16_t* name) {
    const auto named = name ? instance.objectNames.find(lowerCase(Text(name))) : instance.objectNames.end();
    if (named == instance.objectNames.end()) return 0;
    if (const auto* column = as<VX_GOB_COLUMN>(named->second)) {
        const VX_INSTANCE* list = dropDownReport(instance, *column);
        return list ? list->handle : 0;
    }
    const auto* report = as<VX_GOB_REPORT>(named->second);
    if (!report || !vxNestCreateChild(instance, *report, 0)) return 0;
    return vxNestGetChildEntry(instance, *report, 0)->child;
}

}  // namespace

VX_INSTANCE& bringToLife(std::unique_ptr<VX_INSTANCE> compiled) {
    VX_INSTANCE& instance = registerInstance(std::move(compiled));
    startRows(instance);
    startItems(instance);
    startProperties(instance);
    followProperties(instance);
    startEditing(instance);
    if (instance.processing == Processing::crosstab) startCrosstab(instance);
    vxBuildGridColumns(instance);
    return instance;
}

namespace {

// Whoever generates pages finds all settings there, given or not.
void makeWebSettings(VX_INSTANCE& instance) {
    WebState& web = instance.web ? *instance.web : instance.web.make();
    web.htmlTable.make();
    web.htmlGen.make();
    web.xhtmlGen.make();
    web.cssGen.make();
    web.xmlGen.make();
    web.xsltGen.make();
    web.jsGen.make();
}

}  // namespace

void startWithoutWindow(VX_INSTANCE& instance) {
    instance.isDataStore = true;
    instance.selectedMouse = false;
    makeWebSettings(instance);
    // Sorting and filtering come before grouping, because groups depend on which rows remain and
    // in what order; the layout needs the finished groups.
    vxResortRows(instance);
    if (instance.table->filter) vxApplyFilter(instance);
    vxRegroupRows(instance);
    startLayout(instance);
}

ORVEX_FUNCTION(VX_HANDLE, vxOpGetChildWindow, 0, childBehind, (const char16_t* object), (object))
ORVEX_FUNCTION(int, vxSetLibrary, -5, setLibrary, (const char16_t* const* folders, int count), (folders, count))
