// Shows windows through SDL: their pixels go out; keys, mouse, composed text and the clipboard come in.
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
        // Who writes a letter elsewhere must not answer a question with it.
        const bool isUnasked = isNew && wanted.isDialog && hadKeys_ && isOtherProgramActive(window);
        if (isUnasked) showsUnasked(window);
        if (isNew && wanted.leavesKeys) leavesKeys(window);
        SDL_ShowWindow(window);
        // Where no window manager runs, each window that opens gets them. What is typed on the way to one that closes
        // again would be lost.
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
        // Where no window manager runs, a list that opens takes the keys and nobody gets them back. One that closes at
        // once may have them before anybody heard of it.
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
        const int around = scale_ == std::floor(scale_) ? 0 : 1;  // pixels that blend with what has changed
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

    // Input methods send what they give up a moment later, when another field may have the keys.
    void endComposing() override {
        typedAlready_ = std::exchange(composed_, {});
        // Only the end of all typing tells them, and that drops what has been typed since.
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

    // Behind a click keys are meant for that window, also those that come before the server has heard of it.
    std::uintptr_t withKeys(Uint32 id) const { return givenTo_ ? givenTo_ : handleOf(id); }

    // Windows count in pixels; the screen may show each of them as several dots.
    int dots(int count) const { return static_cast<int>(std::lround(count * scale_)); }
    int pixels(int count) const { return static_cast<int>(std::lround(count / scale_)); }
    int pixelAt(int dot) const { return static_cast<int>(std::floor(dot / scale_)); }

    // Programs know neither the screen nor the frame around their window, whose title has to be reached.
    static void fitOnScreen(SDL_Window* window) {
        SDL_Rect screen;
        int width = 0, height = 0, top = 0, left = 0;
        if (SDL_GetDisplayUsableBounds(std::max(0, SDL_GetWindowDisplayIndex(window)), &screen) != 0) return;
        SDL_GetWindowSize(window, &width, &height);
        const Frame frame = frameOf(window);
        const int widest = screen.w - frame.left - frame.right, highest = screen.h - frame.top - frame.bottom;
        if (width <= widest && height <= highest) return;
        SDL_SetWindowSize(window, std::min(width, widest), std::min(height, highest));
        SDL_GetWindowBordersSize(window, &top, &left, nullptr, nullptr);  // the library takes away what it knows of it
        SDL_SetWindowPosition(window, screen.x + left, screen.y + top);
    }

    void noteUse(std::uintptr_t window) {
        std::erase(used_, window);
        used_.push_back(window);
    }
    SDL_Window* lastUsed() const { return used_.empty() ? nullptr : windows_.at(used_.back()); }
    // The library hears late of lists that opened and closed on a busy machine, and believes then that nobody has them.
    bool hasKeys() const { return SDL_GetKeyboardFocus() || isServerGivingKeys(); }
    bool isServerGivingKeys() const {
        return std::ranges::any_of(windows_, [](const auto& each) { return takesKeys(each.second); });
    }
    SDL_Window* anyWindow() const { return windows_.empty() ? nullptr : windows_.begin()->second; }

    void mouse(Uint32 id, int x, int y, unsigned message, int wheel = 0, std::uint32_t pressedAt = 0) const {
        if (const std::uintptr_t window = handleOf(id))
            input_.mouse(window, {pixelAt(x), pixelAt(y)}, message, wheel, pressedAt);
    }

    // Programs answer clicks with messages that they post, which come before the next click and before what is typed.
    static bool isOfButton(const SDL_Event& event) {
        return event.type == SDL_MOUSEBUTTONDOWN || event.type == SDL_MOUSEBUTTONUP;
    }

    // What is finished comes behind an empty text, and may come while Alt is held.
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

    // A screen reader may keep a key for itself, with what it would type. Who has got a key is told when it is let go.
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

    // The keys are lost for a moment whenever they go from one of our windows to another.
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
                typedAlready_.clear();  // what was given up came before the next key, if at all
                if (isTaken(event.key)) break;
                input_.key(withKeys(event.key.windowID), keyOf(withoutNumLock(event.key.keysym)), true,
                           controlCharacter(event.key.keysym));
                break;
            case SDL_KEYUP:
                modifiers_ = event.key.keysym.mod;  // what an input method or another program types comes without keys
                if (isTaken(event.key)) break;
                input_.key(withKeys(event.key.windowID), keyOf(withoutNumLock(event.key.keysym)), false, {});
                break;
            case SDL_TEXTINPUT:
                typed(event.text.windowID, event.text.text);
                break;
            case SDL_TEXTEDITING:
                compose(event.edit.windowID, event.edit.text);
                break;
            case SDL_TEXTEDITING_EXT:  // a long one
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
    bool isAway_ = false;                         // another program has the keys
    bool hadKeys_ = false;                        // once: a program that starts comes to the front
    std::uintptr_t clickedIn_ = 0, givenTo_ = 0;  // in this moment; where no window manager has seen it
    std::map<std::uintptr_t, SDL_Window*> windows_;
    std::vector<std::uintptr_t> used_;    // those that are no lists, the last one that had the keys behind the others
    std::optional<RawKeyEvent> toldKey_;  // that the next event is about
    std::uint32_t pressedAt_ = 0;         // the button that it is about
    std::set<SDL_Scancode> takenKeys_;
    Uint16 modifiers_ = 0;  // of the last key: those of this moment may be newer than the event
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
    // Lists stand beside their fields, and only here can the library put them there. Desktops of the other kind have
    // such a server as well, whatever people have set for their games.
    SDL_SetHintWithPriority(SDL_HINT_VIDEODRIVER, "x11", SDL_HINT_OVERRIDE);
    SDL_SetHint(SDL_HINT_MOUSE_FOCUS_CLICKTHROUGH, "1");  // the click that brings a window to the front counts
    SDL_SetHint(SDL_HINT_IME_SUPPORT_EXTENDED_TEXT, "1");
    SDL_SetHint(SDL_HINT_VIDEO_ALLOW_SCREENSAVER, "1");
    SDL_SetHint(SDL_HINT_QUIT_ON_LAST_WINDOW_CLOSE, "0");  // the window decides whether it closes
    SDL_SetHint(SDL_HINT_NO_SIGNAL_HANDLERS, "1");         // they belong to the program
    if (SDL_Init(SDL_INIT_VIDEO) != 0) return nullptr;
    listenToServer();
    return new SdlDisplay(input);
}
