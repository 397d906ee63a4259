// Stored reports, pictures, and storages (trees of streams in a file), as programs use them.
#include "engine/storage/storage.h"
#include "orvex/properties.h"
#include "orvex/report.h"
#include "orvex/save.h"
#include "orvex/storage.h"
#include "platform/text/unicode.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <string>

namespace {

using namespace std::string_literals;

// Orvex can't read the contents of OLE objects, but stores and loads them together with their report.
TEST(StoredReports, keepTheContentsOfOLEObjects) {
    const std::filesystem::path folder = std::filesystem::path(testing::TempDir()) / "documents";
    std::filesystem::create_directories(folder);
    // std::u16string copies the characters, because view() refers into the Text that fromUtf8()
    // returns, and this Text is gone at the end of the declaration.
    const std::u16string file(fromUtf8((folder / "first.vxr").string()).view()),
        copy(fromUtf8((folder / "copy.vxr").string()).view()), library(fromUtf8(folder.string()).view());
    // The suffix s counts the zero bytes in, so this has 7 bytes. As a plain literal it would end
    // after the 3.
    const std::string content = "\3\0\0\0doc"s;
    // Reads the file anew on each call, so it shows what is stored and not what a report holds. A
    // missing stream and an empty one both give an empty text.
    const auto contentIn = [](const std::u16string& name) {
        const auto ole = openStorage(toUtf8(name))->storage(u"olestg");
        const auto stream = ole ? ole->stream(u"ole_2") : nullptr;
        return stream ? std::string(reinterpret_cast<const char*>(stream->bytes.data()), stream->bytes.size()) : "";
    };
    constexpr const char16_t* definition =
        uR"(release 10; table(column=(type=long name=n dbname="n")) ole(band=detail name=o binaryindex=2 x="0" )"
        u"y=\"0\""
        uR"( width="9" height="9"))";
    const VX_HANDLE plain = vxCompile(definition, nullptr, nullptr, nullptr);
    ASSERT_EQ(vxSaveFile(file.c_str(), definition, plain), 1);
    // Changes of this tree reach the file with saveStorage() below. The storage olestg must come
    // from vxSaveFile(), because it is used here without a check for null.
    const auto root = openStorage(toUtf8(file));
    const auto bytes = std::as_bytes(std::span(content));
    root->storage(u"olestg")->createStream(u"ole_2")->bytes.assign(bytes.begin(), bytes.end());
    ASSERT_TRUE(saveStorage(*root, toUtf8(file)));

    const VX_HANDLE loaded = vxLoadFile(file.c_str(), nullptr);
    ASSERT_TRUE(loaded);
    vxInstanceInit(loaded);
    EXPECT_EQ(vxOpSaveAs(loaded, copy.c_str(), VX_SAVE_REPORT, 0), 0);
    EXPECT_EQ(contentIn(copy), content);

    // The second way goes through a library: the entry is written into the folder as entry.vxo and
    // loaded again.
    EXPECT_EQ(vxSaveLibrary(loaded, library.c_str(), u"entry"), 1);
    const char16_t* const folders[] = {library.c_str()};
    const VX_HANDLE entry = vxLoadLibrary(folders, 1, u"entry", nullptr);
    std::ifstream stored(folder / "entry.vxo", std::ios::binary);
    std::string image(std::istreambuf_iterator<char>(stored), {});
    // The image no longer starts with its own three bytes. vxLoadLibrary() refuses it for that and
    // returns 0, while vxLoadMemory() takes the same bytes.
    image.replace(0, 3, "abc");
    std::ofstream(folder / "other.vxo", std::ios::binary) << image;
    EXPECT_EQ(vxLoadLibrary(folders, 1, u"other", nullptr), 0);
    const VX_HANDLE fromMemory = vxLoadMemory(image.data(), static_cast<int>(image.size()));
    EXPECT_NE(fromMemory, 0) << "whoever keeps it there may mark it";
    EXPECT_EQ(vxLoadMemory(image.data(), 2), 0);
    // vxSaveFile() writes the file anew without the OLE contents that were in it, so vxSaveOle()
    // must come after it to add them from entry.
    ASSERT_EQ(vxSaveFile(copy.c_str(), definition, entry), 1);
    EXPECT_EQ(contentIn(copy), "");
    EXPECT_EQ(vxSaveOle(copy.c_str(), entry), 0);
    EXPECT_EQ(contentIn(copy), content);
    const char16_t* const document = vxDescribe(entry, u"orvex.data.xml");
    EXPECT_NE(std::u16string_view(document).find(u"<entry/>"), std::u16string_view::npos) << "named like the entry";
    vxStgFree(entry, document);
    // vxSaveData() replaces only the rows in a file, so the OLE contents stay there. vxSaveDataCopy() fails, because
    // the file `copy`, from which it would take the rows, has none.
    EXPECT_EQ(vxSaveData(file.c_str(), loaded), 0);
    EXPECT_EQ(vxSaveDataCopy(file.c_str(), copy.c_str()), -8);
    EXPECT_EQ(vxGetVxrDataVersion(file.c_str()), 100);
    EXPECT_EQ(contentIn(file), content);
    // With the handle 0 the save succeeds too, but leaves no rows, and loading from such a file is
    // no error.
    EXPECT_EQ(vxSaveData(file.c_str(), 0), 0);
    EXPECT_EQ(vxLoadData(file.c_str(), loaded), 0) << "that there are no rows is read like rows";
    for (const VX_HANDLE report : {plain, loaded, entry, fromMemory}) vxFree(report);
    std::filesystem::remove_all(folder);
}

// Older files have 8-bit texts. They contain each definition twice, as a text and compiled. Only the text is read.
TEST(StoredReports, canComeFromOlderVersions) {
    const auto put = [](Storage& to, std::u16string_view name, std::string_view text) {
        const auto bytes = std::as_bytes(std::span(text));
        to.createStream(name)->bytes.assign(bytes.begin(), bytes.end());
    };
    // Pads the name with zeros to 42 bytes and adds the number as two bytes, lowest first. With
    // the 4 bytes in front of the entries, the second one starts at byte 48.
    const auto entry = [](std::string name, char number) { return name.resize(42), name + number + '\0'; };
    const std::string definition = "release 9; table(column=(type=char(3) name=", path = testing::TempDir() + "old.vxr";
    Storage file(StorageFormat::compound);
    std::string info = "\x84\0\x5a\0"s;
    info.resize(132);
    put(file, u"FSInfo", info);
    put(file, u"object", "KVX1000");
    // The literal is split after \xdf because a hex escape takes in all hex digits that follow,
    // and the e of the name is one. The two bytes are ö and ß in Latin-1.
    put(file, u"source", definition + "gr\xf6\xdf" + R"(e dbname="a")))");
    const auto within = file.createStorage(u"vxstg");
    put(*within, u"vxlookup", "\2\0\0\0"s + entry("first", 1) + entry("l\xe4nder", 2));
    // An empty stream is enough for the compiled form.
    put(*within, u"object_2", "");
    put(*within, u"source_2", definition + R"(land dbname="a")))");
    ASSERT_TRUE(saveStorage(file, path));

    const std::u16string name(fromUtf8(path).view());
    // The lookup turns länder into the number 2, and this leads to source_2. The capital L shows
    // that the search ignores case, for the 8-bit name as well.
    const VX_HANDLE report = vxLoadFile(name.c_str(), nullptr), child = vxLoadVX(report, u"L\u00e4nder");
    ASSERT_TRUE(report);
    ASSERT_TRUE(child);
    const auto columnOf = [](VX_HANDLE of) { return std::u16string(vxDescribe(of, u"#1.name")); };
    EXPECT_EQ(columnOf(report), u"gr\u00f6\u00dfe");
    EXPECT_EQ(columnOf(child), u"land");
    // The name is in the lookup with the number 1, but there is no source_1, so nothing can be
    // loaded.
    EXPECT_FALSE(vxLoadVX(report, u"first"));
    EXPECT_FALSE(vxLoadVX(child, u"none"));
    for (const VX_HANDLE each : {report, child}) vxFree(each);
    std::filesystem::remove(path);
}

// If the program gives a width and a height, the picture has this size. Otherwise it is as large as all rows, or as a
// chart needs to be.
TEST(MetafilePictures, haveTheRequestedSizeOrFitTheReport) {
    constexpr std::u16string_view bands = u"detail(height=20) header(height=0) summary(height=0) footer(height=0)",
                                  table = uR"(table(column=(type=long name=n dbname="n")) data(1, 2, 3))";
    // A width without a height is ignored: asked for 800 and 0, the first picture is 508 by 61,
    // from a column 500 wide and 3 rows of 20 pixels. The second has both sizes and gets them. A
    // column 40000 wide gives no picture. The chart becomes far wider than its width of 9.
    const struct {
        std::u16string_view settings, objects;
        // The requested size in pixels; 0 if any size will do. Then the size of the picture; 0 if there is no picture.
        int asked[2], width, height;
    } cases[] = {
        {u"", uR"(column(band=detail id=1 x="0" y="0" width="500" height="18"))", {800, 0}, 508, 61},
        {u"", uR"(column(band=detail id=1 x="0" y="0" width="500" height="18"))", {800, 100}, 800, 100},
        {u"", uR"(column(band=detail id=1 x="0" y="0" width="40000" height="18"))", {0, 0}, 0, 0},
        {u"processing=3",
         uR"(graph(band=background x="0" y="0" height="300" width="9" graphtype="7" sizetodisplay=1)"
         uR"( category="n" values="n"))",
         {0, 0},
         808,
         300},
    };
    for (const auto& [settings, objects, asked, width, height] : cases) {
        const std::u16string definition = u"release 10; orvex(units=1 " + std::u16string(settings) + u") " +
                                          std::u16string(bands) + std::u16string(table) + std::u16string(objects);
        const VX_HANDLE report = vxCompile(definition.c_str(), nullptr, nullptr, nullptr);
        vxInstanceInit(report);
        VX_METAFILE_PICTURE* const picture = vxMetaFile(report, asked[0], asked[1]);
        EXPECT_EQ(picture != nullptr, width > 0);
        if (picture) {
            // 8 is MM_ANISOTROPIC of Windows. With it, the sizes are in hundredths of a
            // millimetre: an inch has 2540 of them and 96 pixels. The division drops the rest, so
            // 508 pixels become 13440 and 61 become 1613.
            EXPECT_EQ(picture->mappingMode, 8);
            EXPECT_EQ(picture->width, width * 2540 / 96);
            EXPECT_EQ(picture->height, height * 2540 / 96);
            vxFreeBlob(report, picture);
        }
        vxFree(report);
    }
}

TEST(Storages, areReadAndWrittenByPrograms) {
    VX_STORAGE *storage = nullptr, *within = nullptr, *opened = nullptr;
    // Without a name, the storage chooses one itself. Stat() tells it, and the copy in name is
    // needed after the release.
    ASSERT_EQ(KRStgCreateDocfile(nullptr, 0, 0, &storage), 0u);
    VX_STORAGE_INFO info;
    storage->table->Stat(storage, &info, 0);
    const std::u16string name = info.name;
    EXPECT_EQ(std::filesystem::path(name).filename().string().substr(0, 3), "vxe");
    EXPECT_EQ(storage->table->CreateStorage(storage, u"a", 0, 0, 0, &within), 0u);
    VX_STREAM* stream = nullptr;
    EXPECT_EQ(within->table->CreateStream(within, u"s", 0, 0, 0, &stream), 0u);
    EXPECT_EQ(stream->table->Write(stream, "abcdef", 6, nullptr), 0u);
    stream->table->Release(stream);
    // The inner storage can't be committed on its own. Its stream gets into the file with the
    // commit of the outer one below.
    EXPECT_EQ(within->table->Commit(within, 0), VX_STG_FAILED);
    within->table->Release(within);
    EXPECT_EQ(storage->table->Commit(storage, 0), 0u);
    EXPECT_EQ(storage->table->Release(storage), 0u);

    ASSERT_EQ(KRStgOpenStorage(name.c_str(), nullptr, 0, nullptr, 0, &opened), 0u);
    // The stream lies within a, and the search doesn't go down into inner storages. The next line
    // finds a as A, so names ignore case.
    EXPECT_EQ(opened->table->OpenStream(opened, u"s", nullptr, 0, 0, &stream), VX_STG_NOT_FOUND);
    EXPECT_EQ(opened->table->OpenStorage(opened, u"A", nullptr, 0, nullptr, 0, &within), 0u);
    // The second reader continues where the first one stopped.
    std::string read;
    // The position outlives the stream object, which is released in each round. The second round
    // asks for 9 bytes, gets the 4 that are left and still succeeds, so count tells how much of
    // part is filled.
    for (const int size : {2, 9}) {
        ASSERT_EQ(within->table->OpenStream(within, u"s", nullptr, 0, 0, &stream), 0u);
        char part[9];
        std::uint32_t count = 0;
        EXPECT_EQ(stream->table->Read(stream, part, std::uint32_t(size), &count), 0u);
        read += std::string(part, count) + "|";
        stream->table->Release(stream);
    }
    EXPECT_EQ(read, "ab|cdef|");
    within->table->Release(within);
    opened->table->Release(opened);
    std::filesystem::remove(name);
    // At this point, opened still has the address of the released storage. The failed call must
    // overwrite it with null.
    EXPECT_EQ(KRStgOpenStorage(name.c_str(), nullptr, 0, nullptr, 0, &opened), VX_STG_FAILED);
    EXPECT_FALSE(opened);
}

// A C program can't catch exceptions, so the functions of a storage return errors.
TEST(Storages, failIfAnotherProgramHasChangedTheirFile) {
    const std::string path = testing::TempDir() + "written_into.vxr";
    Storage file(StorageFormat::portable);
    // The stream is larger than what is left of the file after resize_file() below, so its bytes
    // can't all be there.
    file.createStream(u"s")->bytes.resize(200'000);
    ASSERT_TRUE(saveStorage(file, path));
    VX_STORAGE *opened = nullptr, *copy = nullptr;
    ASSERT_EQ(KRStgOpenStorage(fromUtf8(path).c_str(), nullptr, 0, nullptr, 0, &opened), 0u);
    ASSERT_EQ(vxStgCreateInMemory(nullptr, 0, 0, &copy), 0);
    // The storage is already open, so the loss shows up in the later calls that need the bytes.
    std::filesystem::resize_file(path, 100'000);
    VX_STREAM* stream = nullptr;
    EXPECT_EQ(opened->table->OpenStream(opened, u"s", nullptr, 0, 0, &stream), VX_STG_FAILED);
    EXPECT_EQ(opened->table->CopyTo(opened, 0, nullptr, nullptr, copy), VX_STG_FAILED);
    EXPECT_EQ(opened->table->Commit(opened, 0), VX_STG_FAILED);
    for (VX_STORAGE* const each : {opened, copy}) each->table->Release(each);
    std::filesystem::remove(path);
}

TEST(Storages, canBeKeptInMemory) {
    // The report is here because vxStgSaveToMemory() and vxFreeBlob() take one. It must live until
    // bytes is freed.
    const VX_HANDLE report =
        vxCompile(uR"(release 10; table(column=(type=long name=a dbname="a")))", nullptr, nullptr, nullptr);
    VX_STORAGE *storage = nullptr, *within = nullptr, *read = nullptr;
    ASSERT_EQ(vxStgCreateInMemory(u"mine", 0, 0, &storage), 0);
    VX_STORAGE_INFO info;
    storage->table->Stat(storage, &info, 0);
    EXPECT_EQ(std::u16string(info.name), u"mine");
    EXPECT_EQ(storage->table->Commit(storage, 0), VX_STG_NOT_IMPLEMENTED);
    storage->table->CreateStorage(storage, u"a", 0, 0, 0, &within);
    // A start value other than 0 shows that the failing call sets length itself.
    int length = 7;
    EXPECT_EQ(vxStgSaveToMemory(within, report, &length), nullptr) << "only a whole one";
    EXPECT_EQ(length, 0);
    within->table->Release(within);

    // These bytes are separate from the storage and stay usable after its release.
    void* const bytes = vxStgSaveToMemory(storage, report, &length);
    storage->table->Release(storage);
    ASSERT_EQ(vxStgOpenFromMemory(bytes, length, nullptr, 0, nullptr, 0, &read), 0);
    EXPECT_EQ(read->table->OpenStorage(read, u"a", nullptr, 0, nullptr, 0, &within), 0u);
    within->table->Release(within);
    read->table->Release(read);
    // 20 bytes are too few for a storage. The result is negative, and read no longer points to the
    // released one.
    EXPECT_LT(vxStgOpenFromMemory(bytes, 20, nullptr, 0, nullptr, 0, &read), 0);
    EXPECT_FALSE(read);
    EXPECT_EQ(vxFreeBlob(report, bytes), 0);
    vxFree(report);
}

}  // namespace
