// Pictures: loaded from files and from memory, turned, made transparent, greyed, and shown frame by frame.
//
// A file may come from anywhere. One that is damaged, too large or of an unknown kind gives no picture, never a crash.
#pragma once

#include "platform/draw/surface.h"
#include "platform/pictures/stock.h"

#include <cstddef>
#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

struct PictureOptions {
    int page = 1;      // of a file with several pages; a page that is not there is the first
    int rotation = 0;  // degrees clockwise, in quarter turns
    std::optional<Color> transparent;
};

class Picture {
public:
    struct Frame {
        Bitmap bitmap;
        int delay = 0;  // milliseconds until the next frame
    };
    explicit Picture(std::vector<Frame> frames) : frames_(std::move(frames)) {}  // one at least

    Size size() const { return frames_[0].bitmap.area().size(); }
    int frameCount() const { return static_cast<int>(frames_.size()); }
    const Bitmap& bitmap() const { return frames_[current_].bitmap; }  // of the current frame
    int delay() const { return frames_[current_].delay; }
    void showNextFrame() { current_ = (current_ + 1) % frames_.size(); }

private:
    std::vector<Frame> frames_;
    std::size_t current_ = 0;
};

// Null when there is no such picture.
std::unique_ptr<Picture> loadPicture(std::u16string_view fileName, const PictureOptions& options = {});
std::unique_ptr<Picture> loadPicture(std::span<const std::byte> file, const PictureOptions& options = {});

// The picture of a mouse pointer; any other small picture points with its upper left corner.
std::shared_ptr<const CursorPicture> loadCursor(std::u16string_view fileName);

bool savePicture(const Bitmap& bitmap, const std::string& fileName);  // as PNG

// When the file changed last; 0 when there is none. For those who keep pictures.
std::int64_t pictureFileTime(std::u16string_view fileName);

// Gives what is drawn in the area the look of something that cannot be used now.
void grayOut(DeviceContext& device, const Rect& area);
