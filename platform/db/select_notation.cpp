/*
 * Translates the select notation to SQL in a single pass. The reader cuts the text into words,
 * quoted values and signs, and the converter descends through selects, clauses and attributes.
 * Each known clause is turned into a piece of SQL and gathered with others of its kind, and
 * sqlOf() joins these pieces at the end. So the clauses may come in any order. Errors are thrown
 * as DatabaseError with the place that the reader has reached.
 */
#include "platform/db/select_notation.h"

#include "platform/db/db.h"
#include "platform/db/sql_text.h"
#include "platform/text/unicode.h"

#include <algorithm>

namespace {

constexpr std::u16string_view opening = u"KRSELECT";

bool isWordCharacter(char16_t c) { return isLetter(c) || isDigit(c) || c == u'_'; }

// Reads a text such as KRSELECT(TABLE(NAME="orders")) piece by piece: its words, quoted texts and single characters.
// select_notation.h explains this notation.
class NotationReader {
public:
    explicit NotationReader(std::u16string_view text) : text_(text) {}

    // The place counts from 1. It is where the reader stands now, which can be behind the cause,
    // for example if an attribute is missed only after its clause was closed.
    [[noreturn]] void fail(std::u16string_view expected) const {
        std::u16string place;
        appendNumber(place, static_cast<std::int64_t>(at_ + 1));
        throw DatabaseError(foundHere, u"The select can't be read at character " + place + u": " +
                                           std::u16string(expected) + u" is missing.");
    }

    // A zero character inside the text is skipped like a blank, so the result 0 always means the
    // end.
    char16_t next() {  // returns the next character without taking it; 0 at the end
        while (at_ < text_.size() && text_[at_] <= u' ') ++at_;
        return at_ < text_.size() ? text_[at_] : u'\0';
    }
    // `++at_` is never 0 here, so it only takes the character and keeps the result true.
    bool accept(char16_t sign) { return next() == sign && ++at_; }
    void take(char16_t sign) {
        if (!accept(sign)) fail(std::u16string(1, u'"') + sign + u'"');
    }

    std::u16string takeWord() {  // returns the word in upper case
        // Called only to skip blanks; the loop below must start at the word itself.
        next();
        std::u16string word;
        while (at_ < text_.size() && isWordCharacter(text_[at_])) word += upperCase(text_[at_++]);
        if (word.empty()) fail(u"a word");
        return word;
    }
    // Takes the next word only if the whole of it matches, so UNIONS is not taken for UNION.
    // `word` must be in upper case. The test for a letter is needed because takeWord() throws if
    // there is no word.
    bool acceptWord(std::u16string_view word) {
        const std::size_t begin = at_;
        if (isLetter(next()) && takeWord() == word) return true;
        at_ = begin;
        return false;
    }
    bool sees(std::u16string_view word) {
        const std::size_t begin = at_;
        const bool isNext = acceptWord(word);
        at_ = begin;
        return isNext;
    }

    std::u16string takeValue() {  // returns a quoted text, or a word in upper case
        if (!accept(u'"')) return takeWord();
        std::u16string value;
        while (at_ < text_.size() && text_[at_] != u'"') {
            // The character after a tilde is taken as it is: a~"b~~ between quotes gives a"b~. If
            // the text ends behind the tilde, the loop stops and take() reports the missing
            // quotation mark.
            if (text_[at_] == u'~' && ++at_ == text_.size()) break;
            value += text_[at_++];
        }
        take(u'"');
        return value;
    }

    void skipGroup() {  // skips everything up to and including the closing ")"; call it after the opening one
        for (int depth = 1; depth > 0;) {
            const char16_t sign = next();
            if (sign == u'\0') fail(u"\")\"");
            // Quoted texts are skipped as a whole, because a parenthesis inside them must not
            // change the depth.
            if (sign == u'"') {
                takeValue();
                continue;
            }
            ++at_;
            depth += sign == u'(' ? 1 : sign == u')' ? -1 : 0;
        }
    }

private:
    std::u16string_view text_;
    std::size_t at_ = 0;
};

class NotationConverter {
public:
    NotationConverter(std::u16string_view notation, const Database& database)
        : reader_(notation), database_(database) {}

    std::u16string convert() {
        std::u16string sql = convertSelects();
        if (reader_.next() != u'\0') reader_.fail(u"the end of the select");
        return sql;
    }

private:
    // The SQL of all clauses of one kind. `logic` is the AND or OR after the last condition. Unless it is empty,
    // another condition has to follow.
    struct Gathered {
        std::u16string sql, logic;
    };
    struct Select {
        Gathered columns, tables, conditions, groups, groupConditions, order;
    };
    // Decides how add() writes a clause: names are quoted, expressions are copied, and entries to
    // order by are quoted only if they are names. Conditions are joined by their LOGIC, the others
    // by commas.
    enum class Form { names, expression, order, condition };
    struct ClauseRow {
        std::u16string_view word;
        Form form;
        Gathered Select::*to;
    };
    // COLUMN and COMPUTE share one list, so the columns of the result keep the order in which both
    // kinds are written.
    static constexpr ClauseRow clauses[] = {
        {u"TABLE", Form::names, &Select::tables},         {u"COLUMN", Form::names, &Select::columns},
        {u"COMPUTE", Form::expression, &Select::columns}, {u"WHERE", Form::condition, &Select::conditions},
        {u"GROUP", Form::order, &Select::groups},         {u"HAVING", Form::condition, &Select::groupConditions},
        {u"ORDER", Form::order, &Select::order},
    };

    struct Attribute {
        std::u16string name, value;
    };

    std::u16string convertSelects() {
        std::u16string sql = convertSelect();
        while (reader_.acceptWord(u"UNION")) {
            sql += reader_.acceptWord(u"ALL") ? u" UNION ALL " : u" UNION ";
            sql += convertSelect();
        }
        return sql;
    }

    // Converts one select to SQL. Clauses such as ORDER can also follow after the closing parenthesis.
    std::u16string convertSelect() {
        if (!reader_.acceptWord(opening)) reader_.fail(opening);
        reader_.take(u'(');
        // Each select gathers its own clauses, so those of a union or a nested select do not mix.
        // After the closing parenthesis, UNION is only looked at, because convertSelects() has to
        // take it.
        Select select;
        while (!reader_.accept(u')')) readClause(select);
        while (isLetter(reader_.next()) && !reader_.sees(u"UNION")) readClause(select);
        return sqlOf(select);
    }

    void readClause(Select& select) {
        const std::u16string word = reader_.takeWord();
        reader_.take(u'(');
        const auto* clause = std::find_if(std::begin(clauses), std::end(clauses),
                                          [&](const ClauseRow& row) { return row.word == word; });
        // An unknown clause is skipped with everything nested in it, and its attributes are not
        // checked.
        if (clause == std::end(clauses)) return reader_.skipGroup();
        attributes_.clear();
        while (!reader_.accept(u')')) readAttribute();
        add(select.*clause->to, clause->form);
    }

    void readAttribute() {
        Attribute attribute{reader_.takeWord(), {}};
        reader_.take(u'=');
        if (attribute.name == u"NEST") {
            // The nested select reads its clauses into attributes_ as well, so those already read
            // for the outer clause are put aside until it is finished.
            std::vector<Attribute> outer = std::move(attributes_);
            // Every level is a recursion, so the limit keeps a deeply nested text from using up
            // the stack. The level after the fiftieth is refused.
            if (++nesting_ > deepestNesting) reader_.fail(u"an end of nested selects");
            reader_.take(u'(');
            attribute.value = u"(" + convertSelects() + u")";
            reader_.take(u')');
            --nesting_;
            attributes_ = std::move(outer);
        } else {
            attribute.value = reader_.takeValue();
        }
        attributes_.push_back(std::move(attribute));
    }

    void add(Gathered& to, Form form) {
        if (form == Form::condition) {
            // Two conditions need a LOGIC between them. It is given with the first and written
            // when the second arrives: a > 1 with LOGIC="and", then b < 5, becomes "a > 1 and b <
            // 5".
            if (!to.sql.empty() && to.logic.empty()) reader_.fail(u"LOGIC");
            to.sql += to.logic;
            to.logic = take(u"LOGIC", u"");
            if (!to.logic.empty()) to.logic = u" " + to.logic + u" ";
            const std::u16string expression = take(u"EXP1"), operation = take(u"OP");
            // If both NEST and EXP2 are given, EXP2 is left over and refused below.
            to.sql += expression + u" " + operation + u" " + (has(u"NEST") ? take(u"NEST") : take(u"EXP2"));
        } else {
            if (!to.sql.empty()) to.sql += u", ";
            const std::u16string name = take(u"NAME");
            to.sql += form == Form::names ? database_.quotedName(name) : form == Form::order ? nameOrSql(name) : name;
            // Only a "no" adds something. Without ASC, the order is left to the database's
            // default.
            if (form == Form::order && has(u"ASC") && !isYes(take(u"ASC"))) to.sql += u" DESC";
        }
        // take() removes what it returns, so the rest was not understood: an unknown attribute, or
        // a second one of the same name.
        if (!attributes_.empty()) reader_.fail(u"the meaning of " + attributes_.front().name);
    }

    // Quotes a name. The number of a column, or an expression, is returned unchanged.
    std::u16string nameOrSql(const std::u16string& name) const {
        return nameParts(name) ? database_.quotedName(name) : name;
    }

    bool isYes(std::u16string_view word) const {
        if (!isWord(word, "yes") && !isWord(word, "no")) reader_.fail(u"yes or no");
        return isWord(word, "yes");
    }

    bool has(std::u16string_view name) const {
        return std::any_of(attributes_.begin(), attributes_.end(), [&](const Attribute& a) { return a.name == name; });
    }
    // Without `otherwise`, the attribute is required, and its absence is an error.
    std::u16string take(std::u16string_view name, std::optional<std::u16string> otherwise = std::nullopt) {
        const auto found = std::find_if(attributes_.begin(), attributes_.end(),
                                        [&](const Attribute& attribute) { return attribute.name == name; });
        if (found == attributes_.end() && !otherwise) reader_.fail(name);
        if (found == attributes_.end()) return *otherwise;
        std::u16string value = std::move(found->value);
        attributes_.erase(found);
        return value;
    }

    std::u16string sqlOf(const Select& select) const {
        if (select.columns.sql.empty()) reader_.fail(u"COLUMN");
        if (select.tables.sql.empty()) reader_.fail(u"TABLE");
        // A pending AND or OR would otherwise be lost without notice, and the select would return
        // other rows than intended.
        if (!select.conditions.logic.empty() || !select.groupConditions.logic.empty())
            reader_.fail(u"a condition behind LOGIC");
        std::u16string sql = u"SELECT " + select.columns.sql + u" FROM " + select.tables.sql;
        const auto append = [&](std::u16string_view words, const Gathered& clause) {
            if (!clause.sql.empty()) (sql += words) += clause.sql;
        };
        // SQL prescribes this order of the clauses, whatever their order in the notation was.
        append(u" WHERE ", select.conditions);
        append(u" GROUP BY ", select.groups);
        append(u" HAVING ", select.groupConditions);
        append(u" ORDER BY ", select.order);
        return sql;
    }

    NotationReader reader_;
    const Database& database_;
    std::vector<Attribute> attributes_;  // the attributes of the clause that is being read
    int nesting_ = 0;
    static constexpr int deepestNesting = 50;
};

}  // namespace

// Tests only the first eight characters. So KRSELECTED passes too, and is refused later, when
// convertSelect() compares the whole word.
bool isSelectNotation(std::u16string_view text) { return sameName(text.substr(0, opening.size()), opening); }

std::u16string selectNotationToSql(std::u16string_view notation, const Database& database) {
    return NotationConverter(notation, database).convert();
}
