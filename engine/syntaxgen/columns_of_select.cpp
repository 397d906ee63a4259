// Gets the columns of a select from the database, and finds out whether changed rows can be saved.
#include "engine/data/database/result.h"
#include "engine/data/database/select.h"
#include "engine/messages/messages.h"
#include "engine/model/names.h"
#include "engine/syntaxgen/catalog.h"
#include "platform/db/select_notation.h"
#include "platform/db/sql_text.h"
#include "platform/text/unicode.h"

#include <algorithm>
#include <optional>

namespace {

// Where the values of a result column come from
struct Origin {
    std::u16string table, column;  // empty for a computed column, or if not known
    bool isRenamed = false;        // by the select
};

class Select {
public:
    Select(const std::u16string& sql, std::vector<ResultColumn> described)
        : sql_(sql), described_(std::move(described)), tables_(selectedTables(sql)) {
        hasOrigins_ = std::ranges::any_of(described_, [](const ResultColumn& column) { return !column.table.empty(); });
    }

    const std::vector<ResultColumn>& described() const { return described_; }
    int tableCount() const { return std::max(1, static_cast<int>(tables_.size())); }

    // The name of a table, with its schema if the select contains it. Empty if the select does not name the table.
    std::u16string fullName(std::u16string_view table) const {
        const auto found = std::ranges::find_if(tables_, [&](const SelectedTable& each) {
            const auto parts = nameParts(each.name);
            return parts && sameName(parts->back(), table);
        });
        return found == tables_.end() ? std::u16string() : nameOfTable(found->name, described_);
    }

    std::u16string onlyTable() const {
        const auto name = nameParts(::onlyTable(sql_));
        return name ? name->back() : std::u16string();
    }

    Origin originOf(std::size_t index) const {
        const ResultColumn& column = described_[index];
        Origin origin{std::u16string(column.table.view()), std::u16string(column.sourceName.view())};
        // Some databases never report from which column values come, and others do not name the columns of certain
        // types. Then look for the column in the text of the select.
        if (!hasOrigins_ || (origin.column.empty() && !origin.table.empty())) {
            const std::u16string_view expression = selectListExpression(sql_, static_cast<int>(index) + 1);
            const auto parts = nameParts(expression);
            origin.column = parts ? parts->back() : std::u16string();
            if (hasOrigins_ && expression.empty()) origin.column = column.name;
        }
        origin.isRenamed = !sameName(origin.column, column.name);
        return origin;
    }

    // Whether the result has a name for the column, and not only the text of its computation.
    bool isNamed(std::size_t index) const {
        const std::u16string_view name = described_[index].name,
                                  expression = selectListExpression(sql_, static_cast<int>(index) + 1);
        return !name.empty() && (name != expression || nameParts(expression));
    }

    // Returns the table to which changed rows can be saved. There is one only if the select returns rows of a single
    // table as they are, with their whole key.
    Text updateTable(Database& database) const {
        const std::u16string table = onlyTable();
        if (table.empty()) return {};
        for (std::size_t i = 0; i < described_.size(); ++i) {
            const Origin origin = originOf(i);
            const bool isOfTable = origin.table.empty() ? !hasOrigins_ : sameName(origin.table, table);
            if (origin.column.empty() || !isOfTable) return {};
        }
        const std::u16string name = nameOfTable(::onlyTable(sql_), described_);
        const std::vector<Text> key = database.primaryKey(name);
        const bool hasKey = !key.empty() && std::ranges::all_of(key, [&](const Text& column) { return holds(column); });
        return hasKey ? Text(name) : Text();
    }

private:
    bool holds(const Text& keyColumn) const {
        for (std::size_t i = 0; i < described_.size(); ++i)
            if (sameName(originOf(i).column, keyColumn)) return described_[i].type != DatabaseType::timestamp;
        return false;
    }

    const std::u16string& sql_;
    std::vector<ResultColumn> described_;
    std::vector<SelectedTable> tables_;
    bool hasOrigins_;
};

int usualCharacters(const ResultColumn& column) {
    constexpr int date = 12, time = 10, datetime = 22, longText = 40;  // longText also if the length is not known
    switch (column.type) {
        case DatabaseType::text:
        case DatabaseType::longText:
        case DatabaseType::timestamp:
            return column.length <= 0 || column.length >= unlimitedTextLength ? longText : column.length;
        case DatabaseType::time:
            return time;
        case DatabaseType::datetime:
            return datetime;
        default:
            return date;
    }
}

// The name of a column in the database, with its table if that is known. It is in quotes if it could be read as another
// name, for example because it contains a point or ends with a space.
Text databaseNameOf(const Origin& origin) {
    std::vector<std::u16string> parts = {origin.column};
    std::u16string plain = origin.column, quoted = quotedWith(origin.column, u'"');
    if (!origin.table.empty()) {
        parts.insert(parts.begin(), origin.table);
        plain = origin.table + u'.' + plain;
        quoted = quotedWith(origin.table, u'"') + u'.' + quoted;
    }
    return Text(partsOf(plain) == parts ? plain : quoted);
}

GeneratedColumn columnFor(const Select& select, std::size_t index, int tables) {
    const ResultColumn& described = select.described()[index];
    if (described.type == DatabaseType::blob)
        throw CannotWrite(vxFormatMessage(MessageName::typeNeedsStatement, {described.name}));
    const Origin origin = select.originOf(index);
    const int number = static_cast<int>(index) + 1;
    const bool isNamed = select.isNamed(index);
    const bool hasTable = !origin.table.empty() && !origin.isRenamed;
    const std::u16string source = (hasTable ? origin.table + u'.' : u"") + std::u16string(described.name.view());

    GeneratedColumn column;
    VX_COLUMN_DESC& stored = column.stored;
    stored.name = vxGenTableName({.source = source, .number = number, .isComputed = !isNamed, .tables = tables});
    stored.databaseName = origin.column.empty() ? stored.name : databaseNameOf(origin);
    stored.type = columnTypeFor(described.type);
    stored.length = described.length;
    stored.decimalPlaces = described.scale;
    stored.isIdentity = described.isIdentity;
    stored.isInWhereClause = described.type != DatabaseType::longText;
    column.heading = headingOf(isNamed ? described.name : stored.name);
    column.label = column.heading + u":";
    if (hasTable && tables > 1) column.heading = headingOf(origin.table) + u"\r\n" + column.heading;
    column.digits = std::max(0, described.digits - described.scale);
    column.format = formatFor(column);
    column.characters = usualCharacters(described);
    return column;
}

// Takes the fonts that the catalog has for the table of the first column. If the user types conditions into the columns
// (Presentation::forCriteria), a font in `wanted` whose face is not the default takes precedence.
void takeFonts(GeneratedTable& table, Catalog& catalog, std::u16string_view name, const Presentation& wanted) {
    const bool besideFields = wanted.style == Style::form || wanted.style == Style::label;
    const auto isOpen = [&](const GeneratedLook& look) {
        return !wanted.forCriteria || look.font.face == GeneratedFont().face;
    };
    if (isOpen(wanted.column)) table.columnFont = catalog.fontOf(name, u"data");
    if (isOpen(wanted.text)) table.textFont = catalog.fontOf(name, besideFields ? u"label" : u"heading");
}

}  // namespace

GeneratedTable describeSource(const std::shared_ptr<Database>& database, const Text& source,
                              const std::vector<RetrievalArgument>& arguments, const Presentation& wanted) {
    GeneratedTable table = {.source = source, .arguments = arguments};
    if (!source.given()) return table;
    if (!database) throw CannotWrite(vxFormatMessage(MessageName::noTransaction));
    std::u16string statement(source.view());
    try {
        if (isSelectNotation(statement)) statement = selectNotationToSql(statement, *database);
        const auto complete = describeWithoutArguments(*database, onOneLine(statement), arguments);
        if (!complete) throw CannotWrite(vxFormatMessage(MessageName::badSelectArguments));
        table.isProcedure = procedureCall(complete->sql).has_value();
        const Select select(complete->sql, complete->columns);
        refuseTooMany(select.described().size());

        const bool canUpdate = !table.isProcedure && !wanted.readOnly && wanted.style != Style::group;
        if (canUpdate) table.updateTable = select.updateTable(*database);
        std::vector<DeclaredColumn> declared;
        if (!table.updateTable.empty()) declared = database->tableColumns(table.updateTable);
        const auto declaredAs = [&](std::u16string_view name) {
            const auto found =
                std::ranges::find_if(declared, [&](const DeclaredColumn& each) { return sameName(each.name, name); });
            return found == declared.end() ? DeclaredColumn() : *found;
        };
        const int tables = std::max(select.tableCount(), wanted.qualifiesNames ? 2 : 1);
        Catalog catalog(*database, wanted);
        for (std::size_t i = 0; i < select.described().size(); ++i) {
            const ResultColumn& described = select.described()[i];
            GeneratedColumn& column = table.columns.emplace_back(columnFor(select, i, tables));
            const Origin origin = select.originOf(i);
            const std::u16string name = origin.table.empty() ? select.onlyTable() : origin.table;
            catalog.apply(column, name, origin.column, origin.isRenamed);
            if (i == 0) takeFonts(table, catalog, name, wanted);
            column.isIdentifier = catalog.isKey(name, select.fullName(name), origin.column);
            const DeclaredColumn facts = declaredAs(origin.column);
            column.stored.isUpdatable = !table.updateTable.empty() && !facts.isComputed;
            column.stored.isInWhereClause &= facts.isComparable;
            column.stored.isKey = !table.updateTable.empty() && column.isIdentifier;
            const bool isOfTheDatabase = described.isIdentity || described.type == DatabaseType::timestamp;
            column.isStop = wanted.forCriteria || (column.stored.isUpdatable && !isOfTheDatabase);
        }
    } catch (const DatabaseError& error) {
        throw CannotWrite(vxFormatMessage(MessageName::failedStatement, {error.text(), statement}));
    }
    return table;
}
