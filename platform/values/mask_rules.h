// What is typed through an edit mask, by the kind of the mask.
//
// The rules never change; what was typed is a text that only they understand. It begins with a character for each
// position that the caret can stand before; in a number zeros at the end may be missing. What else must be kept (a
// sign, a century that is not shown) follows.
#pragma once

#include "platform/values/edit_mask.h"

#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

struct MaskView {
    std::u16string text;
    std::vector<int> places;  // of each position in the text; the last one is behind everything that can be typed
};

// What was typed around the caret, as one would write it without a mask.
struct PlainText {
    std::u16string before, behind;
};

// Marks between digits and letters, and blanks. Where a mask has no use for one, nothing is lost without it.
bool isMark(char16_t character);

// Fixed text with a place for each typed character. An empty place shows as "_".
inline constexpr char16_t emptyPlace = 0, shownForEmpty = u'_';
MaskView showPlaces(std::u16string_view codes, std::u16string_view typed);

class MaskRules {
public:
    virtual ~MaskRules() = default;

    virtual MaskView show(const std::u16string& typed) const = 0;

    // A value as a text: a number or a date in any common form. False when it does not fit; what does is taken.
    virtual bool put(std::u16string_view value, std::u16string& typed) const = 0;
    // A whole text that was typed without regard to the mask, or pasted, if it is clear what it means here. Else false:
    // no part of it is taken. What the mask does not show of the value before stays.
    virtual bool read(std::u16string_view text, std::u16string& typed) const = 0;
    virtual bool paste(std::u16string_view text, std::u16string& typed) const { return read(text, typed); }
    // What was typed by other rules and may be half a value, and where the caret is then. False without such places.
    virtual bool goOnFrom(const MaskRules& /*other*/, const std::u16string& /*theirs*/, std::u16string& /*typed*/,
                          int& /*caret*/) const {
        return false;
    }
    // In neutral form; nothing when what was typed is no whole value.
    virtual std::optional<std::u16string> valueOf(const std::u16string& typed) const = 0;
    virtual bool isNull(const std::u16string& typed) const = 0;
    virtual int end(const std::u16string& typed) const = 0;  // the position behind what was typed
    virtual PlainText plain(const std::u16string& typed, int caret) const;

    // Full when the last position was filled. Refused is what has no place here, but may mean something.
    virtual MaskAnswer type(std::u16string& typed, int& caret, char16_t character) const = 0;
    virtual int erase(std::u16string& typed, int from, int to) const = 0;  // where the caret is then
    // How many places before the caret the last key has filled
    virtual int lengthOfLastKey(const std::u16string& /*typed*/, int /*caret*/) const { return 1; }
    virtual void clear(std::u16string& typed) const { put({}, typed); }  // to type something else
    // Right behind what was typed. True where it leads from a date to its time.
    virtual bool goOn(std::u16string& /*typed*/, int& /*caret*/) const { return false; }
    virtual bool isDateAlone(std::u16string_view /*text*/) const { return false; }  // though a time may follow
    virtual bool dropSign(std::u16string& /*typed*/) const { return false; }
    // The next of several choices that begins with the word; false where nothing does.
    virtual bool choose(std::u16string& /*typed*/, std::u16string_view /*word*/) const { return false; }
    virtual bool spin(std::u16string& typed, int caret, int steps, const MaskOptions& options) const = 0;
};

using RulesPointer = std::shared_ptr<const MaskRules>;

// Null for a mask that makes no sense.
RulesPointer textRules(std::u16string_view mask);
RulesPointer numberRules(std::u16string_view mask);
RulesPointer dateRules(std::u16string_view mask, FormatKind kind);
RulesPointer choiceRules(const std::vector<MaskChoice>& choices);

// The two ends of a range "1~12"; a missing one is empty.
struct SpinRange {
    std::u16string_view least, most;
};
SpinRange spinRange(const MaskOptions& options);
