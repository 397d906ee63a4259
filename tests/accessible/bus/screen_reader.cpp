// Tests reports with a simulated screen reader. The command orvex shows a report on a real display. The test presses
// keys, and checks what the accessibility bus reports. It also checks which rows are stored.
#include "tests/command.h"
#include "tests/person.h"
#include "tests/sample_database.h"
#include "tests/started_program.h"

#include <atspi/atspi.h>
#include <gmock/gmock.h>

#include <array>
#include <chrono>
#include <deque>
#include <filesystem>
#include <fstream>
#include <functional>
#include <memory>
#include <sstream>
#include <string>

#include <X11/Xlib.h>  // the last one, because its macros have common names

namespace {

// A desktop session with its own bus, on which accessibility is turned on.
class Session {
public:
    // The order of the steps matters. The variables are set in this process, and programs started
    // later inherit them. The bus needs its folder, and accessibility can only be turned on when
    // the bus is running. The process id in the name keeps tests that run at the same time apart.
    Session() : folder_(testing::TempDir() + "bus" + std::to_string(getpid())) {
        std::filesystem::create_directories(folder_);
        // The rules for XDG_RUNTIME_DIR demand that only the owner has access.
        std::filesystem::permissions(folder_, std::filesystem::perms::owner_all);
        setenv("XDG_RUNTIME_DIR", folder_.c_str(), 1);
        setenv("GSETTINGS_BACKEND", "memory", 1);  // the user's own settings stay as they are
        int ends[2];
        if (pipe(ends) != 0) return;
        bus_ = std::make_unique<StartedProgram>(
            std::vector<std::string>{"dbus-daemon", "--session", "--nofork", "--print-address"}, ends[1]);
        // Only the bus holds the writing end now. If it ends without printing an address, read()
        // returns 0 instead of waiting forever.
        close(ends[1]);
        std::array<char, 512> address = {};
        // The array is filled with zeros and its last byte is not read into, so the address always
        // ends with a zero. The line break after the address must not get into the variable.
        if (read(ends[0], address.data(), address.size() - 1) > 0)
            setenv("DBUS_SESSION_BUS_ADDRESS", std::string(address.data(), strcspn(address.data(), "\n")).c_str(), 1);
        output_ = ends[0];  // stays open, because programs that the bus has started still write to it
        // Ends in the middle of a name, because both methods begin with "org.": the second call
        // completes it to "org.a11y.Bus.GetAddress".
        const std::string call = "gdbus call --session --dest org.a11y.Bus --object-path /org/a11y/bus --method org.";
        // This has to happen before the program starts, so that it finds accessibility turned on.
        outputOf(call + "freedesktop.DBus.Properties.Set org.a11y.Status IsEnabled '<true>' 2>&1");
        outputOf(call + "a11y.Bus.GetAddress");  // returns when the bus for accessibility is running
    }
    // The bus ends before its pipe is closed, because writing to a pipe without a reader would
    // kill it. Files that can't be removed are left behind without an exception.
    ~Session() {
        bus_.reset();
        close(output_);
        std::error_code busy;
        std::filesystem::remove_all(folder_, busy);
    }
    Session(const Session&) = delete;
    Session& operator=(const Session&) = delete;

private:
    const std::string folder_;
    int output_ = -1;
    std::unique_ptr<StartedProgram> bus_;
};

// Takes over a reference that the caller already owns, and gives it back at the end. A borrowed
// object, such as the source of an event, needs g_object_ref() first. An empty pointer is allowed,
// and nothing is released then.
template <class Object>
using Owned = std::unique_ptr<Object, decltype([](Object* object) { g_object_unref(object); })>;
using Thing = Owned<AtspiAccessible>;

// Copies a text that the library has allocated, and frees it. A null, as after a failed call,
// becomes an empty string.
std::string taken(char* text) {
    const std::string copy = text ? text : "";
    g_free(text);
    return copy;
}
std::string nameOf(AtspiAccessible* object) { return taken(atspi_accessible_get_name(object, nullptr)); }
std::string roleOf(AtspiAccessible* object) {
    const std::string role = taken(atspi_accessible_get_role_name(object, nullptr));
    return role == "push button" ? "button" : role;  // "push button" is the name in older versions
}
// Reads a text as screen readers do: in parts that have the same attributes.
std::string textOf(AtspiAccessible* object) {
    // An object without this interface gives null. Its length then counts as 0, and the result is
    // empty.
    const Owned<AtspiText> text(atspi_accessible_get_text_iface(object));
    const int length = text ? atspi_text_get_character_count(text.get(), nullptr) : 0;
    std::string read;
    for (int at = 0, start = 0, end = 0; at < length; at = end) {
        GHashTable* const attributes = atspi_text_get_attribute_run(text.get(), at, FALSE, &start, &end, nullptr);
        if (attributes) g_hash_table_unref(attributes);
        // Without progress, the loop would never end. This happens if the program fails to answer,
        // or shortens its text meanwhile.
        if (end <= at) break;
        read += taken(atspi_text_get_text(text.get(), at, end, nullptr));
    }
    return read;
}
// Puts a "|" behind each child, even one without text. The texts "a", "" and "b" become "a||b|",
// so missing or additional objects show up in a comparison.
std::string textsIn(AtspiAccessible* object) {
    std::string texts;
    for (int i = 0; i < atspi_accessible_get_child_count(object, nullptr); ++i)
        texts += textOf(Thing(atspi_accessible_get_child_at_index(object, i, nullptr)).get()) + "|";
    return texts;
}
// Looks only at direct children, and takes the first of several with the same name. The result is
// empty if there is none, and act() then returns false.
Thing childCalled(AtspiAccessible* object, const std::string& name) {
    for (int i = 0; i < atspi_accessible_get_child_count(object, nullptr); ++i)
        if (Thing child(atspi_accessible_get_child_at_index(object, i, nullptr)); nameOf(child.get()) == name)
            return child;
    return {};
}
bool isOpen(AtspiAccessible* list) {
    const Owned<AtspiStateSet> states(atspi_accessible_get_state_set(list));
    return atspi_state_set_contains(states.get(), ATSPI_STATE_EXPANDED);
}
// Performs the first action of the object, the one that a screen reader offers for a click. An
// empty object is allowed, so a test can pass the result of find() directly and fails without a
// crash if nothing was found.
bool act(AtspiAccessible* object) {
    const Owned<AtspiAction> action(object ? atspi_accessible_get_action_iface(object) : nullptr);
    return action && atspi_action_do_action(action.get(), 0, nullptr);
}
bool act(const Thing& object) { return act(object.get()); }
// Returns the next sibling, for example the radio button "Packed" for "New".
Thing behind(AtspiAccessible* object) {
    const Thing parent(atspi_accessible_get_parent(object, nullptr));
    const int number = atspi_accessible_get_index_in_parent(object, nullptr);
    return Thing(atspi_accessible_get_child_at_index(parent.get(), number + 1, nullptr));
}

// A simulated screen reader. It receives the accessibility events of programs, and keys before the program receives
// them.
class ScreenReader {
public:
    ScreenReader() {
        // Connects to the bus that the environment names, so a Session must exist before the
        // reader is made.
        atspi_init();
        // The listeners keep `this`, so the reader has to stay at its address.
        keys_ = atspi_device_listener_new(
            [](AtspiDeviceEvent* key, void* self) { return static_cast<ScreenReader*>(self)->hearKey(*key); }, this,
            nullptr);
        // Modifiers must match exactly, so each combination is registered by itself. Keys with Alt
        // or Ctrl are not heard, and don't appear in keys(). As the listener is synchronous, the
        // program gets a key only after hearKey() has answered.
        for (const AtspiKeyMaskType held : {0, 1 << ATSPI_MODIFIER_SHIFT})
            atspi_register_keystroke_listener(
                keys_, nullptr, held, 1 << ATSPI_KEY_PRESSED_EVENT,
                static_cast<AtspiKeyListenerSyncType>(ATSPI_KEYLISTENER_SYNCHRONOUS | ATSPI_KEYLISTENER_CANCONSUME),
                nullptr);
        listener_ = atspi_event_listener_new(
            [](AtspiEvent* event, void* self) { static_cast<ScreenReader*>(self)->hear(*event); }, this, nullptr);
        // The kind of text change is left open here, so deletions arrive as well. hear() picks out
        // the insertions.
        for (const char* event : {"object:state-changed:focused", "object:state-changed:checked", "object:text-changed",
                                  "object:announcement"})
            atspi_event_listener_register(listener_, event, nullptr);
    }

    // Waits until a condition is true. Returns false if it isn't true after 20 seconds.
    bool await(const std::function<bool()>& isSo) {
        using Clock = std::chrono::steady_clock;
        for (const auto end = Clock::now() + std::chrono::seconds(20); Clock::now() < end;) {
            // Events are delivered while this loop runs. All that are waiting are handled before
            // the condition is tested, so it sees the newest state.
            while (g_main_context_iteration(nullptr, FALSE)) {}
            if (isSo()) return true;
            g_usleep(5000);
        }
        return false;
    }
    // Returns what the screen reader says next, or "silence" if it says nothing.
    std::string next() {
        // What is heard stays in a queue, so announcements that arrive together are returned one
        // at a time, in their order. Silence is certain only after the whole 20 seconds.
        if (!await([&] { return !heard_.empty(); })) return "silence";
        const std::string first = heard_.front();
        heard_.pop_front();
        return first;
    }
    // Drops announcements that were not asked for, so that the next one belongs to the next step.
    void forget() { heard_.clear(); }
    std::string keys() { return std::exchange(pressed_, {}); }  // the keys that were pressed since the last call

    // Waits for the first object on the desktop that has this role and name.
    Thing find(const std::string& role, const std::string& name) {
        Thing found;
        // The search begins anew each time, because a window may appear later, or be replaced
        // while the tree is searched. After 20 seconds, the result is empty.
        await([&] {
            found = below(atspi_get_desktop(0), role, name);
            return found != nullptr;
        });
        return found;
    }
    // No object has the role "nothing", so the search visits the whole tree and asks each object
    // for its role. This is how a real screen reader explores a window.
    void readEverything() { below(atspi_get_desktop(0), "nothing", ""); }
    // Only borrowed: the next focus event may destroy the object. Take a reference to use it
    // longer, as the test does with the seller.
    AtspiAccessible* focus() const { return focus_.get(); }

private:
    // This key is a command of the screen reader, so the program must not receive it.
    static constexpr const char* ownKey = "KP_Enter";
    // Notes the key in any case. If it returns true, the key is consumed and does not reach the
    // program.
    gboolean hearKey(const AtspiDeviceEvent& key) {
        pressed_ += std::string(pressed_.empty() ? "" : " ") + key.event_string;
        return std::string(key.event_string) == ownKey;
    }

    // Searches depth first, and compares a child before its own descendants, so the first match in
    // the order of the tree wins. `object` itself is not compared.
    static Thing below(AtspiAccessible* object, const std::string& role, const std::string& name) {
        const int count = object ? atspi_accessible_get_child_count(object, nullptr) : 0;
        for (int i = 0; i < count; ++i) {
            Thing child(atspi_accessible_get_child_at_index(object, i, nullptr));
            // An object can disappear between the counting and this request.
            if (!child) continue;
            if (roleOf(child.get()) == role && nameOf(child.get()) == name) return child;
            if (Thing found = below(child.get(), role, name)) return found;
        }
        return {};
    }

    // Turns events into short texts: "button OK" for a new focus, "Express on" for a check mark,
    // "+E" for inserted text, and "! " before an announcement. The tests compare these texts
    // literally.
    void hear(const AtspiEvent& event) {
        const std::string type = event.type;
        // `detail1` is 0 for the object that loses the focus. Without this test, each move would
        // be announced twice.
        if (type == "object:state-changed:focused" && event.detail1) {
            // The event belongs to the library and ends after this call, so the object needs a
            // reference of its own.
            focus_.reset(static_cast<AtspiAccessible*>(g_object_ref(event.source)));
            heard_.push_back(roleOf(event.source) + " " + nameOf(event.source));
        }
        if (type == "object:state-changed:checked")
            heard_.push_back(nameOf(event.source) + (event.detail1 ? " on" : " off"));
        // The type can have further parts after "insert", so only its beginning is compared.
        if (type.starts_with("object:text-changed:insert") && G_VALUE_HOLDS_STRING(&event.any_data))
            heard_.push_back(std::string("+") + g_value_get_string(&event.any_data));
        if (type.starts_with("object:announcement") && G_VALUE_HOLDS_STRING(&event.any_data))
            heard_.push_back(std::string("! ") + g_value_get_string(&event.any_data));
    }

    AtspiEventListener* listener_;
    AtspiDeviceListener* keys_;
    std::string pressed_;
    Thing focus_;  // the object that last received the focus
    std::deque<std::string> heard_;
};

// The link leads to the running test, so the program is found in the same folder, whatever the
// current directory is.
std::string programBeside() { return std::filesystem::read_symlink("/proc/self/exe").parent_path() / "orvex"; }

// The words are a command for xdotool, such as "key alt+n" or "type Ring". It returns when the
// keys are sent, not when the program has handled them. Wait for an announcement before relying on
// the result.
void press(const std::string& keys) { outputOf("xdotool " + keys + " 2>&1"); }

// Shows a report with the sample database, and starts a screen reader for it. The report is the name of an example, or
// the path of a definition.
void listenTo(const std::string& report,
              const std::function<void(ScreenReader&, const std::string& database)>& listen) {
    onDisplay("1000x700", [&](RealDisplay&) {
        const std::string database = testing::TempDir() + "by_ear_" + std::to_string(getpid()) + ".db";
        ASSERT_TRUE(makeSampleDatabase(database));
        {
            // These objects end in reverse order: first the program, then the reader, then the
            // bus. The reader is made before the program starts, so that it hears the first focus.
            // The database is removed when nothing uses it any more.
            const Session session;
            ScreenReader reader;
            const std::string file = report.ends_with(".orvex") ? report : "examples/" + report + ".orvex";
            std::vector<std::string> words = {programBeside(), file, "-d", database};
            // Only this report gets an argument. The comparison is with the name, so a copy given
            // by its path would start without it.
            if (report == "order") words.insert(words.end(), {"-a", "1"});
            const StartedProgram program(words);
            listen(reader, database);
        }
        std::filesystem::remove(database);
    });
}

TEST(ScreenReader, announcesFieldsWhileAnOrderIsFilledIn) {
    listenTo("order", [](ScreenReader& reader, const std::string& database) {
        // Waits for each letter to be announced before it sends the next one, so a lost or doubled
        // letter is noticed where it happens.
        const auto type = [&](const std::string& text) {
            for (const char letter : text) {
                press("type " + std::string(1, letter));
                EXPECT_EQ(reader.next(), std::string("+") + letter);
            }
        };

        ASSERT_EQ(reader.next(), "combo box Customer");  // when it starts, the screen reader says where the focus is
        ASSERT_TRUE(act(reader.find("button", "New")));
        ASSERT_EQ(reader.next(), "combo box Customer");
        // The customer is required, so OK moves the focus back to this field.
        press("key Tab");
        ASSERT_EQ(reader.next(), "button OK");
        ASSERT_TRUE(act(reader.focus()));
        ASSERT_EQ(reader.next(), "combo box Customer");
        // Opens the list, so that the key Down moves through its entries instead of the fields.
        ASSERT_TRUE(act(reader.focus()));
        for (const char* entry : {"list item Ahlgren & Sons", "list item Bakkerij De Molen"}) {
            press("key Down");
            ASSERT_EQ(reader.next(), entry);
        }
        press("key Tab");
        ASSERT_EQ(reader.next(), "combo box Seller");
        // The screen reader selects an entry through the accessibility bus. The user presses no key.
        const Thing seller(static_cast<AtspiAccessible*>(g_object_ref(reader.focus())));
        // `seller` has a reference of its own, because the focus moves to an entry of the list in
        // the next steps.
        ASSERT_TRUE(act(seller));
        // Entries can be chosen only while the list is open, and it opens some time after the
        // action was sent.
        ASSERT_TRUE(reader.await([&] { return isOpen(seller.get()); }));
        ASSERT_TRUE(act(childCalled(seller.get(), "Victor Hahn")));
        ASSERT_EQ(reader.next(), "list item Victor Hahn");
        EXPECT_EQ(textOf(seller.get()), "Victor Hahn");
        press("key Tab");
        ASSERT_EQ(reader.next(), "text Ordered");
        // The field already contains a date. It is read here and compared with the stored row at
        // the end, so the test works on any day.
        const std::string today = textOf(reader.focus());
        // In the calendar, the screen reader says the selected day with its weekday. The key Down moves one week
        // forward, so the weekday stays the same.
        press("key F4");
        const std::string marked = reader.next();
        press("key Down");
        const std::string nextWeek = reader.next();
        // With its final zero, "list item" has a size of 10, and 10 is also the index of the first
        // letter after "list item ". The search therefore finds the space behind the weekday, and
        // the comparison covers the role and the weekday but not the date.
        const std::size_t name = marked.find(' ', sizeof "list item");
        EXPECT_THAT(marked, testing::StartsWith("list item "));
        EXPECT_EQ(nextWeek.substr(0, name), marked.substr(0, name));
        EXPECT_NE(nextWeek, marked);
        // Leaves the calendar without taking the new day. The row stored later must still have the
        // first date.
        press("key Escape");
        ASSERT_EQ(reader.next(), "text Ordered");
        press("key Tab");
        ASSERT_EQ(reader.next(), "check box Express");
        ASSERT_TRUE(act(reader.focus()));
        ASSERT_EQ(reader.next(), "Express on");
        // Empties the record, so that the next call returns only the key that follows.
        reader.keys();
        press("key KP_Enter");
        EXPECT_TRUE(reader.await([&] { return reader.keys() == "KP_Enter"; }));
        // If the program had received KP_Enter, whatever it did in response could be announced
        // before this radio button.
        press("key Tab");
        ASSERT_EQ(reader.next(), "radio button New");
        ASSERT_TRUE(act(behind(reader.focus())));
        // One choice causes three events: a button goes on, another goes off, and the focus moves.
        // Their order doesn't matter here.
        std::vector<std::string> chosen = {reader.next(), reader.next(), reader.next()};
        EXPECT_THAT(chosen, testing::UnorderedElementsAre("Packed on", "New off", "radio button Packed"));
        press("key Tab");
        ASSERT_EQ(reader.next(), "text Note");
        reader.keys();
        type("900");
        // The reader gets the keys besides the inserted texts, which type() has already checked.
        EXPECT_EQ(reader.keys(), "9 0 0");
        ASSERT_TRUE(act(reader.find("button", "Save")));

        // The row as sqlite3 prints it, with "|" between the columns. It contains the choices from
        // above: the second customer, the seller with number 4, the date, Express as Y, Packed as
        // P, and the note.
        const std::string stored = "241|2|4|" + today + "||Y|P|900|\n";
        const std::string select =
            "sqlite3 -cmd '.timeout 5000' " + database + " 'select * from orders where id = 241'";
        // The program saves in its own time, so the query is repeated until the row is there. The
        // timeout lets sqlite3 wait up to five seconds while the program has the database locked.
        EXPECT_TRUE(reader.await([&] { return outputOf(select) == stored; })) << outputOf(select);
    });
}

// Closes the window, as window managers do when the user presses Alt+F4.
void closeWindow() {
    Display* const display = XOpenDisplay(nullptr);
    XEvent event = {};
    XClientMessageEvent& wish = event.xclient;
    int back = 0;
    // The window with the focus is the one to close, which can also be a dialog.
    XGetInputFocus(display, &wish.window, &back);
    wish.type = ClientMessage;
    wish.message_type = XInternAtom(display, "WM_PROTOCOLS", False);
    wish.format = 32;
    // This asks the program to close the window and does not end it by force. The program can
    // still ask whether to save, which the example "letter" relies on.
    wish.data.l[0] = static_cast<long>(XInternAtom(display, "WM_DELETE_WINDOW", False));
    // With an empty event mask, the message goes to the program that created the window.
    XSendEvent(display, wish.window, False, NoEventMask, &event);
    // Also sends what is still in the buffer, so no flush is needed before.
    XCloseDisplay(display);
}

// Uses four of the examples with the keyboard alone. After each step, the test checks what the screen reader says.
TEST(ScreenReader, examplesCanBeUsedWithKeysAlone) {
    using Steps = std::vector<std::pair<std::string, std::vector<std::string>>>;
    // A step consists of the arguments for xdotool, or "close", and of the announcements that must
    // follow. An empty list checks nothing, so an announcement in that step would be taken for the
    // first one of the next step. `select` lacks its first word, and `stored` the final line
    // break.
    const struct {
        std::string report;
        Steps steps;
        std::string select, stored;
    } examples[] = {
        {"order",
         {{"key alt+n", {"combo box Customer"}},
          {"key alt+Down Down", {"list item Ahlgren & Sons"}},
          {"key Next", {"list item Juhl & Co"}},
          {"key Home", {"list item Ahlgren & Sons"}},
          {"key Tab", {"combo box Seller"}},
          {"key alt+Down End", {"list item Victor Hahn"}},
          {"key Tab", {"text Ordered"}},
          {"key Tab", {"check box Express"}},
          {"key space", {"Express on"}},
          {"key alt+s", {}}},
         "customer_id, employee_id, express from orders where id = 241",
         "1|4|Y"},
        {"customer",
         {{"key Tab", {"text Name"}},
          {"key Tab", {"text Contact"}},
          {"type Eva", {"+E", "+v", "+a"}},
          {"key alt+p", {}},
          {"key alt+s", {}}},
         "contact from customers where id = 1",
         "Eva"},
        {"customer_notes",
         {{"key Down", {"text name"}},
          {"key F2", {"panel Notes on Bakkerij De Molen"}},
          {"type Ring", {"+R", "+i", "+n", "+g"}},
          {"key Escape", {"text name"}},
          {"key alt+s", {}}},
         "cast(notes as text) like '%Ring%' from customers where id = 2",
         "1"},
        // The rich text report shows the first field twice, so the typed X is announced twice.
        {"letter",
         {{"key End", {}},
          {"type X", {"+X", "+X"}},
          {"key Tab Tab Tab End", {}},
          {"type Ring", {"+R", "+i", "+n", "+g"}},
          {"close", {"button Yes"}},
          {"key Return", {}}},
         "name, note from customers where id = 1",
         "Ahlgren & SonsX|Delivers from the yard behind the shop.Ring"},
    };
    // The customer example prints with Alt+P. Its pages go into this file instead of to a printer,
    // and the last line of the test checks that the file was written.
    const std::string pages = testing::TempDir() + "by_ear.pdf";
    for (const auto& [report, steps, select, stored] : examples) {
        // The program may change the file of the report, so use a copy.
        const std::string copy = report == "order" ? report : testing::TempDir() + report + ".orvex";
        std::stringstream text;
        text << std::ifstream("examples/" + report + ".orvex").rdbuf();
        std::string definition = text.str();
        // Puts the file name before an existing print property. Every example must therefore
        // contain "print.documentname", even "order", whose changed text is not used. Otherwise
        // insert() throws an exception.
        definition.insert(definition.find("print.documentname"), "print.filename=\"" + pages + "\" ");
        // The stream closes at the end of this statement, so the copy is complete before the
        // program reads it.
        if (copy != report) std::ofstream(copy) << definition;
        listenTo(copy, [&](ScreenReader& reader, const std::string& database) {
            SCOPED_TRACE(report);
            // Skips the first focus, which differs between the reports.
            reader.next();
            reader.readEverything();
            for (const auto& [keys, expected] : steps) {
                keys == "close" ? closeWindow() : press(keys);
                // Reads exactly as many announcements as are expected. A missing one appears as
                // "silence" after 20 seconds, and a surplus one makes the next step fail.
                std::vector<std::string> heard;
                while (heard.size() < expected.size()) heard.push_back(reader.next());
                EXPECT_EQ(heard, expected) << keys;
            }
            // The query stands in double quotes for the shell, because it may contain single
            // quotes itself, as in '%Ring%'.
            const std::string now = "sqlite3 -cmd '.timeout 5000' " + database + " \"select " + select + "\"";
            EXPECT_TRUE(reader.await([&] { return outputOf(now) == stored + "\n"; })) << outputOf(now);
        });
        if (copy != report) std::filesystem::remove(copy);
    }
    // remove() returns false if the file doesn't exist, so this also proves that a report was
    // printed.
    EXPECT_TRUE(std::filesystem::remove(pages));
}

TEST(ScreenReader, readsAFormLetterWhileTheUserEditsIt) {
    listenTo("letter", [](ScreenReader& reader, const std::string&) {
        const Thing letter = reader.find("text", "");
        ASSERT_TRUE(letter);
        const std::string start = "Harbour Trading\tQuay Street 4, 411 04 Gothenburg\n\nMaja Ahlgren\nAhlgren & Sons\n";
        // The object can exist before its text is complete, so wait for the text and not just for
        // the object.
        ASSERT_TRUE(reader.await([&] { return textOf(letter.get()).starts_with(start); })) << textOf(letter.get());
        EXPECT_THAT(textOf(letter.get()),
                    testing::HasSubstr("\nDear Maja Ahlgren,\nthank you for the 19 orders that "));

        const Owned<AtspiText> text(atspi_accessible_get_text_iface(letter.get()));
        const auto caret = [&] { return atspi_text_get_caret_offset(text.get(), nullptr); };
        // find() counts bytes, but the interface counts characters. The two agree as long as the
        // text before this place is plain ASCII.
        const int place = static_cast<int>(textOf(letter.get()).find("thank you"));
        ASSERT_TRUE(atspi_text_set_caret_offset(text.get(), place, nullptr));
        // The program moves the caret in its own time. If X were typed earlier, it could land
        // elsewhere.
        ASSERT_TRUE(reader.await([&] { return caret() == place; })) << caret();
        // If the user moves up and down, the screen reader reads whole lines, as they are shown.
        AtspiTextRange* const line =
            atspi_text_get_string_at_offset(text.get(), place, ATSPI_TEXT_GRANULARITY_LINE, nullptr);
        // The line begins at "thank you" and ends where the text is wrapped on the display, not at
        // the end of the paragraph.
        EXPECT_EQ(line->start_offset, place);
        EXPECT_THAT(line->content, testing::EndsWith("Behind each of them stood somebody"));
        g_free(line->content);
        g_free(line);
        reader.forget();
        press("type X");
        EXPECT_EQ(reader.next(), "+X");
        EXPECT_EQ(caret(), place + 1);
        EXPECT_THAT(textOf(letter.get()), testing::HasSubstr("\nXthank you"));
    });
}

TEST(ScreenReader, readsTheRowsOfNestedReports) {
    listenTo("statements", [](ScreenReader& reader, const std::string&) {
        const Thing first = reader.find("panel", "orders");
        ASSERT_TRUE(first);
        const std::string heads = "Order|Date|Status|Amount|";
        EXPECT_THAT(textsIn(first.get()), testing::StartsWith(heads + "00183|7 Oct 2025|Shipped|202.35|00200|"));
        EXPECT_THAT(textsIn(first.get()), testing::EndsWith("|225.35|673.90|"));
        const Thing report(atspi_accessible_get_parent(first.get(), nullptr));
        // The nested reports are children of the outer report. Each outer row has five objects, so
        // the same object of the next row comes five places later.
        const int number = atspi_accessible_get_index_in_parent(first.get(), nullptr);
        constexpr int objectsOfRow = 5;
        const Thing second(atspi_accessible_get_child_at_index(report.get(), number + objectsOfRow, nullptr));
        EXPECT_THAT(textsIn(second.get()), testing::StartsWith(heads + "00190|18 Oct 2025|"));
        // Reads the first report again after the second, because its object must still show its
        // own row.
        EXPECT_THAT(textsIn(first.get()), testing::StartsWith(heads + "00183|"));
    });
}

// A surrogate that lacks the other half of its pair is read as a replacement character.
TEST(ScreenReader, readsTextsWithSingleSurrogates) {
    const std::string file = testing::TempDir() + "halves.orvex";
    // 55357 is 0xD83D, the first half of a surrogate pair, and 56832 is 0xDE00, a second half. A
    // letter follows each of them, so neither is completed to a pair. Both must become U+FFFD, and
    // the letters behind them must remain.
    std::ofstream(file) << R"(release 10; orvex(units=1) header(height=30) detail(height=20)
        table(column=(type=char(9) name=word dbname="word") retrieve="select 'a' as word")
        compute(band=detail expression="char(55357) + 'ab'" x="0" y="0" width="60" height="18")
        compute(band=detail expression="char(56832) + 'cd'" x="70" y="0" width="60" height="18")
        column(band=detail id=1 name=word x="140" y="0" width="90" height="18" tabsequence=10))";
    listenTo(file, [](ScreenReader& reader, const std::string&) {
        ASSERT_EQ(reader.next(), "text word");
        // The field with the focus is a child of the report, so its parent gives access to the
        // computed fields, which can't have the focus.
        const Thing report(atspi_accessible_get_parent(reader.focus(), nullptr));
        EXPECT_EQ(textsIn(report.get()), "\uFFFDab|\uFFFDcd|a|");
    });
    std::filesystem::remove(file);
}

TEST(ScreenReader, readsTheFieldsOfDialogs) {
    const std::string file = testing::TempDir() + "asks.orvex";
    // The report has two arguments that listenTo() doesn't pass, so the program first asks for
    // them in a dialog. The buttons open two more windows, for sorting and for the preview.
    std::ofstream(file) << R"(release 10; orvex(units=1) header(height=30) detail(height=20)
        table(column=(type=long name=number dbname="number") column=(type=date name=day dbname="day")
         arguments=(("least", number), ("most", number))
         retrieve="select :least as number, '2025-01-31' as day union all select :most, '2025-02-28'")
        button(band=header text="S&ort" action="8" enabled=yes x="0" y="0" width="60" height="24")
        button(band=header text="&View" action="16" enabled=yes x="70" y="0" width="60" height="24")
        column(band=detail id=2 name=day x="0" y="0" width="90" height="18" tabsequence=10 editmask.mask="yyyy-mm-dd"))";
    listenTo(file, [](ScreenReader& reader, const std::string&) {
        // Like the steps of the examples above: sends the keys, then reads as many announcements
        // as are expected.
        const auto hears = [&](const std::string& keys, std::vector<std::string> expected) {
            press("key " + keys);
            std::vector<std::string> heard;
            while (heard.size() < expected.size()) heard.push_back(reader.next());
            EXPECT_EQ(heard, expected) << keys;
        };
        ASSERT_EQ(reader.next(), "text least, Number");
        hears("1", {"+1"});
        hears("Tab", {"text most, Number"});
        hears("2", {"+2"});
        hears("Return", {"text day"});
        hears("2", {"+2___-__-__"});  // the typed 2 is read, too, although the replaced date also began with a 2
        // The text changes from "2___-__-__" back to "2025-01-31". Both begin with 2, so only the
        // rest counts as inserted.
        hears("Escape", {"+025-01-31"});

        hears("alt+o", {"list item number"});
        EXPECT_EQ(nameOf(Thing(atspi_accessible_get_parent(reader.focus(), nullptr)).get()), "Source Data");
        hears("Down", {"list item day"});
        // Moving a column to the other list changes no focus, so the dialog announces the new
        // content of that list itself.
        hears("space", {"! Columns: day"});
        hears("Tab", {"check box day, ascending"});
        hears("space", {"day, ascending off"});
        // Leaves the dialog and returns to the field that had the focus before it.
        hears("Escape", {"text day"});
        hears("alt+v", {"form Page 1 of 1"});
    });
    std::filesystem::remove(file);
}

}  // namespace
