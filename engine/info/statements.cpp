#include "engine/info/statements.h"

#include "engine/compiler/host_variables.h"
#include "engine/expr/compile.h"
#include "engine/expr/tree.h"
#include "engine/messages/messages.h"
#include "engine/model/column_object.h"
#include "engine/model/embedded.h"
#include "engine/model/rich_text.h"
#include "engine/model/shapes.h"

#include <algorithm>

namespace {

VX_SYMBOL_TABLE namesFor(const VX_INFO_STATEMENT& statement, VX_INSTANCE* report) {
    VX_SYMBOL_TABLE names;
    names.hostFunctions = ExprState().hostFunctions;
    for (int i = 0; statement.columns && i < statement.count; ++i) {
        const VX_INFO_STATEMENT_COLUMN& column = statement.columns[i];
        names.addColumn(Text(column.name), static_cast<ColumnType>(column.type), column.length);
    }
    if (!report) return names;
    names.objects = &report->objectNames;
    names.arguments = &report->table->arguments;
    names.groupCount = static_cast<int>(report->groups.size());
    return names;
}

void tell(VX_INFO_STATEMENT& statement, const Text& mistake) {
    const std::size_t length = std::min(mistake.size(), std::size(statement.error) - 1);
    std::copy_n(mistake.c_str(), length, statement.error);
    statement.error[length] = 0;
}

}  // namespace

std::optional<std::vector<Text>> checkStatement(VX_INFO_STATEMENT& statement, VX_INSTANCE* report, CheckedAs kind) {
    statement.error[0] = 0;
    VX_SYMBOL_TABLE names = namesFor(statement, report);
    const Text text = statement.text;
    const CompiledExpr compiled =
        vxCompileExpr(names, text, kind == CheckedAs::list ? Root::list : Root::any, Written::expression);
    Text mistake = compiled.error;
    if (!compiled.value && mistake.empty()) mistake = vxFormatMessage(MessageName::badExpression);
    if (compiled.value && kind == CheckedAs::filter) mistake = mistakeInFilter(compiled.value);
    if (!mistake.empty()) {
        tell(statement, mistake);
        return {};
    }
    std::vector<Text> expressions;
    for (const Attr& item : compiled.value->items) expressions.push_back(item->source);
    return expressions;
}

int unusedArgument(std::u16string_view select, const std::vector<RetrievalArgument>& arguments) {
    SqlText sql = vxSqlExtractHostVars(select);
    if (!vxResolveHostVarArgs(sql, arguments)) return -1;
    for (int i = 0; i < static_cast<int>(arguments.size()); ++i)
        if (std::ranges::find(sql.pieces, i, &SqlText::Piece::argument) == sql.pieces.end()) return i;
    return -1;
}

std::vector<Text> resourceNames(VX_INSTANCE& instance) {
    std::vector<Text> names;
    const auto addFunctions = [&](const Attr& value) {
        if (value) std::ranges::copy(vxExprCollectGlobalFunctions(value), std::back_inserter(names));
    };
    const auto addReport = [&](const Text& name) {
        if (!name.empty()) names.emplace_back(std::u16string(name.view()) + u".vxo");
    };
    const auto addKeys = [&](const VX_SORT_KEYS& sort) {
        for (const SortKey& key : sort.keys) addFunctions(key.key);
    };
    forEachObjectAndField(instance, [&](const VX_GOB& object) {
        if (const auto* picture = as<VX_GOB_BITMAP>(&object); picture && picture->fileName) {
            const std::u16string_view source = picture->fileName->source;
            names.emplace_back(source.substr(0, source.find(u'\t')));
        }
        if (const auto* column = as<VX_GOB_COLUMN>(&object))
            if (const auto* list = as<DropDownOrvex>(column->edit)) addReport(list->name);
        if (const auto* report = as<VX_GOB_REPORT>(&object)) addReport(report->dataObject);
        if (const auto* field = as<VX_GOB_COMPUTE>(&object)) addFunctions(field->expression);
    });
    for (const auto& group : instance.groups) {
        std::ranges::for_each(group->keys, addFunctions);
        addKeys(group->sort);
    }
    for (const VX_COLUMN_DESC& column : instance.table->columns) {
        addFunctions(column.validation);
        addFunctions(column.validationMessage);
    }
    addFunctions(instance.table->filter);
    addKeys(instance.table->sort);
    return names;
}
