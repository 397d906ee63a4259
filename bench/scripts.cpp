// Printing texts in other scripts, compared with German texts. They are measured, broken into lines and written on
// pages.
#include "platform/draw/pdf_surface.h"
#include "platform/text/unicode.h"

#include <benchmark/benchmark.h>

namespace {

constexpr int rows = 1000, rowsOnPage = 50;

// Each iteration first measures all texts and then draws them, so the work of breaking a text into
// lines is asked for twice. A new surface and device are made each time, so no iteration draws on
// the pages of another.
void print(benchmark::State& state, std::u16string_view sentence) {
    std::vector<std::u16string> texts;
    for (int row = 0; row < rows; ++row) {
        texts.emplace_back(sentence);
        appendNumber(texts.back(), row);  // as in a report, no two texts are equal
    }
    const DeviceTraits paper = {
        .size = {2480, 3508}, .dotsPerInchAcross = 300, .dotsPerInchDown = 300, .sheet = {2480, 3508}};
    for (auto _ : state) {
        PdfSurface pdf(paper);
        // The function that receives the file accepts the bytes and drops them, so no disk is part
        // of the time.
        pdf.startFile([](std::span<const std::byte>) { return true; }, u"");
        DeviceContext device(pdf);
        device.setFont(prepareFont({.face = u"Arial", .height = heightOfPoints(10, 300)}, 300));
        int height = 0;
        for (const std::u16string& text : texts) {
            // Only the width of 800 matters here. The height can be zero because the text is
            // measured and not drawn.
            Rect area = {0, 0, 800, 0};
            height += drawText(device, text, area, textWordBreak | textMeasureOnly);
        }
        benchmark::DoNotOptimize(height);
        for (int row = 0; row < rows; ++row) {
            // Row 49 starts at 3430 and ends at 3500, which still fits on the page of 3508 pixels.
            // Row 50 gets 0 again, and that starts the next page.
            const int top = row % rowsOnPage * 70;
            if (top == 0) pdf.startPage();
            drawText(device, texts[static_cast<std::size_t>(row)], Rect{0, top, 800, top + 70}, textWordBreak);
        }
        pdf.endFile();
    }
    state.SetItemsProcessed(state.iterations() * rows);
}
#define PRINTED(script, sentence) BENCHMARK_CAPTURE(print, script, sentence)->Unit(benchmark::kMillisecond)
PRINTED(german, u"Alle Menschen sind frei und gleich an Würde und Rechten geboren, und mehr ");
PRINTED(russian, u"Все люди рождаются свободными и равными в своём достоинстве и правах. ");
PRINTED(chinese,
        u"人人生而自由，在尊严和权利上一律平等。他们赋有理性和良心，并应以兄弟关系的精神相对待。人人有资格享受本宣言所"
        u"载的一切权利和自由，不分种族。");
PRINTED(korean,
        u"모든 인간은 태어날 때부터 자유로우며 그 존엄과 권리에 있어 동등하다. 인간은 천부적으로 이성과 양심을 ");
PRINTED(arabic, u"يولد جميع الناس أحرارا متساوين في الكرامة والحقوق وقد وهبوا عقلا وضميرا ");
PRINTED(hindi, u"सभी मनुष्यों को गौरव और अधिकारों के मामले में जन्मजात स्वतन्त्रता और समानता ");

}  // namespace
