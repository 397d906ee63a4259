// Data blobs, which contain the values that programs exchange. Other machines read them, so their format is fixed.
#include "orvex/data_blob.h"

#include <gtest/gtest.h>

#include <string>

namespace {

// Returns the whole content, including the head. The bytes are copied with their size, because
// they contain zeros, and before the iterator is released. The blob still belongs to the caller.
std::string bytesOf(VX_IMI_BLOB* blob) {
    VX_IMI_BLOB_ITER* const all = blob->table->ReadAll(blob);
    const void* bytes = nullptr;
    const std::uint32_t size = all->table->Length(all);
    EXPECT_EQ(all->table->GetBytes(all, &bytes, size), 0u);
    const std::string text(static_cast<const char*>(bytes), size);
    all->table->Release(all);
    return text;
}

TEST(DataBlobs, haveAFixedFormat) {
    VX_IMI_BLOB* const blob = vxNewDataBlob();
    // The length is given because the text begins with a zero, at which a plain literal would end.
    constexpr std::string_view head("\0\nMIBLOB\0\1", 10);
    EXPECT_EQ(bytesOf(blob), head);
    // The functions return the size of the blob after writing: the head has 10 bytes and a long 4,
    // which makes 14. The string adds a length of 4 bytes and four characters of 2 bytes, which
    // makes 26.
    EXPECT_EQ(vxBlobPutLong(blob, 1), 14u);
    EXPECT_EQ(vxBlobPutString(blob, u"abc"), 26u);
    vxBlobPutString(blob, nullptr);
    vxBlobPutNumber(blob, 1);
    vxBlobPutBool(blob, 7);
    EXPECT_EQ(vxBlobPutBlock(blob, "xy", 2), 45u);
    // Numbers have their highest byte first. The length of a string counts its final zero, so
    // "abc" has 4. A null string is the length -1 without characters, and the bool 7 is stored as
    // 1. Together these are 4 + 12 + 4 + 8 + 1 + 6 = 35 bytes.
    constexpr std::string_view values(
        "\0\0\0\1"
        "\0\0\0\4\0a\0b\0c\0\0"
        "\xff\xff\xff\xff"
        "\x3f\xf0\0\0\0\0\0\0"
        "\1"
        "\0\0\0\2xy",
        35);
    EXPECT_EQ(bytesOf(blob), std::string(head) + std::string(values));
    blob->table->Release(blob);

    // A blob without a function table and a null pointer must both be refused with 0, a size that
    // no blob with a head can have.
    VX_IMI_BLOB notOurs = {};
    for (VX_IMI_BLOB* const other : {&notOurs, static_cast<VX_IMI_BLOB*>(nullptr)}) {
        EXPECT_EQ(vxBlobPutLong(other, 1), 0u);
        EXPECT_EQ(vxBlobPutDecimal(other, nullptr), 0u);
    }
}

TEST(DataBlobs, returnTheValuesThatWereWritten) {
    VX_IMI_BLOB* const blob = vxNewDataBlob();
    VX_IMI_BLOB_ITER* cursor = blob->table->ReadValues(blob);
    std::uint8_t byte = 0;
    EXPECT_EQ(cursor->table->GetByte(cursor, &byte), VX_BLOB_E_END);
    const VX_DATETIME moment = {5, 107, 0, 31, 10, 20, 30, 0};
    const VX_DECIMAL price = {{250, 0, 0, 0, 0, 0, 0x200, 0}};
    vxBlobPutDateTime(blob, &moment);
    vxBlobPutDecimal(blob, &price);
    vxBlobPutString(blob, u"text");
    vxBlobPutByte(blob, 2);
    vxBlobPutShort(blob, 258);
    EXPECT_EQ(cursor->table->GetByte(cursor, &byte), VX_BLOB_E_END);  // the cursor was made before the blob had values
    cursor->table->Release(cursor);

    // Copy the bytes, as another program would receive them.
    const std::string sent = bytesOf(blob);
    VX_IMI_BLOB* const copy = vxNewDataBlob();
    // The sent bytes bring their own head, so the copy must take them as they are. Room gives the
    // memory to fill, and Advance then counts the filled bytes as content, so this order matters.
    copy->table->SetRaw(copy);
    sent.copy(static_cast<char*>(copy->table->Room(copy, std::uint32_t(sent.size()))), sent.size());
    copy->table->Advance(copy, std::uint32_t(sent.size()));
    cursor = copy->table->ReadValues(copy);
    vxBlobPutBytes(copy, sent.data(), std::uint32_t(sent.size()));  // the cursor still reads the earlier content
    VX_DATETIME readMoment = {};
    VX_DECIMAL readPrice = {};
    const char16_t* text = nullptr;
    // Starts at 1, so that the 0 expected below must come from GetBool, which reads the byte 2 as
    // false.
    int flag = 1;
    std::uint32_t number = 0;
    EXPECT_EQ(cursor->table->GetDateTime(cursor, &readMoment), 0u);
    EXPECT_EQ(readMoment.day, 31);
    EXPECT_EQ(cursor->table->GetDecimal(cursor, &readPrice), 0u);
    EXPECT_EQ(readPrice.word[0], 250);
    EXPECT_EQ(cursor->table->GetString(cursor, &text), 0u);
    EXPECT_EQ(std::u16string(text), u"text");
    EXPECT_EQ(cursor->table->GetBool(cursor, &flag), 0u);
    EXPECT_EQ(flag, 0);
    const std::uint32_t before = cursor->table->Position(cursor);
    // Just the two bytes of the short are left, but a long needs four. The failed read must not
    // move the cursor.
    EXPECT_EQ(cursor->table->GetLong(cursor, &number), VX_BLOB_E_END);
    EXPECT_EQ(cursor->table->Position(cursor), before);
    // The length itself is already outside the positions that Seek accepts.
    EXPECT_EQ(cursor->table->Seek(cursor, cursor->table->Length(cursor)), VX_BLOB_E_END);
    EXPECT_EQ(cursor->table->Rewind(cursor), 0u);
    // Rewind goes to the first value, behind the head of 10 bytes, and not to 0.
    EXPECT_EQ(cursor->table->Position(cursor), 10u);
    cursor->table->Release(cursor);
    copy->table->Release(copy);
    blob->table->Release(blob);
}

}  // namespace
