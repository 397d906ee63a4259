#include "engine/paint/picture_store.h"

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
           std::hash<std::int64_t>()(key.transparent * 1000 + key.page * 10 + key.rotation);
}

std::shared_ptr<Picture> PictureStore::load(const Text& fileName, const PictureOptions& options) {
    if (fileName.empty()) return nullptr;
    const Key key = {fileName, options.page, options.rotation,
                     options.transparent ? std::int64_t{*options.transparent} : -1};
    const std::int64_t changed = pictureFileTime(fileName);
    const auto found = loaded_.find(key);
    if (found != loaded_.end() && found->second.changed == changed) {
        lastUsed_.splice(lastUsed_.begin(), lastUsed_, found->second.used);
        return found->second.picture;
    }
    if (found != loaded_.end()) {
        size_ -= found->second.size;
        lastUsed_.erase(found->second.used);
        loaded_.erase(found);
    }
    std::shared_ptr<Picture> picture = loadPicture(fileName, options);
    lastUsed_.push_front(key);
    const std::size_t size = sizeOf(picture.get());
    loaded_[key] = {picture, changed, size, lastUsed_.begin()};
    size_ += size;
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
    Moving& each = moving_[static_cast<std::size_t>(number)];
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
