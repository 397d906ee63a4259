// Typing through an edit mask: what a masked edit does, without a window.
//
// Masks of numbers and dates are display formats (display_format.h). A text mask has a place for each character:
//
//   # a digit   A a letter, made upper case   a a letter, made lower case   * any character   \x x itself
//
// Everything else is fixed text: the caret skips it, and the value doesn't hold it. A date is typed in numbers of fixed
// length; any mark ends one before, and takes away what stood there: 2. over 18 is the second. A number takes as many
// digits before the point as the mask has places for; a mask that begins with a single place, like #,##0.00, takes any
// number of them. All cases are in tests/platform/values/mask_cases.h.
//
// No key is lost. One that has no place in the mask stays where it was typed, and until it is deleted the field holds a
// plain text, which is read as a whole: 5/18/1996 is that day also where the mask shows two digits of the year. Digits
// of a date without marks are read as they were typed, whatever places they fell into: 20110324 is in 2011 everywhere.
// Only marks and blanks that a mask of texts has no use for are passed over, since 212-555-1234 means the same without
// them. In such a mask the characters behind the caret make room for a new one and close up behind a deleted one, as
// they do in any text.
//
// The object is a plain value: a copy keeps the state, and assigning it back restores it.
#pragma once

#include "orvex/values.h"
#include "platform/text/text.h"
#include "platform/values/display_format.h"

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

struct MaskChoice {
    Text shown;
    Text value;
};

struct MaskOptions {
    bool skipWhenFull = false;
    bool readOnly = false;
    double spinIncrement = 1;
    std::u16string spinRange;         // "1~12", "2007-01-01~2007-12-31"; an end may be missing
    std::vector<MaskChoice> choices;  // with a code table: the values to step through, and the only ones there are
};

enum class MaskAnswer : std::uint8_t {
    refused,  // nothing happened: beep
    done,
    full,  // the last place was filled: the focus should go on
    back,  // there is nothing left to delete: the focus should go back
};

enum class MaskMove : std::uint8_t { left, right, home, end };

class MaskRules;

class MaskEditor {
public:
    MaskEditor();  // any text

    // False for a mask that makes no sense: the old one stays. What was typed is put into the new one.
    bool setMask(std::u16string_view mask, FormatKind kind);
    void setOptions(MaskOptions options);
    // What was typed into another one, be it complete or not. Behind another mask a whole value is here already, so it
    // only gives its caret and selection. False when half a value has no place here.
    bool goOnFrom(const MaskEditor& other);
    void selectAs(const MaskEditor& other);  // as far as the text reaches

    // The value. Setting it forgets all changes. One of another kind than the mask's is converted, and a text that does
    // not fit is shown as it is.
    void setNull();
    void setText(std::u16string_view value);
    void setNumber(double value);
    void setDecimal(const VX_DECIMAL& value);
    void setDateTime(const VX_DATETIME& value);
    void showWhole(std::u16string_view text);  // which may be no value

    bool isNull() const;      // nothing was typed
    bool isComplete() const;  // null, or a value of the mask's kind: not so for half a date or 30 February
    std::optional<double> number() const;
    std::optional<VX_DECIMAL> decimal(int scale) const;
    std::optional<VX_DATETIME> dateTime() const;

    // As a text that the checks for typed values read: what was typed without the fixed text, a regional number, a
    // plain date. What is not complete comes as it is shown, to be refused. Not given() for null.
    Text value() const;

    // What the window shows, and the selection in it, as offsets in text(). The caret stands at one end of the
    // selection and never inside fixed text. An end below 0 is that of the text.
    const std::u16string& text() const { return text_; }
    int selectionStart() const;
    int selectionEnd() const;
    int caret() const { return places_[caret_]; }
    void select(int start, int end);
    void enter();                         // the field got the focus: everything is selected
    std::u16string selectedText() const;  // for other fields and programs

    // Keys. Each acts on the selection, if there is one.
    MaskAnswer type(char16_t character);
    MaskAnswer backspace();
    MaskAnswer erase();
    MaskAnswer paste(std::u16string_view text);
    void correct(std::u16string_view text);  // what somebody made of the whole text where nothing helps her to type
    bool hasChoices() const { return !options_.choices.empty(); }
    MaskAnswer choose(std::u16string_view word);  // the next one that begins with it
    void move(MaskMove where, bool selecting = false);

    // Up and down by so many increments, inside the range; a date moves in the part where the caret stands.
    MaskAnswer spin(int steps);

    // One step back, and whether there is one: that is how the window tells that the value was changed.
    bool canUndo() const { return canUndo_; }
    void undo();
    bool canRedo() const { return canUndo_ && isUndone_; }  // by undoing once more
    void forgetUndo() { canUndo_ = false; }

private:
    // In the way of the mask's rules, or as a plain text since a key had no place among them
    struct Typed {
        std::u16string masked;
        int caret = 0;  // in it, when the key came
        std::optional<std::u16string> plain;
        std::u16string withoutKey;  // plain as this, the mask is back
        std::u16string corrected;   // what was plain before somebody changed more than its end
        bool isValue = false;       // that does not fit

        bool operator==(const Typed&) const = default;
    };

    int lastPosition() const { return static_cast<int>(places_.size()) - 1; }
    int lastReached() const;
    bool coversAll() const;
    bool marksNumber() const;
    const MaskRules& rules() const;
    const std::u16string& content() const { return typed_.plain ? *typed_.plain : typed_.masked; }
    std::optional<std::u16string> wholeValue() const;
    bool readPlain(std::u16string& masked) const;
    void useRules(const Text& value);
    MaskAnswer eraseRange(int from, int to);
    void insertFreely(std::u16string_view text);  // where any text may stand
    void changeMasked(std::u16string masked, int caret);
    void changePlain(std::u16string plain, int caret);
    bool typeAnew(std::u16string_view text, std::u16string& masked, int& caret) const;
    void change(Typed typed, int caret);
    void refresh();

    std::shared_ptr<const MaskRules> maskRules_, rules_;  // the mask's, and those in force: there may be choices
    std::u16string mask_;
    FormatKind kind_ = FormatKind::text;
    MaskOptions options_;
    Typed typed_, typedBefore_;
    std::u16string text_;
    std::vector<int> places_;     // where in text_ each position of the caret lies
    int anchor_ = 0, caret_ = 0;  // positions
    int erasedTo_ = -1;           // the one behind what was deleted last, while the caret stays before it
    bool hasMoved_ = false;       // the caret, by a key, since something was typed
    bool canUndo_ = false, isUndone_ = false;
};
