// Paper: the printer of a report, its margins, the page that the preview shows, and the layout of a print job.
#pragma once

#include "engine/layout/layout.h"
#include "platform/print/print.h"

// The name of the report's printer, and the settings that the report has for it.
PrinterRequest printerRequestOf(const VX_INSTANCE& instance);
// Opens the printer of a report, to measure pages or to print. If this printer is missing and the report allows it,
// opens the default printer instead. Returns null if it has opened neither.
std::unique_ptr<Printer> vxCreatePrinterDC(const VX_INSTANCE& instance);
// Opens a printer only to measure pages. If the report names its paper, this is the PDF printer, whose pages have the
// same size. Otherwise it is the printer that vxCreatePrinterDC() opens. That printer is avoided if possible, because a
// print service that can't be reached would block the program for half a minute.
std::unique_ptr<Printer> printerToMeasure(const VX_INSTANCE& instance);
bool printsOnBothSides(const VX_INSTANCE& instance);  // as the report says, otherwise as the printer is set up
DeviceTraits sheetWithoutPrinter(int dotsPerInchAcross, int dotsPerInchDown);
// Returns false if there is no font at all, and explains it in the message text of the report. Callers then fail,
// because all pages would be blank.
bool hasFonts(VX_INSTANCE& instance);

// Call this after margins, paper, rulers or the zoom of the preview have changed. The size of the preview's page is
// then computed again the next time that it is needed.
void vxSetupPreviewPage(VX_INSTANCE& instance);
Size rulerSize(const VX_INSTANCE& instance);  // the width of vertical rulers, and the height of horizontal ones

LayoutScale scaleFor(const VX_INSTANCE& instance, const DeviceTraits& printer);

class PrintLayout : public TemporaryLayout {
public:
    PrintLayout(VX_INSTANCE& instance, const DeviceTraits& printer);
};

// Returns whether pages show buttons. There is one setting for the preview and one for printed pages. Both are off by
// default, because buttons are made for the screen.
bool pagesHaveButtons(const VX_INSTANCE& instance);

// How many pages a report is wide. `reportWidth` is the width of the whole report, and `pageWidth` the part of it on
// each page, both in pixels.
struct PagesAcross {
    int reportWidth = 0, pageWidth = 0, count = 1;
};
PagesAcross vxGetHorizontalExtent(VX_INSTANCE& instance);
