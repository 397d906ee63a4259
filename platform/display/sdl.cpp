// Shows windows through SDL: their pixels go out; keys, mouse, composed text and the clipboard come in.
#include "platform/display/lost_connection.h"
#include "platform/display/rich_clipboard.h"
#include "platform/windows/display.h"

#include "platform/windows/messages.h"
#include "platform/windows/window.h"

#include <SDL.h>

#include <algorithm>
#include <cstring>
#include <map>
#include <optional>
#include <utility>

namespace {

// The library ends no text by itself: the end is converted too.
std::string utf8(std::u16string_view text) {
    const std::u16string ended(text);
    char* const converted = SDL_iconv_string("UTF-8", "UTF-16LE", reinterpret_cast<const char*>(ended.c_str()),
                                             (ended.size() + 1) * sizeof(char16_t));
    const std::string result = converted ? converted : "";
    SDL_free(converted);
    return result;
}

std::u16string utf16(const char* text) {
    const std::size_t length = std::strlen(text);
    char* const converted = SDL_iconv_string("UTF-16LE", "UTF-8", text, length + 1);  // with the end
    const std::u16string result = converted ? reinterpret_cast<const char16_t*>(converted) : u"";
    SDL_free(converted);
    return result;
}

int keyOf(SDL_Keycode code) {
    static constexpr struct {
        SDL_Keycode code;
        int key;
    } keys[] = {{SDLK_BACKSPACE, keyBackspace},
                {SDLK_TAB, keyTab},
                {SDLK_RETURN, keyEnter},
                {SDLK_KP_ENTER, keyEnter},
                {SDLK_ESCAPE, keyEscape},
                {SDLK_SPACE, keySpace},
                {SDLK_PAGEUP, keyPageUp},
                {SDLK_PAGEDOWN, keyPageDown},
                {SDLK_END, keyEnd},
                {SDLK_HOME, keyHome},
                {SDLK_LEFT, keyLeft},
                {SDLK_UP, keyUp},
                {SDLK_RIGHT, keyRight},
                {SDLK_DOWN, keyDown},
                {SDLK_INSERT, keyInsert},
                {SDLK_DELETE, keyDelete},
                {SDLK_KP_PERIOD, keyKeypadDecimal},
                {SDLK_KP_DECIMAL, keyKeypadDecimal},
                {SDLK_LSHIFT, keyShift},
                {SDLK_RSHIFT, keyShift},
                {SDLK_LCTRL, keyControl},
                {SDLK_RCTRL, keyControl},
                {SDLK_LALT, keyAlt}};  // the right one types characters on many keyboards
    for (const auto& row : keys)
        if (row.code == code) return row.key;
    if (code >= SDLK_a && code <= SDLK_z) return static_cast<int>(code) - 'a' + 'A';
    if (code >= SDLK_0 && code <= SDLK_9) return static_cast<int>(code);
    if (code >= SDLK_F1 && code <= SDLK_F12) return keyF1 + static_cast<int>(code - SDLK_F1);
    return 0;
}

// Without Num Lock the keypad moves the caret.
SDL_Keycode withoutNumLock(const SDL_Keysym& key) {
    static constexpr struct {
        SDL_Keycode code, instead;
    } keypad[] = {{SDLK_KP_0, SDLK_INSERT},      {SDLK_KP_1, SDLK_END},         {SDLK_KP_2, SDLK_DOWN},
                  {SDLK_KP_3, SDLK_PAGEDOWN},    {SDLK_KP_4, SDLK_LEFT},        {SDLK_KP_6, SDLK_RIGHT},
                  {SDLK_KP_7, SDLK_HOME},        {SDLK_KP_8, SDLK_UP},          {SDLK_KP_9, SDLK_PAGEUP},
                  {SDLK_KP_PERIOD, SDLK_DELETE}, {SDLK_KP_DECIMAL, SDLK_DELETE}};
    if (!(key.mod & KMOD_NUM))
        for (const auto& row : keypad)
            if (row.code == key.sym) return row.instead;
    return key.sym;
}

// Keys that type a control character send no text of their own.
std::u16string controlCharacter(const SDL_Keysym& key) {
    const int code = keyOf(key.sym);
    if (code == keyBackspace || code == keyTab || code == keyEnter || code == keyEscape)
        return std::u16string(1, static_cast<char16_t>(code));
    const bool isLetter = code >= 'A' && code <= 'Z';
    if (isLetter && (key.mod & KMOD_CTRL)) return std::u16string(1, static_cast<char16_t>(code - 'A' + 1));
    if (isLetter && (key.mod & KMOD_LALT)) return std::u16string(1, static_cast<char16_t>(code - 'A' + 'a'));
    return {};
}

class SdlDisplay final : public Display {
public:
    explicit SdlDisplay(const DisplayInput& input) : input_(input) {}
    ~SdlDisplay() override {
        if (!isConnectionLost()) SDL_Quit();
    }

    Size screenSize() override {
        SDL_Rect bounds{0, 0, 1920, 1080};
        SDL_GetDisplayUsableBounds(0, &bounds);
        return {bounds.w, bounds.h};
    }

    void show(const ShownWindow& wanted) override {
        SDL_Window*& window = windows_[wanted.window];
        const Rect& area = wanted.area;
        if (!window) {
            const Uint32 kind = wanted.isPopup    ? SDL_WINDOW_POPUP_MENU | SDL_WINDOW_SKIP_TASKBAR
                                : wanted.isDialog ? 0
                                                  : SDL_WINDOW_RESIZABLE;
            window =
                SDL_CreateWindow("", area.left, area.top, std::max(1, area.width()), std::max(1, area.height()), kind);
            if (!window) return;
            surviveLostConnection(window);
        } else {
            SDL_SetWindowSize(window, std::max(1, area.width()), std::max(1, area.height()));
            SDL_SetWindowPosition(window, area.left, area.top);
        }
        if (const auto owner = windows_.find(wanted.owner); wanted.isDialog && owner != windows_.end())
            SDL_SetWindowModalFor(window, owner->second);
        SDL_ShowWindow(window);
        if (wanted.activate && !wanted.isPopup) SDL_RaiseWindow(window);
        if (!wanted.isPopup) active_ = window;
        SDL_StartTextInput();
    }

    void hide(std::uintptr_t handle) override {
        const auto window = windows_.find(handle);
        if (window == windows_.end()) return;
        // Where no window manager runs, a list that opens takes the keys and nobody gets them back. One that closes at
        // once may have them before anybody heard of it.
        const bool hasKeys = SDL_GetKeyboardFocus() != nullptr;
        if (active_ == window->second) active_ = nullptr;
        SDL_DestroyWindow(window->second);
        windows_.erase(window);
        if (!active_ && !windows_.empty()) active_ = windows_.begin()->second;
        if (hasKeys && active_) SDL_SetWindowInputFocus(active_);
    }

    void present(std::uintptr_t handle, const Bitmap& pixels, const Rect& changed) override {
        const auto window = windows_.find(handle);
        SDL_Surface* const surface = window == windows_.end() ? nullptr : SDL_GetWindowSurface(window->second);
        if (!surface) return;
        const Rect area =
            intersection(changed, {0, 0, std::min(surface->w, pixels.width), std::min(surface->h, pixels.height)});
        if (area.empty()) return;
        const SDL_Rect to = {area.left, area.top, area.width(), area.height()};
        SDL_ConvertPixels(area.width(), area.height(), SDL_PIXELFORMAT_ARGB8888, pixels.row(area.top) + area.left,
                          pixels.width * 4, surface->format->format,
                          static_cast<char*>(surface->pixels) + area.top * surface->pitch +
                              area.left * surface->format->BytesPerPixel,
                          surface->pitch);
        SDL_UpdateWindowSurfaceRects(window->second, &to, 1);
    }

    void setTitle(std::uintptr_t handle, std::u16string_view title) override {
        if (const auto window = windows_.find(handle); window != windows_.end())
            SDL_SetWindowTitle(window->second, utf8(title).c_str());
    }

    void setCursor(CursorShape shape, const CursorPicture* picture) override {
        SDL_Cursor* const before = std::exchange(drawnCursor_, picture ? cursorOf(*picture) : nullptr);
        SDL_SetCursor(drawnCursor_ ? drawnCursor_ : cursorOf(shape));
        if (before) SDL_FreeCursor(before);
    }

    void setTextPlace(const Rect& place) override {
        const SDL_Rect area = {place.left, place.top, place.width(), place.height()};
        SDL_SetTextInputRect(&area);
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
            } while (!isConnectionLost() && SDL_PollEvent(&event));
        if (isConnectionLost()) return false;
        noticeOtherProgram();
        return true;
    }

private:
    std::uintptr_t handleOf(Uint32 id) const {
        SDL_Window* const window = SDL_GetWindowFromID(id);
        const auto found = std::ranges::find(windows_, window, [](const auto& each) { return each.second; });
        return found == windows_.end() ? 0 : found->first;
    }

    Point onScreen(Uint32 id, int x, int y) const {
        int left = 0, top = 0;
        if (SDL_Window* window = SDL_GetWindowFromID(id)) SDL_GetWindowPosition(window, &left, &top);
        return {left + x, top + y};
    }

    // The keys are lost for a moment whenever they go from one of our windows to another.
    void noticeOtherProgram() {
        if (!lostKeysAt_ || SDL_GetTicks() - lostKeysAt_ < untilAway) return;
        lostKeysAt_ = 0;
        if (SDL_GetKeyboardFocus()) return;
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
        if (isKey && isAway_ && active_) activate(handleOf(SDL_GetWindowID(active_)));
        switch (event.type) {
            case SDL_MOUSEMOTION:
                input_.mouse(onScreen(event.motion.windowID, event.motion.x, event.motion.y), messageMouseMove, 0);
                break;
            case SDL_MOUSEBUTTONDOWN:
            case SDL_MOUSEBUTTONUP: {
                const bool isRight = event.button.button == SDL_BUTTON_RIGHT,
                           isDown = event.type == SDL_MOUSEBUTTONDOWN;
                if (!isRight && event.button.button != SDL_BUTTON_LEFT) break;
                const unsigned message =
                    isRight ? (isDown ? messageRightDown : messageRightUp) : (isDown ? messageLeftDown : messageLeftUp);
                input_.mouse(onScreen(event.button.windowID, event.button.x, event.button.y), message, 0);
                break;
            }
            case SDL_MOUSEWHEEL: {
                int x = 0, y = 0;
                SDL_GetGlobalMouseState(&x, &y);
                input_.mouse({x, y}, messageMouseWheel, event.wheel.y * 120);
                break;
            }
            case SDL_KEYDOWN:
                modifiers_ = event.key.keysym.mod;
                input_.key(keyOf(withoutNumLock(event.key.keysym)), true, controlCharacter(event.key.keysym));
                break;
            case SDL_KEYUP:
                input_.key(keyOf(withoutNumLock(event.key.keysym)), false, {});
                break;
            case SDL_TEXTINPUT:
                if (!(modifiers_ & (KMOD_LALT | KMOD_CTRL))) input_.key(0, true, utf16(event.text.text));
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
            active_ = windows_[window];
            activate(window);
        }
        if (event.event == SDL_WINDOWEVENT_EXPOSED) SDL_UpdateWindowSurface(windows_[window]);
        if (event.event != SDL_WINDOWEVENT_SIZE_CHANGED && event.event != SDL_WINDOWEVENT_MOVED &&
            event.event != SDL_WINDOWEVENT_EXPOSED)
            return;
        int x = 0, y = 0, width = 0, height = 0;
        SDL_GetWindowPosition(windows_[window], &x, &y);
        SDL_GetWindowSize(windows_[window], &width, &height);
        input_.placed(window, {x, y, x + width, y + height});
    }

    static constexpr int untilAway = 100;  // milliseconds

    DisplayInput input_;
    Uint32 lostKeysAt_ = 0;
    bool isAway_ = false;  // another program has the keys
    std::map<std::uintptr_t, SDL_Window*> windows_;
    Uint16 modifiers_ = 0;          // of the last key: those of this moment may be newer than the event
    SDL_Window* active_ = nullptr;  // the last one that is no list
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
    static SDL_Cursor* cursorOf(const CursorPicture& picture) {
        const Bitmap& bitmap = picture.bitmap;
        SDL_Surface* const pixels =
            SDL_CreateRGBSurfaceWithFormatFrom(const_cast<std::uint32_t*>(bitmap.pixels.data()), bitmap.width,
                                               bitmap.height, 32, bitmap.width * 4, SDL_PIXELFORMAT_ARGB8888);
        SDL_Cursor* const cursor = SDL_CreateColorCursor(pixels, picture.hotSpot.x, picture.hotSpot.y);
        SDL_FreeSurface(pixels);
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
    SDL_SetHint(SDL_HINT_VIDEO_ALLOW_SCREENSAVER, "1");
    SDL_SetHint(SDL_HINT_QUIT_ON_LAST_WINDOW_CLOSE, "0");  // the window decides whether it closes
    SDL_SetHint(SDL_HINT_NO_SIGNAL_HANDLERS, "1");         // they belong to the program
    if (SDL_Init(SDL_INIT_VIDEO) != 0) return nullptr;
    // Where the display cannot be reached, it takes a driver that shows nothing to anybody.
    const std::string_view driver = SDL_GetCurrentVideoDriver();
    if (driver == "x11" || driver == "wayland") return new SdlDisplay(input);
    SDL_Quit();
    return nullptr;
}
