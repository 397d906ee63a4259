// Pictures that a report shows, kept from one painting to the next. If a file has changed, it is read again. But an
// animation that has already begun goes on with the old frames.
#pragma once

#include "engine/model/instance.h"
#include "engine/model/shapes.h"
#include "engine/paint/paint.h"
#include "engine/rows/large_object.h"
#include "platform/pictures/pictures.h"

#include <cstdint>
#include <list>
#include <memory>
#include <unordered_map>

// The space for a picture, in pixels. If it is empty, load() returns the picture in its own size.
struct PictureBox {
    Size size;
    bool isOnPaper = false;
};

class PictureStore {
public:
    // load() returns null if there is no picture. If the picture is too fine for the box (see isTooFine()), load()
    // returns a copy of the size that is drawn. So photographs are not scaled again for each painting or page, and more
    // of them fit into the store. A copy that is made from `content` keeps the proportions of the picture.
    std::shared_ptr<Picture> load(const Text& fileName, const PictureOptions& options, PictureBox box = {});
    std::shared_ptr<Picture> load(const LargeBytes& content, PictureBox box = {});

    // Returns the current frame of a picture. Each object has its own animation. If `row` is not -1, each row has one,
    // too.
    const Bitmap* frameOf(const std::shared_ptr<Picture>& picture, const VX_GOB& object, int row, const Text& fileName);

    std::vector<NextFrame> framesToAwait();
    std::optional<AnimatedObject> showNextFrame(int number);
    void clear();
    void forget(const VX_GOB& object);

private:
    struct Key {
        Text fileName;
        int page, rotation;
        std::int64_t transparent;
        const void* content = nullptr;  // identifies a picture that is not in a file
        Size box;                       // empty for the original size
        friend bool operator==(const Key&, const Key&) = default;
    };
    struct KeyHash {
        std::size_t operator()(const Key& key) const;
    };
    struct Loaded {
        std::shared_ptr<Picture> picture;
        std::int64_t changed = 0;  // when the file was last changed
        LargeBytes content;        // Keeps the content from being freed, because the key contains its address.
        std::size_t size = 0;
        std::list<Key>::iterator used;
    };
    struct Moving {
        const VX_GOB* object = nullptr;
        int row = -1;
        Text fileName;
        std::shared_ptr<Picture> picture;  // a copy, which remembers its current frame
        bool waits = false;
    };
    Loaded* find(const Key& key, std::int64_t changed);
    std::shared_ptr<Picture> keep(const Key& key, Loaded loaded);
    template <class Load>
    std::shared_ptr<Picture> loadFor(const Key& key, Loaded as, PictureBox box, Load load);
    void dropOldest();

    std::unordered_map<Key, Loaded, KeyHash> loaded_;
    std::list<Key> lastUsed_;  // the most recent one first
    std::size_t size_ = 0;
    std::vector<Moving> moving_;
};
