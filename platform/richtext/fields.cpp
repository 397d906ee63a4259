// Typing into the fields of a document, and going from one field to another.
#include "platform/memory/temporary_change.h"
#include "platform/richtext/editor_state.h"
#include "platform/text/unicode.h"
#include "platform/windows/controls.h"

#include <algorithm>
#include <utility>

namespace {

std::size_t at(int number) { return static_cast<std::size_t>(number); }

// Replaces each line end with "\n", which is used while the user is typing.
std::u16string withShortLineEnds(std::u16string_view text) {
    std::u16string typed;
    for (std::size_t i = 0; i < text.size(); ++i) {
        if (text.substr(i, 2) == u"\r\n") ++i;
        typed += text[i] == u'\r' ? u'\n' : text[i];
    }
    return typed;
}

// Returns the line end that a text uses, or CR and LF if it has none.
std::u16string lineEndOf(std::u16string_view text) {
    const std::size_t first = text.find_first_of(u"\r\n");
    if (first == text.npos || text.substr(first, 2) == u"\r\n") return u"\r\n";
    return std::u16string(1, text[first]);
}

}  // namespace

const Run* runAt(const Document& document, DocumentPlace place) {
    int end = 0;
    for (const Run& run : document.paragraph(place.paragraph).runs)
        if ((end += run.length) > place.character) return &run;
    return nullptr;
}

std::u16string TypedField::part(int start, int end) const {
    std::u16string given;
    for (const char16_t unit : std::u16string_view(text).substr(at(start), at(end - start)))
        unit == u'\n' ? given += lineEnd : given += unit;
    return given;
}

FieldLook DocumentEditor::State::lookOf(std::u16string_view name, PageNumber number) {
    if (number.count != looksForCount) looks.clear();
    looksForCount = number.count;
    const std::pair field(std::u16string(name), number.page);
    auto kept = looks.find(field);
    if (kept == looks.end()) {
        const FieldLook asked = owner ? owner->lookOf(name, number) : FieldLook();
        kept = looks.insert_or_assign(field, asked).first;
    }
    if (!typed || !sameName(typed->name, name)) return kept->second;
    FieldLook look = kept->second;
    look.text = Text(typed->isSecret ? std::u16string(typed->text.size(), passwordMark) : typed->text);
    look.removesLine = false;  // the line stays as long as the user is typing in it
    return look;
}

bool DocumentEditor::State::canType(DocumentPlace place) {
    const Run* run = runAt(text(), place);
    if (!run || !run->field.given() || options.fieldNames || isPreview) return false;
    const FieldLook look = lookAt(*run);
    return look.canBeTyped && look.visible;
}

void DocumentEditor::State::startTyping(DocumentPlace place) {
    const bool wasTyping = typed.has_value();
    typed.reset();
    if (!canType(place)) {
        if (wasTyping) closeText(place);
        return;
    }
    const Text name = runAt(text(), place)->field;
    const FieldLook look = lookOf(name, {page + 1, pages.count()});
    const Text begun = owner ? owner->textToEdit(name) : Text();
    typed = {.place = place,
             .name = name,
             .text = withShortLineEnds(begun),
             .lineEnd = lineEndOf(begun),
             .hasLines = look.hasLines,
             .isSecret = look.isSecret,
             .rules = look.typing};
    typed->begun = typed->text;
    isClosed = false;
    const int length = typed->length();
    for (ShownPlace* end : {&anchor, &caret}) *end = {place, true, std::min(end->inField, length)};
    mergesTyping = false;
    layOut(true);
}

void DocumentEditor::State::closeText(DocumentPlace place) {
    anchor = caret = {text().nearest(place)};
    isClosed = true;
}

// Adds text from the user according to the rules of the field. Pasted text may exceed the maximum length, because the
// user would not notice that its end was cut.
void DocumentEditor::State::addToTyped(std::u16string_view added, ChangeKind kind) {
    std::u16string text(added);
    std::erase_if(text, [](char16_t unit) { return unit < u' ' && !isWhiteSpace(unit); });
    const auto [start, end] = std::minmax(anchor.inField, caret.inField);
    const std::size_t staying = typed->whole().size() - typed->part(start, end).size();
    TypingRules rules = typed->rules;
    if (kind != ChangeKind::typed) rules.limit = 0;
    replaceTyped(typeable(text, rules, staying), kind);
}

// Replaces the selection in the field. Characters that are typed one after another are a single step of undo.
void DocumentEditor::State::replaceTyped(std::u16string_view by, ChangeKind kind) {
    const std::u16string added = withShortLineEnds(by);
    const auto [start, end] = std::minmax(anchor.inField, caret.inField);
    if (start == end && added.empty()) return;
    if (!mergesTyping || kind == ChangeKind::other || typed->undo.empty())
        typed->undo.push_back({typed->text, caret.inField});
    typed->redo.clear();
    mergesTyping = kind != ChangeKind::other;
    typed->text.replace(at(start), at(end - start), added);
    showTyped(start + static_cast<int>(added.size()));
}

void DocumentEditor::State::showTyped(int caretAt) {
    caret.inField = anchor.inField = caretAt;
    column.reset();
    layOut(true);
    showCaret();
}

void DocumentEditor::State::stepTyped(std::vector<TypedField::Step>& from, std::vector<TypedField::Step>& to) {
    if (from.empty()) return;
    to.push_back({typed->text, caret.inField});
    typed->text = std::move(from.back().text);
    const int caretAt = from.back().caret;
    from.pop_back();
    mergesTyping = false;
    showTyped(caretAt);
}

bool DocumentEditor::State::acceptTyped() {
    // While the owner decides about the text, it may call this function again. There is nothing more to do then.
    if (!typed || typed->text == typed->begun || isOffering) return true;
    if (!owner) return false;
    const Text name = typed->name;
    const bool isTaken = [&] {
        const TemporaryChange offering(isOffering, true);
        return owner->takeTyped(name, typed->whole());
    }();
    if (!isTaken || !owner) {
        showCaret();
        return false;
    }
    looks.clear();
    if (typed) startTyping(typed->place);
    return true;
}

bool DocumentEditor::State::leaveField() {
    if (!typed) return true;
    if (!acceptTyped()) return false;
    if (!typed) return true;
    anchor = caret = {typed->place};
    typed.reset();
    layOut(true);
    return true;
}

// Leaves the field, even if the owner refuses the text.
void DocumentEditor::State::endTyping() {
    if (!leaveField() && typed) {
        anchor = caret = {typed->place};
        typed.reset();
    }
    tellCurrentField();
}

void DocumentEditor::State::tellCurrentField() {
    const Text now = typed ? typed->name : chosen;
    if (now == current && now.given() == current.given()) return;
    current = now;
    if (owner) owner->currentFieldChanged();
}

std::optional<DocumentPlace> findField(const Document& document, std::u16string_view name) {
    for (int i = 0; i <= document.lastParagraph(); ++i) {
        int place = 0;
        for (const Run& run : document.paragraph(i).runs) {
            if (run.field.given() && sameName(run.field, name)) return DocumentPlace{i, place};
            place += run.length;
        }
    }
    return {};
}

// Returns the fields in which the user can type, in the order in which Tab reaches them. Only looks in the part that
// the user is editing. If this part shows a field several times, only one of them counts: the one in which the user is
// typing, or the first.
std::vector<DocumentPlace> DocumentEditor::State::typedFields() {
    std::vector<std::pair<int, DocumentPlace>> found;
    std::vector<Text> names;
    const auto isNext = [&](const Run& run, DocumentPlace place) {
        if (typed && sameName(typed->name, run.field)) return typed->place == place;
        const bool isKnown = std::ranges::any_of(names, [&](const Text& name) { return sameName(name, run.field); });
        if (!isKnown) names.push_back(run.field);
        return !isKnown;
    };
    for (int i = 0; i <= text().lastParagraph(); ++i) {
        int place = 0;
        for (const Run& run : text().paragraph(i).runs) {
            if (run.field.given() && canType({i, place}) && isNext(run, {i, place}))
                found.emplace_back(lookAt(run).tabOrder, DocumentPlace{i, place});
            place += run.length;
        }
    }
    std::ranges::sort(found);
    std::vector<DocumentPlace> places;
    for (const auto& [order, place] : found) places.push_back(place);
    return places;
}

// Goes to a field and selects its text. This is done even if the user is typing there already, because the field may
// have another value now. If the user cannot type in the field, it is selected as a whole.
bool DocumentEditor::State::goToField(DocumentPlace place) {
    const bool isThere = typed && typed->place == place;
    if (!isThere && (!leaveField() || !owner)) return false;
    place = text().nearest(place);
    const Run* run = runAt(text(), place);
    if (!run || !run->field.given()) return false;
    chosen = {};
    if (!isThere && canType(place)) startTyping(place);
    if (typed) {
        anchor.inField = 0;
        caret.inField = typed->length();
        mergesTyping = false;
    } else {
        chosen = run->field;
        closeText(place);
        caret = {{place.paragraph, place.character + 1}};
    }
    showCaret();
    tellCurrentField();
    return true;
}

bool DocumentEditor::State::goToNextField(bool forwards) {
    std::vector<DocumentPlace> fields = typedFields();
    if (fields.empty() && part != DocumentPart::body && goToPart(DocumentPart::body, page)) fields = typedFields();
    auto next = typed ? std::ranges::find(fields, typed->place) : std::ranges::lower_bound(fields, caret.place);
    const bool isAtEnd =
        forwards ? next == fields.end() || (typed && next + 1 == fields.end()) : next == fields.begin();
    if (!isAtEnd) return goToField(forwards ? next[typed ? 1 : 0] : next[-1]);
    return goOn(forwards, Arrival::field);
}

// Asks the owner to show the next or previous document, and moves the caret to the text or to a field of that document.
// Returns false if one of these steps fails, for example because there is no other document, or no field in it.
bool DocumentEditor::State::goOn(bool forwards, Arrival at) {
    const std::pair before(part, typed ? std::optional(typed->place) : std::nullopt);
    if (!acceptTyped() || !owner || !owner->goesOn(forwards) || !owner) return false;
    scrollTo({scrolled.x, forwards ? 0 : contentSize().height});
    if (at == Arrival::text) return !canChangeText() || moveTo({forwards ? DocumentPlace() : text().end()});
    if (typed && std::pair(part, std::optional(typed->place)) != before) return true;  // the owner has chosen a field
    const std::vector<DocumentPlace> fields = typedFields();
    if (!fields.empty()) return goToField(forwards ? fields.front() : fields.back());
    if (leaveField() && owner) closeText(caret.place);
    tellCurrentField();
    return false;
}

void DocumentEditor::State::insertField(std::u16string_view name) {
    Paragraph inserted = {.style = text().paragraph(selectedRange().start.paragraph).style};
    appendField(inserted, Text(name), letters());
    replace(Document({std::make_shared<Paragraph>(std::move(inserted))}));
}
