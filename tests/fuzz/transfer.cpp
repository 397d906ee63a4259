// Fuzz test: any bytes are applied to a report as changes, or imported as a file. Whatever they contain, the report can
// afterwards send its own changes, and an empty report can apply the changes that were sent.
#include "engine/data/changes/changes.h"
#include "engine/data/data.h"
#include "engine/edit/import.h"
#include "engine/model/life.h"
#include "orvex/report.h"
#include "platform/text/unicode.h"

#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <random>
#include <string>

// Brings arbitrary bytes into a report, either through an imported file or as a blob of changes,
// and then passes the report's own changes to a second, empty report. The first byte selects the
// way in and, for files, the format. The receiver must accept the changes and may not end up with
// more rows than the sender. The mutator supplies a valid blob from time to time, because random
// bytes would hardly get past the first checks of its format.
extern "C" std::size_t LLVMFuzzerMutate(std::uint8_t* data, std::size_t size, std::size_t maxSize);

namespace {

// The filter hides rows whose stock is 7, so rows have to be counted in two buffers. The template
// serves the import of XML as well as the export.
constexpr const char16_t* definition =
    uR"(release 10; table(column=(type=char(10) name=fruit dbname="fruit") column=(type=long name=stock )"
    u"dbname=\"stock\""
    uR"( validation="stock > 2 or gettext() <> '1'") column=(type=decimal(2) name=price dbname="price"))"
    uR"( column=(type=date name=since dbname="since") update="fruits" sort="stock A" filter="stock <> 7"))"
    uR"( export.xml(template=(name="a" xml="<l><h>price</h><r __krband='detail' a='stock'><n>fruit</n><m __krband=)"
    uR"('detail'><o>since</o></m></r><t/></l>")) import.xml(usetemplate="a"))";

// Gives a new report without rows. The caller has to end it with destroyInstance().
VX_INSTANCE& open() {
    VX_INSTANCE& report = *findInstance(vxCompile(definition, nullptr, nullptr, nullptr));
    vxInstanceInit(report.handle);
    return report;
}

void require(bool holds) {
    if (!holds) std::abort();
}

void importFile(VX_INSTANCE& report, std::span<const std::uint8_t> bytes, ImportFormat format) {
    // One file serves all inputs of this process. mkstemp() gives it a name of its own, so that
    // several processes can run side by side.
    static const std::string path = [] {
        char name[] = "/tmp/orvex-fuzz-XXXXXX";
        require(mkstemp(name) >= 0);
        return std::string(name);
    }();
    std::FILE* const file = std::fopen(path.c_str(), "wb");
    std::fwrite(bytes.data(), 1, bytes.size(), file);
    // Closing writes out what is still buffered, so it must come before the import reads the file.
    std::fclose(file);
    vxImportData(report, {{ImportSource::file, format, fromUtf8(path)}, {}});
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    if (size == 0) return 0;
    const std::span<const std::uint8_t> rest(data + 1, size - 1);
    VX_INSTANCE& report = open();
    // For example, 10 leaves 2 and imports a file in format 2, while 13 leaves 5 and applies
    // changes.
    if (data[0] % 8 < 4)
        importFile(report, rest, static_cast<ImportFormat>(data[0] % 4));
    else
        std::ignore = takeChanges(report, std::as_bytes(rest));
    // Filtered rows are counted on both sides, since a row with a stock of 7 is sent although it
    // is hidden.
    const int rows = report.rows.set->count() + report.rows.set->count(RowBuffer::filtered);
    const Changes changes = changesToSend(report);
    VX_INSTANCE& other = open();
    if (changes.rows > 0) require(takeChanges(other, changes.blob) == Status::ok);
    require(other.rows.set->count() + other.rows.set->count(RowBuffer::filtered) <= rows);
    destroyInstance(other);
    destroyInstance(report);
    return 0;
}

// Sometimes replaces the input by the changes of a report with two rows, and damages some of their bytes.
extern "C" std::size_t LLVMFuzzerCustomMutator(std::uint8_t* data, std::size_t size, std::size_t maxSize,
                                               unsigned seed) {
    static const std::vector<std::byte> known = [] {
        VX_INSTANCE& report = open();
        // The second line ends after its stock, so the blob also covers a row with missing values.
        // Its stock of 7 puts it among the filtered rows.
        vxImportData(report, {{ImportSource::text, ImportFormat::csv, u"Apple,3,1.5,1/31/2007\nPlum,7"}, {}});
        const Changes changes = changesToSend(report);
        destroyInstance(report);
        return changes.blob;
    }();
    std::minstd_rand random(seed);
    if (random() % 8 != 0 || known.size() + 1 > maxSize) return LLVMFuzzerMutate(data, size, maxSize);
    // 4 selects the changes in the test above. The mutation that follows may alter this byte too
    // and so turn the blob into a file.
    data[0] = 4;
    std::memcpy(data + 1, known.data(), known.size());
    return LLVMFuzzerMutate(data, known.size() + 1, maxSize);
}
