// Exported functions that make reports from definitions, find mistakes in a definition, and destroy reports.
#include "orvex/report.h"

#include "engine/api/functions.h"
#include "engine/api/host_memory.h"
#include "engine/api/storage/library.h"
#include "engine/compiler/compile.h"
#include "engine/compiler/unread.h"
#include "engine/data/column_value.h"
#include "engine/data/data.h"
#include "engine/data/database/retrieve.h"
#include "engine/data/nest.h"
#include "engine/documents/documents.h"
#include "engine/edit/edit.h"
#include "engine/expr/compile.h"
#include "engine/expr/value_text.h"
#include "engine/items/delegates.h"
#include "engine/items/drop_down.h"
#include "engine/messages/messages.h"
#include "engine/model/column_types.h"
#include "engine/model/names.h"
#include "engine/model/rich_text.h"
#include "platform/memory/temporary_change.h"
#include "platform/windows/dialogs.h"

#include <algorithm>
#include <cstdio>
#include <utility>

namespace {

// Copies the error into the buffer of the program. If the program has passed no buffer, a message box shows the error
// to the user, unless the definition says that no messages are shown.
void giveError(const CompiledReport& report, char16_t* to) {
    const Text& error = report.error;
    if (!to) {
        if (!report.isSilent) showMessageBox({.caption = vxFormatMessage(MessageName::compileError), .text = error});
        return;
    }
    constexpr std::size_t longest = 255;
    const std::size_t length = std::min(error.size(), longest);
    std::copy_n(error.c_str(), length, to);
    to[length] = 0;
}

int start(VX_INSTANCE& instance) {
    startWithoutWindow(instance);
    return 1;
}

int end(VX_INSTANCE& instance) {
    recover(0, [&] {  // the program can get an event here, and destroy the report
        vxRetrieveEnd(instance);
        return leaveDocuments(instance);
    });
    destroyInstance(instance);
    return 1;
}

Status validate(VX_INSTANCE& instance, const char16_t* expression) {
    if (!expression) return Status::badArgument;
    const CompiledExpr compiled = vxCompileExpr(symbolsOf(instance), expression, Root::any, Written::expression);
    return compiled.value ? Status::ok : Status::notCompiled;
}

// Adds a fault if a drop-down list lacks the column that it has to show or store.
void checkList(VX_INSTANCE& instance, VX_GOB& object, std::vector<UnreadValue>& faults) {
    const auto* column = as<VX_GOB_COLUMN>(&object);
    const auto* style = column ? as<DropDownOrvex>(column->edit) : nullptr;
    VX_INSTANCE* const list = style ? listReport(instance, *column) : nullptr;
    if (!list) return;
    const auto check = [&](DropDownColumn which, const Text& name, std::u16string_view attribute) {
        if (hasDropDownColumn(*list, *column, which)) return;
        if (object.name.empty()) vxMakeUniqueObjectName(instance, &object);
        const CompiledExpr compiled = vxCompileExpr(symbolsOf(*list), name, Root::any, Written::expression);
        faults.push_back({std::u16string(object.name.view()).append(attribute), compiled.error, name});
    };
    check(DropDownColumn::shown, style->displayColumn, u".ddvx.displaycolumn");
    check(DropDownColumn::stored, style->dataColumn, u".ddvx.datacolumn");
}

// Adds a fault for each number in the rows of the definition that its column cannot hold. In the rows of the report,
// such a number is replaced by null.
void checkStoredRows(const VX_TABLE& table, std::vector<UnreadValue>& faults) {
    for (const std::vector<Value>& row : table.storedRows)
        for (std::size_t column = 0; column < std::min(row.size(), table.columns.size()); ++column)
            if (!valueFitting(row[column], table.columns[column])) {
                const Text number = vxValueToPlainText(row[column], ColumnType::number);
                faults.push_back({u"orvex.data", vxFormatMessage(MessageName::failsValidation, {number}), {}});
            }
}

// Adds a fault for each initial value that its column cannot have.
void checkInitialValues(const VX_TABLE& table, std::vector<UnreadValue>& faults) {
    for (const VX_COLUMN_DESC& column : table.columns) {
        if (isInitialValueRead(column)) continue;
        const Text example = column.holdsWholeNumbers()        ? u"7"
                             : holdsNumbers(column.type)       ? u"4.50"
                             : column.type == ColumnType::time ? u"12:30"
                                                               : u"2025-06-01";
        faults.push_back({std::u16string(column.name.view()) + u".initial",
                          vxFormatMessage(MessageName::valueExpected, {example}), column.initial});
    }
}

// Lists the mistakes in a definition. If the report of a drop-down list cannot be loaded, that is not a mistake,
// because the program may not have said yet where this report is. If the report is still missing when the list is
// needed, the user sees a message.
const char16_t* faults(VX_INSTANCE& instance) {
    std::vector<UnreadValue> found = unreadValues(instance);
    {
        const TemporaryChange silent(instance.noUserPrompt, true);
        forEachObjectAndField(instance, [&](VX_GOB& object) { checkList(instance, object, found); });
    }
    checkInitialValues(*instance.table, found);
    checkStoredRows(*instance.table, found);
    retryMissingLists(instance);
    std::u16string lines;
    for (const UnreadValue& each : found) {
        ((((lines += lines.empty() ? u"" : u"\n") += each.attribute) += u'\t') += each.reason.view());
        std::u16string value(each.value.view());
        if (value.find_first_not_of(u" \r\n") == value.npos) continue;
        std::ranges::replace_if(
            value, [](char16_t c) { return c == u'\r' || c == u'\n'; }, u' ');
        (lines += u'\t') += value;
    }
    return lines.empty() ? nullptr : copyForHost(instance, Text(lines));
}

VX_HANDLE program(VX_INSTANCE& instance) { return isNestedChild(instance) ? 0 : instance.handle; }

}  // namespace

VX_HANDLE vxCompile(const char16_t* definition, char16_t* error, void* context, void*) {
    if (error) *error = 0;
    try {
        CompiledReport report = definition && *definition
                                    ? compileText(definition, context)
                                    : CompiledReport{nullptr, vxFormatMessage(MessageName::noDefinition)};
        if (report.instance) return activateReport(std::move(report.instance)).handle;
        giveError(report, error);
    } catch (const std::exception& reason) { logFailure("vxCompile", reason); }
    return 0;
}

ORVEX_FUNCTION(VX_HANDLE, vxGetProgram, 0, program, (), ())
ORVEX_FUNCTION(int, vxInstanceInit, 0, start, (), ())
ORVEX_FUNCTION(int, vxFree, 0, end, (), ())
ORVEX_FUNCTION(std::intptr_t, DS_Destroy, 0, end, (), ())
ORVEX_FUNCTION(const char16_t*, vxDefinitionFaults, nullptr, faults, (), ())
ORVEX_FUNCTION(int, vxExprValidate, -5, validate, (const char16_t* expression), (expression))
