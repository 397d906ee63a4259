#include "platform/richtext/rtf.h"

#include <algorithm>
#include <cmath>
#include <tuple>

namespace {

void appendWord(std::string& to, const char* word, int number) {
    to += '\\' + std::string(word) + std::to_string(number);
}

void appendEscaped(std::string& to, std::u16string_view text) {
    for (const char16_t unit : text) {
        if (unit == u'\\' || unit == u'{' || unit == u'}')
            (to += '\\') += static_cast<char>(unit);
        else if (unit == u'\t')
            to += "\\tab ";
        else if (unit == u'\n')
            to += "\\line ";
        else if (unit >= u' ' && unit < 0x7F)
            to += static_cast<char>(unit);
        else
            (to += "\\u") += std::to_string(static_cast<std::int16_t>(unit)) + '?';
    }
}

class RtfWriter {
public:
    explicit RtfWriter(const ShownFields& shown) : shown_(shown) {}
    std::string write(const Document& document);

private:
    void writeParagraphs(const std::vector<ParagraphRef>& paragraphs);
    void writeParagraph(const Paragraph& paragraph, const char* end);
    void writeRow(const TableRow& row);
    void writeStyle(const ParagraphStyle& style, bool isInTable);
    void writeBorders(const Borders& borders, const char* ofWhat);
    void writeLetters(const CharacterStyle& style);
    void writeIn(const CharacterStyle& style, const std::function<void()>& what);
    void writeRun(const Run& run, std::u16string_view text);
    void writeField(const Text& name);
    void writePicture(const DocumentPicture& picture);

    // Returns the index of an item in a table. If the item is new, it is added at the end.
    template <class Item>
    static int numberOf(std::vector<Item>& table, const Item& item) {
        const auto found = std::ranges::find(table, item);
        const auto number = found - table.begin();
        if (found == table.end()) table.push_back(item);
        return static_cast<int>(number);
    }

    const ShownFields& shown_;
    std::string body_;
    std::vector<Text> fonts_;
    std::vector<Color> colors_;
    std::optional<CharacterStyle> letters_;  // the character style at the end of body_
};

void RtfWriter::writeStyle(const ParagraphStyle& style, bool isInTable) {
    constexpr const char* alignments[] = {"", "\\qr", "\\qc", "\\qj"};
    constexpr const char* tabKinds[] = {"", "\\tqr", "\\tqc", "\\tqdec"};
    body_ += isInTable ? "\\pard\\intbl" : "\\pard";
    body_ += alignments[static_cast<int>(style.alignment)];
    const std::pair<const char*, int> lengths[] = {{"li", style.left},   {"ri", style.right}, {"fi", style.firstLine},
                                                   {"sb", style.before}, {"sa", style.after}, {"sl", style.lineHeight}};
    for (const auto& [word, length] : lengths)
        if (length != 0) appendWord(body_, word, length);
    if (style.lineHeight == 0 && std::abs(style.lineSpacing - 1) > 1e-3) {
        appendWord(body_, "sl", static_cast<int>(std::lround(style.lineSpacing * 240)));
        body_ += "\\slmult1";
    }
    if (style.startsPage) body_ += "\\pagebb";
    if (style.order != ReadingOrder::ofFirstLetter)
        body_ += style.order == ReadingOrder::leftToRight ? "\\ltrpar" : "\\rtlpar";
    for (const TabStop& tab : style.tabs) {
        body_ += tabKinds[static_cast<int>(tab.kind)];
        appendWord(body_, "tx", tab.at);
    }
    writeBorders(style.borders, "");
    body_ += ' ';
}

void RtfWriter::writeBorders(const Borders& borders, const char* ofWhat) {
    constexpr std::pair<const char*, int Rect::*> sides[] = {
        {"brdrl", &Rect::left}, {"brdrt", &Rect::top}, {"brdrr", &Rect::right}, {"brdrb", &Rect::bottom}};
    for (const auto& [side, member] : sides) {
        if (borders.width.*member == 0) continue;
        ((body_ += '\\') += ofWhat) += side;
        appendWord(body_, "brdrs\\brdrw", borders.width.*member);
        if (borders.color != black) appendWord(body_, "brdrcf", numberOf(colors_, borders.color) + 1);
    }
}

void RtfWriter::writeLetters(const CharacterStyle& style) {
    if (letters_ == style) return;
    letters_ = style;
    body_ += "\\plain";
    appendWord(body_, "f", numberOf(fonts_, style.face));
    appendWord(body_, "fs", static_cast<int>(std::lround(style.points * 2)));
    if (style.color != black) appendWord(body_, "cf", numberOf(colors_, style.color) + 1);
    if (style.marked) appendWord(body_, "chcbpat", numberOf(colors_, *style.marked) + 1);
    if (style.capitals) body_ += "\\caps";
    if (style.bold) body_ += "\\b";
    if (style.italic) body_ += "\\i";
    if (style.underline) body_ += "\\ul";
    if (style.strikeOut) body_ += "\\strike";
    if (style.script != Script::normal) body_ += style.script == Script::above ? "\\super" : "\\sub";
    body_ += ' ';
}

// Calls `what` to write something in a style. Superscript gets a group of its own, because otherwise some word
// processors drop the rest of the paragraph.
void RtfWriter::writeIn(const CharacterStyle& style, const std::function<void()>& what) {
    const bool isRaised = style.script == Script::above;
    const std::optional<CharacterStyle> before = letters_;
    if (isRaised) body_ += '{';
    writeLetters(style);
    what();
    if (!isRaised) return;
    body_ += '}';
    letters_ = before;
}

void RtfWriter::writeField(const Text& name) {
    const std::u16string_view given = name;
    std::u16string quoted(given);
    if (given.empty() || given.find_first_of(u" \\\"") != given.npos) {
        quoted = u"\"";
        for (const char16_t unit : given) {
            if (unit == u'"' || unit == u'\\') quoted += u'\\';
            quoted += unit;
        }
        quoted += u'"';
    }
    body_ += "{\\field{\\*\\fldinst MERGEFIELD ";
    appendEscaped(body_, quoted);
    body_ += "}{\\fldrslt ";
    appendEscaped(body_, shown_ ? shown_(name) : std::u16string(given));
    body_ += "}}";
}

void RtfWriter::writePicture(const DocumentPicture& picture) {
    constexpr std::pair<std::string_view, const char*> kinds[] = {
        {"\x89PNG", "pngblip"}, {"\xFF\xD8", "jpegblip"}, {{"\1\0\0\0", 4}, "emfblip"}};
    std::string_view bytes = picture.file;
    const char* word = "wmetafile8";
    for (const auto& [start, kind] : kinds)
        if (bytes.starts_with(start)) word = kind;
    if (bytes.starts_with("BM") && bytes.size() > bitmapHeadSize) {
        const std::string_view bitmap = bytes.substr(bitmapHeadSize);
        if (withBitmapHead(bitmap) == bytes) bytes = bitmap, word = "dibitmap0";
    }
    (body_ += "{\\pict\\") += word;
    appendWord(body_, "picwgoal", picture.size.width);
    appendWord(body_, "pichgoal", picture.size.height);
    body_ += '\n';
    constexpr const char* digits = "0123456789abcdef";
    for (const char byte : bytes) {
        body_ += digits[std::uint8_t(byte) >> 4];
        body_ += digits[std::uint8_t(byte) & 15];
    }
    body_ += '}';
}

void RtfWriter::writeRun(const Run& run, std::u16string_view text) {
    if (run.field.given())
        writeField(run.field);
    else if (run.picture)
        writePicture(*run.picture);
    else if (run.counts != PageCount::none)
        body_ += run.counts == PageCount::page ? "{\\field{\\*\\fldinst PAGE}{\\fldrslt 1}}"
                                               : "{\\field{\\*\\fldinst NUMPAGES}{\\fldrslt 1}}";
    else
        appendEscaped(body_, text);
}

void RtfWriter::writeParagraph(const Paragraph& paragraph, const char* end) {
    writeStyle(paragraph.style, paragraph.cell.row != nullptr);
    std::u16string_view text = paragraph.text;
    for (const Run& run : paragraph.runs) {
        writeIn(run.style, [&] { writeRun(run, text.substr(0, run.length)); });
        text.remove_prefix(run.length);
    }
    writeIn(paragraph.end, [&] { body_ += end; });
    body_ += '\n';
}

void RtfWriter::writeRow(const TableRow& row) {
    body_ += "\\trowd";
    if (row.height > 0) appendWord(body_, "trrh", row.height);
    if (row.cells[0].left != 0) appendWord(body_, "trleft", row.cells[0].left);
    for (const TableRow::Cell& cell : row.cells) {
        constexpr std::tuple<const char*, const char*, int Rect::*> sides[] = {{"clpadfl3", "clpadl", &Rect::left},
                                                                               {"clpadft3", "clpadt", &Rect::top},
                                                                               {"clpadfr3", "clpadr", &Rect::right},
                                                                               {"clpadfb3", "clpadb", &Rect::bottom}};
        for (const auto& [unit, word, side] : sides) {
            if (cell.padding.*side == 0) continue;
            (body_ += '\\') += unit;  // says that the padding is in twips
            appendWord(body_, word, cell.padding.*side);
        }
        writeBorders(cell.borders, "cl");
        appendWord(body_, "cellx", cell.right);
    }
    body_ += '\n';
}

// Writes paragraphs and tables. Cells without a paragraph are written, too.
void RtfWriter::writeParagraphs(const std::vector<ParagraphRef>& paragraphs) {
    int cells = 0;  // how many cells of the row were written
    const auto writeCellsUpTo = [&](int number) {
        for (; cells < number; ++cells) body_ += "\\pard\\intbl\\cell\n";
    };
    for (std::size_t i = 0; i < paragraphs.size(); ++i) {
        const TableCell& cell = paragraphs[i]->cell;
        const TableCell next = i + 1 < paragraphs.size() ? paragraphs[i + 1]->cell : TableCell();
        if (!cell.row) {
            writeParagraph(*paragraphs[i], "\\par");
            continue;
        }
        if (i == 0 || paragraphs[i - 1]->cell.row != cell.row) {
            cells = 0;
            writeRow(*cell.row);
        }
        writeCellsUpTo(cell.number);
        const bool endsCell = next != cell;
        writeParagraph(*paragraphs[i], endsCell ? "\\cell" : "\\par");
        cells += endsCell;
        if (next.row == cell.row) continue;
        writeCellsUpTo(static_cast<int>(cell.row->cells.size()));
        body_ += "\\row\n";
    }
}

std::string RtfWriter::write(const Document& document) {
    writeParagraphs(document.paragraphs());
    std::string file = "{\\rtf1\\ansi\\ansicpg1252\\uc1\\deff0{\\fonttbl";
    for (std::size_t i = 0; i < fonts_.size(); ++i) {
        appendWord(file += '{', "f", static_cast<int>(i));
        appendEscaped(file += "\\fnil ", fonts_[i]);
        file += ";}";
    }
    file += '}';
    if (!colors_.empty()) file += "{\\colortbl;";
    for (const Color color : colors_) {
        appendWord(file, "red", static_cast<int>(redOf(color)));
        appendWord(file, "green", static_cast<int>(greenOf(color)));
        appendWord(file, "blue", static_cast<int>(blueOf(color)));
        file += ';';
    }
    if (!colors_.empty()) file += '}';
    return file + '\n' + body_ + '}';
}

}  // namespace

std::string writeRtf(const Document& document, const ShownFields& shown) { return RtfWriter(shown).write(document); }
