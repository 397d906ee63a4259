// The compound file is divided into sectors of equal size, like a disk. A stream is a chain of sectors. A table has the
// next sector for each sector. Streams of less than 4096 bytes are in small sectors, and all of these together are one
// stream. A directory has the names of streams and storages. The elements of a storage are a search tree.
//
// libgsf writes these trees as lists, in which programs need much longer to find one of many elements.
#include "platform/memory/bytes.h"
#include "platform/storages/formats.h"
#include "platform/text/unicode.h"

#include <algorithm>
#include <bit>
#include <optional>

namespace {

constexpr std::uint64_t signature = 0xE11AB1A1E011CFD0;

// Offsets in the header
enum Header : std::size_t {
    minorVersion = 24,
    majorVersion = 26,
    byteOrder = 28,
    sectorShift = 30,
    smallSectorShift = 32,
    directorySectors = 40,  // only in files with large sectors
    tableSectors = 44,
    firstDirectorySector = 48,
    smallestStream = 56,
    firstSmallTableSector = 60,
    smallTableSectors = 64,
    firstIndexSector = 68,
    indexSectors = 72,
    // For each sector of the file, a table has the number of the next sector of the same stream. Here begins the list
    // of the sectors that contain this table. The header has room for the first 109 numbers of the list.
    index = 76,
    headerSize = 512
};
// (512 - 76) / 4 = 109. Numbers beyond these go to index sectors of their own.
constexpr std::size_t indexInHeader = (headerSize - index) / 4;

// Offsets in an entry of the directory
enum Entry : std::size_t {
    nameLength = 64,  // in bytes, including the terminating zero
    kind = 66,
    color = 67,
    left = 68,
    right = 72,
    child = 76,
    classId = 80,
    firstSector = 116,
    streamSize = 120,
    entrySize = 128
};
enum Kind : std::uint8_t { noEntry, storageEntry, streamEntry, rootEntry = 5 };
enum Color : std::uint8_t { red, black };

// Numbers from lastSector up are marks, not sectors. So a file must have fewer sectors than that,
// and a list of index sectors ends at whichever mark it meets.
constexpr std::uint32_t lastSector = 0xFFFFFFFA, indexMark = 0xFFFFFFFC, tableMark = 0xFFFFFFFD, chainEnd = 0xFFFFFFFE,
                        none = 0xFFFFFFFF;
// A stream of exactly 4096 bytes is large already. Writer and Reader must use the same limit,
// because an entry doesn't say which kind of sector its stream is in.
constexpr std::size_t smallSector = 64, isLarge = 4096;
// Other programs read at most 2 GB of a file with sectors of 512 bytes.
constexpr std::uint64_t largestWithSmallSectors = 0x7F000000;

// Returns a number of units, not of bytes: 513 bytes need 2 sectors of 512, and 0 bytes need none.
constexpr std::size_t rounded(std::size_t size, std::size_t unit) { return (size + unit - 1) / unit; }

bool isCompound(std::span<const std::byte> bytes) {
    return bytes.size() >= headerSize && plainAt<std::uint64_t>(bytes, 0) == signature;
}

// Writing

class Writer {
public:
    // Collects the directory and copies the small streams. Of large streams it keeps only
    // pointers, so `root` must stay unchanged until run() is done.
    Writer(const Storage& root, const WriteBytes& write) : write_(write) {
        addEntry(u"Root Entry", rootEntry);
        std::ranges::copy(root.classId, entry(0).begin() + classId);
        addElements(root, 0);
        std::uint64_t size = 0;
        for (const Stream* stream : large_) size += stream->bytes.size();
        // Must be decided before run(), because place() counts in sectors of this size. Only large
        // streams are added up here.
        if (size > largestWithSmallSectors) sector_ = 4096;
    }

    bool run() {
        const std::size_t perSector = sector_ / 4;
        // Reserve a chain of sectors for each large stream, for the small streams and their table, and for the
        // directory, one after the other.
        for (std::size_t i = 0; i < large_.size(); ++i) {
            // place() gives out sector numbers in the order of these calls. The data must be
            // written below in the same order, or the chains lead to the wrong sectors.
            putPlain(entry(largeEntries_[i]), firstSector, place(large_[i]->bytes.size()));
        }
        // The entry of the root doubles as that of the stream that holds all small sectors.
        putPlain(entry(0), firstSector, place(small_.size()));
        putPlain(entry(0), streamSize, std::uint64_t{small_.size()});
        const std::uint32_t smallTable = place(4 * smallTable_.size());
        const std::uint32_t directory = place(directory_.size());

        std::size_t tables = 0, indexes = 0;
        for (;;) {  // the table also has entries for its own sectors, so its size depends on itself
            // With 1020 entries and 128 numbers per sector, the first pass needs 8 sectors. These
            // make 1028 entries, which need 9, and with 1029 it stays at 9. The sizes never shrink
            // from pass to pass, so the loop ends.
            const std::size_t needed = rounded(table_.size() + tables + indexes, perSector);
            const std::size_t beyond = needed > indexInHeader ? needed - indexInHeader : 0;
            if (needed == tables && rounded(beyond, perSector - 1) == indexes) break;
            tables = needed;
            // One number of each index sector is the link to the next, so 127 of 128 are left for
            // the table.
            indexes = rounded(beyond, perSector - 1);
        }
        const auto firstTable = static_cast<std::uint32_t>(table_.size());
        const auto firstIndex = static_cast<std::uint32_t>(firstTable + tables);
        // Happens before the first write_(), so a tree that is too large leaves no partial output.
        if (table_.size() + tables + indexes >= lastSector) return false;
        table_.resize(table_.size() + tables, tableMark);
        table_.resize(table_.size() + indexes, indexMark);

        // Takes up a whole sector even with 4096 bytes, because sector 0 begins one sector after
        // the start of the file.
        std::vector<std::byte> header(sector_);
        putPlain(header, 0, signature);
        putPlain(header, minorVersion, std::uint16_t{62});
        putPlain(header, majorVersion, std::uint16_t(sector_ == 512 ? 3 : 4));
        putPlain(header, byteOrder, std::uint16_t{0xFFFE});
        // 512 gives 9 and 4096 gives 12, the two values that sizeOfSectors() accepts.
        putPlain(header, sectorShift, static_cast<std::uint16_t>(std::countr_zero(sector_)));
        putPlain(header, smallSectorShift, static_cast<std::uint16_t>(std::countr_zero(smallSector)));
        if (sector_ != 512) putPlain(header, directorySectors, count(directory_.size()));
        putPlain(header, tableSectors, static_cast<std::uint32_t>(tables));
        putPlain(header, firstDirectorySector, directory);
        putPlain(header, smallestStream, std::uint32_t{isLarge});
        putPlain(header, firstSmallTableSector, smallTable);
        putPlain(header, smallTableSectors, count(4 * smallTable_.size()));
        putPlain(header, firstIndexSector, indexes ? firstIndex : chainEnd);
        putPlain(header, indexSectors, static_cast<std::uint32_t>(indexes));
        for (std::size_t i = 0; i < indexInHeader; ++i)
            putPlain(header, index + 4 * i, i < tables ? static_cast<std::uint32_t>(firstTable + i) : none);

        // Once a write fails, `works` stays false and the remaining calls are skipped.
        bool works = write_(header);
        for (const Stream* stream : large_) works = works && put(stream->bytes);
        works = works && put(small_) && put(numbers(smallTable_)) && put(directory_) && put(numbers(table_));
        for (std::size_t i = 0; i < indexes; ++i) {
            std::vector<std::uint32_t> names(perSector, none);
            for (std::size_t j = 0; j + 1 < perSector; ++j) {
                // Index sector 0 continues at table sector 109, and with 128 numbers per sector,
                // index sector 1 at 109 + 127 = 236.
                const std::size_t table = indexInHeader + i * (perSector - 1) + j;
                if (table < tables) names[j] = static_cast<std::uint32_t>(firstTable + table);
            }
            names.back() = i + 1 < indexes ? static_cast<std::uint32_t>(firstIndex + i + 1) : chainEnd;
            works = works && put(numbers(names));
        }
        return works;
    }

private:
    // The span points into directory_ and is invalid after the next addEntry(), which can move the
    // bytes. So other code keeps entry numbers instead.
    std::span<std::byte> entry(std::size_t number) {
        return std::span(directory_).subspan(number * entrySize, entrySize);
    }

    std::uint32_t addEntry(std::u16string_view name, Kind ofKind) {
        const std::size_t number = directory_.size() / entrySize;
        directory_.resize(directory_.size() + entrySize);
        const auto added = entry(number);
        std::ranges::copy(std::as_bytes(std::span(name)), added.begin());
        // Counts the terminating zero: Root Entry has 10 characters and gives 22. A name must not
        // exceed 31 characters, since 2 * 31 + 2 fills the 64 bytes before this field.
        putPlain(added, nameLength, static_cast<std::uint16_t>(2 * name.size() + 2));
        added[kind] = std::byte{ofKind};
        added[color] = std::byte{black};
        for (const std::size_t link : {left, right, child}) putPlain(added, link, none);
        return static_cast<std::uint32_t>(number);
    }

    void addElements(const Storage& storage, std::size_t parent) {
        struct Added {
            std::u16string key;
            std::uint32_t number;
        };
        std::vector<Added> added;
        for (const Storage::Element& element : storage.elements()) {
            // Names are compared without regard to case, so the tree is sorted by capitals, while
            // the entry keeps the name as it is.
            std::u16string key = element.name;
            makeUpperCase(key);
            const std::uint32_t number = addEntry(element.name, element.stream ? streamEntry : storageEntry);
            added.push_back({std::move(key), number});
            if (element.stream)
                addStream(*element.stream, number);
            else
                std::ranges::copy(element.storage->classId, entry(number).begin() + classId);
        }
        // Has to run before the sort, while added[i] still belongs to elements()[i].
        for (std::size_t i = 0; i < added.size(); ++i)
            if (const auto& within = storage.elements()[i].storage) addElements(*within, added[i].number);

        // The format requires a red-black tree, in which shorter names come first. Halving the list again and again
        // makes a tree that has gaps only in its last level. If there are gaps, the entries of this level are red.
        std::ranges::sort(added, [](const Added& a, const Added& b) {
            return a.key.size() != b.key.size() ? a.key.size() < b.key.size() : a.key < b.key;
        });
        // 5 elements make 3 levels. As 5 + 1 is no power of two, the 2 entries of level 3 are red,
        // and every path to a gap has 2 black ones. 7 elements fill 3 levels, and all are black.
        const int levels = static_cast<int>(std::bit_width(added.size()));
        const bool isFull = std::has_single_bit(added.size() + 1);
        const auto link = [&](auto& self, std::size_t first, std::size_t end, int level) -> std::uint32_t {
            if (first == end) return none;
            const std::size_t middle = first + (end - first) / 2;
            const std::uint32_t number = added[middle].number;
            const std::uint32_t before = self(self, first, middle, level + 1),
                                behind = self(self, middle + 1, end, level + 1);
            putPlain(entry(number), left, before);
            putPlain(entry(number), right, behind);
            entry(number)[color] = std::byte{level == levels && !isFull ? red : black};
            return number;
        };
        // An empty storage gets `none` here, because link() returns that for an empty range.
        putPlain(entry(parent), child, link(link, 0, added.size(), 1));
    }

    void addStream(const Stream& stream, std::uint32_t number) {
        const std::size_t size = stream.bytes.size();
        putPlain(entry(number), streamSize, std::uint64_t{size});
        if (size >= isLarge) {
            // The first sector is still unknown, and run() fills it in with the help of
            // largeEntries_.
            large_.push_back(&stream);
            largeEntries_.push_back(number);
            return;
        }
        putPlain(entry(number), firstSector, chain(smallTable_, rounded(size, smallSector)));
        small_.insert(small_.end(), stream.bytes.begin(), stream.bytes.end());
        // Pads the stream, so that small sector n begins at 64 * n. A stream of 100 bytes takes 2
        // sectors, or 128 bytes.
        small_.resize(smallTable_.size() * smallSector);
    }

    // Adds a chain of consecutive sectors to a table, and returns the first one. Returns chainEnd if `sectors` is 0.
    static std::uint32_t chain(std::vector<std::uint32_t>& table, std::size_t sectors) {
        if (sectors == 0) return chainEnd;
        const auto first = static_cast<std::uint32_t>(table.size());
        // With 10 entries in the table and 3 sectors, this adds 11, 12 and chainEnd, and the chain
        // begins at 10.
        for (std::size_t i = 1; i < sectors; ++i) table.push_back(static_cast<std::uint32_t>(first + i));
        table.push_back(chainEnd);
        return first;
    }
    std::uint32_t place(std::size_t size) { return chain(table_, rounded(size, sector_)); }
    std::uint32_t count(std::size_t size) const { return static_cast<std::uint32_t>(rounded(size, sector_)); }

    bool put(std::span<const std::byte> bytes) {
        // Zeros up to the end of the sector, for example 412 after 100 bytes. Nothing is left to
        // add if the bytes fill their sectors.
        const std::vector<std::byte> rest(rounded(bytes.size(), sector_) * sector_ - bytes.size());
        return write_(bytes) && write_(rest);
    }
    std::vector<std::byte> numbers(const std::vector<std::uint32_t>& table) const {
        // Bytes of 0xFF make each unused number at the end equal to `none`.
        std::vector<std::byte> bytes(rounded(4 * table.size(), sector_) * sector_, std::byte{0xFF});
        for (std::size_t i = 0; i < table.size(); ++i) putPlain(bytes, 4 * i, table[i]);
        return bytes;
    }

    const WriteBytes& write_;
    std::size_t sector_ = 512;
    std::vector<std::byte> directory_, small_;
    std::vector<std::uint32_t> table_, smallTable_;
    std::vector<const Stream*> large_;
    std::vector<std::size_t> largeEntries_;
};

// Reading. Each sector can belong to only one chain. So even a damaged file yields hardly more bytes than it contains.

struct WholeFile {
    std::span<const std::byte> bytes;
    std::shared_ptr<const ReadFile> file;  // null if the file is in memory

    std::uint64_t size() const { return file ? file->size() : bytes.size(); }
    void read(std::uint64_t from, std::span<std::byte> to) const {
        if (file) return file->read(from, to);
        std::ranges::copy(bytes.subspan(from, to.size()), to.begin());
    }
};

class Sectors {
public:
    // Limiting begin_ to the size of the file keeps size() - begin_ from going below zero
    // elsewhere. It reads file_, not the moved parameter, so file_ must be declared before begin_.
    Sectors(WholeFile file, std::uint64_t begin, std::size_t size)
        : file_(std::move(file)), begin_(std::min(begin, file_.size())), size_(size) {}

    std::vector<std::uint32_t> next;  // the table: for each sector the next one in its chain

    struct Run {  // consecutive sectors
        std::uint32_t first, count;
    };
    std::vector<Run> chainFrom(std::uint32_t first) {
        std::vector<Run> runs;
        for (std::uint32_t at = first; at != chainEnd; at = next[at]) {
            // Marks other than chainEnd are beyond the table and fail here. A chain that runs in a
            // circle ends in take(), which refuses a sector it has seen. Sectors 5, 6, 7 and 20
            // give the runs {5, 3} and {20, 1}.
            mustHold(at < next.size());
            take(at);
            if (!runs.empty() && runs.back().first + runs.back().count == at)
                ++runs.back().count;
            else
                runs.push_back({at, 1});
        }
        return runs;
    }

    void read(std::uint32_t number, std::vector<std::byte>& to) {
        // Used for sectors of the table and its index, which are read before there are chains to
        // follow.
        take(number);
        append({number, 1}, to);
    }
    std::vector<std::byte> read(const std::vector<Run>& chain) const {
        std::vector<std::byte> whole;
        if (chain.size() == 1) whole.reserve(chain[0].count * size_);
        for (const Run& run : chain) append(run, whole);
        return whole;
    }
    std::vector<std::byte> readChain(std::uint32_t first) { return read(chainFrom(first)); }

    // Returns where in the file a stream is. Returns std::nullopt if the stream is not in one complete piece, or if the
    // file is in memory.
    std::optional<BytesInFile> pieceOf(const std::vector<Run>& chain, std::uint64_t size) const {
        if (!file_.file || chain.size() != 1 || size > std::uint64_t{chain[0].count} * size_) return {};
        const std::uint64_t from = placeOf(chain[0].first);
        // A stream that goes past the end of the file isn't one complete piece. The subtraction
        // can't go below zero, because take() has checked that the sector begins inside the file.
        if (size > file_.size() - from) return {};
        return BytesInFile{file_.file, from, size};
    }

private:
    std::uint64_t placeOf(std::uint32_t number) const { return begin_ + std::uint64_t{number} * size_; }
    void take(std::uint32_t number) {
        // A last sector that is incomplete counts too, since append() fills it up.
        const std::size_t count = rounded(file_.size() - begin_, size_);
        mustHold(number < count);
        if (isTaken_.empty()) isTaken_.resize(count);
        mustHold(!isTaken_[number]);
        isTaken_[number] = true;
    }
    void append(const Run& run, std::vector<std::byte>& to) const {
        const std::uint64_t from = placeOf(run.first), size = std::uint64_t{run.count} * size_;
        const std::size_t before = to.size();
        to.resize(before + size);  // fills up the last sector, which some programs don't write completely
        file_.read(from, std::span(to).subspan(before, std::min(size, file_.size() - from)));
    }

    const WholeFile file_;
    const std::uint64_t begin_;
    const std::size_t size_;
    std::vector<bool> isTaken_;
};

void appendNumbers(std::vector<std::uint32_t>& to, std::span<const std::byte> bytes) {
    for (std::size_t at = 0; at + 4 <= bytes.size(); at += 4) to.push_back(plainAt<std::uint32_t>(bytes, at));
}

class Reader {
public:
    explicit Reader(const WholeFile& file)
        : header_(headerOf(file)), sectorSize_(sizeOfSectors(header_)), sectors_(file, sectorSize_, sectorSize_) {
        // The order matters: chains need the table, the root entry needs the directory, and the
        // small sectors need the root entry.
        readTable();
        directory_ = sectors_.readChain(number(firstDirectorySector));
        mustHold(directory_.size() >= entrySize);
        isSeen_.resize(directory_.size() / entrySize);
        const auto root = entry(0);
        small_ = sectors_.readChain(firstOf(root, plainAt<std::uint32_t>(root, streamSize)));
        // Looks into small_ without a copy, so small_ must not change after this.
        smallSectors_.emplace(WholeFile{small_, nullptr}, 0, smallSector);
        if (number(smallTableSectors) > 0)
            appendNumbers(smallSectors_->next, sectors_.readChain(number(firstSmallTableSector)));
    }

    std::shared_ptr<Storage> tree() {
        auto root = std::make_shared<Storage>(StorageFormat::compound);
        std::copy_n(entry(0).begin() + classId, root->classId.size(), root->classId.begin());
        // So no entry can name the root as its element, which would be an endless nesting. Entries
        // and sectors are used up by this function, so call it once.
        isSeen_[0] = true;
        fill(*root, plainAt<std::uint32_t>(entry(0), child));
        return root;
    }

private:
    static std::vector<std::byte> headerOf(const WholeFile& file) {
        mustHold(file.size() >= headerSize);
        std::vector<std::byte> header(headerSize);
        file.read(0, header);
        return header;
    }
    static std::size_t sizeOfSectors(std::span<const std::byte> header) {
        const auto shift = plainAt<std::uint16_t>(header, sectorShift);
        mustHold((shift == 9 || shift == 12) && plainAt<std::uint16_t>(header, smallSectorShift) == 6);
        return std::size_t{1} << shift;
    }
    std::uint32_t number(std::size_t place) const { return plainAt<std::uint32_t>(header_, place); }
    std::span<const std::byte> entry(std::uint32_t number) const {
        mustHold(number < directory_.size() / entrySize);
        return std::span(directory_).subspan(number * entrySize, entrySize);
    }
    static std::uint32_t firstOf(std::span<const std::byte> entry, std::uint64_t size) {
        // The sector stored for an empty stream is ignored.
        return size == 0 ? chainEnd : plainAt<std::uint32_t>(entry, firstSector);
    }

    void readTable() {
        std::vector<std::uint32_t> places;
        appendNumbers(places, std::span(header_).subspan(index));
        std::vector<std::byte> read;
        for (std::uint32_t at = number(firstIndexSector); at < lastSector;) {
            read.clear();
            sectors_.read(at, read);
            appendNumbers(places, read);
            // The last number of an index sector is not a place of the table, but the next index
            // sector.
            at = places.back();
            places.pop_back();
        }
        // Without this, resize() could add zeros, and sector 0 would count as part of the table.
        mustHold(number(tableSectors) <= places.size());
        places.resize(number(tableSectors));
        read.clear();
        for (const std::uint32_t place : places) sectors_.read(place, read);
        appendNumbers(sectors_.next, read);
    }

    void fill(Storage& storage, std::uint32_t first) {
        // A list of its own instead of recursion, so that a tree that is one long branch doesn't
        // exhaust the stack. Only nested storages recurse, through add().
        std::vector<std::uint32_t> waiting{first};
        while (!waiting.empty()) {
            const std::uint32_t number = waiting.back();
            waiting.pop_back();
            if (number == none) continue;
            const auto found = entry(number);
            mustHold(!isSeen_[number]);
            isSeen_[number] = true;
            waiting.push_back(plainAt<std::uint32_t>(found, right));
            waiting.push_back(plainAt<std::uint32_t>(found, left));
            add(storage, found);
        }
    }

    void add(Storage& storage, std::span<const std::byte> found) {
        const auto length = plainAt<std::uint16_t>(found, nameLength);
        // The length includes the terminating zero, so 4 bytes are one character and 64 are 31.
        // For ab it is 6, and the loop reads at 0 and 2.
        mustHold(length >= 4 && length <= nameLength && length % 2 == 0);
        std::u16string name;
        for (std::size_t at = 0; at + 2 < length; at += 2) name += plainAt<char16_t>(found, at);
        if (found[kind] == std::byte{storageEntry}) {
            const auto within = storage.createStorage(name);
            mustHold(within != nullptr);
            std::copy_n(found.begin() + classId, within->classId.size(), within->classId.begin());
            return fill(*within, plainAt<std::uint32_t>(found, child));
        }
        mustHold(found[kind] == std::byte{streamEntry});
        // In files with sectors of 512 bytes, the upper half of the size can contain anything.
        const std::uint64_t size =
            sectorSize_ == 512 ? plainAt<std::uint32_t>(found, streamSize) : plainAt<std::uint64_t>(found, streamSize);
        Sectors& from = size < isLarge ? *smallSectors_ : sectors_;
        // Follows the chain even if the data stays in the file, so its sectors count as taken and
        // no other stream can use them.
        const std::vector<Sectors::Run> chain = from.chainFrom(firstOf(found, size));
        if (auto piece = size >= isWorthWaiting ? from.pieceOf(chain, size) : std::nullopt)
            return mustHold(storage.createStream(name, std::move(*piece)));
        const auto stream = storage.createStream(name);
        mustHold(stream != nullptr);
        stream->bytes = from.read(chain);
        // The chain can be longer than the stream, as it ends with a full sector, but not shorter.
        mustHold(stream->bytes.size() >= size);
        stream->bytes.resize(size);
    }

    const std::vector<std::byte> header_;
    const std::size_t sectorSize_;
    Sectors sectors_;
    std::vector<std::byte> directory_, small_;
    std::optional<Sectors> smallSectors_;
    std::vector<bool> isSeen_;
};

std::shared_ptr<Storage> read(std::span<const std::byte> bytes) { return Reader({bytes, nullptr}).tree(); }
// The Reader is gone after this call. Streams left in the file keep it through the shared pointer
// in BytesInFile.
std::shared_ptr<Storage> open(const std::shared_ptr<const ReadFile>& file) { return Reader({{}, file}).tree(); }

bool write(const Storage& root, const std::string&, const WriteBytes& write) { return Writer(root, write).run(); }

}  // namespace

const StorageFormatRow compoundFile = {isCompound, read, open, write};
