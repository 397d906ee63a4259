// What the pages of the sheet have in common.
//
// A page is a template and a class: begin() makes its controls ready, show() fills them from the copy of the chart each
// time the page comes to the front, and store() takes over what was typed when somebody leaves it. A change tells the
// sheet, so that it offers to apply it. A field with a mistake is told once, and gets the focus back.
#pragma once

#include "engine/dialogs/chart/sheet.h"
#include "engine/graph/functions.h"
#include "engine/graph/names.h"
#include "orvex/graph_dialogs.h"
#include "platform/windows/dialogs.h"
#include "platform/windows/lists.h"

#include <map>
#include <optional>
#include <vector>

class GraphPage : public std::enable_shared_from_this<GraphPage> {
public:
    virtual ~GraphPage() = default;
    GraphPage(const GraphPage&) = delete;
    GraphPage& operator=(const GraphPage&) = delete;

    void open(const DialogTemplate& form, WindowHandle parent, Point at);
    void close() { dialog_.reset(); }
    WindowHandle window() const { return window_; }

protected:
    // Programs know the window by a property of it, and ask for help by the number.
    GraphPage(GraphSheet& sheet, const char16_t* property, int helpTopic)
        : sheet_(sheet.shared_from_this()), property_(property), helpTopic_(helpTopic) {}

    virtual void begin() = 0;
    virtual void show() {}
    virtual int store() = 0;  // the control with a mistake, or 0
    virtual void apply() = 0;
    virtual void command(int id, int notice) = 0;
    virtual void scroll(int /*id*/, int /*code*/, int /*position*/) {}

    CgrGraph& graph() const { return *sheet_->working; }  // the copy
    WindowHandle item(int id) const;
    Text text(int id) const { return windowText(item(id)); }
    void setText(int id, std::u16string_view text) const { setWindowText(item(id), text); }
    void setNumber(int id, int number) const;
    std::optional<int> number(int id) const;  // a whole number from 0 on
    void enable(int id, bool enabled) const { enableWindow(item(id), enabled); }
    // Whether a person changed the text, until that is done with
    bool isEdited(int id) const { return canUndoEdit(item(id)); }
    void forgetEdited(int id) const { forgetEditUndo(item(id)); }

    // Lists whose texts stand for codes
    struct Choice {
        int code;
        Text name;
    };
    void offer(int id, const std::vector<Choice>& choices);
    template <class Code>
    void offer(int id, GraphNames names, const std::vector<Code>& codes) {
        std::vector<Choice> choices;
        for (const Code code : codes) choices.push_back({int(code), Text(grNameOf(names, int(code)).value_or(u""))});
        offer(id, choices);
    }
    void choose(int id, auto code) { chooseCode(id, static_cast<int>(code)); }
    template <class Code = int>
    Code chosen(int id) const {  // grNoCode without any
        return Code{chosenCode(id)};
    }

    // What runs may be code of the program, and that may end the page: it asks isOpen() before it goes on.
    void usePainter(int id, std::function<void(WindowHandle control)> paint);
    bool isOpen() const { return isWindow(window_); }

    void refuse(int id);  // tells the mistake in a field as soon as what goes on is over
    void tellChanged() const;
    void say(const Text& message) const;

    const std::shared_ptr<GraphSheet> sheet_;

private:
    void chooseCode(int id, int code);
    int chosenCode(int id) const;
    bool answer(unsigned message, std::uintptr_t word, std::intptr_t value);
    bool hear(int notice);
    bool leave();
    void tellMistake(int id);

    const char16_t* const property_;
    const int helpTopic_;
    std::optional<Dialog> dialog_;
    WindowHandle window_ = 0;
    std::map<int, std::vector<int>> codes_;       // of lists
    bool isInFront_ = false, isTelling_ = false;  // a mistake
};

// The pages
std::shared_ptr<GraphPage> grMakeChartPage(GraphSheet& sheet);
std::shared_ptr<GraphPage> grMakeAxisPage(GraphSheet& sheet, GraphAxis axis);
std::shared_ptr<GraphPage> grMakeTextPage(GraphSheet& sheet);
constexpr int graphPageWidth = 374, graphPageHeight = 222;  // dialog units
extern const DialogTemplate chartPageForm, axisPageForm, textPageForm;
