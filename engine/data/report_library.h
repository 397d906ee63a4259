// Finds what reports name: the reports of drop-down lists, nested reports, and files such as pictures.
#pragma once

#include "engine/model/instance.h"

// What a report is opened for. Reports are opened by their names. For a nested report, the name can also be the path of
// a file that contains a stored report.
enum class ReportUse : std::uint8_t { list, nested };

struct ReportLibrary {
    virtual ~ReportLibrary() = default;
    // Returns a new instance of the report, which is started but has no window. Returns null if the report cannot be
    // opened; `reason` can then say why.
    virtual VX_INSTANCE* open(VX_INSTANCE& /*forWhom*/, const Text& /*name*/, ReportUse, Text& /*reason*/) {
        return nullptr;
    }
    virtual void share(const VX_INSTANCE& /*from*/, const VX_INSTANCE& /*with*/) {}
    virtual Text find(const VX_INSTANCE& /*forWhom*/, const Text& file) { return file; }
};
void useReportLibrary(ReportLibrary* library);  // null for none

// Opens a report. If that fails, tells the user why and returns null. If this happens to a nested report while its
// parent is printed or saved, the printing or saving fails, too. If the name is empty or there is no library, returns
// null without a message.
VX_INSTANCE* openReport(VX_INSTANCE& forWhom, const Text& name, ReportUse);
// Makes `with` search for reports in the same folders as `from`.
void shareReportLibrary(const VX_INSTANCE& from, const VX_INSTANCE& with);
// The path of a picture or another file that a definition names. The file is searched for in the current folder, then
// in the folders in which the report finds other reports.
Text fileNamed(const VX_INSTANCE& instance, const Text& name);
bool canOpenReport(VX_INSTANCE& forWhom, const Text& name,
                   ReportUse);  // also returns true if no library is set, because nothing can be tried then
