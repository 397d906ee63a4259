// Pictures that a report shows, kept between paints. Files are looked at again when they changed.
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

// The pixels that a picture has on its device; none: it comes as large as it is.
struct PictureBox {
    Size size;
    bool isOnPaper = false;
};

class PictureStore {
public:
    // Null when there is none. For a box a photograph comes as large as it is drawn there, so that it is not scaled for
    // each painting or page, and many have room here. A document is drawn in its proportions.
    std::shared_ptr<Picture> load(const Text& fileName, const PictureOptions& options, PictureBox box = {});
    std::shared_ptr<Picture> load(const LargeBytes& content, PictureBox box = {});

    // A picture with several frames moves by itself for each object, or each of its rows.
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
        const void* content = nullptr;  // in place of a file
        Size box;                       // empty: as large as it is
        friend bool operator==(const Key&, const Key&) = default;
    };
    struct KeyHash {
        std::size_t operator()(const Key& key) const;
    };
    struct Loaded {
        std::shared_ptr<Picture> picture;
        std::int64_t changed = 0;  // time of the file
        LargeBytes content;        // so that no other one takes its place in memory
        std::size_t size = 0;
        std::list<Key>::iterator used;
    };
    struct Moving {
        const VX_GOB* object = nullptr;
        int row = -1;
        Text fileName;
        std::shared_ptr<Picture> picture;  // of its own: it stands at a frame
        bool waits = false;
    };
    Loaded* find(const Key& key, std::int64_t changed);
    std::shared_ptr<Picture> keep(const Key& key, Loaded loaded);
    template <class Load>
    std::shared_ptr<Picture> loadFor(const Key& key, Loaded as, PictureBox box, Load load);
    void dropOldest();

    std::unordered_map<Key, Loaded, KeyHash> loaded_;
    std::list<Key> lastUsed_;  // the last one first
    std::size_t size_ = 0;
    std::vector<Moving> moving_;
};
