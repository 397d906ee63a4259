// Reports that other reports name: the lists of drop-down columns, and nested reports. The program knows where they
// are.
#pragma once

#include "engine/model/instance.h"

enum class ReportUse : std::uint8_t { list, nested };  // what is nested may also be a stored report of that file name

struct ReportLibrary {
    virtual ~ReportLibrary() = default;
    // Started, without a window. Where there is none, the reason says why.
    virtual VX_INSTANCE* open(VX_INSTANCE& /*forWhom*/, const Text& /*name*/, ReportUse, Text& /*reason*/) {
        return nullptr;
    }
    virtual void share(const VX_INSTANCE& /*from*/, const VX_INSTANCE& /*with*/) {}
    virtual Text find(const VX_INSTANCE& /*forWhom*/, const Text& file) { return file; }
};
void useReportLibrary(ReportLibrary* library);  // null for none

// Null when it cannot be opened; people were told why. Without a nested one nothing can be printed or saved. A place
// without a name is empty, and null as well.
VX_INSTANCE* openReport(VX_INSTANCE& forWhom, const Text& name, ReportUse);
void shareReportLibrary(const VX_INSTANCE& from, const VX_INSTANCE& with);  // who then finds the same reports
// Pictures and texts that a definition names: in the folder where the program works, else where its reports lie.
Text fileNamed(const VX_INSTANCE& instance, const Text& name);
bool canOpenReport(VX_INSTANCE& forWhom, const Text& name,
                   ReportUse);  // without a library nobody can tell: it is taken for true
