#include "platform/richtext/editor_state.h"
#include "platform/text/unicode.h"

#include <algorithm>

namespace {

constexpr std::size_t maxSteps = 1000;

// Returns the step from one state of a document to the next. The step has the paragraphs from the first to the last one
// that was replaced. All others are the same objects in both states.
ChangeStep stepBetween(const Document& before, const Document& after) {
    const std::vector<ParagraphRef>&old = before.paragraphs(), &now = after.paragraphs();
    const auto [oldFirst, nowFirst] = std::ranges::mismatch(old, now);
    auto oldLast = old.end(), nowLast = now.end();
    while (oldLast != oldFirst && nowLast != nowFirst && oldLast[-1] == nowLast[-1]) --oldLast, --nowLast;
    return {
        .first = static_cast<int>(oldFirst - old.begin()), .before = {oldFirst, oldLast}, .after = {nowFirst, nowLast}};
}

bool continues(const ChangeStep& last, const ChangeStep& next) {
    const bool isTyping = next.kind == ChangeKind::typed || next.kind == ChangeKind::deleted;
    return isTyping && last.kind == next.kind && last.part == next.part && last.first == next.first &&
           last.caretAfter == next.caretBefore && last.after.size() == 1 && next.before.size() == 1 &&
           next.after.size() == 1;
}

}  // namespace

Text DocumentOwner::textToEdit(std::u16string_view field) { return lookOf(field, {}).text; }

// The state

void DocumentEditor::State::layOut(bool withFields) {
    const DocumentFormat format = {.paper = paper,
                                   .hasHeaderAndFooter = options.headerAndFooter,
                                   .breaksLines = options.wordWrap,
                                   .showsFieldNames = options.fieldNames,
                                   .edited = isPreview ? DocumentPart::body : part};
    pages.layOut(texts, format, withFields);
    updateBars();
    invalidate(window);
}

DocumentRange DocumentEditor::State::selectedRange() const {
    const auto [start, end] = std::minmax(anchor.place, caret.place);
    return {start, end};
}

bool DocumentEditor::State::mayChangeText(ChangeKind kind) {
    return canChangeText() && (kind == ChangeKind::looks || leaveField()) && owner && owner->mayChange(part) && owner;
}

void DocumentEditor::State::tellChange() {
    layOut(false);
    showCaret();
    tellCurrentField();
    if (owner) owner->textChanged(part);
}

void DocumentEditor::State::change(ChangeKind kind, const std::function<ShownPlace(Document&)>& make) {
    if (!mayChangeText(kind)) return;
    const Document before = text();
    const ShownPlace anchorBefore = anchor, caretBefore = caret;
    caret = make(text());
    ChangeStep step = stepBetween(before, text());
    step.part = part;
    step.anchorBefore = anchorBefore;
    step.caretBefore = caretBefore;
    step.caretAfter = caret;
    step.kind = kind;
    redoSteps.clear();
    if (mergesTyping && !undoSteps.empty() && continues(undoSteps.back(), step)) {
        undoSteps.back().after = step.after;
        undoSteps.back().caretAfter = caret;
    } else {
        undoSteps.push_back(std::move(step));
        if (undoSteps.size() > maxSteps) undoSteps.erase(undoSteps.begin());
    }
    mergesTyping = true;
    column.reset();
    tellChange();
}

void DocumentEditor::State::replace(const Document& by, ChangeKind kind) {
    change(kind, [&](Document& document) {
        const ShownPlace end = {document.replace(selectedRange(), by)};
        anchor = end;
        return end;
    });
}

void DocumentEditor::State::step(std::vector<ChangeStep>& from, std::vector<ChangeStep>& to, bool back) {
    // mayChangeText() calls DocumentOwner::mayChange(). If the owner sets another text there, the steps of the old text
    // are removed, so `from` can be empty afterwards.
    if (from.empty() || !mayChangeText() || from.empty()) return;
    ChangeStep step = std::move(from.back());
    from.pop_back();
    part = step.part;
    const std::vector<ParagraphRef>&old = back ? step.after : step.before, &wanted = back ? step.before : step.after;
    text().replaceParagraphs(step.first, static_cast<int>(old.size()), wanted);
    goBackTo(back ? step.anchorBefore : step.caretAfter, back ? step.caretBefore : step.caretAfter);
    to.push_back(std::move(step));
    mergesTyping = false;
    tellChange();
}

// Sets selection and caret after undo or redo. If the caret was in a field, the user types in that field again. If the
// field no longer accepts typing, `isClosed` keeps keys from changing the text, because they were meant for the field.
void DocumentEditor::State::goBackTo(const ShownPlace& newAnchor, const ShownPlace& newCaret) {
    anchor = newAnchor;
    caret = newCaret;
    if (!caret.isInField) return;
    startTyping(caret.place);
    if (!typed) closeText(caret.place);
}

// Changes the style of the selected text, or, if nothing is selected, of the text that is typed next. While the user is
// typing in a field, changes the style of the whole field.
void DocumentEditor::State::changeCharacterStyle(const std::function<void(CharacterStyle&)>& how) {
    if (!canChangeText()) return;
    if (!typed && selectedRange().empty()) {
        CharacterStyle style = letters();
        how(style);
        nextLetters = style;
        return invalidate(window);
    }
    changeLooks([&](Document& document) {
        const DocumentPlace field = caret.place;
        document.changeCharacterStyle(
            typed ? DocumentRange{field, {field.paragraph, field.character + 1}} : selectedRange(), how);
    });
}

// Changes formats, and leaves caret and selection as they are. Undo first takes back the steps within a field. So drop
// these steps: otherwise the next undo would not take back this change.
void DocumentEditor::State::changeLooks(const std::function<void(Document&)>& how) {
    change(ChangeKind::looks, [&](Document& document) {
        how(document);
        if (typed) typed->undo.clear(), typed->redo.clear();
        return caret;
    });
}

bool DocumentEditor::State::goToPart(DocumentPart other, int onPage) {
    if (part == other) return true;
    if (!leaveField() || !owner) return false;
    part = other;
    page = onPage;
    anchor = caret = {};
    layOut(false);
    return moveTo({});
}

void DocumentEditor::State::changeParagraphs(const std::function<void(ParagraphStyle&)>& how) {
    changeLooks([&](Document& document) {
        const DocumentRange range = selectedRange();
        document.changeParagraphs(range.start.paragraph, range.end.paragraph, how);
    });
}

CharacterStyle DocumentEditor::State::letters() const {
    if (nextLetters) return *nextLetters;
    DocumentPlace place = selectedRange().start;
    // Take the style of the field, or of the first selected character.
    if (typed || !selectedRange().empty()) ++place.character;
    return texts[part].characterStyleAt(texts[part].nearest(place));
}

// Finds a place for the caret after another text was set. If the new text has the field in which the user is typing,
// typing goes on there. Otherwise the caret goes to the start of the text.
void DocumentEditor::State::findPlaceAgain() {
    mergesTyping = false;
    const auto field = typed ? findField(text(), typed->name) : std::nullopt;
    if (field) {
        typed->place = anchor.place = caret.place = *field;
    } else if (typed) {
        typed.reset();
        closeText({});
    } else {
        anchor = caret = {};
    }
}

// The public functions

DocumentEditor::DocumentEditor(WindowHandle window, DocumentOwner& owner)
    : state_(std::make_shared<State>(window, owner)) {
    state_->layOut(true);
}

DocumentEditor::~DocumentEditor() {
    state_->owner = nullptr;
    state_->choices.close();
}

const DocumentTexts& DocumentEditor::texts() const { return state_->texts; }

void DocumentEditor::setText(DocumentPart part, Document text) {
    const auto state = state_;
    state->texts[part] = std::move(text);
    for (auto* steps : {&state->undoSteps, &state->redoSteps})
        std::erase_if(*steps, [&](const ChangeStep& step) { return step.part == part; });
    if (state->part == part) state->findPlaceAgain();
    state->layOut(true);
    state->tellCurrentField();
}

const EditorOptions& DocumentEditor::options() const { return state_->options; }
void DocumentEditor::setOptions(const EditorOptions& options) {
    const auto state = state_;
    if (options.fieldNames) {
        const bool wasTyping = state->typed.has_value();
        state->endTyping();
        if (wasTyping) state->isClosed = true;
    }
    state->options = options;
    state->layOut(true);
}
void DocumentEditor::setPaper(const DocumentPaper& paper) {
    state_->paper = paper;
    state_->layOut(false);
}
void DocumentEditor::setZoom(int percent) {
    state_->zoom = std::clamp(percent, 1, 1000);
    state_->layOut(false);
}
void DocumentEditor::setPreview(bool preview) {
    const auto state = state_;
    if (preview) state->endTyping();
    state->isPreview = preview;
    state->layOut(false);
}

void DocumentEditor::fieldsChanged() {
    const auto state = state_;
    state->looks.clear();
    if (state->typed) {
        const std::u16string before = state->typed->text;
        const bool hadTyped = hasTyped();
        state->startTyping(state->typed->place);
        // startTyping() has read the text of the field from the owner again. If this has changed what the user had
        // typed, put the caret at the end.
        if (hadTyped && state->typed && state->typed->text != before)
            state->anchor.inField = state->caret.inField = state->typed->length();
    }
    state->layOut(true);
}

DocumentPages& DocumentEditor::pages() { return state_->pages; }
int DocumentEditor::shownPage() const { return state_->pageAt({0, state_->room().top}); }
void DocumentEditor::showPage(int page) { state_->scrollTo({state_->scrolled.x, state_->pageArea(page).top}); }
void DocumentEditor::paint(DeviceContext& device) { state_->paint(device); }

Text DocumentEditor::currentField() const { return state_->current; }
bool DocumentEditor::goToField(std::u16string_view name) {
    const auto state = state_;
    if (state->typed && sameName(state->typed->name, name)) return state->goToField(state->typed->place);
    for (const DocumentPart part : {state->part, DocumentPart::body, DocumentPart::header, DocumentPart::footer}) {
        const std::optional<DocumentPlace> place = findField(state->texts[part], name);
        if (!place) continue;
        if (part != state->part && !state->goToPart(part, shownPage())) return false;
        return state->goToField(*place);
    }
    return false;
}
bool DocumentEditor::goToNextField(bool forwards) { return std::shared_ptr(state_)->goToNextField(forwards); }
void DocumentEditor::goToNoField() {
    const auto state = state_;
    if (state->typed) state->closeText(state->typed->place);
    state->typed.reset();
    state->chosen = {};
    state->layOut(true);
    state->tellCurrentField();
}
void DocumentEditor::returnToField(std::u16string_view name) {
    const auto state = state_;
    const DocumentPlace place = state->caret.place;
    const Run* run = runAt(state->text(), place);
    if (state->typed || !state->isClosed || !run || !sameName(run->field, name) || !state->canType(place)) return;
    state->startTyping(place);
    state->tellCurrentField();
}
bool DocumentEditor::acceptField() { return std::shared_ptr(state_)->acceptTyped(); }
bool DocumentEditor::isTyping() const { return state_->typed.has_value(); }
bool DocumentEditor::hasTyped() const { return state_->typed && state_->typed->text != state_->typed->begun; }
Text DocumentEditor::typedText() const { return state_->typed ? state_->typed->whole() : Text(); }
void DocumentEditor::setTypedText(std::u16string_view text) {
    if (!state_->typed) return;
    state_->anchor.inField = 0;
    state_->caret.inField = state_->typed->length();
    state_->replaceTyped(text);
}
void DocumentEditor::selectTyped(int start, int end) {
    if (!state_->typed) return;
    const int length = state_->typed->length();
    state_->anchor.inField = std::clamp(start, 0, length);
    state_->caret.inField = end < 0 ? length : std::clamp(end, 0, length);
    state_->showCaret();
}
std::pair<int, int> DocumentEditor::typedSelection() const {
    if (!state_->typed) return {};
    return {state_->anchor.inField, state_->caret.inField};
}

Text DocumentEditor::selectedText() const { return Text(state_->selectedText()); }
void DocumentEditor::insertField(std::u16string_view name) { std::shared_ptr(state_)->insertField(name); }
void DocumentEditor::changeCharacterStyle(const std::function<void(CharacterStyle&)>& change) {
    std::shared_ptr(state_)->changeCharacterStyle(change);
}
void DocumentEditor::changeParagraphs(const std::function<void(ParagraphStyle&)>& change) {
    std::shared_ptr(state_)->changeParagraphs(change);
}
CharacterStyle DocumentEditor::letters() const { return state_->letters(); }
const ParagraphStyle& DocumentEditor::paragraph() const { return state_->paragraph(); }
DocumentPart DocumentEditor::part() const { return state_->part; }
void DocumentEditor::goToPart(DocumentPart part) {
    const auto state = state_;
    state->isClosed = false;
    state->goToPart(part, shownPage());
}

std::optional<DocumentEditor::Pointed> DocumentEditor::pointedAt(Point client) {
    if (!state_->room().contains(client)) return {};
    const int page = state_->pageAt(client);
    const PointedPlace pointed = state_->pages.placeAt(page, state_->onPaper(page, client));
    const Run* run =
        pointed.isOnText && pointed.place.isInField ? runAt(state_->texts[pointed.part], pointed.place.place) : nullptr;
    return Pointed{pointed.part, run ? run->field : Text()};
}
