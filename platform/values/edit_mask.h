// The text in a field with an edit mask, and how keys change it. Works without a window.
//
// Masks of numbers and dates are display formats (display_format.h). A text mask has a place for each character:
//
//     #    a digit
//     A    a letter, which becomes upper case
//     a    a letter, which becomes lower case
//     *    any character
//     \x   not a place, but the character x as fixed text
//
// All other characters are fixed text: the caret skips them, and they are not part of the value. The user may type
// them, too: with the mask AA-****, DE-12 has the value DE12, and DE--12 has the value DE-12.
//
// A date consists of numbers with a fixed length. A mark, such as "." or "/", ends a number early. If the user has
// typed this number from its beginning, the rest of the old one is deleted: "2." typed over 18 is the second day of the
// month.
//
// In a mask for numbers, there can be as many digits before the point as there are places. But if there is only one
// place before the point or before the first comma, as in 0.00 and #,##0.00, there can be up to 31 digits. Examples are
// in tests/platform/values/mask_cases.h.
//
// A character that does not fit the mask is not lost, but stays where it was typed. From then on, the field contains a
// plain text, which is read as a whole: 5/18/1996 is 18 May 1996 even if the mask shows two digits of the year. The
// mask is used again when the user deletes this character before typing another one, or continues the text until it
// fits the mask. A field with choices refuses characters that do not fit.
//
// The digits of a date can be typed without marks. Eight digits can also be in another order than that of the mask: in
// an empty field, 20110324 is 24 March 2011 even if the mask begins with the day.
//
// Masks of texts ignore most marks and spaces that do not fit, because 212-555-1234 means the same without them. In
// such a mask, the characters after the caret move to make space for a new one, and move back after a deletion, if they
// fit into the other places.
//
// A MaskEditor is a plain value: a copy saves the state, and assigning the copy restores it.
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
    std::u16string spinRange;  // such as "1~12" or "2007-01-01~2007-12-31"; either end may be missing
    // The values of a code table. If there are any, the user can only choose one of them or empty the field.
    std::vector<MaskChoice> choices;
};

enum class MaskAnswer : std::uint8_t {
    refused,  // the key has changed nothing
    done,
    full,  // the last place was filled, or a choice was selected; the next field should get the focus
    back,  // there is nothing to delete before the caret; the previous field should get the focus
};

enum class MaskMove : std::uint8_t { left, right, home, end };

class MaskRules;

class MaskEditor {
public:
    MaskEditor();  // without a mask: accepts any text

    // Sets another mask, and puts the present value into it. Returns false and keeps the old mask if the new one is
    // invalid.
    bool setMask(std::u16string_view mask, FormatKind kind);
    void setOptions(MaskOptions options);
    // Continues with what the user has typed into another editor. If both have the same mask and the same number of
    // choices, takes over everything. Otherwise takes over the caret, the selection, and an incomplete value. A
    // complete value has to be set in this editor before the call. Returns false if an incomplete value could not be
    // taken over.
    bool goOnFrom(const MaskEditor& other);
    // Selects everything if everything is selected in `other`. Otherwise takes over its caret and selection. With the
    // same mask, they keep their distance from the end of the text, because a number may now have more digits. With
    // another mask, they keep their distance from the start.
    void selectAs(const MaskEditor& other);

    // Set the value, and forget all changes. A value of another type is converted to that of the mask. If that is not
    // possible, the field is empty. But a text is shown as it is if it does not fit a text mask, or if the field has
    // choices and the text is not one of them.
    void setNull();
    void setText(std::u16string_view value);
    void setNumber(double value);
    void setDecimal(const VX_DECIMAL& value);
    void setDateTime(const VX_DATETIME& value);
    void showWhole(std::u16string_view text);  // shows any text, even if it is not a value

    bool isNull() const;      // whether the field is empty
    bool isComplete() const;  // whether the value is null or valid; false for half a date or 30 February
    std::optional<double> number() const;
    std::optional<VX_DECIMAL> decimal(int scale) const;
    std::optional<VX_DATETIME> dateTime() const;

    // Returns the value as a text for the code that checks typed values: a text without the fixed text of the mask, a
    // number in regional form, or a date in the form of plainText(). An incomplete value is returned as it is shown, so
    // that it will be refused. Null is a Text that is not given().
    Text value() const;

    // What the window shows, and the selection as offsets in text(). The caret is never inside fixed text. For
    // select(), an offset below 0 is the end of the text.
    const std::u16string& text() const { return text_; }
    int selectionStart() const;
    int selectionEnd() const;
    bool hasSelection() const { return selectionStart() < selectionEnd(); }
    int caret() const { return places_[caret_]; }
    void select(int start, int end);
    void enter();  // selects everything
    std::u16string selectedText() const;

    // Handle keys and pasted texts. If characters are selected, they are replaced or deleted.
    MaskAnswer type(char16_t character);
    MaskAnswer backspace();
    MaskAnswer erase();
    MaskAnswer paste(std::u16string_view text);
    // Replaces the whole text with one that the user has edited without the help of the mask, for example in a rich
    // text report.
    void correct(std::u16string_view text);
    bool hasChoices() const { return !options_.choices.empty(); }
    MaskAnswer choose(std::u16string_view word);  // selects a choice that begins with this word
    void move(MaskMove where, bool selecting = false);

    // Changes the value by this number of increments, within MaskOptions::spinRange. In a date, changes the part at the
    // caret, or the first part if the field contains a plain text. Refuses if the date is incomplete or not clear. In a
    // field with choices, selects the one that is this number of entries further on.
    MaskAnswer spin(int steps);

    // undo() takes back all changes at once.
    bool canUndo() const { return canUndo_; }
    void undo();
    bool canRedo() const { return canUndo_ && isUndone_; }  // a second undo() restores the change
    void forgetUndo() { canUndo_ = false; }

private:
    // What is in the field. If `plain` is set, the field shows this text without the mask, for example because a
    // character did not fit. Otherwise `masked` is the content of the mask, in a form that only MaskRules can read.
    struct Typed {
        std::u16string masked;
        int caret = 0;  // the caret in `masked` when the character that does not fit was typed
        std::optional<std::u16string> plain;
        // The text of the field before the user typed the character that did not fit. When the user restores this text,
        // for example by deleting the character, the mask is used again. Empty if a whole text was pasted.
        std::u16string withoutKey;
        // `plain` before it was first corrected. Adding characters at the end is not a correction.
        std::u16string corrected;
        // Whether `plain` began as a text that setText() or showWhole() has set. `withoutKey` is then that text, and
        // restoring it does not by itself switch the field back to the mask.
        bool isValue = false;

        bool operator==(const Typed&) const = default;
    };

    int lastPosition() const { return static_cast<int>(places_.size()) - 1; }
    int lastReached() const;
    bool splitsPair(int position) const;
    bool coversAll() const;
    bool marksNumber() const;
    const MaskRules& rules() const;
    const std::u16string& content() const { return typed_.plain ? *typed_.plain : typed_.masked; }
    std::optional<std::u16string> wholeValue() const;
    bool readPlain(std::u16string& masked) const;
    void useRules(const Text& value);
    MaskAnswer eraseRange(int from, int to);
    void insertFreely(std::u16string_view text);  // inserts into plain texts, and into fields without a mask
    void changeMasked(std::u16string masked, int caret);
    void changePlain(std::u16string plain, int caret);
    bool typeAnew(std::u16string_view text, std::u16string& masked, int& caret) const;
    void change(Typed typed, int caret);
    void refresh();

    // The rules of the mask, and the rules in use. They differ if the field has choices.
    std::shared_ptr<const MaskRules> maskRules_, rules_;
    std::u16string mask_;
    FormatKind kind_ = FormatKind::text;
    MaskOptions options_;
    Typed typed_, typedBefore_;
    std::u16string text_;
    std::vector<int> places_;     // the offset in text_ of each caret position
    int anchor_ = 0, caret_ = 0;  // indexes in places_
    // The position where the next erase() continues, if the call just before it has left a 0 or an empty place after
    // the caret. Otherwise -1.
    int erasedTo_ = -1;
    bool hasMoved_ = false;  // the user has moved the caret with a key since the last change
    bool canUndo_ = false, isUndone_ = false;
};
