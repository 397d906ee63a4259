#include "engine/api/storage/storages.h"

#include "engine/api/entry.h"
#include "engine/api/host_memory.h"
#include "platform/text/unicode.h"

#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <cstring>
#include <filesystem>
#include <limits>

namespace {

constexpr std::uint32_t done = 0;

// The objects that programs get for streams and storages. An object is deleted when the program has released its last
// reference. Until then, it keeps its stream or storage in memory, even if the storage around it is gone.
struct StreamObject : VX_STREAM {
    std::shared_ptr<Stream> stream;
    std::u16string name;
    std::atomic<std::uint32_t> references = 1;
};
struct StorageObject : VX_STORAGE {
    std::shared_ptr<Storage> storage;
    std::string path;  // the file of a root storage; empty for all others, and for a root in memory
    std::u16string name;
    std::atomic<std::uint32_t> references = 1;
};
StreamObject& objectOf(VX_STREAM* stream) { return *static_cast<StreamObject*>(stream); }
StorageObject& objectOf(VX_STORAGE* storage) { return *static_cast<StorageObject*>(storage); }

// Returns an id of an interface. The ids in this file differ only in their first byte.
constexpr VX_GUID interfaceId(std::uint8_t first) {
    return {{first, 0, 0, 0, 0, 0, 0, 0, 0xC0, 0, 0, 0, 0, 0, 0, 0x46}};
}
constexpr VX_GUID anyObject = interfaceId(0), storageId = interfaceId(0x0B), streamId = interfaceId(0x0C);

template <class Object>
std::uint32_t addReference(Object* object) {
    return ++objectOf(object).references;
}
template <class Object>
std::uint32_t release(Object* object) {
    const std::uint32_t left = --objectOf(object).references;
    if (left == 0) delete &objectOf(object);
    return left;
}
template <class Object>
std::uint32_t query(Object* object, const VX_GUID* id, void** answer, const VX_GUID& own) {
    if (!id || !answer) return VX_STG_INVALID_POINTER;
    const bool isKnown = std::memcmp(id, &anyObject, sizeof *id) == 0 || std::memcmp(id, &own, sizeof *id) == 0;
    *answer = isKnown ? object : nullptr;
    if (!isKnown) return VX_STG_NOT_IMPLEMENTED;
    addReference(object);
    return done;
}

struct NotThere {
    template <class... Arguments>
    using Run = std::uint32_t (*)(Arguments...);
    template <class... Arguments>
    constexpr operator Run<Arguments...>() const {
        return [](Arguments...) { return std::uint32_t{VX_STG_NOT_IMPLEMENTED}; };
    }
} constexpr notThere;

// Wraps a function for the function tables by which programs use storages and streams. The wrapper returns an error if
// an exception is thrown. The program cannot catch exceptions, so the exception would end it. One is thrown, for
// example, if a stream cannot be read any more because another program has written into the file.
template <auto function>
struct Guarded;
template <class... Arguments, std::uint32_t (*function)(Arguments...)>
struct Guarded<function> {
    static std::uint32_t run(Arguments... arguments) {
        try {
            return function(arguments...);
        } catch (const std::exception& reason) {
            logFailure("VX_STORAGE", reason);
            return VX_STG_FAILED;
        }
    }
};

template <class Number>
void tell(Number* to, std::uint64_t number) {
    if (to) *to = static_cast<Number>(number);
}

std::uint32_t invalidFunction(VX_STREAM*, std::uint64_t, std::uint64_t, std::uint32_t) {
    return VX_STG_INVALID_FUNCTION;
}

// Streams

std::uint32_t readStream(VX_STREAM* stream, void* to, std::uint32_t size, std::uint32_t* read) {
    if (!to) return VX_STG_INVALID_POINTER;
    Stream& from = *objectOf(stream).stream;
    const std::size_t count = std::min<std::size_t>(size, from.bytes.size() - std::min(from.bytes.size(), from.readTo));
    std::copy_n(from.bytes.data() + from.readTo, count, static_cast<std::byte*>(to));
    from.readTo += count;
    tell(read, count);
    return done;
}
std::uint32_t writeStream(VX_STREAM* stream, const void* from, std::uint32_t size, std::uint32_t* written) {
    if (!from && size > 0) return VX_STG_INVALID_POINTER;
    const auto* bytes = static_cast<const std::byte*>(from);
    std::vector<std::byte>& to = objectOf(stream).stream->bytes;
    to.insert(to.end(), bytes, bytes + size);
    tell(written, size);
    return done;
}
std::uint32_t sizeStream(VX_STREAM* stream, std::uint64_t size) {
    // A size above this limit is not reserved, because the program may never write so much.
    constexpr std::uint64_t atOnce = 1 << 30;
    std::vector<std::byte>& bytes = objectOf(stream).stream->bytes;
    if (size <= atOnce) bytes.reserve(size);  // the size stays the same, because Write() appends
    return done;
}
std::uint32_t copyStream(VX_STREAM* stream, VX_STREAM* to, std::uint64_t size, std::uint64_t* read,
                         std::uint64_t* written) {
    if (!to) return VX_STG_INVALID_POINTER;
    const std::vector<std::byte> bytes = objectOf(stream).stream->bytes;
    const std::uint64_t wanted = std::min<std::uint64_t>(size, bytes.size());
    std::uint64_t taken = 0;
    while (taken < wanted) {
        const auto part = static_cast<std::uint32_t>(std::min<std::uint64_t>(wanted - taken, 1 << 30));
        std::uint32_t accepted = 0;
        const std::uint32_t result = to->table->Write(to, bytes.data() + taken, part, &accepted);
        taken += std::min(accepted, part);
        if (result != done || accepted == 0) {
            tell(read, wanted);
            tell(written, taken);
            return result != done ? result : VX_STG_FAILED;
        }
    }
    tell(read, wanted);
    tell(written, taken);
    return done;
}
std::uint32_t describeStream(VX_STREAM* stream, VX_STORAGE_INFO* info, std::uint32_t withoutName) {
    if (!info) return VX_STG_INVALID_POINTER;
    const StreamObject& object = objectOf(stream);
    *info = {withoutName ? nullptr : object.name.c_str(), 2, object.stream->bytes.size(), {}};
    return done;
}

constexpr VX_STREAM_TABLE streamTable = {
    .QueryInterface = [](VX_STREAM* stream, const VX_GUID* id,
                         void** object) { return query(stream, id, object, streamId); },
    .AddRef = addReference<VX_STREAM>,
    .Release = release<VX_STREAM>,
    .Read = readStream,
    .Write = Guarded<writeStream>::run,
    .Seek = notThere,
    .SetSize = Guarded<sizeStream>::run,
    .CopyTo = Guarded<copyStream>::run,
    .Commit = notThere,
    .Revert = notThere,
    .LockRegion = invalidFunction,
    .UnlockRegion = invalidFunction,
    .Stat = describeStream,
    .Clone = notThere,
};

std::uint32_t handOutStream(std::shared_ptr<Stream> stream, const char16_t* name, VX_STREAM** to) {
    auto* object = new StreamObject;
    object->table = &streamTable;
    object->stream = std::move(stream);
    object->name = name;
    *to = object;
    return done;
}

// Storages

std::uint32_t createStream(VX_STORAGE* storage, const char16_t* name, std::uint32_t, std::uint32_t reserved1,
                           std::uint32_t reserved2, VX_STREAM** stream) {
    if (!name || !stream || reserved1 || reserved2) return VX_STG_INVALID_PARAMETER;
    *stream = nullptr;
    auto created = objectOf(storage).storage->createStream(name);
    return created ? handOutStream(std::move(created), name, stream) : VX_STG_INVALID_NAME;
}
std::uint32_t openStream(VX_STORAGE* storage, const char16_t* name, void* reserved1, std::uint32_t,
                         std::uint32_t reserved2, VX_STREAM** stream) {
    if (!name || !stream || reserved1 || reserved2) return VX_STG_INVALID_PARAMETER;
    *stream = nullptr;
    auto found = objectOf(storage).storage->stream(name);
    return found ? handOutStream(std::move(found), name, stream) : VX_STG_NOT_FOUND;
}
std::uint32_t handOutWithin(std::shared_ptr<Storage> found, const char16_t* name, VX_STORAGE** within) {
    *within = handOutStorage(std::move(found));
    objectOf(*within).name = name;
    return done;
}
std::uint32_t createStorage(VX_STORAGE* storage, const char16_t* name, std::uint32_t, std::uint32_t, std::uint32_t,
                            VX_STORAGE** within) {
    if (!within) return VX_STG_INVALID_PARAMETER;
    *within = nullptr;
    auto created = name ? objectOf(storage).storage->createStorage(name) : nullptr;
    return created ? handOutWithin(std::move(created), name, within) : VX_STG_INVALID_NAME;
}
std::uint32_t openWithin(VX_STORAGE* storage, const char16_t* name, VX_STORAGE* priority, std::uint32_t,
                         void* exclusions, std::uint32_t reserved, VX_STORAGE** within) {
    if (!name || !within || priority || exclusions || reserved) return VX_STG_INVALID_PARAMETER;
    *within = nullptr;
    auto found = objectOf(storage).storage->storage(name);
    return found ? handOutWithin(std::move(found), name, within) : VX_STG_NOT_FOUND;
}
std::uint32_t copyStorage(VX_STORAGE* storage, std::uint32_t count, const VX_GUID* excluded, void* exclusions,
                          VX_STORAGE* to) {
    if (count || excluded || exclusions || !to) return VX_STG_INVALID_PARAMETER;
    const auto from = objectOf(storage).storage, target = objectOf(to).storage;
    return from != target && from->copyTo(*target) ? done : VX_STG_FAILED;
}
std::uint32_t commit(VX_STORAGE* storage, std::uint32_t) {
    const StorageObject& object = objectOf(storage);
    if (!object.storage->isRoot()) return VX_STG_FAILED;
    if (object.path.empty()) return VX_STG_NOT_IMPLEMENTED;  // the storage is only in memory
    return saveStorage(*object.storage, object.path) ? done : VX_STG_FAILED;
}
std::uint32_t setClass(VX_STORAGE* storage, const VX_GUID* id) {
    if (!id) return VX_STG_INVALID_POINTER;
    std::memcpy(objectOf(storage).storage->classId.data(), id, sizeof *id);
    return done;
}
std::uint32_t describeStorage(VX_STORAGE* storage, VX_STORAGE_INFO* info, std::uint32_t withoutName) {
    if (!info) return VX_STG_INVALID_POINTER;
    const StorageObject& object = objectOf(storage);
    constexpr std::uint32_t ordinary = 1, rootInMemory = 3;
    const bool isInMemory = object.storage->isRoot() && object.path.empty();
    *info = {withoutName ? nullptr : object.name.c_str(), isInMemory ? rootInMemory : ordinary, 0, {}};
    std::memcpy(&info->classId, object.storage->classId.data(), sizeof info->classId);
    return done;
}

constexpr VX_STORAGE_TABLE storageTable = {
    .QueryInterface = [](VX_STORAGE* storage, const VX_GUID* id,
                         void** object) { return query(storage, id, object, storageId); },
    .AddRef = addReference<VX_STORAGE>,
    .Release = release<VX_STORAGE>,
    .CreateStream = Guarded<createStream>::run,
    .OpenStream = Guarded<openStream>::run,
    .CreateStorage = Guarded<createStorage>::run,
    .OpenStorage = Guarded<openWithin>::run,
    .CopyTo = Guarded<copyStorage>::run,
    .MoveElementTo = notThere,
    .Commit = Guarded<commit>::run,
    .Revert = notThere,
    .EnumElements = notThere,
    .DestroyElement = notThere,
    .RenameElement = notThere,
    .SetElementTimes = notThere,
    .SetClass = setClass,
    .SetStateBits = [](VX_STORAGE*, std::uint32_t, std::uint32_t) { return done; },
    .Stat = describeStorage,
};

std::string newTemporaryFile() {
    std::error_code failed;
    std::string path = (std::filesystem::temp_directory_path(failed) / "vxeXXXXXX").string();
    const int file = failed ? -1 : ::mkstemp(path.data());
    if (file < 0) return {};
    ::close(file);
    return path;
}

}  // namespace

VX_STORAGE* handOutStorage(std::shared_ptr<Storage> storage, const std::string& path) {
    auto* object = new StorageObject;
    object->table = &storageTable;
    object->storage = std::move(storage);
    object->path = path;
    object->name = path.empty() ? u"Temp" : std::u16string(fromUtf8(path).view());
    return object;
}

std::shared_ptr<Storage> storageBehind(VX_STORAGE* storage) { return storage ? objectOf(storage).storage : nullptr; }

std::uint32_t KRStgCreateDocfile(const char16_t* name, std::uint32_t, std::uint32_t, VX_STORAGE** storage) {
    if (!storage) return VX_STG_INVALID_POINTER;
    *storage = nullptr;
    const std::string path = name ? toUtf8(name) : newTemporaryFile();
    auto root = std::make_shared<Storage>(StorageFormat::portable);
    // Creates the file now, to find out whether it can be written. An existing file keeps its content until Commit().
    std::error_code failed;
    const bool isThere = std::filesystem::exists(path, failed);
    if (path.empty() || failed || (!isThere && !saveStorage(*root, path))) return VX_STG_FAILED;
    *storage = handOutStorage(std::move(root), path);
    return done;
}

int vxStgCreateInMemory(const char16_t* name, std::uint32_t, std::uint32_t, VX_STORAGE** storage) {
    if (!storage) return static_cast<int>(VX_STG_INVALID_POINTER);
    *storage = handOutStorage(std::make_shared<Storage>(StorageFormat::portable));
    if (name) objectOf(*storage).name = name;
    return 0;
}

int vxStgOpenFromMemory(const void* bytes, int length, VX_STORAGE*, std::uint32_t, void*, std::uint32_t,
                        VX_STORAGE** storage) {
    if (!storage) return static_cast<int>(VX_STG_INVALID_POINTER);
    *storage = nullptr;
    if (!bytes || length <= 0) return static_cast<int>(VX_STG_FAILED);
    auto root = readStorage({static_cast<const std::byte*>(bytes), static_cast<std::size_t>(length)});
    if (!root) return static_cast<int>(VX_STG_FAILED);
    *storage = handOutStorage(std::move(root));
    return 0;
}

void* vxStgSaveToMemory(VX_STORAGE* storage, VX_HANDLE report, int* length) {
    if (length) *length = 0;
    if (!storage || !length || !objectOf(storage).storage->isRoot()) return nullptr;
    return answerHost<void*>("vxStgSaveToMemory", report, nullptr, [&](const VX_INSTANCE& instance) -> void* {
        const std::vector<std::byte> bytes = storageBytes(*objectOf(storage).storage);
        if (bytes.size() > std::size_t{std::numeric_limits<int>::max()}) return nullptr;
        *length = static_cast<int>(bytes.size());
        return copyForHost(instance, bytes);
    });
}

std::uint32_t KRStgOpenStorage(const char16_t* name, VX_STORAGE* priority, std::uint32_t, void* exclusions,
                               std::uint32_t reserved, VX_STORAGE** storage) {
    if (!storage) return VX_STG_INVALID_POINTER;
    *storage = nullptr;
    if (!name || priority || exclusions || reserved) return VX_STG_INVALID_PARAMETER;
    const std::string path = toUtf8(name);
    auto root = openStorage(path);
    if (!root) return VX_STG_FAILED;
    *storage = handOutStorage(std::move(root), path);
    return done;
}
