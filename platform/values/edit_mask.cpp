#include "platform/values/edit_mask.h"

#include "platform/text/surrogates.h"
#include "platform/text/unicode.h"
#include "platform/values/date_time.h"
#include "platform/values/decimal.h"
#include "platform/values/mask_rules.h"
#include "platform/values/number_text.h"

#include <algorithm>

namespace {

const RulesPointer& anyText() {
    static const RulesPointer rules = textRules({});
    return rules;
}

RulesPointer rulesOf(std::u16string_view mask, FormatKind kind) {
    if (kind == FormatKind::text) return trimmed(mask).empty() ? anyText() : textRules(mask);
    return kind == FormatKind::number ? numberRules(mask) : dateRules(mask, kind);
}

// Whether the mask shows what was typed, perhaps with more text after it. Different spaces and apostrophes between
// thousands count as equal.
bool beginsLike(std::u16string_view shown, std::u16string_view typed) {
    return typed.size() <= shown.size() && std::equal(typed.begin(), typed.end(), shown.begin(), isThousandsSign);
}

int positionAt(const std::vector<int>& places, int place) {
    const auto found = std::ranges::lower_bound(places, place);
    return std::min(static_cast<int>(found - places.begin()), static_cast<int>(places.size()) - 1);
}

}  // namespace

MaskEditor::MaskEditor() { setMask({}, FormatKind::text); }

bool MaskEditor::setMask(std::u16string_view mask, FormatKind kind) {
    const RulesPointer rules = rulesOf(mask, kind);
    if (!rules) return false;
    const Text before = rules_ ? value() : Text();
    maskRules_ = rules;
    mask_ = mask;
    kind_ = kind;
    useRules(before);
    return true;
}

void MaskEditor::setOptions(MaskOptions options) {
    const Text before = value();
    options_ = std::move(options);
    useRules(before);
}

bool MaskEditor::goOnFrom(const MaskEditor& other) {
    std::u16string typed;
    int caret = other.caret_;
    if (mask_ == other.mask_ && kind_ == other.kind_ && options_.choices.size() == other.options_.choices.size()) {
        typed_ = other.typed_;
        typedBefore_ = other.typedBefore_;
        canUndo_ = other.canUndo_;
        isUndone_ = other.isUndone_;
        refresh();
        selectAs(other);
        return true;
    }
    if (other.typed_.plain && !other.isComplete() && !hasChoices()) {
        std::u16string masked = typed_.masked;
        rules_->clear(masked);
        change({.masked = std::move(masked), .plain = other.typed_.plain, .withoutKey = {}}, 0);
        selectAs(other);
        return true;
    }
    const bool isMasked = !other.typed_.plain && other.anchor_ == other.caret_;
    if (isMasked && rules_->goOnFrom(*other.rules_, other.typed_.masked, typed, caret)) {
        if (!other.isComplete()) changeMasked(std::move(typed), caret);
        anchor_ = caret_ = caret;
        return true;
    }
    selectAs(other);
    return other.isComplete();
}

void MaskEditor::selectAs(const MaskEditor& other) {
    const int last = lastPosition(), before = other.lastPosition();
    if (before > 0 && std::abs(other.anchor_ - other.caret_) == before) return enter();
    // If a number now has more or fewer digits, keep the distance of the caret from the end. With another mask, keep
    // its distance from the start.
    const int by = mask_ == other.mask_ ? last - before : 0;
    anchor_ = std::clamp(other.anchor_ + by, 0, last);
    caret_ = std::clamp(other.caret_ + by, 0, last);
}

void MaskEditor::useRules(const Text& value) {
    rules_ = options_.choices.empty() ? maskRules_ : choiceRules(options_.choices);
    const bool hadChanged = canUndo_;
    setText(value);
    canUndo_ = hadChanged;
}

void MaskEditor::setNull() { setText({}); }

void MaskEditor::setText(std::u16string_view value) {
    Typed typed;
    if (!rules_->put(value, typed.masked) && kind_ == FormatKind::text && !hasChoices()) return showWhole(value);
    typed_ = typedBefore_ = std::move(typed);
    canUndo_ = false;
    refresh();
    anchor_ = caret_ = 0;
    erasedTo_ = -1;
}

void MaskEditor::showWhole(std::u16string_view text) {
    setNull();
    typed_.plain = typed_.withoutKey = text;
    typed_.isValue = true;
    typedBefore_ = typed_;
    refresh();
}

void MaskEditor::setNumber(double value) { setText(regionalNumber(plainText(value))); }
void MaskEditor::setDecimal(const VX_DECIMAL& value) { setText(regionalNumber(plainText(value))); }
void MaskEditor::setDateTime(const VX_DATETIME& value) { setText(plainText(value, partsOf(kind_))); }

const MaskRules& MaskEditor::rules() const { return typed_.plain ? *anyText() : *rules_; }

bool MaskEditor::isNull() const { return !typed_.plain && rules_->isNull(typed_.masked); }
bool MaskEditor::isComplete() const { return isNull() || wholeValue(); }

std::optional<std::u16string> MaskEditor::wholeValue() const {
    if (isNull() || (typed_.isValue && typed_.plain == typed_.withoutKey)) return std::nullopt;
    std::u16string masked = typed_.masked;
    return typed_.plain && !readPlain(masked) ? std::nullopt : rules_->valueOf(masked);
}

bool MaskEditor::readPlain(std::u16string& masked) const {
    const bool hasLostThousands = kind_ == FormatKind::number && leavesPoint(typed_.corrected, *typed_.plain);
    return !hasLostThousands && rules_->read(*typed_.plain, masked);
}

std::optional<double> MaskEditor::number() const {
    const auto value = wholeValue();
    return value ? parseNumber(*value, NumberForm::neutral) : std::nullopt;
}

std::optional<VX_DECIMAL> MaskEditor::decimal(int scale) const {
    const auto value = wholeValue();
    return value ? parseDecimal(*value, scale, NumberForm::neutral) : std::nullopt;
}

std::optional<VX_DATETIME> MaskEditor::dateTime() const {
    const auto value = wholeValue();
    return value ? parseDateTime(*value, partsOf(kind_)) : std::nullopt;
}

Text MaskEditor::value() const {
    if (isNull()) return {};
    const auto value = wholeValue();
    if (!value) return Text(text_);
    return Text(kind_ == FormatKind::number ? regionalNumber(*value) : *value);
}

// Whether the user has selected all digits of a number. The selection then includes the sign and the fixed text around
// the number.
bool MaskEditor::marksNumber() const { return kind_ == FormatKind::number && !typed_.plain && coversAll(); }

int MaskEditor::selectionStart() const { return marksNumber() ? 0 : places_[std::min(anchor_, caret_)]; }

// Returns the end of the selection. Fixed text after the last selected character is not part of it, unless all digits
// of a number are selected. A choice is always selected as a whole.
int MaskEditor::selectionEnd() const {
    const int end = std::max(anchor_, caret_);
    if (marksNumber()) return static_cast<int>(text_.size());
    if (anchor_ == caret_ || end == lastPosition()) return places_[end];
    return std::max(places_[end - 1] + 1, selectionStart());
}

// Returns the text to copy. If the whole value is selected, the sign and the fixed text around it are copied, too. But
// if the last places of the mask are empty, nothing after the last typed character is copied, even if the user has
// selected it.
std::u16string MaskEditor::selectedText() const {
    if (isNull()) return {};
    const int last = lastReached();
    const bool coversAll = this->coversAll() && last > 0, isFull = last == 0 || last == lastPosition();
    const int start = coversAll ? 0 : selectionStart();
    const int shown = isFull ? static_cast<int>(text_.size()) : places_[last - 1] + 1;
    const int end = coversAll ? shown : std::min(selectionEnd(), shown);
    return start < end ? text_.substr(start, end - start) : std::u16string();
}

void MaskEditor::select(int start, int end) {
    const auto position = [&](int place) { return place < 0 ? lastPosition() : positionAt(places_, place); };
    erasedTo_ = -1;
    anchor_ = position(start);
    caret_ = position(end);
    if (anchor_ == caret_) anchor_ = caret_ = std::min(caret_, lastReached());
}

void MaskEditor::enter() {
    anchor_ = 0;
    caret_ = lastPosition();
}

// Returns the last position to which a click or a key such as End can move the caret. In a mask for texts or dates,
// this is the position after the last place that is filled, because places are filled one after another. A number has
// no empty places.
int MaskEditor::lastReached() const {
    return typed_.plain || kind_ == FormatKind::number ? lastPosition()
                                                       : std::min(rules_->end(typed_.masked), lastPosition());
}

// Whether the position is between the two units of a surrogate pair. The caret skips such a position, and a pair is
// only deleted as a whole.
bool MaskEditor::splitsPair(int position) const {
    const int place = places_[position];
    return place > 0 && isSurrogatePair(text_, static_cast<std::size_t>(place) - 1);
}

bool MaskEditor::coversAll() const {
    return anchor_ != caret_ && std::min(anchor_, caret_) == 0 && std::max(anchor_, caret_) >= lastReached();
}

MaskAnswer MaskEditor::type(char16_t character) {
    if (options_.readOnly || character < u' ') return MaskAnswer::refused;
    if (typed_.plain) {
        insertFreely({&character, 1});
        return MaskAnswer::done;
    }
    std::u16string masked = typed_.masked;
    int caret = std::min(anchor_, caret_);
    if (coversAll())
        rules_->clear(masked);
    else if (anchor_ != caret_)
        caret = rules_->erase(masked, caret, std::max(anchor_, caret_));
    else if (hasMoved_)
        rules_->endDate(masked, caret);
    const MaskAnswer answer = rules_->type(masked, caret, character);
    if (answer != MaskAnswer::refused) {
        changeMasked(std::move(masked), caret);
        return answer == MaskAnswer::full && !options_.skipWhenFull ? MaskAnswer::done : answer;
    }
    if (hasChoices()) return answer;
    const auto [before, behind] = rules_->plain(masked, caret);
    change({.masked = std::move(masked),
            .caret = caret,
            .plain = before + character + behind,
            .withoutKey = before + behind},
           static_cast<int>(before.size()) + 1);
    return MaskAnswer::done;
}

MaskAnswer MaskEditor::choose(std::u16string_view word) {
    std::u16string masked = typed_.masked;
    if (options_.readOnly || !rules_->choose(masked, word)) return MaskAnswer::refused;
    changeMasked(std::move(masked), 1);
    return options_.skipWhenFull ? MaskAnswer::full : MaskAnswer::done;
}

MaskAnswer MaskEditor::backspace() {
    if (anchor_ != caret_) return erase();
    if (options_.readOnly) return MaskAnswer::refused;
    if (caret_ > 0) return eraseRange(caret_ - rules().lengthOfLastKey(content(), caret_), caret_);
    std::u16string masked = typed_.masked;
    if (typed_.plain || !rules_->dropSign(masked))
        return options_.skipWhenFull ? MaskAnswer::back : MaskAnswer::refused;
    changeMasked(std::move(masked), 0);
    return MaskAnswer::done;
}

// Deletes the selection or the character after the caret. If a 0 or an empty place remains there, the caret stays
// before it, so that another character can be typed. Another erase() then goes on with the next character.
MaskAnswer MaskEditor::erase() {
    if (anchor_ != caret_) return eraseRange(std::min(anchor_, caret_), std::max(anchor_, caret_));
    const int from = caret_, at = std::max(from, erasedTo_), places = lastPosition();
    if (at >= places) return MaskAnswer::refused;
    const std::u16string before = text_;
    const bool wasPlain = typed_.plain.has_value();
    const MaskAnswer answer = eraseRange(at, at + 1);
    // If the text fits the mask again, leave the caret where eraseRange() has put it.
    if (answer == MaskAnswer::refused || wasPlain != typed_.plain.has_value()) return answer;
    anchor_ = caret_ = std::min(from, lastPosition());
    const char16_t there = lastPosition() == places ? text_[places_[at]] : char16_t{};
    if ((isDigit(there) && kind_ == FormatKind::number) || there == shownForEmpty)
        erasedTo_ = at + 1;
    else if (text_ == before)
        anchor_ = caret_ = at + 1;  // a point before decimals cannot be deleted: skip it
    return answer;
}

MaskAnswer MaskEditor::eraseRange(int from, int to) {
    if (options_.readOnly) return MaskAnswer::refused;
    if (splitsPair(from)) --from;
    if (splitsPair(to)) ++to;
    std::u16string content = this->content();
    const int caret = coversAll() ? (rules().clear(content), 0) : rules().erase(content, from, to);
    typed_.plain ? changePlain(std::move(content), caret) : changeMasked(std::move(content), caret);
    return MaskAnswer::done;
}

// Pastes a text. If the field is empty, completely selected or has choices, the text is read as a whole value, in any
// common form. Otherwise its characters are typed one after another, until one does not fit the mask. The rest is
// inserted as it is.
MaskAnswer MaskEditor::paste(std::u16string_view text) {
    if (options_.readOnly || text.empty()) return MaskAnswer::refused;
    if (isNull() || coversAll() || hasChoices()) {
        std::u16string masked = typed_.masked;
        rules_->clear(masked);
        if (rules_->paste(text, masked)) {
            const int end = rules_->end(masked);
            changeMasked(std::move(masked), end);
            return MaskAnswer::done;
        }
        if (hasChoices()) return MaskAnswer::refused;
        change({.masked = std::move(masked), .plain = std::u16string(text), .withoutKey = {}},
               static_cast<int>(text.size()));
        return MaskAnswer::done;
    }
    MaskAnswer answer = MaskAnswer::refused;
    for (; !text.empty() && &rules() != anyText().get(); text.remove_prefix(1))
        if (const MaskAnswer next = type(text[0]); next != MaskAnswer::refused) answer = next;
    if (text.empty()) return answer;
    insertFreely(text);
    return MaskAnswer::done;
}

void MaskEditor::correct(std::u16string_view text) {
    change({.masked = typed_.masked, .plain = std::u16string(text), .withoutKey = {}}, static_cast<int>(text.size()));
}

void MaskEditor::insertFreely(std::u16string_view text) {
    std::u16string content = this->content();
    const int start = std::min(anchor_, caret_), end = std::max(anchor_, caret_);
    content.replace(start, end - start, text);
    const int caret = start + static_cast<int>(text.size());
    typed_.plain ? changePlain(std::move(content), caret) : changeMasked(std::move(content), caret);
}

void MaskEditor::move(MaskMove where, bool selecting) {
    erasedTo_ = -1;
    const bool hasSelection = anchor_ != caret_ && !selecting;
    switch (where) {
        case MaskMove::left:
            caret_ = hasSelection ? std::min(anchor_, caret_) : std::max(caret_ - 1, 0);
            break;
        case MaskMove::right:
            caret_ = hasSelection ? std::max(anchor_, caret_) : caret_ + 1;
            break;
        case MaskMove::home:
            caret_ = 0;
            break;
        case MaskMove::end:
            caret_ = lastPosition();
            break;
    }
    caret_ = std::min(caret_, lastReached());
    if (splitsPair(caret_)) caret_ += where == MaskMove::left ? -1 : 1;
    if (selecting) return;
    anchor_ = caret_;
    hasMoved_ = true;
}

MaskAnswer MaskEditor::spin(int steps) {
    std::u16string masked = typed_.masked;
    if (typed_.plain && !readPlain(masked)) return MaskAnswer::refused;
    if (options_.readOnly || !rules_->spin(masked, typed_.plain ? 0 : caret_, steps, options_))
        return MaskAnswer::refused;
    changeMasked(std::move(masked), caret_);
    return MaskAnswer::done;
}

void MaskEditor::undo() {
    if (!canUndo_) return;
    std::swap(typed_, typedBefore_);
    isUndone_ = !isUndone_;
    refresh();
    anchor_ = caret_ = lastReached();
}

void MaskEditor::changeMasked(std::u16string masked, int caret) { change({.masked = std::move(masked)}, caret); }

// Tries to type a text into the empty mask, character by character. Called for a plain text that the user has changed.
// It may fit even if its brackets, spaces or hyphens are not where the mask has them, as in (212) 5551234.
bool MaskEditor::typeAnew(std::u16string_view text, std::u16string& masked, int& caret) const {
    if (kind_ == FormatKind::number || typed_.isValue) return false;
    std::u16string typed = typed_.masked;
    rules_->clear(typed);
    int place = 0, caretThere = 0;
    for (std::size_t i = 0; i < text.size(); ++i) {
        if (rules_->type(typed, place, text[i]) == MaskAnswer::refused) return false;
        if (static_cast<int>(i) + 1 == caret) caretThere = place;
    }
    masked = std::move(typed);
    caret = caretThere;
    return true;
}

// Replaces the plain text in the field (Typed::plain). Uses the mask again if the new text is empty, if the user has
// removed the character that did not fit, or if the new text fits the mask. Where commas separate thousands, 1,5 does
// not fit, but 1,500 does. In a mask for numbers, the caret must also be at the end of the text.
void MaskEditor::changePlain(std::u16string plain, int caret) {
    std::u16string masked = typed_.masked;
    if (plain == typed_.withoutKey && !typed_.isValue) return changeMasked(std::move(masked), typed_.caret);
    if (plain.empty()) {
        rules_->clear(masked);
        return changeMasked(std::move(masked), 0);
    }
    if (caret == static_cast<int>(plain.size()) && rules_->read(plain, masked))
        if (const MaskView view = rules_->show(masked); beginsLike(view.text, plain))
            return changeMasked(std::move(masked), positionAt(view.places, caret));
    if (typeAnew(plain, masked, caret)) return changeMasked(std::move(masked), caret);
    Typed typed = typed_;
    if (typed.corrected.empty() && !plain.starts_with(*typed.plain)) typed.corrected = *typed.plain;
    typed.plain = std::move(plain);
    change(std::move(typed), caret);
}

// Stores what was typed. The first change also keeps the old state for undo(). After setText() or forgetUndo(), or if
// undo() has taken back the earlier changes, the next change counts as the first one.
void MaskEditor::change(Typed typed, int caret) {
    erasedTo_ = -1;
    hasMoved_ = false;
    if (typed != typed_) {
        if (!canUndo_ || isUndone_) typedBefore_ = typed_;
        canUndo_ = true;
        isUndone_ = false;
        typed_ = std::move(typed);
        refresh();
    }
    anchor_ = caret_ = std::clamp(caret, 0, lastPosition());
}

void MaskEditor::refresh() {
    MaskView view = rules().show(content());
    text_ = std::move(view.text);
    places_ = std::move(view.places);
}
