// Masks of dates and times: numbers of fixed length, each typed over the one before.
#include "platform/text/unicode.h"
#include "platform/values/date_time.h"
#include "platform/values/mask_rules.h"
#include "platform/values/prepared_format.h"

#include <algorithm>
#include <cstring>
#include <ranges>
#include <string>
#include <utility>

namespace {

struct DateNumbers {
    int year, month, day, hour, minute, second, microsecond;
};

// What can be typed, by the code of the format.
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

    bool isYear() const { return kind->part == &DateNumbers::year; }
    bool isDate() const { return kind->code <= yearFourDigits; }
};

int valueOfDigits(std::u16string_view digits) {
    int value = 0;
    for (const char16_t digit : digits) value = value * 10 + (digit - u'0');
    return value;
}

// None where something else stands between them than marks.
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

// A day and a month; masks complete no dates.
bool isHalfDate(std::u16string_view text) {
    int pieces = 0;
    for (std::size_t i = 0; i < text.size(); ++i) pieces += !isMark(text[i]) && (i == 0 || isMark(text[i - 1]));
    return pieces == 2;
}

bool hasOnlyMarksOf(std::u16string_view form, std::u16string_view text) {
    return std::ranges::all_of(text, [&](char16_t c) { return !isMark(c) || c == u' ' || form.find(c) != form.npos; });
}

constexpr int firstYear = 1900, lastYear = 9999;  // which has no more digits than can be typed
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

// A time of day alone does not pass midnight.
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

// The digits that were typed since the last mark. One may be a whole number: 12:7 is 12:07, until a 5 follows.
struct DigitRun {
    int from = 0, caret = 0;
    int paddedTo = 0;           // behind the last one that got a zero before it; 0: none did
    bool isBehindMark = false;  // within the date, or within the time
    std::u16string digits;
};

// Behind the places stands the value as it was before, for all that the mask does not show, and then the last digits.
class DateMask : public MaskRules {
public:
    DateMask(std::u16string_view codes, FormatKind kind);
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
        return caret > 0 && runAt(typed, caret).paddedTo == caret ? 2 : 1;
    }
    void clear(std::u16string& typed) const override { erase(typed, 0, length_); }
    bool spin(std::u16string& typed, int caret, int steps, const MaskOptions& options) const override;

private:
    static constexpr std::size_t valueLength = sizeof(VX_DATETIME) / sizeof(char16_t);
    static constexpr std::size_t centuryLength = 2;
    using FieldDigits = std::vector<std::u16string>;  // of each field

    bool isWanted(const FieldKind& kind) const;
    void addField(const FieldKind& kind, int length);
    const Field& fieldAt(int place) const;
    const Field* fieldOf(int DateNumbers::*part) const;
    std::u16string digitsIn(const Field& field, const std::u16string& typed) const;
    void putValue(const VX_DATETIME& value, std::u16string& typed) const;
    VX_DATETIME valueBefore(const std::u16string& typed) const;
    FieldDigits cut(const std::u16string& digits) const;
    std::optional<FieldDigits> digitsIn(std::u16string_view text) const;
    std::optional<VX_DATETIME> valueFrom(const FieldDigits& digits, const VX_DATETIME& before) const;
    std::optional<VX_DATETIME> valueIn(const std::u16string& typed) const;
    bool beginsWithWholeYear() const { return fields_[0].isYear() && fields_[0].length == 4; }
    bool isShortDate(std::u16string_view digits) const {
        return digits.size() == 6 && beginsWithWholeYear() && order();
    }
    // Where the mask has a whole one in front
    bool hasShortYear(const std::vector<std::u16string>& numbers) const {
        if (numbers.size() < 2) return !numbers.empty() && isShortDate(numbers[0]);
        return beginsWithWholeYear() && numbers[0].size() < 3;
    }
    bool isMisread(const DigitRun& run, const VX_DATETIME& value) const;
    bool endsYearEarly(const Field& field, const std::u16string& typed, const DigitRun& run) const;
    std::optional<VX_DATETIME> readShortDigits(const std::u16string& digits, const VX_DATETIME& before,
                                               const std::optional<VX_DATETIME>& otherwise) const;
    std::optional<VX_DATETIME> readShortFront(std::u16string_view text, const VX_DATETIME& before,
                                              const std::optional<VX_DATETIME>& asMasked) const;
    void keepHiddenTime(DateNumbers& numbers, const DateNumbers& before) const;
    void take(const VX_DATETIME& value, std::u16string& typed) const;
    std::optional<DateOrder> order() const;
    DigitRun lastRun(const std::u16string& typed) const;
    DigitRun runAt(const std::u16string& typed, int caret) const;
    void keepRun(const DigitRun& run, std::u16string& typed) const;
    void completeField(const Field& field, std::u16string& typed) const;
    bool typeDigit(const Field& field, std::u16string& typed, int& caret, char16_t digit) const;

    std::u16string pattern_;  // fixed text, and digitPlace
    std::vector<Field> fields_;
    int length_ = 0;  // of all places
    DateTimeMode mode_;
};

DateMask::DateMask(std::u16string_view codes, FormatKind kind) : mode_(partsOf(kind)) {
    bool hasDay = false, skipsFixedText = false;
    for (std::size_t at = 0; at < codes.size(); at = nextDateCode(codes, at))
        hasDay |= codes[at] == dayDigits || codes[at] == dayTwoDigits;

    for (std::size_t at = 0; at < codes.size(); at = nextDateCode(codes, at)) {
        const char16_t code = codes[at] == yearTwoDigits ? codes[at] : editingForm(codes[at]);
        const auto found = std::find_if(std::begin(fieldKinds), std::end(fieldKinds),
                                        [&](const FieldKind& field) { return field.code == code; });
        if (found != std::end(fieldKinds)) {
            // Nobody types the name of the day when the date says it. What is left out takes the text behind it along.
            const bool isDayName = codes[at] == dayName || codes[at] == dayShortName;
            skipsFixedText = (isDayName && hasDay) || !isWanted(*found);
            if (!skipsFixedText) addField(*found, code == fraction ? codes[at + 1] : found->length);
        } else if (!skipsFixedText && code != timeOfDayFollows) {
            pattern_ += code == literalBegins ? codes[at + 1] : code;
        }
    }
    while (!pattern_.empty() && pattern_.back() == u' ') pattern_.pop_back();
}

// Each part once, and none that the value cannot have.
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
        if (place < field.first + field.length) return field;
    return fields_.back();
}

const Field* DateMask::fieldOf(int DateNumbers::*part) const {
    const auto found = std::ranges::find(fields_, part, [](const Field& field) { return field.kind->part; });
    return found == fields_.end() ? nullptr : &*found;
}

std::u16string DateMask::digitsIn(const Field& field, const std::u16string& typed) const {
    std::u16string digits = typed.substr(field.first, field.length);
    if (field.kind->code == fraction)
        std::replace(digits.begin(), digits.end(), emptyPlace, u'0');
    else
        std::erase(digits, emptyPlace);
    return digits;
}

VX_DATETIME DateMask::valueBefore(const std::u16string& typed) const {
    VX_DATETIME value;
    std::memcpy(&value, typed.data() + length_, sizeof value);
    return value;
}

void DateMask::putValue(const VX_DATETIME& value, std::u16string& typed) const {
    typed.assign(length_ + valueLength, emptyPlace);
    std::memcpy(typed.data() + length_, &value, sizeof value);
    const DateNumbers numbers = numbersOf(value);
    for (const Field& field : fields_) {
        if (field.isDate() ? !hasDate(value) : !hasTime(value)) continue;
        int number = numbers.*field.kind->part;
        for (int i = field.length; field.kind->code == fraction && i < 6; ++i) number /= 10;
        for (int i = field.first + field.length; i-- > field.first; number /= 10)
            typed[i] = static_cast<char16_t>(u'0' + number % 10);
    }
}

int DateMask::erase(std::u16string& typed, int from, int to) const {
    std::fill(typed.begin() + from, typed.begin() + to, emptyPlace);
    typed.resize(length_ + valueLength);
    return from;
}

bool DateMask::put(std::u16string_view text, std::u16string& typed) const {
    auto value = parseDateTime(text, mode_);
    if (!value) value = parseDateTimeLeniently(text, mode_);
    putValue(value.value_or(absent), typed);
    return value.has_value();
}

// Each number is taken to where it stands here.
bool DateMask::goOnFrom(const MaskRules& other, const std::u16string& theirs, std::u16string& typed, int& caret) const {
    const auto* const mask = dynamic_cast<const DateMask*>(&other);
    if (!mask) return false;
    for (const Field& field : mask->fields_)
        if (!fieldOf(field.kind->part) && !mask->digitsIn(field, theirs).empty()) return false;
    putValue(mask->valueBefore(theirs), typed);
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

// Nothing for half a date, and for one that does not exist. A time may end early.
std::optional<VX_DATETIME> DateMask::valueFrom(const FieldDigits& digits, const VX_DATETIME& before) const {
    const DateNumbers was = numbersOf(before);
    DateNumbers numbers = {currentDateTime().year + firstYear, 1, 1, 0, 0, 0, 0};
    if (hasDate(before)) numbers.year = was.year, numbers.month = was.month, numbers.day = was.day;
    if (hasTime(before)) {
        numbers.hour = was.hour, numbers.minute = was.minute, numbers.second = was.second;
        numbers.microsecond = was.microsecond;
    }
    bool hasCentury = true, hasSingleDigit = false;
    for (std::size_t i = 0; i < fields_.size(); ++i) {
        const Field& field = fields_[i];
        std::u16string typed = digits[i];
        if (field.isDate() && (typed.empty() || typed.size() == 3)) return std::nullopt;
        if (field.kind->code == fraction) typed.resize(6, u'0');  // its digits count from the left
        if (field.isYear()) hasCentury = typed.size() > 2, hasSingleDigit = typed.size() == 1;
        numbers.*field.kind->part = valueOfDigits(typed);
    }
    // 4 is what is left of 47 when a digit was deleted, and no year.
    const bool isSameDay = hasDate(before) && numbers.month == was.month && numbers.day == was.day;
    const int tens = was.year / 10 % 10, units = was.year % 10;
    const bool isHalf = tens > 0 && (numbers.year == tens || numbers.year == units);
    if (!hasCentury && isSameDay && isHalf && hasSingleDigit) return std::nullopt;
    if (!hasCentury) numbers.year = wholeYear(numbers.year, numbers.month, numbers.day, &before);
    if (numbers.year > lastYear) numbers.year -= 100;
    if (hasTime(before)) keepHiddenTime(numbers, was);
    constexpr int shortestMonth = 28;
    auto date = makeDate(numbers.year, numbers.month, numbers.day);
    while (!date && !fieldOf(&DateNumbers::day) && numbers.day > shortestMonth)
        date = makeDate(numbers.year, numbers.month, --numbers.day);
    const auto time = makeTime(numbers.hour, numbers.minute, numbers.second, numbers.microsecond);
    if (mode_ == DateTimeMode::date) return date;
    if (mode_ == DateTimeMode::time) return time;
    return date && time ? std::optional(joinDateTime(*date, *time)) : std::nullopt;
}

// Seconds that nobody sees belong to the minute that was there; another one begins with none.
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

std::optional<VX_DATETIME> DateMask::valueIn(const std::u16string& typed) const {
    FieldDigits digits;
    for (const Field& field : fields_) digits.push_back(digitsIn(field, typed));
    const VX_DATETIME before = valueBefore(typed);
    const auto value = valueFrom(digits, before);
    const DigitRun run = lastRun(typed);
    if (run.from != 0 || run.caret != end(typed)) return value;
    const auto likely = value && isMisread(run, *value) ? std::nullopt : value;
    return isShortDate(run.digits) ? readShortDigits(run.digits, before, likely) : likely;
}

// Digits alone that were meant for other places: 240229 becomes 02/04/0229, and 29022024 becomes 2902-02-02 04:00.
bool DateMask::isMisread(const DigitRun& run, const VX_DATETIME& value) const {
    const Field* const field = fieldOf(&DateNumbers::year);
    if (!field || field->length != 4 || run.paddedTo == 0) return false;
    const int year = value.year + firstYear;
    return run.digits.size() == 8 ? year < 1900 || year > 2099 : run.digits.size() == 6 && year < 1000;
}

// 240229 in a mask that begins with the whole year is 2024-02-29, and not 2402-2-9. Nobody can tell whether 201129 is
// 2011-2-9 or 2020-11-29.
std::optional<VX_DATETIME> DateMask::readShortDigits(const std::u16string& digits, const VX_DATETIME& before,
                                                     const std::optional<VX_DATETIME>& otherwise) const {
    FieldDigits cut(fields_.size());
    for (std::size_t i = 0; i < 3; ++i) cut[i] = digits.substr(i * 2, 2);
    const auto value = valueFrom(cut, before);
    if (!value) return otherwise;
    return digits.starts_with(u"19") || digits.starts_with(u"20") ? std::nullopt : value;
}

// 07-04-25 in a mask that begins with the whole year: its first number may be the year, or what the region begins with.
std::optional<VX_DATETIME> DateMask::readShortFront(std::u16string_view text, const VX_DATETIME& before,
                                                    const std::optional<VX_DATETIME>& asMasked) const {
    constexpr int mostDays = 31;
    const auto here = parseDateTimeLeniently(text, mode_, {std::nullopt, hasDate(before) ? &before : nullptr});
    if (!hasOnlyMarksOf(pattern_, text)) return isHalfDate(text) ? std::nullopt : here;
    const bool isClear = valueOfDigits(numbersIn(text)[0]) > mostDays;
    return asMasked && (isClear || (here && compareDates(*here, *asMasked) == 0)) ? asMasked : std::nullopt;
}

// Digits without marks between them are as long as their fields. A year may have its century where the mask shows none.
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

// Nothing where there are words, or numbers that are no parts of this mask.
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

std::optional<DateOrder> DateMask::order() const {
    const Field *const day = fieldOf(&DateNumbers::day), *const month = fieldOf(&DateNumbers::month),
                       *const year = fieldOf(&DateNumbers::year);
    if (!day || !month || !year) return std::nullopt;
    return year->first == 0            ? DateOrder::yearMonthDay
           : day->first < month->first ? DateOrder::dayMonthYear
                                       : DateOrder::monthDayYear;
}

// A value that was written in full, though the mask may show less of it.
void DateMask::take(const VX_DATETIME& value, std::u16string& typed) const {
    const VX_DATETIME before = typed.empty() ? absent : valueBefore(typed);
    const bool showsTime = std::ranges::any_of(fields_, [](const Field& field) { return !field.isDate(); });
    const bool keepsTime = mode_ == DateTimeMode::datetime && !showsTime && hasTime(before) && isMidnight(value);
    putValue(keepsTime ? joinDateTime(value, before) : value, typed);
}

// In the order of the mask. Names of months, am and pm say for themselves what they are.
bool DateMask::read(std::u16string_view text, std::u16string& typed) const {
    const auto digits = digitsIn(text);
    const VX_DATETIME before = typed.empty() ? absent : valueBefore(typed);
    auto value = digits                                ? valueFrom(*digits, before)
                 : std::ranges::any_of(text, isLetter) ? parseDateTime(text, mode_, {order()})
                                                       : std::nullopt;
    if (const auto numbers = numbersIn(text); hasShortYear(numbers))
        value = numbers.size() == 1 ? readShortDigits(numbers[0], before, value) : readShortFront(text, before, value);
    if (value) take(*value, typed);
    return value.has_value();
}

// In the order of the mask, unless the marks between the numbers are those of this region and not of the mask.
bool DateMask::paste(std::u16string_view text, std::u16string& typed) const {
    if (hasShortYear(numbersIn(text))) return read(text, typed);
    const bool isRegional = !hasOnlyMarksOf(pattern_, text) && hasOnlyMarksOf(regionalSettings().shortDate, text);
    if (!isRegional && read(text, typed)) return true;
    auto value = parseDateTime(text, mode_);
    if (!value && isRegional && read(text, typed)) return true;
    if (!value && !isHalfDate(text)) value = parseDateTimeLeniently(text, mode_);
    if (!value || value->year + firstYear > lastYear) return false;
    take(*value, typed);
    return true;
}

DigitRun DateMask::lastRun(const std::u16string& typed) const {
    const std::u16string_view kept = std::u16string_view(typed).substr(length_ + valueLength);
    enum { from, at, paddedTo, isBehindMark, digits };
    if (kept.empty()) return {.digits = {}};
    return {kept[from], kept[at], kept[paddedTo], kept[isBehindMark] != 0, std::u16string(kept.substr(digits))};
}

DigitRun DateMask::runAt(const std::u16string& typed, int caret) const {
    DigitRun run = lastRun(typed);
    return run.caret == caret ? run : DigitRun{.from = caret, .caret = caret, .digits = {}};
}

void DateMask::keepRun(const DigitRun& run, std::u16string& typed) const {
    typed.resize(length_ + valueLength);
    for (const int part : {run.from, run.caret, run.paddedTo, int{run.isBehindMark}})
        typed += static_cast<char16_t>(part);
    typed += run.digits;
}

std::optional<std::u16string> DateMask::valueOf(const std::u16string& typed) const {
    const auto value = valueIn(typed);
    return value ? std::optional(std::u16string(plainText(*value, mode_).view())) : std::nullopt;
}

MaskAnswer DateMask::type(std::u16string& typed, int& caret, char16_t character) const {
    DigitRun run = runAt(typed, caret);
    if (isDigit(character)) {
        const int before = caret;
        if (caret == length_ || (run.paddedTo > 0 && run.isBehindMark)) return MaskAnswer::refused;
        if (!typeDigit(fieldAt(caret), typed, caret, character)) return MaskAnswer::refused;
        if (caret - before > 1) run.paddedTo = caret;
        run.digits += character;
        run.caret = caret;
        keepRun(run, typed);
        return caret == length_ ? MaskAnswer::full : MaskAnswer::done;
    }
    if (!isMark(character)) return MaskAnswer::refused;
    if (caret == 0) return MaskAnswer::done;
    if (run.paddedTo > 0 && run.digits.size() == 2)
        return MaskAnswer::refused;  // 45/ is one number, and no month and day
    // A mark ends the number before it. Where the caret has passed the mark already there is nothing left to do.
    if (const Field& field = fieldAt(caret); caret != field.first && caret != length_) {
        if (endsYearEarly(field, typed, run)) return MaskAnswer::refused;
        completeField(field, typed);
        caret = field.first + field.length;
    }
    const bool isWithin = caret < length_ && fieldAt(caret).isDate() == fieldAt(caret - 1).isDate();
    keepRun({.from = caret, .caret = caret, .isBehindMark = isWithin, .digits = {}}, typed);
    return MaskAnswer::done;
}

// 29. is rather a day where the whole year stands in front, and 202 is no year anywhere.
bool DateMask::endsYearEarly(const Field& field, const std::u16string& typed, const DigitRun& run) const {
    if (!field.isYear() || field.length != 4) return false;
    const std::size_t digits = digitsIn(field, typed).size();
    const bool isTypedOver = run.from == 0 && !run.digits.empty();
    return digits == 3 || (field.first == 0 && (digits < 3 || isTypedOver));
}

// As it was typed, where that became several numbers.
PlainText DateMask::plain(const std::u16string& typed, int caret) const {
    PlainText plain = MaskRules::plain(typed, caret);
    const DigitRun run = runAt(typed, caret);
    if (run.paddedTo > 0 && run.digits.size() <= 2) {
        const MaskView view = show(typed);
        plain.before = view.text.substr(0, view.places[run.from]) + run.digits;
    }
    return plain;
}

// 5 becomes 05, and in a year of four digits 2005.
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

// 5 is the whole month at once, and 13 is none.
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
    if (!prepared) return nullptr;
    auto rules = std::make_shared<DateMask>(prepared->value.codes, kind);
    return rules->hasFields() ? rules : nullptr;
}
