// Objects in their band, in pixels from its upper left corner.
//
// An object lies where its attributes say, for the instance's evaluation row. Some are as high as their content, and
// some slide: to the left when what stands there is narrower than designed, or up when what is above is lower. Where
// these lie differs from row to row and depends on their neighbours. So make an ObjectBoxes for the objects that are
// drawn, measured or hit for one row: it computes each of them at most once.
//
//     ObjectBoxes boxes(instance, band, row);
//     for (std::size_t i = 0; i < band.objects.size(); ++i)
//         if (boxes.isVisible(i)) draw(*band.objects[i], boxes[i]);
//
// A detail band that shows several rows side by side is asked for the first row of the line. A label is a row of its
// own: its objects lie in its cell of the sheet and are cut off at the cell's edge.
#pragma once

#include "engine/layout/layout.h"
#include "engine/model/object.h"
#include "engine/model/scale.h"

#include <vector>

// As designed, for the evaluation row. A line lies between its ends; what is as large as the window takes all of it.
int vxGetObjectX(const ScaledReport& report, const VX_GOB& object);
int vxGetObjectY(const ScaledReport& report, const VX_GOB& object);
int vxGetObjectWidth(const ScaledReport& report, const VX_GOB& object);
int vxGetObjectHeight(const ScaledReport& report, const VX_GOB& object);
Rect vxGetObjectRect(const ScaledReport& report, const VX_GOB& object);

bool isHidden(VX_INSTANCE& instance, const VX_GOB& object);        // in every row
bool isForComputing(VX_INSTANCE& instance, const VX_GOB& object);  // a column that has no place: nobody ever sees it
bool isShown(VX_INSTANCE& instance, const VX_GOB& object);         // for the evaluation row
inline bool slides(const VX_GOB& object) { return object.slideLeft || object.slideUp != SlideUp::no; }

// The row whose values an object shows in the line that begins with a row.
int rowShownBy(const VX_INSTANCE& instance, const VX_GOB& object, int row);
bool isInLine(VX_INSTANCE& instance, int shown, int row);  // which may be too short for that object

class ObjectBoxes {
public:
    ObjectBoxes(VX_INSTANCE& instance, const VX_BAND& band, int row);
    void moveTo(int row);

    // By the place of the object in the band
    bool isVisible(std::size_t object);
    Rect operator[](std::size_t object);
    int leftOf(std::size_t object) { return x(object); }                     // without finding the rest
    int bottomOf(std::size_t object) { return y(object) + height(object); }  // the same
    std::size_t placeOf(const VX_GOB& object) const;                         // one that is not there has no box
    PagePlace placeOverPages(std::size_t object);  // of one that grows, in a row that needs several pages

private:
    struct Box {
        const VX_GOB* object = nullptr;
        bool knowsVisible = false, knowsX = false, knowsY = false, knowsHeight = false;
        bool isVisible = false;
        int x = 0, y = 0, height = 0;
    };
    // Measuring may call the host, who may destroy objects: they stay in memory, and here at their places.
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
    bool isEmpty(std::size_t place);  // what grows with its content, and has none
    int onOnePage(std::size_t place, int y);
    Rect inLabel(const Rect& box) const;

    VX_INSTANCE& instance_;
    const VX_BAND& band_;
    int row_;
    std::vector<Box> boxes_;
};

// Space that a border takes around an object
// Other codes take none.
Margins vxBorderInsets(const VX_INSTANCE& instance, int border);
int widestBorder(const VX_INSTANCE& instance);  // on one side
Rect vxOutsetRectByBorder(const VX_INSTANCE& instance, int border, const Rect& object);
// What an object covers of others, with its border.
void vxInflateRectForBorder(VX_INSTANCE& instance, const VX_GOB& object, Rect& area);

// Writes a length of an object into its definition, in units of the report. An expression behind a tab is no longer
// used, but its text stays.
void storeUnits(Attr& length, int units);
Text unitsText(int units, const Text& before);

// As written in the definition, in units of the report
Rect designedRect(const VX_GOB& object);
// Sets the right edge of the report: that of the visible object farthest to the right.
void vxComputeReportWidth(VX_INSTANCE& instance);

// The first one that is wanted, or null: of the foreground, the headers, detail, footer, summary, groups, background.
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
