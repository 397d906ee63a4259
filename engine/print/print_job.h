// Print jobs: a report goes to a printer page by page, while its window shows what it showed before.
#pragma once

#include "engine/model/instance.h"
#include "engine/model/status.h"

#include <string_view>
#include <vector>

class DeviceContext;
class Printer;
struct PrinterSettings;

struct PrintAsksWindow;  // questions.h

struct PrintState {
    PrintAsksWindow* window;  // never null
    bool isCancelled = false;
    bool isRunning = false;
    int page = 0;  // being printed

    PrintState();
    void close() { isCancelled = true; }
};
PrintState& printState(VX_INSTANCE& instance);

struct PrintRequest {
    bool showsProgress = false;
    Printer* printer = nullptr;  // null: the one that the report names
    // Of the document that this printer has begun. The pages are added to it, and whoever began it ends it too.
    const PrinterSettings* document = nullptr;
};
Status vxPrintJob(VX_INSTANCE& instance, const PrintRequest& request = {});  // ok when it was printed whole
bool cancelPrint(VX_INSTANCE& instance);                                     // false when nothing is printed
bool isPrintCancelled();                                                     // the job that runs, whatever it prints

// "2,5,8-10". A fault ends it; what stands before holds. Nothing given: every page.
struct PageSpan {
    int first = 0, last = 0;
    friend bool operator==(const PageSpan&, const PageSpan&) = default;
};
std::vector<PageSpan> vxParsePageRange(std::u16string_view text);
