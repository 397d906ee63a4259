// Storages: trees of named streams in one file, or in one block of bytes.
//
//     std::shared_ptr<Storage> file = openStorage("orders.vxr");     // its large streams wait until they are asked for
//     file->createStream(u"source")->bytes = ...;                    // in place of one of this name
//     saveStorage(*file, "orders.vxr");                              // written anew, beside the old file
//
// There are two formats: the compound file, which many programs know, and the portable file, which is a plain sequence
// of records. Which one a tree has was decided when it was made or read. Names are equal when they differ only by case.
#pragma once

#include "platform/storages/read_file.h"

#include <array>
#include <cstddef>
#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

enum class StorageFormat : std::uint8_t { compound, portable };

struct Stream {
    std::vector<std::byte> bytes;
    std::size_t readTo = 0;  // by programs that read it piece by piece
};

class Storage {
public:
    explicit Storage(StorageFormat format, int depth = 0) : format_(format), depth_(depth) {}

    struct Element {
        std::u16string name;
        std::shared_ptr<Stream> stream;
        std::shared_ptr<Storage> storage;  // one of the two
    };
    const std::vector<Element>& elements() const;  // in the order in which they were made

    // Null when the format cannot have such a name, or storages lie too deep.
    std::shared_ptr<Stream> createStream(std::u16string_view name);
    bool createStream(std::u16string_view name, BytesInFile bytes);  // that are read when somebody asks for the stream
    std::shared_ptr<Storage> createStorage(std::u16string_view name);

    // Null when there is none. Throws BytesMissing when it cannot be read, as elements() does.
    std::shared_ptr<Stream> stream(std::u16string_view name) const;
    std::shared_ptr<Storage> storage(std::u16string_view name) const;

    void remove(std::u16string_view name);  // a stream or a storage, if there is one of this name

    bool copyTo(Storage& target) const;  // everything in it; false when the target cannot have all of it

    StorageFormat format() const { return format_; }
    bool isRoot() const { return depth_ == 0; }

    std::array<std::byte, 16> classId{};

private:
    const Element* find(std::u16string_view name) const;
    void read(std::size_t place) const;
    Element* add(std::u16string_view name);

    const StorageFormat format_;
    const int depth_;
    std::vector<Element> elements_;
    std::unordered_map<std::u16string, std::size_t> places_;        // by name in capitals
    mutable std::unordered_map<std::size_t, BytesInFile> waiting_;  // by place: of streams that nobody has asked for
};

// Null when the bytes are no storage, or a damaged one.
std::shared_ptr<Storage> readStorage(std::span<const std::byte> bytes);
std::shared_ptr<Storage> openStorage(const std::string& path);

// The old file stays until the new one is complete.
bool saveStorage(const Storage& root, const std::string& path);
std::vector<std::byte> storageBytes(const Storage& root);
// The same for those who have the room: its size, then the bytes.
std::size_t sizeOfStorage(const Storage& root);     // 0: it cannot be written
void moveStorage(Storage&& root, std::byte* room);  // there are never two copies of large streams
