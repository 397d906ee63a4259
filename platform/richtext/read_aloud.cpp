// The document as a single text for screen readers, with what the fields show, and with the position of the caret.
#include "platform/richtext/editor_state.h"
#include "platform/richtext/layout.h"

#include <algorithm>

// Collects the text that a screen reader gets. Each paragraph ends with a line end.
class ReadText {
public:
    // Each run becomes one piece, and the line end becomes another, whose place is behind the last
    // character. So even an empty paragraph has a piece in which find() can put a caret.
    void add(DocumentPart part, const Document& document, const std::function<std::u16string(const Run&)>& shownBy) {
        for (int number = 0; number <= document.lastParagraph(); ++number) {
            const Paragraph& paragraph = document.paragraph(number);
            DocumentPlace place = {number, 0};
            for (const Run& run : paragraph.runs) {
                const auto letters = std::u16string_view(paragraph.text).substr(at(place.character), at(run.length));
                add({part, place, run.field.given()}, run.isObject() ? shownBy(run) : std::u16string(letters));
                place.character += run.length;
            }
            add({part, place}, u"\n");
        }
    }

    // Takes the last piece of the part that begins at or before `wanted`. At the border between
    // two runs this is the later run.
    int find(DocumentPart part, const ShownPlace& wanted) const {
        const auto behind = std::ranges::find_if(
            pieces_, [&](const Piece& each) { return each.part == part && each.place > wanted.place; });
        // If nothing in the part is behind the place, the search ends behind all pieces. For the
        // end of the header, this loop then goes back over the footer and the body.
        auto piece = behind;
        while (piece != pieces_.begin() && piece[-1].part != part) --piece;
        if (piece == pieces_.begin()) return 0;
        --piece;
        // In a field the shown characters count, otherwise those of the document: place 6 in a
        // piece that begins at 4 is 2 behind its start. The limit matters for pictures, whose
        // pieces have the length 0.
        const int within = piece->isField ? wanted.inField : wanted.place.character - piece->place.character;
        return piece->start + std::clamp(within, 0, piece->length);
    }

    struct Found {
        DocumentPart part = DocumentPart::body;
        ShownPlace place;
    };
    Found placeAt(int character) const {
        const int wanted = std::max(0, character);
        // Pieces without text share their start with the next piece, and then the later one is
        // taken.
        const Piece& piece = std::ranges::upper_bound(pieces_, wanted, {}, &Piece::start)[-1];
        const int within = std::min(wanted - piece.start, piece.length);
        if (piece.isField) return {piece.part, {piece.place, true, within}};
        return {piece.part, {{piece.place.paragraph, piece.place.character + within}}};
    }

    std::u16string text;

private:
    // A piece of `text`: characters of the document, or what an object in it shows. The pieces cover the whole text.
    struct Piece {
        DocumentPart part = DocumentPart::body;
        DocumentPlace place;
        bool isField = false;
        int start = 0, length = 0;  // the position and length in `text`
    };
    void add(Piece piece, std::u16string_view shown) {
        piece.start = static_cast<int>(text.size());
        piece.length = static_cast<int>(shown.size());
        text += shown;
        pieces_.push_back(piece);
    }

    // In the order of `text`, and within a part in the order of the document. Both searches depend
    // on this.
    std::vector<Piece> pieces_;
};

ReadText DocumentEditor::State::readText() {
    ReadText read;
    // The edited part is included even if it is empty, because otherwise find() would have no
    // piece for the caret.
    for (const DocumentPart each : {DocumentPart::header, DocumentPart::body, DocumentPart::footer}) {
        const bool isSeen = options.headerAndFooter && !texts[each].empty();
        if (each == DocumentPart::body || each == part || isSeen)
            read.add(each, texts[each], [&](const Run& run) {
                return run.picture ? std::u16string()
                                   : fieldText(lookOfRun(run, pages.format(), *this, {page + 1, pages.count()}));
            });
    }
    return read;
}

AccessibleText DocumentEditor::readAloud() const {
    const ReadText read = state_->readText();
    const auto placeOf = [&](const ShownPlace& place) { return read.find(state_->part, place); };
    const auto edgeOf = [&](DocumentPages::LineEnd edge) {
        return placeOf(state_->pages.endOfLine(state_->part, state_->caret, edge));
    };
    // The anchor is behind the caret if the user selected backwards, so start and end are sorted
    // below.
    const int anchor = placeOf(state_->anchor), caret = placeOf(state_->caret);
    return {.text = read.text,
            .caret = caret,
            .start = std::min(anchor, caret),
            .end = std::max(anchor, caret),
            .lineStart = edgeOf(DocumentPages::LineEnd::start),
            .lineEnd = edgeOf(DocumentPages::LineEnd::end)};
}

void DocumentEditor::selectRead(int anchor, int caret) {
    const auto state = state_;
    const ReadText read = state->readText();
    // Both places are found before anything moves, because the text depends on which part is
    // edited.
    const ReadText::Found from = read.placeAt(anchor), to = read.placeAt(caret);
    // A selection cannot reach from one part into another, so such a request changes nothing.
    if (from.part != to.part || !state->goToPart(to.part, shownPage()) || !state->moveTo(from.place)) return;
    if (anchor != caret) state->moveTo(to.place, true);
}
