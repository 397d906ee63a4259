// Pictures of a PDF file. Each is in it once, so a logo on every page costs little.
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
    // A whole picture that this function makes fit for the paper. It is asked once for each picture and size.
    void drawAs(PdfContent& page, const Bitmap& bitmap, const std::function<Bitmap()>& print, const Rect& to);

private:
    void place(PdfContent& page, int object, const Rect& part, const Rect& from, const Rect& to);
    std::size_t hashOf(const Bitmap& bitmap, const Rect& part);
    int objectOf(const Bitmap& bitmap, const Rect& part);
    void write(int object, const Bitmap& bitmap, const Rect& part);

    PdfFile& file_;
    std::map<std::tuple<std::uint64_t, int, int, int, int>, std::size_t> hashes_;  // of parts of settled pixels
    std::map<std::tuple<std::size_t, int, int>, int> objects_;                     // by what they show
    std::map<std::tuple<std::size_t, int, int>, int> printed_;  // by what they were made from, and their size
};
