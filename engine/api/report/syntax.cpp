// Exported functions that generate definitions of reports.
#include "orvex/syntax.h"

#include "engine/api/functions.h"
#include "engine/api/host_memory.h"
#include "engine/api/report/arguments.h"
#include "engine/messages/messages.h"
#include "engine/model/names.h"
#include "engine/syntaxgen/syntaxgen.h"
#include "platform/db/db.h"

#include <vector>

namespace {

// Returns a generated definition, or null after a failure. The buffer of the program receives the reason, or a warning
// if only a part of the description was understood.
template <class Generate>
const char16_t* answer(const char* function, char16_t* error, Generate generate) {
    // The buffer of the program must have room for 256 units, including the closing 0. The last
    // unit is written even if the message is short.
    constexpr int room = 256;
    // Emptied first, so that no old message remains. If generate() throws, the buffer stays empty
    // and the reason goes to the log.
    if (error) *error = 0;
    try {
        const GeneratedSyntax syntax = generate();
        giveText(syntax.message, error, room);
        if (error) error[room - 1] = 0;
        return copyForHost(syntax.text);
    } catch (const std::exception& reason) { logFailure(function, reason); }
    return nullptr;
}

// Requires a description whose columns array has at least count entries. The numbers of the types
// are taken over unchanged, so they must agree with those of ColumnType.
std::vector<GeneratedColumn> columnsOf(const VX_COLUMN_DESCRIPTION& description) {
    std::vector<GeneratedColumn> columns(description.count);
    for (std::size_t i = 0; i < columns.size(); ++i) {
        const VX_DESC_COLUMN& given = description.columns[i];
        columns[i].stored.name = given.name;
        columns[i].stored.type = static_cast<ColumnType>(given.type);
        columns[i].stored.length = static_cast<int>(given.length);
        columns[i].stored.decimalPlaces = given.decimals;
        columns[i].heading = Text(given.heading).view();
        columns[i].width = given.width;
        columns[i].expression = given.expression;
    }
    return columns;
}

}  // namespace

// Converts the retrieval arguments that a program declares. Their types come in pairs: an odd number means a single
// value, the next even one a list of such values.
std::vector<RetrievalArgument> argumentsOf(const VX_ARGUMENT_LIST* list) {
    static constexpr ColumnType types[] = {ColumnType::number, ColumnType::text, ColumnType::datetime, ColumnType::date,
                                           ColumnType::time};
    std::vector<RetrievalArgument> arguments;
    for (int i = 0; list && i < list->count; ++i) {
        const VX_ARGUMENT& given = list->arguments[i];
        // Types 1 and 2 both give index 0, a number, and 9 and 10 give index 4, a time. For type 0
        // the subtraction wraps around to a huge unsigned value, so the test in the next line
        // rejects it in the same way as 11 and above.
        const std::size_t type = (given.type + 1u) / 2 - 1;
        // An argument of an unknown type is left out, so the result can be shorter than the list,
        // and later arguments move up.
        if (type < std::size(types)) arguments.push_back({given.name, types[type], given.type % 2 == 0});
    }
    return arguments;
}

const char16_t* vxSyntaxFromSQL(VX_HANDLE transaction, const char16_t* select, const VX_ARGUMENT_LIST* arguments,
                                const char16_t* description, char16_t* error) {
    // The arguments are converted inside the lambda, so that answer() also catches what that
    // conversion throws.
    return answer("vxSyntaxFromSQL", error, [&] {
        return generateFromSelect(findDatabase(transaction), select, argumentsOf(arguments), Text(description));
    });
}

const char16_t* vxSyntaxFromDesc(const VX_COLUMN_DESCRIPTION* columns, const char16_t* source,
                                 const VX_ARGUMENT_LIST* arguments, const char16_t* description, char16_t* error) {
    // The return type is written out because it cannot be deduced from the braces in the next
    // line. An empty description is answered with a message and an empty text, not with an
    // exception.
    return answer("vxSyntaxFromDesc", error, [&]() -> GeneratedSyntax {
        if (!columns || columns->count == 0) return {{}, vxFormatMessage(MessageName::noColumns)};
        return generateFromColumns(
            {.columns = columnsOf(*columns), .source = source, .arguments = argumentsOf(arguments)}, Text(description),
            instanceBehind(columns->source));
    });
}

const char16_t* vxGenTableName(int isTitle, int occurrence, int occurrences, const VX_DESC_COLUMN* column, int tables,
                               int, int number) {
    if (!column) return nullptr;
    // Calls the overload that takes a single structure, which makes the name. A column with an
    // expression counts as computed, and one without a name has an empty source.
    return copyForHost(vxGenTableName({.source = column->name ? column->name : u"",
                                       .number = number,
                                       .isComputed = column->expression != nullptr,
                                       .isTitle = isTitle != 0,
                                       .tables = tables,
                                       .occurrence = occurrence,
                                       .rowsAcross = occurrences}));
}

int vxSyntaxFree(const char16_t* text) { return freeForHost(text); }
