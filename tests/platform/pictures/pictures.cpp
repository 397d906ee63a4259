/*
 * Loads pictures and mouse pointers from files that are built byte by byte in memory, and draws
 * the stock pictures in several sizes. A small writer puts the files together, so that a test can
 * choose sizes, pages and colours, and can cut a file at any length. Each page or frame has a
 * known colour in its first pixel, which is enough to tell which one was loaded. Only the pointers
 * make a detour through a file on the disk.
 */
#include "platform/pictures/pictures.h"

#include "platform/pictures/stock.h"

#include <gtest/gtest.h>

#include <fstream>
#include <string>

namespace {

using Bytes = std::vector<std::byte>;

// Both methods append to the same bytes and return the writer itself, so calls can be chained in
// the order in which the fields stand in the file.
struct FileWriter {
    Bytes bytes;
    FileWriter& text(std::string_view characters) {
        for (const char c : characters) bytes.push_back(std::byte(c));
        return *this;
    }
    FileWriter& number(std::uint64_t value, int size) {
        // The lowest byte comes first: 0x4D42 with size 2 becomes 0x42, 0x4D, the letters BM. A
        // size above 8 would shift by more bits than the value has.
        for (int i = 0; i < size; ++i) bytes.push_back(std::byte(value >> 8 * i));
        return *this;
    }
};

// Returns a TIFF file. Each of its pages has one shade of grey.
Bytes tiffFile(std::uint32_t width, std::uint32_t height, std::vector<int> grays) {
    FileWriter file;
    file.text("II*").number(0, 1).number(8, 4);
    for (std::size_t i = 0; i < grays.size(); ++i) {
        constexpr int tags = 8;
        // The pixels follow the directory of their page, which has 2 bytes for the number of tags,
        // 12 for each tag and 4 for the position of the next directory. On the first page, this
        // gives 8 + 2 + 96 + 4 = 110.
        const std::size_t pixels = file.bytes.size() + 2 + tags * 12 + 4;
        // At most 64 pixels are really written, so a file can claim 32000 by 32000 pixels and
        // still stay tiny.
        const std::uint32_t count = std::min(width * height, 64u);
        const std::pair<int, std::uint64_t> values[tags] = {{256, width}, {257, height}, {258, 8},      {259, 1},
                                                            {262, 1},     {273, pixels}, {278, height}, {279, count}};
        file.number(tags, 2);
        for (const auto& [tag, value] : values) file.number(tag, 2).number(4, 2).number(1, 4).number(value, 4);
        // The next directory starts right behind these pixels. A position of 0 marks the last
        // page.
        file.number(i + 1 < grays.size() ? pixels + count : 0, 4);
        for (std::uint32_t pixel = 0; pixel < count; ++pixel) file.number(grays[i], 1);
    }
    return file.bytes;
}

// Returns an animated GIF file. Its first pixel is black for 50 ms, and then white for 200 ms.
Bytes gifFile(int width = 1, int height = 1) {
    FileWriter file;
    file.text("GIF89a").number(width, 2).number(height, 2).number(0x80, 3).number(0xFFFFFF000000, 6);
    // GIF counts delays in hundredths of a second, so 5 means 50 ms and 20 means 200 ms.
    for (const auto& [delay, pixel] : {std::pair(5, 0x44), std::pair(20, 0x4C)}) {
        file.number(0x0004F921, 4).number(delay, 2).number(0, 2);
        file.number(0x2C, 5).number(1, 2).number(1, 2).number(0, 1).number(2, 1).number(2, 1).number(pixel, 1).number(
            1, 2);
    }
    return file.text(";").bytes;
}

// Without a picture the result is 0, a fully transparent pixel, which differs from all the opaque
// colours that the tests expect.
std::uint32_t firstPixel(const std::unique_ptr<Picture>& picture) { return picture ? picture->bitmap().pixels[0] : 0; }

}  // namespace

TEST(Pictures, areLoadedFromTheChosenPageOfAFile) {
    const Bytes file = tiffFile(2, 1, {0x00, 0x80, 0xFF});
    EXPECT_EQ(firstPixel(loadPicture(file)), 0xFF000000);
    EXPECT_EQ(firstPixel(loadPicture(file, {.page = 2})), 0xFF808080);
    EXPECT_EQ(firstPixel(loadPicture(file, {.page = 3})), 0xFFFFFFFF);
    // There is no page 4, so the first page is loaded instead.
    EXPECT_EQ(firstPixel(loadPicture(file, {.page = 4})), 0xFF000000);
    // The turn makes 1 by 2 pixels out of 2 by 1, and the grey of page 2 is the colour that
    // becomes transparent.
    const auto turned = loadPicture(file, {.page = 2, .rotation = 90, .transparent = rgb(0x80, 0x80, 0x80)});
    ASSERT_TRUE(turned);
    EXPECT_EQ(turned->size(), (Size{1, 2}));
    EXPECT_EQ(firstPixel(turned), 0u);
}

TEST(Pictures, canBeAnimated) {
    const auto picture = loadPicture(gifFile());
    ASSERT_TRUE(picture);
    ASSERT_EQ(picture->frameCount(), 2);
    EXPECT_EQ(firstPixel(picture), 0xFF000000);
    EXPECT_EQ(picture->delay(), 50);
    picture->showNextFrame();
    EXPECT_EQ(firstPixel(picture), 0xFFFFFFFF);
    EXPECT_EQ(picture->delay(), 200);
    picture->showNextFrame();
    EXPECT_EQ(picture->delay(), 50);
}

// If a file is missing, or so damaged that it contains no pixels, no picture is loaded.
TEST(Pictures, areNeverLoadedWithoutPixels) {
    EXPECT_EQ(loadPicture(u"/no/such/picture.png"), nullptr);
    EXPECT_EQ(loadPicture(u""), nullptr);
    EXPECT_EQ(loadPicture(u"/"), nullptr);
    EXPECT_EQ(loadPicture(tiffFile(32000, 32000, {1})), nullptr);  // a billion pixels
    EXPECT_EQ(loadPicture(gifFile(65535, 65535)), nullptr);
    for (const Bytes& whole : {tiffFile(3, 3, {1, 2}), gifFile()})
        for (std::size_t length = 0; length < whole.size(); ++length) {
            const Bytes cut(whole.begin(), whole.begin() + static_cast<std::ptrdiff_t>(length));
            // A cut file may have lost its second page or its pixels. Both no picture and a
            // picture with pixels are accepted, but never a picture object with an empty bitmap.
            const auto picture = loadPicture(cut, {.page = 2});
            EXPECT_TRUE(!picture || !picture->bitmap().pixels.empty());
        }
}

// Returns a black and white BMP file with one bit for each pixel.
Bytes flatFile(int side) {
    // Each row is filled up to a multiple of four bytes: 100 pixels need 13 bytes and take 16. The
    // pixels start behind two headers of 14 and 40 bytes and two colours of 4 bytes.
    const int line = (side + 31) / 32 * 4, start = 14 + 40 + 8;
    FileWriter file;
    file.number(0x4D42, 2).number(start + line * side, 4).number(0, 4).number(start, 4);
    file.number(40, 4).number(side, 4).number(side, 4).number(1, 2).number(1, 2).number(0, 4).number(line * side, 4);
    file.number(0, 8).number(0, 8).number(0, 4).number(0xFFFFFF, 4);
    file.bytes.resize(file.bytes.size() + std::size_t(line) * side);
    return file.bytes;
}

// In memory, each pixel takes four bytes, however small the file is.
TEST(Pictures, areRefusedIfTheyHaveTooManyPixels) {
    EXPECT_NE(loadPicture(flatFile(100)), nullptr);
    // The file has about 8.4 million bytes, but its 8200 * 8200 pixels would take about 269
    // million bytes in memory.
    EXPECT_EQ(loadPicture(flatFile(8200)), nullptr);
}

// Returns a mouse pointer of 16 by 16 red pixels, with its hot spot at x and y.
Bytes cursorFile(int x, int y) {
    // The mask has one bit for each pixel. Its rows of 16 bits are filled up to four bytes.
    constexpr int side = 16, pixelBytes = side * side * 4, maskBytes = side * 4;
    FileWriter file;
    file.number(0, 2).number(2, 2).number(1, 2);
    file.number(side, 1).number(side, 1).number(0, 2).number(x, 2).number(y, 2);
    file.number(40 + pixelBytes + maskBytes, 4).number(22, 4);
    // The height is doubled because it counts the rows of the mask as well as those of the
    // picture.
    file.number(40, 4).number(side, 4).number(2 * side, 4).number(1, 2).number(32, 2).number(0, 4);
    file.number(pixelBytes, 4).number(0, 8).number(0, 8);
    for (int pixel = 0; pixel < side * side; ++pixel) file.number(0xFFFF0000, 4);
    file.bytes.resize(file.bytes.size() + maskBytes);
    return file.bytes;
}

TEST(Cursors, areReadFromFiles) {
    const std::string name = testing::TempDir() + "/pointer.cur";
    const auto load = [&](const Bytes& file) {
        // The stream is a temporary object, so it is closed at the end of this statement and the
        // file is complete before it is read.
        std::ofstream(name, std::ios::binary).write(reinterpret_cast<const char*>(file.data()), file.size());
        return loadCursor(std::u16string(name.begin(), name.end()));
    };
    const auto cursor = load(cursorFile(3, 5));
    ASSERT_TRUE(cursor);
    EXPECT_EQ(cursor->hotSpot, (Point{3, 5}));
    EXPECT_EQ(cursor->bitmap.pixels[0], 0xFFFF0000);
    // The columns are 0 to 15, so 16 is the first position outside.
    EXPECT_FALSE(load(cursorFile(16, 5))) << "it points beside itself";
    EXPECT_FALSE(load(tiffFile(1000, 1000, {0}))) << "too large";
    EXPECT_FALSE(load({}));
    EXPECT_FALSE(loadCursor(u"nowhere.cur"));
}

TEST(StockPictures, existInDifferentSizes) {
    for (int number = 200; number <= 218; ++number)
        for (const Size size : {Size{16, 16}, Size{48, 30}}) {
            const Bitmap picture = stockPicture(number, size);
            ASSERT_EQ(picture.area().size(), size) << number;
            EXPECT_GT(std::ranges::count_if(picture.pixels, [](std::uint32_t pixel) { return pixel >> 24 > 128; }), 10);
            EXPECT_EQ(picture.pixels[0] >> 24, 0) << "corners are free: " << number;
        }
    EXPECT_TRUE(stockPicture(199).pixels.empty());
    EXPECT_TRUE(stockPicture(200, {0, 5}).pixels.empty());
    for (const int number : {3, 4, 5, 8, 17})
        EXPECT_TRUE(stockCursor(number).bitmap.area().contains(stockCursor(number).hotSpot));
    EXPECT_TRUE(stockCursor(6).bitmap.pixels.empty());
}
