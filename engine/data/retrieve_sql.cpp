#include "engine/data/retrieve_sql.h"

#include "engine/compiler/host_variables.h"
#include "engine/compiler/write.h"
#include "engine/data/retrieve_state.h"
#include "engine/messages/messages.h"
#include "platform/db/select_notation.h"
#include "platform/db/sql_text.h"
#include "platform/text/unicode.h"

#include <algorithm>

namespace {

// The place of an argument while the text is worked on: a unit that stands for no character, then the argument's
// number.
constexpr char16_t argumentMark = 0xFFFF, firstNumber = 0xE000;

std::u16string markedText(const SqlText& sql) {
    std::u16string text;
    for (const SqlText::Piece& piece : sql.pieces) {
        if (piece.isReference) {
            text += argumentMark;
            text += static_cast<char16_t>(firstNumber + piece.argument);
        } else {
            text += piece.text;
        }
    }
    return text;
}

class StatementBuilder {
public:
    StatementBuilder(const VX_INSTANCE& instance, const Database& database, std::u16string_view select)
        : declared_(instance.table->arguments),
          given_(instance.rows.set->arguments),
          database_(database),
          select_(select),
          isCall_(instance.table->dataSource == VX_TABLE::DataSource::procedure || procedureCall(select)),
          from_(isCall_ ? 0 : std::min(findKeyword(select, u"from"), select.size())) {
        // One statement has one form: with a list in it all values are written out.
        const bool hasList = std::ranges::any_of(declared_, &RetrievalArgument::isList);
        bindsValues_ =
            database.bindsParameters() && !hasList && instance.table->dataSource == VX_TABLE::DataSource::select;
    }

    std::optional<SqlStatement> build() {
        std::size_t done = 0;
        for (std::size_t at; (at = select_.find(argumentMark, done)) != noPlace; done = at + 2) {
            statement_.text += select_.substr(done, at - done);
            if (at + 1 == select_.size()) return {};
            const auto argument = static_cast<std::size_t>(select_[at + 1] - firstNumber);
            if (argument >= declared_.size() || argument >= given_.size()) return {};
            addArgument(declared_[argument], given_[argument], at < from_);
        }
        statement_.text += select_.substr(done);
        return std::move(statement_);
    }

private:
    void addArgument(const RetrievalArgument& argument, const std::vector<Value>& values, bool isInSelectList) {
        if (argument.isList) return addList(argument, values);
        const bool isCompared = !isCall_ && !isInSelectList && statement_.text.ends_with(u" = ");
        if (values.empty() || isNull(values.front())) {
            if (isCompared) statement_.text.resize(statement_.text.size() - 2);
            statement_.text += isCompared ? u"IS NULL" : u"NULL";
        } else {
            // Databases want to know the types of a select list before they see a value.
            const bool binds = bindsValues_ && !isInSelectList;
            statement_.add(database_, databaseValue(argument.type, values.front()),
                           binds ? SqlStatement::Form::place : SqlStatement::Form::literal);
        }
    }

    void addList(const RetrievalArgument& argument, const std::vector<Value>& values) {
        for (const Value& value : values) {
            if (&value != &values.front()) statement_.text += u',';
            statement_.text += database_.literal(databaseValue(argument.type, value));
        }
        if (values.empty()) statement_.text += u"NULL";  // nothing is in it
    }

    const std::vector<RetrievalArgument>& declared_;
    const std::vector<std::vector<Value>>& given_;
    const Database& database_;
    const std::u16string_view select_;
    const bool isCall_;
    const std::size_t from_;
    bool bindsValues_ = false;
    SqlStatement statement_;
};

bool refuse(VX_INSTANCE& instance, const Text& message) {
    showMessage(instance, message);
    return false;
}

}  // namespace

bool vxSetRetrieveArgs(VX_INSTANCE& instance, const GivenArguments& given) {
    constexpr int wrongCount = 85, wrongType = 86;
    const std::vector<RetrievalArgument>& declared = instance.table->arguments;
    if (declared.empty()) return true;
    if (given.size() < declared.size())
        return refuse(instance, vxFormatMessage(wrongCount, {declared.size(), given.size()}));

    std::vector<std::vector<Value>> values;
    for (std::size_t i = 0; i < declared.size(); ++i) {
        const GivenArgument& argument = given[i];
        const bool isAnyNull = argument.type == ColumnType::unknown;
        if (!isAnyNull && (argument.type != declared[i].type || argument.isList != declared[i].isList))
            return refuse(instance, vxFormatMessage(wrongType, {i + 1}));
        values.push_back(argument.values);
    }
    instance.rows.set->arguments = std::move(values);
    return true;
}

std::optional<SqlStatement> vxBuildRetrieveSQL(VX_INSTANCE& instance, const Database& database) {
    QueryClauses& query = *retrieveState(instance).query;
    std::u16string select = vxSelectAddCriteria(markedText(instance.table->sql), query.criteria(instance));
    select = vxSelectAddSort(select, query.order(instance));
    if (isSelectNotation(select)) select = selectNotationToSql(select, database);
    return StatementBuilder(instance, database, onOneLine(select)).build();
}

std::optional<std::u16string> vxDefaultArgs(std::u16string_view select, const std::vector<RetrievalArgument>& arguments,
                                            const Database& database) {
    SqlText sql = vxSqlExtractHostVars(select);
    if (!vxResolveHostVarArgs(sql, arguments)) return {};
    constexpr VX_DATETIME someMoment = {.year = 90, .month = 6, .day = 14};
    std::u16string text;
    for (const SqlText::Piece& piece : sql.pieces) {
        if (!piece.isReference) {
            text += piece.text;
            continue;
        }
        const ColumnType type = arguments[static_cast<std::size_t>(piece.argument)].type;
        const std::u16string_view before = withoutTrailing(text);
        const bool isRowCount = before.size() >= 3 && isWord(before.substr(before.size() - 3), "top");  // never 0
        const Value value = type == ColumnType::text     ? Value(Text(u"0"))
                            : type == ColumnType::number ? Value(isRowCount ? 1.0 : 0.0)
                                                         : Value(someMoment);
        text += database.literal(databaseValue(type, value));
    }
    return text;
}

Text vxSelectNotationToSQL(VX_INSTANCE& instance) {
    if (instance.table->dataSource != VX_TABLE::DataSource::select) return {};
    const std::u16string select = selectText(instance.table->sql);
    const auto& transaction = retrieveState(instance).transaction;
    if (!transaction || !isSelectNotation(select)) return Text(select);
    try {
        return Text(selectNotationToSql(select, *transaction));
    } catch (const DatabaseError&) { return {}; }
}
