// The content of a PDF page. It consists of operators, each with its operands before it. Coordinates are pixels of the
// surface. But y grows upwards from the lower edge, as in all PDF files, while it grows downwards on the surface.
// turned() converts one into the other.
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
    // Each number is followed by a space.
    PdfContent& operator<<(int number);
    PdfContent& operator<<(double number);  // with up to three decimals
    PdfContent& operator<<(const Rect& area);
    void appendCode(unsigned code);  // appends the code of a glyph to the PDF string that is being written

    Size size() const { return size_; }
    int turned(int y) const { return size_.height - y; }
    double turned(double y) const { return size_.height - y; }

    // Applies a matrix to everything that is drawn from now on, until the state is restored.
    void concatenate(const std::array<double, 6>& matrix);
    void appendMatrix(const std::array<double, 6>& matrix);  // appends the matrix as numbers, without an operator

    // Each of these functions writes nothing if its value is already set. clipTo() limits drawing to `clip`. If `clip`
    // contains all of `bounds`, the area that will be drawn, no clip is needed, and clipTo() only ends the current one.
    void clipTo(const Region& clip, const Rect& bounds);
    void endClip();
    void setFill(Color color);
    void setFont(int face, double size);

    // Sets where the next text begins. The position is written relative to that of the previous call, unless endText()
    // was called since then. So similar rows are written in the same way, and can be compressed well.
    void moveText(double x, double y);
    void endText();  // to be called before anything except text is drawn

    // The names by which PDF operators refer to a picture and to an opacity. A picture is given by its object number.
    std::string nameOf(int picture);
    std::string nameOfOpacity(double opacity);

    const std::string& bytes() const { return bytes_; }
    std::string exchange(std::string bytes) { return std::exchange(bytes_, std::move(bytes)); }
    std::string resources(int fonts) const;  // `fonts` is the number of the object that lists all fonts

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
        std::int64_t x = 0, y = 0;  // in thousandths of a pixel, so that rounding errors don't add up
    };
    std::optional<Place> textBefore_;
    std::set<int> pictures_, opacities_;  // object numbers, and opacities in hundredths
};

// Appends a number. `decimals` is the largest number of digits after the point; trailing zeros are left out.
void appendNumber(std::string& text, double number, int decimals);
