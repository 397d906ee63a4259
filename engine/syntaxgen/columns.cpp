#include "engine/syntaxgen/columns.h"

#include "engine/compiler/write.h"
#include "engine/data/rows.h"
#include "engine/messages/messages.h"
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
    constexpr int tooMany = 92;
    if (columns > mostColumns) throw CannotWrite(vxFormatMessage(tooMany, {u"1000"}));
}

Text formatFor(const VX_COLUMN_DESC& column) {
    if (column.type != ColumnType::decimal || column.decimalPlaces <= 0) return {};
    return Text(u"#,##0." + std::u16string(static_cast<std::size_t>(column.decimalPlaces), u'0'));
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

void completeColumns(GeneratedTable& table, const Presentation& wanted) {
    constexpr int wrongType = 57, usualCharacters = 8;
    refuseTooMany(table.columns.size());
    for (GeneratedColumn& column : table.columns) {
        if (column.stored.type == ColumnType::timestamp) column.stored.type = ColumnType::text;
        if (!column.isComputed() && columnTypeText(column.stored).empty())
            throw CannotWrite(vxFormatMessage(wrongType, {column.stored.name}));
        if (!column.stored.databaseName.given()) column.stored.databaseName = column.stored.name;
        if (column.heading.empty()) column.heading = headingOf(column.stored.name);
        if (column.label.empty()) column.label = column.heading + u":";
        if (column.characters == 0)
            column.characters = column.stored.length > 0 ? column.stored.length : usualCharacters;
        if (!column.format.given()) column.format = formatFor(column.stored);
        const auto value = static_cast<int>(&column - table.columns.data()) - wanted.crosstab.rowCount;
        if (const auto& totals = wanted.crosstab.computations; !column.total.given() && value >= 0 && !totals.empty())
            column.total = totals[static_cast<std::size_t>(value) % totals.size()];
        column.isStop = !column.isComputed() && !wanted.readOnly && wanted.style != Style::crosstab;
    }
    const Text& source = table.source;
    const std::size_t begin = source.view().find_first_not_of(u" \t\r\n(");
    const std::u16string_view text = begin == source.view().npos ? u"" : source.view().substr(begin);
    table.isProcedure = source.given() && !isSelectNotation(text) && findKeyword(text, u"select") != 0 &&
                        findKeyword(text, u"with") != 0;
}
