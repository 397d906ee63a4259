#include "engine/data/database/select.h"

#include "engine/compiler/host_variables.h"
#include "engine/compiler/write.h"
#include "engine/data/database/result.h"
#include "engine/data/database/state.h"
#include "engine/data/query/query_mode.h"
#include "engine/messages/messages.h"
#include "platform/db/select_notation.h"
#include "platform/db/sql_text.h"
#include "platform/text/scanner.h"
#include "platform/text/unicode.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace {

// Marks the position of a value in the text of a select, until the value itself is written or bound there. A mark
// consists of `markOfValue`, which is not a character, and `firstNumber` plus the number of the value.
constexpr char16_t markOfValue = 0xFFFF, firstNumber = 0xE000;

std::u16string markedText(const SqlText& sql) {
    std::u16string text;
    for (const SqlText::Piece& piece : sql.pieces) {
        if (piece.isReference)
            text += valueMark(static_cast<std::size_t>(piece.argument));
        else
            text += piece.text;
    }
    return text;
}

// The text before and after a value in a statement, without the spaces next to the value.
struct Around {
    std::u16string_view before, behind;

    Around(std::u16string_view before, std::u16string_view behind)
        : before(withoutTrailing(before)), behind(withoutLeading(behind)) {}

    bool isBehindWord(std::string_view word) const {
        const std::size_t begin = before.size() - std::min(word.size(), before.size());
        return isWord(before.substr(begin), word) && (begin == 0 || !isInName(before[begin - 1]));
    }
    bool isCalculatedWith() const {
        constexpr std::u16string_view operators = u"+-*/%^";
        const std::size_t last = before.find_last_not_of(u" (");
        return last != before.npos && operators.find(before[last]) != operators.npos;
    }
    // Whether the value is not followed by an operator such as "+". With an operator, the statement may compare a
    // result that is computed from the value, and not the value itself.
    bool isEndOfOperand() const {
        constexpr std::u16string_view operators = u"+-*/%^|&~<>=!:#@";
        const bool isComment = behind.starts_with(u"--") || behind.starts_with(u"/*");
        return behind.empty() || isComment || operators.find(behind.front()) == operators.npos;
    }
    bool isComparedForEquality() const {
        if (!isEndOfOperand()) return false;
        const bool isOrder = before.ends_with(u"<=") || before.ends_with(u">=");
        return (before.ends_with(u'=') && !isOrder) || before.ends_with(u"<>") || isBehindWord("like");
    }
};

// Whether the value can be written in quotes when it is compared with a column of numbers. Databases accept that for
// whole numbers with up to 32 bits, except in columns of the smallest types. Always true for decimals, and for values
// that are not numbers.
bool isUsualWhole(const Value& value) {
    const double* const number = std::get_if<double>(&value);
    return !number || (*number == std::trunc(*number) && std::abs(*number) <= std::numeric_limits<std::int32_t>::max());
}

// How to write the value of an argument. Even a number can be compared with a column of texts or booleans, and some
// databases accept only a literal of the column's own type there.
SqlStatement::Form literalForm(const Value& value, const Around& around) {
    const bool isText = around.before.ends_with(u"||");
    const bool takesType = around.isComparedForEquality() && isUsualWhole(value);
    return isText || takesType ? SqlStatement::Form::literalForColumn : SqlStatement::Form::literal;
}

class StatementBuilder {
public:
    StatementBuilder(const VX_INSTANCE& instance, const Database& database, std::u16string_view select,
                     const std::vector<DatabaseParameter>& typed)
        : declared_(instance.table->arguments),
          given_(instance.rows.set->arguments),
          typed_(typed),
          database_(database),
          select_(select),
          isCall_(instance.table->dataSource == VX_TABLE::DataSource::procedure || procedureCall(select)),
          from_(isCall_ ? 0 : std::min(findKeyword(select, u"from"), select.size())) {
        // If an argument is a list, its values can only be written into the text of the statement. If there is such an
        // argument, the values of the other arguments are not bound either.
        const bool hasList = std::ranges::any_of(declared_, &RetrievalArgument::isList);
        bindsValues_ =
            database.bindsArguments() && !hasList && instance.table->dataSource == VX_TABLE::DataSource::select;
    }

    std::optional<SqlStatement> build() {
        std::size_t done = 0;
        for (std::size_t at; (at = select_.find(markOfValue, done)) != noPlace; done = at + 2) {
            statement_.text += select_.substr(done, at - done);
            if (at + 1 == select_.size()) return {};
            const auto number = static_cast<std::size_t>(select_[at + 1] - firstNumber);
            if (number >= declared_.size()) {
                if (number - declared_.size() >= typed_.size()) return {};
                using enum SqlStatement::Form;
                const DatabaseParameter& typed = typed_[number - declared_.size()];
                // An exact number is written without quotes. Otherwise the database would convert it to the type of the
                // column, which may have too few digits for it.
                const bool isExact = std::holds_alternative<VX_DECIMAL>(typed.value);
                statement_.add(database_, typed, bindsValues_ ? place : isExact ? literal : literalForColumn);
            } else {
                if (number >= given_.size()) return {};
                addArgument(declared_[number], given_[number], at < from_, select_.substr(at + 2));
            }
        }
        statement_.text += select_.substr(done);
        return std::move(statement_);
    }

private:
    void addArgument(const RetrievalArgument& argument, const std::vector<Value>& values, bool isInSelectList,
                     std::u16string_view behind) {
        const Around around(statement_.text, behind);
        if (argument.isList) return addList(argument, values);
        if (values.empty() || isNull(values.front())) return addNull(argument, isInSelectList, around);
        // Databases need the types of the selected columns before they get bound values. So values in the select list
        // are written into the text of the statement.
        const SqlStatement::Form form = !isInSelectList && bindsValues_ ? SqlStatement::Form::place
                                        : isCall_                       ? SqlStatement::Form::literal
                                                                        : literalForm(values.front(), around);
        statement_.add(database_, databaseValue(argument.type, values.front()), form);
    }

    void addNull(const RetrievalArgument& argument, bool isInSelectList, const Around& around) {
        if (!isCall_ && !isInSelectList && statement_.text.ends_with(u" = ") && around.isEndOfOperand()) {
            statement_.text.erase(statement_.text.size() - 2);
            statement_.text += u"IS NULL";
        } else {
            // Some databases calculate only with values that they know to be numbers.
            const bool isNumber = argument.type == ColumnType::number && around.isCalculatedWith();
            statement_.addLiteral(isNumber ? u"(NULL + 0)" : u"NULL");
        }
    }

    void addList(const RetrievalArgument& argument, const std::vector<Value>& values) {
        for (const Value& value : values) {
            if (&value != &values.front()) statement_.text += u',';
            statement_.addLiteral(database_.literal(databaseValue(argument.type, value)));
        }
        if (values.empty()) statement_.addLiteral(u"NULL");  // an empty list
    }

    const std::vector<RetrievalArgument>& declared_;
    const std::vector<std::vector<Value>>& given_;
    const std::vector<DatabaseParameter>& typed_;
    const Database& database_;
    const std::u16string_view select_;
    const bool isCall_;
    const std::size_t from_;
    bool bindsValues_ = false;
    SqlStatement statement_;
};

// A select with all criteria, and with the sort order of query mode. Marks stand for the values (valueMark()).
struct MarkedSelect {
    std::u16string sql;
    std::vector<DatabaseParameter> typed;
};

MarkedSelect selectAsWritten(VX_INSTANCE& instance, const Database& database) {
    MarkedSelect select = {markedText(instance.table->sql), {}};
    if (instance.data->query && instance.table->dataSource == VX_TABLE::DataSource::select) {
        const DataRows data(instance);  // moves the criteria to `aside`
        const std::u16string written = select.sql, order = vxQuerySortToOrder(instance, written, database);
        for (const Criteria& criteria : {instance.data->query->aside.set, instance.data->query->added})
            if (criteria)
                select.sql = selectAddCriteria(
                    select.sql, vxQueryCriteriaToWhere(instance, *criteria, written, database, select.typed));
        select.sql = selectAddSort(select.sql, order);
    }
    return select;
}

MarkedSelect markedSelect(VX_INSTANCE& instance, const Database& database) {
    MarkedSelect select = selectAsWritten(instance, database);
    if (isSelectNotation(select.sql)) select.sql = selectNotationToSql(select.sql, database);
    return select;
}

Text nameOfArgument(const SqlText& sql, std::size_t number) {
    const auto piece = std::ranges::find_if(sql.pieces, [&](const SqlText::Piece& each) {
        return each.isReference && each.argument == static_cast<int>(number);
    });
    return piece == sql.pieces.end() ? Text(u"") : piece->text;
}

// Replaces the marks of values (valueMark()) with the names of arguments and the values that were typed. If the select
// is in the notation of definitions, its expressions are in quotes. So quotes within the typed values are escaped.
std::u16string writtenOut(const VX_INSTANCE& instance, std::u16string_view select,
                          const std::vector<DatabaseParameter>& typed, const Database& database) {
    const std::size_t declared = instance.table->arguments.size();
    std::u16string text;
    std::size_t done = 0;
    for (std::size_t at; (at = select.find(markOfValue, done)) < select.size() - 1; done = at + 2) {
        text += select.substr(done, at - done);
        const auto number = static_cast<std::size_t>(select[at + 1] - firstNumber);
        if (number < declared) {
            text += nameOfArgument(instance.table->sql, number).view();
        } else if (number - declared < typed.size()) {
            const std::u16string literal = database.literal(typed[number - declared]);
            isSelectNotation(select) ? appendEscaped(text, literal, u"\"~") : void(text += literal);
        }
    }
    return text += select.substr(done);
}

}  // namespace

bool vxSetRetrieveArgs(VX_INSTANCE& instance, const GivenArguments& given) {
    const std::vector<RetrievalArgument>& declared = instance.table->arguments;
    if (declared.empty()) return true;
    if (given.size() < declared.size())
        return refuse(instance, vxFormatMessage(MessageName::badArgumentCount, {declared.size(), given.size()})), false;

    std::vector<std::vector<Value>> values;
    for (std::size_t i = 0; i < declared.size(); ++i) {
        const GivenArgument& argument = given[i];
        const bool isAnyNull = argument.type == ColumnType::unknown;
        if (!isAnyNull && (argument.type != declared[i].type || argument.isList != declared[i].isList))
            return refuse(instance, vxFormatMessage(MessageName::badArgumentType, {i + 1})), false;
        values.push_back(argument.values);
    }
    instance.rows.set->arguments = std::move(values);
    return true;
}

std::optional<GivenArguments> lastArguments(const VX_INSTANCE& instance) {
    const std::vector<RetrievalArgument>& declared = instance.table->arguments;
    const std::vector<std::vector<Value>>& values = instance.rows.set->arguments;
    if (values.size() != declared.size()) return {};
    GivenArguments given;
    for (std::size_t i = 0; i < declared.size(); ++i)
        given.push_back({.type = declared[i].type, .values = values[i], .isList = declared[i].isList});
    return given;
}

std::u16string valueMark(std::size_t number) { return {markOfValue, static_cast<char16_t>(firstNumber + number)}; }

std::optional<SqlStatement> vxBuildRetrieveSQL(VX_INSTANCE& instance, const Database& database) {
    const MarkedSelect select = markedSelect(instance, database);
    return StatementBuilder(instance, database, onOneLine(select.sql), select.typed).build();
}

std::u16string selectWithCriteria(VX_INSTANCE& instance, std::u16string_view select, const RowSet& criteria,
                                  const Database& database) {
    std::vector<DatabaseParameter> typed;
    const std::u16string where = vxQueryCriteriaToWhere(instance, criteria, select, database, typed);
    return writtenOut(instance, selectAddCriteria(select, where), typed, database);
}

std::optional<std::u16string> vxDefaultArgs(std::u16string_view select, const std::vector<RetrievalArgument>& arguments,
                                            const Database* database, const Value& text) {
    SqlText sql = vxSqlExtractHostVars(select);
    if (!vxResolveHostVarArgs(sql, arguments)) return {};
    constexpr VX_DATETIME someMoment = {.year = 90, .month = 6, .day = 14};
    SqlStatement statement;
    for (std::size_t i = 0; i < sql.pieces.size(); ++i) {
        const SqlText::Piece& piece = sql.pieces[i];
        if (!piece.isReference) {
            statement.text += piece.text;
            continue;
        }
        const Around around(statement.text, i + 1 < sql.pieces.size() ? sql.pieces[i + 1].text.view() : u"");
        const ColumnType type = arguments[piece.argument].type;
        const double number = around.isBehindWord("top") ? 1 : 0;  // some databases refuse "top 0"
        if (database) {                                            // each database writes dates and times differently
            const Value value = type == ColumnType::text     ? text
                                : type == ColumnType::number ? Value(number)
                                                             : Value(someMoment);
            statement.add(*database, databaseValue(type, value), literalForm(value, around));
        } else if (type == ColumnType::text || type == ColumnType::number) {
            statement.addLiteral(type == ColumnType::text ? u"'0'" : number == 0 ? u"0" : u"1");
        } else {
            return {};
        }
    }
    return std::move(statement.text);
}

std::optional<DescribedSelect> describeWithoutArguments(Database& database, std::u16string_view select,
                                                        const std::vector<RetrievalArgument>& arguments) {
    const auto sql = vxDefaultArgs(select, arguments, &database);
    if (!sql) return {};
    const std::optional<DatabaseError> failureBefore = database.lastFailure();
    try {
        return DescribedSelect{*sql, describeStatement(database, *sql)};
    } catch (const DatabaseError& refusal) {
        // The first attempt used the text "0" for arguments that are texts. Some columns, such as dates, cannot be
        // compared with it, but all can be compared with null. So try again with null. A procedure is not tried again:
        // it has already run, and nobody knows what it does with null.
        if (arguments.empty() || procedureCall(*sql)) throw;
        try {
            DescribedSelect described{*sql,
                                      describeStatement(database, *vxDefaultArgs(select, arguments, &database, {}))};
            database.noteFailure(failureBefore);
            return described;
        } catch (const DatabaseError&) { database.noteFailure(refusal); }
        throw;
    }
}

namespace {

Text selectOf(VX_INSTANCE& instance, MarkedSelect (*make)(VX_INSTANCE&, const Database&)) {
    if (instance.table->dataSource != VX_TABLE::DataSource::select) return {};
    const auto& transaction = retrieveState(instance).transaction;
    const std::u16string written = selectText(instance.table->sql);
    if (!transaction || (!isSelectNotation(written) && !instance.data->query)) return Text(written);
    try {
        const MarkedSelect select = make(instance, *transaction);
        return Text(writtenOut(instance, select.sql, select.typed, *transaction));
    } catch (const DatabaseError&) { return {}; }
}

}  // namespace

Text vxSelectNotationToSQL(VX_INSTANCE& instance) { return selectOf(instance, markedSelect); }
Text vxGetSelectText(VX_INSTANCE& instance) { return selectOf(instance, selectAsWritten); }
