// Masks of dates and times: numbers of fixed length, each typed over the one before.
#include "platform/text/unicode.h"
#include "platform/values/date_time.h"
#include "platform/values/mask_rules.h"
#include "platform/values/prepared_format.h"

#include <algorithm>
#include <cstring>
#include <string>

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

// Behind the places stands the value as it was before, for all that the mask does not show.
class DateMask : public MaskRules {
public:
    DateMask(std::u16string_view codes, FormatKind kind);
    bool hasFields() const { return !fields_.empty(); }

    MaskView show(const std::u16string& typed) const override { return showPlaces(pattern_, typed); }
    bool put(std::u16string_view value, std::u16string& typed) const override;
    bool goOnFrom(const MaskRules& other, const std::u16string& theirs, std::u16string& typed,
                  int& caret) const override;
    std::optional<std::u16string> valueOf(const std::u16string& typed) const override;
    bool isNull(const std::u16string& typed) const override {
        return std::all_of(typed.begin(), typed.begin() + length_, [](char16_t c) { return c == emptyPlace; });
    }
    MaskAnswer type(std::u16string& typed, int& caret, char16_t character) const override;
    int erase(std::u16string& typed, int from, int to) const override;
    bool spin(std::u16string& typed, int caret, int steps, const MaskOptions& options) const override;

private:
    bool isWanted(const FieldKind& kind) const;
    void addField(const FieldKind& kind, int length);
    const Field& fieldAt(int place) const;
    const Field* fieldOf(int DateNumbers::*part) const;
    std::u16string digitsIn(const Field& field, const std::u16string& typed) const;
    void putValue(const VX_DATETIME& value, std::u16string& typed) const;
    VX_DATETIME valueBefore(const std::u16string& typed) const;
    int numberIn(const Field& field, std::u16string digits, int yearBefore) const;
    std::optional<VX_DATETIME> read(const std::u16string& typed) const;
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
    typed.assign(static_cast<std::size_t>(length_) + sizeof value / sizeof(char16_t), emptyPlace);
    std::memcpy(typed.data() + length_, &value, sizeof value);
    const DateNumbers numbers = {value.year + 1900,
                                 value.month + 1,
                                 value.day,
                                 value.hour,
                                 value.minute,
                                 value.second,
                                 static_cast<int>(value.microsecond)};
    for (const Field& field : fields_) {
        if (field.isDate() ? !hasDate(value) : !hasTime(value)) continue;
        int number = numbers.*field.kind->part;
        for (int i = field.length; field.kind->code == fraction && i < 6; ++i) number /= 10;
        for (int i = field.first + field.length; i-- > field.first; number /= 10)
            typed[i] = static_cast<char16_t>(u'0' + number % 10);
    }
}

// Who deletes the whole value is done with the century and the time behind it too.
int DateMask::erase(std::u16string& typed, int from, int to) const {
    std::fill(typed.begin() + from, typed.begin() + to, emptyPlace);
    if (isNull(typed)) putValue(absent, typed);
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

int DateMask::numberIn(const Field& field, std::u16string digits, int yearBefore) const {
    if (field.kind->code == fraction) digits.resize(6, u'0');  // digits of a fraction count from the left
    const int number = valueOfDigits(digits);
    if (!field.isYear() || digits.size() > 2) return number;
    // Two digits don't change the century of a date that had one.
    return yearBefore > 0 && yearBefore % 100 == number ? yearBefore : wholeYear(number);
}

// Nothing for half a date, and for one that does not exist. A time may end early.
std::optional<VX_DATETIME> DateMask::read(const std::u16string& typed) const {
    const VX_DATETIME before = valueBefore(typed);
    DateNumbers numbers = {currentDateTime().year + 1900, 1, 1, 0, 0, 0, 0};
    if (hasDate(before)) numbers.year = before.year + 1900, numbers.month = before.month + 1, numbers.day = before.day;
    if (hasTime(before)) {
        numbers.hour = before.hour, numbers.minute = before.minute, numbers.second = before.second;
        numbers.microsecond = static_cast<int>(before.microsecond);
    }
    const int yearBefore = hasDate(before) ? numbers.year : 0;
    for (const Field& field : fields_) {
        const std::u16string digits = digitsIn(field, typed);
        if (field.isDate() && (digits.empty() || digits.size() == 3)) return std::nullopt;
        numbers.*field.kind->part = numberIn(field, digits, yearBefore);
    }
    const auto date = makeDate(numbers.year, numbers.month, numbers.day);
    const auto time = makeTime(numbers.hour, numbers.minute, numbers.second, numbers.microsecond);
    if (mode_ == DateTimeMode::date) return date;
    if (mode_ == DateTimeMode::time) return time;
    return date && time ? std::optional(joinDateTime(*date, *time)) : std::nullopt;
}

std::optional<std::u16string> DateMask::valueOf(const std::u16string& typed) const {
    const auto value = read(typed);
    return value ? std::optional(std::u16string(plainText(*value, mode_).view())) : std::nullopt;
}

MaskAnswer DateMask::type(std::u16string& typed, int& caret, char16_t character) const {
    const Field& field = fieldAt(caret);
    if (isDigit(character)) {
        if (caret == length_ || !typeDigit(field, typed, caret, character)) return MaskAnswer::refused;
        return caret == length_ ? MaskAnswer::full : MaskAnswer::done;
    }
    // A mark ends the number before it. Where the caret has passed the mark already there is nothing left to do.
    const bool isMark = character >= u' ' && !isLetter(character);
    if (!isMark || caret == 0) return MaskAnswer::refused;
    if (caret == field.first || caret == length_) return MaskAnswer::done;
    completeField(field, typed);
    caret = field.first + field.length;
    return MaskAnswer::done;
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
    const auto before = read(typed);
    const auto increment = static_cast<std::int64_t>(std::clamp(steps * options.spinIncrement, -1e6, 1e6));
    auto value = before ? stepped(*before, fieldAt(caret).kind->code, increment) : least ? least : now(mode_);
    if (!value) return false;
    if (least && compareDateTimes(*value, *least) < 0) value = least;
    if (most && compareDateTimes(*value, *most) > 0) value = most;
    constexpr int lastYear = 9999;  // that has no more digits than can be typed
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
