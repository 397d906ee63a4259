// Finds reports that other reports name: the lists of drop-down columns, and nested reports. Only the program knows
// where they are.
#pragma once

#include "engine/model/instance.h"

enum class ReportUse : std::uint8_t { list, nested };  // a nested report can also be a file with a stored report

struct ReportLibrary {
    virtual ~ReportLibrary() = default;
    // Returns the report, started but without a window. If there is none, `reason` says why.
    virtual VX_INSTANCE* open(VX_INSTANCE& /*forWhom*/, const Text& /*name*/, ReportUse, Text& /*reason*/) {
        return nullptr;
    }
    virtual void share(const VX_INSTANCE& /*from*/, const VX_INSTANCE& /*with*/) {}
    virtual Text find(const VX_INSTANCE& /*forWhom*/, const Text& file) { return file; }
};
void useReportLibrary(ReportLibrary* library);  // null for none

// Opens a report. If that fails, tells the user why and returns null. If it is a nested report, its parent cannot be
// printed or saved then. If the name is empty or there is no library, returns null without a message.
VX_INSTANCE* openReport(VX_INSTANCE& forWhom, const Text& name, ReportUse);
// Afterwards, `with` finds the same reports as `from`.
void shareReportLibrary(const VX_INSTANCE& from, const VX_INSTANCE& with);
// The path of a picture or text that a definition names. It is searched for in the current folder, then beside the
// reports.
Text fileNamed(const VX_INSTANCE& instance, const Text& name);
bool canOpenReport(VX_INSTANCE& forWhom, const Text& name,
                   ReportUse);  // true if there is no library that could tell
