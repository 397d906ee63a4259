// What a page of a PDF file shows, as operators with their numbers before them. Numbers are pixels of the surface, but
// y grows upwards from its lower edge, as files have it: turned(y) makes one of the other.
#pragma once

#include "platform/draw/colors.h"
#include "platform/draw/region.h"

#include <array>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <utility>

class PdfContent {
public:
    explicit PdfContent(Size size) : size_(size) {}

    PdfContent& operator<<(std::string_view text) {
        bytes_ += text;
        return *this;
    }
    // Each with a blank behind it
    PdfContent& operator<<(int number);
    PdfContent& operator<<(double number);  // to a thousandth
    PdfContent& operator<<(const Rect& area);
    void appendCode(unsigned code);  // of a glyph, in a text

    Size size() const { return size_; }
    int turned(int y) const { return size_.height - y; }
    double turned(double y) const { return size_.height - y; }

    // What follows is drawn through this matrix, until the state is put back.
    void concatenate(const std::array<double, 6>& matrix);
    void appendMatrix(const std::array<double, 6>& matrix);  // as numbers for an operator

    // Each sets what is not set already.
    void clipTo(const Region& clip, const Rect& bounds);  // no clip where what is drawn lies inside anyway
    void endClip();
    void setFill(Color color);
    void setFont(int face, double size);

    // Where the next text begins. It counts from the one before: rows that look alike are written alike, and pack well.
    void moveText(double x, double y);
    void endText();  // before anything else is drawn

    // What operators call a picture, by its number in the file, and how much of it shines through.
    std::string nameOf(int picture);
    std::string nameOfOpacity(double opacity);

    const std::string& bytes() const { return bytes_; }
    std::string exchange(std::string bytes) { return std::exchange(bytes_, std::move(bytes)); }
    std::string resources(int fonts) const;  // fonts: the object that lists them

private:
    struct State {
        Color fill = black;
        int face = 0;
        double size = 0;
    };
    const Size size_;
    std::string bytes_;
    State state_, stateOutsideClip_;
    std::optional<Region> clip_;
    struct Place {
        std::int64_t x = 0, y = 0;  // in thousandths, so that nothing is lost from text to text
    };
    std::optional<Place> textBefore_;
    std::set<int> pictures_, opacities_;  // the second in hundredths
};

// A number as files have it, without needless digits.
void appendNumber(std::string& text, double number, int decimals);
