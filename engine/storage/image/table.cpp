/*
 * Writes the data definition of a report as one block and reads it back: its columns, SQL,
 * retrieval arguments, update methods, sort keys and stored rows. The block has a head with fixed
 * offsets, followed by a descriptor for the row header and one for each column; lists, texts and
 * rows are blocks of their own, to which the head refers by number. Reading takes two steps.
 * readColumns creates the table with the types of its columns, and readTable fills in the rest,
 * checking column numbers against them. The objects that show columns must be handled before
 * copyTable and readTable, since both look them up to link them to their columns.
 */
#include "engine/data/column_value.h"
#include "engine/expr/node.h"
#include "engine/model/column_types.h"
#include "engine/storage/data_stream.h"
#include "engine/storage/image/parts.h"
#include "platform/text/unicode.h"
#include "platform/values/decimal.h"

#include <algorithm>

namespace {

// Descriptors follow the head without gaps. Number 0 describes the row header, so the columns of
// the report start at number 1.
constexpr int tableHead = 272, descriptorSize = 64;
constexpr std::uint8_t rowHeaderType = 16;
constexpr std::uint32_t rowHeaderLength = 26;
constexpr std::uint8_t anyCriteriaDialog = 0x04;
// Stored in place of the table's name if the report has no table to update, but procedures or statements that save the
// changes.
constexpr std::u16string_view nameOfNone = u"Stored Procedure";
constexpr char16_t referenceMark = u'\u0100';  // marks a host variable in SQL

// SQL and its host variables

// In a stored statement, the character `referenceMark` stands for each host variable. Returns these variables in their
// order. If the statement itself contains this character, it is stored like a host variable whose name is the
// character.
std::vector<SqlText::Piece> referencesOf(const SqlText& sql) {
    std::vector<SqlText::Piece> references;
    for (const SqlText::Piece& piece : sql.pieces) {
        // A mark in plain text gets an entry too, so two marks in one piece add two entries.
        // Without them, readSql would take such a mark for the next host variable.
        if (piece.isReference)
            references.push_back(piece);
        else
            references.resize(references.size() + numberOf(referenceMark, piece.text),
                              {std::u16string_view(&referenceMark, 1)});
    }
    return references;
}

// Marks in plain text are copied unchanged. The marks in the result therefore have the same number
// and order as the entries of referencesOf, which readSql needs to match them.
std::u16string markedText(const SqlText& sql) {
    std::u16string text;
    for (const SqlText::Piece& piece : sql.pieces)
        text += piece.isReference ? std::u16string_view(&referenceMark, 1) : piece.text.view();
    return text;
}

BlockId copyReferences(ReportWriter& out, const SqlText& sql) {
    const std::vector<SqlText::Piece> references = referencesOf(sql);
    if (references.empty()) return 0;
    // An item has the block of the name, the position of the retrieval argument in 16 bits, and 2
    // unused bytes.
    const OutBlock list = out.newList(references.size(), 8);
    int offset = 4;
    for (const SqlText::Piece& reference : references) {
        list.set(offset, copyCharacters(out.image, reference.text));
        list.set(offset + 4, static_cast<std::int16_t>(reference.argument));
        offset += 8;
    }
    return list.id;
}

// Splits the marked text into pieces again. Take the text "x = M and y = M", where M is the mark,
// with a first entry for argument 0 and a second with a negative argument. The result is the plain
// piece "x = ", the host variable, and the plain piece " and y = M".
SqlText readSql(ReportReader& in, const InBlock& table) {
    SqlText sql;
    std::u16string plain;
    // Ends the plain piece gathered so far. An empty one is left out, and the exchange clears
    // `plain` for the text after the next host variable.
    const auto endPlain = [&] {
        if (!plain.empty()) sql.pieces.push_back({Text(std::exchange(plain, {}))});
    };
    const InBlock references = table.block(8);
    const int count = in.countOf(references, 8);
    const Text text = table.text(108);
    std::u16string_view rest = text;
    for (int i = 0; i < count; ++i) {
        const std::size_t mark = rest.find(referenceMark);
        // Each entry needs its own mark, so a list with more entries than the text has marks is
        // rejected.
        mustHold(mark != rest.npos);
        plain += rest.substr(0, mark);
        rest.remove_prefix(mark + 1);
        const int offset = 4 + i * 8, argument = references.get<std::int16_t>(offset + 4);
        // The position is checked against the retrieval arguments, so readArguments must have run
        // before.
        mustHold(argument < static_cast<int>(in.instance.table->arguments.size()));
        // A negative argument means that the mark belongs to the text itself. It is put back, and
        // the plain piece continues across it.
        if (argument < 0) {
            plain += referenceMark;
            continue;
        }
        endPlain();
        sql.pieces.push_back({references.text(offset), argument, true});
    }
    // What follows the last entry is plain text, even if it contains further marks.
    plain += rest;
    endPlain();
    return sql;
}

BlockId copyArguments(ReportWriter& out, const std::vector<RetrievalArgument>& arguments) {
    if (arguments.empty()) return 0;
    const OutBlock list = out.newList(arguments.size(), 8);
    int offset = 4;
    // An item takes 8 bytes: the block of the name, the type at 4, and at 6 whether the argument
    // is a list.
    for (const RetrievalArgument& argument : arguments) {
        list.set(offset, vxSerialCopyString(out.image, argument.name));
        list.set(offset + 4, static_cast<std::uint16_t>(argument.type));
        list.set(offset + 6, std::uint16_t{argument.isList});
        offset += 8;
    }
    return list.id;
}

void readArguments(ReportReader& in, const InBlock& list, std::vector<RetrievalArgument>& arguments) {
    const int count = in.countOf(list, 8);
    for (int i = 0; i < count; ++i) {
        const int offset = 4 + i * 8, type = list.get<std::uint16_t>(offset + 4);
        // The number is checked before the cast, so that nothing beyond these two ends becomes the
        // type of an argument.
        mustHold(type >= static_cast<int>(ColumnType::text) && type <= static_cast<int>(ColumnType::time));
        arguments.push_back(
            {list.text(offset), static_cast<ColumnType>(type), list.get<std::uint16_t>(offset + 6) != 0});
    }
}

// Procedures and statements that write changes back

constexpr std::uint16_t originalValue = 4, newValue = 5;

// Returns 0 for a missing method, which readMethod turns back into a null pointer.
BlockId copyMethod(ReportWriter& out, const UpdateMethod* method) {
    if (!method) return 0;
    const OutBlock block = newBlock(out.image, 12);
    block.set(0, static_cast<std::int16_t>(method->type));
    block.set(4, vxSerialCopyString(out.image, method->text));
    // Without arguments, the place at 8 isn't set, and countOf gives 0 for the missing list.
    if (method->arguments.empty()) return block.id;
    const OutBlock list = out.newList(method->arguments.size(), 20);
    int offset = 4;
    // An item takes 20 bytes: source and direction in one byte each, the column at 2, the choice
    // between original and new value at 4, and from 8 on the blocks of the source name, the name
    // and the expression. readMethodArgument uses the same offsets.
    for (const MethodArgument& argument : method->arguments) {
        list.set(offset, static_cast<std::uint8_t>(argument.source));
        list.set(offset + 1, static_cast<std::uint8_t>(argument.direction));
        list.set(offset + 2, static_cast<std::int16_t>(argument.column));
        list.set(offset + 4, argument.originalValue ? originalValue : newValue);
        list.set(offset + 8, vxSerialCopyString(out.image, argument.sourceName));
        list.set(offset + 12, vxSerialCopyString(out.image, argument.name));
        list.set(offset + 16, out.expressions.vxSerialCopyExprNode(argument.expression));
        offset += 20;
    }
    block.set(8, list.id);
    return block.id;
}

BlockId copyMethods(ReportWriter& out, const VX_TABLE& table) {
    // If there is any method, the block exists and a missing method leaves 0 in its place.
    // copyTable uses the existence of this block to tell whether the report has methods at all.
    if (!table.insertMethod && !table.updateMethod && !table.deleteMethod) return 0;
    const OutBlock methods = newBlock(out.image, 12);
    methods.set(0, copyMethod(out, table.deleteMethod.get()));
    methods.set(4, copyMethod(out, table.insertMethod.get()));
    methods.set(8, copyMethod(out, table.updateMethod.get()));
    return methods.id;
}

MethodArgument readMethodArgument(ReportReader& in, const InBlock& list, int offset) {
    MethodArgument argument;
    const int source = list.plain<std::uint8_t>(offset), direction = list.plain<std::uint8_t>(offset + 1);
    // Both bytes are checked before they are cast to the enumerations below.
    mustHold((source >= 1 && source <= 3) || source == static_cast<int>(MethodArgument::Source::unused));
    mustHold(direction >= 0 && direction <= 3);
    argument.source = static_cast<MethodArgument::Source>(source);
    // The direction 0 is accepted and read as 1.
    argument.direction = static_cast<MethodArgument::Direction>(std::max(direction, 1));
    argument.column = list.get<std::int16_t>(offset + 2);
    // Column 0 means that the argument belongs to no column. Other numbers must exist, which is
    // why the columns have to be known by now.
    mustHold(argument.column == 0 || in.instance.table->hasColumn(argument.column));
    // Anything other than originalValue counts as the new value.
    argument.originalValue = list.get<std::uint16_t>(offset + 4) == originalValue;
    argument.sourceName = list.text(offset + 8);
    argument.name = list.text(offset + 12);
    // copyMethod writes the expression for each source, but only this source requires one. For the
    // others it is not read.
    if (argument.source == MethodArgument::Source::expression)
        argument.expression = in.valuesAt(list, offset + 16, 1)[0];
    return argument;
}

std::unique_ptr<UpdateMethod> readMethod(ReportReader& in, const InBlock& block) {
    // A missing block is a missing method and no error.
    if (!block) return nullptr;
    auto method = std::make_unique<UpdateMethod>();
    const int type = block.get<std::int16_t>(0);
    mustHold(type >= -1 && type <= 1);
    method->type = static_cast<UpdateMethod::Type>(type);
    method->text = block.text(4);
    const InBlock list = block.block(8);
    const int count = in.countOf(list, 20);
    for (int i = 0; i < count; ++i) method->arguments.push_back(readMethodArgument(in, list, 4 + i * 20));
    return method;
}

// Rows that are stored with the definition

template <class Stored>
BlockId copyStored(ReportWriter& out, const Stored& stored) {
    // The block holds just the bytes of the value, with neither length nor type. The type of the
    // column tells readStoredValue how to read them.
    const OutBlock block = newBlock(out.image, sizeof stored);
    block.set(0, stored);
    return block.id;
}

template <class Stored>
BlockId copyNumber(ReportWriter& out, double number) {
    using Limits = std::numeric_limits<Stored>;
    // Converting a double that is out of range to an integer is undefined in C++, so it is limited
    // first. For std::int32_t, 3000000000 becomes 2147483647; for std::uint32_t, -5 becomes 0.
    if constexpr (Limits::is_integer)
        number = std::clamp(number, static_cast<double>(Limits::min()), static_cast<double>(Limits::max()));
    return copyStored(out, static_cast<Stored>(number));
}

// Texts, moments and decimals are recognized by what the value holds. The type of the column only
// decides the format of a double. An empty value returns 0, so its slot refers to no block.
BlockId copyStoredValue(ReportWriter& out, const Value& value, ColumnType type) {
    if (const Text* text = std::get_if<Text>(&value)) return vxSerialCopyString(out.image, *text);
    if (const VX_DATETIME* moment = std::get_if<VX_DATETIME>(&value)) return copyStored(out, *moment);
    if (const VX_DECIMAL* decimal = std::get_if<VX_DECIMAL>(&value)) return copyStored(out, *decimal);
    const double* number = std::get_if<double>(&value);
    if (!number) return 0;
    switch (type) {
        case ColumnType::real:
            return copyNumber<float>(out, *number);
        case ColumnType::wholeNumber:
            return copyNumber<std::int32_t>(out, *number);
        case ColumnType::unsignedNumber:
            return copyNumber<std::uint32_t>(out, *number);
        default:
            return copyNumber<double>(out, *number);
    }
}

BlockId copyStoredRows(ReportWriter& out, const VX_TABLE& table) {
    // This block has no count; copyTable stores the number of rows in the table's head. Each row
    // is a block of slots, and each slot refers to the block of one value.
    const OutBlock rows = newBlock(out.image, table.storedRows.size() * 4);
    for (std::size_t i = 0; i < table.storedRows.size(); ++i) {
        const std::vector<Value>& row = table.storedRows[i];
        const OutBlock slots = newBlock(out.image, (row.size() + 1) * 4);  // the first one is not used
        rows.set(static_cast<int>(i) * 4, slots.id);
        // The value is first made to fit its column, because the reader goes by the type of the
        // column alone. One that can't be made to fit is stored as empty. Column index 0 goes to
        // offset 4.
        for (std::size_t column = 0; column < row.size(); ++column)
            slots.set(static_cast<int>(column + 1) * 4,
                      copyStoredValue(out, valueFitting(row[column], table.columns[column]).value_or(Value()),
                                      table.columns[column].type));
    }
    return rows.id;
}

Value readStoredValue(const InBlock& slots, int slot, const VX_COLUMN_DESC& column) {
    const InBlock block = slots.block(slot);
    // An empty slot is an empty value, as copyStoredValue writes it.
    if (!block) return {};
    // A text is read through its slot, which refers to it; the other kinds are read from the block
    // itself.
    if (holdsTexts(column.type)) return slots.text(slot);
    switch (column.type) {
        case ColumnType::number:
            return block.get<double>(0);
        case ColumnType::datetime:
        case ColumnType::date:
        case ColumnType::time:
            return momentAt(block, 0);
        case ColumnType::decimal: {
            VX_DECIMAL stored;
            // The decimal is read as eight words of 16 bits and then brought to the decimal places
            // of the column. These come from the descriptor, so the descriptors must be read
            // before the rows.
            for (int i = 0; i < 8; ++i) stored.word[i] = block.get<std::uint16_t>(i * 2);
            const auto decimal = rescaled(stored, column.decimalPlaces);
            mustHold(decimal.has_value());
            return *decimal;
        }
        case ColumnType::real:
            return static_cast<double>(block.get<float>(0));
        case ColumnType::wholeNumber:
            return static_cast<double>(block.get<std::int32_t>(0));
        case ColumnType::unsignedNumber:
            return static_cast<double>(block.get<std::uint32_t>(0));
        default:
            return {};
    }
}

void readStoredRows(ReportReader& in, const InBlock& table) {
    const std::uint32_t count = table.get<std::uint32_t>(200);
    const InBlock rows = table.block(204);
    if (!rows || count == 0) return;
    VX_TABLE& definition = *in.instance.table;
    // The count comes from the table's head and the rows from another block, so the two are
    // compared before the loop. A block of 40 bytes has room for 10 rows.
    mustHold(count <= rows.bytes.size() / 4);
    for (std::uint32_t i = 0; i < count; ++i) {
        in.image.countParts(definition.columns.size() + 1);
        const InBlock slots = rows.block(static_cast<int>(i) * 4, 4);
        // A row must have its block, even if all its values are empty; only single slots may refer
        // to nothing.
        mustHold(static_cast<bool>(slots));
        std::vector<Value>& row = definition.storedRows.emplace_back();
        // The number of values follows from the columns of the table, since a row doesn't store
        // it.
        for (std::size_t column = 0; column < definition.columns.size(); ++column)
            row.push_back(readStoredValue(slots, static_cast<int>(column + 1) * 4, definition.columns[column]));
    }
}

// Columns

BlockId copyKeyColumns(ReportWriter& out, const std::vector<int>& columns) {
    if (columns.empty()) return 0;
    // Unlike the lists of newList, the items follow the count directly and take 2 bytes each:
    // three columns need 8 bytes. That is why readKeyColumns doesn't use countOf.
    const OutBlock keys = newBlock(out.image, 2 + 2 * columns.size());
    keys.set(0, storedCount(columns.size()));
    for (std::size_t i = 0; i < columns.size(); ++i)
        keys.set(2 + static_cast<int>(i) * 2, static_cast<std::int16_t>(columns[i]));
    return keys.id;
}

void readKeyColumns(ReportReader& in, const InBlock& keys, VX_TABLE& table) {
    const int count = keys ? keys.get<std::uint16_t>(0) : 0;
    in.image.countParts(static_cast<std::size_t>(count));
    for (int i = 0; i < count; ++i) {
        table.keyColumns.push_back(keys.get<std::int16_t>(2 + i * 2));
        // A key must name an existing column, so this needs the columns that readColumns made.
        mustHold(table.hasColumn(table.keyColumns.back()));
    }
}

// Column 1 starts at 272 + 64 = 336. For the number after the last column the result is the size
// of the whole block: 528 with three columns.
int descriptorAt(int column) { return tableHead + descriptorSize * column; }

void fillColumns(ReportWriter& out, const OutBlock& block, VX_TABLE& table) {
    // This is the same block with its start moved, so that offsets count from the descriptor and
    // not from the table.
    const OutBlock rowHeader = {block.image, block.id, block.begin + tableHead};
    rowHeader.set(52, rowHeaderLength);
    rowHeader.set(58, rowHeaderType);
    for (int number = 1; number <= table.columnCount(); ++number) {
        VX_COLUMN_DESC& column = table.column(number);
        const OutBlock descriptor = {block.image, block.id,
                                     block.begin + static_cast<std::size_t>(descriptorAt(number))};
        // Finds the block of the object that shows this column. The object must have been written
        // already; otherwise the place at 8 is left unset.
        if (const auto shownBy = out.image.known.find(column.shownBy); shownBy != out.image.known.end())
            descriptor.set(8, shownBy->second);
        descriptor.set(0, copyDependents(out, dependentsOf(out.instance, number)));
        out.fill(descriptor, descriptorLayout(), &column);
        descriptor.set(52, storedLength(column));
        descriptor.set(58, static_cast<std::uint8_t>(column.type));
        // The row header tells whether at least one column has the dialog. Setting it again for
        // further columns changes nothing.
        if (column.hasCriteriaDialog) rowHeader.set(63, anyCriteriaDialog);
    }
}

// There is no check for negative numbers, because readColumns passes an unsigned byte.
bool isColumnType(int type) {
    // The numbers of ColumnType have a gap at 9.
    return type <= static_cast<int>(ColumnType::unsignedNumber) && type != 9;
}

}  // namespace

BlockId copyTable(ReportWriter& out) {
    VX_TABLE& table = *out.instance.table;
    const auto size = static_cast<std::size_t>(descriptorAt(table.columnCount() + 1));
    const OutBlock block = newBlock(out.image, size);
    block.set(4, out.copySortKeys(table.sort));
    block.set(8, copyReferences(out, table.sql));
    block.set(12, copyArguments(out, table.arguments));
    block.set(156, out.copyAggregates(allRows));
    block.set(160, out.copyRoomForResults(allRows));
    block.set(24, copyMethods(out, table));
    // Reads back the place at 24, so the methods must be set before this line. The substitute name
    // is used only if there are methods and no table to update; with neither, no such name is
    // stored.
    const bool hasOnlyMethods = !table.updateTable.given() && block.get<BlockId>(24) != 0;
    block.set(
        20, hasOnlyMethods ? copyCharacters(out.image, nameOfNone) : vxSerialCopyString(out.image, table.updateTable));
    block.set(16, copyKeyColumns(out, table.keyColumns));
    block.set(52, copyDependents(out, dependentsOf(out.instance, Change::rows)));
    fillColumns(out, block, table);
    // The marks in this text belong to the entries written at 8. Both are made from the same
    // pieces, so a change to one of the two functions affects the other.
    if (!table.sql.pieces.empty()) block.set(108, copyCharacters(out.image, markedText(table.sql)));
    out.fill(block, tableLayout(), &out.instance);
    block.set(220, out.copyTexts(table.crosstabData));
    if (!table.storedRows.empty()) {
        block.set(200, static_cast<std::uint32_t>(table.storedRows.size()));
        block.set(204, copyStoredRows(out, table));
    }
    // The row header counts as a descriptor. A table with three columns stores 4 here, and
    // readColumns subtracts 1 again.
    const auto descriptors = static_cast<std::int16_t>(table.columnCount() + 1);
    block.set(234, descriptors);
    block.set(238,
              static_cast<std::int16_t>(std::ranges::count_if(table.columns, isLargeObject, &VX_COLUMN_DESC::type)));
    block.set(240, descriptors);
    return block.id;
}

void readColumns(ReportReader& in, const InBlock& block) {
    in.instance.table = std::make_unique<VX_TABLE>();
    const int count = block.get<std::int16_t>(234) - 1;
    // The block must hold the head, the row header and all columns before any descriptor is read.
    // With three columns that is 528 bytes.
    mustHold(count >= 0 && block.bytes.size() >= static_cast<std::size_t>(descriptorAt(count + 1)));
    in.instance.table->columns.resize(count);
    for (int number = 1; number <= count; ++number) {
        // Only the types are read now. The other attributes wait for readTable, which also uses
        // the types to interpret lengths and stored rows.
        const int type = block.plain<std::uint8_t>(descriptorAt(number) + 58);
        mustHold(isColumnType(type));
        in.instance.table->column(number).type = static_cast<ColumnType>(type);
    }
}

void readTable(ReportReader& in, const InBlock& block) {
    VX_TABLE& table = *in.instance.table;
    for (int number = 1; number <= table.columnCount(); ++number) {
        VX_COLUMN_DESC& column = table.column(number);
        InBlock descriptor = block;
        // Limits the view to the 64 bytes of this descriptor, so the offsets of its layout start
        // at 0.
        descriptor.bytes = block.bytes.subspan(descriptorAt(number), descriptorSize);
        in.read(descriptor, descriptorLayout(), &column);
        // Only a text column takes its length from the descriptor. For other types the length
        // follows from the type, whatever is stored.
        column.length = column.type == ColumnType::text ? longestText(descriptor.get<std::uint32_t>(52))
                                                        : sizeOfValues(column.type);
        // These checks follow in.read, which fills in the attributes. The decimal places are
        // needed again when stored decimals are rescaled.
        mustHold(column.decimalPlaces <= maxDecimalScale);
        mustHold(!column.validation || column.validation->root == Root::boolean);
        // If no object with this block number has been read, the column keeps no link to one.
        const auto shownBy = in.objects.find(descriptor.get<BlockId>(8));
        if (shownBy != in.objects.end()) column.shownBy = shownBy->second;
    }
    in.read(block, tableLayout(), &in.instance);
    mustHold(!table.filter || table.filter->root == Root::boolean);
    in.readSortKeys(block, 4, table.sort);
    // Must come before readSql, which compares the positions of host variables with these
    // arguments.
    readArguments(in, block.block(12), table.arguments);
    // Other data sources have no SQL to put together, so the text and its entries are not looked
    // at.
    if (table.dataSource == VX_TABLE::DataSource::select || table.dataSource == VX_TABLE::DataSource::procedure)
        table.sql = readSql(in, block);
    table.updateTable = block.text(20);
    if (const InBlock methods = block.block(24)) {
        table.deleteMethod = readMethod(in, methods.block(0));
        table.insertMethod = readMethod(in, methods.block(4));
        table.updateMethod = readMethod(in, methods.block(8));
        // The substitute name is removed only if there are methods, the one case in which
        // copyTable writes it. Without methods, a table that really has this name keeps it.
        if (table.updateTable == nameOfNone) table.updateTable = Text();
    }
    readKeyColumns(in, block.block(16), table);
    table.crosstabData = in.textsAt(block, 220);
    // Needs the types and decimal places of the columns, so it comes after the loop over the
    // descriptors.
    readStoredRows(in, block);
}
