/*
 * Writes parts of bitmaps as image objects and places them on pages. Pictures are found by a hash
 * of their pixels and their size; a new one goes to the file at once, and pages then only refer to
 * its number. In the maps, 0 means that there is no object yet, since PdfFile::reserve() counts
 * from 1.
 */
#include "platform/draw/pdf/pictures.h"

#include "platform/draw/frozen_pixels.h"

namespace {

std::size_t readHash(const Bitmap& bitmap, const Rect& part) {
    // The same bytes are a different picture if their alpha counts, so the flag is part of the
    // hash.
    std::size_t hash = bitmap.opaque;
    for (int y = part.top; y < part.bottom; ++y) {
        const auto* row = reinterpret_cast<const char*>(bitmap.row(y) + part.left);
        hash = hash * 31 + std::hash<std::string_view>()({row, std::size_t(part.width()) * 4});
    }
    return hash;
}

// Returns the colour of a pixel without the alpha by which it is multiplied in a bitmap.
std::uint32_t plainColor(std::uint32_t pixel, std::uint32_t alpha) {
    if (alpha == 0xFF || alpha == 0) return pixel;
    std::uint32_t plain = 0;
    // Adding half of alpha rounds to the nearest value. With an alpha of 128, a part of 64 becomes
    // (64 * 255 + 64) / 128 = 128. The limit is for parts that are greater than their alpha.
    for (int shift = 0; shift < 24; shift += 8)
        plain |= std::min(0xFFu, ((pixel >> shift & 0xFF) * 0xFF + alpha / 2) / alpha) << shift;
    return plain;
}

template <class Use>
void forEachPixel(const Bitmap& bitmap, const Rect& part, Use use) {
    for (int y = part.top; y < part.bottom; ++y)
        for (int x = part.left; x < part.right; ++x) use(bitmap.row(y)[x]);
}

}  // namespace

// Returns a hash of the pixels. If they can't change, it is computed only once, because reading a logo for each page
// can take longer than writing the page.
std::size_t PdfPictures::hashOf(const Bitmap& bitmap, const Rect& part) {
    const std::uint64_t number = FrozenPixels::numberOf(bitmap);
    if (number == 0) return readHash(bitmap, part);
    const auto [known, isNew] = hashes_.try_emplace({number, part.left, part.top, part.right, part.bottom});
    if (isNew) known->second = readHash(bitmap, part);
    return known->second;
}

void PdfPictures::write(int object, const Bitmap& bitmap, const Rect& part) {
    const std::string entries = "/Type/XObject/Subtype/Image/BitsPerComponent 8/Interpolate true/Width " +
                                std::to_string(part.width()) + "/Height " + std::to_string(part.height());
    const std::size_t count = std::size_t(part.width()) * std::size_t(part.height());
    bool isGray = true, isOpaque = true;
    std::string colors;
    colors.reserve(count * 3);
    forEachPixel(bitmap, part, [&](std::uint32_t pixel) {
        const std::uint32_t alpha = bitmap.opaque ? 0xFF : pixel >> 24, color = plainColor(pixel, alpha);
        const char parts[] = {static_cast<char>(color >> 16), static_cast<char>(color >> 8), static_cast<char>(color)};
        colors.append(parts, 3);
        isGray &= parts[0] == parts[1] && parts[1] == parts[2];
        isOpaque &= alpha == 0xFF;
    });
    std::string mask;
    // In PDF, the alpha values are an image of their own, which the viewer applies to the plain
    // colours. It is left out if each pixel is opaque.
    if (!isOpaque) {
        std::string alphas;
        alphas.reserve(count);
        forEachPixel(bitmap, part, [&](std::uint32_t pixel) { alphas += static_cast<char>(pixel >> 24); });
        const int number = file_.reserve();
        file_.writeStream(number, entries + "/ColorSpace/DeviceGray", alphas);
        mask = "/SMask " + pdfReference(number);
    }
    if (isGray) {
        // This works in place, because a value is read from i * 3 before any write reaches that
        // position.
        for (std::size_t i = 0; i < count; ++i) colors[i] = colors[i * 3];
        colors.resize(count);
    }
    file_.writeStream(object, entries + mask + (isGray ? "/ColorSpace/DeviceGray" : "/ColorSpace/DeviceRGB"), colors);
}

int PdfPictures::objectOf(const Bitmap& bitmap, const Rect& part) {
    int& object = objects_[{hashOf(bitmap, part), part.width(), part.height()}];
    if (!object) {
        object = file_.reserve();
        write(object, bitmap, part);
    }
    return object;
}

void PdfPictures::place(PdfContent& page, int object, const Rect& part, const Rect& from, const Rect& to) {
    const double across = double(to.width()) / from.width(), down = double(to.height()) / from.height();
    page.endText();
    page << "q ";
    // An image in PDF fills a square of 1 by 1, so the matrix holds its size and its lower left
    // corner. If `from` reaches from -20 to 80, and `to` begins at 200 and is 50 wide, a part from
    // 0 to 80 becomes 40 wide and begins at 210.
    page.concatenate({part.width() * across, 0, 0, part.height() * down, to.left + (part.left - from.left) * across,
                      page.turned(to.top + (part.bottom - from.top) * down)});
    page << page.nameOf(object) << "Do Q\n";
}

void PdfPictures::draw(PdfContent& page, const Bitmap& bitmap, const Rect& from, const Rect& to) {
    const Rect part = intersection(from, bitmap.area());
    if (!part.empty() && !to.empty()) place(page, objectOf(bitmap, part), part, from, to);
}

void PdfPictures::drawAs(PdfContent& page, const Bitmap& bitmap, const std::function<Bitmap()>& print, const Rect& to) {
    const Rect whole = bitmap.area();
    if (whole.empty() || to.empty()) return;
    // The key has the hash of the original, so a known picture is found without calling print().
    int& object = printed_[{hashOf(bitmap, whole), to.width(), to.height()}];
    if (!object) {
        const Bitmap printed = print();
        object = objectOf(printed, printed.area());
    }
    // The printed version stands for the whole original, so it fills `to` whatever its own size in
    // pixels is.
    place(page, object, whole, whole, to);
}
