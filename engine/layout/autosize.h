// Sizes of objects that follow their content. Texts are broken into lines here in the same way as when they are drawn.
#pragma once

#include "engine/layout/objects.h"
#include "platform/draw/font.h"

#include <algorithm>
#include <optional>

// Returns the height of an object in one row. If the object grows with its content, it has no height without a text, or
// with a text of only spaces. But on the screen, a field that the user can edit then keeps its designed height. If the
// row needs several pages, pass the position of the object as `place`, so that no line of its text is cut by the end of
// a page.
int vxMeasureAutoHeight(VX_INSTANCE& instance, const VX_GOB& object, int row, PagePlace place = {});
// The height that a text has if it is as wide as the object. The object itself may be lower.
int heightOfText(VX_INSTANCE& instance, const VX_GOB& object, const Text& text);
int widthOfText(VX_INSTANCE& instance, const VX_GOB& object, std::u16string_view text);
// Whether a box is high enough for two lines. Otherwise its text is shown in one line.
constexpr bool hasRoomForSecondLine(int room, int lineHeight) { return room >= lineHeight + lineHeight / 2; }
// The width of the text that an object shows. Objects without a text, check boxes, radio buttons and texts that are not
// left-aligned keep their designed width.
int vxGetObjectAutoWidth(VX_INSTANCE& instance, const VX_GOB& object, int row);

// What decides how a text is broken into lines.
struct TextRoom {
    FontHandle font;
    int width = 0;
    unsigned format = 0;
};

// The heights of lines of rows. A line ends below its lowest object, after the same space that the definition leaves
// below the lowest object of the band. It is never lower than the band was designed.
class DetailHeights {
public:
    explicit DetailHeights(VX_INSTANCE& instance);
    int of(int row) { return withSpace(ofObjects(row, {})); }
    // The same as of(), for a line that needs several pages. The space below the lowest object never begins another
    // page.
    int overPages(int row, PagePlace place);

private:
    // A text that grows with its content. Between rows only its content differs, not its font or width. Most objects
    // are like this.
    struct GrowingText {
        const VX_GOB* object;
        int top;
        TextRoom room;
        int blank;  // its height without a text
    };

    int ofObjects(int row, PagePlace place);  // the bottom edge of the lowest object
    int withSpace(int ofObjects) const { return std::max(least_, ofObjects + spaceBelow_); }

    VX_INSTANCE& instance_;
    ObjectBoxes boxes_;
    std::vector<GrowingText> texts_;
    std::vector<std::size_t> others_;  // objects that are neither fixed nor in texts_, by their index in the band
    int least_, lowestFixed_ = 0, spaceBelow_ = 0;
};

// How many rows above and below a row have values that can change its height.
struct NearRows {
    int above = 0, below = 0;
    bool operator==(const NearRows&) const = default;
};
// Finds the rows near a row on which its height depends. Returns std::nullopt if it can depend on any other row.
std::optional<NearRows> rowsReadByHeights(const VX_INSTANCE& instance);

// The text that an object shows in a row. That of a column depends on its edit style.
Text textShownBy(VX_INSTANCE& instance, const VX_GOB& object, int row);
