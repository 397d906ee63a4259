// Rows as bytes: the exact form of a stream, older forms, and what becomes of damaged ones.
#include "orvex/rows.h"
#include "engine/api/library.h"
#include "engine/compiler/compile.h"
#include "engine/data/data.h"
#include "engine/expr/value_text.h"
#include "engine/layout/viewport.h"
#include "engine/model/life.h"
#include "engine/storage/data_stream.h"
#include "engine/storage/storage.h"
#include "engine/window/window.h"
#include "orvex/changes.h"
#include "orvex/control.h"
#include "orvex/items.h"
#include "orvex/methods.h"
#include "orvex/report.h"
#include "orvex/save.h"
#include "orvex/storage.h"
#include "orvex/testing.h"
#include "orvex/windows.h"
#include "platform/text/unicode.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <stdexcept>
#include <string>

namespace {

using namespace std::string_literals;

// A report that ends with the test
class Report {
public:
    explicit Report(std::u16string_view table, std::u16string_view rest = u"") {
        const std::u16string text = u"release 10; table(" + std::u16string(table) + u")" + std::u16string(rest);
        CompiledReport compiled = vxCompileText(text);
        if (!compiled.instance) throw std::runtime_error(toUtf8(compiled.error));
        instance_ = &bringToLife(std::move(compiled.instance));
        startWithoutWindow(*instance_);
    }
    ~Report() { destroyInstance(*instance_); }
    Report(const Report&) = delete;
    Report& operator=(const Report&) = delete;

    VX_INSTANCE& operator*() const { return *instance_; }
    RowSet& rows() const { return *instance_->rows.set; }
    Value value(int position, int column) const {
        return rows().value(rows().rows()[static_cast<std::size_t>(position)], column);
    }

private:
    VX_INSTANCE* instance_;
};

constexpr std::u16string_view twoColumns =
    u"column=(type=char(3) name=ab dbname=\"ab\") column=(type=long name=n dbname=\"n\")";

std::string hex(std::span<const std::byte> bytes) {
    std::string text;
    for (const std::byte byte : bytes) {
        char digits[3];
        std::snprintf(digits, sizeof digits, "%02x", std::to_integer<unsigned>(byte));
        text += digits;
    }
    return text;
}

TEST(StoredRows, haveAnExactForm) {
    const Report report(twoColumns, u"data(\"x\", 7, null, null, \"\", -1)");
    const std::vector<std::byte> stream = vxWriteDataStream(*report, {});
    constexpr std::size_t head = 12, description = 530;
    const std::span all(stream);
    EXPECT_EQ(hex(all.first(head)),
              "444154313030"  // DAT100
              "0000"
              "03000000");
    const auto row = all.subspan(head, description), ab = all.subspan(head + description, description);
    EXPECT_EQ(hex(row.subspan(524)),
              "1a000000"
              "1000");
    EXPECT_EQ(hex(ab.first(6)), "610062000000");
    EXPECT_EQ(hex(ab.subspan(524)),
              "04000000"
              "0100");
    EXPECT_EQ(hex(all.subspan(head + 3 * description)),
              "03000000"
              "ffffffff"
              "04000000"
              "78000000"
              "04000000"
              "07000000"
              "ffffffff"
              "ffffffff"
              "ffffffff"
              "ffffffff"
              "02000000"
              "0000"
              "04000000"
              "ffffffff");
}

TEST(StoredRows, keepEveryTypeOfValue) {
    constexpr std::u16string_view columns =
        u"column=(type=char(9) name=a dbname=\"a\") column=(type=number name=b dbname=\"b\")"
        u" column=(type=datetime name=c dbname=\"c\") column=(type=date name=d dbname=\"d\")"
        u" column=(type=time name=e dbname=\"e\") column=(type=timestamp name=f dbname=\"f\")"
        u" column=(type=decimal(3) name=g dbname=\"g\") column=(type=real name=h dbname=\"h\")"
        u" column=(type=long name=i dbname=\"i\") column=(type=ulong name=j dbname=\"j\")"
        u" column=(type=blob name=k dbname=\"k\") column=(compute=\"b * 2\" name=l)";
    constexpr std::u16string_view object =
        u"tableblob(name=doc band=detail id=11 x=\"1\" y=\"1\" width=\"9\" height=\"9\" table=\"t\" keyclause=\"k\""
        u" clientname=\"'c'\" oleclass=\"o\")";
    const Report from(columns, object), to(columns, object);
    const VX_DATETIME moment = {0, 103, 0, 31, 10, 20, 30, 0};
    const Value values[] = {Text(u"a\u00df"), 1.5, moment, moment, moment, Text(u"0000A1"), 1.125, 2.5, -3.0, 4e9};
    const RowId row = from.rows().append();
    for (int column = 1; column <= 10; ++column) from.rows().store(row, column, values[column - 1]);
    auto document = std::make_shared<StoredBlocks>();
    document->blocks = {std::vector<std::byte>(5, std::byte{7})};
    from.rows().setLargeObject(row, 11, document);

    vxReadDataStream(*to, vxWriteDataStream(*from, {}), {});
    ASSERT_EQ(to.rows().count(), 1);
    for (int column = 1; column <= 12; ++column) {
        const ColumnType type = from.rows().type(column);
        EXPECT_EQ(isNull(from.value(0, column)), isNull(to.value(0, column))) << column;
        EXPECT_EQ(vxValueToPlainText(from.value(0, column), type), vxValueToPlainText(to.value(0, column), type));
    }
    const auto read = std::dynamic_pointer_cast<StoredBlocks>(to.rows().largeObject(to.rows().rows()[0], 11));
    ASSERT_TRUE(read);
    EXPECT_EQ(read->blocks, document->blocks);
}

// Names do not matter, types and lengths do.
TEST(StoredRows, mustSuitTheColumns) {
    const Report from(twoColumns, u"data(\"x\", 7)");
    const std::vector<std::byte> stream = vxWriteDataStream(*from, {});
    const struct {
        std::u16string_view columns;
        bool suits;
    } cases[] = {
        {u"column=(type=char(3) name=other dbname=\"\") column=(type=long name=names dbname=\"\")", true},
        {u"column=(type=char(4) name=ab dbname=\"\") column=(type=long name=n dbname=\"\")", false},
        {u"column=(type=char(3) name=ab dbname=\"\") column=(type=ulong name=n dbname=\"\")", false},
        {u"column=(type=char(3) name=ab dbname=\"\")", false},
    };
    for (const auto& [columns, suits] : cases) {
        const Report to(columns);
        if (suits)
            EXPECT_NO_THROW(vxReadDataStream(*to, stream, {}));
        else
            EXPECT_THROW(vxReadDataStream(*to, stream, {}), BytesMissing);
    }
}

TEST(StoredRows, areRefusedWhenTheyAreCutShort) {
    const Report from(twoColumns, u"data(\"x\", 7, \"abc\", 8)");
    const std::vector<std::byte> stream = vxWriteDataStream(*from, {.hasStatus = true});
    for (std::size_t size = 0; size < stream.size(); size += size < 1500 ? 50 : 1) {
        const Report to(twoColumns);
        EXPECT_THROW(vxReadDataStream(*to, std::span(stream).first(size), {.hasStatus = true}), BytesMissing) << size;
    }
}

// Numbers in the other order, texts of 8 bits, short descriptions
TEST(StoredRows, comeFromOlderVersions) {
    const std::string number(1, '\0'), rowType = "\x10\0"s;
    const auto named = [](std::string name, std::size_t size) { return name.resize(size), name; };
    const std::string stream = "DAT080\1\0"s + "\0\0\0\3"s                 //
                               + named("", 41) + "\0\0\0\x1a"s + rowType   //
                               + named("ab", 41) + "\0\0\0\4"s + "\1\0"s   //
                               + named("n", 41) + "\0\0\0\4"s + "\x0c\0"s  //
                               + "\0\0\0\1"s + "\xff\xff\xff\xff"          //
                               + "\0\0\0\3"s + "\xe4u\0"s + "\0\0\0\4"s + "\0\0\1\2"s;
    Storage file(StorageFormat::compound);
    const auto bytes = std::as_bytes(std::span(stream));
    file.createStream(u"data")->bytes.assign(bytes.begin(), bytes.end());
    const Report report(twoColumns);
    ASSERT_EQ(loadStoredRows(*report, file, RowState::values), 0);
    ASSERT_EQ(report.rows().count(), 1);
    EXPECT_EQ(std::get<Text>(report.value(0, 1)), u"\u00e4u");
    EXPECT_EQ(std::get<double>(report.value(0, 2)), 258);
    EXPECT_EQ(dataStreamVersion(bytes), 80);
}

// Full state

// Everything that waits for an update waits in the other process, too.
TEST(FullState, goesOnElsewhere) {
    Report report(
        u"column=(type=char(3) key=yes update=yes name=ab dbname=\"ab\") column=(type=long update=yes name=n"
        u" dbname=\"n\") update=\"t\"",
        u"data(\"a\", 1, \"b\", 2, \"c\", 3)");
    vxRowSetItemValue(*report, 0, 2, 5.0);
    vxDeleteRow(*report, 2);
    vxInsertRow(*report, 0);

    VX_METHODS* const methods = CreateSemanticFunctions();
    void* blob = nullptr;
    int rowCount = 0;
    std::intptr_t length = 0, result = 0;
    ASSERT_EQ(methods->table->GetFullState(methods, (*report).handle, &blob, &rowCount, &length), 1);
    EXPECT_EQ(rowCount, 3);
    ASSERT_GT(length, 100);

    const struct {
        VX_HANDLE old;
        int result;
    } cases[] = {{(*report).handle, 1}, {0, 3}};
    for (const auto& [old, expected] : cases) {
        void* storage = nullptr;
        VX_HANDLE copy = 0;
        ASSERT_EQ(methods->table->SetFullState(methods, old, blob, int(length), &storage, &copy, &result), 1);
        EXPECT_EQ(result, expected);
        ASSERT_TRUE(copy);
        auto* const rows = static_cast<VX_STORAGE*>(storage);
        EXPECT_EQ(vxInstanceInit(copy), 1);
        EXPECT_EQ(vxLoadDataStorage(rows, copy, 1), 0);
        rows->table->Release(rows);
        EXPECT_EQ(vxOpRowCount(copy), 3);
        EXPECT_EQ(vxOpDeletedCount(copy), 1);
        EXPECT_EQ(vxOpModifiedCount(copy), vxOpModifiedCount((*report).handle));
        vxFree(copy);
    }
    EXPECT_EQ(vxFreeBlob(0, blob), -5);
    EXPECT_EQ(vxFreeBlob((*report).handle, blob), 0);
    VX_HANDLE none = 0;
    EXPECT_EQ(methods->table->SetFullState(methods, 0, "no state", 8, &blob, &none, &result), 1);
    EXPECT_EQ(result, -1);
}

// What is changed there comes back to the rows that it was made from.
TEST(FullState, sendsItsChangesBack) {
    Report report(
        u"column=(type=long key=yes update=yes name=id dbname=\"id\") column=(type=char(9) update=yes name=a"
        u" dbname=\"a\") update=\"t\" filter=\"id < 9\"",
        u"data(1, \"a\", 9, \"hidden\", 2, \"b\", 3, \"c\")");
    VX_STORAGE* storage = nullptr;
    VX_HANDLE copy = 0;
    void* blob = nullptr;
    int count = 0;
    const int length = vxGetFullState((*report).handle, &blob, &count);
    ASSERT_EQ(vxSetFullState(0, blob, nullptr, length, &storage, &copy), 3);
    vxFreeBlob((*report).handle, blob);
    vxInstanceInit(copy);
    ASSERT_EQ(vxLoadDataStorage(storage, copy, 1), 0);
    storage->table->Release(storage);
    EXPECT_EQ(vxGetChanges(copy, &blob, &count), -1);

    vxSetItemString(copy, 2, 2, u"B");
    vxOpDeleteRow(copy, 1);
    const int added = vxOpInsertRow(copy, 0, 0), id = 4;
    vxSetItemLong(copy, added, 1, &id);
    const int changed = vxGetChanges(copy, &blob, &count);
    EXPECT_EQ(count, 3);
    EXPECT_EQ(vxSetChanges((*report).handle, blob, changed), 0);
    vxFreeBlob(copy, blob);
    vxFree(copy);
    std::string rows;
    for (int row = 0; row < report.rows().count(); ++row)
        rows += toUtf8(vxValueToPlainText(report.value(row, 1), ColumnType::wholeNumber)) +
                toUtf8(vxValueToPlainText(report.value(row, 2), ColumnType::text)) + " ";
    EXPECT_EQ(rows, "2B 3c 4 ");
    EXPECT_EQ(report.rows().count(RowBuffer::deleted), 1);
    EXPECT_EQ(report.rows().count(RowBuffer::filtered), 1);
}

// The report on the screen is exchanged for its new self: at its place, between its neighbours, scrolled as before.
TEST(FullState, takesThePlaceOfAReport) {
    orvexStandAlone();
    constexpr unsigned child = 0x40000000, visible = 0x10000000;
    const VX_HANDLE frame = vxMakeWindow(u"", 400, 300, vxDefaultProcedure);
    std::u16string definition =
        u"release 10; orvex(units=1) detail(height=20) table(column=(type=long name=n"
        u" dbname=\"n\")) column(band=detail id=1 x=\"0\" y=\"0\" width=\"50\" height=\"18\") data(0";
    for (int row = 1; row < 100; ++row) definition += u", " + std::u16string(fromUtf8(std::to_string(row)).view());
    definition += u")";
    const auto show = [&](int id) {
        const VX_HANDLE report = vxCompile(definition.c_str(), nullptr, nullptr, nullptr);
        return vxCreateWindow(u"", u"", child | visible, 10 * id, 20, 100, 80, frame, id, nullptr, report);
    };
    const VX_HANDLE below = show(1), old = show(2), above = show(3);
    scrollBy(*reportIn(old), 400);
    void *blob = nullptr, *storage = nullptr;
    int count = 0;
    const int length = vxGetFullState(old, &blob, &count);
    VX_METHODS* const methods = CreateSemanticFunctions();
    VX_HANDLE report = 0, window = 0;
    std::intptr_t result = 0;
    EXPECT_EQ(methods->table->CreateFromFullState(methods, vxGetProgram(old), 0, blob, length, 0, nullptr, nullptr,
                                                  nullptr, &storage, &report, &window, &result),
              1);
    EXPECT_EQ(result, 1);
    ASSERT_TRUE(window);
    EXPECT_EQ(vxGetProgram(window), report);
    EXPECT_EQ(vxOpRowCount(report), 100);
    EXPECT_EQ(windowRect(window), windowRect(old));
    EXPECT_EQ(idOf(window), 2);
    EXPECT_EQ(childrenOf(frame), (std::vector<WindowHandle>{below, old, window, above}));
    EXPECT_EQ(vxComputeVisibleRows(*reportIn(window)), vxComputeVisibleRows(*reportIn(old)));
    EXPECT_GT(vxComputeVisibleRows(*reportIn(window)).first, 10);
    static_cast<VX_STORAGE*>(storage)->table->Release(static_cast<VX_STORAGE*>(storage));
    vxFreeBlob(old, blob);
    vxDestroyWindow(frame);
}

// Nobody here understands the content of OLE objects, but it goes wherever its report goes.
TEST(StoredReports, keepWhatTheyDoNotUnderstand) {
    const std::filesystem::path folder = std::filesystem::path(testing::TempDir()) / "documents";
    std::filesystem::create_directories(folder);
    const std::u16string file(fromUtf8((folder / "first.vxr").string()).view()),
        copy(fromUtf8((folder / "copy.vxr").string()).view()), library(fromUtf8(folder.string()).view());
    const std::string content = "\3\0\0\0doc"s;
    const auto contentIn = [](const std::u16string& name) {
        const auto ole = openStorage(toUtf8(name))->storage(u"olestg");
        const auto stream = ole ? ole->stream(u"ole_2") : nullptr;
        return stream ? std::string(reinterpret_cast<const char*>(stream->bytes.data()), stream->bytes.size()) : "";
    };
    constexpr const char16_t* definition =
        u"release 10; table(column=(type=long name=n dbname=\"n\")) ole(band=detail name=o binaryindex=2 x=\"0\" "
        u"y=\"0\""
        u" width=\"9\" height=\"9\")";
    const VX_HANDLE plain = vxCompile(definition, nullptr, nullptr, nullptr);
    ASSERT_EQ(vxSaveFile(file.c_str(), definition, plain), 1);
    const auto root = openStorage(toUtf8(file));
    const auto bytes = std::as_bytes(std::span(content));
    root->storage(u"olestg")->createStream(u"ole_2")->bytes.assign(bytes.begin(), bytes.end());
    ASSERT_TRUE(saveStorage(*root, toUtf8(file)));

    const VX_HANDLE loaded = vxLoadFile(file.c_str(), nullptr);
    ASSERT_TRUE(loaded);
    vxInstanceInit(loaded);
    EXPECT_EQ(vxOpSaveAs(loaded, copy.c_str(), VX_SAVE_REPORT, 0), 0);
    EXPECT_EQ(contentIn(copy), content);

    EXPECT_EQ(vxSaveLibrary(loaded, library.c_str(), u"entry"), 1);
    const char16_t* const folders[] = {library.c_str()};
    const VX_HANDLE entry = vxLoadLibrary(folders, 1, u"entry", nullptr);
    ASSERT_EQ(vxSaveFile(copy.c_str(), definition, entry), 1);
    EXPECT_EQ(contentIn(copy), "");
    EXPECT_EQ(vxSaveOle(copy.c_str(), entry), 0);
    EXPECT_EQ(contentIn(copy), content);
    // Rows go from file to file without what is around them.
    EXPECT_EQ(vxSaveData(file.c_str(), loaded), 0);
    EXPECT_EQ(vxSaveDataCopy(file.c_str(), copy.c_str()), storageFailed);  // there are none
    EXPECT_EQ(vxGetVxrDataVersion(file.c_str()), 100);
    EXPECT_EQ(contentIn(file), content);
    for (const VX_HANDLE report : {plain, loaded, entry}) vxFree(report);
    std::filesystem::remove_all(folder);
}

// Storages as programs use them

TEST(Storages, areReadAndWrittenByPrograms) {
    VX_STORAGE *storage = nullptr, *within = nullptr, *opened = nullptr;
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
    EXPECT_EQ(within->table->Commit(within, 0), VX_STG_FAILED);
    within->table->Release(within);
    EXPECT_EQ(storage->table->Commit(storage, 0), 0u);
    EXPECT_EQ(storage->table->Release(storage), 0u);

    ASSERT_EQ(KRStgOpenStorage(name.c_str(), nullptr, 0, nullptr, 0, &opened), 0u);
    EXPECT_EQ(opened->table->OpenStream(opened, u"s", nullptr, 0, 0, &stream), VX_STG_NOT_FOUND);
    EXPECT_EQ(opened->table->OpenStorage(opened, u"A", nullptr, 0, nullptr, 0, &within), 0u);
    // What one reader has read, the next one does not read again.
    std::string read;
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
    EXPECT_EQ(KRStgOpenStorage(name.c_str(), nullptr, 0, nullptr, 0, &opened), VX_STG_FAILED);
    EXPECT_FALSE(opened);
}

}  // namespace
