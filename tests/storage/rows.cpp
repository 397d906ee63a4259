// Rows as bytes: the exact form of a stream, older forms, and what becomes of damaged ones.
#include "orvex/rows.h"
#include "engine/api/library.h"
#include "engine/compiler/compile.h"
#include "engine/data/data.h"
#include "engine/expr/value_text.h"
#include "engine/model/life.h"
#include "engine/storage/data_stream.h"
#include "engine/storage/storage.h"
#include "orvex/changes.h"
#include "orvex/items.h"
#include "orvex/methods.h"
#include "orvex/report.h"
#include "orvex/storage.h"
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
    Report report(u"column=(type=long key=yes update=yes name=id dbname=\"id\") column=(type=char(9) update=yes name=a"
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
