// Storages: trees of named streams in one file, or in one block of bytes.
//
//     std::shared_ptr<Storage> file = openStorage("orders.vxr");     // usually reads large streams only when needed
//     file->createStream(u"source")->bytes = ...;                    // replaces the stream of this name
//     saveStorage(*file, "orders.vxr");                              // writes a new file, then replaces the old one
//
// There are two formats: the compound file, which many programs can read, and the portable file, which is a plain
// sequence of records. The format of a tree is decided when it is made or read. Upper and lower case are the same in
// names.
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
    std::size_t readTo = 0;  // how far a program has read, if it does so piece by piece
};

class Storage {
public:
    explicit Storage(StorageFormat format, int depth = 0) : format_(format), depth_(depth) {}

    struct Element {
        std::u16string name;
        std::shared_ptr<Stream> stream;
        std::shared_ptr<Storage> storage;  // an element is either a stream or a storage
    };
    // Returns the elements in the order in which they were added. If one was replaced, the new one has the same
    // position. After a storage was written and read, its elements can be in another order.
    const std::vector<Element>& elements() const;

    // These functions add a stream or a storage, which replaces an element of the same name. They return null if the
    // format does not allow the name, or if storages are nested too deeply.
    std::shared_ptr<Stream> createStream(std::u16string_view name);
    // Adds a stream whose bytes stay in their file until they are needed.
    bool createStream(std::u16string_view name, BytesInFile bytes);
    std::shared_ptr<Storage> createStorage(std::u16string_view name);

    // These functions return the stream or storage of this name, or null if there is none. stream(), elements() and the
    // functions that copy or write a storage throw BytesMissing if a stream can't be read.
    std::shared_ptr<Stream> stream(std::u16string_view name) const;
    std::shared_ptr<Storage> storage(std::u16string_view name) const;

    void remove(std::u16string_view name);  // removes the stream or storage of this name, if there is one

    bool copyTo(Storage& target) const;  // copies all elements; false if the target can't have some of them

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
    std::unordered_map<std::u16string, std::size_t> places_;  // index of each element, by its name in capitals
    // Streams whose bytes are still in their file, by the index of the element.
    mutable std::unordered_map<std::size_t, BytesInFile> waiting_;
};

// These functions read a storage from memory or from a file. They return null if the bytes or the file are not a
// storage, or if the storage is damaged.
std::shared_ptr<Storage> readStorage(std::span<const std::byte> bytes);
std::shared_ptr<Storage> openStorage(const std::string& path);

// Writes a storage to a file. An old file is replaced when the new one is complete.
bool saveStorage(const Storage& root, const std::string& path);
std::vector<std::byte> storageBytes(const Storage& root);
// These two functions do the same as storageBytes(), but the caller provides the memory: first get the size, then the
// bytes.
std::size_t sizeOfStorage(const Storage& root);  // 0 if it can't be written
// Frees the memory of streams above 4 MB while it copies them, so that there are never two whole copies of them.
void moveStorage(Storage&& root, std::byte* room);
