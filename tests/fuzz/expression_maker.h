// Makes random expressions whose types fit together. Random texts hardly ever compile, so with them a fuzz test would
// not get far. The expressions use the columns of tests/expr/report.h.
#pragma once

#include "engine/expr/functions.h"
#include "engine/expr/node.h"
#include "platform/text/unicode.h"
#include "tests/platform/values/format_cases.h"
#include "tests/platform/values/parsing_cases.h"

#include <cstring>
#include <random>
#include <string>

// libFuzzer supplies this function at link time. mutateWithExpressions uses it for ordinary
// changes of the bytes.
extern "C" std::size_t LLVMFuzzerMutate(std::uint8_t* data, std::size_t size, std::size_t maxSize);

// Builds an expression from the outside in. `of` picks a pattern for the wanted type, and `filled`
// and `call` ask `of` again for each gap with a depth that is one less. At depth 0 the leaves take
// over. All choices come from one generator, so the same seed and the same calls give the same
// text.
class ExpressionMaker {
public:
    explicit ExpressionMaker(unsigned seed) : random_(seed) {}

    // The type is chosen first, each of the five with the same chance. Further shapes for one type
    // therefore do not make that type more frequent here.
    std::string any(int depth = 3) { return of("ntdhb"[random(5)], depth); }

    // `below` must not be 0, because it is the divisor. The result is at most below - 1.
    std::size_t random(std::size_t below) { return random_() % below; }

private:
    // `yields` is the type of the result: n for a number, t for a text, d for a date, h for a time, b for a condition.
    // In `text`, $ and one of these letters are replaced by a random expression of this type, and $a by one of any
    // type.
    struct Shape {
        char yields;
        const char* text;
    };
    // Used when the depth is used up. Only isnull($a) has a gap, which is filled at depth -1,
    // again from the leaves. The recursion still ends, because another isnull follows with a
    // chance of only 1 in 15: 1 in 5 for a condition, then 1 in 3 for this leaf. Each of the five
    // types needs an entry here and in `shapes`, or `chosen` would not return.
    static constexpr Shape leaves[] = {
        {'n', "x"},          {'n', "y[-1]"},      {'n', "1.5"},    {'n', "limit"},      {'n', "#1.original"},
        {'n', "total"},      {'n', "-2"},         {'n', "1e300"},  {'n', "0"},          {'t', "name"},
        {'t', "'Ann Lee '"}, {'t', "full_name"},  {'t', "region"}, {'t', "'%n_'"},      {'t', "'2007-01-31 10:20'"},
        {'t', "''"},         {'t', "'#,##0.00'"}, {'d', "hired"},  {'d', "stamp"},      {'d', "2007-01-31"},
        {'d', "today()"},    {'d', "since"},      {'h', "start"},  {'h', "10:20:30"},   {'h', "now()"},
        {'d', "hired[1]"},   {'b', "isrownew()"}, {'b', "x > 1"},  {'b', "isnull($a)"},
    };
    static constexpr Shape shapes[] = {
        {'n', "$n + $n - $n"},
        {'n', "($n * $n)"},
        {'n', "$n / ($n)"},
        {'n', "($n) ^ $n"},
        {'n', "-($n)"},
        {'n', "case($a when $a, $a then $n when is > $a then $n when $a to $a then $n else $n)"},
        {'n', "sum($n for group 1 distinct $a)"},
        {'n', "count($a for all)"},
        {'n', "percent($n for group 2)"},
        {'n', "cumulativepercent($n)"},
        {'n', "discount($n)"},
        {'n', "crosstabsum(1, 2, 'a')"},
        {'t', "$t + $a"},
        {'t', "string($a, $t)"},
        {'t', "lookupdisplay(name)"},
        {'t', "case($a when $a then $t else $t)"},
        {'t', "if($b, $t, $t)"},
        {'t', "case($t when $t to $t, is < $t then $t else $t)"},
        {'t', "case($d when $d to $d, is > $d then $t when $d then $t)"},
        {'n', "case($h when $h to $h, $h then $n when is <> $h then $n)"},
        {'d', "date($n, $n, $n)"},
        {'d', "datetime($d, $h)"},
        {'d', "datetime($t)"},
        {'d', "date($t)"},
        {'d', "if($b, $d, $d)"},
        {'d', "max($d for page)"},
        {'h', "time($t)"},
        {'h', "time(stamp)"},
        {'h', "case($a when is < $a then $h else $h)"},
        {'h', "small($h, $n, 1 for all distinct $a)"},
        {'b', "$n <= $n"},
        {'b', "$t <> $t"},
        {'b', "$d >= $d"},
        {'b', "$h = $h"},
        {'b', "($t like $t escape '!')"},
        {'b', "$n in ($n, $n)"},
        {'b', "$t not in ($t, $t)"},
        {'b', "$d in ($d)"},
        {'b', "$h in ($h, $h)"},
        {'b', "$d between $d and $d"},
        {'b', "$h between $h and $h"},
        {'b', "($t between $t and $t)"},
        {'b', "(not $b and $b or $b)"},
    };

    // At depth 0 or less, a text is a known text in one of three cases, otherwise a leaf is used.
    // Above that, a function call and a shape are equally likely.
    std::string of(char type, int depth) {
        if (type == 'a') return any(depth);
        if (depth <= 0) return type == 't' && random(3) == 0 ? knownText() : filled(chosen(leaves, type), 0);
        return random(2) == 0 ? call(type, depth) : filled(chosen(shapes, type), depth);
    }

    // Returns a display format, or a text that can be read as a date or a number.
    std::string knownText() {
        const char16_t* text = u"";
        // Two of the five numbers reach the default, so texts of dates are twice as frequent as
        // each other kind.
        switch (random(5)) {
            case 0:
                text = numberTextCases[random(std::size(numberTextCases))].text;
                break;
            case 1:
                text = numberFormatCases[random(std::size(numberFormatCases))].format;
                break;
            case 2:
                text = dateFormatCases[random(std::size(dateFormatCases))].format;
                break;
            default:
                text = dateTextCases[random(std::size(dateTextCases))].text;
        }
        std::string quoted = "'";
        // Quotes and tildes get a tilde before them, or a quote would end the literal early: a'b
        // becomes 'a~'b'. Working on single bytes is enough, since no byte of a longer UTF-8
        // sequence equals either character.
        for (const char c : toUtf8(text)) (quoted += c == '\'' || c == '~' ? "~" : "") += c;
        return quoted + "'";
    }

    // Draws from the whole table until the type fits, so all entries of one type are equally
    // likely. It would loop for ever for a type without an entry.
    template <std::size_t count>
    const char* chosen(const Shape (&from)[count], char type) {
        const Shape* shape = nullptr;
        while (!shape || shape->yields != type) shape = &from[random(count)];
        return shape->text;
    }

    std::string filled(const char* shape, int depth) {
        std::string text;
        // The inner ++shape steps onto the letter and the loop steps past it, so every $ must be
        // followed by a letter. At depth 2, "$n <= $n" becomes two numbers of depth 1 with " <= "
        // between them.
        for (; *shape; ++shape) text += *shape == '$' ? of(*++shape, depth - 1) : std::string(1, *shape);
        return text;
    }

    // Draws functions until one can give the wanted type, then writes its arguments up to the
    // first Argument::none.
    std::string call(char type, int depth) {
        const ExprFunction* function = nullptr;
        while (!function || !yields(*function, type)) function = &exprFunctions()[random(exprFunctions().size())];
        std::string text = toUtf8(function->name) + "(";
        for (std::size_t i = 0; i < function->arguments.size() && function->arguments[i] != Argument::none; ++i) {
            // Required arguments are always written. Each optional one is dropped with a chance of
            // one half, and all later ones with it. With one required argument of three, half of
            // the calls have one argument, a quarter two and a quarter three.
            if (static_cast<int>(i) >= function->required && random(2) == 0) break;
            // The value of the Argument is the index of its letter, so value 2 asks for a number.
            // The letters must follow the order of that enumeration and change together with it.
            text += (i ? ", " : "") + of("atnbdhad"[static_cast<int>(function->arguments[i])], depth - 1);
        }
        return text + ")";
    }

    static bool yields(const ExprFunction& function, char type) {
        const ResultType wanted = type == 'n'   ? ResultType::number
                                  : type == 't' ? ResultType::text
                                  : type == 'd' ? ResultType::date
                                  : type == 'h' ? ResultType::time
                                                : ResultType::boolean;
        // The kind that the function offers for the wanted type may have a different result, so
        // its own result type decides.
        return factsOf(function.kinds.of(wanted))->result == wanted;
    }

    std::minstd_rand random_;
};

// Sometimes inserts a random expression into the input, or replaces the input by it. The first `fixed` bytes stay.
inline std::size_t mutateWithExpressions(std::uint8_t* data, std::size_t size, std::size_t maxSize, unsigned seed,
                                         std::size_t fixed) {
    ExpressionMaker maker(seed);
    if (maker.random(3) != 0) return LLVMFuzzerMutate(data, size, maxSize);
    // The depth is 0 to 3, so the insertions range from a single leaf to nested calls.
    const std::string made = maker.any(static_cast<int>(maker.random(4)));
    const bool startsAnew = size < fixed || maker.random(2) == 0;
    const std::size_t kept = startsAnew ? fixed : size;
    // This must come before the first write, because the buffer holds only maxSize bytes.
    if (kept + made.size() > maxSize) return LLVMFuzzerMutate(data, size, maxSize);
    // An input that is too short has no complete beginning to keep, so these bytes get a value
    // from the seed.
    if (size < fixed) std::memset(data, static_cast<int>(seed & 0xFF), fixed);
    // Any place from the end of the fixed bytes to the end of the input is possible. With 1 fixed
    // byte and 5 kept ones, it is 1 to 5, where 5 appends. A new start leaves only one place, so
    // nothing is moved and the old text is dropped.
    const std::size_t at = fixed + maker.random(kept - fixed + 1);
    // The tail moves first, since the copy below overwrites its old place. The ranges can overlap,
    // hence memmove.
    std::memmove(data + at + made.size(), data + at, kept - at);
    std::memcpy(data + at, made.data(), made.size());
    return kept + made.size();
}
