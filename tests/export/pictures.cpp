// Reports saved as pictures. A picture shows the whole report in its full size.
#include "orvex/report.h"
#include "orvex/save.h"
#include "platform/text/unicode.h"

#include <gtest/gtest.h>

#include <cstring>
#include <fstream>
#include <iterator>

namespace {

// Compiles small reports, saves them as metafiles and inspects the raw bytes instead of drawing
// them. pictureOf compiles, initializes and saves a report, frees it and returns the content of
// the file; holds then looks for texts in these bytes. Calls share one path in the temporary
// folder, so the bytes are read back before the next call replaces the file.
std::string pictureOf(const char16_t* definition, int format) {
    const std::string path = testing::TempDir() + "picture";
    const VX_HANDLE report = vxCompile(definition, nullptr, nullptr, nullptr);
    vxInstanceInit(report);
    EXPECT_GE(vxOpSaveAs(report, fromUtf8(path).c_str(), format, VX_ENCODING_UTF8), 1);
    vxFree(report);
    std::ifstream file(path, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

bool holds(const std::string& picture, std::u16string_view text) {
    // The text is compared as raw UTF-16 units in memory order, two bytes each, so it is found
    // only if the picture stores it in one piece.
    return picture.find(std::string(reinterpret_cast<const char*>(text.data()), 2 * text.size())) != std::string::npos;
}

TEST(Pictures, containAllLabelsOfASheet) {
    constexpr const char16_t* labels =
        uR"(release 10;
        orvex(units=1 processing=2 label.width=200 label.height=90 label.columns=3 label.rows=2) detail(height=90)
        table(column=(type=char(9) name=a dbname="a")) data("first", "second", "third", "fourth")
        column(band=detail id=1 x="0" y="0" width="100" height="18"))";
    const std::string picture = pictureOf(labels, VX_SAVE_ENHANCED_METAFILE);
    for (const std::u16string_view text : {u"first", u"second", u"third", u"fourth"}) EXPECT_TRUE(holds(picture, text));

    // The older metafile format begins with the size of the drawing in pixels.
    struct {
        std::int16_t left, top, right, bottom, unitsPerInch;
    } size;
    // Skips the first 6 bytes and copies the next 10: five 16-bit numbers without padding.
    std::memcpy(&size, pictureOf(labels, VX_SAVE_METAFILE).data() + 6, sizeof size);
    EXPECT_EQ(size.unitsPerInch, 96);
    EXPECT_EQ(size.right, 608);
    // Four labels in three columns need a second row, so the height is at least 2 * 90 = 180.
    EXPECT_GE(size.bottom, 180);
}

// The picture consists of a single page, even if the rows do not fill it exactly.
TEST(Pictures, haveASinglePage) {
    const std::string picture = pictureOf(
        uR"-(release 10;
        orvex(units=1) header(height=30) detail(height=24) summary(height=30) footer(height=56)
        table(column=(type=long name=n dbname="n")) data(1, 2, 3, 4, 5)
        column(band=detail id=1 x="0" y="0" width="100" height="18")
        text(band=summary text="end" x="0" y="0" width="100" height="18")
        compute(band=footer expression="'Page ' + page() + ' of ' + pagecount()" x="0" y="0" width="200" height="18"))-",
        VX_SAVE_ENHANCED_METAFILE);
    // A second page would change the total in the footer to 2.
    EXPECT_TRUE(holds(picture, u"Page 1 of 1"));
}

}  // namespace
