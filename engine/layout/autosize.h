// Sizes that follow the content. The lines of a text are broken here as they are when it is drawn.
#pragma once

#include "engine/layout/objects.h"
#include "platform/draw/font.h"

#include <algorithm>
#include <optional>

// Of an object that takes the height of its content, for one row. A text of blanks has none, but on the screen a field
// that people fill in is then as high as it was designed.
// Where its row goes over pages, no line of it is cut by the end of one.
int vxMeasureAutoHeight(VX_INSTANCE& instance, const VX_GOB& object, int row, PagePlace place = {});
// Of a text in the width of an object, which may be lower.
int heightOfText(VX_INSTANCE& instance, const VX_GOB& object, const Text& text);
int widthOfText(VX_INSTANCE& instance, const VX_GOB& object, std::u16string_view text);
// Else a box shows its text in one line.
constexpr bool hasRoomForSecondLine(int room, int lineHeight) { return room >= lineHeight + lineHeight / 2; }
// As wide as what it shows; objects that are not aligned to the left keep their width.
int vxGetObjectAutoWidth(VX_INSTANCE& instance, const VX_GOB& object, int row);

// What a text is broken into lines for.
struct TextRoom {
    FontHandle font;
    int width = 0;
    unsigned format = 0;
};

// Lines of rows: as high as their highest object, with the space that the band leaves below its lowest one.
class DetailHeights {
public:
    explicit DetailHeights(VX_INSTANCE& instance);
    int of(int row) { return withSpace(ofObjects(row, {})); }
    int overPages(int row, PagePlace place);  // of one that needs several: none of them has only the space below

private:
    struct GrowingText {  // most objects: nothing but their text differs from row to row
        const VX_GOB* object;
        int top;
        TextRoom room;
        int blank;  // its height without a text
    };

    int ofObjects(int row, PagePlace place);  // where the lowest one ends
    int withSpace(int ofObjects) const { return std::max(least_, ofObjects + spaceBelow_); }

    VX_INSTANCE& instance_;
    ObjectBoxes boxes_;
    std::vector<GrowingText> texts_;
    std::vector<std::size_t> others_;  // by their place in the band
    int least_, lowestFixed_ = 0, spaceBelow_ = 0;
};

// The rows whose values decide the height of a row: itself and so many around it. Nothing when it may be any.
struct NearRows {
    int above = 0, below = 0;
    bool operator==(const NearRows&) const = default;
};
std::optional<NearRows> rowsReadByHeights(const VX_INSTANCE& instance);

// A column shows its value as its edit style does.
Text textShownBy(VX_INSTANCE& instance, const VX_GOB& object, int row);
