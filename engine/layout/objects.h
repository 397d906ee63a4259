// Objects in their band, in pixels from its upper left corner.
//
// An object lies where its attributes say, for the instance's evaluation row. Some are as high as their content, and
// some slide: to the left when what stands there is narrower than designed, or up when what is above is lower. Where
// these lie differs from row to row and depends on their neighbours, so ask an ObjectBoxes for all objects of a band
// that are drawn, measured or hit for one row: it computes each of them once.
//
//     ObjectBoxes boxes(instance, instance.detail, row);
//     for (const auto& object : instance.detail.objects)
//         if (boxes.isVisible(*object)) draw(*object, boxes.of(*object));
//
// A detail band that shows several rows side by side is one line of rows: give its first row. A label is a row of its
// own, in a cell of the sheet that the line is.
#pragma once

#include "engine/layout/layout.h"
#include "engine/model/object.h"

#include <vector>

// As designed, for the evaluation row
int vxGetObjectX(VX_INSTANCE& instance, const VX_GOB& object);
int vxGetObjectY(VX_INSTANCE& instance, const VX_GOB& object);
int vxGetObjectWidth(VX_INSTANCE& instance, const VX_GOB& object);
int vxGetObjectHeight(VX_INSTANCE& instance, const VX_GOB& object);
Rect vxGetObjectRect(VX_INSTANCE& instance, const VX_GOB& object);

// The row whose value the object shows in a line that begins with the given row.
int rowShownBy(const VX_INSTANCE& instance, const VX_GOB& object, int row);

class ObjectBoxes {
public:
    ObjectBoxes(VX_INSTANCE& instance, VX_BAND& band, int row);
    ~ObjectBoxes();
    ObjectBoxes(const ObjectBoxes&) = delete;
    ObjectBoxes& operator=(const ObjectBoxes&) = delete;

    bool isVisible(const VX_GOB& object);  // also false behind the last row
    Rect of(const VX_GOB& object);

private:
    struct State;
    std::unique_ptr<State> state_;
};

// Space that a border takes around the object, and more for some: 1 shadow, 2 box, 3 frame for sizing, 4 line below, 5
// to 8 with depth. Other codes take none.
Margins vxBorderInsets(const VX_INSTANCE& instance, int border);
Rect vxOutsetRectByBorder(const VX_INSTANCE& instance, int border, const Rect& object);
// What has to be painted again around an object, and what it hides. Never less than the border.
void vxInflateRectForBorder(VX_INSTANCE& instance, const VX_GOB& object, Rect& area);
int borderOf(VX_INSTANCE& instance, const VX_GOB& object);

// The report's width is that of what stands farthest to the right.
void vxComputeReportWidth(VX_INSTANCE& instance);

// In the order foreground, headers, detail, footer, summary, groups, background; null when none is wanted.
template <class Wanted>
VX_GOB* vxFindObject(VX_INSTANCE& instance, Wanted wanted) {
    VX_GOB* found = nullptr;
    const auto lookIn = [&](VX_BAND* band) {
        if (!band) return;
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
