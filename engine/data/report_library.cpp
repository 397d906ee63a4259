#include "engine/data/report_library.h"

#include "engine/model/life.h"

namespace {
ReportLibrary* library = nullptr;
}

void useReportLibrary(ReportLibrary* used) { library = used; }

VX_INSTANCE* openReport(VX_INSTANCE& forWhom, const Text& name) {
    return library ? library->open(forWhom, name) : nullptr;
}

void shareReportLibrary(const VX_INSTANCE& from, const VX_INSTANCE& with) {
    if (library) library->share(from, with);
}

bool canOpenReport(VX_INSTANCE& forWhom, const Text& name) {
    VX_INSTANCE* const opened = openReport(forWhom, name);
    if (opened) destroyInstance(*opened);
    return opened || !library;
}
