/*
 * Collects, for one row, the written forms of the values in password columns and replaces them in
 * texts that are shown. The constructor does all the reading from the row set, so the object can
 * be used after the row has changed. It fills two lists: literals as a statement contains them,
 * with quotes around texts, and plain values as a database may repeat them in a message.
 * Statements are searched for the literals only, errors for both.
 */
#include "engine/data/database/hidden_values.h"

#include "engine/expr/value_text.h"
#include "engine/model/column_object.h"
#include "engine/rows/rows.h"
#include "platform/db/sql_text.h"
#include "platform/db/stored_values.h"
#include "platform/text/unicode.h"

#include <algorithm>
#include <set>

namespace {

std::set<int> hiddenColumns(const RowSet& rows) {
    std::set<int> columns;
    // Goes through every report that shows the rows. A password field in one of them hides the
    // column in the messages of all.
    for (VX_INSTANCE* shows : rows.shownBy)
        forEachObject(*shows, [&](const VX_GOB& object) {
            const auto* column = as<VX_GOB_COLUMN>(&object);
            const auto* field = column ? as<EditField>(column->edit) : nullptr;
            const bool isKept = column && column->column >= 1 && column->column <= rows.columnCount();
            if (isKept && field && field->password) columns.insert(column->column);
        });
    return columns;
}

// Replaces whole words only, because a short value may be part of many words.
std::u16string hidden(std::u16string text, const std::u16string& value) {
    constexpr std::u16string_view dots = u"***";
    // A border is within a word if there are name characters on both sides of it. So the value 12
    // is left alone in 128, but replaced in "= 12,".
    const auto isWithin = [&](std::size_t border) {
        return border > 0 && border < text.size() && isInName(text[border - 1]) && isInName(text[border]);
    };
    // `value` must not be empty, or the search would find it at every position and never end.
    // After a replacement it continues behind the dots, so these are not searched again.
    for (std::size_t at = text.find(value); at != text.npos; at = text.find(value, at)) {
        if (isWithin(at) || isWithin(at + value.size())) {
            ++at;
        } else {
            text.replace(at, value.size(), dots);
            at += dots.size();
        }
    }
    return text;
}

std::u16string withTwoBackslashes(const std::u16string& text) {
    std::u16string written;
    for (const char16_t unit : text) written.append(unit == u'\\' ? 2 : 1, unit);
    return written;
}

// Returns the forms in which a number can be in a statement, or in a message of the database. They do not depend on the
// region.
std::vector<std::string> writtenForms(const Value& value) {
    if (const VX_DECIMAL* decimal = std::get_if<VX_DECIMAL>(&value))
        return {decimalText(*decimal), shortDecimalText(*decimal)};
    const double* number = std::get_if<double>(&value);
    if (!number) return {};
    return {numberText(*number), numberText(static_cast<float>(*number)), exponentText(*number)};
}

std::u16string hidden(const Text& text, const std::vector<std::u16string>& values) {
    std::u16string told(text);
    for (const std::u16string& value : values) told = hidden(std::move(told), value);
    return told;
}

}  // namespace

HiddenValues::HiddenValues(const VX_INSTANCE& owner, BufferRow place) {
    const RowSet& rows = *owner.rows.set;
    const auto ids = rows.rows(place.buffer);
    // Rows count from 1 here. For row 0 or one past the end both lists stay empty, and texts come
    // back unchanged.
    if (place.row < 1 || static_cast<std::size_t>(place.row) > ids.size()) return;
    const RowId row = ids[place.row - 1];
    for (const int column : hiddenColumns(rows)) {
        const ColumnType type = rows.type(column);
        // The value before an edit is hidden too, because a statement can contain it as well as
        // the new one.
        for (const Value& value : {rows.value(row, column), rows.valueBefore(row, column)}) {
            const std::u16string plain(vxValueToPlainText(value, type));
            if (isNull(value) || plain.empty()) continue;
            values_.push_back(plain);
            literals_.push_back(type == ColumnType::text ? quotedWith(plain, u'\'') : plain);
            if (type == ColumnType::text && plain.find(u'\\') != plain.npos)  // some databases need two backslashes
                literals_.push_back(quotedWith(withTwoBackslashes(plain), u'\''));
            for (const std::string& written : writtenForms(value))
                for (auto* each : {&literals_, &values_}) each->push_back(sqlText(written));
        }
    }
    // The longest first, because one may be the beginning of another.
    for (auto* each : {&literals_, &values_}) std::ranges::sort(*each, std::ranges::greater(), &std::u16string::size);
}

Text HiddenValues::without(const Text& statement) const { return Text(hidden(statement, literals_)); }

DatabaseError HiddenValues::without(const DatabaseError& error) const {
    // The literals go first, so that a quoted value disappears together with its quotes. The
    // second pass finds values that the message repeats without them.
    return DatabaseError(error.code(), hidden(Text(hidden(error.text(), literals_)), values_));
}
