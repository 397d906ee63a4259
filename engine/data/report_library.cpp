#include "engine/data/report_library.h"

#include "engine/model/life.h"

#include <atomic>

namespace {
std::atomic<ReportLibrary*> library = nullptr;  // each thread that opens a report names it again
}

void useReportLibrary(ReportLibrary* used) { library = used; }

VX_INSTANCE* openReport(VX_INSTANCE& forWhom, const Text& name, ReportUse use) {
    return library ? library.load()->open(forWhom, name, use) : nullptr;
}

void shareReportLibrary(const VX_INSTANCE& from, const VX_INSTANCE& with) {
    if (library) library.load()->share(from, with);
}

Text fileNamed(const VX_INSTANCE& instance, const Text& name) {
    return library && !name.empty() ? library.load()->find(instance, name) : name;
}

bool canOpenReport(VX_INSTANCE& forWhom, const Text& name, ReportUse use) {
    VX_INSTANCE* const opened = openReport(forWhom, name, use);
    if (opened) destroyInstance(*opened);
    return opened || !library;
}
