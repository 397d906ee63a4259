// Metafiles. Other programs read them record by record, so the sizes of all records must be right.
#include "platform/draw/metafile_surface.h"
#include "sample_page.h"

#include <gtest/gtest.h>

#include <string>

namespace {

std::vector<std::byte> drawn(MetafileKind kind) {
    MetafileSurface surface(samplePage, 96, kind);
    DeviceContext device(surface);
    drawSamplePage(device, 1);
    return surface.finish(u"sample");
}

std::string textIn(std::span<const std::byte> bytes) {
    return {reinterpret_cast<const char*>(bytes.data()), bytes.size()};
}

TEST(Metafiles, haveCorrectSizesAndCounts) {
    const std::vector<std::byte> enhanced = drawn(MetafileKind::enhanced);
    std::uint32_t count = 0, type = 0, largestHandle = 0;
    // An enhanced record begins with its type and its size in bytes. The size includes these eight
    // bytes, so it is checked before 8 is subtracted: a smaller unsigned number would wrap around.
    for (ByteReader file(enhanced); file.left() > 0; ++count) {
        type = file.take<std::uint32_t>();
        const auto size = file.take<std::uint32_t>();
        ASSERT_EQ(size % 4, 0u);
        ASSERT_GE(size, 8u);
        const auto content = file.take(size - 8);
        constexpr std::uint32_t selectObject = 37;
        if (type == selectObject) largestHandle = std::max(largestHandle, ByteReader(content).take<std::uint32_t>());
    }
    constexpr std::uint32_t endOfFile = 14;
    EXPECT_EQ(type, endOfFile);
    ByteReader header(enhanced);
    // These 48 bytes are the fields before the file size. Handle 0 is reserved for the metafile
    // itself, so the number of handles is the largest one plus 1.
    header.take(48);
    EXPECT_EQ(header.take<std::uint32_t>(), enhanced.size());
    EXPECT_EQ(header.take<std::uint32_t>(), count);
    EXPECT_EQ(header.take<std::uint16_t>(), largestHandle + 1);

    const std::vector<std::byte> old = drawn(MetafileKind::old);
    ByteReader words(old);
    words.take(6);
    EXPECT_EQ(words.take<std::uint32_t>() * 2, old.size());
    const auto objects = words.take<std::uint16_t>();
    const auto largest = words.take<std::uint32_t>();
    words.take(2);
    std::uint32_t found = 0;
    // The old format counts in words of two bytes. Size and command take three words, so a record
    // of size 3 has 2 * 3 - 6 = 0 more bytes. The initial 1 makes a file without records fail,
    // because the last command must be 0.
    std::uint16_t command = 1;
    while (words.left() > 0) {
        const auto size = words.take<std::uint32_t>();
        command = words.take<std::uint16_t>();
        ASSERT_GE(size, 3u);
        words.take(2 * size - 6);
        found = std::max(found, size);
    }
    EXPECT_EQ(command, 0);
    EXPECT_EQ(found, largest);
    EXPECT_GT(objects, 0);
}

TEST(Metafiles, containTextsAsCharacters) {
    // Enhanced text has two bytes per character, and the length 8 keeps the zeros in the string.
    // Old text has one byte per character. Its literal is split because \xDFe would be read as a
    // single number.
    for (const auto& [kind, text] : {std::pair(MetafileKind::enhanced, std::string("K\0a\0\xDF\0e\0", 8)),
                                     std::pair(MetafileKind::old, std::string("Ka\xDF"
                                                                              "e"))}) {
        MetafileSurface surface({100, 50}, 96, kind);
        DeviceContext device(surface);
        drawLine(device, {3, 4}, u"Ka\u00dfe");
        EXPECT_NE(textIn(surface.finish(u"")).find(text), std::string::npos);
    }
}

}  // namespace
