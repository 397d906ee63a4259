// The rules for typing into an edit mask. There is a class for each kind of mask.
//
// The rules have no state. The caller keeps what the user has typed, in a text that only the rules understand. The
// functions below call it `typed`. In most masks, it begins with a character for each place that can be filled. In a
// mask for numbers, it begins with the digits and the point, perhaps without the zeros at the end. After these
// characters, it contains other things, such as a minus sign, or the parts of a date that the mask does not show.
#pragma once

#include "platform/values/edit_mask.h"

#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

struct MaskView {
    std::u16string text;
    // The offset in `text` of each caret position; the last one is after everything that can be typed.
    std::vector<int> places;
};

// What was typed before and after the caret, as the user would write it without a mask.
struct PlainText {
    std::u16string before, behind;
};

// Whether the character is a space or a mark such as "-", which separates digits or letters. Such a character can be
// ignored if the mask has no place for it.
bool isMark(char16_t character);

// showPlaces() returns the text that a mask shows. `codes` has the fixed text and the places, and `typed` begins with
// the characters in these places. An empty place is shown as "_".
inline constexpr char16_t emptyPlace = 0, shownForEmpty = u'_';
MaskView showPlaces(std::u16string_view codes, std::u16string_view typed);

class MaskRules {
public:
    virtual ~MaskRules() = default;

    virtual MaskView show(const std::u16string& typed) const = 0;

    // Stores a value. Numbers are in the regional form, and dates in any common form. Returns false if a number or date
    // cannot be read, if a text does not fit the mask, or if the value is not one of the choices. In these cases, a
    // mask for numbers or dates is empty afterwards, a text mask has the characters that fit, and a field with choices
    // has the value all the same.
    virtual bool put(std::u16string_view value, std::u16string& typed) const = 0;
    // Reads a whole text that was pasted or typed without the help of the mask. Returns false and stores nothing if the
    // text does not fit the mask, or if it is not clear what it means. Parts of the old date that the mask does not
    // show stay as they were. So do hidden parts of the old time, such as the seconds, unless the text changes or
    // deletes the time.
    virtual bool read(std::u16string_view text, std::u16string& typed) const = 0;
    virtual bool paste(std::u16string_view text, std::u16string& typed) const { return read(text, typed); }
    // Takes over what the user has typed into another mask, even if it is incomplete, and moves the caret to the same
    // part of the date, or to the end. Returns false if that is not possible, for example because this mask does not
    // show the year.
    virtual bool goOnFrom(const MaskRules& /*other*/, const std::u16string& /*theirs*/, std::u16string& /*typed*/,
                          int& /*caret*/) const {
        return false;
    }
    // Returns the value as a text that does not depend on the region, such as 1234.5 for a number. Returns std::nullopt
    // if a number or date is not valid.
    virtual std::optional<std::u16string> valueOf(const std::u16string& typed) const = 0;
    virtual bool isNull(const std::u16string& typed) const = 0;
    virtual int end(const std::u16string& typed) const = 0;  // the position after the last typed character
    virtual PlainText plain(const std::u16string& typed, int caret) const;

    // Types a character. Returns `full` if it has selected a choice or filled the last place, and `refused` if it does
    // not fit the mask. A number is not `full` as long as more digits may follow. For example, in a region that
    // separates thousands with points, another 0 could make 1500 of 1.50. And a mask like #,##0 accepts numbers of any
    // size.
    virtual MaskAnswer type(std::u16string& typed, int& caret, char16_t character) const = 0;
    // Deletes characters, and returns the new caret.
    virtual int erase(std::u16string& typed, int from, int to) const = 0;
    // Returns how many places Backspace deletes: 2 if the user has just typed a digit that got a zero in front, as in
    // 05, and otherwise 1.
    virtual int lengthOfLastKey(const std::u16string& /*typed*/, int /*caret*/) const { return 1; }
    // Makes the field empty, so that another value can be typed.
    virtual void clear(std::u16string& typed) const { put({}, typed); }
    // Ends the date if the caret is right after it, as if the user had typed a space. The next digit then begins the
    // time.
    virtual void endDate(std::u16string& /*typed*/, int /*caret*/) const {}
    virtual bool dropSign(std::u16string& /*typed*/) const { return false; }
    // Selects a choice that begins with the word. Returns false if there is none.
    virtual bool choose(std::u16string& /*typed*/, std::u16string_view /*word*/) const { return false; }
    virtual bool spin(std::u16string& typed, int caret, int steps, const MaskOptions& options) const = 0;
};

using RulesPointer = std::shared_ptr<const MaskRules>;

// Make the rules for a mask. Return null if the mask is invalid.
RulesPointer textRules(std::u16string_view mask);
RulesPointer numberRules(std::u16string_view mask);
RulesPointer dateRules(std::u16string_view mask, FormatKind kind);
RulesPointer choiceRules(const std::vector<MaskChoice>& choices);

// The two ends of a range such as "1~12". A missing end is empty.
struct SpinRange {
    std::u16string_view least, most;
};
SpinRange spinRange(const MaskOptions& options);
