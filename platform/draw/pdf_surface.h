// Pages of a PDF file. Texts stay texts: they can be selected, copied and found.
#pragma once

#include "platform/draw/surface.h"

#include <cstddef>
#include <functional>

struct PdfDocument;
class PdfContent;

class PdfSurface final : public Surface {
public:
    // Takes the next bytes of the file; false when they could not be written.
    using Writer = std::function<bool(std::span<const std::byte>)>;

    // The traits say how many pixels a page has. They may be more or fewer than the sheet has: then the page is printed
    // smaller or larger.
    explicit PdfSurface(const DeviceTraits& traits);
    ~PdfSurface() override;

    // Drawing outside a page goes nowhere.
    void startFile(Writer writer, std::u16string_view title);
    void startPage();
    void endPage();   // what it shows goes to the file
    bool endFile();   // whether all of it was written
    void dropFile();  // nobody wants what is missing; so it is for one that wasn't ended

    void setTraits(const DeviceTraits& traits) { traits_ = traits; }  // for the next page

    void fill(const Region& clip, const Rect& area, Color color) override;
    void paint(const Region& clip, const PaintedShape& shape) override;
    void write(const Region& clip, const TextLine& line) override;
    void place(const Region& clip, const Bitmap& bitmap, const Rect& from, const Rect& to) override;

private:
    Color ink(Color color) const;

    std::u16string title_;
    std::unique_ptr<PdfDocument> document_;
    std::unique_ptr<PdfContent> page_;
    std::string sheet_;  // of the page, in points
};
