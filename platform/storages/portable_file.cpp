// The portable file: a signature, then the tree, each storage with its streams before the storages in it.
#include "platform/memory/bytes.h"
#include "platform/storages/formats.h"
#include "platform/text/unicode.h"

#include <filesystem>

namespace {

constexpr std::u16string_view signature = u"Kovrin Orvex: storages and streams in one file, portable format 1";
static_assert(signature.size() == 65);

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
    ByteWriter waiting_;  // what stands before the next stream
    bool works_ = true;
};

class Reader {
public:
    explicit Reader(std::span<const std::byte> bytes) : from_(bytes) {}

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
    std::uint32_t number() { return from_.take<std::uint32_t>(); }
    std::u16string name() { return storedText(from_.take(number())); }

    // Behind the last stream stands the mark of what follows: a storage in this one or beside it, or the end.
    void fill(Storage& storage, std::uint32_t storages) {
        for (mark_ = number(); mark_ == streamMark; mark_ = number()) {
            const auto stream = storage.createStream(name());
            mustHold(stream != nullptr);
            const auto content = from_.take(number());
            stream->bytes.assign(content.begin(), content.end());
        }
        for (; storages > 0; --storages) {
            mustHold(mark_ == storageMark);
            const auto within = storage.createStorage(name());
            mustHold(within != nullptr);
            fill(*within, number());
        }
    }

    ByteReader from_;
    std::uint32_t mark_ = 0;
};

std::shared_ptr<Storage> read(std::span<const std::byte> bytes) {
    try {
        return Reader(bytes).tree();
    } catch (const BytesMissing&) { return nullptr; }
}

bool isPortable(std::span<const std::byte> bytes) {
    constexpr std::size_t begin = 4, size = 2 * signature.size();
    return bytes.size() >= begin + size && plainAt<std::uint32_t>(bytes, 0) == size &&
           std::ranges::equal(bytes.subspan(begin, size), std::as_bytes(std::span(signature)));
}

}  // namespace

const StorageFormatRow portableFile = {isPortable, read,
                                       [](const Storage& root, const std::string& path, const WriteBytes& write) {
                                           return Writer(write).tree(root, path);
                                       }};
