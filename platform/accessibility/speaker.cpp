// Notifies screen readers of changes, and carries out the actions that they request.
#include "platform/accessibility/objects.h"
#include "platform/memory/difference.h"

#include <atk-bridge.h>

#include <algorithm>
#include <cstring>
#include <utility>
#include <vector>

namespace {

class Held {
public:
    explicit Held(AtkObject* object = nullptr) : object_(object) {
        if (object_) g_object_ref(object_);
    }
    Held(const Held& other) : Held(other.object_) {}
    Held& operator=(Held other) {
        std::swap(object_, other.object_);
        return *this;
    }
    ~Held() {
        if (object_) g_object_unref(object_);
    }
    AtkObject* get() const { return object_; }
    friend bool operator==(const Held&, const Held&) = default;

private:
    AtkObject* object_;
};

void tellText(AtkObject* object, const char* signal, std::u32string_view text, std::size_t place) {
    if (text.empty()) return;
    char* const changed =
        g_ucs4_to_utf8(reinterpret_cast<const gunichar*>(text.data()), std::ssize(text), nullptr, nullptr, nullptr);
    g_signal_emit_by_name(object, signal, static_cast<int>(place), static_cast<int>(text.size()), changed);
    g_free(changed);
}

struct Change {
    std::size_t place = 0;  // position in the text, after all earlier changes have been made
    std::u32string_view gone, come;
    void tell(AtkObject* object) const {
        tellText(object, "text-remove", gone, place);
        tellText(object, "text-insert", come, place);
    }
};
Change changeBetween(std::u32string_view before, std::u32string_view now, std::size_t place) {
    const auto [same, sameEnd] = difference(before, now);
    return {place + same, before.substr(same, before.size() - same - sameEnd),
            now.substr(same, now.size() - same - sameEnd)};
}

// Editing a field of a rich text report changes every line in which the field appears. Returns one change for each
// changed line. Returns nothing if these changes differ, or if the text now has more or fewer lines.
std::vector<Change> changesOfField(std::u32string_view before, std::u32string_view now) {
    std::vector<Change> changes;
    std::size_t place = 0;
    for (bool isLast = false; !isLast;) {
        const std::size_t end = before.find(U'\n'), endNow = now.find(U'\n');
        if ((end == before.npos) != (endNow == now.npos)) return {};
        isLast = end == before.npos;
        const std::u32string_view line = before.substr(0, end), lineNow = now.substr(0, endNow);
        if (line != lineNow) changes.push_back(changeBetween(line, lineNow, place));
        if (!changes.empty() && (changes.back().gone != changes[0].gone || changes.back().come != changes[0].come))
            return {};
        before.remove_prefix(isLast ? before.size() : end + 1);
        now.remove_prefix(isLast ? now.size() : endNow + 1);
        place += lineNow.size() + 1;
    }
    return changes;
}

// A function of a screen reader that gets each key before our windows
struct KeyListener {
    guint id;
    AtkKeySnoopFunc hear;
    gpointer data;
};
std::vector<KeyListener> keyListeners;
bool isFirstHeard = false;  // the first listener was added, but the focus was not reported again yet

guint addKeyListener(AtkKeySnoopFunc hear, gpointer data) {
    static guint last = 0;
    if (keyListeners.empty()) isFirstHeard = true;
    keyListeners.push_back({++last, hear, data});
    return last;
}
void removeKeyListener(guint id) {
    std::erase_if(keyListeners, [&](const KeyListener& each) { return each.id == id; });
}

class Speaker final : public ScreenReaders {
public:
    void pollChanges() override {
        // Ignore nested calls. While this function reads objects, an expression can call the program. If the program
        // handles messages then, this function is called again.
        if (std::exchange(isLooking_, true)) return;
        tellWindows();
        // When the accessibility bus begins to listen, a window may already be shown. So report the focus again.
        if (std::exchange(isFirstHeard, false)) moveFocus(Held());
        tellFocus();
        isLooking_ = false;
    }

    bool runRequests() override {
        auto& wishes = busObjects().wishes;
        bool hasActed = false;
        while (!wishes.empty()) {
            const BusObjects::Wish wish = wishes.front();
            wishes.pop_front();
            fulfil(wish);
            g_object_unref(wish.object);
            hasActed = true;
        }
        return hasActed;
    }

    void stateChanged(const AccessibleObject& object) override {
        const Held changed(busObjects().objectFor(object));
        const auto spoken = busObjects().tree.tell(object);
        if (!spoken) return;
        if (changed == focus_) marks_ = marksIn(*spoken);
        tellState(changed.get(), ATK_STATE_CHECKED, spoken->state & stateChecked);
    }

    void say(const std::u16string& text) override {
        char* const said = g_utf16_to_utf8(reinterpret_cast<const gunichar2*>(text.data()),
                                           static_cast<glong>(text.size()), nullptr, nullptr, nullptr);
        if (said) g_signal_emit_by_name(focus_.get() ? focus_.get() : busObjects().program(), "announcement", said);
        g_free(said);
    }

    bool takes(const RawKeyEvent& key) override {
        std::string text = key.text;
        AtkKeyEventStruct event = {.type = key.isPressed ? ATK_KEY_EVENT_PRESS : ATK_KEY_EVENT_RELEASE,
                                   .state = key.modifiers,
                                   .keyval = key.symbol,
                                   .length = static_cast<gint>(text.size()),
                                   .string = text.data(),
                                   .keycode = static_cast<guint16>(key.code),
                                   .timestamp = key.time};
        bool isTaken = false;
        for (const KeyListener& each : std::vector(keyListeners)) isTaken |= each.hear(&event, each.data) != 0;
        return isTaken;
    }

private:
    static int marksIn(const AccessibleInfo& spoken) { return spoken.state & (stateChecked | stateExpanded); }
    static void tellState(AtkObject* object, AtkStateType state, bool isSo) {
        atk_object_notify_state_change(object, state, isSo);
    }

    void tellWindows() {
        BusObjects& objects = busObjects();
        std::vector<AccessibleObject> shown;
        for (int i = 0; i < objects.tree.childCount({}); ++i) shown.push_back(objects.tree.child({}, i));
        for (std::size_t i = windows_.size(); i-- > 0;) {
            if (std::ranges::find(shown, objectBehind(windows_[i].get())) != shown.end()) continue;
            const Held gone = windows_[i];
            windows_.erase(windows_.begin() + static_cast<std::ptrdiff_t>(i));
            g_signal_emit_by_name(gone.get(), "destroy");
            g_signal_emit_by_name(objects.program(), "children-changed::remove", static_cast<guint>(i), gone.get());
            tellState(gone.get(), ATK_STATE_DEFUNCT, true);
            objects.removeWindow(objectBehind(gone.get()).window);
        }
        for (std::size_t i = 0; i < shown.size(); ++i) {
            const Held window(objects.objectFor(shown[i]));
            if (std::ranges::find(windows_, window) != windows_.end()) continue;
            windows_.insert(windows_.begin() + static_cast<std::ptrdiff_t>(std::min(i, windows_.size())), window);
            g_signal_emit_by_name(objects.program(), "children-changed::add", static_cast<guint>(i), window.get());
            g_signal_emit_by_name(window.get(), "create");
        }
    }

    void tellFocus() {
        BusObjects& objects = busObjects();
        const AccessibleObject found = objects.tree.focusIn({});
        const Held focus(found ? objects.objectFor(found) : nullptr);
        const auto spoken = focus.get() ? objects.tree.tell(found) : std::nullopt;
        const int marks = spoken ? marksIn(*spoken) : 0;
        std::optional<SaidText> text = focus.get() ? objects.textOf(found) : std::nullopt;
        if (focus != focus_) {
            moveFocus(focus);
        } else if (focus.get()) {
            // The focus is still on the same object. If the object has a new name, it shows something else, such as
            // another page of a preview, so read the name aloud. Ignore objects that are not focusable, because most of
            // them are windows, and their titles can change at any time.
            if (spoken && (spoken->state & stateFocusable) && spoken->name != name_) say(spoken->name);
            if ((marks ^ marks_) & stateChecked) tellState(focus.get(), ATK_STATE_CHECKED, marks & stateChecked);
            if ((marks ^ marks_) & stateExpanded) tellState(focus.get(), ATK_STATE_EXPANDED, marks & stateExpanded);
            if (text && text_ && text != text_) {
                tellTyped(focus.get(), *text_, *text);
                if (hasEntries(*spoken) && isChosen(*text_, *text))
                    g_signal_emit_by_name(focus.get(), "selection-changed");
            }
        }
        marks_ = marks;
        name_ = spoken ? spoken->name : u"";
        text_ = std::move(text);
    }

    void moveFocus(const Held& focus) {
        const Held before = std::exchange(focus_, focus);
        const Held left(windowAround(before.get())), entered(windowAround(focus.get()));
        busObjects().focus = focus.get();
        if (before.get()) tellState(before.get(), ATK_STATE_FOCUSED, false);
        if (left != entered && left.get()) {
            g_signal_emit_by_name(left.get(), "deactivate");
            tellState(left.get(), ATK_STATE_ACTIVE, false);
        }
        if (left != entered && entered.get()) {
            g_signal_emit_by_name(entered.get(), "activate");
            tellState(entered.get(), ATK_STATE_ACTIVE, true);
        }
        if (!focus.get()) return;
        tellState(focus.get(), ATK_STATE_FOCUSED, true);
        AtkObject* const around = focus.get()->accessible_parent;
        if (objectBehind(focus.get()).part && around)
            g_signal_emit_by_name(around, "active-descendant-changed", focus.get());
    }

    // Guesses whether the new text was chosen from the list of the field, for example with an arrow key. The caret is
    // then at the beginning, or text is selected. Both are rare after typing.
    static bool isChosen(const SaidText& before, const SaidText& now) {
        return before.text != now.text && (now.caret == 0 || now.end > now.start);
    }

    static void tellChange(AtkObject* object, const SaidText& before, const SaidText& now) {
        const std::u32string_view was = before.text, is = now.text;
        auto [same, sameEnd] = difference(was, is);
        // If selected text was replaced, report that all of it was removed, even if the new text begins or ends with
        // the same letters.
        if (was != is && before.end > before.start) {
            same = std::min(same, std::ptrdiff_t{before.start});
            sameEnd = std::min(sameEnd, std::ssize(was) - before.end);
        }
        Change{static_cast<std::size_t>(same), was.substr(same, was.size() - same - sameEnd),
               is.substr(same, is.size() - same - sameEnd)}
            .tell(object);
    }

    static void tellTyped(AtkObject* object, const SaidText& before, const SaidText& now) {
        if (const auto changes = changesOfField(before.text, now.text); changes.size() > 1)
            for (const Change& each : changes) each.tell(object);
        else
            tellChange(object, before, now);
        if (before.caret != now.caret) g_signal_emit_by_name(object, "text-caret-moved", now.caret);
        if (before.start != now.start || before.end != now.end) g_signal_emit_by_name(object, "text-selection-changed");
    }

    static void fulfil(const BusObjects::Wish& wish) {
        const AccessibleObject object = objectBehind(wish.object);
        AccessibleTree& tree = busObjects().tree;
        if (wish.kind == BusObjects::Wish::act) tree.act(object);
        if (wish.kind == BusObjects::Wish::takeFocus) tree.takeFocus(object);
        if (wish.kind != BusObjects::Wish::select) return;
        const auto text = busObjects().textOf(object);
        const auto unitsBefore = [&](int character) {
            const int units = text
                                  ? static_cast<int>(std::ranges::count_if(text->text.substr(0, std::max(0, character)),
                                                                           [](char32_t each) { return each > 0xFFFF; }))
                                  : 0;
            return character + units;
        };
        tree.select(object, unitsBefore(wish.start), unitsBefore(wish.end));
    }

    bool isLooking_ = false;
    std::vector<Held> windows_;
    Held focus_;
    int marks_ = 0;
    std::u16string name_;
    std::optional<SaidText> text_;
};

}  // namespace

extern "C" __attribute__((visibility("default"))) ScreenReaders* orvexMakeScreenReaders(AccessibleTree& tree) {
    if (atk_get_root()) return nullptr;  // another library already offers objects for this program
    auto& util = *static_cast<AtkUtilClass*>(g_type_class_ref(ATK_TYPE_UTIL));
    util.get_root = [] { return busObjects().program(); };
    util.add_key_event_listener = addKeyListener;
    util.remove_key_event_listener = removeKeyListener;
    util.get_toolkit_name = [] { return "orvex"; };
    util.get_toolkit_version = [] { return "1"; };
    if (!g_get_prgname()) g_set_prgname(program_invocation_short_name);
    startBusObjects(tree);
    g_object_ref(busObjects().program());  // never released
    if (atk_bridge_adaptor_init(nullptr, nullptr) != 0) return nullptr;
    return new Speaker;
}
