/*
 * Lets a program operate reports without a person or a display, and read back what they show. Key
 * and mouse calls turn names and positions into input events, and the clock can be frozen and
 * moved by hand, so that timing is repeatable. orvexStandAlone() belongs before the other calls,
 * as it switches off the display and freezes the clock. Results come back in two ways: drawn texts
 * from a fresh paint into a recording, and pixels from the surface of the window. The mouse and
 * pixel calls take the handle of a window or of a report.
 */
#include "orvex/testing.h"

#include "engine/api/functions.h"
#include "engine/expr/compile.h"
#include "engine/paint/paint.h"
#include "engine/window/window.h"
#include "platform/pictures/pictures.h"
#include "platform/windows/choices.h"
#include "platform/windows/dialogs.h"
#include "platform/windows/display.h"

#include <algorithm>
#include <charconv>
#include <string>
#include <string_view>

namespace {

// Returns 0 for valid and invalid expressions alike. The verdict is the error text, which is empty
// if the compiler had nothing to report.
int check(VX_INSTANCE& instance, const char16_t* expression, char16_t* error, int size) {
    const Text message = vxCompileExpr(symbolsOf(instance), expression, Root::any, Written::expression).error;
    // One unit is kept back for the closing zero: a size of 5 copies at most 4 units, and a longer
    // message is cut.
    const std::size_t length = std::min(message.size(), static_cast<std::size_t>(size - 1));
    std::copy_n(message.c_str(), length, error);
    error[length] = 0;
    return 0;
}

// Keys

struct NamedKey {
    std::string_view name;
    int key;
};
// The lookup compares names exactly, so upper and lower case matter.
constexpr NamedKey namedKeys[] = {{"Backspace", keyBackspace},
                                  {"Tab", keyTab},
                                  {"Enter", keyEnter},
                                  {"Shift", keyShift},
                                  {"Ctrl", keyControl},
                                  {"Alt", keyAlt},
                                  {"Esc", keyEscape},
                                  {"Space", keySpace},
                                  {"PageUp", keyPageUp},
                                  {"PageDown", keyPageDown},
                                  {"End", keyEnd},
                                  {"Home", keyHome},
                                  {"Left", keyLeft},
                                  {"Up", keyUp},
                                  {"Right", keyRight},
                                  {"Down", keyDown},
                                  {"Insert", keyInsert},
                                  {"Delete", keyDelete},
                                  {"Menu", keyMenu},
                                  {"KeypadDecimal", keyKeypadDecimal}};

// Tries the table, then a single character, then a function key. The order matters for F, which is
// a letter when it stands alone. 0 means that the name is unknown.
int keyNamed(std::string_view name) {
    const auto found = std::ranges::find(namedKeys, name, &NamedKey::name);
    if (found != std::end(namedKeys)) return found->key;
    if (name.size() == 1) return keyOf(static_cast<char16_t>(name[0]));
    int number = 0;  // the number of a function key, from F1 to F12
    // Parses everything after the first character, and the next line checks that this character is
    // F and that no text is left over. F12 gives keyF1 + 11, while F13 and F1x give 0.
    const auto [end, error] = std::from_chars(name.data() + 1, name.data() + name.size(), number);
    const bool isFunctionKey = name.starts_with("F") && end == name.data() + name.size() && number >= 1 && number <= 12;
    return isFunctionKey ? keyF1 + number - 1 : 0;
}

// The character that a key types. With Ctrl, a letter types a control character, such as 1 for Ctrl+A.
std::u16string typedBy(std::string_view name, int key) {
    if (key == keySpace) return u" ";
    // The codes of these keys equal the control characters that they type, so the code itself
    // serves as the text.
    if (key == keyBackspace || key == keyTab || key == keyEnter || key == keyEscape)
        return {static_cast<char16_t>(key)};
    if (key == keyKeypadDecimal) return u".";
    // Other named keys, such as arrows and function keys, type nothing.
    if (name.size() != 1) return {};
    const auto letter = static_cast<char16_t>(name[0]);
    // Keeping the low five bits makes both cases of a letter agree: c is 0x63 and C is 0x43, and
    // both give 3. Ctrl must already be down, which pressKey() ensures by holding it first.
    return {isKeyDown(keyControl) ? static_cast<char16_t>(letter & 0x1F) : letter};
}

// Handles combinations by recursion. For Ctrl+Shift+A it holds Ctrl, then Shift, presses A, and
// releases Shift before Ctrl.
bool pressKey(std::string_view name) {
    // A name of one character is not split, so the plus key can be pressed. Ctrl++ is split at its
    // first plus and leaves the second as the key.
    const std::size_t plus = name.size() > 1 ? name.find('+') : name.npos;
    if (plus != name.npos) {
        const int held = keyNamed(name.substr(0, plus));
        if (!held) return false;
        keyInput(held, true);
        const bool known = pressKey(name.substr(plus + 1));
        // Released even if the rest of the name was unknown, so that no key stays down for later
        // calls.
        keyInput(held, false);
        return known;
    }
    const int key = keyNamed(name);
    if (!key) return false;
    keyInput(key, true, typedBy(name, key));
    keyInput(key, false);
    return true;
}

// The mouse

void click(Point at, unsigned down, unsigned up) {
    mouseInput({at, down});
    mouseInput({at, up});
}

// Moves the mouse first, whatever is asked. An unknown word therefore returns false, but the
// pointer has already moved.
bool moveMouse(WindowHandle window, Point at, std::string_view what, int steps) {
    constexpr int step = 120, betweenClicks = 1000;
    mouseInput({at});
    if (what == "move") return true;
    if (what == "down") mouseInput({at, messageLeftDown});
    if (what == "up") mouseInput({at, messageLeftUp});
    // One step of the wheel is 120 units, so 2 steps send 240. The sign of steps sets the
    // direction.
    if (what == "wheel") mouseInput({at, messageMouseWheel, steps * step});
    if (what == "right") click(at, messageRightDown, messageRightUp);
    if (what == "click" || what == "double") {
        // Lets time pass, so that this click does not form a double click with one from an earlier
        // call. The second click of a double follows without such a pause.
        advanceClock(betweenClicks);
        click(at, messageLeftDown, messageLeftUp);
    }
    // The first click can close the window, so it is tested again before the second.
    if (what == "double" && isWindow(window)) click(at, messageLeftDown, messageLeftUp);
    return what == "down" || what == "up" || what == "wheel" || what == "right" || what == "click" || what == "double";
}

// Gives 0 for an unknown handle and for a report that has no window.
WindowHandle windowBehind(VX_HANDLE handle) {
    if (isWindow(handle)) return handle;
    const VX_INSTANCE* instance = findInstance(handle);
    return instance ? windowOf(*instance) : 0;
}

// Pictures

using VisitText = void (*)(void* context, int x, int y, const char16_t* text);

int drawnTexts(VX_INSTANCE& instance, const Rect& area, VisitText visit, void* context) {
    const WindowHandle window = windowOf(instance);
    // Pending painting is finished first. This can run code of the program, so checkPinned() has
    // to follow before the instance is used again.
    if (window) updateWindow(window);
    checkPinned();
    const Size size = targetOf(instance).client;
    // Stands in for a screen as large as the client area, and collects the texts that vxPaint()
    // draws.
    Recording recording(DeviceTraits{.size = size});
    DeviceContext device(recording);
    vxPaint(instance, device);
    std::vector<Recording::DrawnText> texts = recording.texts();
    std::erase_if(texts, [&](const Recording::DrawnText& text) { return !meet(text.box, area); });
    // Orders texts from top to bottom, then from left to right. Texts at the same place keep their
    // drawing order.
    std::ranges::stable_sort(texts, {},
                             [](const Recording::DrawnText& text) { return std::pair(text.box.top, text.box.left); });
    // The texts die with this function, so the visitor must copy what it wants to keep.
    for (const Recording::DrawnText& text : texts) visit(context, text.box.left, text.box.top, text.text.c_str());
    return static_cast<int>(texts.size());
}

// Returns null if the window does not draw into pixels, which both callers test. The whole
// top-level window is brought up to date first.
const PixelSurface* pixelsOf(WindowHandle window) {
    updateWindow(topLevelOf(window));
    return dynamic_cast<const PixelSurface*>(&deviceOf(window).surface());
}

}  // namespace

ORVEX_FUNCTION(int, orvexCheckExpression, -5, check, (const char16_t* expression, char16_t* error, int size),
               (expression, error, size))

void orvexStandAlone() {
    useNoDisplay();
    freezeClock();
}
void orvexWait(int milliseconds) { advanceClock(milliseconds); }

int orvexPressKey(const char* name) { return pressKey(name); }
// The key stays down until a call with 0, and influences keys pressed meanwhile. No text is
// passed, so holding a key types nothing.
int orvexHoldKey(const char* name, int down) {
    const int key = keyNamed(name);
    if (key) keyInput(key, down != 0);
    return key != 0;
}
void orvexType(const char16_t* text) {
    for (; *text; ++text) {
        // A line break is sent as the character that Enter types.
        const char16_t character = *text == u'\n' ? u'\r' : *text;
        keyInput(keyOf(character), true, {&character, 1});
        keyInput(keyOf(character), false);
    }
}

int orvexMouse(VX_HANDLE handle, int x, int y, const char* what, int steps) {
    const WindowHandle window = windowBehind(handle);
    return isWindow(window) && moveMouse(window, toScreen(window, {x, y}), what, steps);
}

const char* orvexPointer(VX_HANDLE window, int x, int y) {
    // Indexed by the value of CursorShape, so the order must follow that enumeration.
    static constexpr const char* shapes[] = {
        "arrow", "text", "wait", "cross", "size across", "size down", "size rising", "size falling", "size all",
        "hand",  "no",   "help", "split", "column",      "row",       "up",          "busy"};
    orvexMouse(window, x, y, "move", 0);
    // The current cursor can be read only as the result of replacing it here, so the next line
    // puts it back.
    const Cursor shown = setCursor(CursorShape::arrow);
    setCursor(shown);
    return shown.picture ? "picture" : shapes[static_cast<std::size_t>(shown.shape)];
}

void orvexAnswerBox(int answer) { prepareBoxAnswer(answer); }
void orvexShownBoxes(void (*visit)(void*, const char16_t*, const char16_t*), void* context) {
    for (const ShownBox& box : takeShownBoxes()) visit(context, box.caption.c_str(), box.text.c_str());
}

int orvexDrawnTexts(VX_HANDLE report, int left, int top, int right, int bottom, VisitText visit, void* context) {
    // The fallback is -1 because 0 is a valid count of texts.
    return answerHost<int>("orvexDrawnTexts", report, -1, [&](VX_INSTANCE& instance) {
        return drawnTexts(instance, {left, top, right, bottom}, visit, context);
    });
}

int orvexPixel(VX_HANDLE handle, int x, int y) {
    const WindowHandle window = windowBehind(handle);
    const PixelSurface* pixels = pixelsOf(window);
    // The bitmap is addressed in coordinates of the top-level window, so a point in a child window
    // is converted by way of the screen.
    const Point at = toClient(topLevelOf(window), toScreen(window, {x, y}));
    if (!pixels || !pixels->area().contains(at)) return codeOf(Status::failed);
    const Bitmap& bitmap = pixels->bitmap();
    // Pixels lie row by row: at a width of 100, the point (3, 2) is at index 203. Red is in the
    // higher bits, so 0xFF8000 is passed to rgb() as 255, 128, 0.
    const std::uint32_t pixel = bitmap.pixels[at.y * bitmap.width + at.x];
    return static_cast<int>(rgb(pixel >> 16 & 0xFF, pixel >> 8 & 0xFF, pixel & 0xFF));
}

int orvexSavePicture(VX_HANDLE handle, const char* fileName) {
    const PixelSurface* pixels = pixelsOf(windowBehind(handle));
    return pixels && savePicture(pixels->bitmap(), fileName);
}

void orvexCallNames(void (*visit)(void*, const char*), void* context) {
    for (const FunctionRow* row = FunctionRow::first(); row; row = row->next)
        visit(context, std::string(row->name).c_str());
}
