// The dialog in which the user types the retrieval arguments. It shows four at a time.
#include "engine/data/arguments.h"
#include "engine/dialogs/dialog.h"
#include "engine/dialogs/dialogs.h"
#include "platform/text/unicode.h"
#include "platform/values/number_text.h"
#include "platform/windows/accessibility.h"

#include <algorithm>

namespace {

// Four rows of controls serve as a window on the whole list of arguments. `top_` is the index of
// the argument in the first row, and fill() writes the arguments from there on into the rows. What
// the user types goes back into `texts_` through command(), so it outlives scrolling. accept()
// checks all the texts, and ask() converts them after that. The value fields have argumentKeys()
// as their window procedure, which finds the dialog through the static `open_` and turns keys into
// scrolling or moves between rows.
constexpr int rowsShown = 4, columnsShown = 5;
// The ids of the controls. Those from `sign` to `value` are in the first row. Each further row has the same controls,
// with ids that are higher by `columnsShown`. `sign` marks the current row.
enum Control { sign = 110, position, name, type, value, bar = 130, help, group };

// For example, the value field of row 2 has the id 114 + 5 * 2 = 124.
int controlOf(int row, Control control) { return control + columnsShown * row; }
// The reverse of controlOf(): 124 gives (124 - 110) / 5 = 2. The rows own the ids 110 to 129, and
// for other ids, such as that of the scroll bar, the result is -1.
int rowOf(int id) { return id >= sign && id < sign + rowsShown * columnsShown ? (id - sign) / columnsShown : -1; }

class ArgumentDialog final : public ReportDialog {
public:
    explicit ArgumentDialog(VX_INSTANCE& instance)
        : ReportDialog(instance, u"PARGDLG"),
          arguments_(instance.table->arguments),
          texts_(arguments_.size()),
          outer_(std::exchange(open_, this)) {}
    // Dialogs must be destroyed in the reverse order of their creation, or `open_` would point to
    // one that is gone.
    ~ArgumentDialog() override { open_ = outer_; }

    // Returns nothing if the dialog was not confirmed. Otherwise there is one value for each
    // argument, in the same order. The texts are read in the same number form in which accept()
    // has checked them.
    std::optional<GivenArguments> ask() {
        if (!run({u"Specify Retrieval Arguments", 330, 145, items()})) return {};
        GivenArguments given;
        for (std::size_t i = 0; i < arguments_.size(); ++i)
            given.push_back(vxRetrievalArgFromText(arguments_[i], texts_[i], NumberForm::typed));
        return given;
    }

    // Whether the dialog has to scroll to show the next argument, or the previous one if `backwards` is true.
    bool hasMore(int row, bool backwards) const {
        return backwards ? row == 0 && top_ > 0 : row == rowsShown - 1 && top_ < last();
    }
    // With -1, the result of rowOf() for a foreign id, no row is marked.
    void markRow(int row) const {
        for (int each = 0; each < rowsShown; ++each) showWindow(item(controlOf(each, sign)), each == row);
    }
    // Handles a key in the field of a row. Returns false for keys that are not for moving between the fields.
    bool press(int row, int key, bool backwards) {
        const bool withControl = isKeyDown(keyControl);
        const int next = backwards ? row - 1 : row + 1;
        // The direction comes from `backwards` alone. At the edge of the visible rows the list
        // moves by one and the focus stays in its row: with six arguments, Down in row 3 changes
        // `top_` from 0 to 1, and row 3 then shows the fifth argument.
        if (key == keyTab || key == keyUp || key == keyDown) {
            if (hasMore(row, backwards))
                scroll(backwards ? scrollLineUp : scrollLineDown);
            else if (next >= 0 && next < rowsShown && isVisible(item(controlOf(next, value))))
                row = next;
            goTo(controlOf(row, value));
        } else if (key == keyPageUp || key == keyPageDown)
            scroll(key == keyPageUp ? scrollPageUp : scrollPageDown);
        else if (withControl && (key == keyHome || key == keyEnd))
            scroll(key == keyHome ? scrollTop : scrollBottom);
        else
            return false;
        // Also returned if nothing could move, so that the edit field does not get the key.
        return true;
    }
    static ArgumentDialog* open() { return open_; }

private:
    // The result refers to `items_`, which is a member so that the items still exist when run()
    // reads them.
    std::span<const DialogItem> items() {
        items_ = {{u"button", u"Argument", group, 6, 4, 318, 112, buttonGroupBox},
                  {u"static", u"Position", -1, 20, 18, 34, 10},
                  {u"static", u"Name", -1, 60, 18, 80, 10},
                  {u"static", u"Type", -1, 146, 18, 60, 10},
                  {u"static", u"Value", -1, 210, 18, 90, 10}};
        for (int row = 0; row < rowsShown; ++row) {
            const int top = 32 + 20 * row;
            items_.push_back({u"static", u"\u25B8", controlOf(row, sign), 12, top + 2, 8, 10});
            items_.push_back({u"static", u"", controlOf(row, position), 20, top + 2, 28, 10, 2});
            items_.push_back({u"static", u"", controlOf(row, name), 60, top + 2, 82, 10, staticPlain});
            items_.push_back({u"static", u"", controlOf(row, type), 146, top + 2, 60, 10});
            items_.push_back({u"edit", u"", controlOf(row, value), 210, top, 94, 13,
                              std::uint32_t{editScrollAcross} | styleBorder | styleTabStop});
        }
        items_.push_back({u"scrollbar", u"", bar, 308, 32, 12, 74, 1});
        items_.push_back({u"button", u"OK", answerOk, 108, 122, 50, 14, buttonDefault | styleTabStop});
        items_.push_back({u"button", u"Cancel", answerCancel, 164, 122, 50, 14, styleTabStop});
        items_.push_back({u"button", u"&Help", help, 220, 122, 50, 14, styleTabStop});
        return items_;
    }

    void begin() override {
        fill();
        offerHelp(help, instance_.help.retrieveArgument);
        for (int row = 0; row < rowsShown; ++row) replaceProcedure(item(controlOf(row, value)), argumentKeys);
        markRow(0);
    }

    // The highest value for `top_`: 2 for six arguments, 0 for up to four. The size is made signed
    // before the subtraction, since an unsigned one would wrap around for short lists.
    int last() const { return std::max(0, static_cast<int>(arguments_.size()) - rowsShown); }

    void fill() {
        // Setting the text of an edit field causes the same notice as typing. Without this flag,
        // command() would store the text as if the user had typed it.
        isFilling_ = true;
        top_ = std::clamp(top_, 0, last());
        for (int row = 0; row < rowsShown; ++row) {
            const auto place = static_cast<std::size_t>(top_ + row);
            const bool isThere = place < arguments_.size();
            // `sign` is left out because markRow() looks after it. press() relies on the hidden
            // value fields to see where the list ends.
            for (const Control control : {position, name, type, value})
                showWindow(item(controlOf(row, control)), isThere);
            if (!isThere) continue;
            const RetrievalArgument& argument = arguments_[place];
            // Types count from 1, the messages from 0. Values outside the five known types get the
            // nearest name instead of an unrelated message.
            const int kind = std::clamp(static_cast<int>(argument.type) - 1, 0, 4);
            setText(controlOf(row, position), plainText(double(top_ + row + 1)));
            setText(controlOf(row, name), argument.name);
            const Text typeName =
                vxFormatMessage((argument.isList ? MessageName::listArgumentTypes : MessageName::argumentTypes) + kind);
            setText(controlOf(row, type), typeName);
            setAccessibleName(item(controlOf(row, value)),
                              std::u16string(argument.name).append(u", ").append(typeName));
            setText(controlOf(row, value), texts_[place]);
        }
        // A Windows scroll bar stops at the maximum minus the page plus 1. For six arguments that
        // is 5 - 4 + 1 = 2, the same as last().
        setScrollBar(item(bar), ScrollDirection::vertical,
                     {.most = last() + rowsShown - 1, .page = rowsShown, .position = top_});
        showWindow(item(bar), last() > 0);
        isFilling_ = false;
    }

    // Looks at `texts_` and not at the controls, so arguments that are scrolled out of view are
    // checked, too. It stops at the first bad one and takes the user there.
    bool accept() override {
        for (std::size_t i = 0; i < texts_.size(); ++i) {
            if (texts_[i].given() && isArgumentText(arguments_[i], texts_[i], NumberForm::typed)) continue;
            const Text& name = arguments_[i].name;
            tell(texts_[i].given() ? vxFormatMessage(MessageName::badArgumentValue, {texts_[i], name})
                                   : vxFormatMessage(MessageName::argumentMissing, {name}));
            const int place = static_cast<int>(i);
            if (place < top_ || place >= top_ + rowsShown) {
                // fill() limits this to last(). If the sixth of six arguments is wrong, `top_`
                // goes from 5 to 2, and the focus goes to row 5 - 2 = 3. So the row must be
                // computed after fill().
                top_ = place;
                fill();
            }
            goTo(controlOf(place - top_, value));
            return false;
        }
        return true;
    }

    void command(int id, int notice) override {
        const int row = rowOf(id);
        if (row >= 0 && notice == noticeChanged && !isFilling_) texts_[top_ + row] = text(id);
    }

    bool handle(unsigned message, std::uintptr_t word, std::intptr_t) override {
        if (message != messageVerticalScroll) return false;
        scroll(lowWord(word));
        return true;
    }
    void scroll(int code) {
        const int before = top_;
        if (code == scrollLineUp) --top_;
        if (code == scrollLineDown) ++top_;
        if (code == scrollPageUp) top_ -= rowsShown;
        if (code == scrollPageDown) top_ += rowsShown;
        if (code == scrollTop) top_ = 0;
        if (code == scrollBottom) top_ = last();
        if (code == scrollThumb || code == scrollTrack) top_ = heldScrollPosition();
        top_ = std::clamp(top_, 0, last());
        // At either end there is nothing to refill, and the focus stays where it is.
        if (top_ == before) return;
        fill();
        if (code == scrollPageUp || code == scrollPageDown || code == scrollTop) goTo(controlOf(0, value));
        if (code == scrollBottom) goTo(controlOf(rowsShown - 1, value));
    }

    // The innermost of the open dialogs. There can be several, because an event can start another retrieve.
    static inline ArgumentDialog* open_ = nullptr;

    // A copy, declared before `texts_` because the constructor takes the size of `texts_` from it.
    const std::vector<RetrievalArgument> arguments_;
    std::vector<Text> texts_;
    std::vector<DialogItem> items_;
    int top_ = 0;
    bool isFilling_ = false;
    ArgumentDialog* const outer_;
};

}  // namespace

std::intptr_t argumentKeys(WindowHandle window, unsigned message, std::uintptr_t word, std::intptr_t value) {
    ArgumentDialog* const dialog = ArgumentDialog::open();
    const auto usual = classProcedureOf(window);
    if (!dialog || !usual) return 0;
    const int row = rowOf(idOf(window));
    // Up counts as backwards here, so hasMore() and press() need no rule of their own for it.
    const bool backwards = isKeyDown(keyShift) || isKeyDown(keyUp);
    if (message == messageSetFocus) dialog->markRow(row);
    // Tab is claimed only if it has to scroll. Otherwise the dialog handles it as usual, and the
    // user can get from the last argument to the buttons.
    if (message == messageDialogKeys) return wantsArrows | (dialog->hasMore(row, backwards) ? int{wantsTab} : 0);
    if (message == messageKeyDown && dialog->press(row, static_cast<int>(word), backwards)) return 0;
    return usual(window, message, word, value);
}

// The result is empty both if the user may not be asked and if the user cancels.
std::optional<GivenArguments> vxPromptRetrievalArgs(VX_INSTANCE& instance) {
    return canAsk(instance) ? ArgumentDialog(instance).ask() : std::nullopt;
}
