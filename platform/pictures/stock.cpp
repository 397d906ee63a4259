/*
 * Draws pictures and mouse pointers from tables of shapes, at the size that the caller asks for.
 * The shapes are on a grid of 16 by 16 units. A number selects an entry of a table, whose shapes
 * are then drawn one over the other on a transparent surface. To add a picture, it is enough to
 * add an entry with a new number.
 */
#include "platform/pictures/stock.h"

namespace {

constexpr Color ink = rgb(0x45, 0x4F, 0x5B), blue = rgb(0x2F, 0x6F, 0xB5), green = rgb(0x2E, 0x8B, 0x4F);
constexpr Color red = rgb(0xC8, 0x3A, 0x35), amber = rgb(0xE0, 0x95, 0x1E), paper = rgb(0xFF, 0xFF, 0xFF);
constexpr Color pale = rgb(0xD6, 0xE4, 0xF3), gray = rgb(0x9A, 0xA5, 0xB1);

struct Layer {
    Icon sign;
    Color color;
};

// Entries after the last given layer are empty. Picture 213 uses all 7, so a picture with more
// layers needs a longer array.
struct StockPicture {
    int number;
    Layer layers[7];  // from the bottom to the top; layers without a path are not drawn
};

// Shapes for the pictures below
constexpr Layer barrelInside = {{"M2 3.6 C2 1 12 1 12 3.6 L12 11.4 C12 14 2 14 2 11.4 Z"}, pale};
// Repeats the outline of barrelInside and adds the curves of the lid and the middle. It must come
// after barrelInside in a list, or the filling would hide these curves. The same goes for
// sheetInside and sheet.
constexpr Layer barrel = {{"M2 3.6 C2 1 12 1 12 3.6 L12 11.4 C12 14 2 14 2 11.4 Z M2 3.6 C2 6.2 12 6.2 12 3.6 "
                           "M2 7.5 C2 10.1 12 10.1 12 7.5",
                           1.1},
                          ink};
constexpr Layer sheetInside = {{"M2.5 1.5 L9 1.5 L12.5 5 L12.5 14.5 L2.5 14.5 Z"}, paper};
constexpr Layer sheet = {{"M2.5 1.5 L9 1.5 L12.5 5 L12.5 14.5 L2.5 14.5 Z M9 1.5 L9 5 L12.5 5", 1.1}, ink};
// The arrows are only paths, because each is drawn twice: with a width of 4.2 in the colour of
// paper, then with 1.8 in its own colour. That leaves an edge of (4.2 - 1.8) / 2 = 1.2 units,
// which separates the arrow from the barrel.
constexpr const char* downArrow = "M11.5 8 L11.5 14 M8.9 11.6 L11.5 14.2 L14.1 11.6";
constexpr const char* upArrow = "M11.5 14.4 L11.5 8.6 M8.9 10.9 L11.5 8.3 L14.1 10.9";
constexpr Layer lens = {{"O6.5 6.5 4.6"}, pale};
constexpr Layer glass = {{"O6.5 6.5 4.6 M10 10 L14 14", 1.6}, ink};
// Two full lines for 208 and 209. Their other lines end at 6, which leaves room for the sign at
// the lower right.
constexpr Layer rows = {{"M1.5 3 L14.5 3 M1.5 6.5 L14.5 6.5", 1.6}, gray};

constexpr StockPicture pictures[] = {
    // The mark of the current row
    {10, {{{"M3 2.5 L13 8 L3 13.5 L5.6 8 Z"}, blue}}},
    // Retrieve, cancel
    {200, {barrelInside, barrel, {{downArrow, 4.2}, paper}, {{downArrow, 1.8}, green}}},
    {201, {{{"O8 8 6.6"}, red}, {{"M5.4 5.4 L10.6 10.6 M10.6 5.4 L5.4 10.6", 1.9}, paper}}},
    // Next and prior page, first and last row
    {202, {{{"M3.5 3 L8.5 8 L3.5 13 M8.5 3 L13.5 8 L8.5 13", 2}, blue}}},
    {203, {{{"M12.5 3 L7.5 8 L12.5 13 M7.5 3 L2.5 8 L7.5 13", 2}, blue}}},
    {204, {{{"M3 3 L3 13", 2}, ink}, {{"M12.5 3 L7 8 L12.5 13", 2}, blue}}},
    {205, {{{"M13 3 L13 13", 2}, ink}, {{"M3.5 3 L9 8 L3.5 13", 2}, blue}}},
    // Sort, filter
    {206,
     {{{"M7.5 3.5 L14.5 3.5 M7.5 7 L13 7 M7.5 10.5 L11.5 10.5 M7.5 14 L10 14", 1.6}, ink},
      {{"M3.5 2.5 L3.5 13 M1 10.6 L3.5 13.3 L6 10.6", 1.7}, blue}}},
    {207,
     {{{"M1.8 2.5 L14.2 2.5 L9.6 8.2 L9.6 13.8 L6.4 12 L6.4 8.2 Z"}, pale},
      {{"M1.8 2.5 L14.2 2.5 L9.6 8.2 L9.6 13.8 L6.4 12 L6.4 8.2 Z", 1.2}, blue}}},
    // Delete, append and insert a row
    {208, {rows, {{"M1.5 10 L6 10 M1.5 13.5 L6 13.5", 1.6}, gray}, {{"M9 9.2 L14 14.2 M14 9.2 L9 14.2", 2}, red}}},
    {209, {rows, {{"M1.5 10 L6 10", 1.6}, gray}, {{"M11.3 8.6 L11.3 14.8 M8.2 11.7 L14.4 11.7", 2}, green}}},
    {210,
     {{{"M1.5 2.5 L14.5 2.5 M1.5 13.5 L14.5 13.5", 1.6}, gray},
      {{"M8 8 L14.5 8", 2}, green},
      {{"M1.5 8 L5.5 8 M3.5 5.8 L5.7 8 L3.5 10.2", 1.6}, green}}},
    // Icons for saving changes in the database, and for saving rows as a file
    {211, {barrelInside, barrel, {{upArrow, 4.2}, paper}, {{upArrow, 1.8}, amber}}},
    {212,
     {{{"M2 2 L11.5 2 L14 4.5 L14 14 L2 14 Z"}, blue},
      {{"M4.5 2.6 L10.5 2.6 L10.5 6 L4.5 6 Z"}, pale},
      {{"M4.2 8.6 L11.8 8.6 L11.8 14 L4.2 14 Z"}, paper},
      {{"M5.6 10.4 L10.4 10.4 M5.6 12.2 L10.4 12.2", 0.8}, gray}}},
    // Print, preview, rulers
    {213,
     {{{"M4 6.5 L4 1.8 L12 1.8 L12 6.5 Z"}, paper},
      {{"M4 6.5 L4 1.8 L12 1.8 L12 6.5", 1.1}, ink},
      {{"M1.5 7.4 C1.5 6.6 1.9 6.2 2.7 6.2 L13.3 6.2 C14.1 6.2 14.5 6.6 14.5 7.4 L14.5 12 L1.5 12 Z"}, ink},
      {{"M4 9.8 L12 9.8 L12 14.3 L4 14.3 Z"}, paper},
      {{"M4 9.8 L12 9.8 L12 14.3 L4 14.3 Z", 1.1}, ink},
      {{"M5.8 11.4 L10.2 11.4 M5.8 12.9 L9 12.9", 0.8}, gray},
      {{"O12.5 8 0.7"}, green}}},
    {214,
     {sheetInside,
      sheet,
      {{"M4.6 5 L7 5 M4.6 7.2 L7 7.2", 0.9}, gray},
      {{"O9.6 9.6 3.1"}, pale},
      {{"O9.6 9.6 3.1 M12 12 L14.6 14.6", 1.5}, blue}}},
    {215,
     {{{"M1.2 5 L14.8 5 L14.8 11.5 L1.2 11.5 Z"}, rgb(0xFB, 0xE3, 0xB0)},
      {{"M1.2 5 L14.8 5 L14.8 11.5 L1.2 11.5 Z", 1}, amber},
      {{"M3.5 5.5 L3.5 8.8 M5.75 5.5 L5.75 7.4 M8 5.5 L8 8.8 M10.25 5.5 L10.25 7.4 M12.5 5.5 L12.5 8.8", 0.9}, ink}}},
    // Query mode, query sort, clear query
    {216, {lens, glass, {{"M5 5.4 C5 3.4 8 3.4 8 5.4 C8 6.4 6.5 6.4 6.5 7.4", 1.2}, blue}, {{"O6.5 9.1 0.7"}, blue}}},
    {217, {lens, glass, {{"M4.6 5 L8.4 5 M4.6 6.8 L7.6 6.8 M4.6 8.6 L6.6 8.6", 1}, blue}}},
    {218, {lens, glass, {{"M4.8 4.8 L8.2 8.2 M8.2 4.8 L4.8 8.2", 1.4}, red}}},
};

struct StockCursor {
    int number;
    Icon sign;
    double x, y;  // the hot spot, on the grid of the icon
    bool filled = false;
};

// The hot spots are the middle of the grid for 3, 4 and 5, and the tip of the arrow for 8 and 17.
constexpr StockCursor cursors[] = {
    {3, {"M8 3.5 L8 12.5 M1.8 8 L6 8 M3.6 6.2 L1.8 8 L3.6 9.8 M10 8 L14.2 8 M12.4 6.2 L14.2 8 L12.4 9.8", 0.9}, 8, 8},
    {4,
     {"M7.2 3.5 L7.2 12.5 M8.8 3.5 L8.8 12.5 M1.4 8 L5.2 8 M3.2 6.2 L1.4 8 L3.2 9.8 M10.8 8 L14.6 8 M12.8 6.2 L14.6 8 "
      "L12.8 9.8",
      0.9},
     8,
     8},
    {5, {"M3.5 8 L12.5 8 M8 1.8 L8 6 M6.2 3.6 L8 1.8 L9.8 3.6 M8 10 L8 14.2 M6.2 12.4 L8 14.2 L9.8 12.4", 0.9}, 8, 8},
    {8, {"M8 1.8 L8 14 M4.8 5 L8 1.8 L11.2 5", 0.9}, 8, 1.8},
    {17,
     {"M2 1.5 L2 9 L3.9 7.4 L5.2 10.2 L6.5 9.6 L5.2 6.9 L7.6 6.7 Z M7.5 11 L14 11 L14 13.8 L7.5 13.8 Z", 0.7},
     2,
     1.5,
     true},
};

}  // namespace

Bitmap stockPicture(int number, Size size) {
    PixelSurface surface(size);
    surface.makeTransparent();
    DeviceContext device(surface);
    for (const StockPicture& picture : pictures) {
        if (picture.number != number) continue;
        for (const Layer& layer : picture.layers)
            if (layer.sign.path) device.draw(layer.sign, surface.area(), layer.color);
        return surface.bitmap();
    }
    return {};
}

CursorPicture stockCursor(int number, int size) {
    for (const StockCursor& cursor : cursors) {
        if (cursor.number != number) continue;
        PixelSurface surface({size, size});
        surface.makeTransparent();
        DeviceContext device(surface);
        // A white edge keeps the pointer visible on anything.
        device.draw(Icon{cursor.sign.path, cursor.sign.stroke + 1.2}, surface.area(), white);
        // Without a stroke, the inside of the shape is filled. This must happen before the black
        // lines are drawn, or it would cover part of their width.
        if (cursor.filled) device.draw(Icon{cursor.sign.path}, surface.area(), white);
        // The lines are 1.2 units thinner than the white ones below them, which leaves 0.6 units
        // on each side, or 1.2 pixels at size 32.
        device.draw(cursor.sign, surface.area(), black);
        // Converts the hot spot from the grid to pixels and cuts off the fraction. For number 8 at
        // size 32, 8 * 32 / 16 = 16 and 1.8 * 32 / 16 = 3.6, so it is at (16, 3).
        return {surface.bitmap(), {static_cast<int>(cursor.x * size / 16), static_cast<int>(cursor.y * size / 16)}};
    }
    return {};
}
