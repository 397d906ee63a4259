// The portable file: a signature, then the tree, each storage with its streams before the storages in it.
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
        text(signature);
        const std::string file = std::filesystem::path(path).filename().string();
        if (path.empty())
            storage(memoryRootMark, u"Temp", root);
        else
            storage(storageMark, fromUtf8(file), root);
        number(endMark);
        return works_;
    }

private:
    void put(std::span<const std::byte> bytes) { works_ = works_ && write_(bytes); }
    void number(std::size_t value) {
        std::byte bytes[4];
        putNumber(bytes, 0, static_cast<std::uint32_t>(value));
        works_ = works_ && value <= UINT32_MAX;  // a stream of more than 4 GB does not fit
        put(bytes);
    }
    void text(std::u16string_view text) {
        for (const char16_t unit : text) {
            std::byte bytes[2];
            putNumber(bytes, 0, static_cast<std::uint16_t>(unit));
            put(bytes);
        }
    }
    void name(std::u16string_view name) {
        number(2 * name.size() + 2);
        text(name);
        text(std::u16string_view(u"\0", 1));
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
            put(element.stream->bytes);
        }
        for (const Storage::Element& element : storage.elements())
            if (element.storage) this->storage(storageMark, element.name, *element.storage);
    }

    const WriteBytes& write_;
    bool works_ = true;
};

class Reader {
public:
    explicit Reader(std::span<const std::byte> bytes) : bytes_(bytes) {}

    std::shared_ptr<Storage> tree() {
        take(4 + 2 * signature.size());
        auto root = std::make_shared<Storage>(StorageFormat::portable);
        number();  // says whether the tree was in a file or in memory
        name();
        const std::uint32_t storages = number();
        fill(*root, storages);
        return isSound_ && mark_ == endMark ? root : nullptr;
    }

private:
    std::span<const std::byte> take(std::size_t size) {
        isSound_ = isSound_ && size <= bytes_.size();
        if (!isSound_) return {};
        const auto taken = bytes_.first(size);
        bytes_ = bytes_.subspan(size);
        return taken;
    }
    std::uint32_t number() {
        const auto taken = take(4);
        return isSound_ ? numberAt<std::uint32_t>(taken, 0) : 0;
    }
    std::u16string name() {
        const auto taken = take(number());
        std::u16string name;
        for (std::size_t at = 0; at + 1 < taken.size(); at += 2) {
            const char16_t unit = numberAt<std::uint16_t>(taken, at);
            if (unit == 0) break;
            name += unit;
        }
        return name;
    }

    // Behind the last stream stands the mark of what follows: a storage in this one or beside it, or the end.
    void fill(Storage& storage, std::uint32_t storages) {
        for (mark_ = number(); isSound_ && mark_ == streamMark; mark_ = number()) {
            const auto stream = storage.createStream(name());
            const auto content = take(number());
            isSound_ = isSound_ && stream;
            if (isSound_) stream->bytes.assign(content.begin(), content.end());
        }
        for (; isSound_ && storages > 0; --storages) {
            isSound_ = mark_ == storageMark;
            const auto within = storage.createStorage(name());
            const std::uint32_t further = number();
            isSound_ = isSound_ && within;
            if (isSound_) fill(*within, further);
        }
    }

    std::span<const std::byte> bytes_;
    std::uint32_t mark_ = 0;
    bool isSound_ = true;
};

bool isPortable(std::span<const std::byte> bytes) {
    if (bytes.size() < 4 + 2 * signature.size() || numberAt<std::uint32_t>(bytes, 0) != 2 * signature.size())
        return false;
    for (std::size_t i = 0; i < signature.size(); ++i)
        if (numberAt<std::uint16_t>(bytes, 4 + 2 * i) != signature[i]) return false;
    return true;
}

}  // namespace

const StorageFormatRow portableFile = {isPortable, [](auto bytes) { return Reader(bytes).tree(); },
                                       [](const Storage& root, const std::string& path, const WriteBytes& write) {
                                           return Writer(write).tree(root, path);
                                       }};
