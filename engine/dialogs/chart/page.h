// The base class for the pages of the chart dialog.
//
// A page consists of a dialog template and a class. begin() prepares its controls. show() fills them from the working
// copy of the chart each time the user turns to the page. store() writes the fields into that copy when the user leaves
// the page or applies the changes. The page reports changes to the window around it, which then enables its Apply
// button. If a field contains a mistake, the user sees a message, and the field gets the focus back.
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
    // `property` becomes a window property of the page, by which exported functions recognise the page. `helpTopic` is
    // passed to the help function of the program.
    GraphPage(GraphSheet& sheet, const char16_t* property, int helpTopic)
        : sheet_(sheet.shared_from_this()), property_(property), helpTopic_(helpTopic) {}

    virtual void begin() = 0;
    virtual void show() {}
    virtual int store() = 0;  // returns the control that contains a mistake, or 0
    virtual void apply() = 0;
    virtual void command(int id, int notice) = 0;
    virtual void scroll(int /*id*/, int /*code*/, int /*position*/) {}

    CgrGraph& graph() const { return *sheet_->working; }  // the working copy
    WindowHandle item(int id) const;
    Text text(int id) const { return windowText(item(id)); }
    void setText(int id, std::u16string_view text) const { setWindowText(item(id), text); }
    void setNumber(int id, int number) const;
    std::optional<int> number(int id) const;  // std::nullopt if the text is not a whole number from 0 to 32767
    void enable(int id, bool enabled) const { enableWindow(item(id), enabled); }
    // Whether the user has changed the text since the last setText() or forgetEdited().
    bool isEdited(int id) const { return canUndoEdit(item(id)); }
    void forgetEdited(int id) const { forgetEditUndo(item(id)); }

    // Lists in which each text has a code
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
    Code chosen(int id) const {  // grNoCode if nothing is chosen
        return Code{chosenCode(id)};
    }

    // Lets `paint` paint a control. If `paint` runs code of the program, that code can close the page. So `paint` has
    // to check isOpen() afterwards.
    void usePainter(int id, std::function<void(WindowHandle control)> paint);
    bool isOpen() const { return isWindow(window_); }

    void refuse(int id);  // reports a mistake in a field, as soon as the current message has been handled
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
    std::map<int, std::vector<int>> codes_;  // for each list, the codes of its entries
    // `isTelling_` is true while a message about a mistake is shown, or is about to be shown.
    bool isInFront_ = false, isTelling_ = false;
};

// The pages
std::shared_ptr<GraphPage> grMakeChartPage(GraphSheet& sheet);
std::shared_ptr<GraphPage> grMakeAxisPage(GraphSheet& sheet, GraphAxis axis);
std::shared_ptr<GraphPage> grMakeTextPage(GraphSheet& sheet);
constexpr int graphPageWidth = 374, graphPageHeight = 222;  // dialog units
extern const DialogTemplate chartPageForm, axisPageForm, textPageForm;
