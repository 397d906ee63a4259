/*
 * Keeps loaded pictures under a key of file or content, options and box, and drops the least
 * recently used ones when their pixels take up too much memory. Both load() functions build a key
 * for loadFor(), which asks find() for a scaled copy, then for the whole picture, and reads the
 * source only if both are absent. loaded_, lastUsed_ and size_ describe the same entries and have
 * to change together. Animations are kept apart in moving_. Its indices are the numbers that
 * framesToAwait() hands out and showNextFrame() takes back.
 */
#include "engine/paint/picture_store.h"

#include "engine/paint/context.h"
#include "platform/draw/frozen_pixels.h"

#include <algorithm>
#include <functional>

namespace {

constexpr std::size_t maxKept = std::size_t{64} << 20;  // bytes of pixels

// Counts four bytes per pixel for all frames: 3 frames of 1000 by 500 pixels make 6,000,000 bytes.
// A null picture counts as 0, so the store can also remember that a picture could not be loaded.
std::size_t sizeOf(const Picture* picture) {
    if (!picture) return 0;
    const Size size = picture->size();
    return std::size_t{4} * static_cast<std::size_t>(size.width) * static_cast<std::size_t>(size.height) *
           static_cast<std::size_t>(picture->frameCount());
}

}  // namespace

// Different keys may share a hash: page 1 with rotation 10 and page 2 with rotation 0 both add 20.
// This costs only time, because the map then compares the whole keys.
std::size_t PictureStore::KeyHash::operator()(const Key& key) const {
    return std::hash<std::u16string_view>()(key.fileName.view()) * 31 +
           std::hash<std::int64_t>()(key.transparent * 1000 + key.page * 10 + key.rotation) +
           std::hash<const void*>()(key.content) + static_cast<std::size_t>(key.box.width * 31 + key.box.height);
}

// Whether a smaller copy of the picture should be drawn. That is never so for animated pictures. On the screen, the
// picture must be opaque and at least twice as large as the box. On paper and in metafiles, it only has to be larger
// than the box. Pixels on paper are so small that a copy is good enough.
static bool isTooFine(const Picture* picture, const PictureBox& box) {
    if (!picture || picture->frameCount() > 1 || box.size.width <= 0 || box.size.height <= 0) return false;
    const Size size = picture->size();
    if (box.isOnPaper) return size.width > box.size.width && size.height > box.size.height;
    constexpr int much = 2;
    // For a box of 100 by 100, an opaque picture is copied from 200 by 200 on. On paper, 101 by
    // 101 is enough.
    return picture->bitmap().opaque && size.width >= much * box.size.width && size.height >= much * box.size.height;
}

namespace {

struct SettledPicture {
    explicit SettledPicture(Bitmap&& bitmap) : picture(framesOf(std::move(bitmap))) {}
    static std::vector<Picture::Frame> framesOf(Bitmap&& bitmap) {
        std::vector<Picture::Frame> frames(1);
        frames.front().bitmap = std::move(bitmap);
        return frames;
    }
    // Has to be declared before `pixels`, which is initialized from its bitmap.
    Picture picture;
    const FrozenPixels pixels{picture.bitmap()};
};

}  // namespace

// Returns a picture from the store, or loads it. If a smaller copy is made for the box, only the copy is added to the
// store, because a few whole photographs would fill the store.
template <class Load>
std::shared_ptr<Picture> PictureStore::loadFor(const Key& key, Loaded as, PictureBox box, Load load) {
    Key boxed = key;
    boxed.box = box.size;
    if (const Loaded* found = find(boxed, as.changed)) return found->picture;
    // An entry with a null picture counts as known, too. So a file that could not be loaded is not
    // tried again while its entry is kept and its time stays the same.
    const Loaded* const known = find(key, as.changed);
    const std::shared_ptr<Picture> whole = known ? known->picture : load();
    if (isTooFine(whole.get(), box)) {
        // A picture from a file is stretched to the box: 400 by 200 pixels become 100 by 100 in a
        // box of that size.
        const Size drawn =
            key.content ? fittedIn({0, 0, box.size.width, box.size.height}, whole->size()).size() : box.size;
        const auto copy = std::make_shared<SettledPicture>(scaled(whole->bitmap(), drawn));
        // This pointer leads to the picture but owns the whole SettledPicture, so `pixels` lives
        // as long as anyone holds the picture.
        as.picture = std::shared_ptr<Picture>(copy, &copy->picture);
        return keep(boxed, std::move(as));
    }
    // Keeping a known picture again would list it twice and count its size twice.
    if (known) return whole;
    as.picture = whole;
    return keep(key, std::move(as));
}

std::shared_ptr<Picture> PictureStore::load(const Text& fileName, const PictureOptions& options, PictureBox box) {
    if (fileName.empty()) return nullptr;
    // Without a transparent colour the key gets -1, which cannot be confused with the colour 0.
    const Key key = {fileName, options.page, options.rotation,
                     options.transparent ? std::int64_t{*options.transparent} : -1};
    return loadFor(key, {.changed = pictureFileTime(fileName)}, box, [&] { return loadPicture(fileName, options); });
}

std::shared_ptr<Picture> PictureStore::load(const LargeBytes& content, PictureBox box) {
    constexpr std::size_t largest = 128 << 20;
    if (!content.given() || content.size() > largest) return nullptr;
    const Key key = {{}, 1, 0, -1, content.identity()};
    // `changed` remains 0 here, so find() never takes such an entry for outdated.
    return loadFor(key, {.content = content}, box, [&] { return loadPicture(content.read()); });
}

PictureStore::Loaded* PictureStore::find(const Key& key, std::int64_t changed) {
    const auto found = loaded_.find(key);
    if (found == loaded_.end()) return nullptr;
    if (found->second.changed == changed) {
        // splice() moves the node without copying it, so the iterators in `used` remain valid.
        lastUsed_.splice(lastUsed_.begin(), lastUsed_, found->second.used);
        return &found->second;
    }
    // The file has changed. The entry is removed completely, so that keep() can add the key again.
    size_ -= found->second.size;
    lastUsed_.erase(found->second.used);
    loaded_.erase(found);
    return nullptr;
}

// The key must not be in the store yet, which loadFor() ensures with find(). The newest entry
// stays even if it alone exceeds maxKept.
std::shared_ptr<Picture> PictureStore::keep(const Key& key, Loaded loaded) {
    const std::shared_ptr<Picture> picture = loaded.picture;
    lastUsed_.push_front(key);
    loaded.size = sizeOf(picture.get());
    loaded.used = lastUsed_.begin();
    size_ += loaded.size;
    loaded_[key] = std::move(loaded);
    while (size_ > maxKept && lastUsed_.size() > 1) dropOldest();
    return picture;
}

void PictureStore::dropOldest() {
    const auto found = loaded_.find(lastUsed_.back());
    size_ -= found->second.size;
    loaded_.erase(found);
    lastUsed_.pop_back();
}

// A still picture is returned from `picture` itself, so the caller has to hold on to it while
// using the bitmap.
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

// Reports a frame once and sets `waits`. The animation is reported again only after
// showNextFrame() has cleared it. Delays under 20 milliseconds are raised to 20.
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

// A number can arrive after clear() or forget(). If its entry is gone or empty, nothing is
// returned.
std::optional<AnimatedObject> PictureStore::showNextFrame(int number) {
    if (number < 0 || static_cast<std::size_t>(number) >= moving_.size()) return {};
    Moving& each = moving_[number];
    if (!each.picture) return {};
    each.picture->showNextFrame();
    each.waits = false;
    return AnimatedObject{const_cast<VX_GOB*>(each.object), each.row};
}

// The entries are emptied but not erased, because erasing would shift the numbers of the other
// animations.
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
