/*
 * Holds a tree of named streams and storages in memory, and converts it from and to files or
 * blocks of bytes. Elements stay in a vector, `places_` leads from a name in upper case to an
 * index there, and `waiting_` lists the indexes of streams whose bytes are still in a file. Those
 * bytes are fetched when stream() or elements() is called. The functions at the end pick the
 * format's row and hand its writer a callback that saves, counts or copies the bytes.
 */
#include "platform/storages/storage.h"

#include "platform/files/output_file.h"
#include "platform/memory/bytes.h"
#include "platform/storages/formats.h"
#include "platform/text/unicode.h"

#include <sys/mman.h>
#include <unistd.h>

#include <algorithm>

namespace {

constexpr int deepest = 64;  // the limit for nested storages, because reading and writing are recursive

std::u16string keyOf(std::u16string_view name) {
    std::u16string key(name);
    makeUpperCase(key);
    return key;
}

// Both formats refuse empty names and names containing a null character. The compound format also
// limits the length and excludes four characters.
bool isPossible(StorageFormat format, std::u16string_view name) {
    if (name.empty() || name.find(u'\0') != name.npos) return false;
    return format == StorageFormat::portable ||
           (name.size() <= longestCompoundName && name.find_first_of(u"/\\:!") == name.npos);
}

const StorageFormatRow& rowOf(const Storage& storage) {
    return storage.format() == StorageFormat::compound ? compoundFile : portableFile;
}

constexpr std::size_t movedAtOnce = 4 * 1024 * 1024;

// Gives the memory of these bytes back to the system, so they must not be read any more. The system takes back only
// whole pages. A page that also contains other bytes keeps its memory.
void giveBack(std::span<const std::byte> bytes) {
    static const auto pageSize = static_cast<std::uintptr_t>(::sysconf(_SC_PAGESIZE));
    // The beginning is rounded up and the end down. With pages of 4096 bytes, addresses 5000 to
    // 13000 give 8192 to 12288, so one page is freed. Bytes within a single page can give an end
    // before the beginning, hence the check below.
    const auto begin = (reinterpret_cast<std::uintptr_t>(bytes.data()) + pageSize - 1) / pageSize * pageSize;
    const auto end = reinterpret_cast<std::uintptr_t>(bytes.data() + bytes.size()) / pageSize * pageSize;
    if (begin < end) ::madvise(reinterpret_cast<void*>(begin), end - begin, MADV_DONTNEED);
}

}  // namespace

const Storage::Element* Storage::find(std::u16string_view name) const {
    const auto place = places_.find(keyOf(name));
    return place == places_.end() ? nullptr : &elements_[place->second];
}

// A name that exists already, in whatever case, keeps its index but loses its old content. Its
// entry in `waiting_` has to go too, or the old bytes would later be read into the new element.
// The returned pointer is valid only until the vector changes.
Storage::Element* Storage::add(std::u16string_view name) {
    if (!isPossible(format_, name)) return nullptr;
    const auto [place, isNew] = places_.try_emplace(keyOf(name), elements_.size());
    if (isNew) elements_.emplace_back();
    waiting_.erase(place->second);
    Element& element = elements_[place->second];
    element = {std::u16string(name), nullptr, nullptr};
    return &element;
}

std::shared_ptr<Stream> Storage::createStream(std::u16string_view name) {
    Element* const element = add(name);
    return element ? element->stream = std::make_shared<Stream>() : nullptr;
}

bool Storage::createStream(std::u16string_view name, BytesInFile bytes) {
    if (!createStream(name)) return false;
    // This must follow createStream(), because add() erases the entry at this index. The empty
    // stream made there is filled later by read().
    waiting_[places_.at(keyOf(name))] = std::move(bytes);
    return true;
}

// Does nothing if the stream is already in memory. The entry is erased only after the bytes have
// arrived, so a read that throws leaves the stream waiting.
void Storage::read(std::size_t place) const {
    const auto found = waiting_.find(place);
    if (found == waiting_.end()) return;
    const auto& [file, from, size] = found->second;
    std::vector<std::byte> bytes(size);
    file->read(from, bytes);
    elements_[place].stream->bytes = std::move(bytes);
    waiting_.erase(found);
}

// Fetches all waiting streams of this storage first, but not those of the storages inside it. Each
// read() removes its entry or throws, so the loop ends.
const std::vector<Storage::Element>& Storage::elements() const {
    while (!waiting_.empty()) read(waiting_.begin()->first);
    return elements_;
}

// Nesting that is too deep gives null, just like an impossible name.
std::shared_ptr<Storage> Storage::createStorage(std::u16string_view name) {
    Element* const element = depth_ < deepest ? add(name) : nullptr;
    return element ? element->storage = std::make_shared<Storage>(format_, depth_ + 1) : nullptr;
}

void Storage::remove(std::u16string_view name) {
    const auto found = places_.find(keyOf(name));
    if (found == places_.end()) return;
    const std::size_t removed = found->second;
    places_.erase(found);
    elements_.erase(elements_.begin() + static_cast<std::ptrdiff_t>(removed));
    // Indexes behind the gap move down by one: if 1 is removed, 2 becomes 1. `waiting_` uses the
    // same indexes as keys, so it is rebuilt to match.
    for (auto& [key, place] : places_) place -= place > removed;
    std::unordered_map<std::size_t, BytesInFile> waiting;
    for (auto& [place, bytes] : waiting_)
        if (place != removed) waiting.emplace(place - (place > removed), std::move(bytes));
    waiting_ = std::move(waiting);
}

std::shared_ptr<Stream> Storage::stream(std::u16string_view name) const {
    const Element* const element = find(name);
    if (!element) return nullptr;
    read(static_cast<std::size_t>(element - elements_.data()));
    return element->stream;
}

std::shared_ptr<Storage> Storage::storage(std::u16string_view name) const {
    const Element* const element = find(name);
    return element ? element->storage : nullptr;
}

bool Storage::copyTo(Storage& target) const {
    bool isWhole = true;
    const std::vector<Element> copied = elements();  // a copy, so that the target can be this storage
    for (const Element& element : copied) {
        if (element.stream) {
            const auto stream = target.createStream(element.name);
            if (stream) stream->bytes = element.stream->bytes;
            isWhole = isWhole && stream;
        } else {
            const auto storage = target.createStorage(element.name);
            // `isWhole` comes last so that the copying goes on after an earlier failure.
            isWhole = storage && element.storage->copyTo(*storage) && isWhole;
        }
    }
    return isWhole;
}

namespace {

// Finds the format by the first bytes, and calls read() with the StorageFormatRow of this format. Returns null if no
// format fits, or if the storage is damaged.
template <class Read>
std::shared_ptr<Storage> readAs(std::span<const std::byte> beginning, Read read) {
    try {
        for (const StorageFormatRow* format : {&compoundFile, &portableFile})
            if (format->isIt(beginning)) return read(*format);
    } catch (const BytesMissing&) {}  // damaged
    return nullptr;
}

}  // namespace

std::shared_ptr<Storage> readStorage(std::span<const std::byte> bytes) {
    return readAs(bytes, [&](const StorageFormatRow& format) { return format.read(bytes); });
}

std::shared_ptr<Storage> openStorage(const std::string& path) {
    const std::shared_ptr<const ReadFile> file = ReadFile::open(path);
    if (!file) return nullptr;
    // A file shorter than `knownBy` is read whole, as asking for more would fail.
    std::vector<std::byte> beginning(std::min<std::uint64_t>(file->size(), knownBy));
    try {
        file->read(0, beginning);
    } catch (const BytesMissing&) { return nullptr; }
    return readAs(beginning, [&](const StorageFormatRow& format) { return format.open(file); });
}

bool saveStorage(const Storage& root, const std::string& path) {
    const std::unique_ptr<OutputFile> file = OutputFile::replace(path);
    return file && rowOf(root).write(root, path, [&](auto bytes) { return file->write(bytes); }) && file->finish();
}

// Runs the writer twice, first to measure and then to copy. The path is empty both times, so the
// sizes agree.
std::vector<std::byte> storageBytes(const Storage& root) {
    std::vector<std::byte> whole(sizeOfStorage(root));
    if (whole.empty()) return whole;
    rowOf(root).write(root, {}, [room = whole.data()](std::span<const std::byte> bytes) mutable {
        room = std::ranges::copy(bytes, room).out;
        return true;
    });
    return whole;
}

// Returns 0 if the storage can't be written, for example because a stream is too large for the
// format.
std::size_t sizeOfStorage(const Storage& root) {
    std::size_t size = 0;
    const bool isWritten = rowOf(root).write(root, {}, [&](std::span<const std::byte> bytes) {
        size += bytes.size();
        return true;
    });
    return isWritten ? size : 0;
}

// `room` must have space for sizeOfStorage(root) bytes. Large streams are freed piece by piece
// while they are copied, so they don't occupy memory twice in full. Of 10 MiB passed at once, two
// pieces of 4 MiB are given back early, and the last 2 MiB stay until `moved` is destroyed.
void moveStorage(Storage&& root, std::byte* room) {
    // The caller must not read the streams any more, because their memory is freed below.
    const Storage moved = std::move(root);
    rowOf(moved).write(moved, {}, [&](std::span<const std::byte> bytes) {
        while (!bytes.empty()) {
            const std::span<const std::byte> piece = bytes.first(std::min(bytes.size(), movedAtOnce));
            room = std::ranges::copy(piece, room).out;
            if (piece.size() == movedAtOnce) giveBack(piece);
            bytes = bytes.subspan(piece.size());
        }
        return true;
    });
}
