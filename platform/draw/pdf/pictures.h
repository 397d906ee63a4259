// The pictures of a PDF file. A picture that is drawn again in the same size is not written again, so a logo on every
// page takes little space.
#pragma once

#include "platform/draw/bitmap.h"
#include "platform/draw/pdf/content.h"
#include "platform/draw/pdf/file.h"

#include <functional>
#include <map>
#include <tuple>

class PdfPictures {
public:
    explicit PdfPictures(PdfFile& file) : file_(file) {}

    void draw(PdfContent& page, const Bitmap& bitmap, const Rect& from, const Rect& to);
    // Draws another version of a whole picture, such as a smaller or a grey one, which print() returns. print() is only
    // called once for each picture and size.
    void drawAs(PdfContent& page, const Bitmap& bitmap, const std::function<Bitmap()>& print, const Rect& to);

private:
    void place(PdfContent& page, int object, const Rect& part, const Rect& from, const Rect& to);
    std::size_t hashOf(const Bitmap& bitmap, const Rect& part);
    int objectOf(const Bitmap& bitmap, const Rect& part);
    void write(int object, const Bitmap& bitmap, const Rect& part);

    PdfFile& file_;
    // Hashes of FrozenPixels, by their number and the part that was read.
    std::map<std::tuple<std::uint64_t, int, int, int, int>, std::size_t> hashes_;
    // Object numbers, by the hash and size of the picture.
    std::map<std::tuple<std::size_t, int, int>, int> objects_;
    // Object numbers of the pictures that drawAs() has drawn in place of others, by the hash of the original picture
    // and the size on paper.
    std::map<std::tuple<std::size_t, int, int>, int> printed_;
};
