// The fields within a text, and how people type into them.
#include "platform/richtext/editor_state.h"
#include "platform/text/unicode.h"

#include <algorithm>

namespace {

std::size_t at(int number) { return static_cast<std::size_t>(number); }

// Line ends are one character while somebody types.
std::u16string withSingleLineEnds(std::u16string_view text, bool hasLines) {
    std::u16string typed;
    for (std::size_t i = 0; i < text.size(); ++i) {
        const bool isEnd = text[i] == u'\r' || text[i] == u'\n';
        if (isEnd && !hasLines) break;
        if (text.substr(i, 2) == u"\r\n") ++i;
        if (isEnd)
            typed += u'\n';
        else if (text[i] >= u' ')
            typed += text[i];
    }
    return typed;
}

}  // namespace

const Run* runAt(const Document& document, DocumentPlace place) {
    int end = 0;
    for (const Run& run : document.paragraph(place.paragraph).runs)
        if ((end += run.length) > place.character) return &run;
    return nullptr;
}

std::u16string withLineEnds(std::u16string_view typed) {
    std::u16string text;
    for (const char16_t unit : typed) {
        if (unit == u'\n') text += u'\r';
        text += unit;
    }
    return text;
}

FieldLook DocumentEditor::State::lookOf(std::u16string_view name, PageNumber number) {
    if (number.count != looksForCount) looks.clear();
    looksForCount = number.count;
    const auto [kept, isNew] = looks.try_emplace({std::u16string(name), number.page});
    if (isNew && owner) kept->second = owner->lookOf(name, number);
    if (!typed || !sameName(typed->name, name)) return kept->second;
    FieldLook look = kept->second;
    look.text = Text(typed->text);
    look.removesLine = false;  // it is there as long as somebody types in it
    return look;
}

bool DocumentEditor::State::canType(DocumentPlace place) {
    const Run* run = runAt(text(), place);
    if (!run || !run->field.given() || options.fieldNames || isPreview) return false;
    const FieldLook look = lookAt(*run);
    return look.canBeTyped && look.visible;
}

void DocumentEditor::State::startTyping(DocumentPlace place) {
    typed.reset();
    if (!canType(place)) return;
    const Text name = runAt(text(), place)->field;
    const bool hasLines = lookOf(name, {page + 1, pages.count()}).hasLines;
    const Text begun = owner ? owner->textToEdit(name) : Text();
    typed = {.place = place, .name = name, .text = withSingleLineEnds(begun, hasLines), .hasLines = hasLines};
    typed->begun = typed->text;
    const int length = typed->length();
    for (ShownPlace* end : {&anchor, &caret}) *end = {place, true, std::min(end->inField, length)};
    mergesTyping = false;
    layOut(true);
}

// What is typed without a pause is one step back.
void DocumentEditor::State::replaceTyped(std::u16string_view by, ChangeKind kind) {
    const std::u16string added = withSingleLineEnds(by, typed->hasLines);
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
    if (!typed || typed->text == typed->begun || isOffering) return true;  // the owner may ask again meanwhile
    if (!owner) return false;
    const Text name = typed->name;
    const bool isTaken = [&] {
        const struct Offer {
            explicit Offer(bool& ofFlag) : flag(ofFlag) { flag = true; }
            ~Offer() { flag = false; }
            bool& flag;
        } offer(isOffering);
        return owner->takeTyped(name, Text(withLineEnds(typed->text)));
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

// For those who cannot be refused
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

// In the order that Tab takes. A text may show a field many times, and Tab goes there once: to where somebody types, or
// to the first one.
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

// A field that nobody can type in is only chosen.
bool DocumentEditor::State::goToField(DocumentPlace place) {
    if (typed && typed->place == place) return true;
    if (!leaveField() || !owner) return false;
    place = text().nearest(place);
    const Run* run = runAt(text(), place);
    if (!run || !run->field.given()) return false;
    chosen = {};
    if (canType(place)) {
        startTyping(place);
        if (!typed) return false;
        anchor.inField = 0;
        caret.inField = typed->length();
    } else {
        chosen = run->field;
        anchor = {place};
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
    if (!leaveField() || !owner || !owner->goesOn(forwards) || !owner) return false;
    const std::vector<DocumentPlace> others = typedFields();
    return !others.empty() && goToField(forwards ? others.front() : others.back());
}

void DocumentEditor::State::insertField(std::u16string_view name) {
    Paragraph inserted = {.style = text().paragraph(selectedRange().start.paragraph).style};
    appendField(inserted, Text(name), letters());
    replace(Document({std::make_shared<Paragraph>(std::move(inserted))}));
}
