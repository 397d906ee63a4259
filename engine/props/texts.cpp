/*
 * Builds strings from a report by walking its rows, columns, bands or arguments and appending to
 * one result. The text of the rows first settles how the columns are shown and then applies that
 * row after row, while the syntax is made from the stored values directly. Listing names also
 * changes the report: a nameless column or object is given a free name, which is stored in it and
 * entered in the name tables. A destroyed column keeps its place in the table, so loops over
 * columns have to test for it.
 */
#include "engine/props/texts.h"

#include "engine/compiler/write.h"
#include "engine/expr/attr_value.h"
#include "engine/expr/symbols.h"
#include "engine/expr/value_text.h"
#include "engine/items/typed_text.h"
#include "engine/model/column_object.h"
#include "engine/model/rich_text.h"
#include "engine/props/names.h"
#include "engine/rows/rows.h"
#include "platform/text/unicode.h"
#include "platform/values/decimal.h"
#include "platform/values/number_text.h"

#include <optional>

namespace {

// Rows

FormatKind kindOf(ColumnType type) {
    // The cast relies on ColumnType and FormatKind having the same numbers for the types up to
    // time, so a new enumerator must not shift these. Of the types after time, timestamp counts as
    // text and the others as numbers.
    return type <= ColumnType::time        ? static_cast<FormatKind>(type)
           : type == ColumnType::timestamp ? FormatKind::text
                                           : FormatKind::number;
}

// The edit mask of the object that shows the column, if it has one.
std::optional<DisplayFormat> maskOf(VX_INSTANCE& instance, int column) {
    const VX_GOB_COLUMN* shown = objectShowing(instance, column);
    const EditMask* style = shown ? as<EditMask>(shown->edit) : nullptr;
    if (!style || !style->mask) return {};
    // The mask is an attribute that has to be evaluated. This happens once for the whole text,
    // because columnsWithText runs before the loop over the rows.
    return DisplayFormat::prepareMask(vxEvalStringAttr(instance, style->mask),
                                      kindOf(instance.table->column(column).type));
}

struct ShownColumn {
    int number;
    ColumnType type;
    std::optional<DisplayFormat> mask;
};

std::vector<ShownColumn> columnsWithText(VX_INSTANCE& instance) {
    std::vector<ShownColumn> columns;
    // Column numbers begin at 1, so the last one equals columnCount().
    for (int number = 1; number <= instance.table->columnCount(); ++number) {
        const VX_COLUMN_DESC& column = instance.table->column(number);
        if (column.isDestroyed || column.type == ColumnType::blob) continue;
        // In query mode a column is treated as text without a mask, whatever its own type is.
        if (instance.queryMode)
            columns.push_back({number, ColumnType::text, {}});
        else
            columns.push_back({number, column.type, maskOf(instance, number)});
    }
    return columns;
}

// A value ends with a comma, but null ends with a space instead, and a number has a space before
// it. The numbers 5, null and 7 give " 5,null  7,". Null must be handled first, because
// valueAsSyntax does not take it.
void appendSyntaxValue(std::u16string& out, const Value& value, ColumnType type) {
    if (isNull(value)) {
        out += u"null ";
        return;
    }
    if (holdsNumbers(type)) out += u' ';
    out += valueAsSyntax(value, type) + u',';
}

// Names

// Makes names with numbers, and skips those that are in use.
class NewNames {
public:
    explicit NewNames(VX_INSTANCE& instance) : instance_(instance) {}
    // The counter only goes up, so one NewNames does not repeat a name, even if the last one is
    // not in a table yet. If an object is called obj_1 and a column obj_2, the first result is
    // obj_3.
    Text next() {
        for (;;) {
            std::u16string name = u"obj_";
            appendNumber(name, ++last_);
            if (!instance_.objectNames.contains(Text(name)) && !findColumn(symbolsOf(instance_), name))
                return Text(name);
        }
    }

private:
    VX_INSTANCE& instance_;
    int last_ = 0;
};

void appendName(std::u16string& names, const Text& name) {
    if (!names.empty()) names += u'\t';
    names += name.view();
}

enum class Columns : std::uint8_t { all, notNamedAsTheirObject };

void appendColumnNames(std::u16string& names, VX_INSTANCE& instance, NewNames& newNames, Columns which) {
    for (VX_COLUMN_DESC& column : instance.table->columns) {
        const bool isField = column.isDestroyed && column.compute;  // a computed column that Modify has created
        if (column.isDestroyed && !(isField && which == Columns::all)) continue;
        // The name is stored in the column before the comparison below, which needs it.
        if (column.name.empty()) column.name = newNames.next();
        // An object with the same name as its column is listed by appendObjectNames, so the column
        // is left out here. Otherwise objectNames would return that name twice.
        const bool hasObject = column.shownBy && sameName(column.shownBy->name, column.name);
        if (which == Columns::all || !hasObject) appendName(names, column.name);
    }
    // The loop may have named columns, and they must be found by these names from now on.
    vxBuildColumnNameTable(instance);
}

void appendObjectNames(std::u16string& names, VX_INSTANCE& instance, NewNames& newNames,
                       const std::vector<std::unique_ptr<VX_GOB>>& objects) {
    for (const auto& object : objects) {
        // A crosstab is neither listed nor given a name.
        if (object->kind == ObjectKind::crosstab) continue;
        if (object->name.empty()) {
            object->name = newNames.next();
            // Registers the new name, so that later searches for a free name see that it is taken.
            instance.objectNames.try_emplace(object->name, object.get());
        }
        appendName(names, object->name);
    }
}

}  // namespace

// Tries the types with their own notation first. Just the last line, for the remaining types,
// depends on the column type.
std::u16string valueAsSyntax(const Value& value, ColumnType type) {
    if (const Text* text = std::get_if<Text>(&value)) return quotedText(*text);
    if (const VX_DECIMAL* decimal = std::get_if<VX_DECIMAL>(&value)) return std::u16string(plainText(*decimal));
    if (const double* number = std::get_if<double>(&value)) return std::u16string(plainText(*number));
    return std::u16string(vxValueToPlainText(value, type));
}

std::u16string rowsAsText(VX_INSTANCE& instance) {
    std::u16string text;
    const std::vector<ShownColumn> columns = columnsWithText(instance);
    const RowSet& rows = *instance.rows.set;
    for (int row = 0; row < rows.count(); ++row) {
        if (row > 0) text += u"\r\n";
        const RowId id = rows.rows()[row];
        for (const ShownColumn& column : columns) {
            // Compares addresses to recognize the first column, so the loop must go over
            // references and not copies.
            if (&column != &columns.front()) text += u'\t';
            const Value value = rows.value(id, column.number);
            const Text shown =
                column.mask ? vxValueToEditText(value, column.type, &*column.mask) : textToEdit(value, column.type);
            text += shown.view();
        }
    }
    return text;
}

std::u16string rowsAsSyntax(VX_INSTANCE& instance) {
    std::u16string text = u"data(";
    const RowSet& rows = *instance.rows.set;
    // Nothing marks the end of a row: two columns and three rows give six values in sequence. A
    // reader can divide them only by the number of columns, so the same columns must be skipped in
    // every row. Unlike in rowsAsText, computed columns are left out.
    for (const RowId row : rows.rows())
        for (int number = 1; number <= instance.table->columnCount(); ++number) {
            const VX_COLUMN_DESC& column = instance.table->column(number);
            if (!column.isDestroyed && !column.compute && column.type != ColumnType::blob)
                appendSyntaxValue(text, rows.value(row, number), column.type);
        }
    return text + u") ";
}

std::u16string objectNames(VX_INSTANCE& instance, Named which) {
    std::u16string names;
    // One NewNames serves the whole list, and new names are numbered in the order of the steps
    // below.
    NewNames newNames(instance);
    if (instance.richText)
        for (const auto* fields : {&instance.richText->columns, &instance.richText->computes})
            appendObjectNames(names, instance, newNames, *fields);
    if (which == Named::all) appendColumnNames(names, instance, newNames, Columns::notNamedAsTheirObject);
    const auto append = [&](const VX_BAND& band) { appendObjectNames(names, instance, newNames, band.objects); };
    if (instance.background) append(*instance.background);
    append(instance.header);
    for (const auto& band : instance.furtherHeaders) append(*band);
    append(instance.detail);
    append(instance.footer);
    append(instance.summary);
    for (const auto& group : instance.groups) {
        append(group->header);
        append(group->trailer);
    }
    if (instance.foreground) append(*instance.foreground);
    return names;
}

std::u16string columnNames(VX_INSTANCE& instance) {
    std::u16string names;
    NewNames newNames(instance);
    appendColumnNames(names, instance, newNames, Columns::all);
    return names;
}

std::u16string argumentLines(const VX_TABLE& table) {
    std::u16string lines;
    for (const RetrievalArgument& argument : table.arguments) {
        if (!lines.empty()) lines += u'\n';
        ((lines += argument.name.view()) += u'\t') += argumentTypeText(argument);
    }
    return lines;
}
