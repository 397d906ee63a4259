// Compares drawings with stored pictures, because a list of drawn objects would not show their details: borders,
// hatches, clipping, check boxes and buttons. If ORVEX_KEEP_PICTURES is set, the pictures are made again. Look at them
// before you commit them.
#include "platform/pictures/pictures.h"
#include "report.h"

namespace {

// Paints small reports into bitmaps and counts the pixels that differ from a stored PNG. Each test
// builds a definition with its data inside, so no database is needed, and passes it to
// comparePicture with the size of the drawing. That function lays out, paints, saves and compares;
// a single different pixel fails the test.
std::size_t differentPixels(const Bitmap& one, const Bitmap& other) {
    // One more than the number of pixels is never 0, even for an empty bitmap, so another size
    // cannot pass as equal. It also keeps the loop below within both bitmaps.
    if (one.area().size() != other.area().size()) return one.pixels.size() + 1;
    std::size_t different = 0;
    for (std::size_t i = 0; i < one.pixels.size(); ++i) different += one.pixels[i] != other.pixels[i];
    return different;
}

void comparePicture(const CompiledFromText& report, Size size, const std::string& name) {
    // The bands are laid out for the same size as the surface before anything is painted.
    vxLayoutBandsForClient(report.instance(), size.width, size.height);
    PixelSurface surface(size);
    DeviceContext device(surface);
    vxPaint(report.instance(), device);
    const std::string kept = "tests/paint/" + name + ".png", now = testing::TempDir() + name + ".png";
    // Normally the new picture goes to the temporary folder, where it can be viewed after a
    // failure. If the variable is set, even to an empty text, the stored picture is replaced first
    // and then compared with the drawing it was just made from.
    ASSERT_TRUE(savePicture(surface.bitmap(), std::getenv("ORVEX_KEEP_PICTURES") ? kept : now));
    const auto picture = loadPicture(fromUtf8(kept));
    // Stops here if the stored picture cannot be loaded, because the next line dereferences it.
    ASSERT_TRUE(picture);
    EXPECT_EQ(differentPixels(picture->bitmap(), surface.bitmap()), 0u) << "now it looks like " << now;
}

TEST(Looks, bordersAndHatchesEqualTheStoredPicture) {
    std::string definition =
        "release 10; orvex(units=1) header(height=0) summary(height=0) footer(height=0) "
        R"(detail(height=130) table(column=(type=char(9) name=word dbname="word")) data("word"))";
    // Each round adds one column of shapes, 50 units after the last: left runs from 10 to 360, and
    // the last shape ends at 396, within the width of 420. Border and hatch take the values 0 to
    // 7. The pen style starts again after 4, so round 6 has style 1, and the ellipse's pen width 1
    // + i / 2 grows every second round from 1 to 4.
    for (int i = 0; i < 8; ++i) {
        const std::string left = std::to_string(10 + 50 * i);
        definition += " column(band=detail id=1 x=\"" + left + "\" y=\"10\" width=\"36\" height=\"18\" border=\"" +
                      std::to_string(i) + "\" font.face=\"Arial\" font.height=\"-10\")" +
                      " rectangle(band=detail x=\"" + left + "\" y=\"45\" width=\"36\" height=\"30\" pen.style=\"" +
                      std::to_string(i % 5) + "\" pen.width=\"1\" pen.color=\"0\" brush.hatch=\"" + std::to_string(i) +
                      "\" brush.color=\"16711680\")" + " ellipse(band=detail x=\"" + left +
                      "\" y=\"90\" width=\"36\" height=\"30\" pen.style=\"0\" pen.width=\"" +
                      std::to_string(1 + i / 2) + "\" pen.color=\"255\" brush.hatch=\"7\")";
    }
    comparePicture(CompiledFromText(definition), {420, 130}, "borders");
}

TEST(Looks, boxesAndButtonsEqualTheStoredPicture) {
    // The single data row sets the states: "Y" checks the first box and "N" leaves the second
    // clear, 2 selects Two, and "SE" is shown as Sweden. Column 4 is placed twice to draw the same
    // value in two styles.
    comparePicture(CompiledFromText(R"orvex(release 10; orvex(units=1)
header(height=0) summary(height=0) footer(height=0) detail(height=130)
table(column=(type=char(1) name=yes dbname="yes") column=(type=char(1) name=no dbname="no")
 column=(type=long name=kind dbname="kind" values="&One~t1/&Two~t2/")
 column=(type=char(2) name=land dbname="land" values="Sweden~tSE/"))
data("Y", "N", 2, "SE")
column(band=detail id=1 x="10" y="10" width="90" height="18" checkbox.text="&Yes" checkbox.on="Y" checkbox.off="N")
column(band=detail id=2 x="110" y="10" width="90" height="18" checkbox.text="No" checkbox.on="Y" checkbox.off="N" checkbox.lefttext=yes)
column(band=detail id=3 x="10" y="35" width="190" height="18" radiobuttons.columns=2)
column(band=detail id=4 x="10" y="60" width="90" height="20" ddlb.useasborder=yes)
column(band=detail id=4 x="110" y="60" width="30" height="20" border="2" font.height="-14" edit.limit=0)
button(band=detail text="&Save" x="10" y="90" width="80" height="26" action="13" enabled=yes)
button(band=detail text="Off" x="100" y="90" width="80" height="26" action="0" enabled=no)
groupbox(band=detail text="Group" x="210" y="8" width="90" height="110" border="2")
)orvex"),
                   {310, 130}, "boxes");
}

}  // namespace
