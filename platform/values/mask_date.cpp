// Edit masks of dates and times. They consist of numbers with a fixed length, and typed digits replace the old ones.
#include "platform/memory/bytes.h"
#include "platform/text/unicode.h"
#include "platform/values/date_reader.h"
#include "platform/values/date_time.h"
#include "platform/values/mask_rules.h"
#include "platform/values/prepared_format.h"

#include <algorithm>
#include <ranges>
#include <span>
#include <string>
#include <utility>

namespace {

struct DateNumbers {
    int year, month, day, hour, minute, second, microsecond;
};

// A part of a date or time that a mask can show as a number. `code` is its code in the format, and `least` and `most`
// are its range.
struct FieldKind {
    char16_t code;
    int DateNumbers::*part;
    int length, least, most;
};
constexpr FieldKind fieldKinds[] = {
    {yearFourDigits, &DateNumbers::year, 4, 0, 9999},  {yearTwoDigits, &DateNumbers::year, 2, 0, 99},
    {monthTwoDigits, &DateNumbers::month, 2, 1, 12},   {dayTwoDigits, &DateNumbers::day, 2, 1, 31},
    {hourTwoDigits, &DateNumbers::hour, 2, 0, 23},     {minuteTwoDigits, &DateNumbers::minute, 2, 0, 59},
    {secondTwoDigits, &DateNumbers::second, 2, 0, 59}, {fraction, &DateNumbers::microsecond, 6, 0, 999999},
};

struct Field {
    const FieldKind* kind;
    int first, length;

    int end() const { return first + length; }
    bool isYear() const { return kind->part == &DateNumbers::year; }
    bool isDate() const { return kind->code <= yearFourDigits; }
};

int valueOfDigits(std::u16string_view digits) {
    int value = 0;
    for (const char16_t digit : digits) value = value * 10 + (digit - u'0');
    return value;
}

// Returns the numbers in a text such as 24.12.2026. Returns none if the text contains anything but digits, spaces and
// separators (see isMark()).
std::vector<std::u16string> numbersIn(std::u16string_view text) {
    std::vector<std::u16string> numbers;
    for (std::size_t i = 0; i < text.size(); ++i) {
        if (!isDigit(text[i]) && !isMark(text[i])) return {};
        if (!isDigit(text[i])) continue;
        if (i == 0 || !isDigit(text[i - 1])) numbers.emplace_back();
        numbers.back() += text[i];
    }
    return numbers;
}

bool hasOnlyMarksOf(std::u16string_view form, std::u16string_view text) {
    return std::ranges::all_of(text, [&](char16_t c) { return !isMark(c) || c == u' ' || form.find(c) != form.npos; });
}

// Returns the date at the beginning of a text, without the time after it: everything up to the end of the third number.
std::u16string_view dateIn(std::u16string_view text) {
    int numbers = 0;
    for (std::size_t i = 1; i < text.size(); ++i)
        if (isDigit(text[i - 1]) && !isDigit(text[i]) && ++numbers == 3) return text.substr(0, i);
    return text;
}

constexpr int firstYear = 1900, lastYear = 9999;  // 9999 is the last year that can be typed with four digits
DateNumbers numbersOf(const VX_DATETIME& value) {
    return {value.year + firstYear,
            value.month + 1,
            value.day,
            value.hour,
            value.minute,
            value.second,
            static_cast<int>(value.microsecond)};
}

constexpr VX_DATETIME absent = {.year = ORVEX_NO_DATE, .hour = ORVEX_NO_TIME};

VX_DATETIME now(DateTimeMode mode) {
    const VX_DATETIME now = currentDateTime();
    return mode == DateTimeMode::date ? dateOf(now) : mode == DateTimeMode::time ? timeOf(now) : now;
}

// Adds seconds to a time, and changes the date if midnight is passed. Returns std::nullopt if there is no date to
// change, or if the result is out of range.
std::optional<VX_DATETIME> addSeconds(const VX_DATETIME& value, std::int64_t seconds) {
    constexpr std::int64_t day = 86400;
    seconds += value.hour * 3600 + value.minute * 60 + value.second;
    const std::int64_t days = seconds >= 0 ? seconds / day : -((day - 1 - seconds) / day);
    if (days != 0 && !hasDate(value)) return std::nullopt;
    const int second = static_cast<int>(seconds - days * day);
    const auto time = makeTime(second / 3600, second / 60 % 60, second % 60, static_cast<int>(value.microsecond));
    const auto date = hasDate(value) ? addDays(value, days) : value;
    return date && time ? std::optional(joinDateTime(*date, *time)) : std::nullopt;
}

std::optional<VX_DATETIME> stepped(const VX_DATETIME& value, char16_t code, std::int64_t steps) {
    switch (code) {
        case yearFourDigits:
        case yearTwoDigits:
            return addMonths(value, steps * 12);
        case monthTwoDigits:
            return addMonths(value, steps);
        case dayTwoDigits:
            return addDays(value, steps);
        case hourTwoDigits:
            return addSeconds(value, steps * 3600);
        case minuteTwoDigits:
            return addSeconds(value, steps * 60);
        default:
            return addSeconds(value, steps);
    }
}

// What is stored with the digits of a mask: the old value, because the mask may not show all of it, and where the user
// has typed last.
struct Typing {
    VX_DATETIME before = absent;
    // The position at which the first key was typed, and the caret after the last one.
    std::int32_t start = 0, caret = 0;
    std::int32_t number = 0;  // the position at which the last typed number begins
    // If a digit of the last number got a zero in front, as in 05, the position after this digit. Otherwise 0.
    std::int32_t paddedTo = 0;
    // 1 if the last number follows a mark between two parts of the date, or between two parts of the time.
    std::int32_t isBehindMark = 0;
    // 1 if the user began to type at the first position, and the field was not empty. Otherwise 0.
    std::int32_t isOverText = 0;
};

std::u16string_view lastNumber(std::u16string_view keys) {
    return keys.substr(keys.find_last_not_of(u"0123456789") + 1);
}

constexpr std::u16string_view dateMarks = u"./-";  // marks that separate the numbers of a date

// A date without separators, such as 311226, has at least this many digits if no zero is left out.
constexpr std::size_t minDigits = 6;
std::size_t digitsInFront(std::u16string_view keys) {
    return static_cast<std::size_t>(std::ranges::find_if_not(keys, isDigit) - keys.begin());
}

bool mayBeginYear(std::u16string_view digits) { return digits.starts_with(u"19") || digits.starts_with(u"20"); }

// The rules for masks of dates and times. The text that the functions call `typed` has three parts: the digits in the
// fields of the mask, a copy of the struct Typing (see above), and the characters that the user has typed last, one
// after another.
class DateMask : public MaskRules {
public:
    DateMask(std::u16string_view codes, FormatKind kind, DisplayFormat format);
    bool hasFields() const { return !fields_.empty(); }

    MaskView show(const std::u16string& typed) const override { return showPlaces(pattern_, typed); }
    bool put(std::u16string_view value, std::u16string& typed) const override;
    bool read(std::u16string_view text, std::u16string& typed) const override;
    bool paste(std::u16string_view text, std::u16string& typed) const override;
    bool goOnFrom(const MaskRules& other, const std::u16string& theirs, std::u16string& typed,
                  int& caret) const override;
    std::optional<std::u16string> valueOf(const std::u16string& typed) const override;
    bool isNull(const std::u16string& typed) const override { return end(typed) == 0; }
    int end(const std::u16string& typed) const override {
        return static_cast<int>(std::u16string_view(typed).substr(0, length_).find_last_not_of(emptyPlace) + 1);
    }
    PlainText plain(const std::u16string& typed, int caret) const override;
    MaskAnswer type(std::u16string& typed, int& caret, char16_t character) const override;
    int erase(std::u16string& typed, int from, int to) const override;
    int lengthOfLastKey(const std::u16string& typed, int caret) const override {
        return caret > 0 && typingAt(typed, caret).paddedTo == caret ? 2 : 1;
    }
    void clear(std::u16string& typed) const override { erase(typed, 0, length_); }
    void endDate(std::u16string& typed, int caret) const override;
    bool spin(std::u16string& typed, int caret, int steps, const MaskOptions& options) const override;

private:
    static constexpr std::size_t typingLength = sizeof(Typing) / sizeof(char16_t);
    static constexpr std::size_t centuryLength = 2;
    using FieldDigits = std::vector<std::u16string>;

    bool isWanted(const FieldKind& kind) const;
    void addField(const FieldKind& kind, int length);
    const Field& fieldAt(int place) const;
    const Field* fieldOf(int DateNumbers::*part) const;
    std::optional<DateOrder> order() const;
    std::u16string digitsIn(const Field& field, const std::u16string& typed) const;
    void putValue(const VX_DATETIME& value, std::u16string& typed) const;

    Typing typingIn(const std::u16string& typed) const;
    Typing typingAt(const std::u16string& typed, int caret) const;
    std::u16string keysAt(const std::u16string& typed, int caret) const;
    void keep(const Typing& typing, std::u16string_view keys, std::u16string& typed) const;
    bool isTypedAnew(const std::u16string& typed) const;

    // Read a text as a whole. The parts of the old time that the mask does not show, such as seconds, are kept, unless
    // the user has changed or deleted the time.
    std::optional<VX_DATETIME> readAsTyped(std::u16string_view text, const std::u16string& typed,
                                           DateHints field) const;
    VX_DATETIME withHiddenTime(const VX_DATETIME& value, std::u16string_view text, const VX_DATETIME& before) const;

    // Turn the digits in the mask into a value, and check whether it is the value that the user meant.
    FieldDigits cut(const std::u16string& digits) const;
    std::optional<FieldDigits> digitsIn(std::u16string_view text) const;
    std::optional<VX_DATETIME> valueIn(const std::u16string& typed) const;
    bool mixesYears(const std::u16string& typed) const;
    bool areAsSeen(std::u16string_view keys, const std::u16string& typed) const;
    bool mayHoldSlip(std::u16string_view keys, const std::u16string& typed) const;
    std::optional<VX_DATETIME> valueFrom(const FieldDigits& digits, const std::u16string& typed) const;
    std::optional<VX_DATETIME> dateFrom(const FieldDigits& digits, const std::u16string& typed) const;
    std::optional<VX_DATETIME> partOfDateFrom(const FieldDigits& digits, const std::u16string& typed) const;
    std::optional<VX_DATETIME> timeFrom(const FieldDigits& digits, const VX_DATETIME& before) const;
    void keepHiddenTime(DateNumbers& numbers, const DateNumbers& before) const;

    // type() uses these functions to find out what a typed character means, and to put it into the mask.
    bool beginsWithWholeYear() const { return fields_[0].isYear() && fields_[0].length == 4; }
    bool endsInPart(const std::u16string& typed, const Typing& typing, char16_t mark = 0) const;
    bool isElsewhere(const std::u16string& typed, const Typing& typing, std::u16string_view keys,
                     char16_t character) const;
    bool isDigitElsewhere(const std::u16string& typed, const Typing& typing, std::u16string_view keys) const;
    bool mayHoldOther(const std::u16string& typed, std::u16string_view keys) const;
    bool isMarkElsewhere(const std::u16string& typed, const Typing& typing, std::u16string_view keys,
                         char16_t mark) const;
    bool endsYearEarly(const Field& field, const std::u16string& typed) const;
    void completeField(const Field& field, std::u16string& typed) const;
    bool typeDigit(const Field& field, std::u16string& typed, int& caret, char16_t digit) const;

    std::u16string pattern_;  // fixed text, with digitPlace for each digit
    std::vector<Field> fields_;
    int length_ = 0;  // the number of digits in all fields
    DateTimeMode mode_;
    DisplayFormat format_;
    DateHints hints_;  // `hints_.order` is only set if the mask shows day, month and year
};

DateMask::DateMask(std::u16string_view codes, FormatKind kind, DisplayFormat format)
    : mode_(partsOf(kind)), format_(std::move(format)), hints_(format_.datesTyped()) {
    bool hasDay = false, skipsFixedText = false;
    for (std::size_t at = 0; at < codes.size(); at = nextDateCode(codes, at))
        hasDay |= codes[at] == dayDigits || codes[at] == dayTwoDigits;

    for (std::size_t at = 0; at < codes.size(); at = nextDateCode(codes, at)) {
        const char16_t code = codes[at] == yearTwoDigits ? codes[at] : editingForm(codes[at]);
        const auto found = std::find_if(std::begin(fieldKinds), std::end(fieldKinds),
                                        [&](const FieldKind& field) { return field.code == code; });
        if (found != std::end(fieldKinds)) {
            // The name of the weekday is left out if the mask has the day as a number, because the name follows from
            // the date. When a part is left out, so is the fixed text after it.
            const bool isDayName = codes[at] == dayName || codes[at] == dayShortName;
            skipsFixedText = (isDayName && hasDay) || !isWanted(*found);
            if (!skipsFixedText) addField(*found, code == fraction ? codes[at + 1] : found->length);
        } else if (!skipsFixedText && code != timeOfDayFollows) {
            pattern_ += code == literalBegins ? codes[at + 1] : code;
        }
    }
    while (!pattern_.empty() && pattern_.back() == u' ') pattern_.pop_back();
    hints_.order = order();
    // The user can type any of these separators into a time: 8.30 means the same as 8:30.
    hints_.timeMarks = u":.,-/ ";
    if (mode_ == DateTimeMode::date) hints_.timeDigits = 0;
    hints_.needsYear = true;
}

// Whether the mask needs a field of this kind. A mask has each part only once, and only parts that the value can have.
bool DateMask::isWanted(const FieldKind& kind) const {
    const bool isDate = kind.code <= yearFourDigits;
    if (mode_ == (isDate ? DateTimeMode::time : DateTimeMode::date)) return false;
    return std::none_of(fields_.begin(), fields_.end(),
                        [&](const Field& field) { return field.kind->part == kind.part; });
}

void DateMask::addField(const FieldKind& kind, int length) {
    fields_.push_back({&kind, length_, length});
    pattern_.append(length, digitPlace);
    length_ += length;
}

const Field& DateMask::fieldAt(int place) const {
    for (const Field& field : fields_)
        if (place < field.end()) return field;
    return fields_.back();
}

const Field* DateMask::fieldOf(int DateNumbers::*part) const {
    const auto found = std::ranges::find(fields_, part, [](const Field& field) { return field.kind->part; });
    return found == fields_.end() ? nullptr : &*found;
}

std::optional<DateOrder> DateMask::order() const {
    const Field *const day = fieldOf(&DateNumbers::day), *const month = fieldOf(&DateNumbers::month),
                       *const year = fieldOf(&DateNumbers::year);
    if (!day || !month || !year) return std::nullopt;
    return year->first == 0            ? DateOrder::yearMonthDay
           : day->first < month->first ? DateOrder::dayMonthYear
                                       : DateOrder::monthDayYear;
}

std::u16string DateMask::digitsIn(const Field& field, const std::u16string& typed) const {
    std::u16string digits = typed.substr(field.first, field.length);
    if (field.kind->code == fraction)
        std::replace(digits.begin(), digits.end(), emptyPlace, u'0');
    else
        std::erase(digits, emptyPlace);
    return digits;
}

void DateMask::putValue(const VX_DATETIME& value, std::u16string& typed) const {
    typed.assign(length_, emptyPlace);
    keep({.before = value}, {}, typed);
    const DateNumbers numbers = numbersOf(value);
    for (const Field& field : fields_) {
        if (field.isDate() ? !hasDate(value) : !hasTime(value)) continue;
        int number = numbers.*field.kind->part;
        for (int i = field.length; field.kind->code == fraction && i < 6; ++i) number /= 10;
        for (int i = field.first + field.length; i-- > field.first; number /= 10)
            typed[i] = static_cast<char16_t>(u'0' + number % 10);
    }
}

Typing DateMask::typingIn(const std::u16string& typed) const {
    return typed.empty() ? Typing() : plainAt<Typing>(std::as_bytes(std::span(typed).subspan(length_)), 0);
}

Typing DateMask::typingAt(const std::u16string& typed, int caret) const {
    const Typing typing = typingIn(typed);
    return typing.caret == caret ? typing
                                 : Typing{.before = typing.before, .start = caret, .caret = caret, .number = caret};
}

std::u16string DateMask::keysAt(const std::u16string& typed, int caret) const {
    return !typed.empty() && typingIn(typed).caret == caret ? typed.substr(length_ + typingLength) : std::u16string();
}

void DateMask::keep(const Typing& typing, std::u16string_view keys, std::u16string& typed) const {
    typed.resize(length_ + typingLength);
    putPlain(std::as_writable_bytes(std::span(typed).subspan(length_)), 0, typing);
    typed += keys;
}

// Whether the user has typed, in one go, everything that the mask shows. The mask then shows nothing of the old value.
bool DateMask::isTypedAnew(const std::u16string& typed) const {
    const int end = this->end(typed);
    return end == 0 || (typingIn(typed).start == 0 && !keysAt(typed, end).empty());
}

// Deletes digits. If the user has typed everything that the mask shows (isTypedAnew()), and only takes back the last
// typed character, the earlier ones stay in `typed`. So valueIn() can still read the date as it was typed.
int DateMask::erase(std::u16string& typed, int from, int to) const {
    const Typing typing = typingAt(typed, to);
    const std::u16string keys = typing.start == 0 && from > 0 ? keysAt(typed, to) : std::u16string();
    std::fill(typed.begin() + from, typed.begin() + to, emptyPlace);
    keep({.before = typing.before}, {}, typed);
    if (keys.empty()) return from;
    std::u16string again(length_, emptyPlace);
    keep({.before = typing.before, .isOverText = typing.isOverText}, {}, again);
    int caret = 0;
    for (std::size_t i = 0; i + 1 < keys.size(); ++i) type(again, caret, keys[i]);
    if (caret == from && again.compare(0, length_, typed, 0, length_) == 0) typed = std::move(again);
    return from;
}

void DateMask::endDate(std::u16string& typed, int caret) const {
    const std::u16string keys = keysAt(typed, caret);
    const bool isTyped = !keys.empty() && isDigit(keys.back());
    if (isTyped && caret < length_ && fieldAt(caret - 1).isDate() && !fieldAt(caret).isDate()) type(typed, caret, u' ');
}

bool DateMask::put(std::u16string_view text, std::u16string& typed) const {
    auto value = parseDateTime(text, mode_);
    if (!value) value = parseDateTimeLeniently(text, mode_);
    putValue(value.value_or(absent), typed);
    return value.has_value();
}

// Takes over what was typed into another mask for dates, and moves each number to its position in this mask. Returns
// false if this mask lacks one of the numbers, or if the other mask is not for dates.
bool DateMask::goOnFrom(const MaskRules& other, const std::u16string& theirs, std::u16string& typed, int& caret) const {
    const auto* const mask = dynamic_cast<const DateMask*>(&other);
    if (!mask) return false;
    for (const Field& field : mask->fields_)
        if (!fieldOf(field.kind->part) && !mask->digitsIn(field, theirs).empty()) return false;
    putValue(mask->typingIn(theirs).before, typed);
    for (const Field& field : fields_) {
        const Field* const from = mask->fieldOf(field.kind->part);
        if (!from) continue;
        std::u16string digits = theirs.substr(from->first, from->length);
        if (from->length > field.length && field.isYear()) digits.erase(0, digits.back() == emptyPlace ? 0 : 2);
        digits.resize(field.length, emptyPlace);
        typed.replace(field.first, field.length, digits);
        if (from->length < field.length && field.isYear() && digits[1] != emptyPlace) completeField(field, typed);
    }
    const Field& at = mask->fieldAt(caret);
    const Field* const here = caret < mask->length_ ? fieldOf(at.kind->part) : nullptr;
    caret = here ? here->first + std::min(caret - at.first, here->length) : length_;
    return true;
}

// Returns the value, or std::nullopt if it is not valid or not clear. If the user has typed a date without separators,
// the typed digits are read first, because the mask may have divided them in the wrong way. If the mask still shows the
// old time, and the typed digits mean another date than the one in the mask, the value is not clear.
std::optional<VX_DATETIME> DateMask::valueIn(const std::u16string& typed) const {
    const Typing typing = typingIn(typed);
    const std::u16string keys = typing.start == 0 ? keysAt(typed, typing.caret) : std::u16string();
    std::optional<VX_DATETIME> read;
    if (hints_.order && fields_[0].isDate() && digitsInFront(keys) >= minDigits) {
        read = readAsTyped(keys, typed, hints_);
        if (isTypedAnew(typed) && (read || !areAsSeen(keys, typed))) return read;
    }
    if (mixesYears(typed)) return std::nullopt;
    // The mask has probably put the last digits of a number into the next one. For example, if it shows two digits of
    // the year and then a time, the last two digits of 31.12.9999 are in the time. So read the text as it was typed, if
    // nothing of the old value is left and the mask shows a whole date. Otherwise the value is not clear.
    if (endsInPart(typed, typing))
        return hints_.order && isTypedAnew(typed) ? readAsTyped(keys, typed, hints_) : std::nullopt;
    FieldDigits digits;
    for (const Field& field : fields_) digits.push_back(digitsIn(field, typed));
    const auto shown = valueFrom(digits, typed);
    const bool isOther = read && shown && !fieldAt(typing.caret).isDate() && compareDates(*read, *shown) != 0;
    return isOther ? std::nullopt : shown;
}

// Whether the user has typed two digits over the first half of a year, and probably did not mean the year that the mask
// now shows. For example, it shows 2619 after 26 was typed over 2019, but the user probably meant 2026. If the old
// value had an unusual year (see isUsualYear()), any year is accepted. 18 typed over 1985 is accepted, too, because the
// user may have corrected the century.
bool DateMask::mixesYears(const std::u16string& typed) const {
    const Typing typing = typingIn(typed);
    const Field& field = fieldAt(typing.number);
    const bool isHalf = field.isYear() && field.length == 4 && typing.number == field.first &&
                        typing.caret == field.first + 2 && typed[typing.caret] != emptyPlace;
    if (!isHalf) return false;
    const int year = valueOfDigits(digitsIn(field, typed));
    if (isUsualYear(year)) return false;
    if (!hasDate(typing.before)) return true;
    constexpr int century = 100;
    const int before = typing.before.year + firstYear;
    const bool mayCorrectCentury = before / century == 19 && year / century == 18;
    return isUsualYear(before) && !mayCorrectCentury;
}

// Whether the user meant the date that the mask shows, although the typed digits alone are not a date. The mask has put
// zeros before single digits, so 5312026 became 05/31/2026, which is right. But 201129, which became 2011-02-09, was
// probably meant as another date.
bool DateMask::areAsSeen(std::u16string_view keys, const std::u16string& typed) const {
    const int end = this->end(typed);
    const Field& next = fieldAt(end);
    // The date must be complete, and so must the time if the user has begun it. But the seconds may be missing, because
    // nobody types them.
    const bool isWhole = end == length_ || (end == next.first && !next.isDate() && next.kind->code != minuteTwoDigits);
    const std::size_t digits = digitsInFront(keys);
    // Whether one zero is missing, as in 2007727. The year is clear there, because it comes first.
    const bool lacksOneZero = beginsWithWholeYear() && digits == minDigits + 1;
    if (!isWhole || std::ranges::count_if(keys, isDigit) >= end || (!lacksOneZero && mayHoldSlip(keys, typed)))
        return false;
    if (fieldOf(&DateNumbers::year)->length == 2) {
        // If an even number of digits comes before the first separator, each part of the date probably has two of them.
        // But the mask has put zeros before some digits. For example, it shows 851223 9:00 as 08.05.12 23:09:00.
        const bool hasAllZeros = digits < keys.size() && digits % 2 == 0;
        return !hasAllZeros && !mayBeginYear(keys) && !mayBeginYear(keys.substr(4));
    }
    const bool isShort = digits == minDigits || digits == minDigits + hints_.timeDigits;
    const bool isUnclear = beginsWithWholeYear() && isShort;
    return !isUnclear && mayBeginYear(digitsIn(*fieldOf(&DateNumbers::year), typed));
}

// Whether a digit was probably typed twice by mistake. For example, the mask divides 166052035 into 16.6.05 20:35. But
// without the second 6, it is 16.05.2035, which the user is more likely to mean.
bool DateMask::mayHoldSlip(std::u16string_view keys, const std::u16string& typed) const {
    for (std::size_t i = 1; i < keys.size(); ++i)
        if (keys[i] == keys[i - 1] && readAsTyped(std::u16string(keys).erase(i, 1), typed, hints_)) return true;
    return false;
}

// Makes a value from the digits of the fields. Returns std::nullopt if they are not a valid date or time. Empty fields
// of the time count as 0.
std::optional<VX_DATETIME> DateMask::valueFrom(const FieldDigits& digits, const std::u16string& typed) const {
    if (mode_ == DateTimeMode::date) return dateFrom(digits, typed);
    const auto time = timeFrom(digits, typingIn(typed).before);
    if (mode_ == DateTimeMode::time || !time) return time;
    const auto date = dateFrom(digits, typed);
    return date ? std::optional(joinDateTime(*date, *time)) : std::nullopt;
}

std::optional<VX_DATETIME> DateMask::dateFrom(const FieldDigits& digits, const std::u16string& typed) const {
    if (!hints_.order) return partOfDateFrom(digits, typed);
    std::u16string text;
    for (std::size_t i = 0; i < fields_.size(); ++i)
        if (fields_[i].isDate()) (text += text.empty() ? u"" : u"/") += digits[i];
    const VX_DATETIME before = typingIn(typed).before;
    DateHints hints = hints_;
    hints.marks = u"/";
    hints.before = &before;
    hints.isCorrection = hasDate(before) && !isTypedAnew(typed);
    return parseDateTime(text, DateTimeMode::date, hints);
}

// Reads a date of which the mask shows only a part. The other parts are taken from the old value or, if there is none,
// from 1 January of the present year. If the mask does not show the day, and the new month is too short for the old
// day, the result is the last day of the month.
std::optional<VX_DATETIME> DateMask::partOfDateFrom(const FieldDigits& digits, const std::u16string& typed) const {
    const VX_DATETIME before = typingIn(typed).before;
    DateNumbers numbers = {.year = currentDateTime().year + firstYear, .month = 1, .day = 1};
    if (hasDate(before)) numbers = numbersOf(before);
    std::size_t yearDigits = 4;
    for (std::size_t i = 0; i < fields_.size(); ++i) {
        if (!fields_[i].isDate()) continue;
        if (digits[i].empty() || digits[i].size() == 3) return std::nullopt;
        if (fields_[i].isYear()) yearDigits = digits[i].size();
        numbers.*fields_[i].kind->part = valueOfDigits(digits[i]);
    }
    // If the user has changed only a part of the old date, a year with a single digit is incomplete: it is the 4 of 47,
    // for example, after the 7 was deleted.
    if (yearDigits == 1 && hasDate(before) && !isTypedAnew(typed)) return std::nullopt;
    if (yearDigits <= 2) numbers.year = wholeYear(numbers.year, numbers.month, numbers.day, &before);
    constexpr int shortestMonth = 28;
    auto date = makeDate(numbers.year, numbers.month, numbers.day);
    while (!date && !fieldOf(&DateNumbers::day) && numbers.day > shortestMonth)
        date = makeDate(numbers.year, numbers.month, --numbers.day);
    return date;
}

std::optional<VX_DATETIME> DateMask::timeFrom(const FieldDigits& digits, const VX_DATETIME& before) const {
    const DateNumbers was = numbersOf(before);
    DateNumbers numbers = hasTime(before) ? was : DateNumbers();
    for (std::size_t i = 0; i < fields_.size(); ++i) {
        if (fields_[i].isDate()) continue;
        std::u16string typed = digits[i];
        // A fraction of 5 means 0.5 seconds, which are 500000 microseconds.
        if (fields_[i].kind->code == fraction) typed.resize(6, u'0');
        numbers.*fields_[i].kind->part = valueOfDigits(typed);
    }
    if (hasTime(before)) keepHiddenTime(numbers, was);
    return makeTime(numbers.hour, numbers.minute, numbers.second, numbers.microsecond);
}

// Keeps the parts of the time that the mask does not show, such as seconds. But they become 0 if the user has changed a
// larger part, such as the hour.
void DateMask::keepHiddenTime(DateNumbers& numbers, const DateNumbers& before) const {
    constexpr int DateNumbers::*parts[] = {&DateNumbers::hour, &DateNumbers::minute, &DateNumbers::second,
                                           &DateNumbers::microsecond};
    bool isOther = false;
    for (const auto part : parts) {
        if (fieldOf(part))
            isOther |= numbers.*part != before.*part;
        else if (isOther)
            numbers.*part = 0;
    }
}

// Divides digits without marks into the fields of the mask. The year may have four digits even if the mask shows two.
// If there are too many or too few digits, they are returned undivided.
DateMask::FieldDigits DateMask::cut(const std::u16string& digits) const {
    const Field* const year = fieldOf(&DateNumbers::year);
    const bool hasCentury = year && year->length == 2 && digits.size() == length_ + centuryLength;
    if (!hasCentury && digits.size() != static_cast<std::size_t>(length_)) return {digits};
    FieldDigits cut;
    std::size_t at = 0;
    for (const Field& field : fields_) {
        const std::size_t length = field.length + (hasCentury && field.isYear() ? centuryLength : 0);
        cut.push_back(digits.substr(at, length));
        at += length;
    }
    return cut;
}

// Returns the digits for each field, or std::nullopt if the text has no numbers, or contains words or numbers that do
// not fit.
std::optional<DateMask::FieldDigits> DateMask::digitsIn(std::u16string_view text) const {
    FieldDigits digits = numbersIn(text);
    if (digits.size() == 1) digits = cut(digits[0]);
    if (digits.empty() || digits.size() > fields_.size()) return std::nullopt;
    digits.resize(fields_.size());
    for (std::size_t i = 0; i < fields_.size(); ++i) {
        const bool isWholeYear = fields_[i].isYear() && digits[i].size() == 2 + centuryLength && digits[i][0] != u'0';
        if (digits[i].size() > static_cast<std::size_t>(fields_[i].length) && !isWholeYear) return std::nullopt;
    }
    return digits;
}

std::optional<VX_DATETIME> DateMask::readAsTyped(std::u16string_view text, const std::u16string& typed,
                                                 DateHints field) const {
    const Typing typing = typingIn(typed);
    const VX_DATETIME before = typing.before;
    const bool isOver = hasDate(before) && !isTypedAnew(typed);
    if (isOver) {
        std::u16string shown;
        putValue(before, shown);
        field.isCorrection = isCorrection(show(shown).text, text);
    }
    field.before = &before;
    const auto value = parseDateTimeLeniently(text, mode_, field);
    if (!value || value->year + firstYear > lastYear) return std::nullopt;
    // If the mask shows two digits of the year, but the user types four, as in 08242026, the mask takes the third one
    // for the hour. The user did not mean to change the time, so keep the old one. But if the field was empty when the
    // user began to type, the old time had been deleted, too.
    const bool isInTime = typing.start == 0 && typing.caret > 0 && !fieldAt(typing.caret - 1).isDate();
    if (typing.isOverText && isInTime && hasTime(before) && timePartsIn(text, mode_, hints_) == 0)
        return joinDateTime(*value, before);
    return withHiddenTime(*value, text, before);
}

VX_DATETIME DateMask::withHiddenTime(const VX_DATETIME& value, std::u16string_view text,
                                     const VX_DATETIME& before) const {
    if (!hasTime(value) || !hasTime(before)) return value;
    return format_.withHiddenTime(value, timePartsIn(text, mode_, hints_), before);
}

// Reads a whole text. If the mask shows only a part of a date, the numbers in the text are the parts that the mask
// shows, in the same order. But a text with words, such as the name of a month or "pm", has to be a whole date or time.
bool DateMask::read(std::u16string_view text, std::u16string& typed) const {
    std::optional<VX_DATETIME> value;
    if (hints_.order)
        value = readAsTyped(text, typed, hints_);
    else if (const auto digits = digitsIn(text))
        value = valueFrom(*digits, typed);
    else if (std::ranges::any_of(text, isLetter))
        value = parseDateTime(text, mode_, hints_);
    if (value) putValue(*value, typed);
    return value.has_value();
}

// Reads a pasted text. Day, month and year may have another order than in the mask. If the marks between them are those
// of the region and not of the mask, the order of the region is tried first.
bool DateMask::paste(std::u16string_view text, std::u16string& typed) const {
    const std::u16string_view date = dateIn(text);
    const bool isRegional = !hasOnlyMarksOf(pattern_, date) && hasOnlyMarksOf(regionalSettings().shortDate, date);
    if (!hints_.order && read(text, typed)) return true;
    DateHints field = hints_;
    if (isRegional) field.order.reset();
    const auto value = readAsTyped(text, typed, field);
    if (value) putValue(*value, typed);
    return value.has_value();
}

std::optional<std::u16string> DateMask::valueOf(const std::u16string& typed) const {
    const auto value = valueIn(typed);
    return value ? std::optional(std::u16string(plainText(*value, mode_).view())) : std::nullopt;
}

MaskAnswer DateMask::type(std::u16string& typed, int& caret, char16_t character) const {
    Typing typing = typingAt(typed, caret);
    const std::u16string keys = keysAt(typed, caret);
    if ((!isDigit(character) && !isMark(character)) || isElsewhere(typed, typing, keys, character))
        return MaskAnswer::refused;
    const auto forgetRest = [&](std::u16string& places) {
        std::fill(places.begin() + caret, places.begin() + fieldAt(caret).end(), emptyPlace);
    };
    if (isDigit(character)) {
        const int before = caret;
        if (caret == length_) return MaskAnswer::refused;
        if (caret == 0 && !isNull(typed)) typing.isOverText = 1;
        // After a separator, this digit begins the next number of the mask. So delete the digits that this number still
        // has from the old value.
        if (!keys.empty() && !isDigit(keys.back())) forgetRest(typed);
        if (!typeDigit(fieldAt(caret), typed, caret, character)) return MaskAnswer::refused;
        if (caret - before > 1) typing.paddedTo = caret;
    } else if (caret == 0) {
        return MaskAnswer::done;
    } else {
        // A separator, such as a full stop, ends the number before it. If the user has typed this number from its
        // beginning, what is left of the old number is deleted: "2." typed over 18 is the second day of the month. If
        // the caret has already passed the number, there is nothing to do.
        if (const Field& field = fieldAt(caret); caret != field.first && caret != length_) {
            std::u16string ended = typed;
            if (typing.start <= field.first) forgetRest(ended);
            if (endsYearEarly(field, ended)) return MaskAnswer::refused;
            completeField(field, ended);
            typed = std::move(ended);
            caret = field.end();
        }
        const bool isWithin = caret < length_ && fieldAt(caret).isDate() == fieldAt(caret - 1).isDate();
        typing = {.before = typing.before,
                  .start = typing.start,
                  .number = caret,
                  .isBehindMark = isWithin,
                  .isOverText = typing.isOverText};
    }
    typing.caret = caret;
    keep(typing, keys + character, typed);
    return isDigit(character) && caret == length_ ? MaskAnswer::full : MaskAnswer::done;
}

// If the user types no separator, the mask puts further digits into its next number. Returns whether these digits fill
// only a part of that number, and were probably meant in another way:
//
// - The 6 at the end of 17.10.20266 is not six o'clock.
// - 1965 is not 19 June of the year 5.
// - The 188 in 188:42 is not 18:08, but an hour with a digit too many.
//
// `mark` is the separator that the user types next, or 0 if there is none. It can make the meaning clear: the colon in
// 17.10.20269: shows that the 9 is the hour.
bool DateMask::endsInPart(const std::u16string& typed, const Typing& typing, char16_t mark) const {
    const Field &first = fieldAt(typing.number), &last = fieldAt(typing.caret - 1);
    const bool isSingle = typing.caret == typing.paddedTo || typing.caret == last.first + 1;
    const bool hasRest = mark == 0 && typing.caret < last.end() && typed[typing.caret] != emptyPlace;
    // The last number may still have digits of the old value after the caret. If the user corrects only a part of the
    // value, these digits are meant to stay, because the user sees them. But 1102, typed over the month and the year in
    // 22.11.2019, does not mean the year 0219.
    if (&first == &last || (hasRest ? typing.start > 0 && !last.isYear() : !isSingle)) return false;
    if (last.isYear()) return !hasRest || (last.length == 4 && !mayBeginYear(digitsIn(last, typed)));
    if (last.isDate()) return false;
    return first.isDate() ? mark == 0 || mark == u' ' : mark != 0 || typing.isBehindMark;
}

// Whether the typed character makes it clear that the mask has put earlier digits into the wrong fields.
bool DateMask::isElsewhere(const std::u16string& typed, const Typing& typing, std::u16string_view keys,
                           char16_t character) const {
    if (typing.caret == 0) return false;
    return isDigit(character) ? !keys.empty() && isDigitElsewhere(typed, typing, keys)
                              : isMarkElsewhere(typed, typing, keys, character);
}

bool DateMask::isDigitElsewhere(const std::u16string& typed, const Typing& typing, std::u16string_view keys) const {
    const Field& last = fieldAt(typing.caret - 1);
    const std::u16string_view number = lastNumber(keys);
    // The mask put a zero in front of the last digit, but now a second digit follows, such as a 5 after 12:7.
    if (typing.paddedTo > 0 && typing.isBehindMark && number.size() == 1) return true;
    if (!last.isDate() || typing.caret < last.end()) return false;
    if (number.empty()) return typing.start == 0 && !fieldAt(typing.caret).isDate() && mayHoldOther(typed, keys);
    if (typing.number == 0) return false;
    // After 18.5.20 or 5/20, a 2 probably continues the year, although the mask would put it into its next number.
    // After 31.12.2609, a 3 probably begins the minutes, because 2609 is not a year but the year 26 and the hour 09.
    return last.isYear() ? mayBeginYear(digitsIn(last, typed)) == (last.length == 2)
                         : number.size() == 2 && mayBeginYear(number);
}

// Whether the user may mean another date than the mask shows. Called if a separator follows the date, and the user now
// types the first digit of the time. Examples:
//
// - 17.10.07. and 1710.07. are complete dates, so the time may follow. Returns false.
// - The mask shows 117.10. as 11.07.10, because it takes the 7 for the month and the 10 for the year. But the 10 is
// probably the month, and the user has not typed the year yet. Returns true.
// - In 28.7.2517.31, the 2517 is not a year, but probably the year 25 and the hour 17. Returns true.
bool DateMask::mayHoldOther(const std::u16string& typed, std::u16string_view keys) const {
    if (digitsInFront(keys) >= minDigits) return false;
    const Field* const year = fieldOf(&DateNumbers::year);
    const std::u16string yearDigits = year ? digitsIn(*year, typed) : std::u16string();
    if (yearDigits.size() == 4 && !isUsualYear(valueOfDigits(yearDigits))) return true;
    const auto lacksDigit = [](const std::u16string& digits) { return digits.size() > 1 && digits.size() % 2 > 0; };
    return dateMarks.find(keys.back()) != dateMarks.npos && std::ranges::any_of(numbersIn(keys), lacksDigit);
}

bool DateMask::isMarkElsewhere(const std::u16string& typed, const Typing& typing, std::u16string_view keys,
                               char16_t mark) const {
    const std::u16string_view number = lastNumber(keys);
    // The user has typed a colon, but the number before it is a part of the date in the mask. It must be the hour, as
    // in 24.12 10:20, which has no year.
    if (mark == u':' && fieldAt(typing.caret - 1).isDate()) return true;
    if (endsInPart(typed, typing, mark)) return true;
    // The mask read two digits as two numbers, but the mark shows that they are one: 45/ is not a month and a day.
    if (typing.paddedTo > 0 && number.size() == 2) return true;
    const bool isYear = number.size() == 4 && (typing.paddedTo > 0 || mayBeginYear(number));
    // The user begins with a year of four digits, as in 2011-, but the mask does not.
    return isYear && hints_.order && typing.start == 0 && number == keys && !beginsWithWholeYear();
}

// Whether a separator that the user types now, such as a full stop, would end a year with too few digits. 202 is never
// a year. In a mask that begins with a year of four digits, 29. is not a year, either, but was probably meant as a day.
bool DateMask::endsYearEarly(const Field& field, const std::u16string& typed) const {
    const std::size_t digits = digitsIn(field, typed).size();
    return field.isYear() && field.length == 4 && (digits == 3 || (field.first == 0 && digits < 3));
}

// Returns what was typed before and after the caret. Tries to leave out the separators and zeros that the mask has
// added to the typed digits, because they may be in the wrong places.
PlainText DateMask::plain(const std::u16string& typed, int caret) const {
    PlainText plain = MaskRules::plain(typed, caret);
    const Typing typing = typingAt(typed, caret);
    const std::u16string keys = keysAt(typed, caret);
    if (keys.empty()) return plain;
    const std::u16string_view number = lastNumber(keys);
    const std::size_t inFront = digitsInFront(keys);
    const bool hasNoMarks = inFront >= minDigits || inFront == keys.size();
    if (typing.start == 0 && (hasNoMarks || number.empty() || endsInPart(typed, typing, u' '))) {
        plain.before = keys;
        // Drop the rest of the old value, because the user is replacing it.
        if (!fieldAt(caret - 1).isDate()) plain.behind.clear();
    } else if (number.empty() && caret == length_) {
        // The user has typed a separator after the last digit of the mask.
        plain.before += keys.back();
    } else if (!number.empty()) {
        const MaskView view = show(typed);
        const int end = view.places[caret - 1] + 1;
        if (!plain.behind.empty()) plain.behind.insert(0, view.text, end, view.places[caret] - end);
        const bool isOne = number.size() <= static_cast<std::size_t>(fieldAt(typing.number).length);
        plain.before =
            isOne ? view.text.substr(0, view.places[typing.number]).append(number) : view.text.substr(0, end);
    }
    return plain;
}

// Completes a number that was ended early: 5 becomes 05, or 2005 in a year of four digits.
void DateMask::completeField(const Field& field, std::u16string& typed) const {
    std::u16string digits = digitsIn(field, typed);
    const auto length = static_cast<std::size_t>(field.length);
    if (field.isYear() && length == 4 && digits.size() <= 2) {
        const std::string year = std::to_string(wholeYear(valueOfDigits(digits)));
        digits.assign(year.begin(), year.end());
    }
    digits.insert(0, length - digits.size(), u'0');
    typed.replace(static_cast<std::size_t>(field.first), length, digits);
}

// Types a digit into a field. A digit that cannot be the first of two, such as the 5 of a month, gets a zero in front,
// and completes the field. Returns false if there is no such number, such as the month 13.
bool DateMask::typeDigit(const Field& field, std::u16string& typed, int& caret, char16_t digit) const {
    char16_t* place = typed.data() + caret;
    if (field.length == 2 && !field.isYear() && field.kind->code != fraction) {
        const bool isFirst = caret == field.first;
        if (isFirst && digit - u'0' > field.kind->most / 10) {
            place[0] = u'0';
            ++place;
            ++caret;
        } else {
            const char16_t other = isFirst ? place[1] : place[-1];
            const int number = valueOfDigits(other == emptyPlace ? std::u16string{digit}
                                             : isFirst           ? std::u16string{digit, other}
                                                                 : std::u16string{other, digit});
            const bool exists = number >= field.kind->least && number <= field.kind->most;
            if (!isFirst && !exists) return false;
            if (isFirst && !exists) place[1] = emptyPlace;
        }
    }
    *place = digit;
    ++caret;
    return true;
}

bool DateMask::spin(std::u16string& typed, int caret, int steps, const MaskOptions& options) const {
    const SpinRange range = spinRange(options);
    const auto least = parseDateTime(range.least, mode_), most = parseDateTime(range.most, mode_);
    const auto before = valueIn(typed);
    if (!before && !isNull(typed)) return false;  // otherwise the typed digits would be lost
    const auto increment = static_cast<std::int64_t>(std::clamp(steps * options.spinIncrement, -1e6, 1e6));
    auto value = before ? stepped(*before, fieldAt(caret).kind->code, increment) : least ? least : now(mode_);
    if (!value) return false;
    if (least && compareDateTimes(*value, *least) < 0) value = least;
    if (most && compareDateTimes(*value, *most) > 0) value = most;
    if (hasDate(*value) && value->year + 1900 > lastYear) return false;
    putValue(*value, typed);
    return !before || compareDateTimes(*before, *value) != 0;
}

}  // namespace

RulesPointer dateRules(std::u16string_view mask, FormatKind kind) {
    const auto prepared = parseMask(mask, kind);
    auto format = DisplayFormat::prepareMask(mask, kind);
    if (!prepared || !format) return nullptr;
    auto rules = std::make_shared<DateMask>(prepared->value.codes, kind, *std::move(format));
    return rules->hasFields() ? rules : nullptr;
}
