/*
 * Parses a description made of statements, such as style( … ) and orvex( … ), into a Presentation.
 * Tables of keys connect the words with members or with functions that read them, and a Reader
 * carries the target, the scanner and the current font from function to function. Lengths remember
 * whether the description gave them, so defaults can be set before, during and after reading
 * without replacing a given one. Default lengths start as pixels, so the units must be known
 * first; orvex( … ) converts the defaults if it changes the units.
 */
#include "engine/syntaxgen/presentation.h"

#include "engine/compiler/attributes/place.h"
#include "engine/compiler/context.h"
#include "engine/syntaxgen/ruler.h"
#include "platform/draw/font.h"
#include "platform/text/unicode.h"

#include <algorithm>
#include <array>
#include <optional>
#include <span>

namespace {

constexpr int windowColor = 0x40000000;
// Limits the number of rows side by side, and that of headers. A wrong number must not generate an endless report.
constexpr int maxRepetitions = 100;
// Values of the type Length are limited to this number of units. In the smallest units, thousandths of a centimetre,
// that is a metre.
constexpr int maxLength = 100000;

// The state shared by the functions below while one description is read. It refers to the
// Presentation and does not own it, so results appear there at once, even if a later statement
// fails.
struct Reader {
    Reader(Presentation& into, std::u16string_view description)
        : wanted(into), usualColor(into.color), scanner(description) {}

    Presentation& wanted;
    // A copy of the colour at the time of construction. It lets orvex( … ) go back to that colour
    // after an earlier statement has changed it, so the caller must set the default colour before
    // it creates the Reader.
    const int usualColor;
    Scanner scanner;
    std::optional<GeneratedFont> font;  // set as soon as the statement contains an attribute of a font

    // The ruler is made anew in each call, because the type "label" and the statement orvex( … )
    // change the units in the middle of reading.
    int across(int pixels) const { return Ruler(wanted.units).across(pixels); }
    int down(int pixels) const { return Ruler(wanted.units).down(pixels); }
};

// The name of a setting, and the member that gets its value. The type of the member decides how the value is read. Some
// settings have the function `read` for that instead. The names of statements, such as "orvex", are Keys, too, and
// always have this function.
struct Key {
    std::string_view name;
    // A place has no owner of its own. Whoever reads the key must pass an object of the class to
    // which the member belongs: styleKeys need a Presentation, lookKeys a GeneratedLook.
    AttributePlace place;
    bool (*read)(Reader&) = nullptr;
};

bool readLength(Reader& reader, void* place) {
    const auto number = readLong(reader.scanner);
    // The flag protects the length from later defaults. Negative lengths are kept within the same
    // limit, so 250000 becomes 100000 and -250000 becomes -100000.
    if (number) *static_cast<Length*>(place) = {std::clamp(*number, -maxLength, maxLength), true};
    return number.has_value();
}

bool readValueOf(Reader& reader, const Key& key, void* owner) {
    if (key.read) return key.read(reader);
    void* const place = key.place.reach(owner, Purpose::change);
    // Stores the value if there is one, and leaves the member alone otherwise. The type is lost in
    // the void pointer, so `holds` must name the real type of the member; a wrong entry would
    // write through a pointer of the wrong type.
    const auto take = [&]<class Value>(std::optional<Value> value) {
        if (value) *static_cast<Value*>(place) = *value;
        return value.has_value();
    };
    switch (key.place.holds) {
        case Holds::flag:
            return take(readBoolean(reader.scanner));
        case Holds::number:
            return take(readLong(reader.scanner));
        case Holds::text:
            return take(readQuoted(reader.scanner));
        default:
            // What is neither a flag, a number nor a text is taken for a Length. A new kind of
            // value needs its own case above.
            return readLength(reader, place);
    }
}

// Reads keys with their values, up to the first token that is not a word.
bool readKeys(Reader& reader, std::span<const Key> keys, void* owner) {
    // The token that ends the loop is left to the caller; readStatements then expects the closing
    // parenthesis there.
    while (const auto word = reader.scanner.take(TokenKind::word)) {
        const auto key = std::ranges::find_if(keys, [&](const Key& each) { return isWord(word->content, each.name); });
        // An unknown name is a mistake, just like a missing equals sign or an unreadable value.
        // Values read before the mistake stay in the owner, so a caller that wants all or nothing
        // must restore them, as readOrvex does.
        if (key == keys.end() || !reader.scanner.accept(u'=') || !readValueOf(reader, *key, owner)) return false;
    }
    return true;
}

// style( … )

void complete(Length& length, int units) {
    // The flag stays false, so the last default wins. For example, the left margin starts with 1
    // pixel, becomeGrid makes it 3, and a value from left_margin would survive both.
    if (!length.isGiven) length.units = units;
}
void completeMargins(Presentation& wanted, int across, int down) {
    complete(wanted.acrossSpread, across);
    complete(wanted.leftMargin, across);
    for (Length* margin : {&wanted.headerTop, &wanted.headerBottom, &wanted.detailTop, &wanted.detailBottom})
        complete(*margin, down);
}

// The gaps can be small here: 3 pixels across and 2 down. Because these are defaults,
// "left_margin=40 type=grid" and "type=grid left_margin=40" both keep the 40.
void becomeGrid(Reader& reader) { completeMargins(reader.wanted, reader.across(3), reader.down(2)); }
void becomeQuery(Reader& reader) {
    becomeGrid(reader);
    reader.wanted.forCriteria = true;
}
// The margins are left to finish, since they depend on borders that a later statement may set.
void becomeTabular(Reader& reader) { reader.wanted.focusRectangle = true; }
void becomeFree(Reader& reader, int border) {  // objects get the system colour of windows as background
    Presentation& wanted = reader.wanted;
    for (GeneratedLook* look : {&wanted.column, &wanted.text}) {
        look->backgroundMode = 0;
        look->backgroundColor = windowColor;
    }
    wanted.column.border = border;
    wanted.text.alignment = 1;
    // A label keeps these 6 pixels. For a form, finish replaces them with its wider gap, unless
    // the description gives the spread.
    complete(wanted.acrossSpread, reader.across(6));
}
void becomeForm(Reader& reader) {
    becomeFree(reader, Border::shadowBox);
    reader.wanted.focusRectangle = false;
}
void becomeLabel(Reader& reader) {
    // The units must change before becomeFree and before the line below, because both convert
    // pixels to the units that are set at that moment.
    reader.wanted.units = DisplayUnits::thousandthsOfInch;
    becomeFree(reader, Border::none);
    complete(reader.wanted.downSpread, reader.down(1));  // close together, like the lines of an address
}

bool readType(Reader& reader) {
    using enum Style;
    // Four of the words share the style tabular and differ in processing, margins or flags. They
    // need `again`, because comparing the style alone could not tell a grid from a plain table.
    static constexpr struct {
        std::string_view word;
        Style style;
        Processing processing;
        void (*become)(Reader&) = nullptr;
        bool again = false;  // call `become` even if the report has this style already
    } types[] = {{"tabular", tabular, Processing::form, becomeTabular, true},
                 {"spreadsheet", tabular, Processing::grid, becomeGrid, true},
                 {"grid", tabular, Processing::grid, becomeGrid, true},
                 {"query", tabular, Processing::grid, becomeQuery, true},
                 {"richtext", richText, Processing::richText},
                 {"form", form, Processing::form, becomeForm},
                 {"graph", graph, Processing::graph},
                 {"ole", ole, Processing::ole},
                 {"group", group, Processing::form},
                 {"label", label, Processing::label, becomeLabel},
                 {"crosstab", crosstab, Processing::crosstab},
                 {"nested", nested, Processing::composite}};
    const auto word = reader.scanner.take(TokenKind::word);
    if (!word) return false;
    const auto type = std::ranges::find_if(types, [&](const auto& row) { return isWord(word->content, row.word); });
    if (type == std::end(types)) return false;
    // For the other words, a report that has the style already stays as it is, including its
    // processing and the looks that `become` would overwrite.
    if (reader.wanted.style == type->style && !type->again) return true;
    // Style and processing are set first, then `become` adds the defaults. Words without such a
    // function, such as "graph", change just these two.
    reader.wanted.style = type->style;
    reader.wanted.processing = type->processing;
    if (type->become) type->become(reader);
    return true;
}

bool readReadOnly(Reader& reader) {
    const auto flag = readBoolean(reader.scanner);
    reader.wanted.readOnly = flag.value_or(reader.wanted.readOnly);
    // A report that is read-only does not scroll its fields sideways. Setting the flag back to
    // false does not turn scrolling on again; edit.autohscroll in a later column( … ) can do so.
    if (reader.wanted.readOnly) reader.wanted.autoHScroll = false;
    return flag.has_value();
}

// The member and its lower limit are template arguments, so that each use becomes a plain function
// that fits into Key::read.
template <int Presentation::*count, int least>
bool readRepetitions(Reader& reader) {
    const auto number = readLong(reader.scanner);
    // Too large a number is a mistake, whereas too small a one is raised: rows_per_detail=101
    // fails, rows_per_detail=0 becomes 1, and headers=-3 becomes 0.
    if (!number || *number > maxRepetitions) return false;
    reader.wanted.*count = std::max(least, *number);
    return true;
}

constexpr Key styleKeys[] = {
    {"type", {}, readType},
    {"report", {}, readReadOnly},
    {"table_qualify_names", at<&Presentation::qualifiesNames>},
    {"horizontal_spread", at<&Presentation::acrossSpread>},
    {"vertical_spread", at<&Presentation::downSpread>},
    {"vertical_size", at<&Presentation::maxHeight>},
    {"left_margin", at<&Presentation::leftMargin>},
    {"header_top_margin", at<&Presentation::headerTop>},
    {"header_bottom_margin", at<&Presentation::headerBottom>},
    {"detail_top_margin", at<&Presentation::detailTop>},
    {"detail_bottom_margin", at<&Presentation::detailBottom>},
    {"headers", {}, readRepetitions<&Presentation::headers, 0>},
};
bool readStyle(Reader& reader) { return readKeys(reader, styleKeys, &reader.wanted); }

// orvex( … )

bool readUnits(Reader& reader) {
    const auto units = readLong(reader.scanner);
    // The check comes before the cast, so that the enumeration gets no number below 0 or above its
    // limit here. The processing below is checked in the same way.
    if (!units || *units < 0 || *units > int(DisplayUnits::thousandthsOfCentimetre)) return false;
    reader.wanted.units = static_cast<DisplayUnits>(*units);
    return true;
}
bool readProcessing(Reader& reader) {
    const auto code = readLong(reader.scanner);
    if (!code || *code < 0 || *code > int(Processing::richText)) return false;
    reader.wanted.processing = static_cast<Processing>(*code);
    return true;
}
bool readShape(Reader& reader) {
    static constexpr struct {
        std::string_view word;
        int shape;
    } shapes[] = {{"oval", 3}, {"ellipse", 3}, {"rectangle", 5}, {"roundrectangle", 6}};
    const auto word = reader.scanner.take(TokenKind::word);
    if (!word) return false;
    // An unknown word is accepted and leaves the shape unchanged, so it does not make the
    // statement fail. Only the absence of a word does.
    for (const auto& row : shapes)
        if (isWord(word->content, row.word)) reader.wanted.label.shape = row.shape;
    return true;
}

// A name with dots is one word to the scanner, and an entry with two members reaches into the
// inner settings. The names richtext.readonly and richtext.displayonly set the same flag, so the
// later one counts.
constexpr Key orvexKeys[] = {
    {"color", at<&Presentation::color>},
    {"processing", {}, readProcessing},
    {"rows_per_detail", {}, readRepetitions<&Presentation::rowsPerDetail, 1>},
    {"units", {}, readUnits},
    {"timer_interval", at<&Presentation::timerInterval>},
    {"row.resize", at<&Presentation::rowResize>},
    {"message.title", at<&Presentation::messageTitle>},
    {"print.margin.left", at<&Presentation::print, &PrintSettings::marginLeft>},
    {"print.margin.right", at<&Presentation::print, &PrintSettings::marginRight>},
    {"print.margin.top", at<&Presentation::print, &PrintSettings::marginTop>},
    {"print.margin.bottom", at<&Presentation::print, &PrintSettings::marginBottom>},
    {"print.preview.buttons", at<&Presentation::print, &PrintSettings::previewButtons>},
    {"crosstab.dynamic", at<&Presentation::crosstab, &Presentation::Crosstab::isDynamic>},
    {"label.name", at<&Presentation::label, &LabelSettings::name>},
    {"label.width", at<&Presentation::label, &LabelSettings::width>},
    {"label.height", at<&Presentation::label, &LabelSettings::height>},
    {"label.columns", at<&Presentation::label, &LabelSettings::columns>},
    {"label.columns.spacing", at<&Presentation::label, &LabelSettings::columnsSpacing>},
    {"label.rows", at<&Presentation::label, &LabelSettings::rows>},
    {"label.rows.spacing", at<&Presentation::label, &LabelSettings::rowsSpacing>},
    {"label.ellipse_height", at<&Presentation::label, &LabelSettings::ellipseHeight>},
    {"label.ellipse_width", at<&Presentation::label, &LabelSettings::ellipseWidth>},
    {"label.topdown", at<&Presentation::label, &LabelSettings::topDown>},
    {"label.sheet", at<&Presentation::label, &LabelSettings::sheet>},
    {"label.shape", {}, readShape},
    {"richtext.headerfooter", at<&Presentation::richText, &RichTextOptions::headerFooter>},
    {"richtext.wordwrap", at<&Presentation::richText, &RichTextOptions::wordWrap>},
    {"richtext.popmenu", at<&Presentation::richText, &RichTextOptions::popMenu>},
    {"richtext.pictureframe", at<&Presentation::richText, &RichTextOptions::pictureFrame>},
    {"richtext.inputfieldnamesvisible", at<&Presentation::richText, &RichTextOptions::inputFieldNamesVisible>},
    {"richtext.inputfieldsvisible", at<&Presentation::richText, &RichTextOptions::inputFieldsVisible>},
    {"richtext.returnsvisible", at<&Presentation::richText, &RichTextOptions::returnsVisible>},
    {"richtext.rulerbar", at<&Presentation::richText, &RichTextOptions::rulerBar>},
    {"richtext.spacesvisible", at<&Presentation::richText, &RichTextOptions::spacesVisible>},
    {"richtext.tabbar", at<&Presentation::richText, &RichTextOptions::tabBar>},
    {"richtext.tabsvisible", at<&Presentation::richText, &RichTextOptions::tabsVisible>},
    {"richtext.toolbar", at<&Presentation::richText, &RichTextOptions::toolBar>},
    {"richtext.readonly", at<&Presentation::richText, &RichTextOptions::readOnly>},
    {"richtext.displayonly", at<&Presentation::richText, &RichTextOptions::readOnly>},
    {"richtext.backcolor", at<&Presentation::richText, &RichTextOptions::backColor>},
    {"richtext.inputfieldbackcolor", at<&Presentation::richText, &RichTextOptions::inputFieldBackColor>},
    {"richtext.initialfile", at<&Presentation::richTextFile>},
};

// Converts default lengths to other units after the statement orvex( … ) has changed the units of the report, so that
// the lengths keep their size. `before` is the unit in which they were until then.
void keepSizes(Presentation& wanted, DisplayUnits before) {
    const Ruler from(before), to(wanted.units);
    // Widths and heights are converted separately, because the ruler has its own conversion for
    // each direction. Given lengths pass through complete unchanged, as their numbers already
    // count in the units of the report.
    for (Length* length : {&wanted.leftMargin, &wanted.acrossSpread})
        complete(*length, to.across(from.pixelsAcross(length->units)));
    for (Length* length :
         {&wanted.downSpread, &wanted.headerTop, &wanted.headerBottom, &wanted.detailTop, &wanted.detailBottom})
        complete(*length, to.down(from.pixelsDown(length->units)));
}

// Reads the statement orvex( … ). If `units` is missing, the units become DisplayUnits::own. Some other settings, such
// as the colour, also get their defaults again if they are missing. If there is a mistake in the statement, nothing
// changes.
bool readOrvex(Reader& reader) {
    Presentation& wanted = reader.wanted;
    // The whole Presentation is copied, since the keys can change many of its members. The copy
    // also supplies the old units and the old rich text options further down.
    const Presentation before = wanted;
    // The defaults must be in place before the keys are read, or they would overwrite what the
    // statement says.
    wanted.units = DisplayUnits::own;
    wanted.color = reader.usualColor;
    wanted.timerInterval = wanted.rowResize = 0;
    wanted.richText = {};
    wanted.richTextFile = {};
    if (!readKeys(reader, orvexKeys, &wanted)) {
        wanted = before;
        return false;
    }
    // This happens even if the statement does not mention units. If they came from the source
    // settings and differ from DisplayUnits::own, the default lengths are converted to the latter.
    if (wanted.units != before.units) keepSizes(wanted, before.units);
    // The processing is known only after all keys have been read. In a rich text report, options
    // that were not named keep the defaults set above; in other reports, the options from before
    // the statement return, and those just read are dropped.
    if (wanted.processing == Processing::richText) return true;
    wanted.richText = before.richText;
    wanted.richTextFile = before.richTextFile;
    return true;
}

// column( … ) and text( … )

template <class Value, Value GeneratedFont::*member>
bool readFontValue(Reader& reader) {
    // The font must exist already; readLook creates it before it calls a function from fontKeys.
    // For the flags, the cast turns any number other than 0 into true.
    const auto number = readLong(reader.scanner);
    if (number) (*reader.font).*member = static_cast<Value>(*number);
    return number.has_value();
}
template <int GeneratedFont::*member, int most>
bool readFontCode(Reader& reader) {
    const auto number = readLong(reader.scanner);
    // A code outside the range becomes 0 and is no mistake. With a limit of 2 for the pitch, 2 is
    // kept and 3 becomes 0.
    if (number) (*reader.font).*member = *number >= 1 && *number <= most ? *number : 0;
    return number.has_value();
}
bool readFontHeight(Reader& reader) {  // a negative height is in points
    const auto height = readLong(reader.scanner);
    if (!height) return false;
    // The conversion uses the units at this moment, which is one reason to know them before the
    // first statement is read.
    reader.font->height = Ruler(reader.wanted.units).heightOfFont(*height);
    return true;
}
bool readFontFace(Reader& reader) {
    const auto face = readQuoted(reader.scanner);
    if (face) reader.font->face = *face;
    return face.has_value();
}

constexpr Key fontKeys[] = {
    {"font.face", {}, readFontFace},
    {"font.height", {}, readFontHeight},
    {"font.width", {}, readFontValue<int, &GeneratedFont::width>},
    {"font.weight", {}, readFontValue<int, &GeneratedFont::weight>},
    {"font.italic", {}, readFontValue<bool, &GeneratedFont::italic>},
    {"font.underline", {}, readFontValue<bool, &GeneratedFont::underline>},
    {"font.strikethrough", {}, readFontValue<bool, &GeneratedFont::strikethrough>},
    {"font.charset", {}, readFontValue<int, &GeneratedFont::charset>},
    {"font.pitch", {}, readFontCode<&GeneratedFont::pitch, 2>},
    {"font.family", {}, readFontCode<&GeneratedFont::family, 5>},
};

constexpr Key lookKeys[] = {
    {"border", at<&GeneratedLook::border>},
    {"background.color", at<&GeneratedLook::backgroundColor>},
    {"background.mode", at<&GeneratedLook::backgroundMode>},
    {"color", at<&GeneratedLook::color>},
};
constexpr Key columnKeys[] = {
    {"edit.autoselect", at<&Presentation::autoSelect>},
    {"edit.autohscroll", at<&Presentation::autoHScroll>},
    {"edit.autovscroll", at<&Presentation::autoVScroll>},
    {"edit.focusrectangle", at<&Presentation::focusRectangle>},
};
constexpr Key textKeys[] = {{"alignment", at<&Presentation::text, &GeneratedLook::alignment>}};

// Returns null if no key has this name. The pointer leads into one of the constant tables, so it
// stays valid after the call.
const Key* keyCalled(std::span<const Key> keys, std::u16string_view name) {
    const auto key = std::ranges::find_if(keys, [&](const Key& each) { return isWord(name, each.name); });
    return key == keys.end() ? nullptr : &*key;
}

// Reads the style of columns or texts. If the statement contains any attribute of a font, nothing of the old font is
// kept.
bool readLook(Reader& reader, GeneratedLook& look, std::span<const Key> further) {
    // The Reader outlives the statement. Without this, a font from column( … ) would also be given
    // to a text( … ) that names no font.
    reader.font.reset();
    while (const auto word = reader.scanner.take(TokenKind::word)) {
        if (!reader.scanner.accept(u'=')) return false;
        bool wasRead = false;
        if (const Key* key = keyCalled(fontKeys, word->content)) {
            // The first attribute of a font starts a new one, and further attributes add to it.
            // Thus text(font.height=-10) gets an empty face and a weight of 0, not those of the
            // previous look.
            if (!reader.font)
                reader.font = GeneratedFont{.face = {}, .height = 0, .weight = 0, .pitch = 0, .family = 0};
            // No owner is needed, because the entries of fontKeys have their own functions, which
            // write to the font in the Reader.
            wasRead = readValueOf(reader, *key, nullptr);
        } else if ((key = keyCalled(lookKeys, word->content))) {
            wasRead = readValueOf(reader, *key, &look);
        } else if ((key = keyCalled(further, word->content))) {
            // These keys belong to the whole Presentation and not to the look. This is why the
            // alignment of texts is reached through Presentation::text.
            wasRead = readValueOf(reader, *key, &reader.wanted);
        }
        // A name that is in none of the three tables also ends here.
        if (!wasRead) return false;
    }
    // The font replaces the old one after the last attribute was read. If there is a mistake
    // before that, the old font stays, although colours and border may have changed already.
    if (reader.font) look.font = *reader.font;
    return true;
}
bool readColumn(Reader& reader) { return readLook(reader, reader.wanted.column, columnKeys); }
bool readText(Reader& reader) { return readLook(reader, reader.wanted.text, textKeys); }

// The other statements

template <Text Presentation::Crosstab::*member>
bool readList(Reader& reader) {  // without a text in quotes, the list is empty
    reader.wanted.crosstab.*member = readQuoted(reader.scanner).value_or(Text());
    return true;
}
bool readComputations(Reader& reader) {
    std::vector<Text>& names = reader.wanted.crosstab.computations;
    // The new list replaces an earlier one and does not extend it.
    names.clear();
    // The names follow one another without separators. An empty text ends the list and is not
    // stored: "a" "b" "" gives two names. Anything that is not in quotes ends it as well.
    for (auto name = readQuoted(reader.scanner); name && !name->empty(); name = readQuoted(reader.scanner))
        names.push_back(*name);
    return true;
}
constexpr Key crosstabKeys[] = {
    {"columns", {}, readList<&Presentation::Crosstab::columns>},
    {"rows", {}, readList<&Presentation::Crosstab::rows>},
    {"values", {}, readList<&Presentation::Crosstab::values>},
    {"sourcenames", {}, readList<&Presentation::Crosstab::sourceNames>},
    {"crosstabonly", at<&Presentation::Crosstab::isOnly>},
    {"numrows", at<&Presentation::Crosstab::rowCount>},
    {"numvalues", at<&Presentation::Crosstab::valueCount>},
    {"numcolumns", at<&Presentation::Crosstab::columnCount>},
    {"computations", {}, readComputations},
};
bool readCrosstab(Reader& reader) { return readKeys(reader, crosstabKeys, &reader.wanted.crosstab); }

constexpr Key htmlTableKeys[] = {
    {"border", at<&Presentation::HtmlTable::border>},
    {"cellpadding", at<&Presentation::HtmlTable::cellPadding>},
    {"cellspacing", at<&Presentation::HtmlTable::cellSpacing>},
    {"generatecss", at<&Presentation::HtmlTable::generatesCss>},
    {"nowrap", at<&Presentation::HtmlTable::noWrap>},
};
bool readHtmlTable(Reader& reader) { return readKeys(reader, htmlTableKeys, &reader.wanted.htmlTable); }

// Reads the settings of groups. For example, "2 5 newpage" groups the rows by columns 2 and 5, and begins a new page
// for each group.
bool readGroup(Reader& reader) {
    // A description that ends before the parenthesis is closed does not keep the loop going:
    // readLong then finds no number, and the function fails.
    while (reader.scanner.peek().kind != TokenKind::close) {
        if (reader.scanner.acceptWord("newpage")) {
            reader.wanted.newPage = true;
        } else if (reader.scanner.acceptWord("resetpagecount")) {
            reader.wanted.resetsPageCount = true;
        } else {
            const auto column = readLong(reader.scanner);
            if (!column) return false;
            // Numbers are collected in the order in which they are written, and a second group( …
            // ) adds to them. Whether such a column exists is checked later, in sortOf.
            reader.wanted.groupColumns.push_back(*column);
        }
    }
    return true;
}
bool readTitle(Reader& reader) {
    const auto title = readQuoted(reader.scanner);
    if (title) reader.wanted.title = *title;
    return title.has_value();
}

// The entries here need a function, because readStatements calls it without a check and has no use
// for a place.
constexpr Key statements[] = {
    {"column", {}, readColumn}, {"crosstab", {}, readCrosstab},   {"orvex", {}, readOrvex},
    {"group", {}, readGroup},   {"htmltable", {}, readHtmlTable}, {"style", {}, readStyle},
    {"text", {}, readText},     {"title", {}, readTitle},
};

bool readStatements(Reader& reader) {
    Scanner& scanner = reader.scanner;
    // An empty description is valid and leaves the defaults. The first mistake ends the reading,
    // and statements after it have no effect.
    while (!scanner.atEnd()) {
        const auto word = scanner.take(TokenKind::word);
        const Key* statement = word ? keyCalled(statements, word->content) : nullptr;
        if (!statement || !scanner.accept(TokenKind::open)) return false;
        if (!statement->read(reader) || !scanner.accept(TokenKind::close)) return false;
    }
    return true;
}

// Sets the defaults that depend on several statements of the text that describes the report. Call this after all
// statements have been read.
void finish(Reader& reader) {
    Presentation& wanted = reader.wanted;
    // This comes first, so that a group report without columns for its groups is treated as a
    // plain table below and gets the margins of one. A group needs at least one column.
    if (wanted.style == Style::group && wanted.groupColumns.empty()) wanted.style = Style::tabular;
    // Grids have the style tabular, too, but a processing of their own, so they keep the narrow
    // margins from becomeGrid.
    const bool isPlainTable = wanted.style == Style::tabular && wanted.processing == Processing::form;
    const bool hasBorders = wanted.column.border != Border::none || wanted.text.border != Border::none;
    // There are no lines between the columns. Without a gap, a number and the text after it could be read as one.
    constexpr int gap = 8;
    // Borders need more room above and below: 4 pixels instead of 1. One border, of the columns or
    // of the texts, is enough for that.
    if (isPlainTable) completeMargins(wanted, reader.across(gap), reader.down(hasBorders ? 4 : 1));
    if (wanted.style == Style::group) completeMargins(wanted, reader.across(gap), reader.down(4));
    if (wanted.style == Style::form)
        for (Length* length : {&wanted.leftMargin, &wanted.acrossSpread}) complete(*length, reader.across(gap));

    // A quarter of an inch in pixels, for example 24 at 96 pixels per inch. The loops below
    // convert it to the units of the report.
    const int quarterInch = Ruler(wanted.units).pixelsPerInch() / 4;
    PrintSettings& print = wanted.print;
    // These margins are plain numbers without a flag, so 0 stands for "not set". A margin of 0 in
    // the description therefore becomes a quarter of an inch as well.
    for (int* margin : {&print.marginLeft, &print.marginRight})
        if (*margin == 0) *margin = reader.across(quarterInch);
    for (int* margin : {&print.marginTop, &print.marginBottom})
        if (*margin == 0) *margin = reader.down(quarterInch);
}

// Finds the units in the description before its statements are read. A statement may need default lengths, which are
// converted from pixels to these units, although only a later statement sets the units.
DisplayUnits unitsNamedIn(std::u16string_view description) {
    constexpr std::u16string_view key = u"units=";
    const Text text = lowerCase(Text(description));
    const std::size_t found = text.view().find(key);
    // The second condition covers a text that ends right after the equals sign, where there is no
    // character to look at.
    if (found == std::u16string_view::npos || found + key.size() >= text.size()) return DisplayUnits::own;
    // One character is enough for the units: "orvex(units=2)" gives 2. A character before u'0'
    // gives a negative number, and a letter one that is too large; both lead to DisplayUnits::own.
    const int digit = text.view()[found + key.size()] - u'0';
    return digit >= 0 && digit <= int(DisplayUnits::thousandthsOfCentimetre) ? static_cast<DisplayUnits>(digit)
                                                                             : DisplayUnits::own;
}

}  // namespace

bool vxGenParseDescription(Presentation& wanted, std::u16string_view description, const SourceSettings* source) {
    // The units of the source have priority here, but a later orvex( … ) still replaces them, with
    // its own units or with the default.
    wanted.units = source ? source->units : unitsNamedIn(description);
    // This must precede the Reader, which remembers the colour as the usual one.
    if (source) wanted.color = source->color;
    Reader reader(wanted, description);
    // The weakest defaults: 1 pixel for the margins and the spread across, 15 for the spread down.
    // They are set before reading, so that the type of the report can replace them.
    completeMargins(wanted, reader.across(1), reader.down(1));
    complete(wanted.downSpread, reader.down(15));
    const bool wasRead = readStatements(reader);
    // The defaults are completed even after a mistake, so that the caller gets a full Presentation
    // with what was read up to then. The result tells whether the whole description was
    // understood.
    finish(reader);
    return wasRead;
}
