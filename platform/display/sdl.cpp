// Shows windows with SDL. Passes on keys, mouse events, texts of input methods and the clipboard.
#include "platform/display/desktop.h"
#include "platform/display/enlarged.h"
#include "platform/display/keys.h"
#include "platform/display/lost_connection.h"
#include "platform/display/rich_clipboard.h"
#include "platform/display/stylus.h"
#include "platform/windows/display.h"
#include "platform/windows/messages.h"
#include "platform/windows/window.h"

#include <SDL.h>

#include <algorithm>
#include <cmath>
#include <map>
#include <optional>
#include <set>
#include <utility>
#include <vector>

namespace {

class SdlDisplay final : public Display {
public:
    explicit SdlDisplay(const DisplayInput& input) : input_(input) {}
    ~SdlDisplay() override {
        if (!isConnectionLost()) SDL_Quit();
    }

    Rect screenAt(Point place) override {
        const SDL_Point at = {dots(place.x), dots(place.y)};
        SDL_Rect bounds{0, 0, 1920, 1080};
        SDL_GetDisplayUsableBounds(std::max(0, SDL_GetPointDisplayIndex(&at)), &bounds);
        return {pixels(bounds.x), pixels(bounds.y), pixels(bounds.x + bounds.w), pixels(bounds.y + bounds.h)};
    }

    void show(const ShownWindow& wanted) override {
        SDL_Window*& window = windows_[wanted.window];
        const Point corner = {dots(wanted.area.left), dots(wanted.area.top)};
        const Size size = {std::max(1, dots(wanted.area.width())), std::max(1, dots(wanted.area.height()))};
        const bool isNew = !window;
        if (isNew) {
            const Uint32 kind = wanted.isPopup    ? SDL_WINDOW_POPUP_MENU | SDL_WINDOW_SKIP_TASKBAR
                                : wanted.isDialog ? 0
                                                  : SDL_WINDOW_RESIZABLE;
            window = SDL_CreateWindow("", corner.x, corner.y, size.width, size.height, kind | SDL_WINDOW_HIDDEN);
            if (!window) return;
            surviveLostConnection(window);
        } else {
            SDL_SetWindowSize(window, size.width, size.height);
            SDL_SetWindowPosition(window, corner.x, corner.y);
        }
        if (const auto owner = windows_.find(wanted.owner); wanted.isDialog && owner != windows_.end())
            SDL_SetWindowModalFor(window, owner->second);
        // While the user is typing in another program, a dialog must not take the keyboard focus. Otherwise the typed
        // text would answer its question.
        const bool isUnasked = isNew && wanted.isDialog && hadKeys_ && isOtherProgramActive(window);
        if (isUnasked) showsUnasked(window);
        if (isNew && wanted.leavesKeys) leavesKeys(window);
        SDL_ShowWindow(window);
        // Without a window manager, each new window gets the keyboard focus. If this window should not have it, give
        // the focus back. Otherwise keys could be lost when the window closes again.
        SDL_Window* const before = isNew && (wanted.leavesKeys || wanted.isPopup) ? lastUsed() : nullptr;
        if (before && takesKeys(window)) SDL_SetWindowInputFocus(before);
        if (isNew && !wanted.isPopup && !wanted.isDialog) fitOnScreen(window);
        if (isUnasked) SDL_FlashWindow(window, SDL_FLASH_UNTIL_FOCUSED);
        if (wanted.activate && !wanted.isPopup && !isUnasked) SDL_RaiseWindow(window);
        if (!wanted.isPopup && !wanted.leavesKeys && (isNew || wanted.activate)) noteUse(wanted.window);
        SDL_StartTextInput();
    }

    void hide(std::uintptr_t handle) override {
        const auto window = windows_.find(handle);
        if (window == windows_.end()) return;
        // Without a window manager, no other window gets the keyboard focus when the window that has it closes. SDL may
        // not know yet which window has the focus, so ask the server.
        const bool hadKeys = isServerGivingKeys();
        SDL_DestroyWindow(window->second);
        windows_.erase(window);
        std::erase(used_, handle);
        if (givenTo_ == handle) givenTo_ = 0;
        if (SDL_Window* const next = lastUsed(); hadKeys && next) SDL_SetWindowInputFocus(next);
    }

    void raise(std::uintptr_t handle) override {
        const auto window = windows_.find(handle);
        if (window == windows_.end()) return;
        if (isMinimised(handle)) SDL_RestoreWindow(window->second);
        SDL_RaiseWindow(window->second);
        giveKeys(handle);
    }
    void giveKeys(std::uintptr_t handle) override {
        const auto found = windows_.find(handle);
        SDL_Window* const window = found == windows_.end() ? nullptr : found->second;
        const bool isList = window && (SDL_GetWindowFlags(window) & SDL_WINDOW_POPUP_MENU);
        if (!window || isList || SDL_GetKeyboardFocus() == window || hasWindowManager(window) || !hasKeys()) return;
        SDL_SetWindowInputFocus(window);
        if (clickedIn_ == handle) givenTo_ = handle;
    }
    bool isMinimised(std::uintptr_t handle) override {
        const auto window = windows_.find(handle);
        return window != windows_.end() && (SDL_GetWindowFlags(window->second) & SDL_WINDOW_MINIMIZED);
    }

    void present(std::uintptr_t handle, const Bitmap& picture, const Rect& changed) override {
        const auto window = windows_.find(handle);
        SDL_Surface* const surface = window == windows_.end() ? nullptr : SDL_GetWindowSurface(window->second);
        if (!surface) return;
        // How many neighbouring pixels are mixed with the changed ones, and so change, too.
        const int around = scale_ == std::floor(scale_) ? 0 : 1;
        const Rect wanted = changed.grownBy(around), all = {0, 0, dots(picture.width), dots(picture.height)};
        const Rect area = intersection({dots(wanted.left), dots(wanted.top), dots(wanted.right), dots(wanted.bottom)},
                                       {0, 0, std::min(surface->w, all.right), std::min(surface->h, all.bottom)});
        if (area.empty()) return;
        const std::vector<std::uint32_t> large =
            scale_ == 1 ? std::vector<std::uint32_t>() : enlarged(picture, scale_, area);
        const std::uint32_t* const from = scale_ == 1 ? picture.row(area.top) + area.left : large.data();
        SDL_ConvertPixels(area.width(), area.height(), SDL_PIXELFORMAT_ARGB8888, from,
                          (scale_ == 1 ? picture.width : area.width()) * 4, surface->format->format,
                          static_cast<char*>(surface->pixels) + area.top * surface->pitch +
                              area.left * surface->format->BytesPerPixel,
                          surface->pitch);
        const SDL_Rect to = {area.left, area.top, area.width(), area.height()};
        SDL_UpdateWindowSurfaceRects(window->second, &to, 1);
    }

    void setTitle(std::uintptr_t handle, std::u16string_view title) override {
        const auto window = windows_.find(handle);
        if (window == windows_.end()) return;
        SDL_SetWindowTitle(window->second, utf8(title).c_str());
        setTitleOfAnyLetters(window->second, utf8(title));
    }

    void setCursor(CursorShape shape, const CursorPicture* picture) override {
        SDL_Cursor* const before = std::exchange(drawnCursor_, picture ? cursorOf(*picture) : nullptr);
        SDL_SetCursor(drawnCursor_ ? drawnCursor_ : cursorOf(shape));
        if (before) SDL_FreeCursor(before);
    }

    double penPressure() override { return pen_.pressure(); }

    void setTextPlace(const Rect& place) override {
        const SDL_Rect area = {dots(place.left), dots(place.top), dots(place.width()), dots(place.height())};
        SDL_SetTextInputRect(&area);
    }

    // Ends the unfinished text of an input method. The caller then types this text into the field with the focus. The
    // input method may send the same text a moment later, when another field may have the focus. So typed() ignores it.
    void endComposing() override {
        typedAlready_ = std::exchange(composed_, {});
        // Only SDL_StopTextInput() makes the input method end its unfinished text. But this function also discards the
        // waiting text events, so keep them meanwhile.
        std::vector<SDL_Event> waiting(maxWaiting);
        const int count = SDL_PeepEvents(waiting.data(), maxWaiting, SDL_GETEVENT, SDL_FIRSTEVENT, SDL_LASTEVENT);
        SDL_StopTextInput();
        SDL_StartTextInput();
        SDL_PeepEvents(waiting.data(), std::max(0, count), SDL_ADDEVENT, SDL_FIRSTEVENT, SDL_LASTEVENT);
    }

    std::u16string clipboard() override {
        if (isOnX()) return utf16(offeredText(TextKind::plain).c_str());
        char* const text = SDL_GetClipboardText();
        const std::u16string result = utf16(text);
        SDL_free(text);
        return result;
    }
    std::string richClipboard() override { return isOnX() ? offeredText(TextKind::rtf) : std::string(); }
    void setClipboard(std::u16string_view text, std::string_view rtf) override {
        if (isOnX())
            offered_.emplace(utf8(text), std::string(rtf));
        else
            SDL_SetClipboardText(utf8(text).c_str());
    }

    bool wait(int milliseconds) override {
        SDL_Event event;
        const int longest = lostKeysAt_ ? std::min(milliseconds, untilAway) : milliseconds;
        if (SDL_WaitEventTimeout(&event, longest)) do {
                handle(event);
            } while (!isConnectionLost() && !(isOfButton(event) && input_.isPosted()) && SDL_PollEvent(&event));
        if (isConnectionLost()) return false;
        noticeOtherProgram();
        return true;
    }

    void wake() override {
        SDL_Event event = {};
        event.type = SDL_USEREVENT;
        SDL_PushEvent(&event);
    }

private:
    std::uintptr_t handleOf(Uint32 id) const {
        SDL_Window* const window = SDL_GetWindowFromID(id);
        const auto found = std::ranges::find(windows_, window, [](const auto& each) { return each.second; });
        return found == windows_.end() ? 0 : found->first;
    }

    // The window that gets a key: that of the event or, if there is one, the window that has just got the focus by a
    // click (see `givenTo_`).
    std::uintptr_t withKeys(Uint32 id) const { return givenTo_ ? givenTo_ : handleOf(id); }

    // Windows are measured in pixels. On the screen, a pixel can be several dots wide.
    int dots(int count) const { return static_cast<int>(std::lround(count * scale_)); }
    int pixels(int count) const { return static_cast<int>(std::lround(count / scale_)); }
    int pixelAt(int dot) const { return static_cast<int>(std::floor(dot / scale_)); }

    // If a window with its frame is larger than the screen, makes it smaller and moves it to the upper left corner. Its
    // title bar could be out of reach otherwise. Programs usually know neither the size of the screen nor that of the
    // frame.
    static void fitOnScreen(SDL_Window* window) {
        SDL_Rect screen;
        int width = 0, height = 0, top = 0, left = 0;
        if (SDL_GetDisplayUsableBounds(std::max(0, SDL_GetWindowDisplayIndex(window)), &screen) != 0) return;
        SDL_GetWindowSize(window, &width, &height);
        const Frame frame = frameOf(window);
        const int widest = screen.w - frame.left - frame.right, highest = screen.h - frame.top - frame.bottom;
        if (width <= widest && height <= highest) return;
        SDL_SetWindowSize(window, std::min(width, widest), std::min(height, highest));
        // SDL subtracts the borders of the window from the position, so add them.
        SDL_GetWindowBordersSize(window, &top, &left, nullptr, nullptr);
        SDL_SetWindowPosition(window, screen.x + left, screen.y + top);
    }

    void noteUse(std::uintptr_t window) {
        std::erase(used_, window);
        used_.push_back(window);
    }
    SDL_Window* lastUsed() const { return used_.empty() ? nullptr : windows_.at(used_.back()); }
    // Whether one of our windows has the keyboard focus. On a busy machine, SDL notices late that a drop-down list has
    // opened and closed. Until then, SDL says that none of our windows has the focus, so the server is asked, too.
    bool hasKeys() const { return SDL_GetKeyboardFocus() || isServerGivingKeys(); }
    bool isServerGivingKeys() const {
        return std::ranges::any_of(windows_, [](const auto& each) { return takesKeys(each.second); });
    }
    SDL_Window* anyWindow() const { return windows_.empty() ? nullptr : windows_.begin()->second; }

    void mouse(Uint32 id, int x, int y, unsigned message, int wheel = 0, std::uint32_t pressedAt = 0) const {
        if (const std::uintptr_t window = handleOf(id))
            input_.mouse(window, {pixelAt(x), pixelAt(y)}, message, wheel, pressedAt);
    }

    // Whether a mouse button was pressed or released. Programs often react to this by posting messages to themselves,
    // which must be handled before the next click or key. So if isPosted() returns true after such an event, wait()
    // handles no further events.
    static bool isOfButton(const SDL_Event& event) {
        return event.type == SDL_MOUSEBUTTONDOWN || event.type == SDL_MOUSEBUTTONUP;
    }

    // Handles the unfinished text of an input method. When the text is finished, SDL first sends an empty one here, and
    // then the finished characters to typed(). If they are the same as the last unfinished text, typed() accepts them
    // even while Alt is down.
    void compose(Uint32 id, const char* text) {
        const std::u16string characters = utf16(text);
        if (!characters.empty()) {
            composed_ = characters;
            typedAlready_.clear();
        }
        input_.compose(withKeys(id), characters);
    }
    void typed(Uint32 id, const char* text) {
        const std::u16string characters = utf16(text);
        const bool wasComposed = std::exchange(composed_, {}) == characters;
        if (std::exchange(typedAlready_, {}) == characters) return;
        if (wasComposed || !(modifiers_ & (KMOD_LALT | KMOD_CTRL))) input_.key(withKeys(id), 0, true, characters);
    }

    // Whether a screen reader keeps the key for itself. The text that the key types is dropped, too. The release of a
    // key is taken if its press was taken.
    bool isTaken(const SDL_KeyboardEvent& key) {
        const bool isPress = key.type == SDL_KEYDOWN;
        const std::optional<RawKeyEvent> told = std::exchange(toldKey_, {});
        const bool isWanted = told && told->isPressed == isPress && input_.taken(*told);
        const bool wasTaken = takenKeys_.erase(key.keysym.scancode) > 0;
        if (!isPress) return wasTaken;
        if (!isWanted) return false;
        takenKeys_.insert(key.keysym.scancode);
        if (composed_.empty()) dropLetterBehind();
        return true;
    }

    // Reports that another program has got the keyboard focus. When the focus moves between two of our windows, neither
    // has it for a moment. So this is only reported if the focus does not come back soon.
    void noticeOtherProgram() {
        if (!lostKeysAt_ || SDL_GetTicks() - lostKeysAt_ < untilAway) return;
        lostKeysAt_ = 0;
        if (hasKeys()) return;
        isAway_ = true;
        input_.activate(0);
    }
    void activate(std::uintptr_t window) {
        lostKeysAt_ = 0;
        isAway_ = false;
        input_.activate(window);
    }

    void handle(const SDL_Event& event) {
        const bool isKey = event.type == SDL_KEYDOWN || event.type == SDL_TEXTINPUT;
        if (isKey && isAway_ && !used_.empty()) activate(used_.back());
        switch (event.type) {
            case SDL_MOUSEMOTION:
                mouse(event.motion.windowID, event.motion.x, event.motion.y, messageMouseMove);
                break;
            case SDL_MOUSEBUTTONDOWN:
            case SDL_MOUSEBUTTONUP: {
                const bool isRight = event.button.button == SDL_BUTTON_RIGHT,
                           isDown = event.type == SDL_MOUSEBUTTONDOWN;
                if (!isRight && event.button.button != SDL_BUTTON_LEFT) break;
                const unsigned message =
                    isRight ? (isDown ? messageRightDown : messageRightUp) : (isDown ? messageLeftDown : messageLeftUp);
                clickedIn_ = handleOf(event.button.windowID);
                mouse(event.button.windowID, event.button.x, event.button.y, message, 0,
                      isDown ? std::exchange(pressedAt_, 0) : 0);
                clickedIn_ = 0;
                break;
            }
            case SDL_MOUSEWHEEL: {
                constexpr int step = 120;
                const SDL_MouseWheelEvent& wheel = event.wheel;
                if (wheel.y != 0) mouse(wheel.windowID, wheel.mouseX, wheel.mouseY, messageMouseWheel, wheel.y * step);
                if (wheel.x != 0) mouse(wheel.windowID, wheel.mouseX, wheel.mouseY, messageWheelAcross, wheel.x * step);
                break;
            }
            case SDL_SYSWMEVENT:
                toldKey_ = keyOfServer(event);
                pressedAt_ = pressTimeOfServer(event);
                break;
            case SDL_KEYDOWN:
                modifiers_ = event.key.keysym.mod;
                // typed() ignores the text of the input method only until the next key. Otherwise it would also ignore
                // the same text if the user types it again.
                typedAlready_.clear();
                if (isTaken(event.key)) break;
                input_.key(withKeys(event.key.windowID), keyOf(withoutNumLock(event.key.keysym)), true,
                           controlCharacter(event.key.keysym));
                break;
            case SDL_KEYUP:
                // Texts that come without a key, from an input method or another program, need the newest modifiers.
                modifiers_ = event.key.keysym.mod;
                if (isTaken(event.key)) break;
                input_.key(withKeys(event.key.windowID), keyOf(withoutNumLock(event.key.keysym)), false, {});
                break;
            case SDL_TEXTINPUT:
                typed(event.text.windowID, event.text.text);
                break;
            case SDL_TEXTEDITING:
                compose(event.edit.windowID, event.edit.text);
                break;
            case SDL_TEXTEDITING_EXT:  // an unfinished text that is too long for SDL_TEXTEDITING
                compose(event.editExt.windowID, event.editExt.text);
                SDL_free(event.editExt.text);
                break;
            case SDL_WINDOWEVENT:
                handleWindow(event.window);
                break;
            default:
                break;
        }
    }

    void handleWindow(const SDL_WindowEvent& event) {
        const std::uintptr_t window = handleOf(event.windowID);
        if (!window) return;
        if (event.event == SDL_WINDOWEVENT_CLOSE) input_.close(window);
        if (event.event == SDL_WINDOWEVENT_FOCUS_LOST) lostKeysAt_ = std::max(1U, SDL_GetTicks());
        const bool isList = SDL_GetWindowFlags(windows_[window]) & SDL_WINDOW_POPUP_MENU;
        if (event.event == SDL_WINDOWEVENT_FOCUS_GAINED && !isList) {
            hadKeys_ = true;
            givenTo_ = 0;
            noteUse(window);
            activate(window);
        }
        if (event.event == SDL_WINDOWEVENT_EXPOSED) SDL_UpdateWindowSurface(windows_[window]);
        if (event.event != SDL_WINDOWEVENT_SIZE_CHANGED && event.event != SDL_WINDOWEVENT_MOVED &&
            event.event != SDL_WINDOWEVENT_EXPOSED)
            return;
        int x = 0, y = 0, width = 0, height = 0;
        SDL_GetWindowPosition(windows_[window], &x, &y);
        SDL_GetWindowSize(windows_[window], &width, &height);
        input_.placed(window, rectAt({pixels(x), pixels(y)}, {pixels(width), pixels(height)}));
    }

    static constexpr int untilAway = 100;  // milliseconds
    static constexpr int maxWaiting = 10000;

    const DisplayInput input_;
    const double scale_ = scaleOfDesktop();
    Stylus pen_;
    Uint32 lostKeysAt_ = 0;
    bool isAway_ = false;  // input_ was notified that another program has the keyboard focus
    // Whether one of our windows has ever had the keyboard focus. Until then, dialogs open in front of other programs.
    bool hadKeys_ = false;
    // The window of the click that is being handled, and the window that got the focus by a click. The second one is
    // only needed without a window manager, until the server confirms the focus.
    std::uintptr_t clickedIn_ = 0, givenTo_ = 0;
    std::map<std::uintptr_t, SDL_Window*> windows_;
    // All windows except those that must not have the keyboard focus, such as drop-down lists. At the end is the window
    // that was opened or got the focus last.
    std::vector<std::uintptr_t> used_;
    // A key press or release that the display server has reported, while SDL's own event for the same key is still to
    // come.
    std::optional<RawKeyEvent> toldKey_;
    // Server time of a press of a mouse button, while SDL's own event for it is still to come; 0 if unknown.
    std::uint32_t pressedAt_ = 0;
    std::set<SDL_Scancode> takenKeys_;
    Uint16 modifiers_ = 0;  // modifiers at the last key event; the current ones may be newer
    std::u16string composed_, typedAlready_;

    SDL_Cursor* cursorOf(CursorShape shape) {
        static constexpr SDL_SystemCursor shapes[] = {
            SDL_SYSTEM_CURSOR_ARROW,     SDL_SYSTEM_CURSOR_IBEAM,    SDL_SYSTEM_CURSOR_WAIT,
            SDL_SYSTEM_CURSOR_CROSSHAIR, SDL_SYSTEM_CURSOR_SIZEWE,   SDL_SYSTEM_CURSOR_SIZENS,
            SDL_SYSTEM_CURSOR_SIZENESW,  SDL_SYSTEM_CURSOR_SIZENWSE, SDL_SYSTEM_CURSOR_SIZEALL,
            SDL_SYSTEM_CURSOR_HAND,      SDL_SYSTEM_CURSOR_NO,       SDL_SYSTEM_CURSOR_ARROW,
            SDL_SYSTEM_CURSOR_SIZEWE,    SDL_SYSTEM_CURSOR_SIZEWE,   SDL_SYSTEM_CURSOR_SIZENS,
            SDL_SYSTEM_CURSOR_ARROW,     SDL_SYSTEM_CURSOR_WAITARROW};
        SDL_Cursor*& cursor = cursors_[shape];
        if (!cursor) cursor = SDL_CreateSystemCursor(shapes[static_cast<std::size_t>(shape)]);
        return cursor;
    }
    SDL_Cursor* cursorOf(const CursorPicture& picture) const {
        const Rect area = {0, 0, dots(picture.bitmap.width), dots(picture.bitmap.height)};
        std::vector<std::uint32_t> large = enlarged(picture.bitmap, scale_, area);
        SDL_Surface* const surface = SDL_CreateRGBSurfaceWithFormatFrom(large.data(), area.width(), area.height(), 32,
                                                                        area.width() * 4, SDL_PIXELFORMAT_ARGB8888);
        SDL_Cursor* const cursor = SDL_CreateColorCursor(surface, dots(picture.hotSpot.x), dots(picture.hotSpot.y));
        SDL_FreeSurface(surface);
        return cursor;
    }

    static bool isOnX() { return SDL_GetCurrentVideoDriver() == std::string_view("x11"); }

    std::optional<OfferedText> offered_;
    std::map<CursorShape, SDL_Cursor*> cursors_;
    SDL_Cursor* drawnCursor_ = nullptr;
};

}  // namespace

extern "C" __attribute__((visibility("default"))) Display* orvexMakeDisplay(const DisplayInput& input) {
    SDL_SetHint(SDL_HINT_FRAMEBUFFER_ACCELERATION, "0");
    // Use X11, because only there can SDL put a drop-down list beside its field. Wayland desktops usually have an X
    // server, too. This overrides the user's own choice, which may be meant for games.
    SDL_SetHintWithPriority(SDL_HINT_VIDEODRIVER, "x11", SDL_HINT_OVERRIDE);
    // The click that brings a window to the front also reaches its control.
    SDL_SetHint(SDL_HINT_MOUSE_FOCUS_CLICKTHROUGH, "1");
    SDL_SetHint(SDL_HINT_IME_SUPPORT_EXTENDED_TEXT, "1");
    SDL_SetHint(SDL_HINT_VIDEO_ALLOW_SCREENSAVER, "1");
    SDL_SetHint(SDL_HINT_QUIT_ON_LAST_WINDOW_CLOSE, "0");  // the program may go on without a window
    SDL_SetHint(SDL_HINT_NO_SIGNAL_HANDLERS, "1");         // signal handlers are up to the program
    if (SDL_Init(SDL_INIT_VIDEO) != 0) return nullptr;
    listenToServer();
    return new SdlDisplay(input);
}
