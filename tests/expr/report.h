// A small report for which tests compile expressions, and functions that write expression trees as texts.
#pragma once

#include "engine/expr/compile.h"
#include "engine/expr/node.h"
#include "engine/model/column_object.h"
#include "platform/text/unicode.h"
#include "platform/values/number_text.h"

#include <string>

// The characters are copied before the result of fromUtf8() goes away, so the returned string
// stands on its own.
inline std::u16string utf16(const char* text) { return std::u16string(fromUtf8(text).view()); }

// Functions of the program that expressions can call.
struct TestFunctions : ExprHostDelegate {
    // Tells three outcomes apart: a known function with fitting arguments, a known function with
    // other arguments, and an unknown name. Only discount() looks at its arguments; it wants
    // exactly one number. picture() takes any.
    Signature find(std::u16string_view name, std::span<const ResultType> arguments) override {
        if (name == u"discount")
            return {arguments.size() == 1 && arguments[0] == ResultType::number ? Found::yes : Found::otherArguments,
                    ResultType::number};
        if (name == u"picture") return {Found::yes, ResultType::picture};
        return {};
    }
};

// Tests refer to columns by number, which is the order in which the constructor adds them: x is
// #1, y is #2, Name is #3. Add new columns at the end, or the expected trees change. Do not copy
// or move a report, because its state points to its own `functions`.
struct TestReport {
    VX_INSTANCE instance;
    TestFunctions functions;

    TestReport() {
        instance.table = std::make_unique<VX_TABLE>();
        addColumn(u"x", ColumnType::number);
        addColumn(u"y", ColumnType::decimal);
        addColumn(u"Name", ColumnType::text, 20);
        addColumn(u"hired", ColumnType::date);
        addColumn(u"start", ColumnType::time);
        addColumn(u"stamp", ColumnType::datetime);
        addColumn(u"photo", ColumnType::blob);
        // Has the same name as the function year(), so expressions can contain both.
        addColumn(u"year", ColumnType::wholeNumber);
        instance.table->arguments = {{u"Region", ColumnType::text},
                                     {u"since", ColumnType::date},
                                     {u"ids", ColumnType::number, true},
                                     {u"limit", ColumnType::number}};
        // Two groups, so that expressions can use "for group 1" and "for group 2".
        instance.groups.push_back(std::make_unique<VX_GROUP>());
        instance.groups.push_back(std::make_unique<VX_GROUP>());
        exprState(instance).hostFunctions = &functions;
    }

    void addColumn(const char16_t* name, ColumnType type, int length = 0) {
        VX_COLUMN_DESC column;
        column.name = name;
        column.type = type;
        column.length = length;
        instance.table->columns.push_back(std::move(column));
        // The name table is built from the columns, so it has to be built again after each
        // addition before expressions can use the new name.
        vxBuildColumnNameTable(instance);
    }

    // Adds a computed field to the detail band. The reference stays valid when more fields are
    // added, because the list holds pointers to the fields.
    VX_GOB_COMPUTE& addField(const char16_t* name, const char* expression) {
        auto field = std::make_unique<VX_GOB_COMPUTE>();
        VX_GOB_COMPUTE& added = *field;
        added.name = name;
        instance.objectNames[added.name] = &added;
        CompiledExpr compiled = compile(expression, Root::any);
        // An expression that cannot be compiled yet, for example because it uses a field that is
        // added later, is kept as text, so that completeExpression() can try it again.
        if (!compiled.value) compiled = vxNewAttrRecord(utf16(expression), Root::any, Written::expression);
        added.expression = compiled.value;
        instance.detail.objects.push_back(std::move(field));
        return added;
    }

    // The symbols are taken anew for each call, so columns and fields added in the meantime are
    // found.
    CompiledExpr compile(const char* text, Root root = Root::any, Written written = Written::expression) {
        return vxCompileExpr(symbolsOf(instance), utf16(text), root, written);
    }
};

// Writes a tree as a text such as add(#1, 2) or sum(#1 distinct #3 for 0). Nodes have the names of their kinds, and
// columns their numbers. The number after "for" says which rows an aggregate uses: 0 means those of group 1.
inline std::string dump(const VX_EXPR_NODE& node) {
    const auto text = [&] { return "'" + toUtf8(node.text) + "'"; };
    // An offset of 0 is left out: x gives "#1" and x[2] gives "#1[2]".
    const auto offset = [&] { return node.rowOffset ? "[" + std::to_string(node.rowOffset) + "]" : std::string(); };
    const auto digits = [](int value, const char* before) {
        return before + std::string(value < 10 ? "0" : "") + std::to_string(value);
    };
    const std::string name(factsOf(node.kind)->name);
    switch (formOf(node.kind)) {
        case ExprForm::number:
            return toUtf8(plainText(node.number));
        case ExprForm::text:
            return text();
        case ExprForm::datetime: {
            std::string moment;
            // Years are stored from 1900 and months from 0, so 107, 0 and 31 are written as
            // 2007-01-31.
            if (node.datetime.year != ORVEX_NO_DATE)
                moment = std::to_string(node.datetime.year + 1900) + digits(node.datetime.month + 1, "-") +
                         digits(node.datetime.day, "-");
            // The space is written only after a date. Fractions of a second are left out, so
            // moments that differ only in them look the same.
            if (node.datetime.hour != ORVEX_NO_TIME)
                moment += digits(node.datetime.hour, moment.empty() ? "" : " ") + digits(node.datetime.minute, ":") +
                          digits(node.datetime.second, ":");
            return moment;
        }
        case ExprForm::column:
            return "#" + std::to_string(node.column) + (node.original ? ".original" : "") + offset();
        case ExprForm::field:
            return name + " " + toUtf8(node.text);
        case ExprForm::argument:
            return name + " " + std::to_string(node.column);
        case ExprForm::crosstab:
            return name + " " + std::to_string(node.column) + offset();
        case ExprForm::crosstabOfKey:
            return name + " " + std::to_string(node.column) + " " + std::to_string(node.keyLevel) + " " + text();
        default:
            break;
    }
    std::string dumped = name + (node.text.given() ? " " + toUtf8(node.text) : "") + "(";
    for (std::size_t i = 0; i < node.operands.size(); ++i) {
        // The operand after the arguments of an aggregate is the key of its "distinct".
        const bool isKey = isAggregate(node.kind) && i == node.argumentCount();
        dumped += (i == 0 ? "" : isKey ? " distinct " : ", ") + dump(*node.operands[i]);
    }
    // Without a key operand, "distinct" applies to the argument itself, and the word stands alone
    // at the end.
    if (node.distinct && node.operands.size() == node.argumentCount()) dumped += " distinct";
    // "for" is left out for all rows. Since groups count from 0 here, "sum(x for group 1)" becomes
    // "sum(#1 for 0)".
    if (isAggregate(node.kind) && node.range != allRows) dumped += " for " + std::to_string(node.range);
    return dumped + ")";
}

// Writes the result of compiling an expression: its tree, or the error message in brackets.
inline std::string dump(const CompiledExpr& compiled) {
    if (!compiled.value) return "[" + toUtf8(compiled.error) + "]";
    // A value that is only a constant has no tree and gives an empty text.
    return compiled.value->tree ? dump(*compiled.value->tree) : "";
}
