// The built-in pictures. They are drawn as shapes, so they are sharp at any size.
#pragma once

#include "platform/draw/surface.h"

// Returns a picture by its number, or an empty bitmap if the number is unknown. 10 is the marker of the current row.
// The others are for buttons: 200 retrieve, 201 cancel, 202 next page, 203 prior page, 204 first row, 205 last row, 206
// sort, 207 filter, 208 delete row, 209 append row, 210 insert row, 211 update, 212 save rows as, 213 print, 214
// preview, 215 rulers, 216 query mode, 217 query sort, 218 clear query.
Bitmap stockPicture(int number, Size size = {16, 16});

// A mouse pointer. The built-in ones have numbers: 3 is for the edge of a column, 4 for the divider of a split window,
// 5 for the edge of a row, and 8 points upwards. 17, for dragging a sort key, is not used.
struct CursorPicture {
    Bitmap bitmap;  // empty for an unknown number
    Point hotSpot;
};
CursorPicture stockCursor(int number, int size = 32);
