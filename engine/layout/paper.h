// Paper: its size and margins, the page that the preview shows, and the layout of a print job.
#pragma once

#include "engine/layout/layout.h"
#include "platform/print/print.h"

// The printer of the report's settings, ready to be measured. Null when it does not exist.
std::unique_ptr<Printer> vxCreatePrinterDC(VX_INSTANCE& instance);
PrinterRequest printerRequestOf(const VX_INSTANCE& instance);

// The page of the preview, from the printer and the settings. To be called when the preview is switched on, and when
// margins, paper, rulers or its zoom changed. Without a printer it is a sheet of 8.5 by 11 inches.
void vxSetupPreviewPage(VX_INSTANCE& instance);

// The rulers around the page of the preview; none when they are switched off.
Size rulerSize(const VX_INSTANCE& instance);

// Lays a report out for a printer as long as it lives: one print job. The screen's layout waits unchanged.
class PrintLayout {
public:
    PrintLayout(VX_INSTANCE& instance, const DeviceTraits& printer);
    ~PrintLayout();
    PrintLayout(const PrintLayout&) = delete;
    PrintLayout& operator=(const PrintLayout&) = delete;

    RowGeometry rows;

private:
    struct Before;
    VX_INSTANCE& instance_;
    std::unique_ptr<Before> before_;
};

// How many pages the report is wide, and how much of it each shows.
struct PagesAcross {
    int reportWidth = 0, pageWidth = 0, count = 1;
};
PagesAcross vxGetHorizontalExtent(VX_INSTANCE& instance);
