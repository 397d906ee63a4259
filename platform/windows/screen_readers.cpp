// Checks whether accessibility is enabled on the desktop. If so, loads the module that talks to screen readers.
#include "platform/settings/settings.h"
#include "platform/windows/accessibility.h"
#include "platform/windows/display.h"
#include "platform/windows/module.h"

#include <gio/gio.h>

#include <algorithm>
#include <filesystem>

namespace {

ScreenReaders* readers = nullptr;

bool isAsked(GDBusProxy* desktop) {
    GVariant* const isOn = g_dbus_proxy_get_cached_property(desktop, "IsEnabled");
    const bool isSo = isOn && g_variant_get_boolean(isOn);
    if (isOn) g_variant_unref(isOn);
    return isSo;
}

void start() {
    const auto make =
        reinterpret_cast<MakeScreenReaders>(moduleSymbol("orvex-accessibility.so", makeScreenReadersName));
    readers = make ? make(accessibleWindows()) : nullptr;
    if (readers) startAccessibility();
}

// Loads the module for screen readers if accessibility is enabled. Screen readers have a bus of their own, which may
// still be starting. Once we get its address, it is ready.
void startIfAsked(GDBusProxy* desktop) {
    if (!isAsked(desktop)) return;
    g_signal_handlers_disconnect_by_data(desktop, &readers);
    g_dbus_connection_call(
        g_dbus_proxy_get_connection(desktop), "org.a11y.Bus", "/org/a11y/bus", "org.a11y.Bus", "GetAddress", nullptr,
        nullptr, G_DBUS_CALL_FLAGS_NONE, -1, nullptr,
        [](GObject* connection, GAsyncResult* result, gpointer) {
            GVariant* const address = g_dbus_connection_call_finish(G_DBUS_CONNECTION(connection), result, nullptr);
            if (!address) return;
            g_variant_unref(address);
            start();
        },
        nullptr);
}

// Whether the desktop has a session bus. If it has none, don't let GLib connect to one, because GLib would then start a
// bus that nobody needs.
bool hasSessionBus() {
    if (environmentVariable("DBUS_SESSION_BUS_ADDRESS")) return true;
    const auto folder = environmentVariable("XDG_RUNTIME_DIR");
    std::error_code none;
    return folder && std::filesystem::exists(*folder + "/bus", none);
}

// Loads the module for screen readers as soon as accessibility is enabled. The user can enable it before the program
// starts, or while it runs. Returns false if there is no display or no session bus.
bool followDesktop() {
    if (!display() || !hasSessionBus()) return false;
    g_dbus_proxy_new_for_bus(
        G_BUS_TYPE_SESSION, G_DBUS_PROXY_FLAGS_DO_NOT_AUTO_START, nullptr, "org.a11y.Bus", "/org/a11y/bus",
        "org.a11y.Status", nullptr,
        [](GObject*, GAsyncResult* result, gpointer) {
            GDBusProxy* const desktop = g_dbus_proxy_new_for_bus_finish(result, nullptr);
            if (!desktop) return;
            g_signal_connect(
                desktop, "g-properties-changed",
                G_CALLBACK(+[](GDBusProxy* changed, GVariant*, char**, gpointer) { startIfAsked(changed); }), &readers);
            g_signal_connect(desktop, "notify::g-name-owner",
                             G_CALLBACK(+[](GDBusProxy* changed, GParamSpec*, gpointer) { startIfAsked(changed); }),
                             &readers);
            startIfAsked(desktop);
        },
        nullptr);
    return true;
}

// Allows this thread to run the main loop of GLib, in which the messages of the session bus arrive. The object converts
// to false if another thread is running this loop.
class MainLoopTurn {
public:
    MainLoopTurn() : isOurs_(g_main_context_acquire(nullptr)) {}
    ~MainLoopTurn() {
        if (isOurs_) g_main_context_release(nullptr);
    }
    MainLoopTurn(const MainLoopTurn&) = delete;
    MainLoopTurn& operator=(const MainLoopTurn&) = delete;
    explicit operator bool() const { return isOurs_; }

    static void answerWaiting() {
        constexpr int maxAtOnce = 200;  // so that keys and painting are not delayed too long
        for (int i = 0; i < maxAtOnce && g_main_context_iteration(nullptr, FALSE); ++i) {}
    }
    static void waitForNext(int milliseconds) {
        bool isOver = false;
        const guint end = g_timeout_add(
            static_cast<guint>(milliseconds),
            [](gpointer over) -> gboolean {
                *static_cast<bool*>(over) = true;
                return G_SOURCE_REMOVE;
            },
            &isOver);
        g_main_context_iteration(nullptr, TRUE);
        if (!isOver) g_source_remove(end);
    }

private:
    const bool isOurs_;
};

}  // namespace

int answerScreenReaders(int milliseconds) {
    static const bool isFollowing = followDesktop();
    if (!isFollowing) return milliseconds;
    const MainLoopTurn turn;
    if (!turn) return milliseconds;
    MainLoopTurn::answerWaiting();
    if (!readers) return milliseconds;
    // To read a window aloud, a screen reader sends hundreds of requests, and waits for each answer. So wait for these
    // requests here, and check for keys in between.
    constexpr int untilKeys = 8;
    const bool hasActed = readers->runRequests();
    readers->pollChanges();
    if (!hasActed && milliseconds > 0) MainLoopTurn::waitForNext(std::min(milliseconds, untilKeys));
    return 0;
}

void updateScreenReaders() {
    if (readers) readers->pollChanges();
}

void announce(const std::u16string& text) {
    if (readers && !text.empty()) readers->say(text);
}

bool isTakenByScreenReader(const RawKeyEvent& key) { return readers && readers->takes(key); }

void notifyStateChanged(const AccessibleObject& part) {
    if (readers)
        readers->stateChanged(part);
    else
        accessibleWindows().letGo(part);
}
