// Fuzz test: any bytes are refused as a stored report or as stored rows, or can be stored and loaded again. The first
// byte of the input chooses what the other bytes are (see What).
#include "engine/api/storage/library.h"
#include "engine/compiler/compile.h"
#include "engine/data/data.h"
#include "engine/model/life.h"
#include "engine/storage/storage.h"
#include "known_texts.h"

#include <algorithm>
#include <vector>

namespace {

// Tests loading with whole files and with single streams of rows. The first byte, taken modulo the
// number of kinds, chooses the path: files are read, written and read again before a report is
// made from them, whereas rows are put into a stream of a new file and loaded into a new report.
// Both paths end in loadInto(), which saves and loads the rows once more. The order of the values
// matters: those up to portableFile are whole files, those above it are streams, and `kinds` is
// their count.
enum What : std::uint8_t { compoundFile, portableFile, rows, rowsWithState, oldRows, originals, kinds };

// Twelve values for four columns give three rows. The second one is all null, and the last one has
// 1 in d, which the filter does not accept.
constexpr const char16_t* definition =
    uR"(release 10; table(column=(type=char(3) name=a dbname="a") column=(type=datetime name=b dbname="b"))"
    uR"( column=(type=decimal(2) name=c dbname="c") column=(type=long name=d dbname="d") filter="d > 1"))"
    uR"(data("x", 2003-01-31 10:20:30, 1.25, 7, null, null, null, null, "yz", null, 3, 1))"
    uR"(column(name=a band=detail id=1 x="1" y="1" width="9" height="9"))";

// The report stays alive until destroyInstance() is called for it, which sampleOf() and loadInto()
// do.
VX_INSTANCE& newReport() {
    VX_INSTANCE& report = activateReport(compileText(definition).instance);
    startWithoutWindow(report);
    return report;
}

std::vector<std::byte> sampleOf(std::uint8_t what) {
    VX_INSTANCE& report = newReport();
    // Changes d in the first row from 7 to 8 before saving, so that this row has an original value
    // that differs from the current one.
    report.rows.set->edit(report.rows.set->rows()[0], 4, 8.0);
    Storage file(what == compoundFile ? StorageFormat::compound : StorageFormat::portable);
    vxSaveFullState(report, file, what == rowsWithState ? RowState::full : RowState::values);
    destroyInstance(report);
    if (what <= portableFile) return storageBytes(file);
    return file.stream(what == originals ? u"original_data" : u"data")->bytes;
}

// Ends the life of the report, so callers must not use it afterwards. The first loading may be
// refused, but whatever it leaves in the report must be loadable again if it can be saved.
void loadInto(VX_INSTANCE& report, const Storage& file, RowState state) {
    std::ignore = loadStoredRows(report, file, state);
    Storage saved(StorageFormat::portable);
    if (vxSaveDataStreams(report, saved, state) == Status::ok)
        require(loadStoredRows(report, saved, state) == Status::ok);
    destroyInstance(report);
}

}  // namespace

extern "C" std::size_t LLVMFuzzerCustomMutator(std::uint8_t* data, std::size_t size, std::size_t maxSize,
                                               unsigned seed) {
    std::minstd_rand random(seed);
    // Keeps the first byte, so that the other bytes are changed within their kind. About one time
    // in fifty, and for inputs of less than two bytes, a new sample replaces the input instead.
    if (size > 1 && random() % 50 != 0) return 1 + LLVMFuzzerMutate(data + 1, size - 1, maxSize - 1);
    const auto what = static_cast<std::uint8_t>(random() % kinds);
    const std::vector<std::byte> sample = sampleOf(what);
    if (sample.size() + 1 > maxSize) return LLVMFuzzerMutate(data, size, maxSize);
    data[0] = what;
    std::memcpy(data + 1, sample.data(), sample.size());
    return sample.size() + 1;
}

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    if (size == 0) return 0;
    const auto what = static_cast<std::uint8_t>(data[0] % kinds);
    const auto bytes = std::as_bytes(std::span(data + 1, size - 1));
    if (what > portableFile) {
        Storage file(StorageFormat::portable);
        const auto put = [&](const char16_t* name) {
            file.createStream(name)->bytes.assign(bytes.begin(), bytes.end());
        };
        if (what == originals) {
            // Original values are loaded together with current ones, so the stream of current rows
            // gets a valid sample and the input becomes the other stream.
            const auto sample = sampleOf(rows);
            file.createStream(u"data")->bytes = sample;
            put(u"original_data");
        } else {
            put(u"data");
        }
        // The added bytes are zero. This stream is all that distinguishes oldRows from rows, whose
        // samples are made in the same way.
        if (what == oldRows) file.createStream(u"FSInfo")->bytes.resize(132);
        loadInto(newReport(), file, what == rowsWithState ? RowState::full : RowState::values);
        return 0;
    }
    const std::shared_ptr<Storage> file = readStorage(bytes);
    if (!file) return 0;
    require(readStorage(storageBytes(*file)) != nullptr);
    if (std::unique_ptr<VX_INSTANCE> report = vxLoadFileBlob(*file, nullptr)) {
        VX_INSTANCE& alive = activateReport(std::move(report));
        startWithoutWindow(alive);
        loadInto(alive, *file, RowState::values);
    }
    return 0;
}
