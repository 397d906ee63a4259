// A report without a window. Tests write its rows as texts, in which - is null and _ an empty text:
//
//     SmallReport report({"Ann 5", "Bob -"});
#pragma once

#include "engine/data/data.h"
#include "engine/data/groups.h"
#include "engine/expr/aggregates.h"
#include "engine/expr/compile.h"
#include "engine/expr/eval.h"
#include "engine/model/column_object.h"
#include "engine/model/life.h"
#include "engine/model/table.h"
#include "platform/text/unicode.h"

#include <initializer_list>
#include <sstream>
#include <string>

inline Text textOf(std::string_view text) { return fromUtf8(text); }

// Holds nothing but a handle and looks the report up on every access, so a test can destroy the
// instance itself and the destructor still copes.
class SmallReport {
public:
    // Columns: name (1, a text), x (2, a number), day (3, a date in January, written as the number of the day)
    explicit SmallReport(std::initializer_list<const char*> rows = {})
        : handle_(registerInstance(std::make_unique<VX_INSTANCE>()).handle) {
        // The order counts: addColumn appends to the table, so the table comes first, and add
        // reaches the rows through rows.set, so it has to wait for startRows.
        instance().table = std::make_unique<VX_TABLE>();
        addColumn(u"name", ColumnType::text);
        addColumn(u"x", ColumnType::number);
        addColumn(u"day", ColumnType::date);
        startRows(instance());
        add(rows);
    }
    ~SmallReport() {
        if (VX_INSTANCE* left = findInstance(handle_)) destroyInstance(*left);
    }
    // A copy would hold the same handle, and whichever object went first would destroy the
    // instance under the other.
    SmallReport(const SmallReport&) = delete;
    SmallReport& operator=(const SmallReport&) = delete;

    // The instance must still exist: a handle that finds nothing gives a null pointer, which is
    // dereferenced here.
    VX_INSTANCE& instance() const { return *findInstance(handle_); }
    RowSet& rows() const { return *instance().rows.set; }

    // Words are split at white space, so a text cannot contain a space. A line may have fewer
    // words than there are columns: "Ann 5" stores nothing for the day.
    void add(std::initializer_list<const char*> lines) {
        for (const char* line : lines) {
            const RowId row = rows().append();
            std::istringstream words(line);
            std::string word;
            for (int column = 1; words >> word; ++column) {
                // Nothing is stored, but the column is still counted: "Bob - 3" puts 3 into the
                // day and leaves x alone.
                if (word == "-") continue;
                if (column == 1)
                    rows().store(row, column, textOf(word == "_" ? "" : word));
                else if (column == 2)
                    rows().store(row, column, std::stod(word));
                else
                    rows().store(row, column,
                                 VX_DATETIME{0, 124, 0, std::uint8_t(std::stoi(word)), ORVEX_NO_TIME, 0, 0, 0});
            }
        }
    }

    void groupBy(std::initializer_list<const char*> keys) {  // the key of each level, from the outermost one
        for (const char* key : keys) {
            auto group = std::make_unique<VX_GROUP>();
            // The level is the number of groups before this one, so the first key gets 0 and a
            // later call goes on further inside.
            group->level = static_cast<int>(instance().groups.size());
            instance().groups.push_back(std::move(group));
            // The group is in the list and the name table is built again before the key is
            // compiled, because compile takes its symbols from the instance.
            vxBuildColumnNameTable(instance());
            instance().groups.back()->keys = {compile(key)};
        }
    }

    // Const, yet it changes the report: the aggregates are registered in the instance behind the
    // handle. An expression that does not compile throws before that.
    Attr compile(const char* expression) const {
        const CompiledExpr compiled =
            vxCompileExpr(symbolsOf(instance()), textOf(expression), Root::any, Written::expression);
        if (!compiled.value) throw std::invalid_argument(toUtf8(compiled.error) + " in " + expression);
        vxExprRegisterAggregates(instance(), compiled.value);
        return compiled.value;
    }

    VX_GOB_COMPUTE& addField(const char16_t* name, const char* expression) {
        auto field = std::make_unique<VX_GOB_COMPUTE>();
        VX_GOB_COMPUTE& added = *field;
        added.name = name;
        // Compiled before the name and the object are entered, so an expression that fails leaves
        // no half-made field behind.
        added.expression = compile(expression);
        instance().objectNames[added.name] = &added;
        instance().detail.objects.push_back(std::move(field));
        return added;
    }

    std::string evaluate(const Attr& expression, int row = 0) const {
        VX_EVAL_CONTEXT context(instance(), row);
        return shown(evalValue(expression, context));
    }
    std::string evaluate(const char* expression, int row = 0) const { return evaluate(compile(expression), row); }

    std::string names(RowBuffer buffer = RowBuffer::primary) const {  // "Ann Bob"
        std::string names;
        for (const RowId row : rows().rows(buffer)) names += (names.empty() ? "" : " ") + shown(rows().value(row, 1));
        return names;
    }

    // A value holds one alternative, so at most one of these lines writes. Numbers get the six
    // significant digits that a stream has by default: 1234567 gives 1.23457e+06.
    static std::string shown(const Value& value) {
        std::ostringstream text;
        if (const double* number = std::get_if<double>(&value)) text << *number;
        if (const bool* truth = std::get_if<bool>(&value)) text << (*truth ? "true" : "false");
        if (const VX_DATETIME* moment = std::get_if<VX_DATETIME>(&value)) text << "January " << int{moment->day};
        if (const Text* characters = std::get_if<Text>(&value))
            text << (characters->empty() ? "_" : toUtf8(*characters));
        return isNull(value) ? "-" : text.str();
    }

private:
    void addColumn(const char16_t* name, ColumnType type) {
        VX_COLUMN_DESC column;
        column.name = name;
        column.type = type;
        instance().table->columns.push_back(std::move(column));
    }

    const InstanceHandle handle_;
};
