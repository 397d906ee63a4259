/*
 * Converts the printer's sheet and margins to twips, and joins the documents of the rows into one
 * sequence of pages. The constructor of PrintedDocuments lays out each document to count its pages
 * and keeps just the running totals. From these, draw finds the row of a page, and lays its
 * document out again if another one is held.
 */
#include "engine/richtext/paper.h"

#include "engine/layout/paper.h"
#include "engine/rows/rows.h"

#include <algorithm>
#include <utility>

DocumentPaper paperOn(VX_INSTANCE& instance, const DeviceTraits& printer) {
    const PrintLayout layout(instance, printer);
    const Margins& within = layout.rows.target.margins;
    const Point corner = printer.printableCorner;
    // The strips at the right and bottom that the printer cannot reach. A sheet 5100 wide with a
    // corner at 100 and 4900 printable leaves 100. With a margin of 300 at 600 dots per inch, 400
    // pixels become 960 twips.
    const Size behind = {printer.sheet.width - corner.x - printer.size.width,
                         printer.sheet.height - corner.y - printer.size.height};
    const auto across = [&](int pixels) { return pixels * twipsPerInch / std::max(1, printer.dotsPerInchAcross); };
    const auto down = [&](int pixels) { return pixels * twipsPerInch / std::max(1, printer.dotsPerInchDown); };
    return {{across(printer.sheet.width), down(printer.sheet.height)},
            {across(corner.x + within.left), down(corner.y + within.top), across(behind.width + within.right),
             down(behind.height + within.bottom)}};
}

DocumentPaper paperOf(VX_INSTANCE& instance) {
    const std::unique_ptr<Printer> printer = printerToMeasure(instance);
    return paperOn(instance, printer ? printer->device().traits() : sheetWithoutPrinter(twipsPerInch, twipsPerInch));
}

DocumentFormat formatOnPaper(VX_INSTANCE& instance, const DocumentPaper& paper) {
    return {.paper = paper,
            .hasHeaderAndFooter = instance.richText->headerFooter,
            .breaksLines = instance.richText->wordWrap};
}

PrintedDocuments::PrintedDocuments(VX_INSTANCE& instance, const DocumentTexts& texts, const DeviceTraits& printer,
                                   LookOfField look, PageInView inView)
    : texts_(texts),
      format_(formatOnPaper(instance, paperOn(instance, printer))),
      look_(std::move(look)),
      inView_(inView) {
    const int rows = std::max(1, instance.rows.set->count());
    const bool usesBothSides = printsOnBothSides(instance);
    ends_.reserve(rows);
    for (int row = 0; row < rows; ++row) {
        show(row);
        // The last document is followed too if another copy comes after it.
        const bool isFollowed = row + 1 < rows || instance.print.copies > 1;
        // An odd number of pages gets an empty back, so that the next document begins on a new
        // sheet. Printed on both sides, documents of 3 and 2 pages end at 4 and 6.
        const bool leavesBack = usesBothSides && isFollowed && pages_.count() % 2 == 1;
        ends_.push_back(firstOf(row) + pages_.count() + leavesBack);
    }
}

void PrintedDocuments::show(int row) {
    // Must be set before the layout, which asks lookOf for the fields of this row.
    row_ = row;
    pages_.layOut(texts_, format_);
}

void PrintedDocuments::draw(int page, DeviceContext& device) {
    // Finds the first end beyond the page. With ends 4 and 6, page 3 belongs to row 0 and page 4
    // to row 1.
    const auto end = std::ranges::upper_bound(ends_, page);
    if (end == ends_.end()) return;
    const int row = static_cast<int>(end - ends_.begin());
    if (row != row_) show(row);
    const DeviceTraits& traits = device.traits();
    const auto [x, y] = traits.printableCorner;
    pages_.draw(device, page - firstOf(row), {-x, -y}, traits.dotsPerInchDown);
}
