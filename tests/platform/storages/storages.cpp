// Trees of streams as files, in the compound and the portable format. What was written can be read again, incomplete
// files are refused, and damaged files cause no crash.
#include "platform/memory/bytes.h"
#include "platform/storages/storage.h"
#include "tests/data/full_disk.h"

#include <gsf/gsf.h>
#include <gtest/gtest.h>

#include <filesystem>
#include <string>

namespace {

// Copies the bytes, so the result does not depend on how long the text lives.
std::vector<std::byte> bytesOf(std::string_view text) {
    const auto bytes = std::as_bytes(std::span(text));
    return {bytes.begin(), bytes.end()};
}

// Returns the content of a stream. It begins with the number of the stream.
std::string contentOf(int number) {
    // The sizes lie around the limits of compound files: small sectors hold 64 bytes, and streams
    // below 4096 bytes are kept in such sectors. Number 98 gives 98 % 9 = 8 and so 9000 characters
    // that start with "98".
    constexpr int sizes[] = {0, 1, 63, 64, 65, 4095, 4096, 4097, 9000};
    std::string content = std::to_string(number);
    // This also shortens: number 9 gets no characters at all, and number 10 keeps just its "1".
    content.resize(static_cast<std::size_t>(sizes[number % 9]), 'x');
    return content;
}

// Builds a tree with an empty storage, a stream beside storages and a storage two levels deep. The
// number of streams decides how large the middle level gets.
std::shared_ptr<Storage> sample(StorageFormat format, int streams) {
    auto root = std::make_shared<Storage>(format);
    root->createStorage(u"empty");
    root->createStream(u"source")->bytes = bytesOf("release 10;");
    const auto within = root->createStorage(u"neststg");
    for (int i = 0; i < streams; ++i) {
        const std::string name = "datanest_" + std::to_string(i) + "_1";
        within->createStream(std::u16string(name.begin(), name.end()))->bytes = bytesOf(contentOf(i));
    }
    within->createStorage(u"deeper")->createStream(u"last")->bytes = bytesOf("end");
    return root;
}

// Elements are looked up by name, so their order may differ. With equal counts and unique names,
// finding every element of one side in the other is enough. A failed ASSERT leaves just the
// current call, so the comparison goes on in the levels above.
void expectSame(const Storage& a, const Storage& b) {
    ASSERT_EQ(a.elements().size(), b.elements().size());
    for (const Storage::Element& element : a.elements()) {
        if (element.stream) {
            ASSERT_TRUE(b.stream(element.name));
            EXPECT_TRUE(element.stream->bytes == b.stream(element.name)->bytes);
        } else {
            ASSERT_TRUE(b.storage(element.name));
            expectSame(*element.storage, *b.storage(element.name));
        }
    }
}

class StorageFormats : public testing::TestWithParam<StorageFormat> {};

TEST_P(StorageFormats, returnWhatWasWritten) {
    // Nine streams in a row hold 21481 bytes, so 20000 streams make about 48 million bytes and
    // need far larger tables than the small trees.
    for (const int streams : {0, 1, 2, 3, 6, 100, 20000}) {
        const auto root = sample(GetParam(), streams);
        const auto read = readStorage(storageBytes(*root));
        ASSERT_TRUE(read) << streams;
        EXPECT_EQ(read->format(), GetParam());
        expectSame(*root, *read);
    }
}

TEST_P(StorageFormats, refuseIncompleteFilesAndSurviveDamagedOnes) {
    const std::vector<std::byte> whole = storageBytes(*sample(GetParam(), 12));
    // The step of 101 lets the cuts fall at different places within sectors. Adding 512 on the
    // left avoids a subtraction that would wrap around for a short file.
    for (std::size_t size = 0; size + 512 < whole.size(); size += 101)
        EXPECT_FALSE(readStorage(std::span(whole).first(size))) << size;
    // If a single byte is damaged, reading must not crash or go on for ever.
    for (std::size_t at = 0; at < whole.size(); at += at < 1000 ? 1 : 7) {
        std::vector<std::byte> damaged = whole;
        // Flips all bits, so the byte is different whatever it was.
        damaged[at] ^= std::byte{0xFF};
        // The result is ignored, because a damaged byte inside the content of a stream can go
        // unnoticed.
        readStorage(damaged);
    }
}

TEST_P(StorageFormats, replaceElementsOfTheSameName) {
    Storage root(GetParam());
    root.createStream(u"Data")->bytes = bytesOf("old");
    const auto old = root.stream(u"data");
    root.createStream(u"DATA")->bytes = bytesOf("new");
    EXPECT_EQ(old->bytes, bytesOf("old"));  // an existing reference still has the old content
    EXPECT_EQ(root.stream(u"data")->bytes, bytesOf("new"));
    EXPECT_EQ(root.elements().size(), 1u);
    EXPECT_FALSE(root.createStream(u""));
    // A directory entry of a compound file has room for 31 characters and a final zero, so a name
    // of 32 is refused there, while portable files accept it.
    EXPECT_EQ(root.createStream(std::u16string(32, u'n')) != nullptr, GetParam() == StorageFormat::portable);
}

INSTANTIATE_TEST_SUITE_P(, StorageFormats, testing::Values(StorageFormat::compound, StorageFormat::portable),
                         [](const auto& format) {
                             // Gives the tests readable names instead of numbers.
                             return format.param == StorageFormat::compound ? "compound" : "portable";
                         });

TEST(Storages, keepTheOldFileIfTheNewOneCannotBeWritten) {
    const std::filesystem::path folder = std::filesystem::path(testing::TempDir()) / "storages";
    std::filesystem::create_directories(folder);
    const std::string path = folder / "report.vxr";
    const auto root = sample(StorageFormat::compound, 3);
    ASSERT_TRUE(saveStorage(*root, path));
    {
        // The object lives in this block alone, so the checks after it run under normal
        // conditions. The tree has four streams instead of three, so a file that had been replaced
        // after all would differ from root.
        const FullDisk disk;
        EXPECT_FALSE(saveStorage(*sample(StorageFormat::compound, 4), path));
    }
    EXPECT_FALSE(saveStorage(*root, folder / "missing" / "report.vxr"));
    // This device opens normally and then reports a full disk for every write.
    EXPECT_FALSE(saveStorage(*root, "/dev/full"));
    const auto kept = openStorage(path);
    ASSERT_TRUE(kept);
    expectSame(*root, *kept);
    EXPECT_FALSE(openStorage(folder));
    std::filesystem::remove_all(folder);
}

// Other programs can read our compound files, and we can read theirs.
TEST(Storages, exchangeCompoundFilesWithOtherPrograms) {
    gsf_init();
    const std::vector<std::byte> ours = storageBytes(*sample(StorageFormat::compound, 500));
    // FALSE means that the library neither copies nor frees the bytes, so the vector must outlive
    // this input.
    GsfInput* bytes = gsf_input_memory_new(reinterpret_cast<const guint8*>(ours.data()), gsf_off_t(ours.size()), FALSE);
    GsfInfile* file = gsf_infile_msole_new(bytes, nullptr);
    ASSERT_TRUE(file);
    GsfInfile* within = GSF_INFILE(gsf_infile_child_by_name(file, "neststg"));
    ASSERT_TRUE(within);
    // The 500 streams and the storage "deeper".
    EXPECT_EQ(gsf_infile_num_children(within), 501);
    for (int i = 0; i < 500; ++i) {
        GsfInput* stream = gsf_infile_child_by_name(within, ("datanest_" + std::to_string(i) + "_1").c_str());
        ASSERT_TRUE(stream) << i;
        const std::string wanted = contentOf(i);
        ASSERT_EQ(gsf_input_size(stream), gsf_off_t(wanted.size()));
        // Without a buffer of our own, the pointer leads into memory of the stream, so the text is
        // compared before the stream is released. For an empty stream the pointer is not used.
        const char* read = reinterpret_cast<const char*>(gsf_input_read(stream, wanted.size(), nullptr));
        EXPECT_EQ(wanted, std::string(wanted.empty() ? "" : read, wanted.size()));
        g_object_unref(stream);
    }
    g_object_unref(within);
    g_object_unref(file);
    g_object_unref(bytes);

    GsfOutput* memory = gsf_output_memory_new();
    GsfOutfile* theirs = gsf_outfile_msole_new(memory);
    for (int i = 0; i < 100; ++i) {
        const std::string content = contentOf(i);
        GsfOutput* stream = gsf_outfile_new_child(theirs, ("s" + std::to_string(i)).c_str(), FALSE);
        gsf_output_write(stream, content.size(), reinterpret_cast<const guint8*>(content.data()));
        gsf_output_close(stream);
        g_object_unref(stream);
    }
    // Closing the outermost storage completes the file; before that, the memory does not hold all
    // of it.
    gsf_output_close(GSF_OUTPUT(theirs));
    const auto read = readStorage(std::as_bytes(
        std::span(gsf_output_memory_get_bytes(GSF_OUTPUT_MEMORY(memory)), std::size_t(gsf_output_size(memory)))));
    ASSERT_TRUE(read);
    EXPECT_EQ(read->elements().size(), 100u);
    // Number 98 has 9000 bytes, so this stream lies in normal sectors, not in small ones.
    EXPECT_EQ(read->stream(u"s98")->bytes, bytesOf(contentOf(98)));
    g_object_unref(theirs);
    g_object_unref(memory);
}

// A portable file contains a record for the root, then one for its stream, then one for its storage, and an end mark.
TEST(Storages, haveTheExpectedBytesInPortableFiles) {
    Storage root(StorageFormat::portable);
    // The storage is created first, yet the stream comes first in the file: the order of the
    // records does not follow the order of creation.
    root.createStorage(u"a");
    root.createStream(u"b")->bytes = bytesOf("xyz");
    std::vector<std::byte> bytes = storageBytes(root);
    ASSERT_EQ(plainAt<std::uint32_t>(bytes, 0), 130u);
    // The length is passed because the text contains zeros, which would end it early. Names are
    // UTF-16 with a final zero and counted in bytes: "Temp" takes (4 + 1) * 2 = 10, written as
    // octal 12.
    const std::string_view expected(
        "\3\0\0\0\12\0\0\0T\0e\0m\0p\0\0\0\1\0\0\0"       // the root, with one storage
        "\2\0\0\0\4\0\0\0b\0\0\0\3\0\0\0xyz"              // its stream
        "\1\0\0\0\4\0\0\0a\0\0\0\0\0\0\0\x7E\xF1\0\xE1",  // the storage, the end
        22 + 19 + 20);
    EXPECT_EQ(std::vector(bytes.begin() + 134, bytes.end()), bytesOf(expected));
    // Byte 100 lies before the records, which start at 134, so a single changed bit there is
    // enough for the file to be refused.
    bytes[100] ^= std::byte{1};
    EXPECT_FALSE(readStorage(bytes));
}

// Large streams stay in the file until they are read. An open storage does not change when its file is replaced.
TEST_P(StorageFormats, readLargeStreamsOnlyWhenNeeded) {
    const std::string path = std::filesystem::temp_directory_path() / "orvex_waiting_streams";
    const std::string large(300'000, 'a'), other(300'000, 'b');
    Storage root(GetParam());
    root.createStream(u"large")->bytes = bytesOf(large);
    root.createStream(u"other")->bytes = bytesOf(other);
    root.createStream(u"small")->bytes = bytesOf("c");
    ASSERT_TRUE(saveStorage(root, path));
    // Both are opened before the file is replaced, and nothing has asked for their large streams
    // yet.
    const auto read = openStorage(path), written = openStorage(path);
    ASSERT_TRUE(read && written);

    root.createStream(u"large")->bytes = bytesOf("new");
    ASSERT_TRUE(saveStorage(root, path));  // replaces the old file
    // The old content is still found although the path now leads to another file, so saving must
    // not write into the existing one.
    EXPECT_EQ(read->stream(u"large")->bytes, bytesOf(large));
    // Replaces a stream whose content has not been read; the old bytes must not come back later.
    read->createStream(u"other")->bytes = bytesOf("mine");
    EXPECT_EQ(read->stream(u"other")->bytes, bytesOf("mine"));
    for (const Storage::Element& element : written->elements())
        EXPECT_EQ(element.stream->bytes.size(), element.name == u"small" ? 1 : large.size());

    const auto changed = openStorage(path);
    ASSERT_TRUE(changed);
    // Unlike saving, this shortens the very file that the open storage refers to. The 300000 bytes
    // of "other" can no longer be complete, and reading them must throw instead of returning
    // fewer.
    std::filesystem::resize_file(path, 2000);
    EXPECT_EQ(changed->stream(u"small")->bytes, bytesOf("c"));
    EXPECT_THROW(changed->stream(u"other"), BytesMissing) << "not half of it";
    EXPECT_FALSE(openStorage(path));
    std::filesystem::remove(path);
}

}  // namespace
