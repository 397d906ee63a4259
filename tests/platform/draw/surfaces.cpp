/*
 * Checks what drawing calls leave on three kinds of surface: pixels in memory, a recording, and a
 * PDF. The small tests draw on a tiny bitmap and compare it with a picture made of characters, so
 * the expected result can be read in the source. The last test draws the sample page on all three.
 * External programs turn its PDF back into text and pixels, and these pixels are compared with the
 * screen by average brightness, so the test needs a shell, pdftotext and pdftoppm.
 */
#include "platform/draw/pdf_surface.h"

#include "platform/draw/frozen_pixels.h"
#include "tests/command.h"
#include "tests/platform/draw/sample_page.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <fstream>
#include <optional>

namespace {

// Returns the pixels of a small bitmap as characters: '#' black, '+' red, '.' white, '~' any other colour.
std::string look(const Bitmap& bitmap) {
    std::string picture;
    for (int y = 0; y < bitmap.height; ++y) {
        for (int x = 0; x < bitmap.width; ++x) {
            const std::uint32_t pixel = bitmap.row(y)[x];
            // The comparison includes alpha, so a fully transparent pixel is '~' and not black.
            picture += pixel == pixelOf(black) ? '#' : pixel == pixelOf(white) ? '.' : pixel == 0xFFFF0000 ? '+' : '~';
        }
        picture += '\n';
    }
    return picture;
}

// The surface starts white and the pen black, so an expected picture has '.' where nothing was
// drawn and '#' for outlines. The red brush tells fills from outlines.
std::string drawn(Size size, const std::function<void(DeviceContext&)>& draw) {
    PixelSurface surface(size);
    DeviceContext device(surface);
    device.setOpaque(false);
    device.setBrush({BrushStyle::solid, rgb(255, 0, 0)});
    draw(device);
    return look(surface.bitmap());
}

// Reads a picture that pdftoppm has made of a page.
Bitmap readPortablePixmap(const std::string& path) {
    std::ifstream file(path, std::ios::binary);
    std::string kind;
    int width = 0, height = 0, most = 0;
    file >> kind >> width >> height >> most;
    // One white space character follows the header. If it were left in the stream, all channels
    // would be shifted by one byte.
    file.get();
    Bitmap bitmap(width, height);
    for (std::uint32_t& pixel : bitmap.pixels) {
        // Separate declarators fix the order of reading, while arguments of one call could be
        // evaluated in another order. At the end of the file get() returns -1, which the mask
        // turns into 255. A missing file gives a bitmap of 0 by 0 pixels, which fails the size
        // checks of the caller.
        const unsigned red = file.get(), green = file.get(), blue = file.get();
        pixel = pixelOf(rgb(red & 0xFF, green & 0xFF, blue & 0xFF));
    }
    return bitmap;
}

void writePortablePixmap(const Bitmap& bitmap, const std::string& path) {
    std::ofstream file(path, std::ios::binary);
    file << "P6 " << bitmap.width << ' ' << bitmap.height << " 255\n";
    // From the highest byte down, a pixel holds alpha, red, green and blue. Alpha is left out.
    for (const std::uint32_t pixel : bitmap.pixels)
        for (const int shift : {16, 8, 0}) file.put(static_cast<char>(pixel >> shift));
}

}  // namespace

// A rectangle does not include its right and bottom edges.
TEST(Drawing, coversTheExpectedPixels) {
    EXPECT_EQ(drawn({7, 5},
                    [](DeviceContext& device) {
                        device.rectangle({1, 1, 6, 4});
                    }),
              ".......\n"
              ".#####.\n"
              ".#+++#.\n"
              ".#####.\n"
              ".......\n");
    EXPECT_EQ(drawn({7, 5},
                    [](DeviceContext& device) {
                        device.setPen(noPen);  // without a pen, the rectangle is one pixel smaller
                        device.rectangle({1, 1, 6, 4});
                    }),
              ".......\n"
              ".++++..\n"
              ".++++..\n"
              ".......\n"
              ".......\n");
    EXPECT_EQ(drawn({8, 6},
                    [](DeviceContext& device) {
                        // The whole frame lies inside the rectangle, so 8 by 6 pixels minus 2 on
                        // each side leave 4 by 2 for the brush.
                        device.setPen({PenStyle::insideFrame, 2, black});
                        device.rectangle({0, 0, 8, 6});
                    }),
              "########\n"
              "########\n"
              "##++++##\n"
              "##++++##\n"
              "########\n"
              "########\n");
    EXPECT_EQ(drawn({8, 5},
                    [](DeviceContext& device) {
                        device.line({1, 1}, {5, 1});  // a line does not include its end, whatever its direction
                        device.line({5, 3}, {1, 3});
                        device.line({7, 4}, {7, 0});
                    }),
              "........\n"
              ".####..#\n"
              ".......#\n"
              "..####.#\n"
              ".......#\n");
    EXPECT_EQ(drawn({13, 3},
                    [](DeviceContext& device) {
                        device.setPen({PenStyle::dot, 5, black});  // dotted lines are always one pixel wide
                        device.line({0, 0}, {13, 0});
                        // The pen paints three pixels and skips three. Opaque mode fills the gaps
                        // with the background colour, here red.
                        device.setOpaque(true);
                        device.setBackgroundColor(rgb(255, 0, 0));
                        device.line({0, 2}, {13, 2});
                    }),
              "###...###...#\n"
              ".............\n"
              "###+++###+++#\n");
    EXPECT_EQ(drawn({6, 5},
                    [](DeviceContext& device) {
                        // Only frame pixels with an even x + y are changed, so the corner at 5, 0
                        // stays white.
                        device.focusRectangle({0, 0, 6, 5});
                    }),
              "~.~.~.\n"
              ".....~\n"
              "~.....\n"
              ".....~\n"
              "~.~.~.\n");
}

TEST(Drawing, staysInsideClipAndWindow) {
    PixelSurface surface({8, 4});
    DeviceContext window(surface, {2, 1}, Region({2, 1, 7, 4}) - Region({4, 2, 5, 3}));  // the clip region has a hole
    // The clip region is in surface coordinates: its hole is at 4, 2 although the window begins at
    // 2, 1. The huge rectangle must not pass its edges.
    window.fill({-5, -5, 50, 50}, black);
    EXPECT_EQ(look(surface.bitmap()),
              "........\n"
              "..#####.\n"
              "..##.##.\n"
              "..#####.\n");
    {
        const KeepState keep(window);
        window.setOrigin({1, 0});
        // The new origin is relative to the window, so 0, 0 is now pixel 3, 1 of the surface. The
        // clip rectangle still counts from the corner of the window and begins at the same pixel.
        // Counted from the new origin it would begin at 4, 1, and the red pixel would be missing.
        window.setClip(Rect{1, 0, 3, 1});
        window.fill({0, 0, 1, 1}, rgb(255, 0, 0));
        window.setClip(Rect{1, 0, 2, 1});
        window.fill({0, 0, 50, 50}, rgb(255, 0, 0));
        // This rectangle begins at 4, 1 on the surface, just right of the one pixel that the clip
        // region still has.
        EXPECT_FALSE(window.reaches({1, 0, 5, 5}));
    }
    // The earlier origin and clip region are back, so 0, 2 is pixel 2, 3 of the surface.
    window.fill({0, 2, 1, 3}, rgb(255, 0, 0));
    EXPECT_EQ(look(surface.bitmap()),
              "........\n"
              "..#+###.\n"
              "..##.##.\n"
              "..+####.\n");
}

TEST(Drawing, scrollsVisiblePixels) {
    PixelSurface surface({6, 4});
    DeviceContext device(surface);
    for (int i = 0; i < 4; ++i) device.fill({i, i, i + 2, i + 1}, i % 2 ? rgb(255, 0, 0) : black);
    // The moved pixels land in columns 1 to 5 of rows 0 to 2. The left column and the bottom row
    // keep their old pixels and are returned, because they have to be painted again.
    EXPECT_EQ(device.scroll({0, 0, 6, 4}, {1, -1}), Region({0, 0, 6, 4}) - Region({1, 0, 6, 3}));
    EXPECT_EQ(look(surface.bitmap()),
              "#.++..\n"
              "...##.\n"
              "....++\n"
              "...++.\n");
    Recording recording({.size = {6, 4}});
    // A recording has no pixels that can be moved, so the whole area has to be painted again.
    EXPECT_EQ(DeviceContext(recording).scroll({0, 0, 6, 4}, {0, 1}), Region({0, 0, 6, 4}));
}

TEST(Drawing, drawsAndChangesPictures) {
    Bitmap picture(2, 1, pixelOf(black));
    picture.row(0)[1] = 0xFFFF0000;
    const auto draw = [&](DeviceContext& device) {
        device.draw(picture, Point{1, 0});
        device.draw(picture, Rect{0, 0, 1, 1}, Rect{0, 1, 4, 3});
        device.draw(picture, Rect{1, 0, 9, 1}, Rect{5, 0, 13, 1});  // the source rectangle is larger than the picture
    };
    const std::string expected =
        ".#+..+\n"
        "####..\n"
        "####..\n";
    EXPECT_EQ(drawn({6, 3}, draw), expected);
    // Both pixels have full alpha, so the result must not depend on this mark.
    picture.opaque = false;
    EXPECT_EQ(drawn({6, 3}, draw), expected);
    // A positive angle turns clockwise: the left pixel moves to the top.
    EXPECT_EQ(look(rotated(picture, 90)), "#\n+\n");
    EXPECT_EQ(look(rotated(picture, -180)), "+#\n");
    invert(picture);
    EXPECT_EQ(picture.pixels, (std::vector<std::uint32_t>{0xFFFFFFFF, 0xFF00FFFF}));
    makeTransparent(picture, white);
    EXPECT_EQ(picture.pixels[0], 0u);
}

// A PDF contains a picture only once, even if it is drawn several times. As long as a FrozenPixels exists for the
// picture, its pixels can't change, and the PDF recognises the picture by its address. After the FrozenPixels is
// destroyed, there can be other pixels at the same address.
TEST(Drawing, storesRepeatedPicturesOnceInAPdf) {
    std::string file;
    const DeviceTraits paper{.size = {100, 100}, .sheet = {100, 100}};
    PdfSurface pdf(paper);
    pdf.startFile(
        [&](std::span<const std::byte> bytes) {
            file.append(reinterpret_cast<const char*>(bytes.data()), bytes.size());
            return true;
        },
        u"");
    Bitmap picture(10, 10, pixelOf(0x102030));
    const Bitmap same = picture;
    // The picture is frozen on even pages only and changes after pages 1 and 2, while `same` keeps
    // the first content at another address. So three contents are drawn: the first one, the one of
    // page 2, and the one from page 3 on.
    for (int page = 0; page < 6; ++page) {
        std::optional<FrozenPixels> settled;
        if (page % 2 == 0) settled.emplace(picture);
        pdf.startPage();
        DeviceContext onPaper(pdf);
        for (const Bitmap* each : std::initializer_list<const Bitmap*>{&same, &picture, &picture})
            onPaper.draw(*each, {0, 0, 20, 20});
        pdf.endPage();
        // The pixels may change only after the FrozenPixels is gone, so this has to come before
        // the next line.
        settled.reset();
        if (page == 1 || page == 2) picture.row(0)[0] += 1;
    }
    ASSERT_TRUE(pdf.endFile());
    int pictures = 0;
    // Without the step of one, find would return the same place forever.
    for (std::size_t at = 0; (at = file.find("/Subtype/Image", at)) != std::string::npos; ++at) ++pictures;
    EXPECT_EQ(pictures, 3);
}

TEST(Drawing, acceptsEmptyAndHugeSizes) {
    // Empty, negative and too large sizes must all give a surface without any area, and drawing on
    // it must do no harm. The last one would need ten thousand million pixels.
    for (const Size size : {Size{0, 0}, Size{-5, 10}, Size{100000, 100000}}) {
        PixelSurface surface(size);
        DeviceContext device(surface);
        device.fill({0, 0, 10, 10}, black);
        drawText(device, u"text", Rect{0, 0, 10, 10}, 0);
        device.ellipse({0, 0, 10, 10});
        EXPECT_TRUE(surface.area().empty());
        EXPECT_EQ(surface.compatible(size), nullptr);
    }
    PixelSurface surface({2, 2});
    // This call discards what a new surface may report as changed, so that the next one has to be
    // empty.
    surface.takeChanged();
    EXPECT_TRUE(surface.takeChanged().empty());
    surface.resize({3, 2});
    EXPECT_EQ(surface.takeChanged(), (Rect{0, 0, 3, 2}));
}

// The pictures stay in the folder for temporary files, so that you can look at them.
TEST(SamplePage, looksTheSameOnScreenAndPaper) {
    const std::string folder = testing::TempDir() + "/orvex-sample-page";
    ASSERT_EQ(std::system(("mkdir -p " + folder).c_str()), 0);

    PixelSurface screen(samplePage);
    DeviceContext onScreen(screen);
    drawSamplePage(onScreen, 1);
    writePortablePixmap(screen.bitmap(), folder + "/screen.ppm");

    Recording recording(screen.traits());
    DeviceContext recorded(recording);
    drawSamplePage(recorded, 1);
    EXPECT_EQ(recording.texts().front().text, u"AVATAR The quick brown fox jumps over 1,234.56 Tonnes");
    EXPECT_EQ(recording.texts().front().box.left, 10);
    EXPECT_EQ(recording.texts().front().box.top, 6);

    // The scale is 3.125, so the sheet has 2500 by 2250 pixels.
    constexpr double scale = 300 / 96.0;
    const Size size = {static_cast<int>(samplePage.width * scale), static_cast<int>(samplePage.height * scale)};
    const DeviceTraits paper = {
        .size = size, .dotsPerInchAcross = 300, .dotsPerInchDown = 300, .printer = true, .sheet = size};
    std::ofstream file(folder + "/paper.pdf", std::ios::binary);
    PdfSurface pdf(paper);
    pdf.startFile(
        [&](std::span<const std::byte> bytes) {
            return bool(file.write(reinterpret_cast<const char*>(bytes.data()), std::streamsize(bytes.size())));
        },
        u"Sample page");
    pdf.startPage();
    DeviceContext onPaper(pdf);
    drawSamplePage(onPaper, scale);
    ASSERT_TRUE(pdf.endFile());
    // Closing writes the buffered bytes, which the external programs need.
    file.close();

    const std::string texts = outputOf("pdftotext -layout " + folder + "/paper.pdf -");
    EXPECT_NE(texts.find("AVATAR The quick brown fox jumps over 1,234.56 Tonnes"), std::string::npos) << texts;
    EXPECT_NE(texts.find("Turned text"), std::string::npos);

    // Paper has a higher resolution than the screen, so single pixels differ. The average brightness of small squares
    // must be nearly equal.
    outputOf("pdftoppm -r 96 -singlefile " + folder + "/paper.pdf " + folder + "/paper");
    const Bitmap printed = readPortablePixmap(folder + "/paper.ppm");
    // Rounding between the resolutions may cost a pixel. The loops below leave out the last row
    // and column of squares and read no further than x = 779 and y = 699, so a picture that is one
    // pixel smaller is still read inside its bounds.
    ASSERT_GE(printed.width, samplePage.width - 1);
    ASSERT_GE(printed.height, samplePage.height - 1);
    constexpr int square = 20;
    // Only the green channel is summed. The sum is at most 400 * 255 = 102,000.
    const auto brightness = [](const Bitmap& bitmap, int left, int top) {
        int sum = 0;
        for (int i = 0; i < square * square; ++i)
            sum += static_cast<int>(bitmap.row(top + i / square)[left + i % square] >> 8 & 0xFF);
        return sum / (square * square);
    };
    for (int top = 0; top + square < samplePage.height; top += square)
        for (int left = 0; left + square < samplePage.width; left += square)
            EXPECT_NEAR(brightness(screen.bitmap(), left, top), brightness(printed, left, top), 36)
                << "at " << left << ", " << top;
}
