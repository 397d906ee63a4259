/*
 * Reads what the catalog tables say about a column and copies it into a GeneratedColumn. The
 * constructor finds out which parts of the catalog exist and builds one select that fits them;
 * entriesOf() executes it once for each table and keeps the rows, and apply() converts their
 * texts. Primary keys come from the database itself and are kept separately. A database error
 * while the catalog is read only ends the use of that part, whereas errors in isKey() go to the
 * caller.
 */
#include "engine/syntaxgen/catalog.h"

#include "engine/data/database/result.h"
#include "engine/syntaxgen/edit_style.h"
#include "engine/syntaxgen/ruler.h"
#include "platform/db/sql_text.h"
#include "platform/draw/font.h"
#include "platform/text/unicode.h"
#include "platform/values/number_text.h"

#include <algorithm>

namespace {

// The order must be that of Catalog::Field, whose values are the indexes here. The assertion below
// checks only the number of names, so two exchanged names would silently exchange their values.
constexpr std::u16string_view fieldNames[] = {
    u"heading",           u"label",          u"format", u"initial", u"validation",  u"message", u"alignment",
    u"heading_alignment", u"label_position", u"width",  u"height",  u"letter_case", u"picture", u"tag",
    u"edit_style",        u"attributes",     u"codes"};
static_assert(std::size(fieldNames) == Catalog::fieldCount);

// Makes lookups independent of upper and lower case. Every access to the entries has to use it,
// for tables as well as for columns.
std::u16string key(std::u16string_view name) { return std::u16string(lowerCase(Text(name)).view()); }

// An empty result means that there is no such table, which the constructor uses to decide what it
// can select.
std::vector<ResultColumn> columnsOf(Database& database, const std::u16string& table) {
    if (!database.hasTable(table)) return {};
    return describeStatement(database, u"select * from " + table);
}
bool has(const std::vector<ResultColumn>& columns, std::u16string_view name) {
    return std::ranges::any_of(columns, [&](const ResultColumn& column) { return sameName(column.name, name); });
}

// Reads what a table of the catalog contains about one table of the database. All values are read as texts.
template <class Take>
void readRows(Database& database, const std::u16string& select, std::u16string_view table, int columns, Take take) {
    // The condition is appended here, so `select` must end where a where clause can follow.
    SqlStatement statement{select + u" where table_name = ", {}};
    statement.add(database, databaseValue(ColumnType::text, Text(table)));
    DatabaseRequest request(database);
    request.prepare(statement.text);
    // Each selected column needs a binding, so `columns` must be the number of columns in the
    // select.
    request.bindResults(std::vector<ResultBinding>(columns, {.type = DatabaseType::text}));
    statement.execute(request);
    for (RowBlock rows; request.fetch(rows);)
        for (int row = 0; row < rows.rowCount(); ++row)
            take([&](int column) { return rows.isNull(column, row) ? Text() : Text(rows.text(column, row)); });
}

// Accepts words and numbers, because the catalog is read as text whatever the types of its columns
// are: "Y" and "1" mean yes, "0" does not.
bool isYes(const Text& text) { return isWord(text, "yes") || isWord(text, "y") || leadingLong(text) != 0; }

std::optional<int> alignmentIn(const Text& text) {
    if (isWord(text, "left")) return 0;
    if (isWord(text, "right")) return 1;
    if (isWord(text, "center")) return 2;
    return {};
}

}  // namespace

Catalog::Catalog(Database& database, const Presentation& wanted) : database_(database), wanted_(wanted) {
    try {
        hasFonts_ = database.hasTable(u"orvex_fonts");
        const std::vector<ResultColumn> own = columnsOf(database, u"orvex_columns");
        if (own.empty()) return;
        // Styles can be joined only through the column edit_style. Without it their table is not
        // examined, and the fields that come from it are selected as null.
        const std::vector<ResultColumn> styles =
            has(own, fieldNames[editStyle]) ? columnsOf(database, u"orvex_edit_styles") : std::vector<ResultColumn>();
        std::u16string select = u"select c.column_name";
        for (int field = 0; field < fieldCount; ++field) {
            const bool isOfStyle = field > editStyle;
            const std::u16string name(fieldNames[field]);
            // A missing column is replaced by null, so that each field keeps its place: the name
            // of the column is at 0 and a field at its number plus 1. The tag, field 13, is always
            // at 14.
            select += has(isOfStyle ? styles : own, name) ? (isOfStyle ? u", s." : u", c.") + name : u", null";
        }
        select += u" from orvex_columns c";
        // The left join also keeps columns that have no edit style, or one that is not in the
        // table of styles.
        if (!styles.empty()) select += u" left join orvex_edit_styles s on s.name = c.edit_style";
        // Is set last, so that an error above leaves it empty and no entries are read.
        select_ = select;
    } catch (const DatabaseError&) {}  // the catalog is optional
}

const Catalog::Entries& Catalog::entriesOf(std::u16string_view table) {
    // A table about which nothing is found also gets an element, so it is not read again.
    const auto [known, isNew] = tables_.try_emplace(key(table));
    try {
        if (isNew && !select_.empty()) read(table, known->second);
    } catch (const DatabaseError&) { select_.clear(); }  // for example, the catalog lacks a necessary column
    return known->second;
}

void Catalog::read(std::u16string_view table, Entries& entries) {
    readRows(database_, select_, table, fieldCount + 1, [&](const auto& text) {
        // If several rows describe the same column, the last one that is read remains.
        Entry& entry = entries[key(text(0))];
        for (int field = 0; field < fieldCount; ++field) entry[field] = text(field + 1);
    });
}

// The key is requested once for each table, first with the name as written in the select. If that
// gives nothing, the table's plain name is tried in quotes. An empty result is kept too.
bool Catalog::isKey(const std::u16string& table, std::u16string_view written, std::u16string_view column) {
    if (table.empty()) return false;
    const auto [known, isNew] = keys_.try_emplace(table);
    if (isNew && !written.empty()) known->second = database_.primaryKey(written);
    if (isNew && known->second.empty()) known->second = database_.primaryKey(quotedWith(table, u'"'));
    return std::ranges::any_of(known->second, [&](const Text& name) { return sameName(name, column); });
}

// A column without an entry stays as it is. With an entry, heading, label and format are replaced
// only by texts that are not empty, but the other properties are overwritten even if the catalog
// has no value for them.
void Catalog::apply(GeneratedColumn& column, std::u16string_view table, std::u16string_view name, bool isRenamed) {
    const Entries& entries = entriesOf(table);
    const auto found = entries.find(key(name));
    if (found == entries.end()) return;
    const Entry& entry = found->second;
    // If the user types conditions, the heading in the catalog is not used.
    const bool hasHeading = !isRenamed && !wanted_.forCriteria;
    if (hasHeading && !entry[heading].empty()) column.heading = entry[heading].view();
    if (!isRenamed && !entry[label].empty()) column.label = entry[label].view();
    if (!entry[format].empty()) column.format = entry[format];
    const Ruler ruler(wanted_.units);
    // The catalog has sizes in thousandths of an inch: 1500 at 96 pixels per inch gives 144
    // pixels, which the ruler then converts to the units of the report. Negative sizes become 0,
    // which means that the values determine the size.
    const auto pixels = [&](Field field) { return leadingLong(entry[field]) * ruler.pixelsPerInch() / 1000; };
    column.width = std::max(0, ruler.across(pixels(width)));
    column.height = std::max(0, ruler.down(pixels(height)));
    column.alignment = alignmentIn(entry[alignment]);
    column.headingAlignment = alignmentIn(entry[headingAlignment]);
    column.hasLabelAfter = isWord(entry[labelPosition], "right");
    column.showsPicture = isYes(entry[picture]);
    column.tag = entry[tag];
    column.letterCase = isWord(entry[letterCase], "upper")   ? LetterCase::upper
                        : isWord(entry[letterCase], "lower") ? LetterCase::lower
                                                             : LetterCase::any;

    column.stored.initial = entry[initial];
    column.validation = Text(ruleAbout(entry[validation], column.stored.type));
    // The message is a text, whatever the type of the column is.
    column.validationMessage = Text(ruleAbout(entry[message], ColumnType::text));
    column.stored.values = entry[codes];
    column.editedAs = editStyleIn(entry[editStyle], entry[attributes], entry[codes]);
    // Has to follow the assignment of stored.values, which is passed along with the edit style.
    if (column.editedAs && wanted_.forCriteria) makeForCriteria(*column.editedAs, column.stored.values);
}

// Reads all fonts of the table and picks the part here. If several rows match, the last one is
// used.
std::optional<GeneratedFont> Catalog::fontOf(std::u16string_view table, std::u16string_view part) {
    std::optional<GeneratedFont> font;
    if (!hasFonts_) return font;
    try {
        readRows(database_, u"select part, face, height, weight, italic, underline, strikethrough from orvex_fonts",
                 table, 7, [&](const auto& text) {
                     const int points = leadingLong(text(2));
                     // Skips only this row. A font without a positive size is ignored, so the
                     // caller gets none unless another row matches.
                     if (!sameName(text(0), part) || points <= 0) return;
                     const int pixelsPerInch = Ruler(wanted_.units).pixelsPerInch();
                     font = GeneratedFont{.face = text(1),
                                          .height = heightOfPoints(points, pixelsPerInch),
                                          .weight = leadingLong(text(3)),
                                          .italic = isYes(text(4)),
                                          .underline = isYes(text(5)),
                                          .strikethrough = isYes(text(6))};
                 });
    } catch (const DatabaseError&) { hasFonts_ = false; }
    return font;
}
