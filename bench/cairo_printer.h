// Prints plain texts and rectangles with cairo's PDF pages, for comparison with our own PDF pages.
#pragma once

#include "platform/draw/face_font.h"
#include "platform/print/print.h"

#include <cairo-pdf.h>

// Draws through cairo into a PDF file behind the same Surface and Printer interfaces that our own
// output uses. CairoPrinter hands out a device context that draws on its CairoPages, and
// CairoPages turns fills and text lines into cairo calls. Shapes and bitmaps are ignored. Pages
// end through endPage(), and the file is completed when the surface is destroyed.
class CairoPages final : public Surface {
public:
    CairoPages(const DeviceTraits& traits, const std::string& path) : Surface(traits) {
        // PDF surfaces are measured in points, 72 to the inch. At 600 dots per inch a pixel is
        // 0.12 points, so a sheet 5,100 pixels wide becomes 612 points.
        const double perPixel = 72.0 / traits.dotsPerInchDown;
        file_ = cairo_pdf_surface_create(path.c_str(), traits.sheet.width * perPixel, traits.sheet.height * perPixel);
        context_ = cairo_create(file_);
        // From here on coordinates can be given in device pixels.
        cairo_scale(context_, perPixel, perPixel);
    }
    ~CairoPages() override {
        cairo_destroy(context_);
        cairo_surface_destroy(file_);
    }
    void endPage() { cairo_show_page(context_); }

    void fill(const Region& clip, const Rect& area, Color color) override {
        const Rect part = (clip & area).bounds();
        cairo_rectangle(context_, part.left, part.top, part.width(), part.height());
        setColor(color);
        cairo_fill(context_);
    }
    void write(const Region& clip, const TextLine& line) override {
        const FaceFont& font = faceFont(line);
        cairo_save(context_);
        // A clip path is written just for text that reaches outside the clip. Cairo can only
        // narrow a clip, so the save and restore around this method are what removes it again.
        if (!clip.contains(boxOf(line))) {
            const Rect& seen = clip.bounds();
            cairo_rectangle(context_, seen.left, seen.top, seen.width(), seen.height());
            cairo_clip(context_);
        }
        setColor(line.color);
        // Cairo places glyphs on the baseline, while the line gives its top.
        const double foot = line.top + font.metrics().ascent;
        std::vector<cairo_glyph_t> glyphs;
        glyphs.reserve(line.text.size());
        font.placeGlyphs(line, [&](const PlacedGlyph& glyph) {
            glyphs.push_back({glyph.number, line.left + glyph.x, foot});
        });
        cairo_set_font_face(context_, font.face.forCairo());
        cairo_set_font_size(context_, font.size);
        cairo_show_glyphs(context_, glyphs.data(), static_cast<int>(glyphs.size()));
        cairo_restore(context_);
    }
    void paint(const Region&, const PaintedShape&) override {}
    void place(const Region&, const Bitmap&, const Rect&, const Rect&) override {}

private:
    void setColor(Color color) {
        cairo_set_source_rgb(context_, redOf(color) / 255.0, greenOf(color) / 255.0, blueOf(color) / 255.0);
    }

    cairo_surface_t* file_;
    cairo_t* context_;
};

class CairoPrinter final : public Printer {
public:
    CairoPrinter(const DeviceTraits& traits, const std::string& path) : pages_(traits, path), device_(pages_) {}

    DeviceContext& device() override { return device_; }
    void changeSettings(const PrinterSettings&) override {}
    bool startDocument(std::u16string_view) override { return true; }
    bool startPage() override { return true; }
    bool endPage() override {
        pages_.endPage();
        // Without a mayGoOn callback printing continues. Otherwise its answer decides.
        return !mayGoOn || mayGoOn();
    }
    bool endDocument() override { return true; }
    void abort() override {}

private:
    // Must stay declared before device_, which is constructed on it and has to be destroyed first.
    CairoPages pages_;
    DeviceContext device_;
};
