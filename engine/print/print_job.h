// Print jobs. A report is printed page by page, while its window keeps showing what it showed before.
#pragma once

#include "engine/model/instance.h"
#include "engine/model/status.h"

#include <string_view>
#include <vector>

class DeviceContext;
class Printer;
struct PrinterSettings;

struct PrintWindowDelegate;  // delegates.h

struct PrintState {
    PrintWindowDelegate* window;  // never null
    bool isCancelled = false;
    bool isRunning = false;
    int page = 0;  // the page that is being printed, or 0

    PrintState();
    void close() { isCancelled = true; }
};
PrintState& printState(VX_INSTANCE& instance);

struct PrintRequest {
    bool showsProgress = false;
    Printer* printer = nullptr;  // null for the printer of the report
    // The settings of a document that the caller has begun on this printer, or null. The pages are added to that
    // document, and the caller has to end it.
    const PrinterSettings* document = nullptr;
};
// Returns Status::ok unless printing failed or was cancelled.
Status vxPrintJob(VX_INSTANCE& instance, const PrintRequest& request = {});
bool cancelPrint(VX_INSTANCE& instance);  // false if the report is not being printed
// Whether the running job was cancelled, whichever report it prints.
bool isPrintCancelled();

// A range of pages. vxParsePageRange() reads ranges such as "2,5,8-10". It stops at the first mistake, and returns the
// ranges before it. An empty result means every page.
struct PageSpan {
    int first = 0, last = 0;
    friend bool operator==(const PageSpan&, const PageSpan&) = default;
};
std::vector<PageSpan> vxParsePageRange(std::u16string_view text);
