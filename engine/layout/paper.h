// Paper: the printer of a report, its margins, the page that the preview shows, and the layout of a print job.
#pragma once

#include "engine/layout/layout.h"
#include "platform/print/print.h"

// The printer that the settings of a report name, ready to be measured and to print. Null when there is none.
PrinterRequest printerRequestOf(const VX_INSTANCE& instance);
std::unique_ptr<Printer> vxCreatePrinterDC(const VX_INSTANCE& instance);
// One whose pages are as large. A print service that is out of reach lets everybody wait for half a minute, so it is
// asked only for a paper that the report doesn't name.
std::unique_ptr<Printer> printerToMeasure(const VX_INSTANCE& instance);
bool printsOnBothSides(const VX_INSTANCE& instance);  // as the report wants it, else as the printer is set up
DeviceTraits sheetWithoutPrinter(int dotsPerInchAcross, int dotsPerInchDown);
// Without any font a page would be blank, and nobody would know why. The message text of the report tells.
bool hasFonts(VX_INSTANCE& instance);

// The page of the preview is found from the printer when someone asks. To be called when margins, paper, rulers or the
// zoom of the preview changed.
void vxSetupPreviewPage(VX_INSTANCE& instance);
Size rulerSize(const VX_INSTANCE& instance);  // of the vertical rulers their width, of the horizontal ones their height

LayoutScale scaleFor(const VX_INSTANCE& instance, const DeviceTraits& printer);

// One print job.
class PrintLayout : public TemporaryLayout {
public:
    PrintLayout(VX_INSTANCE& instance, const DeviceTraits& printer);
};

bool pagesHaveButtons(const VX_INSTANCE& instance);  // in the preview or on paper; they are there for the screen

// How many pages a report is wide, and how much of it each shows, in pixels.
struct PagesAcross {
    int reportWidth = 0, pageWidth = 0, count = 1;
};
PagesAcross vxGetHorizontalExtent(VX_INSTANCE& instance);
