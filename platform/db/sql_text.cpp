/*
 * Answers questions about SQL texts and finds places in them, without parsing the SQL completely.
 * Tokens walks through a text, skips comments, keeps quoted parts together and counts parentheses.
 * The functions behind it look for keywords outside of parentheses, and judge by the preceding
 * token whether a word begins a clause or is a name. Many results are views into the text that was
 * passed, so that text has to outlive them.
 */
#include "platform/db/sql_text.h"

#include "platform/text/unicode.h"

#include <algorithm>
#include <array>

namespace {

struct Token {
    enum class Kind { end, word, quotedName, number, literal, sign };

    Kind kind = Kind::end;
    std::size_t begin = 0, end = 0;
    int depth = 0;        // how many parentheses are around the token; a parenthesis is outside of its own pair
    char16_t sign = 0;    // the character, if the token is a sign
    bool isPart = false;  // the token follows a period, so it is never a keyword
};

// Everything from 0x80 on belongs to a word, so letters of other scripts, and both halves of a
// surrogate pair, stay in the name.
bool isWordCharacter(char16_t c) {
    return (c >= u'a' && c <= u'z') || (c >= u'A' && c <= u'Z') || isDigit(c) || c == u'_' || c == u'$' || c == u'#' ||
           c == u'@' || c >= 0x80;
}
bool isBlank(char16_t c) { return c <= u' '; }

class Tokens {
public:
    // Reads the first token at once. The depth counts from `from`: if that is inside parentheses,
    // their closing makes the depth negative. This is why the functions below test for `depth <=
    // 0`.
    explicit Tokens(std::u16string_view sql, std::size_t from = 0) : sql_(sql), at_(from) { advance(); }

    const Token& operator*() const { return token_; }
    const Token* operator->() const { return &token_; }
    const Token& previous() const { return previous_; }
    bool atEnd() const { return token_.kind == Token::Kind::end; }

    // Moves on by one token. At the end of the text, the token has the kind `end` and is empty,
    // and previous() is the last real token. Advancing once more would lose that one.
    void advance() {
        previous_ = token_;
        skipBlanks();
        // The depth is stored before read() counts an opening parenthesis, so that one gets the
        // depth outside of its pair.
        token_ = {.begin = at_, .depth = depth_};
        token_.isPart = previous_.kind == Token::Kind::sign && previous_.sign == u'.';
        if (at_ < sql_.size()) read();
        token_.end = at_;
    }

    bool is(const char* word) const { return matches(token_, word); }
    bool followed(const char* word) const { return matches(previous_, word); }
    bool isSign(char16_t sign) const { return token_.kind == Token::Kind::sign && token_.sign == sign; }

    // Compares without regard to case, so `word` has to be in lower case. A quoted name never
    // matches, and neither does a word after a period, so the column in t.order is not a keyword.
    // The token must come from this text, because only its position is stored.
    bool matches(const Token& token, const char* word) const {
        if (token.kind != Token::Kind::word || token.isPart) return false;
        std::size_t at = token.begin;
        for (; *word; ++word, ++at)
            if (at == token.end || (sql_[at] | 0x20) != static_cast<char16_t>(*word)) return false;
        return at == token.end;
    }
    template <std::size_t n>
    bool isOneOf(const Token& token, const std::array<const char*, n>& words) const {
        return std::any_of(words.begin(), words.end(), [&](const char* word) { return matches(token, word); });
    }

private:
    char16_t peek(std::size_t ahead) const { return at_ + ahead < sql_.size() ? sql_[at_ + ahead] : u'\0'; }

    void skipBlanks() {
        while (at_ < sql_.size()) {
            if (isBlank(sql_[at_])) {
                ++at_;
            } else if (sql_[at_] == u'-' && peek(1) == u'-') {
                // Stops at the line break, which is then skipped as a blank. A comment in the last
                // line reaches to the end.
                at_ = std::min(sql_.find_first_of(u"\r\n", at_), sql_.size());
            } else if (sql_[at_] == u'/' && peek(1) == u'*') {
                const std::size_t end = sql_.find(u"*/", at_ + 2);
                at_ = end == noPlace ? sql_.size() : end + 2;
            } else {
                return;
            }
        }
    }

    // The first character decides the kind. Signs are single characters, so "<>" becomes two
    // tokens. In f(a), the depths are 0 for f, 0 for "(", 1 for a and 0 for ")".
    void read() {
        const char16_t first = sql_[at_];
        if (first == u'\'') return readQuoted(Token::Kind::literal, u'\'', endsWithEscapePrefix());
        if (first == u'"' || first == u'`') return readQuoted(Token::Kind::quotedName, first, false);
        if (first == u'[' && !isSubscript()) return readQuoted(Token::Kind::quotedName, u']', false);
        if (isWordCharacter(first)) return readWord();
        token_.kind = Token::Kind::sign;
        token_.sign = first;
        ++at_;
        if (first == u'(' || first == u'[') ++depth_;
        if (first == u')' || first == u']') token_.depth = --depth_;
    }

    // Reads a quoted text or name. A doubled quote does not end it. If `hasEscapes` is true, a quote after a backslash
    // does not end it either.
    void readQuoted(Token::Kind kind, char16_t quote, bool hasEscapes) {
        token_.kind = kind;
        for (++at_; at_ < sql_.size(); ++at_) {
            if (hasEscapes && sql_[at_] == u'\\') {
                ++at_;
            } else if (sql_[at_] == quote) {
                ++at_;
                // A second quote directly behind the first belongs to the text, and the loop steps
                // over it. So 'it''s' is one token.
                if (peek(0) != quote) return;
            }
        }
        // An unclosed text reaches to the end. A backslash as the last character has moved at_
        // beyond the end, so it is set back here.
        at_ = sql_.size();
    }
    // Recognizes a literal such as E'a\'b', in which a backslash protects the next character. The
    // E must touch the quote; otherwise it is a word of its own.
    bool endsWithEscapePrefix() const {
        return previous_.kind == Token::Kind::word && previous_.end == at_ && previous_.end - previous_.begin == 1 &&
               (sql_[previous_.begin] | 0x20) == u'e';
    }
    // A bracket directly behind a name or a closing bracket is a subscript, as in tags[1].
    // Elsewhere it begins a quoted name, as in "select [order]".
    bool isSubscript() const {
        return previous_.end == at_ && (previous_.kind == Token::Kind::word || previous_.sign == u')' ||
                                        previous_.sign == u']' || previous_.kind == Token::Kind::quotedName);
    }

    void readWord() {
        // A number keeps its periods and letters, so 1.5 and 0x1F are one token each. Otherwise
        // the 5 would look like a part of a name.
        const bool isNumber = isDigit(sql_[at_]);
        token_.kind = isNumber ? Token::Kind::number : Token::Kind::word;
        while (at_ < sql_.size() && (isWordCharacter(sql_[at_]) || (isNumber && sql_[at_] == u'.'))) ++at_;
    }

    std::u16string_view sql_;
    std::size_t at_;
    int depth_ = 0;
    Token token_, previous_;
};

// Words that need an operand after them. So the next word does not begin a clause, and is an alias only after AS.
constexpr std::array wordsBeforeOperand = {"select", "distinct", "all",  "where", "and",     "or",   "not",
                                           "on",     "by",       "like", "in",    "is",      "from", "between",
                                           "case",   "when",     "then", "else",  "collate", "over", "having",
                                           "join",   "escape",   "as",   "ilike", "glob",    "using"};

// Whether an operand can be complete with this token. Only then can the next word begin a clause
// or be an alias. After a comma, an operator or a word such as AND, another operand is still to
// come.
bool endsOperand(const Tokens& tokens, const Token& token) {
    if (token.kind == Token::Kind::sign) return token.sign == u')' || token.sign == u']' || token.sign == u'?';
    if (token.kind == Token::Kind::word && !token.isPart) return !tokens.isOneOf(token, wordsBeforeOperand);
    return token.kind != Token::Kind::end;
}

constexpr std::array clausesBehindWhere = {"group", "having", "order",     "limit",  "offset", "fetch",
                                           "for",   "union",  "intersect", "except", "minus",  "window"};

bool beginsClauseBehindWhere(const Tokens& tokens) {
    // In "select limit from t", the word limit follows SELECT, which still needs an operand, so it
    // is a column. In "from t limit 5", it follows a name and begins a clause.
    return tokens->depth <= 0 && tokens.isOneOf(*tokens, clausesBehindWhere) && endsOperand(tokens, tokens.previous());
}

bool endsStatement(const Tokens& tokens) { return tokens->depth <= 0 && tokens.isSign(u';'); }

// Whether the current token begins a FROM clause outside of parentheses. The "from" in "a is distinct from b" does not.
bool beginsFrom(const Tokens& tokens) {
    return tokens->depth <= 0 && tokens.is("from") && !tokens.followed("distinct");
}

// Moves to the first column of the select list, past DISTINCT, ALL and TOP. Returns false if there is no select.
bool enterSelectList(Tokens& tokens) {
    while (!tokens.atEnd() && !(tokens->depth <= 0 && tokens.is("select"))) tokens.advance();
    if (tokens.atEnd()) return false;
    tokens.advance();
    if (tokens.is("distinct") || tokens.is("all")) tokens.advance();
    if (!tokens.is("top")) return true;
    tokens.advance();
    // TOP has a number or an expression in parentheses behind it. Both are skipped, because they
    // belong to no column.
    if (tokens->kind == Token::Kind::number) {
        tokens.advance();
    } else if (tokens.isSign(u'(')) {
        // Both parentheses have the outer depth. So the loop has to leave the opening one before
        // it tests the depth, and it stops at the closing one.
        do tokens.advance();
        while (!tokens.atEnd() && tokens->depth > 0);
        tokens.advance();
    }
    return true;
}

// A column in a select list. Its last three tokens outside of parentheses show whether it has an alias.
struct SelectedColumn {
    std::size_t begin = 0;
    std::array<Token, 3> last{};

    void add(const Token& token) {
        // An empty last token means that nothing was added yet, so this token is the first of the
        // column.
        if (last[2].kind == Token::Kind::end) begin = token.begin;
        last = {last[1], last[2], token};
    }

    // Returns where the column ends without its alias. In "count(*) as n", the last tokens are
    // ")", "as" and "n", so it ends behind the parenthesis.
    std::size_t endOfExpression(const Tokens& tokens) const {
        const Token& alias = last[2];
        const bool canBeAlias =
            !alias.isPart && (alias.kind == Token::Kind::word || alias.kind == Token::Kind::quotedName ||
                              alias.kind == Token::Kind::literal);
        if (canBeAlias && tokens.matches(last[1], "as")) return last[0].end;
        // These words can end an expression themselves: in "case when a then b end", the last word
        // is not an alias of b.
        constexpr std::array endsOfExpressions = {"end", "null", "isnull", "notnull"};
        // Without AS, a literal is not taken as an alias. Otherwise N'text' would be split into a
        // column N and its alias.
        if (canBeAlias && alias.kind != Token::Kind::literal && endsOperand(tokens, last[1]) &&
            !tokens.isOneOf(alias, endsOfExpressions))
            return last[1].end;
        return alias.end;
    }
    bool isStar() const { return last[2].sign == u'*'; }  // also true for "orders.*"
};

// Whether the token behind a table is its alias. A quoted name always is. A word is not if it
// continues the FROM clause or begins the next one, like LEFT in "orders left join lines".
bool isTableAlias(const Tokens& tokens) {
    constexpr std::array wordsBehindTables = {"where",   "on",    "using", "join",    "inner", "left",
                                              "right",   "full",  "cross", "natural", "outer", "straight_join",
                                              "indexed", "force", "use",   "with",    "not",   "tablesample"};
    if (tokens->kind == Token::Kind::quotedName) return true;
    return tokens->kind == Token::Kind::word && !tokens.isOneOf(*tokens, wordsBehindTables) &&
           !tokens.isOneOf(*tokens, clausesBehindWhere);
}

std::u16string unquoted(std::u16string_view quoted) {
    // The closing quote is the one that is doubled inside the name, and it differs from the
    // opening one in brackets: [a]]b] gives a]b. The text must not be empty.
    const char16_t quote = quoted.back();
    std::u16string name;
    for (std::size_t at = 1; at + 1 < quoted.size(); ++at) {
        name += quoted[at];
        if (quoted[at] == quote) ++at;
    }
    return name;
}

}  // namespace

std::size_t findKeyword(std::u16string_view sql, std::u16string_view keyword, std::size_t from, Nesting nesting) {
    // A keyword such as "order by" is compared word by word, so any blanks or comments may stand
    // between its words in the SQL.
    std::vector<std::string> words(1);
    for (const char16_t c : keyword) {
        if (c == u' ')
            words.emplace_back();
        else
            words.back() += static_cast<char>(c | 0x20);
    }
    std::size_t place = noPlace, found = 0;
    for (Tokens tokens(sql, from); !tokens.atEnd(); tokens.advance()) {
        const bool counts = nesting == Nesting::anyLevel || tokens->depth <= 0;
        const bool matches =
            counts && tokens.is(words[found].c_str()) && !(words[found] == "from" && tokens.followed("distinct"));
        if (!matches && found > 0) found = 0;
        if (!matches) continue;
        // The result is the place of the first word, counted from the beginning of `sql` and not
        // from `from`.
        if (found++ == 0) place = tokens->begin;
        if (found == words.size()) return place;
    }
    return noPlace;
}

// Returns where a WHERE clause or a further condition can be inserted: before the next clause, or
// behind the last token. For "select a from t order by a" this is 16, the place of ORDER. A
// comment at the end stays behind the inserted text, which would otherwise become part of it.
std::size_t placeForWhere(std::u16string_view select) {
    Tokens tokens(select);
    while (!tokens.atEnd() && !beginsFrom(tokens)) tokens.advance();
    while (!tokens.atEnd() && !beginsClauseBehindWhere(tokens) && !endsStatement(tokens)) tokens.advance();
    return tokens.atEnd() || endsStatement(tokens) ? tokens.previous().end : tokens->begin;
}

// Returns the range of the existing sort columns, or an empty range where an ORDER BY clause can
// be inserted. In "select a from t order by b limit 5", it goes from 25, the place of b, to 27,
// the place of LIMIT.
SqlRange placeForOrder(std::u16string_view select) {
    Tokens tokens(select);
    const auto moveToClause = [&] {
        constexpr std::array clauses = {"order", "limit", "offset", "fetch", "for"};
        const auto isThere = [&] {
            return tokens->depth <= 0 && tokens.isOneOf(*tokens, clauses) && endsOperand(tokens, tokens.previous());
        };
        while (!tokens.atEnd() && !endsStatement(tokens) && !isThere()) tokens.advance();
        return tokens.atEnd() || endsStatement(tokens) ? tokens.previous().end : tokens->begin;
    };
    while (!tokens.atEnd() && !beginsFrom(tokens)) tokens.advance();
    // If there is no ORDER, this is already the place before LIMIT or a similar clause, or the end
    // of the statement.
    std::size_t begin = moveToClause();
    if (!tokens.is("order")) return {begin, begin};
    while (!tokens.atEnd() && !tokens.is("by")) tokens.advance();
    tokens.advance();
    begin = tokens->begin;
    // If nothing but blanks follows BY, the clause ends at BY, before `begin`. The maximum keeps
    // the range from being reversed.
    return {begin, std::max(begin, moveToClause())};
}

// Returns the expression of a column, counted from 1, without its alias. For column 2 of "select
// a, b as x from t" this is "b". The result is empty if there is no such column, or if a star
// comes first, because the number of columns behind a star is unknown.
std::u16string_view selectListExpression(std::u16string_view select, int column) {
    Tokens tokens(select);
    if (!enterSelectList(tokens)) return {};
    for (int number = 1;; ++number, tokens.advance()) {
        SelectedColumn selected;
        while (!tokens.atEnd() && !beginsFrom(tokens) && !(tokens->depth <= 0 && tokens.isSign(u','))) {
            // Tokens inside parentheses do not help to find the alias, but they are part of the
            // result, which is cut from the text by its positions.
            if (tokens->depth <= 0) selected.add(*tokens);
            tokens.advance();
        }
        if (selected.last[2].kind == Token::Kind::end || selected.isStar()) return {};
        if (number == column) return select.substr(selected.begin, selected.endOfExpression(tokens) - selected.begin);
        if (!tokens.isSign(u',')) return {};
    }
}

// Lists the tables of the outer FROM clause with their aliases: "from orders o join lines as l"
// gives orders with o, and lines with l. For a select in parentheses, the name is its whole text
// including the parentheses. A name with periods stays in one piece.
std::vector<SelectedTable> selectedTables(std::u16string_view select) {
    std::vector<SelectedTable> tables;
    Tokens tokens(select);
    while (!tokens.atEnd() && !beginsFrom(tokens)) tokens.advance();
    while (!tokens.atEnd() && !tokens.is("where") && !beginsClauseBehindWhere(tokens) && !endsStatement(tokens)) {
        const bool tableFollows = tokens->depth <= 0 && (tokens.is("from") || tokens.is("join") || tokens.isSign(u','));
        tokens.advance();
        if (!tableFollows || tokens.atEnd()) continue;
        const std::size_t begin = tokens->begin;
        const bool isSelect = tokens.isSign(u'(');
        // A name goes on as long as periods and parts follow, and the loop stops behind it. A
        // nested select stops at its closing parenthesis, so one more step is needed before
        // previous() is its last token.
        do tokens.advance();
        while (!tokens.atEnd() && (isSelect ? tokens->depth > 0 : tokens.isSign(u'.') || tokens->isPart));
        if (isSelect) tokens.advance();
        SelectedTable& table = tables.emplace_back();
        table.name = select.substr(begin, tokens.previous().end - begin);
        if (tokens.is("as")) tokens.advance();
        // The token is not skipped here. If it is a comma or JOIN instead of an alias, the outer
        // loop needs it to find the next table.
        if (isTableAlias(tokens)) table.alias = select.substr(tokens->begin, tokens->end - tokens->begin);
    }
    return tables;
}

namespace {

// Whether two selects return columns with the same names in the same order. A computed value, such as 'new', can take
// the place of any column, because it belongs to no column of the table.
bool returnSameColumns(std::u16string_view one, std::u16string_view other) {
    const auto nameIn = [](std::u16string_view expression) {
        // NULL would pass as a name, but it is a value and can take the place of any column.
        return sameName(expression, u"null") ? std::nullopt : nameParts(expression);
    };
    for (int number = 1;; ++number) {
        const std::u16string_view a = selectListExpression(one, number), b = selectListExpression(other, number);
        // An expression is empty at the end of the list or at a star. The lists agree only if both
        // stop at the same number.
        if (a.empty() || b.empty()) return a.empty() && b.empty();
        const auto partsOfA = nameIn(a), partsOfB = nameIn(b);
        if (partsOfA && partsOfB && !sameName(partsOfA->back(), partsOfB->back())) return false;
    }
}

}  // namespace

// Returns the table if all parts of a select, combined by UNION or similar words, read from this
// one table. The result is empty if a part has a join or a nested select in its FROM clause, or if
// a UNION adds rows with other columns.
std::u16string_view onlyTable(std::u16string_view select) {
    Tokens tokens(select);
    if (tokens.is("with")) return {};  // the name of the table may stand for another select that follows WITH
    constexpr std::array combining = {"union", "except", "intersect", "minus"};
    std::u16string_view first, only;
    bool addsRows = false;  // whether the current part follows UNION. After EXCEPT, for example, it only removes rows.
    for (std::size_t begin = 0;; tokens.advance()) {
        const bool isCombined =
            tokens->depth <= 0 && tokens.isOneOf(*tokens, combining) && endsOperand(tokens, tokens.previous());
        if (!isCombined && !tokens.atEnd()) continue;
        const std::u16string_view part = select.substr(begin, tokens->begin - begin);
        const std::vector<SelectedTable> tables = selectedTables(part);
        if (tables.size() != 1 || !nameParts(tables.front().name)) return {};
        if (begin == 0) {
            first = part;
            only = tables.front().name;
        } else if (!sameName(only, tables.front().name) || (addsRows && !returnSameColumns(first, part))) {
            return {};
        }
        if (tokens.atEnd()) return only;
        addsRows = tokens.is("union");
        // After UNION ALL, the next part begins with ALL. This does no harm, because the part is
        // searched for its SELECT and FROM.
        begin = tokens->end;
    }
}

bool mayChangeData(std::u16string_view sql) {
    Tokens tokens(sql);
    while (tokens.isSign(u'(')) tokens.advance();
    constexpr std::array readingWords = {"select", "with", "values", "show", "explain", "table", "describe"};
    // An unknown first word counts as a change, because a needless transaction costs less than a
    // missing one. An empty text changes nothing.
    if (!tokens.isOneOf(*tokens, readingWords)) return !tokens.atEnd();
    constexpr std::array changingWords = {"insert", "update", "delete", "merge", "into"};
    // Parentheses are not considered here, because a WITH clause can contain a DELETE. The words
    // also match in FOR UPDATE. A semicolon at the very end is harmless, but anything behind it
    // counts as a change.
    for (; !tokens.atEnd(); tokens.advance()) {
        const bool hasMoreStatements = tokens.previous().sign == u';';
        if (hasMoreStatements || tokens.isOneOf(*tokens, changingWords)) return true;
    }
    return false;
}

// Splits an UPDATE or DELETE into its table and its condition. For "update t set a = ?, b = ?
// where id = ?", the table is t, two placeholders come before the condition, and so its first
// value is the third one bound. The result is empty for other statements.
ChangedRows changedRows(std::u16string_view sql) {
    Tokens tokens(sql);
    const bool isDelete = tokens.is("delete");
    if (!isDelete && !tokens.is("update")) return {};
    tokens.advance();
    if (isDelete) tokens.advance();  // skips FROM
    const std::size_t begin = tokens->begin;
    do tokens.advance();
    while (!tokens.atEnd() && (tokens.isSign(u'.') || tokens->isPart));
    ChangedRows rows{.table = sql.substr(begin, tokens.previous().end - begin)};
    for (; !tokens.atEnd() && !(tokens->depth <= 0 && tokens.is("where")); tokens.advance())
        if (tokens.isSign(u'?')) ++rows.placesBefore;
    // The condition is everything behind the word WHERE, up to the end of the text.
    if (!tokens.atEnd()) rows.condition = sql.substr(tokens->end);
    return rows;
}

std::u16string insertReturning(std::u16string_view sql, std::span<const std::u16string> columns) {
    if (!Tokens(sql).is("insert") || columns.empty() || findKeyword(sql, u"returning") != noPlace) return {};
    // Cutting the statement off before its semicolon and any comment at the end makes sure that
    // RETURNING still belongs to it.
    std::u16string insert(oneStatement(sql));
    for (const std::u16string& column : columns)
        (insert += &column == &columns.front() ? u" RETURNING " : u", ") += column;
    return insert;
}

// Question marks in literals, quoted names and comments are not counted, because they are never
// signs of their own.
bool hasPlaceholders(std::u16string_view sql) {
    Tokens tokens(sql);
    while (!tokens.atEnd() && !tokens.isSign(u'?')) tokens.advance();
    return !tokens.atEnd();
}

std::u16string_view oneStatement(std::u16string_view sql) {
    Tokens tokens(sql);
    while (!tokens.atEnd() && !endsStatement(tokens)) tokens.advance();
    // The end of the last token is used, so blanks and comments before the semicolon are dropped
    // as well.
    return sql.substr(0, tokens.previous().end);
}

// Replaces line breaks between tokens, but not those inside literals or quoted names. Each break
// becomes one space, so the positions in `line` and `sql` stay the same.
std::u16string onOneLine(std::u16string_view sql) {
    std::u16string line(sql);
    std::size_t done = 0;
    for (Tokens tokens(sql);; tokens.advance()) {
        const std::u16string_view between = sql.substr(done, tokens->begin - done);
        // The break behind a "--" comment has to stay, because the rest of the statement would
        // otherwise become part of the comment. So the result can still have several lines.
        const bool endsComment = between.find(u"--") != noPlace;
        for (std::size_t at = done; at < tokens->begin && !endsComment; ++at)
            if (line[at] == u'\r' || line[at] == u'\n') line[at] = u' ';
        if (tokens.atEnd()) return line;
        done = tokens->end;
    }
}

// Reads a call such as "2 exec p", in which the number selects a result set and the rest, "p", is
// the call. The number is optional before EXEC, EXECUTE or USE PROC. With a number, these words
// may be left out. Other texts give no call.
std::optional<ProcedureCall> procedureCall(std::u16string_view text) {
    Tokens tokens(text);
    ProcedureCall call;
    const bool hasNumber = tokens->kind == Token::Kind::number;
    if (hasNumber) {
        call.resultSet = 0;
        for (std::size_t at = tokens->begin; at < tokens->end; ++at) {
            // Accepts at most five digits, so the number cannot overflow. This also refuses tokens
            // such as 1.5 or 2x.
            if (!isDigit(text[at]) || at - tokens->begin == 5) return std::nullopt;
            call.resultSet = call.resultSet * 10 + (text[at] - u'0');
        }
        tokens.advance();
    }
    if (tokens.is("exec") || tokens.is("execute")) {
        tokens.advance();
    } else if (tokens.is("use")) {
        tokens.advance();
        if (!tokens.is("proc")) return std::nullopt;
        tokens.advance();
    } else if (!hasNumber) {
        return std::nullopt;
    }
    call.call = text.substr(tokens->begin);
    return call;
}

// Whether the text ends directly with an unquoted name, without a blank behind it. "select * from
// orders" does, but "select * from" does not, and neither does a text that ends with TOP, where a
// number is expected.
bool endsWithName(std::u16string_view sql) {
    constexpr std::array wordsBeforeNumber = {"top",      "skip", "first", "next", "rows",   "range",    "groups",
                                              "interval", "div",  "mod",   "xor",  "binary", "symmetric"};
    Tokens tokens(sql);
    while (!tokens.atEnd()) tokens.advance();
    const Token& last = tokens.previous();
    return last.kind == Token::Kind::word && last.end == sql.size() && !tokens.isOneOf(last, wordsBeforeOperand) &&
           !tokens.isOneOf(last, clausesBehindWhere) && !tokens.isOneOf(last, wordsBeforeNumber);
}

// Splits a name at its periods and removes the quotes: dbo."my table" gives dbo and my table.
// Returns nothing for anything else, such as a number, an expression or a name that ends with a
// period. Keywords are not refused.
std::optional<std::vector<std::u16string>> nameParts(std::u16string_view name) {
    std::vector<std::u16string> parts;
    for (Tokens tokens(name);; tokens.advance()) {
        const std::u16string_view text = name.substr(tokens->begin, tokens->end - tokens->begin);
        // A quoted part needs more than one character, because unquoted() expects both quotes.
        if (tokens->kind == Token::Kind::word)
            parts.emplace_back(text);
        else if (tokens->kind == Token::Kind::quotedName && text.size() > 1)
            parts.push_back(unquoted(text));
        else
            return std::nullopt;
        tokens.advance();
        if (tokens.atEnd()) return parts;
        if (!tokens.isSign(u'.')) return std::nullopt;
    }
}

// Always returns at least one part. For an empty name, this is an empty text.
std::vector<std::u16string> partsOf(std::u16string_view name) {
    if (auto parts = nameParts(name)) return *parts;
    // nameParts() refuses a name that has spaces, but no quotes. Split such a name at its dots.
    std::vector<std::u16string> parts(1);
    for (const char16_t c : name) {
        if (c == u'.')
            parts.emplace_back();
        else
            parts.back() += c;
    }
    return parts;
}

// Doubles the quote inside the text, so that it cannot end it early: a"b becomes "a""b". The same
// character is used at both ends, so this does not suit brackets.
std::u16string quotedWith(std::u16string_view text, char16_t quote) {
    std::u16string quoted(1, quote);
    for (const char16_t c : text) {
        quoted += c;
        if (c == quote) quoted += c;
    }
    return quoted += quote;
}
