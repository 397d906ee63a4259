// Measuring and drawing the texts of a report, compared with using the libraries directly.
#include "platform/draw/pdf_surface.h"

#include <benchmark/benchmark.h>
#include <cairo-ft.h>
#include <cairo-pdf.h>
#include <pango/pangocairo.h>

#include <string>
#include <vector>

namespace {

// Measures, draws and prints the same 320 texts, once with our own classes and once with Pango or
// cairo. They form a grid of 880 by 720 pixels, which fits the surface of 1,000 by 800. The Pango
// versions build a new layout for each text in each round. The PDF versions produce a complete
// file in each round and throw its bytes away, so no disk is involved.
constexpr int rows = 40, columns = 8, cellWidth = 110, rowHeight = 18;

struct Cell {
    std::u16string text;
    std::string utf8;
    int x, y;
};

std::vector<Cell> makeCells() {
    static constexpr const char* words[] = {"Customer",   "Invoice 2024-0117", "Ahlgren & Sons", "1,204.50",
                                            "Warehouse",  "in stock",          "AVERY Type W",   "2003-01-31",
                                            "Yellow Tin", "97.25 %",           "Total"};
    std::vector<Cell> cells;
    for (int i = 0; i < rows * columns; ++i) {
        // The number makes all texts of a round different although there are just 11 words: cell 0
        // is "Customer 0" and cell 11 is "Customer 11".
        const std::string text = std::string(words[i % std::size(words)]) + ' ' + std::to_string(i);
        // Copying the bytes one by one into UTF-16 is right only because the words are pure ASCII.
        // Cell 9 is the second in the second row, at x 110 and y 18.
        cells.push_back({{text.begin(), text.end()}, text, i % columns * cellWidth, i / columns * rowHeight});
    }
    return cells;
}
const std::vector<Cell> cells = makeCells();
const FontDescription arial = {.face = u"Arial", .height = heightOfPoints(10, 96)};

// The caller owns the layout and must release it with g_object_unref.
PangoLayout* layoutOf(PangoContext* context, const Cell& cell) {
    PangoLayout* layout = pango_layout_new(context);
    PangoFontDescription* font = pango_font_description_from_string("Liberation Sans");
    // The height in the font description is negative, so it is negated here. An absolute size is
    // in device units rather than points, which makes it independent of the resolution Pango
    // assumes.
    pango_font_description_set_absolute_size(font, -arial.height * PANGO_SCALE);
    pango_layout_set_font_description(layout, font);
    // The layout keeps its own copy of the description.
    pango_font_description_free(font);
    pango_layout_set_text(layout, cell.utf8.c_str(), -1);
    return layout;
}

void measureWithPango(benchmark::State& state) {
    PangoContext* context = pango_font_map_create_context(pango_cairo_font_map_get_default());
    for (auto _ : state)
        for (const Cell& cell : cells) {
            PangoLayout* layout = layoutOf(context, cell);
            int width = 0;
            // Pango lays text out when something asks for the result, so without this call little
            // more than creating the layout would be measured.
            pango_layout_get_pixel_size(layout, &width, nullptr);
            benchmark::DoNotOptimize(width);
            g_object_unref(layout);
        }
    g_object_unref(context);
}
BENCHMARK(measureWithPango);

void measure(benchmark::State& state) {
    PixelSurface surface({1000, 800});
    DeviceContext device(surface);
    // The font is prepared once, before the loop, so the time covers just the widths.
    device.setFont(prepareFont(arial));
    for (auto _ : state)
        for (const Cell& cell : cells) benchmark::DoNotOptimize(device.state().font->widthOf(cell.text));
}
BENCHMARK(measure);

void drawWithPango(benchmark::State& state) {
    cairo_surface_t* surface = cairo_image_surface_create(CAIRO_FORMAT_ARGB32, 1000, 800);
    cairo_t* cairo = cairo_create(surface);
    PangoContext* context = pango_cairo_create_context(cairo);
    for (auto _ : state)
        for (const Cell& cell : cells) {
            PangoLayout* layout = layoutOf(context, cell);
            cairo_move_to(cairo, cell.x, cell.y);
            pango_cairo_show_layout(cairo, layout);
            g_object_unref(layout);
        }
    g_object_unref(context);
    cairo_destroy(cairo);
    cairo_surface_destroy(surface);
}
BENCHMARK(drawWithPango);

void drawCells(DeviceContext& device) {
    // The rectangle ends two pixels before the next column: the first cell covers 0 to 108, the
    // second starts at 110.
    for (const Cell& cell : cells)
        drawText(device, cell.text, Rect{cell.x, cell.y, cell.x + cellWidth - 2, cell.y + rowHeight},
                 textNoMnemonics | textSingleLine);
}

void draw(benchmark::State& state) {
    PixelSurface surface({1000, 800});
    DeviceContext device(surface);
    device.setFont(prepareFont(arial));
    // Leaves out the background behind the text, as the Pango version draws just the glyphs.
    device.setOpaque(false);
    for (auto _ : state) drawCells(device);
}
BENCHMARK(draw);

// Writes the page of a PDF with cairo alone, for comparison with print() below. The positions of the glyphs are already
// known.
void printWithCairo(benchmark::State& state) {
    cairo_font_face_t* face =
        cairo_toy_font_face_create("Liberation Sans", CAIRO_FONT_SLANT_NORMAL, CAIRO_FONT_WEIGHT_NORMAL);
    // The font matrix holds the size in pixels, and the identity matrix means that the glyphs are
    // positioned before any scaling of the page.
    const cairo_matrix_t size = {-arial.height, 0, 0, -arial.height, 0, 0}, one = {1, 0, 0, 1, 0, 0};
    cairo_font_options_t* options = cairo_font_options_create();
    cairo_scaled_font_t* font = cairo_scaled_font_create(face, &size, &one, options);
    std::vector<std::vector<cairo_glyph_t>> texts;
    for (const Cell& cell : cells) {
        cairo_glyph_t* glyphs = nullptr;
        int count = 0;
        // Cairo expects the baseline, here 12 pixels below the top of the cell. Because no array
        // is passed in, cairo allocates one, which is copied below and must be freed with
        // cairo_glyph_free.
        cairo_scaled_font_text_to_glyphs(font, cell.x, cell.y + 12, cell.utf8.c_str(), -1, &glyphs, &count, nullptr,
                                         nullptr, nullptr);
        texts.emplace_back(glyphs, glyphs + count);
        cairo_glyph_free(glyphs);
    }
    std::size_t written = 0;
    // Counts the bytes and drops them. Cairo takes a plain function pointer, so the lambda may
    // capture nothing and gets the total through its first argument.
    const auto write = [](void* total, const unsigned char*, unsigned count) {
        *static_cast<std::size_t*>(total) += count;
        return CAIRO_STATUS_SUCCESS;
    };
    for (auto _ : state) {
        cairo_surface_t* surface = cairo_pdf_surface_create_for_stream(write, &written, 612, 792);
        cairo_t* cairo = cairo_create(surface);
        // Turns the 1,020 by 1,320 pixels of the sheet in print() into 612 by 792 points.
        cairo_scale(cairo, 0.6, 0.6);
        // Glyph numbers have a meaning only within their font, so this must be the face that
        // produced them.
        cairo_set_font_face(cairo, face);
        cairo_set_font_matrix(cairo, &size);
        for (const auto& glyphs : texts) cairo_show_glyphs(cairo, glyphs.data(), static_cast<int>(glyphs.size()));
        cairo_show_page(cairo);
        cairo_destroy(cairo);
        // Destroying the surface finishes the file, so the output written at the end still falls
        // into the measured time.
        cairo_surface_destroy(surface);
    }
    cairo_scaled_font_destroy(font);
    cairo_font_options_destroy(options);
    cairo_font_face_destroy(face);
}
BENCHMARK(printWithCairo);

void print(benchmark::State& state) {
    const DeviceTraits traits = {.size = {1020, 1320}, .printer = true, .sheet = {1020, 1320}};
    for (auto _ : state) {
        PdfSurface surface(traits);
        // The receiver accepts all bytes without keeping them, like the write function of the
        // cairo version.
        surface.startFile([](std::span<const std::byte>) { return true; }, u"Page");
        surface.startPage();
        DeviceContext device(surface);
        device.setFont(prepareFont(arial));
        device.setOpaque(false);
        drawCells(device);
        // Called within the loop, so that completing the file is measured here too.
        surface.endFile();
    }
}
BENCHMARK(print);

}  // namespace
