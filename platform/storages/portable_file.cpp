// Reads and writes the portable format of storages. A file begins with a signature. Then comes the tree: each storage
// with its streams, followed by the storages inside it.
#include "platform/memory/bytes.h"
#include "platform/storages/formats.h"
#include "platform/text/unicode.h"

#include <algorithm>
#include <filesystem>
#include <utility>

namespace {

constexpr std::u16string_view signature = u"Kovrin Orvex: storages and streams in one file, portable format 1";
static_assert(4 + 2 * signature.size() <= knownBy);

constexpr std::uint32_t storageMark = 1, streamMark = 2, memoryRootMark = 3, endMark = 0xE100F17E;

class Writer {
public:
    explicit Writer(const WriteBytes& write) : write_(write) {}

    bool tree(const Storage& root, const std::string& path) {
        number(2 * signature.size());
        waiting_.put(signature);
        const std::string file = std::filesystem::path(path).filename().string();
        if (path.empty())
            storage(memoryRootMark, u"Temp", root);
        else
            storage(storageMark, fromUtf8(file), root);
        number(endMark);
        flush();
        return works_;
    }

private:
    void write(std::span<const std::byte> bytes) { works_ = works_ && write_(bytes); }
    void flush() {
        write(waiting_.bytes);
        waiting_.bytes.clear();
    }
    void number(std::size_t value) {
        works_ = works_ && value <= UINT32_MAX;  // a stream of more than 4 GB does not fit
        waiting_.put(static_cast<std::uint32_t>(value));
    }
    void name(std::u16string_view name) {
        number(2 * name.size() + 2);
        waiting_.put(name);
        waiting_.put(u'\0');
    }
    void storage(std::uint32_t mark, std::u16string_view called, const Storage& storage) {
        number(mark);
        name(called);
        std::size_t storages = 0;
        for (const Storage::Element& element : storage.elements()) storages += element.storage != nullptr;
        number(storages);
        for (const Storage::Element& element : storage.elements()) {
            if (!element.stream) continue;
            number(streamMark);
            name(element.name);
            number(element.stream->bytes.size());
            flush();
            write(element.stream->bytes);
        }
        for (const Storage::Element& element : storage.elements())
            if (element.storage) this->storage(storageMark, element.name, *element.storage);
    }

    const WriteBytes& write_;
    ByteWriter waiting_;  // bytes that have to be written before the next stream
    bool works_ = true;
};

void putStream(Storage& storage, const std::u16string& name, std::span<const std::byte> content) {
    const auto stream = storage.createStream(name);
    mustHold(stream != nullptr);
    stream->bytes.assign(content.begin(), content.end());
}

// The source of a Reader that reads a tree from memory. The bytes must exist as long as this object.
class FromMemory {
public:
    explicit FromMemory(std::span<const std::byte> bytes) : from_(bytes) {}
    std::span<const std::byte> take(std::size_t size) { return from_.take(size); }
    void takeStream(Storage& storage, const std::u16string& name, std::size_t size) {
        putStream(storage, name, take(size));
    }

private:
    ByteReader from_;
};

// The source of a Reader that reads a tree from a file.
class FromFile {
public:
    explicit FromFile(std::shared_ptr<const ReadFile> file) : file_(std::move(file)) {}

    std::span<const std::byte> take(std::size_t size) {
        constexpr std::size_t atOnce = 1 << 14;
        mustHold(size <= file_->size() - place_);
        if (place_ < begin_ || place_ + size > begin_ + ahead_.size()) {
            ahead_.resize(std::min<std::uint64_t>(std::max(size, atOnce), file_->size() - place_));
            file_->read(begin_ = place_, ahead_);
        }
        place_ += size;
        return std::span(ahead_).subspan(place_ - size - begin_, size);
    }
    void takeStream(Storage& storage, const std::u16string& name, std::size_t size) {
        if (size < isWorthWaiting) return putStream(storage, name, take(size));
        mustHold(size <= file_->size() - place_ && storage.createStream(name, {file_, place_, size}));
        place_ += size;
    }

private:
    const std::shared_ptr<const ReadFile> file_;
    std::uint64_t place_ = 0, begin_ = 0;
    std::vector<std::byte> ahead_;  // bytes that were read in advance; `begin_` is their position in the file
};

template <class From>
class Reader {
public:
    explicit Reader(From from) : from_(std::move(from)) {}

    std::shared_ptr<Storage> tree() {
        from_.take(4 + 2 * signature.size());
        auto root = std::make_shared<Storage>(StorageFormat::portable);
        number();  // says whether the tree was in a file or in memory
        name();
        fill(*root, number());
        mustHold(mark_ == endMark);
        return root;
    }

private:
    std::uint32_t number() { return plainAt<std::uint32_t>(from_.take(sizeof(std::uint32_t)), 0); }
    std::u16string name() { return storedText(from_.take(number())); }

    // Reads the streams of a storage, and then the storages inside it. After the last stream comes the mark of what
    // follows: a storage inside this one, a storage after it, or the end.
    void fill(Storage& storage, std::uint32_t storages) {
        for (mark_ = number(); mark_ == streamMark; mark_ = number()) {
            const std::u16string called = name();
            from_.takeStream(storage, called, number());
        }
        for (; storages > 0; --storages) {
            mustHold(mark_ == storageMark);
            const auto within = storage.createStorage(name());
            mustHold(within != nullptr);
            fill(*within, number());
        }
    }

    From from_;
    std::uint32_t mark_ = 0;
};

std::shared_ptr<Storage> read(std::span<const std::byte> bytes) { return Reader(FromMemory(bytes)).tree(); }
std::shared_ptr<Storage> open(const std::shared_ptr<const ReadFile>& file) { return Reader(FromFile(file)).tree(); }

bool isPortable(std::span<const std::byte> bytes) {
    constexpr std::size_t begin = 4, size = 2 * signature.size();
    return bytes.size() >= begin + size && plainAt<std::uint32_t>(bytes, 0) == size &&
           std::ranges::equal(bytes.subspan(begin, size), std::as_bytes(std::span(signature)));
}

}  // namespace

const StorageFormatRow portableFile = {isPortable, read, open,
                                       [](const Storage& root, const std::string& path, const WriteBytes& write) {
                                           return Writer(write).tree(root, path);
                                       }};
