// Stored reports can be damaged, or come from unknown programs. Whatever their bytes are, they must be refused, or give
// a report that can be used.
#include "orvex/properties.h"
#include "orvex/report.h"
#include "orvex/rows.h"
#include "orvex/storage.h"
#include "platform/storages/storage.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstring>
#include <random>

namespace {

using Bytes = std::vector<std::byte>;

// Three rows of four columns, with nulls, plus a sort, a filter, arguments, a group, expressions
// and a graph, so that damage can hit many kinds of stored content. The color needs an ordinary
// literal, because \t must become a real tab there. The graph needs the delimiter `_(`, because
// its text contains `)"`, which would end a plain raw string.
constexpr const char16_t* definition =
    u"release 10; orvex(units=1) header(height=20) detail(height=30) summary(height=20)"
    uR"(table(column=(type=char(9) key=yes update=yes name=a dbname="a") column=(type=long name=b dbname="b"))"
    u" column=(type=decimal(2) name=c dbname=\"c\") column=(type=datetime name=d dbname=\"d\") sort=\"b D\""
    uR"( filter="b < 90" arguments=(("who", string), ("many", numberlist))))"
    uR"(data("x", 1, 1.5, 2024-01-31 10:11:12, "y", 2, null, null, "z", 99, 1, null))"
    uR"(group(level=1 by=("a") header.height=20 trailer.height=20))"
    uR"(column(name=a band=detail id=1 x="0" y="0" width="60" height="18"))"
    uR"(column(name=b band=detail id=2 x="60" y="0" width="60" height="18" editmask.mask="###"))"
    u"compute(band=trailer.1 expression=\"sum(b for group 1 distinct a) + count(c for all)\" x=\"0\" y=\"0\""
    uR"( width="60" height="18"))"
    u"compute(band=detail expression=\"case(b when 1, 2 to 3 then 'a' when is > 5 then 'b' else string(c, '0.0'))\""
    u" color=\"0\tif(b > 1, 255, 0)\" x=\"120\" y=\"0\" width=\"60\" height=\"18\")"
    uR"_(graph(name=chart band=summary category="a" values="sum(b for graph)" x="0" y="0" width="90" )_"
    uR"(height="20"))";

// Walks nested storages depth first and collects their streams in one flat list, so that the test
// can pick one at random, however deep it lies.
void gather(const Storage& storage, std::vector<std::shared_ptr<Stream>>& streams) {
    for (const Storage::Element& element : storage.elements())
        if (element.storage)
            gather(*element.storage, streams);
        else
            streams.push_back(storage.stream(element.name));
}

// Damages the bytes: cuts off the end, or writes another byte, length or count.
void damage(Bytes& bytes, std::mt19937& random) {
    // The limits of signed and unsigned numbers of 16 and 32 bits, where lengths and counts are
    // most likely to overflow or turn negative.
    static constexpr std::uint32_t numbers[] = {0, 1, 0x7FFF, 0xFFFF, 0x10000, 0x7FFFFFFF, 0x80000000, 0xFFFFFFFF};
    // Without this, the remainder below would divide by zero. An empty stream stays as it is.
    if (bytes.empty()) return;
    const std::size_t place = random() % bytes.size();
    // Of eight kinds, 0 cuts the stream at `place`, 1 and 2 replace one byte, 3 and 4 write two
    // bytes of a number, and 5 to 7 write four. The copy stops at the end of the stream: at place
    // 9 of 10 bytes, one byte is written.
    if (const auto kind = random() % 8; kind == 0)
        bytes.resize(place);
    else if (kind < 3)
        bytes[place] = static_cast<std::byte>(random());
    else
        std::memcpy(&bytes[place], &numbers[random() % std::size(numbers)],
                    std::min<std::size_t>(bytes.size() - place, kind < 5 ? 2 : 4));
}

// Makes the report read its stored parts by describing, drawing, sorting, filtering and changing
// rows. No result is checked, because damaged content may give any of them; the calls just have to
// return.
void workWith(VX_HANDLE report) {
    for (const char16_t* request : {u"orvex.data", u"orvex.syntax", u"orvex.data.html"})
        vxStgFree(report, vxDescribe(report, request));
    vxFreeBlob(report, vxMetaFile(report, 300, 300));
    vxOpSort(report);
    vxOpFilter(report);
    vxOpDeleteRow(report, vxOpInsertRow(report, 0, 0));
}

}  // namespace

TEST(DamagedReports, areRefusedOrCanBeUsed) {
    const VX_HANDLE report = vxCompile(definition, nullptr, nullptr, nullptr);
    vxInstanceInit(report);
    void* blob = nullptr;
    int count = 0;
    const int length = vxGetFullState(report, &blob, &count);
    const auto* const begin = static_cast<const std::byte*>(blob);
    // Copied before the blob and its report are freed, since each round reads these bytes again.
    const Bytes whole(begin, begin + length);
    vxFreeBlob(report, blob);
    vxFree(report);

    int opened = 0;
    constexpr int rounds = 400;
    for (int seed = 0; seed < rounds; ++seed) {
        SCOPED_TRACE(seed);
        // The seed is the number of the round, so a failure that is reported with this number can
        // be repeated exactly.
        std::mt19937 random(static_cast<unsigned>(seed));
        const std::shared_ptr<Storage> storage = readStorage(whole);
        std::vector<std::shared_ptr<Stream>> streams;
        gather(*storage, streams);
        // The damage is done inside a stream and the storage is then written anew, so its outer
        // structure is intact and the damaged bytes reach the code that reads the report.
        damage(streams[random() % streams.size()]->bytes, random);
        const Bytes bytes = storageBytes(*storage);
        VX_STORAGE* rows = nullptr;
        VX_HANDLE copy = 0;
        vxSetFullState(0, bytes.data(), nullptr, static_cast<int>(bytes.size()), &rows, &copy);
        // A handle of 0 means that the report was refused, which is a valid result. The rows are
        // released below in both cases.
        if (copy) {
            ++opened;
            vxInstanceInit(copy);
            if (rows) vxLoadDataStorage(rows, copy, 1);
            workWith(copy);
            vxFree(copy);
        }
        if (rows) rows->table->Release(rows);
    }
    // At least 201 of the 400 rounds must give a report. Otherwise the test could pass by refusing
    // nearly everything, and workWith would hardly run.
    EXPECT_GT(opened, rounds / 2);
}
