#include "engine/syntaxgen/columns.h"

#include "engine/compiler/write.h"
#include "engine/messages/messages.h"
#include "engine/model/names.h"
#include "engine/rows/rows.h"
#include "platform/db/select_notation.h"
#include "platform/db/sql_text.h"
#include "platform/text/unicode.h"

#include <algorithm>

bool GeneratedColumn::isNumeric() const {
    using enum ColumnType;
    constexpr ColumnType numeric[] = {number, decimal, real, wholeNumber, unsignedNumber};
    return std::ranges::find(numeric, stored.type) != std::end(numeric);
}

void refuseTooMany(std::size_t columns) {
    constexpr std::size_t mostColumns = 1000;
    if (columns > mostColumns) throw CannotWrite(vxFormatMessage(MessageName::tooManyColumns, {u"1000"}));
}

Text formatFor(const VX_COLUMN_DESC& column) {
    if (column.type != ColumnType::decimal || column.decimalPlaces <= 0) return {};
    return Text(u"#,##0." + std::u16string(column.decimalPlaces, u'0'));
}

std::u16string headingOf(std::u16string_view name) {
    std::u16string heading;
    for (const char16_t character : name) {
        const bool beginsWord = heading.empty() || heading.back() == u' ';
        if (character != u'_')
            heading += beginsWord ? upperCase(character) : character;
        else if (!beginsWord)
            heading += u' ';
    }
    return std::u16string(withoutTrailing(heading));
}

namespace {

void complete(GeneratedColumn& column, int number) {
    constexpr int usualCharacters = 8;
    VX_COLUMN_DESC& stored = column.stored;
    if (stored.type == ColumnType::timestamp) stored.type = ColumnType::text;
    if (!column.isComputed() && columnTypeText(stored).empty())
        throw CannotWrite(vxFormatMessage(MessageName::typeNeedsStatement, {stored.name}));
    if (!stored.databaseName.given()) stored.databaseName = Text(stored.name.view());
    if (column.heading.empty()) column.heading = headingOf(stored.name);
    if (column.label.empty()) column.label = column.heading + u":";
    if (wordOrQuoted(stored.name) != stored.name.view())  // no expression could name it
        stored.name = vxGenTableName({.source = stored.name, .number = number});
    if (column.characters == 0) column.characters = stored.length > 0 ? stored.length : usualCharacters;
    if (!column.format.given()) column.format = formatFor(stored);
}

bool isCallOfProcedure(const Text& source) {
    const std::size_t begin = source.view().find_first_not_of(u" \t\r\n(");
    if (begin == source.view().npos) return false;
    const std::u16string_view text = source.view().substr(begin);
    return !isSelectNotation(text) && findKeyword(text, u"select") != 0 && findKeyword(text, u"with") != 0;
}

}  // namespace

void completeColumns(GeneratedTable& table, const Presentation& wanted) {
    refuseTooMany(table.columns.size());
    const auto& totals = wanted.crosstab.computations;
    int number = 0;
    for (GeneratedColumn& column : table.columns) {
        complete(column, ++number);
        column.isStop = !column.isComputed() && !wanted.readOnly && wanted.style != Style::crosstab;
        const int value = number - 1 - wanted.crosstab.rowCount;
        if (!column.total.given() && value >= 0 && !totals.empty())
            column.total = totals[static_cast<std::size_t>(value) % totals.size()];
    }
    table.isProcedure = isCallOfProcedure(table.source);
}
