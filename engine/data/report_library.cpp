#include "engine/data/report_library.h"

#include "engine/data/database/state.h"
#include "engine/data/nest.h"
#include "engine/messages/messages.h"
#include "engine/model/life.h"

#include <atomic>

namespace {
std::atomic<ReportLibrary*> library = nullptr;  // atomic, because each thread that opens a report sets it
}

void useReportLibrary(ReportLibrary* used) { library = used; }

VX_INSTANCE* openReport(VX_INSTANCE& forWhom, const Text& name, ReportUse use) {
    if (!library || name.empty()) return nullptr;
    Text reason;
    if (VX_INSTANCE* const opened = library.load()->open(forWhom, name, use, reason)) return opened;
    if (use == ReportUse::nested) ++retrieveState(outermost(forWhom)).unreadChildren;
    VX_INSTANCE& shown = failureReceiver(forWhom);
    shown.messageText = vxFormatMessage(MessageName::reportNotOpened, {name, reason});
    refuse(shown, shown.messageText);
    return nullptr;
}

void shareReportLibrary(const VX_INSTANCE& from, const VX_INSTANCE& with) {
    if (library) library.load()->share(from, with);
}

Text fileNamed(const VX_INSTANCE& instance, const Text& name) {
    return library && !name.empty() ? library.load()->find(instance, name) : name;
}

bool canOpenReport(VX_INSTANCE& forWhom, const Text& name, ReportUse use) {
    if (!library) return true;
    Text reason;
    VX_INSTANCE* const opened = library.load()->open(forWhom, name, use, reason);
    if (opened) destroyInstance(*opened);
    return opened != nullptr;
}
