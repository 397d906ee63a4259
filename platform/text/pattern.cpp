/*
 * Compiles patterns to RE2 expressions and searches texts with them. prepare() has Translation
 * rewrite the pattern in one pass from left to right, as UTF-8, and gives the result to RE2, which
 * can still reject it, for example for the reversed range "[z-a]". During the pass, `at_` is the
 * next unit to read. `isGood_` turns false at an error and ends the loops, and run() then returns
 * std::nullopt.
 */
#include "platform/text/pattern.h"

#include "platform/text/surrogates.h"
#include "platform/text/unicode.h"

#include <re2/re2.h>

#include <string>

// Copies of a Pattern share one const machine, so the expression is compiled only once.
struct Pattern::Machine {
    explicit Machine(const std::string& expression, const RE2::Options& options) : expression(expression, options) {}
    RE2 expression;
};

namespace {

// Translates a pattern into a regular expression of RE2. Characters that are not special in our patterns are escaped.
class Translation {
public:
    explicit Translation(std::u16string_view pattern) : pattern_(pattern) {}

    std::optional<std::string> run() {
        const bool fromStart = accept(u'^');
        if (fromStart) result_ = "\\A";
        while (isGood_ && !atEnd()) {
            // Only a "$" in the last place is an anchor; in "a$b" it is a character. The "$" of
            // "a\$" doesn't get here, because takeCharacter() takes it together with the "\".
            if (at_ + 1 == pattern_.size() && accept(u'$')) {
                result_ += "\\z";
                break;
            }
            translatePart();
        }
        return isGood_ ? std::optional(std::move(result_)) : std::nullopt;
    }

private:
    bool atEnd() const { return at_ == pattern_.size(); }

    bool accept(char16_t unit) {
        if (atEnd() || pattern_[at_] != unit) return false;
        ++at_;
        return true;
    }

    // Translates one character or set, with its repetition.
    void translatePart() {
        if (accept(u'.')) {
            result_ += '.';
        } else if (accept(u'[')) {
            translateSet();
        } else if (isRepetition()) {
            isGood_ = false;
        } else {
            result_ += takeCharacter();
        }
        // Takes at most one repetition. In "a*?" the "?" is left for the next call, which rejects
        // it. RE2 would read "*?" as a lazy repetition.
        if (isGood_ && isRepetition()) result_ += static_cast<char>(pattern_[at_++]);
    }

    bool isRepetition() const {
        return !atEnd() && (pattern_[at_] == u'*' || pattern_[at_] == u'+' || pattern_[at_] == u'?');
    }

    void translateSet() {
        result_ += accept(u'^') ? "[^" : "[";
        if (!atEnd() && pattern_[at_] == u']') isGood_ = false;
        while (isGood_ && !accept(u']')) {
            result_ += takeCharacter();
            // A "-" right before the closing "]" makes no range: "[a-]" has the characters "a" and
            // "-".
            const bool isRange = at_ + 1 < pattern_.size() && pattern_[at_] == u'-' && pattern_[at_ + 1] != u']';
            if (!isRange) continue;
            ++at_;
            result_ += '-';
            result_ += takeCharacter();
        }
        result_ += ']';
    }

    // Takes the next character, and escapes it so that it stands for itself.
    std::string takeCharacter() {
        accept(u'\\');
        if (atEnd()) {
            isGood_ = false;
            return {};
        }
        // A pair is taken whole, so that a repetition after it applies to the character and not to
        // its second half.
        const std::u16string_view character = pattern_.substr(at_, isSurrogatePair(pattern_, at_) ? 2 : 1);
        at_ += character.size();
        return RE2::QuoteMeta(toUtf8(character));
    }

    std::u16string_view pattern_;
    std::size_t at_ = 0;
    std::string result_;
    bool isGood_ = true;
};

}  // namespace

std::optional<Pattern> Pattern::prepare(std::u16string_view pattern) {
    if (pattern.size() > longest) return std::nullopt;
    const std::optional<std::string> expression = Translation(pattern).run();
    if (!expression) return std::nullopt;
    RE2::Options options;
    options.set_log_errors(false);
    options.set_dot_nl(true);
    auto machine = std::make_shared<const Machine>(*expression, options);
    if (!machine->expression.ok()) return std::nullopt;
    return Pattern(std::move(machine));
}

bool Pattern::isIn(std::u16string_view text) const { return RE2::PartialMatch(toUtf8(text), machine_->expression); }
