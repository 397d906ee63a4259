// Where the objects of a row are on a page that counts in positions of its own.
//
// As in the window, some slide into the room that others leave, and some need more for their text than designed.
#pragma once

#include "engine/layout/objects.h"
#include "engine/model/scale.h"

// Lengths of a report in pixels stay what they are.
int positionsPerInch(const VX_INSTANCE& instance);

// Fields that people fill in on the page need their room without a text, too.
enum class PageUse : std::uint8_t { reading, typing };

class PagePlaces {
public:
    PagePlaces(VX_INSTANCE& instance, const VX_BAND& band, int row, PageUse use);

    bool isFor(const VX_BAND& band, int row) const { return &band_ == &band && row_ == row; }
    Point slidBy(const VX_GOB& object);  // from where it was designed

private:
    VX_INSTANCE& instance_;
    const VX_BAND& band_;
    const int row_;
    const LayoutScale scale_;
    ObjectBoxes boxes_;
};

// Of a text in the width of its object
struct TextSize {
    int lines = 1, height = 0;
};
TextSize sizeOfText(VX_INSTANCE& instance, const VX_GOB& object, const Text& text);
