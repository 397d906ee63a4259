#include "engine/rows/large_object.h"

#include "engine/rows/rows.h"
#include "platform/files/temporary_file.h"

#include <algorithm>

namespace {

constexpr std::size_t mostInMemory = 10240;

// All long ones lie in one file, because a process can open few. It ends with the last of them.
class SharedFile {
public:
    // Where the bytes lie now; nothing when the disk is full.
    std::optional<std::uint64_t> add(std::span<const std::byte> bytes) {
        if (!file_.isOpen() || !file_.write(end_, bytes)) return {};
        const std::uint64_t place = end_;
        end_ += roomFor(bytes.size());
        return place;
    }
    void drop(std::uint64_t place, std::size_t size) { file_.release(place, roomFor(size)); }
    bool read(std::uint64_t place, std::span<std::byte> bytes) const { return file_.read(place, bytes); }

private:
    // Only whole blocks can be given back.
    static std::uint64_t roomFor(std::size_t size) {
        constexpr std::uint64_t block = 4096;
        return (size + block - 1) / block * block;
    }

    TemporaryFile file_;
    std::uint64_t end_ = 0;
};

std::shared_ptr<SharedFile> sharedFile() {
    static std::weak_ptr<SharedFile> current;
    std::shared_ptr<SharedFile> file = current.lock();
    if (!file) current = file = std::make_shared<SharedFile>();
    return file;
}

}  // namespace

struct LargeBytes::Kept {
    explicit Kept(std::span<const std::byte> bytes) : size(bytes.size()) {
        if (size > mostInMemory) {
            const std::shared_ptr<SharedFile> shared = sharedFile();
            if (const auto added = shared->add(bytes)) {
                file = shared;
                place = *added;
                return;
            }
        }
        inMemory.assign(bytes.begin(), bytes.end());
    }
    ~Kept() {
        if (file) file->drop(place, size);
    }
    Kept(const Kept&) = delete;
    Kept& operator=(const Kept&) = delete;

    std::size_t size;
    std::vector<std::byte> inMemory;
    std::shared_ptr<SharedFile> file;  // null: in memory
    std::uint64_t place = 0;
};

LargeBytes::LargeBytes(std::span<const std::byte> bytes) : kept_(std::make_shared<Kept>(bytes)) {}

std::size_t LargeBytes::size() const { return kept_ ? kept_->size : 0; }

std::vector<std::byte> LargeBytes::read(std::size_t most) const {
    if (!kept_) return {};
    const std::size_t wanted = std::min(most, kept_->size);
    if (!kept_->file) return {kept_->inMemory.begin(), kept_->inMemory.begin() + static_cast<std::ptrdiff_t>(wanted)};
    std::vector<std::byte> bytes(wanted);
    if (!kept_->file->read(kept_->place, bytes)) throw RowsUnreadable();
    return bytes;
}

bool LargeBytes::holds(std::span<const std::byte> bytes) const {
    return given() && size() == bytes.size() && std::ranges::equal(read(), bytes);
}
