/*
 * Passes text to and from other programs through the X clipboard, over connections of its own. The
 * server stores no text, only which window owns the clipboard, so OfferedText keeps a thread that
 * answers each request until another program takes over or the destructor ends it. In the other
 * direction, offeredText() makes a Taker for each call, asks the owner for one type after another,
 * and returns the first text that is not empty. An owner that stays silent is remembered between
 * calls and left alone for a second.
 */
#include "platform/display/rich_clipboard.h"

#include <poll.h>
#include <xcb/xcb.h>

#include <algorithm>
#include <chrono>
#include <cstdlib>
#include <memory>
#include <span>
#include <string_view>
#include <vector>

namespace {

// Replies and events of xcb are allocated with malloc(), and the caller must free them. A null
// pointer is allowed and frees nothing.
template <class Type>
using Answer = std::unique_ptr<Type, decltype(&std::free)>;
template <class Type>
Answer<Type> answer(Type* given) {
    return {given, &std::free};
}

xcb_atom_t atomOf(xcb_connection_t* connection, std::string_view name) {
    const auto request = xcb_intern_atom(connection, 0, static_cast<std::uint16_t>(name.size()), name.data());
    const auto reply = answer(xcb_intern_atom_reply(connection, request, nullptr));
    return reply ? reply->atom : xcb_atom_t{XCB_ATOM_NONE};
}

// Makes an invisible window that gets an event when its properties change.
xcb_window_t makeWindow(xcb_connection_t* connection) {
    const xcb_window_t window = xcb_generate_id(connection);
    const xcb_screen_t* const screen = xcb_setup_roots_iterator(xcb_get_setup(connection)).data;
    const std::uint32_t events = XCB_EVENT_MASK_PROPERTY_CHANGE;
    xcb_create_window(connection, 0, window, screen->root, 0, 0, 1, 1, 0, XCB_WINDOW_CLASS_INPUT_ONLY, 0,
                      XCB_CW_EVENT_MASK, &events);
    return window;
}

constexpr std::string_view rtfTypes[] = {"text/rtf", "application/rtf", "text/richtext"};
constexpr std::string_view plainTypes[] = {"UTF8_STRING", "text/plain;charset=utf-8", "text/plain", "STRING", "TEXT"};

}  // namespace

// Offering

OfferedText::OfferedText(std::string plain, std::string rtf)
    : plain_(std::move(plain)), rtf_(std::move(rtf)), connection_(xcb_connect(nullptr, nullptr)) {
    // xcb_connect() returns an object even on failure, and the destructor must still disconnect
    // it. No thread runs then, so there is none to end.
    if (xcb_connection_has_error(connection_)) return;
    window_ = makeWindow(connection_);
    const xcb_atom_t clipboard = atomOf(connection_, "CLIPBOARD");
    xcb_set_selection_owner(connection_, window_, clipboard, XCB_CURRENT_TIME);
    // Wait until the server has answered. From then on, every program that pastes gets this text.
    answer(xcb_get_selection_owner_reply(connection_, xcb_get_selection_owner(connection_, clipboard), nullptr));
    // Starts last, because serve() uses the window and both texts at once.
    server_ = std::thread([this] { serve(); });
}

OfferedText::~OfferedText() {
    if (server_.joinable()) {
        // The thread sleeps in xcb_wait_for_event(), and this event wakes and ends it. As the
        // event mask is 0, the server sends it to the program that created the window, which is
        // this one. Disconnecting must wait for the join, since the thread uses the connection.
        xcb_client_message_event_t end = {};
        end.response_type = XCB_CLIENT_MESSAGE;
        end.format = 32;
        end.window = window_;
        xcb_send_event(connection_, 0, window_, 0, reinterpret_cast<const char*>(&end));
        xcb_flush(connection_);
        server_.join();
    }
    xcb_disconnect(connection_);
}

void OfferedText::serve() {
    const xcb_atom_t targets = atomOf(connection_, "TARGETS");
    std::vector<std::pair<xcb_atom_t, const std::string*>> types;
    for (const std::string_view type : rtfTypes)
        if (!rtf_.empty()) types.emplace_back(atomOf(connection_, type), &rtf_);
    for (const std::string_view type : plainTypes) types.emplace_back(atomOf(connection_, type), &plain_);
    std::vector<xcb_atom_t> offered = {targets};
    for (const auto& [type, text] : types) offered.push_back(type);

    constexpr std::size_t headOfRequest = 64;
    // The server counts in units of four bytes: a limit of 65535 leaves 65535 * 4 - 64 = 262076
    // bytes for the text.
    const std::size_t most = std::size_t{xcb_get_maximum_request_length(connection_)} * 4 - headOfRequest;
    while (const auto event = answer(xcb_wait_for_event(connection_))) {
        // The top bit marks events made with xcb_send_event(), such as the destructor's message.
        const int kind = event->response_type & 0x7F;
        if (kind == XCB_SELECTION_CLEAR || kind == XCB_CLIENT_MESSAGE) return;
        if (kind != XCB_SELECTION_REQUEST) continue;
        const auto& request = reinterpret_cast<const xcb_selection_request_event_t&>(*event);
        xcb_selection_notify_event_t notice = {};
        notice.response_type = XCB_SELECTION_NOTIFY;
        notice.time = request.time;
        notice.requestor = request.requestor;
        notice.selection = request.selection;
        notice.target = request.target;
        // Old programs may name no property. By convention the answer then goes into one named
        // like the target.
        const xcb_atom_t property = request.property ? request.property : request.target;
        const auto found = std::ranges::find(types, request.target, [](const auto& type) { return type.first; });
        if (request.target == targets) {
            xcb_change_property(connection_, XCB_PROP_MODE_REPLACE, request.requestor, property, XCB_ATOM_ATOM, 32,
                                static_cast<std::uint32_t>(offered.size()), offered.data());
            notice.property = property;
        } else if (found != types.end() && found->second->size() <= most) {
            xcb_change_property(connection_, XCB_PROP_MODE_REPLACE, request.requestor, property, request.target, 8,
                                static_cast<std::uint32_t>(found->second->size()), found->second->data());
            notice.property = property;
        }
        // The notice must come after the property, since the other program reads that as soon as
        // it is told. For an unknown type or a text longer than `most`, the notice's property is
        // still 0, which means a refusal.
        xcb_send_event(connection_, 0, request.requestor, 0, reinterpret_cast<const char*>(&notice));
        xcb_flush(connection_);
    }
}

// Reading

namespace {

using Clock = std::chrono::steady_clock;

// Reads the clipboard through a window of its own, where the owner stores its answer in
// `property_`. Check isConnected() first, as window and atoms stay 0 without a connection.
// isAnswered() becomes false for good once a wait ends without its event, which tells a silent
// owner from one that refuses a type.
class Taker {
public:
    Taker() : connection_(xcb_connect(nullptr, nullptr)) {
        if (!isConnected()) return;
        window_ = makeWindow(connection_);
        property_ = atomOf(connection_, "ORVEX_TEXT");
        inParts_ = atomOf(connection_, "INCR");
    }
    ~Taker() { xcb_disconnect(connection_); }
    Taker(const Taker&) = delete;
    Taker& operator=(const Taker&) = delete;

    bool isConnected() const { return xcb_connection_has_error(connection_) == 0; }
    bool isAnswered() const { return isAnswered_; }
    xcb_window_t owner() const {
        const auto request = xcb_get_selection_owner(connection_, atomOf(connection_, "CLIPBOARD"));
        const auto reply = answer(xcb_get_selection_owner_reply(connection_, request, nullptr));
        return reply ? reply->owner : xcb_window_t{XCB_NONE};
    }

    std::string take(std::string_view type) {
        xcb_convert_selection(connection_, window_, atomOf(connection_, "CLIPBOARD"), atomOf(connection_, type),
                              property_, XCB_CURRENT_TIME);
        const auto event = next(XCB_SELECTION_NOTIFY);
        if (!event || reinterpret_cast<const xcb_selection_notify_event_t&>(*event).property == XCB_ATOM_NONE)
            return {};
        auto [text, kind] = read();
        if (kind != inParts_) return text;
        std::string whole;
        // A long text is announced with the type INCR and then comes in parts, of which an empty
        // one is the last: "ab", "c" and "" give "abc". The word "more" only starts the loop and
        // is overwritten before anything is added. If a part fails to come, the incomplete text is
        // given up.
        for (text = "more"; !text.empty(); whole += text) {
            if (!nextPart()) return {};
            text = read().first;
        }
        return whole;
    }

private:
    using Event = Answer<xcb_generic_event_t>;

    // Waits for an event of this kind, for one second at most: a program that does not respond must not block this one.
    Event next(int kind) {
        constexpr auto longest = std::chrono::milliseconds(1000);
        xcb_flush(connection_);
        for (const auto end = Clock::now() + longest; isConnected();) {
            auto event = answer(xcb_poll_for_event(connection_));
            if (event && (event->response_type & 0x7F) == kind) return event;
            const auto left = std::chrono::duration_cast<std::chrono::milliseconds>(end - Clock::now()).count();
            if (left <= 0) break;
            pollfd file = {xcb_get_file_descriptor(connection_), POLLIN, 0};
            // Sleep only if the queue was empty. After an event of another kind, more may already
            // be in memory, where poll() would not notice them.
            if (!event) poll(&file, 1, static_cast<int>(left));
        }
        isAnswered_ = false;
        return answer<xcb_generic_event_t>(nullptr);
    }
    bool nextPart() {
        // When read() deletes the property, that causes an event too, which is skipped here. Each
        // wait has its own second, so a long text may take longer in all.
        while (const auto event = next(XCB_PROPERTY_NOTIFY))
            if (reinterpret_cast<const xcb_property_notify_event_t&>(*event).state == XCB_PROPERTY_NEW_VALUE)
                return true;
        return false;
    }

    // Reads the property of our window and deletes it. The other program then sends the next part of a long text.
    std::pair<std::string, xcb_atom_t> read() {
        constexpr std::uint32_t most = 0x1FFFFFFF;
        const auto request = xcb_get_property(connection_, 1, window_, property_, XCB_GET_PROPERTY_TYPE_ANY, 0, most);
        const auto reply = answer(xcb_get_property_reply(connection_, request, nullptr));
        if (!reply) return {};
        const auto* const text = static_cast<const char*>(xcb_get_property_value(reply.get()));
        return {{text, static_cast<std::size_t>(xcb_get_property_value_length(reply.get()))}, reply->type};
    }

    xcb_connection_t* const connection_;
    xcb_window_t window_ = 0;
    xcb_atom_t property_ = 0, inParts_ = 0;
    bool isAnswered_ = true;
};

}  // namespace

std::string offeredText(TextKind kind) {
    // One paste can read the clipboard several times. If the program that offers the text does not respond, don't ask
    // it again for a second.
    static struct {
        xcb_window_t owner = XCB_NONE;
        Clock::time_point until;
    } silent;
    Taker taker;
    if (!taker.isConnected()) return {};
    const xcb_window_t owner = taker.owner();
    if (owner == XCB_NONE || (owner == silent.owner && Clock::now() < silent.until)) return {};
    const std::span<const std::string_view> rtf = rtfTypes, plain = plainTypes;
    for (const std::string_view type : kind == TextKind::rtf ? rtf : plain) {
        if (std::string text = taker.take(type); !text.empty()) return text;
        if (taker.isAnswered()) continue;
        // A refusal comes at once and leads to the next type, but silence costs a second. Stopping
        // here makes that one second instead of five for plain text. A new owner has another
        // window and is asked immediately.
        silent = {owner, Clock::now() + std::chrono::seconds(1)};
        break;
    }
    return {};
}
