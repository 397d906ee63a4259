#include "engine/layout/paper.h"

#include "engine/data/nest.h"
#include "engine/layout/bands.h"
#include "engine/layout/labels.h"
#include "engine/layout/nested.h"
#include "engine/layout/objects.h"
#include "engine/layout/state.h"
#include "engine/messages/messages.h"
#include "engine/model/units.h"
#include "platform/draw/faces.h"
#include "platform/print/pdf_printer.h"
#include "platform/values/date_time.h"

#include <algorithm>
#include <utility>

namespace {

constexpr int ownPaper = 256, ownPaperInUnits = 255;

// Converts a code that is stored in a definition to the one that printers use. std::nullopt if none is set. Unknown
// codes become `others`.
std::optional<int> codeFor(int stored, std::initializer_list<int> codes, int others) {
    if (stored == 0) return {};
    const auto index = static_cast<std::size_t>(stored - 1);
    return stored > 0 && index < codes.size() ? codes.begin()[index] : others;
}

std::optional<int> given(int value) { return value == 0 ? std::nullopt : std::optional(value); }

int tenthsOfMillimetre(double inches) { return static_cast<int>(std::clamp(inches * 254, 0.0, 1e6)); }

bool isStripOfLabels(const VX_INSTANCE& instance) { return isLabelReport(instance) && !instance.label.sheet; }
int lengthOfLabels(const LabelSettings& label) { return (label.height + label.rowsSpacing) * label.rows; }

void choosePaper(const VX_INSTANCE& instance, PrinterSettings& settings) {
    const PrintSettings& print = instance.print;
    // A strip of labels needs paper that is as long as its labels and margins. The labels grow with the zoom of the
    // report, and so does the paper. If the report sets the length of its paper, that length is used instead.
    if (isStripOfLabels(instance)) {
        const auto times = [](int percent) { return percent > 0 ? percent / 100.0 : 1; };
        const double labels = unitsToInchesY(instance, lengthOfLabels(instance.label)) * times(instance.zoom);
        const double margins = unitsToInchesY(instance, print.marginTop + std::max(0, print.marginBottom));
        settings.paperLength = tenthsOfMillimetre((labels + margins) * times(print.scale));
    }
    settings.paper = given(print.paperSize == ownPaperInUnits ? ownPaper : print.paperSize);
    if (print.paperSize == ownPaper) {
        settings.paperLength = print.customPageLength * 10;
        settings.paperWidth = print.customPageWidth * 10;
    } else if (print.paperSize == ownPaperInUnits) {
        settings.paperLength = tenthsOfMillimetre(unitsToInchesY(instance, print.customPageLength));
        settings.paperWidth = tenthsOfMillimetre(unitsToInchesX(instance, print.customPageWidth));
    }
}

// Margins along one direction, with the edges of the sheet that the printer can't reach.
struct Side {
    // The margins, in pixels. If `second` is negative, the report sets the length between the margins instead. The
    // second margin is then `length - first + second`, but at least 0.
    int first, second;
    int edge, otherEdge;
    int length;

    std::pair<int, int> offsets() const {
        const int beyond = second < 0 ? std::max(0, length - first + second) : second;
        const int before = std::max(0, first - std::max(0, edge)),
                  behind = std::max(0, beyond - std::max(0, otherEdge));
        return before + behind >= length ? std::pair(0, 0) : std::pair(before, behind);
    }
};

// Returns how far the margins reach into the area that the printer can print on, in pixels of the printer.
Margins vxComputeMarginOffsets(VX_INSTANCE& instance, const DeviceTraits& printer) {
    LayoutScale scale = scaleFor(instance, printer);
    scale.zoom = 100;  // the zoom of a report does not change its margins
    const PrintSettings& print = instance.print;
    const auto [width, height] = printer.size;
    const auto [x, y] = printer.printableCorner;
    const auto pixels = [&](auto convert, int margin) {
        constexpr int most = 10'000'000;  // definitions may hold any number
        const int length = std::clamp(margin, -most, most);
        return length < 0 ? -convert(scale, -length) : convert(scale, length);
    };
    const Side across = {pixels(vxUnitsToPixelsX, print.marginLeft), pixels(vxUnitsToPixelsX, print.marginRight), x,
                         printer.sheet.width - x - width, width};
    const Side down = {pixels(vxUnitsToPixelsY, print.marginTop), pixels(vxUnitsToPixelsY, print.marginBottom), y,
                       printer.sheet.height - y - height, height};
    const LayoutScale ofLabels = scaleFor(instance, printer);
    const int labels = isLabelReport(instance) ? vxUnitsToPixelsY(ofLabels, lengthOfLabels(instance.label)) +
                                                     vxSumBandListHeight({instance, scale})
                                               : 0;
    const auto [left, right] = across.offsets();
    const auto [top, bottom] = down.offsets();
    // Labels that fill the page can be slightly too high for it. The length of paper is rounded to tenths of a
    // millimetre, headers take one pixel even if they are empty, and there is space below the last labels. This must
    // not begin another page, so the bottom margin gets smaller instead.
    const int missing = labels - (height - top - bottom);
    const int most = 1 + printer.dotsPerInchDown / 100 + vxUnitsToPixelsY(ofLabels, instance.label.rowsSpacing);
    return {left, top, right, missing <= most ? bottom - std::max(0, missing) : bottom};
}

// Converts lengths from pixels of the printer to those of the preview. Each length is rounded by itself.
struct Shown {
    int screen, printer, zoom;
    int operator()(int length) const {
        const std::int64_t unzoomed = std::int64_t{length} * screen / std::max(1, printer);
        return static_cast<int>(zoom == 0 ? unzoomed : unzoomed * zoom / 100);
    }
};

// Returns the zoom at which the whole page fits into the window, if the page is both wider and higher than the window.
// Otherwise returns 0, which means full size.
int zoomThatFits(Size client, Size page) {
    const auto along = [](int room, int needed) { return needed > room ? static_cast<int>(room * 100LL / needed) : 0; };
    return std::min(along(client.width, page.width), along(client.height, page.height));
}

}  // namespace

// The printer

PrinterRequest printerRequestOf(const VX_INSTANCE& instance) {
    const PrintSettings& print = instance.print;
    PrinterRequest request{print.printerName, print.fileName, {}};
    PrinterSettings& settings = request.settings;
    choosePaper(instance, settings);
    settings.orientation = print.orientation == 1 ? 2 : print.orientation == 2 ? std::optional(1) : std::nullopt;
    if (print.copies > 1 && !print.collate) {
        settings.copies = print.copies;
        settings.collate = false;
    }
    settings.source = given(print.paperSource);
    settings.scale = given(print.scale);
    settings.duplex = codeFor(print.duplex, {1, 3, 2}, 1);
    settings.color = codeFor(print.color, {2, 1}, 1);
    settings.quality = codeFor(print.quality, {-4, -3, -2, -1}, -4);
    return request;
}

bool hasFonts(VX_INSTANCE& instance) {
    instance.messageText = canDrawLetters() ? Text() : vxFormatMessage(MessageName::noFonts);
    return instance.messageText.empty();
}

std::unique_ptr<Printer> vxCreatePrinterDC(const VX_INSTANCE& instance) {
    PrinterRequest request = printerRequestOf(instance);
    if (!request.printer.empty() && !findPrinter(request.printer)) {
        if (!instance.print.canUseDefaultPrinter) return nullptr;
        request.printer = Text();
    }
    return openPrinter(request);
}

std::unique_ptr<Printer> printerToMeasure(const VX_INSTANCE& instance) {
    PrinterRequest request = printerRequestOf(instance);
    request.printer = pdfPrinterName;  // the PDF printer supports all sizes of paper, and needs no print service
    std::unique_ptr<Printer> near = request.settings.paper ? openPrinter(request) : nullptr;
    return near ? std::move(near) : vxCreatePrinterDC(instance);
}

// The page that is assumed if no printer can be opened: 8.5 by 11 inches, all of which can be printed on.
DeviceTraits sheetWithoutPrinter(int dotsPerInchAcross, int dotsPerInchDown) {
    DeviceTraits traits = {.dotsPerInchAcross = dotsPerInchAcross, .dotsPerInchDown = dotsPerInchDown};
    traits.size = traits.sheet = {dotsPerInchAcross * 17 / 2, dotsPerInchDown * 11};
    return traits;
}

bool printsOnBothSides(const VX_INSTANCE& instance) {
    constexpr int oneSide = 1;
    const PrinterRequest request = printerRequestOf(instance);
    if (request.settings.duplex) return *request.settings.duplex != oneSide;
    const auto printer = findPrinter(request.printer);
    return printer && printerSettings(printer->name).duplex.value_or(oneSide) != oneSide;
}

// The preview

Size rulerSize(const VX_INSTANCE& instance) {
    const bool isPlain = instance.layout && instance.layout->preview.target.isPlainPage;
    if (!instance.print.previewRulers || isPlain) return {};
    const auto thickness = [](int dotsPerInch) { return dotsPerInch / 4 * 12 / 16; };
    return {thickness(instance.devicePixelsPerInchAcross), thickness(instance.devicePixelsPerInchDown)};
}

void vxSetupPreviewPage(VX_INSTANCE& instance) {
    layoutState(instance).previewPageIsOld = true;
    layoutState(instance).preview.forget();
}

void findPreviewPage(VX_INSTANCE& instance, LayoutTarget& target) {
    const std::unique_ptr<Printer> printer = printerToMeasure(instance);
    const DeviceTraits traits =
        printer ? printer->device().traits()
                : sheetWithoutPrinter(instance.devicePixelsPerInchAcross, instance.devicePixelsPerInchDown);
    instance.pixelsPerInchAcross = std::max(1, traits.dotsPerInchAcross);
    instance.pixelsPerInchDown = std::max(1, traits.dotsPerInchDown);

    const Margins margins = vxComputeMarginOffsets(instance, traits);
    const Size printable = traits.size, rulers = rulerSize(instance);
    target.printedArea = {printable.width - margins.left - margins.right,
                          printable.height - margins.top - margins.bottom};

    Shown across{instance.devicePixelsPerInchAcross, traits.dotsPerInchAcross, 0};
    Shown down{instance.devicePixelsPerInchDown, traits.dotsPerInchDown, 0};
    if (instance.print.previewFits) {
        const Size sheet = {across(traits.sheet.width) + 2 * rulers.width,
                            down(traits.sheet.height) + 2 * rulers.height};
        instance.previewZoom = zoomThatFits(target.client, sheet);
    }
    across.zoom = down.zoom = instance.previewZoom;
    const Point corner = traits.printableCorner;
    const int rightEdge = std::max(0, traits.sheet.width - corner.x - printable.width);
    const int bottomEdge = std::max(0, traits.sheet.height - corner.y - printable.height);
    target.page = {across(corner.x + printable.width + rightEdge) + 2 * rulers.width,
                   down(corner.y + printable.height + bottomEdge) + 2 * rulers.height};
    target.margins = {across(margins.left + corner.x) + rulers.width, down(margins.top + corner.y) + rulers.height,
                      across(margins.right + rightEdge) + rulers.width,
                      down(margins.bottom + bottomEdge) + rulers.height};
}

// A print job

LayoutScale scaleFor(const VX_INSTANCE& instance, const DeviceTraits& printer) {
    return LayoutScale::ofPrinter(instance, {printer.dotsPerInchAcross, printer.dotsPerInchDown});
}

PrintLayout::PrintLayout(VX_INSTANCE& instance, const DeviceTraits& printer)
    : TemporaryLayout(instance, Medium::printer, scaleFor(instance, printer)) {
    LayoutTarget& target = rows.target;
    target.client = target.page = printer.size;
    target.margins = vxComputeMarginOffsets(instance, printer);
    target.printedArea = target.area();
    target.jobStart = currentDateTime();
}

bool pagesHaveButtons(const VX_INSTANCE& instance) {
    return mediumOf(instance) == Medium::preview ? instance.print.previewButtons : instance.print.buttons;
}

// The right edge of what pages show. A button that is not drawn on pages must not add an empty page.
static int rightmostEdgeOfPages(VX_INSTANCE& instance) {
    int others = 0, buttons = 0;
    forEachObject(instance, [&](const VX_GOB& object) {
        if (isHidden(instance, object) || object.sizeToDisplay) return;
        int& edge = object.kind == ObjectKind::button ? buttons : others;
        edge = std::max(edge, designedRect(object).right);
    });
    const bool isWidenedByButton = buttons > others && buttons >= instance.rightmostEdge;
    return isWidenedByButton && !pagesHaveButtons(instance) ? others : instance.rightmostEdge;
}

PagesAcross vxGetHorizontalExtent(VX_INSTANCE& instance) {
    // A nested report is on the pages of its parent.
    if (isNestedChild(instance)) return vxGetHorizontalExtent(*instance.nest->parent);
    const LayoutTarget& target = targetOf(instance);
    const int own = vxUnitsToPixelsX(instance, rightmostEdgeOfPages(instance));
    PagesAcross extent{std::max(own, rightEdgeOfChildren(instance)), target.area().width};
    const bool isOneWide = instance.print.columns > 1 || isLabelReport(instance) || extent.pageWidth < 1;
    // If the rightmost page would show only a strip that is no wider than a border, and this strip fits into the right
    // margin of the page before, the strip is drawn there, and the page is left out.
    const int beyond = isOneWide || extent.reportWidth < extent.pageWidth ? 0 : extent.reportWidth % extent.pageWidth;
    if (beyond <= std::min(widestBorder(instance), target.margins.right)) extent.reportWidth -= beyond;
    if (!isOneWide) extent.count = std::max(1, (extent.reportWidth + extent.pageWidth - 1) / extent.pageWidth);
    return extent;
}
