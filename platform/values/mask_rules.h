// The rules for typing into an edit mask. There is a class for each kind of mask.
//
// The rules have no state. What the user has typed is kept by the caller, in a text that only the rules understand. The
// functions below call it `typed`. It begins with a character for each position that the caret can be before; in a
// number, zeros at the end may be missing. Whatever else must be kept follows, such as a minus sign or a century that
// is not shown.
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

// Whether the character is a space or a mark that separates digits or letters, such as "-". Such a character can be
// ignored if the mask has no place for it.
bool isMark(char16_t character);

// Fixed text with a place for each typed character. An empty place is shown as "_".
inline constexpr char16_t emptyPlace = 0, shownForEmpty = u'_';
MaskView showPlaces(std::u16string_view codes, std::u16string_view typed);

class MaskRules {
public:
    virtual ~MaskRules() = default;

    virtual MaskView show(const std::u16string& typed) const = 0;

    // Stores a value. It is a text, and a number or date can have any common form. Returns false if the value does not
    // fit; the part that fits is stored all the same.
    virtual bool put(std::u16string_view value, std::u16string& typed) const = 0;
    // Reads a whole text that was pasted or typed without the help of the mask. Returns false and stores nothing if it
    // is not clear what the text means with this mask. Parts of the old value that the mask does not show are kept.
    virtual bool read(std::u16string_view text, std::u16string& typed) const = 0;
    virtual bool paste(std::u16string_view text, std::u16string& typed) const { return read(text, typed); }
    // Takes what was typed with other rules, even if it is incomplete, and moves the caret to the same character.
    // Returns false if this mask has no places for it.
    virtual bool goOnFrom(const MaskRules& /*other*/, const std::u16string& /*theirs*/, std::u16string& /*typed*/,
                          int& /*caret*/) const {
        return false;
    }
    // Returns the value in neutral form, or std::nullopt if it is incomplete or invalid.
    virtual std::optional<std::u16string> valueOf(const std::u16string& typed) const = 0;
    virtual bool isNull(const std::u16string& typed) const = 0;
    virtual int end(const std::u16string& typed) const = 0;  // the position after the last typed character
    virtual PlainText plain(const std::u16string& typed, int caret) const;

    // Types a character. Returns `full` if it has filled the last position, and `refused` if the mask has no place for
    // it.
    virtual MaskAnswer type(std::u16string& typed, int& caret, char16_t character) const = 0;
    virtual int erase(std::u16string& typed, int from, int to) const = 0;  // returns the new caret
    // How many places before the caret were filled by the last key.
    virtual int lengthOfLastKey(const std::u16string& /*typed*/, int /*caret*/) const { return 1; }
    virtual void clear(std::u16string& typed) const { put({}, typed); }  // called before another value is typed
    // Ends the date, as a space does, so that the next digit begins the time.
    virtual void endDate(std::u16string& /*typed*/, int /*caret*/) const {}
    virtual bool dropSign(std::u16string& /*typed*/) const { return false; }
    // Selects the next choice that begins with the word. Returns false if there is none.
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
