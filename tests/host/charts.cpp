/*
 * Compiles the same small report once for each listed graph type, paints it to memory and collects
 * the pixel colors it contains. The first painting must contain the default red, after which
 * `colorChart` recolors the graph and the same report is painted again. Sets of colors are
 * compared, so the place and size of the drawn shapes do not matter.
 */
#include "host/charts.h"

#include "orvex/graph.h"
#include "orvex/paint.h"
#include "orvex/report.h"
#include "platform/text/unicode.h"

#include <gtest/gtest.h>

#include <set>
#include <string>

namespace {

// Stops inside the value of `graphtype`, so that the test can append a number and `")`.
constexpr const char* definition = R"(release 10; orvex(units=1) detail(height=0) summary(height=330)
    table(column=(type=char(9) name=s dbname="s") column=(type=char(9) name=c dbname="c")
     column=(type=number name=v dbname="v"))
    data("North","A",1,"North","B",2,"North","C",3,"South","A",3,"South","B",1,"South","C",2,"West","A",2,"West","B",3)
    graph(band=summary name=g x="10" y="10" width="600" height="310" series="s" category="c" values="v" graphtype=")";

std::set<std::uint32_t> colorsIn(VX_HANDLE report) {
    constexpr int width = 620, height = 350;
    const VX_HANDLE picture = vxCreateDC(width, height);
    vxPaintDC(report, picture, 0, 0, width, height);
    const std::uint32_t* const pixels = vxGetDCPixels(picture);
    // Copies the values before the picture that they are read from is deleted.
    const std::set<std::uint32_t> colors(pixels, pixels + width * height);
    vxDeleteDC(picture);
    return colors;
}

}  // namespace

// By default, charts are red, green and blue. `colorChart` replaces these colors by its own, also on the sides of 3D
// charts and in the legend.
TEST(Charts, areDrawnWithoutDefaultColorsAfterColorChart) {
    for (const int type : {1, 2, 3, 5, 7, 8, 9, 10, 12, 13, 15, 16, 17}) {
        const std::string text = definition + std::to_string(type) + "\")";
        const VX_HANDLE report = vxCompile(fromUtf8(text).c_str(), nullptr, nullptr, nullptr);
        vxInstanceInit(report);
        constexpr std::uint32_t red = 0xFFFF0000, green = 0xFF00FF00, blue = 0xFF0000FF;
        EXPECT_TRUE(colorsIn(report).contains(red)) << type;
        colorChart(BGR_GetLastGraph());
        const std::set<std::uint32_t> colors = colorsIn(report);
        // The last three are the same hues at half brightness, 0x80 instead of 0xFF.
        for (const std::uint32_t color : {red, green, blue, 0xFF800000, 0xFF008000, 0xFF000080})
            EXPECT_FALSE(colors.contains(color)) << type << ' ' << std::hex << color;
        EXPECT_TRUE(colors.contains(0xFF1F6F78)) << type;  // the first of the new colors
        vxFree(report);
    }
}
