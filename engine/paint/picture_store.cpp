#include "engine/paint/picture_store.h"

#include "engine/paint/context.h"

#include <algorithm>
#include <functional>

namespace {

constexpr std::size_t mostKept = std::size_t{64} << 20;  // bytes of pixels

std::size_t sizeOf(const Picture* picture) {
    if (!picture) return 0;
    const Size size = picture->size();
    return std::size_t{4} * static_cast<std::size_t>(size.width) * static_cast<std::size_t>(size.height) *
           static_cast<std::size_t>(picture->frameCount());
}

}  // namespace

std::size_t PictureStore::KeyHash::operator()(const Key& key) const {
    return std::hash<std::u16string_view>()(key.fileName.view()) * 31 +
           std::hash<std::int64_t>()(key.transparent * 1000 + key.page * 10 + key.rotation) +
           std::hash<const void*>()(key.content) + static_cast<std::size_t>(key.box.width * 31 + key.box.height);
}

// What is not much larger than its box stays as it is.
template <class Load>
std::shared_ptr<Picture> PictureStore::loadFor(Key key, Loaded as, Size box, Load load) {
    if (box.width <= 0 || box.height <= 0) return load();
    key.box = box;
    if (const Loaded* found = find(key, as.changed)) return found->picture;
    const std::shared_ptr<Picture> whole = load();
    constexpr int much = 2;
    if (!whole || whole->frameCount() > 1 || !whole->bitmap().opaque || whole->size().width < much * box.width ||
        whole->size().height < much * box.height)
        return whole;
    const Size drawn = key.content ? fittedIn({0, 0, box.width, box.height}, whole->size()).size() : box;
    as.picture = std::make_shared<Picture>(std::vector{Picture::Frame{scaled(whole->bitmap(), drawn)}});
    return keep(key, std::move(as));
}

std::shared_ptr<Picture> PictureStore::load(const Text& fileName, const PictureOptions& options, Size box) {
    if (fileName.empty()) return nullptr;
    const Key key = {fileName, options.page, options.rotation,
                     options.transparent ? std::int64_t{*options.transparent} : -1};
    const std::int64_t changed = pictureFileTime(fileName);
    return loadFor(key, {.changed = changed}, box, [&] {
        if (const Loaded* found = find(key, changed)) return found->picture;
        return keep(key, {.picture = loadPicture(fileName, options), .changed = changed});
    });
}

std::shared_ptr<Picture> PictureStore::load(const LargeBytes& content, Size box) {
    constexpr std::size_t largest = 128 << 20;
    if (!content.given() || content.size() > largest) return nullptr;
    const Key key = {{}, 1, 0, -1, content.identity()};
    return loadFor(key, {.content = content}, box, [&] {
        if (const Loaded* found = find(key, 0)) return found->picture;
        return keep(key, {.picture = loadPicture(content.read()), .content = content});
    });
}

PictureStore::Loaded* PictureStore::find(const Key& key, std::int64_t changed) {
    const auto found = loaded_.find(key);
    if (found == loaded_.end()) return nullptr;
    if (found->second.changed == changed) {
        lastUsed_.splice(lastUsed_.begin(), lastUsed_, found->second.used);
        return &found->second;
    }
    size_ -= found->second.size;
    lastUsed_.erase(found->second.used);
    loaded_.erase(found);
    return nullptr;
}

std::shared_ptr<Picture> PictureStore::keep(const Key& key, Loaded loaded) {
    const std::shared_ptr<Picture> picture = loaded.picture;
    lastUsed_.push_front(key);
    loaded.size = sizeOf(picture.get());
    loaded.used = lastUsed_.begin();
    size_ += loaded.size;
    loaded_[key] = std::move(loaded);
    while (size_ > mostKept && lastUsed_.size() > 1) dropOldest();
    return picture;
}

void PictureStore::dropOldest() {
    const auto found = loaded_.find(lastUsed_.back());
    size_ -= found->second.size;
    loaded_.erase(found);
    lastUsed_.pop_back();
}

const Bitmap* PictureStore::frameOf(const std::shared_ptr<Picture>& picture, const VX_GOB& object, int row,
                                    const Text& fileName) {
    if (!picture) return nullptr;
    if (picture->frameCount() < 2) return &picture->bitmap();
    auto found =
        std::ranges::find_if(moving_, [&](const Moving& each) { return each.object == &object && each.row == row; });
    if (found == moving_.end()) found = moving_.insert(moving_.end(), Moving{&object, row, {}, nullptr, false});
    if (!found->picture || found->fileName != fileName.view()) {
        found->fileName = fileName;
        found->picture = std::make_shared<Picture>(*picture);
        found->waits = false;
    }
    return &found->picture->bitmap();
}

std::vector<NextFrame> PictureStore::framesToAwait() {
    std::vector<NextFrame> frames;
    for (std::size_t i = 0; i < moving_.size(); ++i) {
        Moving& each = moving_[i];
        if (each.waits || !each.picture) continue;
        each.waits = true;
        frames.push_back({static_cast<int>(i), std::max(20, each.picture->delay())});
    }
    return frames;
}

std::optional<AnimatedObject> PictureStore::showNextFrame(int number) {
    if (number < 0 || static_cast<std::size_t>(number) >= moving_.size()) return {};
    Moving& each = moving_[number];
    if (!each.picture) return {};
    each.picture->showNextFrame();
    each.waits = false;
    return AnimatedObject{const_cast<VX_GOB*>(each.object), each.row};
}

void PictureStore::forget(const VX_GOB& object) {
    for (Moving& each : moving_)
        if (each.object == &object) each = {};
}

void PictureStore::clear() {
    loaded_.clear();
    lastUsed_.clear();
    moving_.clear();
    size_ = 0;
}
