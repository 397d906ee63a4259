// Computes the sizes of objects whose size follows their content. Texts are broken into lines here in the same way as
// when they are drawn.
#pragma once

#include "engine/layout/objects.h"
#include "platform/draw/font.h"

#include <algorithm>
#include <optional>

// Returns the height of an object in one row. For nested reports, use heightOfChild() (engine/layout/nested.h). If the
// object shows a text and grows with it, its height is 0 if the text is empty or consists of spaces. But on the screen,
// a field in the tab order then keeps its designed height, so that the user can type into it. If the row needs several
// pages, pass the position of the object as `place`, so that no line of its text is cut by the end of a page.
int vxMeasureAutoHeight(VX_INSTANCE& instance, const VX_GOB& object, int row, PagePlace place = {});
// The height that a text needs if its lines are as wide as the object. The object itself may have another height.
int heightOfText(VX_INSTANCE& instance, const VX_GOB& object, const Text& text);
int widthOfText(VX_INSTANCE& instance, const VX_GOB& object, std::u16string_view text);
// Whether a box is high enough for at least half of a second line. Otherwise its text is drawn in one line.
constexpr bool hasRoomForSecondLine(int room, int lineHeight) { return room >= lineHeight + lineHeight / 2; }
// Returns the width of the text that an object shows. An object keeps its designed width if it is not a column, a
// computed field or a text, if its text is not aligned to the left, or if it is a check box or has radio buttons.
int vxGetObjectAutoWidth(VX_INSTANCE& instance, const VX_GOB& object, int row);

// What decides how a text is broken into lines.
struct TextRoom {
    FontHandle font;
    int width = 0;
    unsigned format = 0;
};

// Computes the heights of the lines of a report. A line is one row, or several rows side by side. It ends below its
// lowest object, after the same space that the definition leaves below the lowest object of the band. A line has at
// least the designed height of the band.
class DetailHeights {
public:
    explicit DetailHeights(VX_INSTANCE& instance);
    int of(int row) { return withSpace(ofObjects(row, {})); }
    // The same as of(), for a line that may need several pages. The space below the lowest object never begins another
    // page, even if the line then has less than the designed height.
    int overPages(int row, PagePlace place);

private:
    // A text that grows with its content. Only the content differs from row to row, not the font, the width or the top
    // edge. Most objects that grow are like this.
    struct GrowingText {
        const VX_GOB* object;
        int top;
        TextRoom room;
        int blank;  // height of the object if the text is empty
    };

    int ofObjects(int row, PagePlace place);  // the bottom edge of the lowest object
    int withSpace(int ofObjects) const { return std::max(least_, ofObjects + spaceBelow_); }

    VX_INSTANCE& instance_;
    ObjectBoxes boxes_;
    std::vector<GrowingText> texts_;
    // The other objects that have to be measured in each row, by their index in the band.
    std::vector<std::size_t> others_;
    int least_, lowestFixed_ = 0, spaceBelow_ = 0;
};

// The height of a row can depend on the values of rows near it. `above` says how many rows up the farthest of them is,
// and `below` how many rows down.
struct NearRows {
    int above = 0, below = 0;
    bool operator==(const NearRows&) const = default;
};
// Returns how many rows above and below a row can change the height of this row. Returns std::nullopt if an expression
// makes the height depend on rows far away, or on something other than rows.
std::optional<NearRows> rowsReadByHeights(const VX_INSTANCE& instance);

// The text that an object shows in a row. For a column, this is the result of shownText() (engine/items/item_text.h).
Text textShownBy(VX_INSTANCE& instance, const VX_GOB& object, int row);
