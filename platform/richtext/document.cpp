/*
 * Keeps a document as a list of shared paragraphs, each with its text and with runs whose lengths
 * add up to the length of that text. A change does not modify a paragraph in place but puts a new
 * one into the list, so copies and parts of a document can share the paragraphs that are the same.
 * Most changes cut paragraphs with partOf, join them with appendPart, and let addRun merge equal
 * neighbors. Pictures, fields and counts take one placeholder character and a run of length 1.
 * Ranges must lie within the document and must not end before they start; `nearest` brings a place
 * into the document.
 */
#include "platform/richtext/document.h"

#include "platform/text/unicode.h"

#include <algorithm>
#include <utility>

namespace {

std::size_t at(int number) { return static_cast<std::size_t>(number); }

// Adds a run. Text in the style of the last run is added to that run. So paragraphs that look the same have the same
// runs, however they were made.
void addRun(Paragraph& to, const Run& run) {
    // appendPart relies on this: for runs outside of its range it computes a length of 0 or less.
    if (run.length <= 0) return;
    if (!to.runs.empty() && to.runs.back().looksLike(run))
        to.runs.back().length += run.length;
    else
        to.runs.push_back(run);
}

// Adds the text and the runs between two positions, but leaves the style, end and cell of `to`
// alone. With runs of 3 and 4 characters, the range 2 to 5 gives min(5, 3) - max(2, 0) = 1
// character of the first run and min(5, 7) - max(2, 3) = 2 of the second.
void appendPart(Paragraph& to, const Paragraph& from, int start, int end) {
    to.text.append(from.text, at(start), at(end - start));
    int runStart = 0;
    for (const Run& run : from.runs) {
        const int runEnd = runStart + run.length;
        Run part = run;
        part.length = std::min(end, runEnd) - std::max(start, runStart);
        addRun(to, part);
        if (runEnd >= end) break;
        runStart = runEnd;
    }
}

// The part keeps the style and the cell, even if the range is empty. clearCells uses this to empty
// a cell without losing it.
Paragraph partOf(const Paragraph& paragraph, int start, int end) {
    Paragraph part = {.style = paragraph.style, .end = paragraph.end, .cell = paragraph.cell};
    appendPart(part, paragraph, start, end);
    return part;
}

// Returns the style of the character before this position. Text that is typed there gets the same style.
const CharacterStyle& lettersBefore(const Paragraph& paragraph, int character) {
    int end = 0;
    // With runs of 3 and 4 characters, position 3 still belongs to the first run and position 4 to
    // the second. Position 0 gives the first run, since there is nothing before it.
    for (const Run& run : paragraph.runs)
        if ((end += run.length) >= character) return run.style;
    // `end` is the style of a paragraph without any characters.
    return paragraph.runs.empty() ? paragraph.end : paragraph.runs.back().style;
}

bool sameRun(const Run& a, const Run& b) {
    // Pictures are equal if file and size are, even if they are separate objects. `given` is
    // compared too, because it decides whether a run is a field.
    const bool samePicture = a.picture == b.picture || (a.picture && b.picture && a.picture->file == b.picture->file &&
                                                        a.picture->size == b.picture->size);
    return a.length == b.length && a.style == b.style && a.counts == b.counts && a.field == b.field &&
           a.field.given() == b.field.given() && samePicture;
}

bool looksLike(const TableCell& a, const TableCell& b) {
    // Rows that are separate objects count as equal here if their contents are. Elsewhere, `row`
    // is compared as a pointer to find out whether two cells are in the same row.
    return a == b || (a.row && b.row && a.number == b.number && *a.row == *b.row);
}

bool sameParagraph(const ParagraphRef& a, const ParagraphRef& b) {
    // The same paragraph needs no further comparison. `end` counts only if there is no text,
    // because otherwise the runs give the style of the characters.
    return a == b || (a->text == b->text && a->style == b->style && looksLike(a->cell, b->cell) &&
                      std::ranges::equal(a->runs, b->runs, sameRun) && (!a->text.empty() || a->end == b->end));
}

// Copies the paragraph if its cell has to change, because other documents may share it.
ParagraphRef movedTo(const TableCell& cell, const ParagraphRef& paragraph) {
    if (paragraph->cell == cell) return paragraph;
    Paragraph moved = *paragraph;
    moved.cell = cell;
    return std::make_shared<Paragraph>(std::move(moved));
}

void addObject(Paragraph& paragraph, Run run) {
    paragraph.text += objectCharacter;
    run.length = 1;
    // The run is added directly, so an object does not become part of the run before it.
    paragraph.runs.push_back(std::move(run));
}

}  // namespace

void appendRun(Paragraph& paragraph, std::u16string_view text, const CharacterStyle& style) {
    paragraph.text += text;
    addRun(paragraph, {.length = static_cast<int>(text.size()), .style = style});
}
void appendField(Paragraph& paragraph, const Text& name, const CharacterStyle& style) {
    addObject(paragraph, {.style = style, .field = name.given() ? name : Text(u"")});
}
void appendPicture(Paragraph& paragraph, DocumentPicture picture, const CharacterStyle& style) {
    addObject(paragraph, {.style = style, .picture = std::make_shared<DocumentPicture>(std::move(picture))});
}
void appendCount(Paragraph& paragraph, PageCount counts, const CharacterStyle& style) {
    addObject(paragraph, {.style = style, .counts = counts});
}

Document::Document(std::u16string_view text, const CharacterStyle& letters, const ParagraphStyle& style) {
    // The condition includes the end of the text, so an empty text gives one empty paragraph, and
    // a text that ends with a line break gives an empty last one. Without a further line break,
    // `end` is the size of the text, and `start` then gets beyond it.
    for (std::size_t start = 0; start <= text.size();) {
        const std::size_t end = std::min(text.find_first_of(u"\r\n", start), text.size());
        Paragraph paragraph = {.style = style, .end = letters};
        std::u16string line(text.substr(start, end - start));
        // A placeholder character in plain text would have no object that belongs to it. Control
        // characters are removed too, except tabs.
        std::erase_if(line, [](char16_t unit) { return unit == objectCharacter || (unit < u' ' && unit != u'\t'); });
        appendRun(paragraph, line, letters);
        paragraphs_.push_back(std::make_shared<Paragraph>(std::move(paragraph)));
        // "\r\n" is one line break, while a single "\r" or "\n" is also one.
        start = end + (text.substr(end, 2) == u"\r\n" ? 2 : 1);
    }
}

Document::Document(std::vector<ParagraphRef> paragraphs) : paragraphs_(std::move(paragraphs)) {
    // A document has at least one paragraph. `paragraph(0)` and `paragraph(lastParagraph())` are
    // used without a check because of this.
    if (paragraphs_.empty()) paragraphs_.push_back(std::make_shared<Paragraph>());
}

// A place before the first paragraph becomes the start, one after the last paragraph becomes the
// end, and otherwise the character is limited to the paragraph.
DocumentPlace Document::nearest(DocumentPlace place) const {
    if (place.paragraph < 0) return {};
    if (place.paragraph > lastParagraph()) return end();
    return {place.paragraph, std::clamp(place.character, 0, paragraph(place.paragraph).length())};
}

// Reading

// Returns a part of the document. If the range is within one table cell, the result has no table.
Document Document::part(DocumentRange range) const {
    std::vector<ParagraphRef> parts;
    const TableCell& first = paragraph(range.start.paragraph).cell;
    const bool isOfOneCell = first.row && first == paragraph(range.end.paragraph).cell;
    for (int i = range.start.paragraph; i <= range.end.paragraph; ++i) {
        const ParagraphRef& whole = paragraphs_[at(i)];
        const int start = i == range.start.paragraph ? range.start.character : 0,
                  end = i == range.end.paragraph ? range.end.character : whole->length();
        // Paragraphs that are covered completely are shared, not copied.
        const bool isWhole = start == 0 && end == whole->length();
        parts.push_back(isWhole ? whole : std::make_shared<Paragraph>(partOf(*whole, start, end)));
        if (isOfOneCell) parts.back() = movedTo({}, parts.back());
    }
    return Document(std::move(parts));
}

std::u16string Document::plainText(DocumentRange range, const std::function<Text(const Text& field)>& fieldText) const {
    std::u16string text;
    const Paragraph* before = nullptr;
    const Document read = part(range);
    for (const ParagraphRef& paragraph : read.paragraphs_) {
        // Cells of one row are separated by tabs. Paragraphs in the same cell, in different rows
        // or outside of tables are separated by line breaks.
        const bool isNextCell = before && before->cell.row && before->cell.row == paragraph->cell.row &&
                                before->cell.number != paragraph->cell.number;
        if (before) text += isNextCell ? u"\t" : u"\r\n";
        before = paragraph.get();
        int start = 0;
        for (const Run& run : paragraph->runs) {
            // Without `fieldText`, fields add nothing. The placeholder characters of objects are
            // left out in any case.
            if (run.field.given() && fieldText) text += fieldText(run.field).view();
            if (!run.isObject()) text.append(paragraph->text, at(start), at(run.length));
            start += run.length;
        }
    }
    return text;
}

CharacterStyle Document::characterStyleAt(DocumentPlace place) const {
    return lettersBefore(paragraph(place.paragraph), std::max(1, place.character));
}

Document Document::textLike(DocumentPlace place, std::u16string_view plainText) const {
    return Document(plainText, characterStyleAt(place), paragraph(place.paragraph).style);
}

bool Document::hasField(std::u16string_view name) const {
    return std::ranges::any_of(paragraphs_, [&](const ParagraphRef& paragraph) {
        return std::ranges::any_of(paragraph->runs,
                                   [&](const Run& run) { return run.field.given() && sameName(run.field, name); });
    });
}

std::vector<Text> Document::fields() const {
    std::vector<Text> names;
    for (const ParagraphRef& paragraph : paragraphs_)
        for (const Run& run : paragraph->runs) {
            // Each name is listed once, in the order in which the names first appear.
            const auto isSame = [&](const Text& name) { return sameName(name, run.field); };
            if (run.field.given() && std::ranges::none_of(names, isSame)) names.push_back(run.field);
        }
    return names;
}

// Changing

// Replaces a range. If only a part of a paragraph is replaced, the paragraph keeps its style. If all of it is replaced,
// it gets the style of the new text.
DocumentPlace Document::replace(DocumentRange range, const Document& given) {
    // A range over several cells can't be joined into one paragraph. So the cells are cleared
    // first, and the new text is then inserted at the start. `nearest` is needed because
    // paragraphs may be gone after that.
    if (paragraph(range.start.paragraph).cell != paragraph(range.end.paragraph).cell) {
        clearCells(range);
        range.end = range.start = nearest(range.start);
    }
    const Paragraph& first = paragraph(range.start.paragraph);
    const Paragraph& last = paragraph(range.end.paragraph);
    const bool keepsStart = range.start.character > 0, keepsEnd = range.end.character < last.length();
    const Document by = given.fittedInto(first, keepsStart);

    std::vector<Paragraph> ends;  // the first and the last changed paragraph; only one if they are the same
    // `ends[0]` is the kept start plus the first new paragraph. Replacing the b in "abc" by the
    // paragraphs "x" and "y" gives "ax" and "yc", and the returned place is after the y.
    ends.push_back(partOf(first, 0, range.start.character));
    if (!keepsStart) {
        ends[0].style = by.paragraph(0).style;
        ends[0].end = by.paragraph(0).end;
        ends[0].cell = by.paragraph(0).cell;
    }
    appendPart(ends[0], by.paragraph(0), 0, by.paragraph(0).length());
    const int more = by.lastParagraph();
    if (more > 0) {
        ends.push_back(by.paragraph(more));
        // The rest of the old last paragraph follows here, so the paragraph keeps its old style.
        if (keepsEnd) ends[1].style = last.style;
    } else if (!keepsStart && keepsEnd) {
        ends[0].style = last.style;
    }
    // This must be computed before the rest of the old paragraph is appended, because the place is
    // right after the new text.
    const DocumentPlace end = {range.start.paragraph + more, ends.back().length()};
    appendPart(ends.back(), last, range.end.character, last.length());

    std::vector<ParagraphRef> changed;
    changed.push_back(std::make_shared<Paragraph>(std::move(ends[0])));
    if (more > 0) {
        // The new paragraphs between the first and the last are shared with `by`.
        changed.insert(changed.end(), by.paragraphs_.begin() + 1, by.paragraphs_.end() - 1);
        changed.push_back(std::make_shared<Paragraph>(std::move(ends[1])));
    }
    replaceParagraphs(range.start.paragraph, range.end.paragraph - range.start.paragraph + 1, changed);
    return end;
}

// Returns a copy of this document that can be inserted into a paragraph. If the paragraph is in a table cell, all of
// the copy becomes a part of the cell.
//
// Otherwise, the text before and after the copy must not get into a table. So if this document ends with a table, the
// copy has an empty paragraph after the table, for the text that follows. If this document begins with a table and
// there is text before it (`isBehindText`), the copy also has an empty paragraph before the table.
Document Document::fittedInto(const Paragraph& place, bool isBehindText) const {
    Document fitted = *this;
    if (place.cell.row) {
        for (ParagraphRef& each : fitted.paragraphs_) each = movedTo(place.cell, each);
        return fitted;
    }
    const auto empty = std::make_shared<Paragraph>(Paragraph{.style = place.style, .end = place.end});
    if (isBehindText && paragraph(0).cell.row) fitted.paragraphs_.insert(fitted.paragraphs_.begin(), empty);
    // This checks the original document, so an empty paragraph that was just inserted at the front
    // does not matter.
    if (paragraph(lastParagraph()).cell.row) fitted.paragraphs_.push_back(empty);
    return fitted;
}

// Deletes a range that covers several table cells, or that begins or ends in a table. Table rows that are selected as a
// whole are removed, unless the range is within one row. Other rows keep their cells.
void Document::clearCells(DocumentRange range) {
    const auto& [start, end] = range;
    const Paragraph &first = paragraph(start.paragraph), &last = paragraph(end.paragraph);
    const TableRow *const firstRow = first.cell.row.get(), *const lastRow = last.cell.row.get();
    const auto isIn = [&](int number, const TableRow* row) {
        return number >= 0 && number <= lastParagraph() && paragraph(number).cell.row.get() == row;
    };
    // A row is lost only if the range starts before its first character or ends after its last
    // one, and the neighboring paragraph outside of the range is not in the same row.
    const bool losesFirst =
        firstRow && firstRow != lastRow && start.character == 0 && !isIn(start.paragraph - 1, firstRow);
    const bool losesLast =
        lastRow && firstRow != lastRow && end.character == last.length() && !isIn(end.paragraph + 1, lastRow);
    std::vector<ParagraphRef> kept;
    if (!losesFirst) kept.push_back(std::make_shared<Paragraph>(partOf(first, 0, start.character)));
    for (int i = start.paragraph + 1; i < end.paragraph; ++i) {
        const TableCell& cell = paragraph(i).cell;
        // Each cell between the ends that stays gets one empty paragraph, however many it had. The
        // last cell is left out because its paragraph is added below. If the range goes from the
        // middle of cell 0 to the middle of cell 2 in one row, the result is the start of cell 0,
        // an empty cell 1 and the end of cell 2.
        const bool stays = cell.row && cell != last.cell &&
                           ((cell.row.get() == firstRow && !losesFirst) || (cell.row.get() == lastRow && !losesLast));
        if (stays && (kept.empty() || kept.back()->cell != cell))
            kept.push_back(std::make_shared<Paragraph>(partOf(paragraph(i), 0, 0)));
    }
    if (!losesLast) kept.push_back(std::make_shared<Paragraph>(partOf(last, end.character, last.length())));
    // If all is removed, an empty paragraph outside of tables remains, so that new text has a
    // place.
    if (kept.empty()) kept.push_back(std::make_shared<Paragraph>());
    // The document is not changed before this step, because the references and row pointers above
    // point into its paragraphs.
    replaceParagraphs(start.paragraph, end.paragraph - start.paragraph + 1, kept);
}

// Overwrites as many paragraphs as possible, then erases or inserts the difference. Replacing 3
// paragraphs by 1 overwrites one and erases two. `by` must not be the list of this document
// itself.
void Document::replaceParagraphs(int first, int count, const std::vector<ParagraphRef>& by) {
    const int shared = std::min(count, static_cast<int>(by.size()));
    const auto place = std::copy_n(by.begin(), shared, paragraphs_.begin() + first);
    if (count > shared)
        paragraphs_.erase(place, place + (count - shared));
    else
        paragraphs_.insert(place, by.begin() + shared, by.end());
}

void Document::changeCharacterStyle(DocumentRange range, const std::function<void(CharacterStyle&)>& change) {
    for (int i = range.start.paragraph; i <= range.end.paragraph; ++i) {
        const Paragraph& old = paragraph(i);
        const int start = i == range.start.paragraph ? range.start.character : 0,
                  end = i == range.end.paragraph ? range.end.character : old.length();
        // Cuts the paragraph into three parts, changes the middle one and joins them again.
        // Joining merges runs that look the same after the change.
        Paragraph changed = partOf(old, 0, start), middle = partOf(old, start, end);
        for (Run& run : middle.runs) change(run.style);
        appendPart(changed, middle, 0, middle.length());
        appendPart(changed, old, end, old.length());
        // If the range reaches the end of the paragraph, the end style changes as well. This is
        // what makes the change work in an empty paragraph, which has no runs.
        if (end == old.length()) change(changed.end);
        paragraphs_[at(i)] = std::make_shared<Paragraph>(std::move(changed));
    }
}

void Document::changeParagraphs(int first, int last, const std::function<void(ParagraphStyle&)>& change) {
    for (int i = first; i <= last; ++i) {
        // The paragraph is copied because copies of the document may share it and must keep the
        // old style.
        Paragraph changed = paragraph(i);
        change(changed.style);
        paragraphs_[at(i)] = std::make_shared<Paragraph>(std::move(changed));
    }
}

// Compares contents, so documents that were made in different ways can be equal.
bool operator==(const Document& a, const Document& b) {
    return std::ranges::equal(a.paragraphs_, b.paragraphs_, sameParagraph);
}
