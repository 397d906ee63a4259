// Reads dates and times from texts. A text is divided into numbers, words and marks. Marks are separators such as "."
// and "/". The order of these pieces shows what they mean.
#include "platform/settings/regional.h"
#include "platform/text/unicode.h"
#include "platform/values/date_reader.h"
#include "platform/values/date_time.h"
#include "platform/values/prepared_format.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <initializer_list>
#include <utility>
#include <vector>

namespace {

constexpr std::size_t longestText = 100;

constexpr std::u16string_view englishMonths[] = {u"january",   u"february", u"march",    u"april",
                                                 u"may",       u"june",     u"july",     u"august",
                                                 u"september", u"october",  u"november", u"december"};
constexpr std::u16string_view englishWeekdays[] = {u"sunday",   u"monday", u"tuesday", u"wednesday",
                                                   u"thursday", u"friday", u"saturday"};

bool beginsWith(std::u16string_view name, std::u16string_view word) {
    return sameName(name.substr(0, word.size()), word);
}

// Returns the index of the first name that begins with the word, or -1. A name may be abbreviated to three letters or
// more. A shorter word, such as "五月", has to be the whole name.
template <class NameOf>
int findName(std::u16string_view word, int count, NameOf nameOf) {
    for (int i = 0; i < count; ++i) {
        const std::u16string_view name = nameOf(i);
        if (beginsWith(name, word) && (word.size() >= 3 || word.size() == name.size())) return i;
    }
    return -1;
}

int findMonth(std::u16string_view word) {
    for (int month = 0; month < 12; ++month)
        if (sameName(word, monthName(month, NameLength::abbreviated))) return month;
    const int english = findName(word, 12, [](int i) { return englishMonths[i]; });
    return english >= 0 ? english : findName(word, 12, [](int i) { return monthName(i); });
}

bool isWeekday(std::u16string_view word) {
    return findName(word, 7, [](int i) { return englishWeekdays[i]; }) >= 0 ||
           findName(word, 7, [](int i) { return weekdayName(i); }) >= 0 ||
           findName(word, 7, [](int i) { return weekdayName(i, NameLength::abbreviated); }) >= 0;
}

struct Piece {
    enum Kind { end, number, word, mark } kind = end;
    std::u16string_view text;

    int value() const {
        int value = 0;
        for (const char16_t digit : text.substr(0, 9)) value = value * 10 + (digit - u'0');
        return value;
    }
};

// A part of a date: the number of a day, month or year, or the name of a month.
struct DatePart {
    int value = 0;
    int digits = 0;  // how many digits the number has; 0 for the name of a month
};

// The indexes of year, month and day in a date of three parts.
struct PartOrder {
    int year, month, day;
};
constexpr PartOrder placesOf(DateOrder order) {
    return order == DateOrder::monthDayYear   ? PartOrder{2, 0, 1}
           : order == DateOrder::dayMonthYear ? PartOrder{2, 1, 0}
                                              : PartOrder{0, 1, 2};
}

// Reads the date and the time in a text, piece by piece from left to right.
class DateReader {
public:
    DateReader(std::u16string_view text, DateTimeMode mode, bool guesses, const DateHints& hints)
        : hints_(hints),
          order_(hints.order.value_or(region_.dateOrder)),
          rest_(text),
          mode_(mode),
          completes_(guesses && !hints.isCorrection && !hints.needsYear),
          isTyped_(guesses || hints.yearDigits > 0) {
        take();
    }

    bool atEnd() const { return piece_.kind == Piece::end; }
    std::optional<VX_DATETIME> readDate();
    std::optional<VX_DATETIME> readTime();
    void skipJoint();  // skips the "T" or the mark between date and time
    int timeParts() const { return timeParts_; }
    // Whether readDate() has found a whole date in numbers, even if there is no such day.
    bool hasWholeDate() const { return hasWholeDate_; }
    // Whether the number that was read as the year probably ends with the hour, because the year is unusual and only
    // one or two digits follow: 26.2.2719 05 probably has the year 27 and the time 19:05.
    bool hasHourIn(int year) const {
        const bool isHourAlone = piece_.kind == Piece::number && piece_.text.size() <= 2 && rest_.empty();
        return hints_.yearDigits > 0 && isHourAlone && !isUsualYear(year);
    }

private:
    using Parts = std::array<DatePart, 3>;

    void take();
    bool takeMark(std::u16string_view marks);
    bool takeTimeMark(bool isBlank);
    void takeDateMark();
    bool takePart(DatePart& part);
    bool takeYearBeforeTime(DatePart& part);
    // Whether a colon follows the current number. The last one or two digits of this number are then the hour, even if
    // the digits before them belong to the date, as in 24.12.20269:30.
    bool isBeforeColon() const { return rest_.starts_with(u':'); }
    // Whether the field shows the year first, with four digits, although the region does not.
    bool showsYearInFront() const {
        return hints_.yearDigits == wholeYearDigits && order_ == DateOrder::yearMonthDay && order_ != region_.dateOrder;
    }
    bool fits(const Parts& parts, DateOrder order) const;
    bool isCorrectedYear(const DatePart& year) const;
    bool holdsOldYear(const DatePart& year) const;
    std::optional<DateOrder> firstThatFits(const Parts& parts, std::initializer_list<DateOrder> orders) const;
    bool isSameDay(const Parts& parts, DateOrder order) const;
    bool mayBeginWithEither(const Parts& parts) const;
    std::optional<DateOrder> orderOf(const Parts& parts) const;
    std::optional<VX_DATETIME> dateFrom(const Parts& parts, DateOrder order) const;
    std::optional<VX_DATETIME> dayWithoutYear(const Parts& parts) const;
    std::optional<VX_DATETIME> readDigits();
    std::size_t lengthOfDate(std::u16string_view digits);
    std::optional<DateOrder> orderOfDigits(std::u16string_view digits) const;
    static Parts cut(std::u16string_view digits, DateOrder order);
    std::optional<VX_DATETIME> readClockDigits(const Piece& digits);
    int readFraction();

    static constexpr int wholeYearDigits = 4;
    const RegionalSettings& region_ = regionalSettings();
    const DateHints& hints_;
    const DateOrder order_;
    std::u16string_view rest_;
    Piece piece_;
    const DateTimeMode mode_;
    const bool completes_;  // adds the year to a day and a month
    // The text is read as one that the user typed: marks may be missing, and day, month and year may be in another
    // order than that of the field or of the region.
    const bool isTyped_;
    bool hasOtherMarks_ = false, hasPoints_ = false, hasWholeDate_ = false;
    int timeParts_ = 0;
};

void DateReader::take() {
    while (!rest_.empty() && (isWhiteSpace(rest_[0]) || isDirectionMark(rest_[0]))) rest_.remove_prefix(1);
    if (rest_.empty()) {
        piece_ = {};
        return;
    }
    std::size_t length = 1;
    Piece::Kind kind = Piece::mark;
    if (isDigit(rest_[0])) {
        kind = Piece::number;
        while (length < rest_.size() && isDigit(rest_[length])) ++length;
    } else if (isLetter(rest_[0])) {
        kind = Piece::word;
        while (length < rest_.size() && isLetter(rest_[length])) ++length;
    }
    piece_ = {kind, rest_.substr(0, length)};
    rest_.remove_prefix(length);
}

bool DateReader::takeMark(std::u16string_view marks) {
    if (piece_.kind != Piece::mark || marks.find(piece_.text[0]) == marks.npos) return false;
    take();
    return true;
}

bool DateReader::takeTimeMark(bool isBlank) {
    if (isBlank) return piece_.kind == Piece::number && hints_.timeMarks.find(u' ') != std::u16string::npos;
    return takeMark(u":") || takeMark(region_.timeSeparator) || takeMark(hints_.timeMarks);
}

void DateReader::takeDateMark() {
    const Piece mark = piece_;
    if (takeMark(u"."))
        takeMark(u",");
    else if (!takeMark(u"/-,") && !takeMark(hints_.marks))
        return;
    hasOtherMarks_ |= hints_.marks.find(mark.text[0]) == hints_.marks.npos;
    hasPoints_ |= mark.text == u".";
}

bool DateReader::takePart(DatePart& part) {
    if (piece_.kind == Piece::number) {
        part = {piece_.value(), static_cast<int>(piece_.text.size())};
    } else {
        const int month = piece_.kind == Piece::word ? findMonth(piece_.text) : -1;
        if (month < 0) return false;
        part = {month + 1, 0};
    }
    take();
    return true;
}

// Takes the last part of the date from a number in which the time follows without a space, as in 24.12.260930. This is
// possible in a field that shows a date and a time. The part of the date has four digits, or as many as the year has in
// the field. Hours and minutes must have all of their digits.
//
// But a number before a colon ends with the hour: 24.12.20269:30 is at 9:30. Returns false if the number does not
// contain the time, or if it is not clear where the time begins:
//
// - 24.12.2010:30 can be 24.12.20 at 10:30. But 2010 can also be the year, and the hour is missing.
// - In a field that begins with the year, 26-12-108:30 can be 26-12-1 at 08:30 or 26-12-10 at 8:30.
// - 24.5.22607:30 is probably 24.5.26 at 07:30, after a 2 of the old year that was not deleted.
bool DateReader::takeYearBeforeTime(DatePart& part) {
    constexpr int hoursAndMinutes = 4;
    const int all = piece_.kind == Piece::number ? static_cast<int>(piece_.text.size()) : 0;
    const int timeDigits = !isBeforeColon() ? hoursAndMinutes : all % 2 == 0 ? 2 : 1;
    if (mode_ != DateTimeMode::datetime || hints_.timeDigits < hoursAndMinutes || all <= timeDigits) return false;
    const int digits = all - timeDigits, year = Piece{Piece::number, piece_.text.substr(0, digits)}.value();
    const bool isWhole = digits == wholeYearDigits;
    const bool isClear =
        isWhole ? isUsualYear(year) : order_ != DateOrder::yearMonthDay && !isUsualYear(piece_.value());
    if ((!isWhole && digits != hints_.yearDigits) || (isBeforeColon() && !isClear)) return false;
    part = {year, digits};
    piece_.text.remove_prefix(digits);
    return true;
}

// Whether the numbers can be a date in this order. 31.4.25 can be day, month and year: there is no such day, but that
// does not make another order right.
bool DateReader::fits(const Parts& parts, DateOrder order) const {
    constexpr int months = 12, maxDays = 31;
    const PartOrder places = placesOf(order);
    const DatePart year = parts[places.year], month = parts[places.month], day = parts[places.day];
    return month.digits <= 2 && month.value <= months && day.digits <= 2 && day.value <= maxDays &&
           (year.digits <= 2 || year.digits == wholeYearDigits);
}

// Whether the year in a corrected date is complete, unlike the 4 of 47 or the 20 of 2024.
//
// If the field shows two digits of the year, the user may have typed the new ones after the old ones: 2425 where the
// field showed 24. So in such a field, a year of four digits must be near the old year. For example, 1925 is refused if
// the old year is 2019: it is probably the new year 25, typed after the old 19.
bool DateReader::isCorrectedYear(const DatePart& year) const {
    constexpr int century = 100;
    const int before = hints_.before->year + 1900, front = before / century;
    if (year.digits == 2) return hints_.yearDigits == 2 || year.value != front;
    const bool isBehindOld = year.value / century == before % century;
    const bool isNear = std::abs(year.value - before) <= (isBehindOld ? century / 2 : century);
    return year.digits >= wholeYearDigits && (hints_.yearDigits == wholeYearDigits || isNear);
}

// Whether the user has typed the new year before or after the old one, as in 2526, in a field that shows two digits of
// the year. Returns false for usual years (isUsualYear()), such as 2021.
bool DateReader::holdsOldYear(const DatePart& year) const {
    constexpr int century = 100;
    const int old = (hints_.before->year + 1900) % century;
    const bool hasOld = year.value / century == old || year.value % century == old;
    return hints_.yearDigits == 2 && year.digits == wholeYearDigits && hasOld && !isUsualYear(year.value);
}

std::optional<DateOrder> DateReader::firstThatFits(const Parts& parts, std::initializer_list<DateOrder> orders) const {
    const auto* const found = std::ranges::find_if(orders, [&](DateOrder order) { return fits(parts, order); });
    return found == orders.end() ? std::nullopt : std::optional(*found);
}

// Whether the numbers mean the same day in `order` and in the order of the field. 12-12-12 is the same day in every
// order.
bool DateReader::isSameDay(const Parts& parts, DateOrder order) const {
    const auto shown = dateFrom(parts, order_), other = dateFrom(parts, order);
    return shown && other && compareDates(*shown, *other) == 0;
}

// Whether it is unclear which comes first in the text, the day or the month. If a field shows 1980-03-12, the user can
// type 12.3.1980 for the same day, because dates with points usually begin with the day. But if the region writes the
// month first, some people do so with points, too, and mean 3 December.
bool DateReader::mayBeginWithEither(const Parts& parts) const {
    constexpr int months = 12;
    return hasPoints_ && showsYearInFront() && region_.dateOrder == DateOrder::monthDayYear &&
           parts[0].value <= months && parts[1].value <= months && parts[0].value != parts[1].value;
}

// Returns the order of year, month and day in three numbers, or std::nullopt if the order is not clear. A year of two
// digits can only be the first number if the field or the region begins with the year.
std::optional<DateOrder> DateReader::orderOf(const Parts& parts) const {
    if (!isTyped_) return order_;
    if (hints_.isCorrection) return firstThatFits(parts, {order_});
    const DateOrder here = region_.dateOrder;
    const bool isMonthFirst = here == DateOrder::monthDayYear;
    const DateOrder usual = isMonthFirst ? DateOrder::monthDayYear : DateOrder::dayMonthYear,
                    other = isMonthFirst ? DateOrder::dayMonthYear : DateOrder::monthDayYear;
    if (!showsYearInFront()) return firstThatFits(parts, {order_, here, usual, other});
    if (mayBeginWithEither(parts)) return std::nullopt;
    // The order if the year is last, as in 07-04-25 typed into a field that shows 2025-07-04.
    const auto otherwise = firstThatFits(parts, {usual, other});
    if (hasOtherMarks_ || isUsualYear(parts[2].value)) return otherwise;
    return otherwise && !isSameDay(parts, *otherwise) ? std::nullopt : firstThatFits(parts, {order_});
}

std::optional<VX_DATETIME> DateReader::dateFrom(const Parts& parts, DateOrder order) const {
    const PartOrder places = placesOf(order);
    const DatePart year = parts[places.year], month = parts[places.month], day = parts[places.day];
    const bool fits = year.digits > 0 && year.digits != 3 && month.digits <= 2 && day.digits > 0 && day.digits <= 2;
    const VX_DATETIME* const before = hints_.before && hasDate(*hints_.before) ? hints_.before : nullptr;
    constexpr int lastYear = 9999 - 1900;  // the last year with four digits
    const bool mayBeLong = order == DateOrder::yearMonthDay && (!before || before->year > lastYear);
    if (!fits || (year.digits > wholeYearDigits && !mayBeLong)) return std::nullopt;  // 5/18/20266 has a digit too many
    if (before && (holdsOldYear(year) || (hints_.isCorrection && !isCorrectedYear(year)))) return std::nullopt;
    const int whole = year.digits < 3 ? wholeYear(year.value, month.value, day.value, before) : year.value;
    return makeDate(whole, month.value, day.value);
}

std::optional<VX_DATETIME> DateReader::readDate() {
    if (piece_.kind == Piece::word && isWeekday(piece_.text) && findMonth(piece_.text) < 0) {
        take();
        takeMark(u".");
        takeMark(u",");
    }
    constexpr std::size_t minDigits = 6;  // a date without marks has at least this many digits
    if (piece_.kind == Piece::number && piece_.text.size() >= minDigits) return isTyped_ ? readDigits() : std::nullopt;
    Parts parts;
    int count = 0;
    const auto mayHoldTime = [&] { return count == 2 && (parts[0].digits <= 2 || !isBeforeColon()); };
    while (count < 3 && ((mayHoldTime() && takeYearBeforeTime(parts[count])) || takePart(parts[count])))
        if (++count < 3) takeDateMark();
    if (count == 3) takeMark(u".");
    if (count < 3) return count == 2 && completes_ ? dayWithoutYear(parts) : std::nullopt;

    hasWholeDate_ = std::ranges::all_of(parts, [](const DatePart& part) { return part.digits > 0; });
    if (parts[0].digits > 2) return dateFrom(parts, DateOrder::yearMonthDay);
    if (parts[0].digits == 0) return dateFrom(parts, DateOrder::monthDayYear);
    if (parts[1].digits == 0) return dateFrom(parts, DateOrder::dayMonthYear);
    const auto order = orderOf(parts);
    return order ? dateFrom(parts, *order) : std::nullopt;
}

std::optional<VX_DATETIME> DateReader::dayWithoutYear(const Parts& parts) const {
    const DateOrder order = showsYearInFront() ? region_.dateOrder : order_;
    const bool monthIsFirst = parts[0].digits == 0 || (parts[1].digits != 0 && order != DateOrder::dayMonthYear);
    const DatePart month = parts[monthIsFirst ? 0 : 1], day = parts[monthIsFirst ? 1 : 0];
    if (month.digits > 0 && mayBeginWithEither(parts)) return std::nullopt;
    if (month.digits > 2 || day.digits > 2 || day.digits == 0) return std::nullopt;
    const bool keepsYear = hints_.hidesYear && hints_.before && hasDate(*hints_.before);
    return makeDate((keepsYear ? *hints_.before : currentDateTime()).year + 1900, month.value, day.value);
}

// Reads a date without marks, such as 013107 or 20070131. The time may follow it directly.
std::optional<VX_DATETIME> DateReader::readDigits() {
    const std::u16string_view digits = piece_.text, date = digits.substr(0, lengthOfDate(digits));
    hasWholeDate_ = true;
    date.size() < digits.size() ? piece_.text.remove_prefix(date.size()) : take();
    const int number = Piece{Piece::number, date}.value();
    const bool mayEndWithMonth = date.size() == 6 && isUsualYear(number / 100) && number % 100 <= 12;
    if (mayEndWithMonth && takeMark(u"./-")) return std::nullopt;  // 200601-23 was probably 2006-01-23
    const auto order = orderOfDigits(date);
    return order ? dateFrom(cut(date, *order), *order) : std::nullopt;
}

// Returns how many of the digits belong to the date. The digits of the time may follow them.
//
// - 12 digits are read as a date with the whole year, and then hours and minutes, if that is possible, because few
// people type seconds.
// - 1708200910 can be 17-08-20 at 09:10 or 17-08-2009 at 10:00. If the field shows two digits of the year, it is the
// first. Otherwise the function returns 10, and no date has 10 digits, so the text is refused.
// - 7 or 9 digits have no time: one digit of the date is probably missing, or was typed twice. But before a colon, the
// last digit is the hour, as in 171020269:05.
std::size_t DateReader::lengthOfDate(std::u16string_view digits) {
    constexpr std::size_t pairs = 6, withWholeYear = 8, hoursAndMinutes = 4;
    const bool isSlip = !isBeforeColon() && (digits.size() == pairs + 1 || digits.size() == withWholeYear + 1);
    const bool mayHaveTime = mode_ == DateTimeMode::datetime && hints_.timeDigits > 0 && !isSlip;
    if (!mayHaveTime || orderOfDigits(digits)) return digits.size();
    const auto isFollowedByTime = [&](std::size_t length) {
        if (digits.size() <= length || digits.size() > length + (isBeforeColon() ? 2 : hints_.timeDigits)) return false;
        const auto order = orderOfDigits(digits.substr(0, length));
        return order && dateFrom(cut(digits.substr(0, length), *order), *order) &&
               readClockDigits({Piece::number, digits.substr(length)});
    };
    const bool isWhole = isFollowedByTime(withWholeYear), isShort = isFollowedByTime(pairs);
    if (isWhole && (!isShort || digits.size() >= withWholeYear + hoursAndMinutes)) return withWholeYear;
    return isShort && (!isWhole || hints_.yearDigits == 2) ? pairs : digits.size();
}

// Returns the order of year, month and day in a date without separators, or std::nullopt if the order is not clear. Six
// digits must have the order of the field or of the region. In eight digits, a usual year (isUsualYear()) shows whether
// the year comes first or last. A date that the user has corrected can only have the order of the field.
std::optional<DateOrder> DateReader::orderOfDigits(std::u16string_view digits) const {
    constexpr std::size_t pairs = 6, withWholeYear = 8;
    const DateOrder here = region_.dateOrder;
    if (digits.size() == pairs) {
        const Parts parts = cut(digits, order_);
        const bool isUnclear =
            showsYearInFront() && fits(parts, order_) && fits(parts, here) && !isSameDay(parts, here);
        return isUnclear ? std::nullopt : firstThatFits(parts, {order_, hints_.isCorrection ? order_ : here});
    }
    if (digits.size() != withWholeYear) return std::nullopt;
    if (hints_.isCorrection) return order_;
    for (const DateOrder order :
         {order_, here, DateOrder::yearMonthDay, DateOrder::dayMonthYear, DateOrder::monthDayYear}) {
        const bool isUsual = order == here || order == DateOrder::yearMonthDay;
        // If no field is known (`yearDigits` is 0), try no other orders, because the user might not notice a wrong
        // guess.
        if (!isUsual && hints_.yearDigits == 0) break;
        const Parts parts = cut(digits, order);
        const int year = parts[placesOf(order).year].value;
        if (isUsualYear(year) && fits(parts, order)) return order;
    }
    return std::nullopt;
}

DateReader::Parts DateReader::cut(std::u16string_view digits, DateOrder order) {
    Parts parts;
    const std::size_t yearDigits = digits.size() - 4;
    for (int i = 0; i < 3; ++i) {
        const Piece piece = {Piece::number, digits.substr(0, i == placesOf(order).year ? yearDigits : 2)};
        parts[i] = {piece.value(), static_cast<int>(piece.text.size())};
        digits.remove_prefix(piece.text.size());
    }
    return parts;
}

void DateReader::skipJoint() {
    if (isWord(piece_.text, "t"))
        take();
    else
        // In a field with an edit mask, which sets `needsYear`, the user can end the date with any of these marks.
        takeMark(hints_.needsYear ? u",./-" : u",");
}

// Reads the digits after the seconds as a fraction, and returns it in microseconds. The digits 5, 50 and 500000 all
// mean half a second.
int DateReader::readFraction() {
    int microseconds = 0;
    timeParts_ = 4;
    for (std::size_t i = 0; i < 6; ++i)
        microseconds = microseconds * 10 + (i < piece_.text.size() ? piece_.text[i] - u'0' : 0);
    take();
    return microseconds;
}

// Reads a time without marks: 9, 930, 0930 or 093015. After a date in a field that does not show seconds, 11945 is a
// typing error.
std::optional<VX_DATETIME> DateReader::readClockDigits(const Piece& digits) {
    constexpr int withSeconds = 6;
    const bool hidesSeconds = hints_.yearDigits > 0 && hints_.timeDigits < withSeconds;
    if (mode_ == DateTimeMode::datetime && digits.text.size() == 5 && hidesSeconds) return std::nullopt;
    const int value = digits.value();
    timeParts_ = static_cast<int>(digits.text.size() + 1) / 2;
    switch (digits.text.size()) {
        case 1:
        case 2:
            return makeTime(value, 0, 0);
        case 3:
        case 4:
            return makeTime(value / 100, value % 100, 0);
        case 5:
        case 6:
            return makeTime(value / 10000, value / 100 % 100, value % 100);
        default:
            return std::nullopt;
    }
}

std::optional<VX_DATETIME> DateReader::readTime() {
    if (piece_.kind != Piece::number) return std::nullopt;
    const Piece first = piece_;
    int parts[3] = {first.value(), 0, 0}, count = 1, fraction = 0;
    take();
    // Whether a space follows the first number. Then only spaces can separate hours, minutes and seconds. In a field
    // with an edit mask, this makes 8 30 a time, but not 16:53 23:27.
    const bool hasBlanks = piece_.kind == Piece::number;
    while (count < 3 && takeTimeMark(hasBlanks)) {
        if (piece_.kind != Piece::number || piece_.text.size() > 2 || first.text.size() > 2) return std::nullopt;
        parts[count++] = piece_.value();
        take();
    }
    if (count == 3 && (takeTimeMark(hasBlanks) || takeMark(u".,") || takeMark({&region_.decimal, 1}))) {
        if (piece_.kind != Piece::number) return std::nullopt;
        fraction = readFraction();
    }
    timeParts_ = std::max(timeParts_, count);
    const bool isMorning = beginsWith(u"am", piece_.text), isEvening = beginsWith(u"pm", piece_.text);
    const bool hasHalf = piece_.kind == Piece::word && (isMorning || isEvening);
    if (count == 1 && !isTyped_ && (!hasHalf || first.text.size() > 2)) return std::nullopt;
    auto time = count == 1 ? readClockDigits(first) : makeTime(parts[0], parts[1], parts[2], fraction);
    if (!time || !hasHalf) return time;
    if (time->hour < 1 || time->hour > 12) return std::nullopt;
    time->hour = time->hour % 12 + (isEvening ? 12 : 0);
    take();
    return time;
}

// Adds the time that follows the date in the text. If the text ends with the date, the time is midnight, or absent if
// only a date is required. Returns std::nullopt if more text follows although only a date is required, or if that text
// is not clearly a time.
std::optional<VX_DATETIME> withTimeBehind(const VX_DATETIME& date, DateReader& reader, DateTimeMode mode) {
    if (reader.atEnd()) return mode == DateTimeMode::datetime ? joinDateTime(date, *makeTime(0, 0, 0)) : date;
    if (mode == DateTimeMode::date) return std::nullopt;
    reader.skipJoint();
    if (reader.hasHourIn(date.year + 1900)) return std::nullopt;
    const auto time = reader.readTime();
    return time && reader.atEnd() ? std::optional(joinDateTime(date, *time)) : std::nullopt;
}

// The date formats of the region. They can contain other words than names of months, as in "5.03.25 г."
const std::vector<PreparedFormat>& regionalFormats() {
    thread_local const RegionalSettings* region = nullptr;
    thread_local std::vector<PreparedFormat> formats;
    if (const RegionalSettings* now = &regionalSettings(); std::exchange(region, now) != now) {
        formats.clear();
        for (const std::u16string& format : {now->shortDate, now->longDate})
            if (auto prepared = parseFormat(format, FormatKind::date)) formats.push_back(*std::move(prepared));
    }
    return formats;
}

std::optional<VX_DATETIME> readAsWrittenHere(std::u16string_view text, DateTimeMode mode, const VX_DATETIME* before) {
    for (const PreparedFormat& format : regionalFormats()) {
        std::u16string_view rest = text;
        const auto date = readDateTime(rest, format.value.codes, *format.names, before);
        const DateHints none;
        DateReader reader(rest, mode, false, none);
        if (const auto value = date ? withTimeBehind(*date, reader, mode) : std::nullopt) return value;
    }
    return std::nullopt;
}

std::optional<VX_DATETIME> readWhole(std::u16string_view text, DateTimeMode mode, bool guesses,
                                     const DateHints& hints) {
    DateReader reader(text, mode, guesses, hints);
    if (mode == DateTimeMode::time) {
        const auto time = reader.readTime();
        return reader.atEnd() ? time : std::nullopt;
    }
    const auto date = reader.readDate();
    if (const auto value = date ? withTimeBehind(*date, reader, mode) : std::nullopt) return value;
    const bool isRefused = hints.yearDigits > 0 && !date && reader.hasWholeDate();
    return isRefused ? std::nullopt : readAsWrittenHere(text, mode, hints.before);
}

std::size_t digitsInFront(std::u16string_view text) {
    return static_cast<std::size_t>(std::ranges::find_if_not(text, isDigit) - text.begin());
}

}  // namespace

bool isCorrection(std::u16string_view before, std::u16string_view text) {
    text = trimmed(text);
    if (text.size() < before.size() && before.starts_with(text)) return true;
    int differences = 0;
    while (!before.empty() && !text.empty()) {
        const std::size_t was = digitsInFront(before), is = digitsInFront(text);
        if ((was == 0) != (is == 0) || (was == 0 && before[0] != text[0])) return false;
        differences += before.substr(0, was) != text.substr(0, is);
        before.remove_prefix(std::max<std::size_t>(was, 1));
        text.remove_prefix(std::max<std::size_t>(is, 1));
    }
    return before.empty() && text.empty() && differences == 1;
}

std::optional<VX_DATETIME> parseDateTime(std::u16string_view text, DateTimeMode mode, const DateHints& hints) {
    return text.size() > longestText ? std::nullopt : readWhole(text, mode, false, hints);
}

std::optional<VX_DATETIME> parseDateTimeLeniently(std::u16string_view text, DateTimeMode mode, const DateHints& hints) {
    if (text.size() > longestText) return std::nullopt;
    if (const auto value = readWhole(text, mode, true, hints)) return value;
    if (mode == DateTimeMode::datetime) return std::nullopt;

    // Other programs write a date with a time even if only one of them is meant. So if a time is required, ignore the
    // date before it. If a date is required, ignore midnight after it, but refuse any other time.
    const auto both = readWhole(text, DateTimeMode::datetime, false, hints);
    if (!both) return std::nullopt;
    if (mode == DateTimeMode::time) {
        // 10 15 20 is a date, not a time.
        const bool isDateAlone = readWhole(text, DateTimeMode::date, false, hints).has_value();
        return isDateAlone ? std::nullopt : std::optional(timeOf(*both));
    }
    return compareTimes(*both, *makeTime(0, 0, 0)) == 0 ? std::optional(dateOf(*both)) : std::nullopt;
}

bool isRefusedDate(std::u16string_view text, const DateHints& hints) {
    DateReader reader(text.substr(0, longestText), DateTimeMode::datetime, false, hints);
    return !reader.readDate() && reader.hasWholeDate();
}

int timePartsIn(std::u16string_view text, DateTimeMode mode, const DateHints& hints) {
    DateReader reader(text.substr(0, longestText), mode, true, hints);
    if (mode == DateTimeMode::date) return 0;
    if (mode == DateTimeMode::datetime) {
        reader.readDate();
        reader.skipJoint();
    }
    reader.readTime();
    return reader.timeParts();
}
