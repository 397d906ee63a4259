// The positions of objects on a page with its own unit of length.
//
// As in the window, some objects slide into the space that others leave, and some grow with their texts.
#pragma once

#include "engine/layout/objects.h"
#include "engine/model/scale.h"

// Returns how many units of length the page has to the inch: 1000, or 96 if the report measures in pixels, so that its
// lengths don't change.
int positionsPerInch(const VX_INSTANCE& instance);

// What the page is for. If the user can type there, empty fields that take input keep their height.
enum class PageUse : std::uint8_t { reading, typing };

class PagePlaces {
public:
    PagePlaces(VX_INSTANCE& instance, const VX_BAND& band, int row, PageUse use);

    bool isFor(const VX_BAND& band, int row) const { return &band_ == &band && row_ == row; }
    Point slidBy(const VX_GOB& object);  // how far the object has moved from its designed position

private:
    VX_INSTANCE& instance_;
    const VX_BAND& band_;
    const int row_;
    const LayoutScale scale_;
    ObjectBoxes boxes_;
};

// The size of a text that is wrapped to the width of its object
struct TextSize {
    int lines = 1, height = 0;
};
TextSize sizeOfText(VX_INSTANCE& instance, const VX_GOB& object, const Text& text);
