#include "platform/values/edit_mask.h"

#include "platform/text/unicode.h"
#include "platform/values/date_time.h"
#include "platform/values/decimal.h"
#include "platform/values/mask_rules.h"
#include "platform/values/number_text.h"

#include <algorithm>

namespace {

constexpr std::size_t longestPaste = 10000;

RulesPointer rulesOf(std::u16string_view mask, FormatKind kind) {
    if (kind == FormatKind::text) return textRules(mask);
    return kind == FormatKind::number ? numberRules(mask) : dateRules(mask, kind);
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
        refresh();
        isBehindPoint_ = other.isBehindPoint_;
        selectAs(other);
        return true;
    }
    if (other.anchor_ == other.caret_ && rules_->goOnFrom(*other.rules_, other.typed_, typed, caret)) {
        if (!other.isComplete()) change(std::move(typed), caret);
        anchor_ = caret_ = caret;
        return true;
    }
    selectAs(other);
    return other.isComplete();
}

void MaskEditor::selectAs(const MaskEditor& other) {
    const int last = lastPosition(), before = other.lastPosition();
    if (before > 0 && std::abs(other.anchor_ - other.caret_) == before) return enter();
    // A number that got other digits has as many behind the caret; in another mask the same ones stand before it.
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
    rules_->put(value, typed_);
    typedBefore_ = typed_;
    canUndo_ = isBehindPoint_ = false;
    refresh();
    anchor_ = caret_ = 0;
}

void MaskEditor::setNumber(double value) { setText(regionalNumber(plainText(value))); }
void MaskEditor::setDecimal(const VX_DECIMAL& value) { setText(regionalNumber(plainText(value))); }
void MaskEditor::setDateTime(const VX_DATETIME& value) { setText(plainText(value, partsOf(kind_))); }

bool MaskEditor::isNull() const { return rules_->isNull(typed_); }
bool MaskEditor::isComplete() const { return isNull() || rules_->valueOf(typed_); }

std::optional<double> MaskEditor::number() const {
    const auto value = isNull() ? std::nullopt : rules_->valueOf(typed_);
    return value ? parseNumber(*value, NumberForm::neutral) : std::nullopt;
}

std::optional<VX_DECIMAL> MaskEditor::decimal(int scale) const {
    const auto value = isNull() ? std::nullopt : rules_->valueOf(typed_);
    return value ? parseDecimal(*value, scale, NumberForm::neutral) : std::nullopt;
}

std::optional<VX_DATETIME> MaskEditor::dateTime() const {
    const auto value = isNull() ? std::nullopt : rules_->valueOf(typed_);
    return value ? parseDateTime(*value, partsOf(kind_)) : std::nullopt;
}

Text MaskEditor::value() const {
    if (isNull()) return {};
    const auto value = rules_->valueOf(typed_);
    if (!value) return Text(text_);
    return Text(kind_ == FormatKind::number ? regionalNumber(*value) : *value);
}

int MaskEditor::selectionStart() const { return places_[std::min(anchor_, caret_)]; }

// Fixed text behind the last selected character doesn't belong to it. A choice is one position, however long its text.
int MaskEditor::selectionEnd() const {
    const int end = std::max(anchor_, caret_);
    if (anchor_ == caret_ || end == lastPosition()) return places_[end];
    return std::max(places_[end - 1] + 1, selectionStart());
}

void MaskEditor::select(int start, int end) {
    const auto positionAt = [&](int place) {
        const auto found = std::lower_bound(places_.begin(), places_.end(), place);
        return place < 0 ? lastPosition() : std::min(static_cast<int>(found - places_.begin()), lastPosition());
    };
    anchor_ = positionAt(start);
    caret_ = positionAt(end);
    isBehindPoint_ = false;
}

void MaskEditor::enter() {
    anchor_ = 0;
    caret_ = lastPosition();
    isBehindPoint_ = false;
}

MaskAnswer MaskEditor::type(char16_t character) {
    if (options_.readOnly || (isBehindPoint_ && isDigit(character))) return MaskAnswer::refused;
    std::u16string typed = typed_;
    int caret = std::min(anchor_, caret_);
    if (anchor_ != caret_) caret = rules_->erase(typed, caret, std::max(anchor_, caret_));
    const MaskAnswer answer = rules_->type(typed, caret, character);
    if (answer == MaskAnswer::refused) {
        isBehindPoint_ |= kind_ == FormatKind::number && (character == u'.' || character == regionalSettings().decimal);
        return answer;
    }
    change(std::move(typed), caret);
    return answer == MaskAnswer::full && !options_.skipWhenFull ? MaskAnswer::done : answer;
}

MaskAnswer MaskEditor::backspace() {
    if (anchor_ != caret_) return erase();
    if (options_.readOnly) return MaskAnswer::refused;
    if (caret_ == 0) return options_.skipWhenFull ? MaskAnswer::back : MaskAnswer::refused;
    return eraseRange(caret_ - 1, caret_);
}

MaskAnswer MaskEditor::erase() {
    if (anchor_ != caret_) return eraseRange(std::min(anchor_, caret_), std::max(anchor_, caret_));
    return caret_ == lastPosition() ? MaskAnswer::refused : eraseRange(caret_, caret_ + 1);
}

MaskAnswer MaskEditor::eraseRange(int from, int to) {
    if (options_.readOnly) return MaskAnswer::refused;
    std::u16string typed = typed_;
    const int caret = rules_->erase(typed, from, to);
    change(std::move(typed), caret);
    isBehindPoint_ = false;
    return MaskAnswer::done;
}

// A whole value replaces the old one, whatever its form; anything else is typed.
MaskAnswer MaskEditor::paste(std::u16string_view text) {
    if (options_.readOnly || text.empty()) return MaskAnswer::refused;
    text = text.substr(0, longestPaste);
    const bool replacesAll = isNull() || std::abs(anchor_ - caret_) == lastPosition();
    std::u16string typed;
    if (replacesAll && rules_->paste(text, typed)) {
        change(std::move(typed), 0);
        anchor_ = caret_ = lastPosition();
        return MaskAnswer::done;
    }
    MaskAnswer answer = MaskAnswer::refused;
    for (const char16_t character : text) {
        const MaskAnswer next = type(character);
        if (next == MaskAnswer::refused) break;
        answer = next;
    }
    return answer;
}

void MaskEditor::move(MaskMove where, bool selecting) {
    isBehindPoint_ = false;
    const bool hasSelection = anchor_ != caret_ && !selecting;
    switch (where) {
        case MaskMove::left:
            caret_ = hasSelection ? std::min(anchor_, caret_) : std::max(caret_ - 1, 0);
            break;
        case MaskMove::right:
            caret_ = hasSelection ? std::max(anchor_, caret_) : std::min(caret_ + 1, lastPosition());
            break;
        case MaskMove::home:
            caret_ = 0;
            break;
        case MaskMove::end:
            caret_ = lastPosition();
            break;
    }
    if (!selecting) anchor_ = caret_;
}

MaskAnswer MaskEditor::spin(int steps) {
    std::u16string typed = typed_;
    if (options_.readOnly || !rules_->spin(typed, caret_, steps, options_)) return MaskAnswer::refused;
    change(std::move(typed), caret_);
    return MaskAnswer::done;
}

void MaskEditor::undo() {
    if (!canUndo_) return;
    std::swap(typed_, typedBefore_);
    refresh();
    anchor_ = caret_ = lastPosition();
}

// Undoing takes back everything since the value was set.
void MaskEditor::change(std::u16string typed, int caret) {
    if (typed != typed_) {
        if (!canUndo_) typedBefore_ = typed_;
        canUndo_ = true;
        typed_ = std::move(typed);
        refresh();
    }
    anchor_ = caret_ = std::clamp(caret, 0, lastPosition());
}

void MaskEditor::refresh() {
    MaskView view = rules_->show(typed_);
    text_ = std::move(view.text);
    places_ = std::move(view.places);
}
