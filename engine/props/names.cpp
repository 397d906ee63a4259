/*
 * Turns the words of a Modify statement into what they mean in a report: an object, a column or a
 * band, together with the table entry of the attribute. takeName() reads and splits the text
 * first. Then findAttribute() looks the attribute up for an object or a column, and
 * findReportAttribute() for the report and its bands. Both share the scanner's position with the
 * caller, so text they have accepted stays consumed even if the lookup fails. A failed lookup
 * gives a null entry, which changeAttribute() turns into Outcome::failed. Column numbers start at
 * 1, and 0 stands for no column.
 */
#include "engine/props/names.h"

#include "engine/compiler/attributes/tables.h"
#include "engine/compiler/context.h"
#include "engine/expr/symbols.h"
#include "engine/model/embedded.h"
#include "engine/model/names.h"
#include "engine/rows/rows.h"
#include "platform/text/unicode.h"
#include "platform/values/number_text.h"

#include <algorithm>

namespace {

constexpr std::size_t longestName = 127;

// Reads the rest of a name such as "#3.format", which gives column 3 and the attribute "format".
// The object in the result is null if no column object shows the column.
TakenName columnOfNumber(Scanner& scanner, VX_INSTANCE& instance, const Token& number) {
    const int column = leadingLong(number.content);
    // hasColumn() has to come first, because column() is only meaningful for a number in the
    // table. A destroyed column can still have its entry there, hence the second test.
    const bool exists = instance.table->hasColumn(column) && !instance.table->column(column).isDestroyed;
    if (!scanner.accept(u'.') || !exists) return {TakenName::Kind::wrong};
    const auto attribute = scanner.take(TokenKind::word);
    if (!attribute) return {TakenName::Kind::wrong};
    return {TakenName::Kind::column, nameIn(*attribute), objectShowing(instance, column), column};
}

}  // namespace

// Cuts the name to `longestName` UTF-16 units and makes it lower case, so that the comparisons
// with literals such as u"orvex" work whatever the case in the text.
std::u16string nameIn(const Token& token) {
    std::u16string name(token.content.substr(0, longestName));
    makeLowerCase(name);
    return name;
}

int columnCalled(VX_INSTANCE& instance, std::u16string_view name) {
    if (const int column = findColumn(symbolsOf(instance), name)) return column;
    // findColumn() is for expressions, and does not find computed columns.
    const auto& columns = instance.table->columns;
    const auto found = std::ranges::find_if(
        columns, [&](const VX_COLUMN_DESC& column) { return column.compute && sameName(column.name, name); });
    // The position in the vector counts from 0, but column numbers count from 1: the third entry
    // is column 3.
    return found == columns.end() ? 0 : static_cast<int>(found - columns.begin()) + 1;
}

// Takes a column given by name or by number. Returns 0 if there is no such column, but -1 if the
// next token is neither, so callers can tell an unknown column from other text.
int takeColumn(Scanner& scanner, VX_INSTANCE& instance) {
    if (const auto word = scanner.take(TokenKind::word)) return columnCalled(instance, nameIn(*word));
    const auto token = scanner.take(TokenKind::columnNumber);
    if (!token) return -1;
    const int number = leadingLong(token->content);
    return instance.table->hasColumn(number) ? number : 0;
}

TakenName takeName(Scanner& scanner, VX_INSTANCE& instance) {
    using enum TakenName::Kind;
    if (const auto number = scanner.take(TokenKind::columnNumber)) return columnOfNumber(scanner, instance, *number);
    const auto token = scanner.take(TokenKind::word);
    if (!token) return {};
    const std::u16string path = nameIn(*token);
    // Only the first period splits the path, so "price.font.face" gives the name "price" and the
    // attribute "font.face". A word without a period is returned whole, for the caller to
    // interpret.
    const std::size_t period = path.find(u'.');
    if (period == path.npos) return {word, path};

    const std::u16string_view name = std::u16string_view(path).substr(0, period);
    const std::u16string attribute = path.substr(period + 1);
    if (name == u"orvex") return {report, attribute};
    VX_GOB* const named = objectNamed(instance, Text(name));
    // If a computed field has the same name as a column, the name means the field. Only before ".id", the name means
    // the column.
    const bool wantsNumber = as<VX_GOB_COMPUTE>(named) && attribute == u"id";
    const int number = !named || wantsNumber ? columnCalled(instance, name) : 0;
    // If a computed field is asked for its "id" but no column has its name, `number` is 0 and the
    // field itself is used after all.
    if (named && number == 0) {
        const auto* shown = as<VX_GOB_COLUMN>(named);
        return {object, attribute, named, shown ? shown->column : 0};
    }
    return number ? TakenName{column, attribute, nullptr, number} : TakenName{wrong};
}

// `name` has to be of the kind object or column. Without an object, the attribute is looked up as
// for a column object, but the owner is null, which changeByRow() refuses unless the attribute is
// borrowed.
FoundAttribute findAttribute(VX_INSTANCE& instance, const TakenName& name) {
    const Schema& schema = schemaOf(name.object ? name.object->kind : ObjectKind::column);
    FoundAttribute found{{name.object, &schema, instance}, schema.find(name.attribute)};
    if (name.object && name.object->kind == ObjectKind::crosstab) found.entry = nullptr;
    // A borrowed attribute is listed for the object but stored in the column of the table. So the
    // owner and the schema are both replaced, and the entry is looked up again in the new schema.
    if (!found.entry || !found.entry->borrowed) return found;
    const Schema& ofColumn = schemaOf(tableColumnTable);
    return {{&instance.table->column(name.column), &ofColumn, instance}, ofColumn.find(found.entry->attribute->name)};
}

namespace {

// A null `band` gives a null entry, so callers can pass on the result of a search for a band
// unchecked.
FoundAttribute ofBand(VX_INSTANCE& instance, VX_BAND* band, const AttributeTable& table, std::u16string_view name) {
    const Schema& schema = schemaOf(table);
    return {{band, &schema, instance}, band ? schema.find(name) : nullptr};
}

// Reads what follows "header[", or "header.color[" if `attribute` is "color".
FoundAttribute ofHeaderLevel(VX_INSTANCE& instance, Scanner& scanner, std::u16string_view attribute) {
    const FoundAttribute none{{nullptr, nullptr, instance}};
    const auto level = scanner.take(TokenKind::integer);
    if (!level || !scanner.accept(u']')) return none;
    VX_BAND* const band = headerOfLevel(instance, leadingLong(level->content));
    if (!attribute.empty()) return ofBand(instance, band, bandTable, attribute);
    const auto name = scanner.accept(u'.') ? scanner.take(TokenKind::word) : std::nullopt;
    return name ? ofBand(instance, band, bandTable, name->content) : none;
}

// Finds an attribute of a group's header or trailer, such as "1.color". Numbers below 1 mean the first group.
FoundAttribute ofGroupBand(VX_INSTANCE& instance, std::u16string_view band, std::u16string_view suffix) {
    // For "trailer.2.color", `suffix` is "2.color": the number selects group 2, and the part after
    // the period is the attribute "color".
    VX_GROUP* const group = instance.group(std::max(1, leadingLong(suffix)));
    const std::size_t period = suffix.find(u'.');
    if (!group || period == suffix.npos || (band != u"header" && band != u"trailer"))
        return {{nullptr, nullptr, instance}};
    return ofBand(instance, band == u"header" ? &group->header : &group->trailer, groupBandTable,
                  suffix.substr(period + 1));
}

}  // namespace

// The forms for bands are tried before the report's own table. "header" only leads to a header
// level if a "[" follows in the scanner. Otherwise nothing is consumed, and the name goes through
// the tests below.
FoundAttribute findReportAttribute(VX_INSTANCE& instance, Scanner& scanner, std::u16string_view name) {
    const std::size_t period = name.find(u'.');
    if (name.substr(0, period) == u"header" && scanner.accept(u'['))
        return ofHeaderLevel(instance, scanner, period == name.npos ? u"" : name.substr(period + 1));
    if (period != name.npos && period + 1 < name.size() && isDigit(name[period + 1]))
        return ofGroupBand(instance, name.substr(0, period), name.substr(period + 1));

    const Schema& schema = schemaOf(orvexTable);
    FoundAttribute found{{&instance, &schema, instance}, schema.find(name)};
    // The index in parentheses is optional. But once "(" is accepted, a number and ")" have to
    // follow, or the entry becomes null.
    if (!found.entry || !found.entry->attribute->more.indexed || !scanner.accept(TokenKind::open)) return found;
    const auto index = readLong(scanner);
    if (!index || !scanner.accept(TokenKind::close)) found.entry = nullptr;
    found.index = index.value_or(0);
    return found;
}

// Finds the band by its place in the order of forEachBand(): the third band of `other` corresponds
// to the third of `instance`. This relies on both reports having their bands in the same order, as
// a crosstab and its definition do. Returns null if `ofOther` is not a band of `other`, or if
// `instance` has too few bands.
VX_BAND* bandLike(VX_INSTANCE& instance, VX_INSTANCE& other, const VX_BAND& ofOther) {
    std::vector<VX_BAND*> own;
    forEachBand(instance, [&](VX_BAND& band) { own.push_back(&band); });
    VX_BAND* found = nullptr;
    std::size_t place = 0;
    forEachBand(other, [&](const VX_BAND& band) {
        if (&band == &ofOther && place < own.size()) found = own[place];
        ++place;
    });
    return found;
}

// Returns 0 if the object is neither a column object nor one with a blob source.
int columnShownBy(const VX_GOB& object) {
    if (const auto* column = as<VX_GOB_COLUMN>(&object)) return column->column;
    const BlobSource* source = blobSourceOf(&object);
    return source ? source->column : 0;
}

// `column` has to be a number that exists in the table. Returns null if the column is not shown,
// or is shown by another kind of object.
VX_GOB_COLUMN* objectShowing(VX_INSTANCE& instance, int column) {
    return as<VX_GOB_COLUMN>(instance.table->column(column).shownBy);
}

int rowCountOf(const VX_INSTANCE& instance) { return instance.rows.set ? instance.rows.set->count() : 0; }
