// Rectangles of objects, in pixels from the upper left corner of their band.
//
// The attributes of an object say where it is, for the evaluation row of the instance. Some objects are as high as
// their content. Others slide: they move if objects to the left of them or above them are larger or smaller than
// designed. So rectangles can differ from row to row and depend on other objects. To draw, measure or hit the objects
// of one row, create an ObjectBoxes. It computes the position and the height of each object at most once.
//
//     ObjectBoxes boxes(instance, band, row);
//     for (std::size_t i = 0; i < band.objects.size(); ++i)
//         if (boxes.isVisible(i)) draw(*band.objects[i], boxes[i]);
//
// If a detail band shows several rows side by side, pass the first row of the line. But pass each label by itself: its
// objects are placed in its cell of the sheet and cut off at the edge of the cell.
#pragma once

#include "engine/layout/layout.h"
#include "engine/model/object.h"
#include "engine/model/scale.h"

#include <vector>

// These return the position and size that the attributes of an object say, before the object slides or grows with its
// content. Attributes have their values for the row that was set with EvaluationRow. The rectangle of a line is the one
// between its ends. An object with `sizeToDisplay` fills the window, the picture, or the page within its margins.
int vxGetObjectX(const ScaledReport& report, const VX_GOB& object);
int vxGetObjectY(const ScaledReport& report, const VX_GOB& object);
int vxGetObjectWidth(const ScaledReport& report, const VX_GOB& object);
int vxGetObjectHeight(const ScaledReport& report, const VX_GOB& object);
Rect vxGetObjectRect(const ScaledReport& report, const VX_GOB& object);

bool isHidden(VX_INSTANCE& instance, const VX_GOB& object);  // in every row
// Whether an object is hidden and has no size. Such an object is only there for expressions to use. Returns false for
// lines, because a horizontal or vertical line has no size, either.
bool isForComputing(VX_INSTANCE& instance, const VX_GOB& object);
// Returns whether an object is visible in the row that was set with EvaluationRow.
bool isShown(VX_INSTANCE& instance, const VX_GOB& object);
inline bool slides(const VX_GOB& object) { return object.slideLeft || object.slideUp != SlideUp::no; }

// Returns the row whose values an object shows, in the line that begins with `row`.
int rowShownBy(const VX_INSTANCE& instance, const VX_GOB& object, int row);
// Whether the row `shown` exists and is in the line of `row`. Pass a result of rowShownBy() as `shown`. A line can have
// fewer rows than the detail band shows side by side.
bool isInLine(VX_INSTANCE& instance, int shown, int row);

class ObjectBoxes {
public:
    ObjectBoxes(VX_INSTANCE& instance, const VX_BAND& band, int row);
    void moveTo(int row);

    // These take the index of an object in the band, which placeOf() returns.
    bool isVisible(std::size_t object);
    Rect operator[](std::size_t object);
    // The left and the bottom edge, without computing the rest of the rectangle. For a label, they are counted from the
    // corner of its cell.
    int leftOf(std::size_t object) { return x(object); }
    int bottomOf(std::size_t object) { return y(object) + height(object); }
    // Returns the index of an object in the band. If the object is not in the band, returns the number of objects
    // there. For this index, operator[] returns an empty rectangle.
    std::size_t placeOf(const VX_GOB& object) const;
    // Where an object begins, counted from the top of the page on which its row begins. Empty unless the object grows
    // with its content and the row can need several pages of paper.
    PagePlace placeOverPages(std::size_t object);

private:
    struct Box {
        const VX_GOB* object = nullptr;
        bool knowsVisible = false, knowsX = false, knowsY = false, knowsHeight = false;
        bool isVisible = false;
        int x = 0, y = 0, height = 0;
    };
    // Measuring can run code of the program, which may destroy objects. Their memory is kept until the operation ends,
    // and their index in this ObjectBoxes stays the same.
    const VX_GOB& object(std::size_t place) const { return *boxes_[place].object; }
    int rowOf(std::size_t place) const { return rowShownBy(instance_, object(place), row_); }
    int x(std::size_t place);
    int y(std::size_t place);
    int width(std::size_t place);
    int height(std::size_t place);
    int textHeight(std::size_t place);
    int childHeight(std::size_t place);
    int slidLeft(std::size_t place, int designed);
    int slidUp(std::size_t place, int designed);
    bool isEmpty(std::size_t place);  // whether the object leaves a gap, because it has no content
    int onOnePage(std::size_t place, int y);
    Rect inLabel(const Rect& box) const;

    VX_INSTANCE& instance_;
    const VX_BAND& band_;
    int row_;
    std::vector<Box> boxes_;
};

// The space that a border takes around an object. Unknown codes take none.
Margins vxBorderInsets(const VX_INSTANCE& instance, int border);
int widestBorder(const VX_INSTANCE& instance);  // the largest space that any border takes at the left or right
Rect vxOutsetRectByBorder(const VX_INSTANCE& instance, int border, const Rect& object);
// Enlarges `area`, which an object covers, by the border of the object. The border can cover other objects, too. The
// borders raised3D and lowered3D do not count.
void vxInflateRectForBorder(VX_INSTANCE& instance, const VX_GOB& object, Rect& area);

// Stores a number as the length of an object in its definition, in units of the report. If the length had an
// expression, the number now counts instead, but the text of the expression stays in the definition.
void storeUnits(Attr& length, int units);
Text unitsText(int units, const Text& before);

// The rectangle that the definition has for an object, in units of the report
Rect designedRect(const VX_GOB& object);
// Sets the right edge of the report: that of the visible object farthest to the right. Objects with `sizeToDisplay` do
// not count.
void vxComputeReportWidth(VX_INSTANCE& instance);

// Returns the first object for which `wanted` is true, or null. The order is: foreground, headers, detail, footer,
// summary, groups, background.
template <class Wanted>
VX_GOB* vxFindObject(VX_INSTANCE& instance, Wanted wanted) {
    VX_GOB* found = nullptr;
    const auto lookIn = [&](const VX_BAND* band) {
        if (!band || found) return;
        for (const auto& object : band->objects)
            if (!found && wanted(*object)) found = object.get();
    };
    lookIn(instance.foreground.get());
    lookIn(&instance.header);
    for (const auto& band : instance.furtherHeaders) lookIn(band.get());
    lookIn(&instance.detail);
    lookIn(&instance.footer);
    lookIn(&instance.summary);
    for (const auto& group : instance.groups) {
        lookIn(&group->header);
        lookIn(&group->trailer);
    }
    lookIn(instance.background.get());
    return found;
}
