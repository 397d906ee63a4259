// A surface that writes what is drawn into a new PDF file. Texts usually stay text, so they can be selected, copied and
// searched.
#pragma once

#include "platform/draw/surface.h"

#include <cstddef>
#include <functional>

struct PdfDocument;
class PdfContent;

class PdfSurface final : public Surface {
public:
    // Receives the next bytes of the file. Returns false if they could not be written.
    using Writer = std::function<bool(std::span<const std::byte>)>;

    // The traits have the sizes of the page and of the whole sheet of paper, both in pixels. If the sizes differ, the
    // page is scaled to the sheet.
    explicit PdfSurface(const DeviceTraits& traits);
    ~PdfSurface() override;

    // Drawing has no effect before startPage() and after endPage().
    void startFile(Writer writer, std::u16string_view title);
    void startPage();
    void endPage();   // writes the page to the file
    bool endFile();   // returns whether the whole file was written
    void dropFile();  // leaves the file incomplete, as the destructor does

    void setTraits(const DeviceTraits& traits) { traits_ = traits; }  // not to be called while a page is being drawn

    void fill(const Region& clip, const Rect& area, Color color) override;
    void paint(const Region& clip, const PaintedShape& shape) override;
    void write(const Region& clip, const TextLine& line) override;
    void place(const Region& clip, const Bitmap& bitmap, const Rect& from, const Rect& to) override;

private:
    Color ink(Color color) const;

    std::u16string title_;
    std::unique_ptr<PdfDocument> document_;
    std::unique_ptr<PdfContent> page_;
    std::string sheet_;  // size of the current page in points, as text for the file
};
