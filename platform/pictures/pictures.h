// Pictures: loaded from files and from memory, turned, made transparent, greyed, and shown frame by frame.
//
// A file may come from anywhere, but can't cause a crash. One that is too large or of an unknown kind gives no picture.
// One that is damaged gives no picture, or what could be read of it.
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
    int page = 1;      // for files with several pages; if there is no such page, the first one is loaded
    int rotation = 0;  // in degrees, clockwise; a multiple of 90
    std::optional<Color> transparent;
};

class Picture {
public:
    struct Frame {
        Bitmap bitmap;
        int delay = 0;  // milliseconds until the next frame
    };
    explicit Picture(std::vector<Frame> frames) : frames_(std::move(frames)) {}  // at least one frame

    Size size() const { return frames_[0].bitmap.area().size(); }
    int frameCount() const { return static_cast<int>(frames_.size()); }
    const Bitmap& bitmap() const { return frames_[current_].bitmap; }  // of the current frame
    int delay() const { return frames_[current_].delay; }
    void showNextFrame() { current_ = (current_ + 1) % frames_.size(); }

private:
    std::vector<Frame> frames_;
    std::size_t current_ = 0;
};

// These functions read a picture from a file, or from the content of a file. They return null if the picture can't be
// read.
std::unique_ptr<Picture> loadPicture(std::u16string_view fileName, const PictureOptions& options = {});
std::unique_ptr<Picture> loadPicture(std::span<const std::byte> file, const PictureOptions& options = {});

// Loads a picture for the mouse pointer. If the file names no hot spot, the upper left corner is used. Returns null if
// the picture can't be read, if a side is longer than 256 pixels, or if the hot spot is outside the picture.
std::shared_ptr<const CursorPicture> loadCursor(std::u16string_view fileName);

bool savePicture(const Bitmap& bitmap, const std::string& fileName);  // as PNG, without transparency

// Returns when the file was last changed, or 0 if the file is missing or can't be reached. Code that keeps a picture in
// memory can use this to notice changes.
std::int64_t pictureFileTime(std::u16string_view fileName);

// Makes an area look disabled, with everything that has been drawn there until now.
void grayOut(DeviceContext& device, const Rect& area);
