/*
 * Turns the bytes of picture files into bitmaps with multiplied alpha, and bitmaps into PNG files.
 * Loading points a TIFF file to the wanted page, and lets GdkPixbuf decode the bytes within limits
 * for width, height and pixels. The result is copied into frames that no longer depend on the
 * library, and then made transparent and rotated. Mouse pointers are read and decoded in the same
 * way, but use a single picture and its hot spot.
 */
#include "platform/pictures/pictures.h"

#include "platform/files/output_file.h"
#include "platform/files/whole_file.h"
#include "platform/text/unicode.h"

#include <gdk-pixbuf/gdk-pixbuf.h>

#include <cstdlib>
#include <cstring>
#include <filesystem>

namespace {

// Limits for pictures. No picture on a page needs to be larger, and ordinary machines have enough memory for one of
// this size.
constexpr std::size_t largestFile = 128 << 20;
// 64 binary millions: a picture of 8192 by 8192 pixels just fits. framesOf() also uses this limit
// for the frames of an animation together.
constexpr long long maxPixels = 64 << 20;
constexpr int longestSide = 32767;
// Limits for damaged files, which can have millions of frames, or a list of pages that never ends.
constexpr int maxFrames = 2000, maxPages = 10000;

template <class Object>
struct Unref {
    void operator()(Object* object) const { g_object_unref(object); }
};
template <class Object>
using Handle = std::unique_ptr<Object, Unref<Object>>;

std::vector<std::byte> readFile(std::u16string_view name) {
    return readWholeFile(toUtf8(name), largestFile).value_or(std::vector<std::byte>());
}

// The pages of a TIFF file are a linked list. The library only reads the page to which the header points. So the header
// is changed to point to the page that is needed.
class TiffPages {
public:
    explicit TiffPages(std::span<const std::byte> file) : file_(file) {}

    bool isTiff() const {
        return file_.size() > 8 &&
               (std::memcmp(file_.data(), "II*\0", 4) == 0 || std::memcmp(file_.data(), "MM\0*", 4) == 0);
    }

    // Follows the list from the header. Each page has a count of entries in 2 bytes, the entries
    // of 12 bytes each, and then the place of the next page. With 10 entries at place 8, that link
    // is at 8 + 2 + 120 = 130. If the list ends too early, the copy stays unchanged, so the first
    // page is loaded.
    std::vector<std::byte> startingAt(int page) const {
        std::vector<std::byte> turned(file_.begin(), file_.end());
        std::size_t place = number(4, 4);
        for (int at = 1; at < std::min(page, maxPages); ++at) {
            const std::size_t next = number(place + 2 + number(place, 2) * 12, 4);
            if (next == 0 || next >= file_.size()) return turned;
            place = next;
        }
        // The offset must be in the byte order of the file: 0x1234 becomes 34 12 00 00 in an II
        // file, and 00 00 12 34 in an MM file.
        for (int i = 0; i < 4; ++i) turned[4 + i] = std::byte(place >> 8 * (isLittle() ? i : 3 - i));
        return turned;
    }

private:
    bool isLittle() const { return file_[0] == std::byte('I'); }

    std::size_t number(std::size_t place, int bytes) const {
        if (place + bytes > file_.size()) return 0;
        std::size_t value = 0;
        for (int i = 0; i < bytes; ++i)
            value |= std::to_integer<std::size_t>(file_[place + i]) << 8 * (isLittle() ? i : bytes - 1 - i);
        return value;
    }

    std::span<const std::byte> file_;
};

// Gives up if a picture is too large. The loader calls this when it knows the size. For most formats, that is before it
// allocates memory.
void checkSize(GdkPixbufLoader* loader, int width, int height, gpointer tooLarge) {
    if (width <= longestSide && height <= longestSide && 1LL * width * height <= maxPixels) return;
    *static_cast<bool*>(tooLarge) = true;
    gdk_pixbuf_loader_set_size(loader, 0, 0);  // makes the loader give up
}

Handle<GdkPixbufAnimation> decode(std::span<const std::byte> file) {
    bool tooLarge = false;
    const Handle<GdkPixbufLoader> loader(gdk_pixbuf_loader_new());
    g_signal_connect(loader.get(), "size-prepared", G_CALLBACK(checkSize), &tooLarge);
    const bool read =
        gdk_pixbuf_loader_write(loader.get(), reinterpret_cast<const guchar*>(file.data()), file.size(), nullptr);
    // Some formats are only decoded when no more bytes can follow, so errors can still turn up
    // here.
    const bool complete = gdk_pixbuf_loader_close(loader.get(), nullptr);
    GdkPixbufAnimation* picture = gdk_pixbuf_loader_get_animation(loader.get());
    if (!read || !complete || tooLarge || !picture) return nullptr;
    // The animation belongs to the loader, which is released on return. So the result needs a
    // reference of its own.
    return Handle<GdkPixbufAnimation>(GDK_PIXBUF_ANIMATION(g_object_ref(picture)));
}

// Packs a pixel with alpha in the highest byte, and the colours multiplied by it. Adding 127
// rounds to the nearest value: 100 with alpha 130 gives 13127 / 255 = 51, not 50.
std::uint32_t multiplied(unsigned red, unsigned green, unsigned blue, unsigned alpha) {
    const auto part = [=](unsigned color) { return (color * alpha + 127) / 255; };
    return alpha << 24 | part(red) << 16 | part(green) << 8 | part(blue);
}

Bitmap bitmapOf(const GdkPixbuf* picture) {
    Bitmap bitmap(gdk_pixbuf_get_width(picture), gdk_pixbuf_get_height(picture));
    const int channels = gdk_pixbuf_get_n_channels(picture), stride = gdk_pixbuf_get_rowstride(picture);
    const guint8* pixels = gdk_pixbuf_read_pixels(picture);
    for (int y = 0; y < bitmap.height; ++y)
        for (int x = 0; x < bitmap.width; ++x) {
            const guint8* pixel = pixels + std::size_t(y) * stride + std::size_t(x) * channels;
            bitmap.row(y)[x] = multiplied(pixel[0], pixel[1], pixel[2], channels == 4 ? pixel[3] : 255);
        }
    bitmap.opaque = channels == 3;
    return bitmap;
}

// Counts the pictures of a GIF file. The library does not say how many there are, and may repeat them forever.
class GifBlocks {
public:
    explicit GifBlocks(std::span<const std::byte> file) : file_(file) {}

    // Walks from block to block without decoding them. The colours of the whole file follow the
    // first 13 bytes. Other formats count as one picture, so framesOf() only takes their first
    // frame.
    int countPictures() {
        if (file_.size() < 13 || std::memcmp(file_.data(), "GIF8", 4) != 0) return 1;
        place_ = 13 + sizeOfColors(byte(10));
        int count = 0;
        while (place_ < file_.size() && count < maxFrames) {
            const int kind = byte(place_);
            if (kind == 0x21) {
                place_ += 2;
            } else if (kind == 0x2C) {
                ++count;
                // An image has 10 bytes of description, its own colours if the flags in byte 9 say
                // so, and 1 byte before the data.
                place_ += 11 + sizeOfColors(byte(place_ + 9));
            } else {
                break;
            }
            while (const int length = byte(place_++)) place_ += static_cast<std::size_t>(length);
        }
        return std::max(1, count);
    }

private:
    // A place after the end reads as 0. That ends the loop over the data blocks when a file is cut
    // off.
    int byte(std::size_t place) const { return place < file_.size() ? std::to_integer<int>(file_[place]) : 0; }
    // The lowest 3 bits give the number of colours, at 3 bytes each: flags 0x87 mean 3 << 8 = 768
    // bytes for 256 colours.
    static std::size_t sizeOfColors(int flags) { return flags & 0x80 ? 3u << ((flags & 7) + 1) : 0; }

    std::span<const std::byte> file_;
    std::size_t place_ = 0;
};

std::vector<Picture::Frame> framesOf(GdkPixbufAnimation* picture, int count) {
    std::vector<Picture::Frame> frames;
    if (gdk_pixbuf_animation_is_static_image(picture)) {
        const Handle<GdkPixbuf> upright(
            gdk_pixbuf_apply_embedded_orientation(gdk_pixbuf_animation_get_static_image(picture)));
        frames.push_back({bitmapOf(upright.get())});
        return frames;
    }
    G_GNUC_BEGIN_IGNORE_DEPRECATIONS
    GTimeVal time = {0, 0};
    // The animation plays on a clock that starts at 0 and is moved by each delay, so nothing has
    // to wait.
    const Handle<GdkPixbufAnimationIter> player(gdk_pixbuf_animation_get_iter(picture, &time));
    const long long pixels = 1LL * gdk_pixbuf_animation_get_width(picture) * gdk_pixbuf_animation_get_height(picture);
    // The first frame is always taken. Others must keep the total within maxPixels: at 1024 by
    // 1024 pixels, 64 frames fit.
    for (int i = 0; i < count && (frames.empty() || pixels * (i + 1) <= maxPixels); ++i) {
        const int delay = gdk_pixbuf_animation_iter_get_delay_time(player.get());
        // The pixels are copied before the iterator moves on, because it may use the same memory
        // again.
        frames.push_back({bitmapOf(gdk_pixbuf_animation_iter_get_pixbuf(player.get())), std::max(0, delay)});
        if (delay < 0) break;  // no other frame follows
        g_time_val_add(&time, 1000L * delay);
        gdk_pixbuf_animation_iter_advance(player.get(), &time);
    }
    G_GNUC_END_IGNORE_DEPRECATIONS
    return frames;
}

}  // namespace

std::unique_ptr<Picture> loadPicture(std::span<const std::byte> file, const PictureOptions& options) {
    if (file.empty() || file.size() > largestFile) return nullptr;
    const TiffPages pages(file);
    // Must outlive the decoding and the counting below, as `file` may become a view of it.
    std::vector<std::byte> turned;
    if (options.page > 1 && pages.isTiff()) file = turned = pages.startingAt(options.page);

    const Handle<GdkPixbufAnimation> decoded = decode(file);
    if (!decoded) return nullptr;
    std::vector<Picture::Frame> frames = framesOf(decoded.get(), GifBlocks(file).countPictures());
    for (Picture::Frame& frame : frames) {
        if (frame.bitmap.pixels.empty()) return nullptr;
        if (options.transparent) makeTransparent(frame.bitmap, *options.transparent);
        frame.bitmap = rotated(frame.bitmap, options.rotation);
    }
    return std::make_unique<Picture>(std::move(frames));
}

std::unique_ptr<Picture> loadPicture(std::u16string_view fileName, const PictureOptions& options) {
    return loadPicture(readFile(fileName), options);
}

std::shared_ptr<const CursorPicture> loadCursor(std::u16string_view fileName) {
    constexpr int largest = 256;
    const std::vector<std::byte> file = readFile(fileName);
    const Handle<GdkPixbufAnimation> decoded = file.empty() ? nullptr : decode(file);
    if (!decoded) return nullptr;
    GdkPixbuf* const picture = gdk_pixbuf_animation_get_static_image(decoded.get());
    const auto hot = [&](const char* way) {
        // The loader stores the hot spot as text, if the format has one. Without it, 0 applies.
        const char* const place = gdk_pixbuf_get_option(picture, way);
        return place ? std::atoi(place) : 0;
    };
    CursorPicture cursor = {bitmapOf(picture), {hot("x_hot"), hot("y_hot")}};
    const Rect area = cursor.bitmap.area();
    if (area.right > largest || area.bottom > largest || !area.contains(cursor.hotSpot)) return nullptr;
    return std::make_shared<const CursorPicture>(std::move(cursor));
}

bool savePicture(const Bitmap& bitmap, const std::string& fileName) {
    if (bitmap.pixels.empty()) return false;
    const Handle<GdkPixbuf> picture(gdk_pixbuf_new(GDK_COLORSPACE_RGB, false, 8, bitmap.width, bitmap.height));
    if (!picture) return false;
    for (int y = 0; y < bitmap.height; ++y) {
        guchar* to = gdk_pixbuf_get_pixels(picture.get()) + std::ptrdiff_t{y} * gdk_pixbuf_get_rowstride(picture.get());
        for (int x = 0; x < bitmap.width; ++x) {
            const std::uint32_t pixel = bitmap.row(y)[x];
            *to++ = static_cast<guchar>(pixel >> 16);
            *to++ = static_cast<guchar>(pixel >> 8);
            *to++ = static_cast<guchar>(pixel);
        }
    }
    const std::unique_ptr<OutputFile> file = OutputFile::replace(fileName);
    const auto write = [](const gchar* bytes, gsize count, GError**, gpointer to) -> gboolean {
        return static_cast<OutputFile*>(to)->write(std::as_bytes(std::span(bytes, count)));
    };
    return file && gdk_pixbuf_save_to_callback(picture.get(), write, file.get(), "png", nullptr, nullptr) &&
           file->finish();
}

std::int64_t pictureFileTime(std::u16string_view fileName) {
    std::error_code failed;
    const auto time = std::filesystem::last_write_time(toUtf8(fileName), failed);
    return failed ? 0 : static_cast<std::int64_t>(time.time_since_epoch().count());
}

void grayOut(DeviceContext& device, const Rect& area) {
    // One pixel is enough, since draw() fits it to the area. Alpha 0xAA is 170 of 255, so a third
    // of what was drawn shows through.
    Bitmap veil(1, 1);
    const Color face = systemColor(colorButtonFace);
    veil.pixels[0] = multiplied(redOf(face), greenOf(face), blueOf(face), 0xAA);
    device.draw(veil, area);
}
