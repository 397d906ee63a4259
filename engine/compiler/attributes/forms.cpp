/*
 * Converts attribute values between text and their stored form, for definitions, Modify and
 * Describe. The `Form` of an attribute selects either an AttrForm, for values that are compiled as
 * expressions, or a PlainForm, a row of four functions for everything else. Readers take tokens
 * from the scanner in the context and return a FormValue, where Unreadable and Unfit stand for
 * failure, and storeValue() puts a good value at the address found by AttributeEntry::reach.
 * readAttributes() runs this for a whole object and then checks the required attributes.
 * writeAttributes() goes the opposite way, following the table of written entries.
 */
#include "engine/compiler/attributes/forms.h"

#include "engine/compiler/attributes/tables.h"
#include "engine/compiler/context.h"
#include "engine/compiler/write.h"
#include "engine/expr/symbols.h"
#include "platform/text/scanner.h"
#include "platform/text/unicode.h"
#include "platform/values/number_text.h"

#include <algorithm>

// The value of `form` is the index into the table, so the rows must stay in the order of the
// enumerators up to Form::list. Callers also use the null result as the test for a plain form.
const AttrForm* attrFormOf(Form form) {
    using enum Written;
    static constexpr AttrForm forms[] = {
        {Root::whole, value},                                           // whole
        {Root::whole, value, Units::across},                            // across
        {Root::whole, value, Units::down},                              // down
        {Root::number, value},                                          // real
        {Root::boolean, value},                                         // boolean
        {.root = Root::whole, .written = value, .takesBoolean = true},  // wholeOrBoolean
        {Root::text, value},                                            // text
        {Root::format, value},                                          // format
        {Root::datetime, value},                                        // moment
        {Root::pointer, value},                                         // pointer
        {Root::any, expression},                                        // expression
        {Root::list, expression},                                       // list
    };
    return form <= Form::list ? &forms[static_cast<std::size_t>(form)] : nullptr;
}

// The member is read with the width it was declared with. Reading a one-byte flag or code as 32
// bits would take in the bytes of its neighbours.
std::int32_t numberAt(const AttributeEntry& entry, const void* place) {
    switch (entry.attribute->place.holds) {
        case Holds::flag:
            return *static_cast<const bool*>(place);
        case Holds::code:
            return *static_cast<const std::uint8_t*>(place);
        default:
            // Holds::number covers int and std::uint32_t members alike, so an unsigned value above
            // 2147483647 comes back negative.
            return *static_cast<const std::int32_t*>(place);
    }
}

namespace {

// Values that may be expressions

std::optional<bool> booleanIn(std::u16string_view word) {
    // An empty result means that the word is no boolean at all, which callers must keep apart from
    // a "no".
    if (isWord(word, "yes") || isWord(word, "true")) return true;
    if (isWord(word, "no") || isWord(word, "false")) return false;
    return {};
}

// Modify takes some values without quotes, too: numbers, and the words yes, no, true and false.
std::optional<Text> bareNumber(Scanner& scanner, Root root) {
    // For other roots a bare number is refused before any token is taken, so a text attribute
    // needs quotes around 12.
    if (root != Root::whole && root != Root::number) return {};
    const Token start = scanner.peek();
    // The minus is a token of its own. `start` is remembered before it, so that a minus without a
    // number after it is put back too.
    const bool isNegative = scanner.accept(u'-');
    const auto token = root == Root::number ? scanner.takeNumber() : scanner.take(TokenKind::integer);
    if (token) return isNegative ? Text(u"-" + std::u16string(token->content)) : token->text();
    scanner.putBack(start);
    return {};
}

// Gives the text to compile for an unquoted word. A boolean attribute keeps the word as written, a
// numeric one gets "1" or "0", and a text attribute accepts yes and no but not true and false. The
// word is consumed only when it is accepted.
std::optional<Text> bareWord(Scanner& scanner, Root root) {
    const Token start = scanner.peek();
    const auto flag = start.kind == TokenKind::word ? booleanIn(start.content) : std::nullopt;
    const bool isYesOrNo = isWord(start.content, "yes") || isWord(start.content, "no");
    if (!flag) return {};
    if (root == Root::boolean || (root == Root::text && isYesOrNo)) return scanner.next().text();
    if (root != Root::whole && root != Root::number) return {};
    scanner.next();
    return Text(*flag ? u"1" : u"0");
}

// Finds the type to compile `text` as, by trial compilations whose results are thrown away. The
// attribute's own type wins if it fits, and it is also the answer if neither type fits, so the
// real compilation then fails for that type.
Root rootFor(CompileContext& context, const AttrForm& form, const Text& text) {
    const auto fits = [&](Root root) {
        return static_cast<bool>(vxCompileExpr(symbolsOf(context.instance), text, root, form.written).value);
    };
    // Only expressions are tried as booleans, because any text would be taken for a boolean literal.
    const bool isExpression = text.view().find(u'\t') != std::u16string_view::npos;
    // takesBoolean is tested first, which spares all other forms the trial compilations. The tab
    // marks an expression: a plain "yes" for such an attribute is not tried as a boolean.
    return form.takesBoolean && isExpression && !fits(form.root) && fits(Root::boolean) ? Root::boolean : form.root;
}

// Does the same as rootFor() for the text that comes next, and leaves this text unread.
Root rootAhead(CompileContext& context, const AttrForm& form) {
    if (!form.takesBoolean) return form.root;
    const Token start = context.scanner.peek();
    const auto text = readQuoted(context.scanner);
    if (!text) return form.root;
    // The text has to be unread because readAttribute() next calls readValue(), which reads the
    // same text again with the root found here.
    context.scanner.putBack(start);
    return rootFor(context, form, *text);
}

// Unreadable means that no text was found, and Unfit that a text was found but does not compile.
// Bare words are turned into text first, so yes for a whole number is compiled as "1".
FormValue changedAttr(CompileContext& context, const AttrForm& form) {
    std::optional<Text> text = bareNumber(context.scanner, form.root);
    if (!text) text = readQuoted(context.scanner);
    if (!text) text = bareWord(context.scanner, form.root);
    if (!text) return Unreadable();
    Attr value = vxCompileExpr(symbolsOf(context.instance), *text, rootFor(context, form, *text), form.written).value;
    if (!value) return Unfit();
    // The compilation is not told the units, so they are added afterwards. For definitions,
    // readAttribute() passes them to readValue() instead.
    value->units = form.units;
    return value;
}

std::optional<Token> wordOrString(Scanner& scanner) {
    const auto word = scanner.take(TokenKind::word);
    return word ? word : scanner.take(TokenKind::string);
}

// The following functions read plain values (see `Form`) in definitions and in texts for Modify.

template <class Value>
FormValue given(std::optional<Value> value) {
    // An empty optional becomes Unreadable, not Unfit, because the reader found nothing it could
    // take.
    return value ? FormValue(std::move(*value)) : FormValue(Unreadable());
}

using Words = std::span<const Word>;

FormValue readFlag(CompileContext& context, Words) {
    const auto flag = readBoolean(context.scanner);
    // Flags travel as the numbers 0 and 1, since FormValue has no alternative for bool.
    // storeValue() turns them back.
    return flag ? FormValue(std::int32_t{*flag}) : Unreadable();
}
FormValue readNumber(CompileContext& context, Words) { return given(readLong(context.scanner)); }
FormValue readText(CompileContext& context, Words) { return given(readQuoted(context.scanner)); }
FormValue readLinks(CompileContext& context, Words) { return given(readLinkArguments(context)); }

// Looks for the first row that has this word and is open to `reader`. A refused row is passed over
// rather than ending the search, so a later row with the same word can still match. A word that
// matches no row is Unfit.
FormValue choose(const std::optional<Token>& token, Words words, By reader) {
    if (!token) return Unreadable();
    for (const Word& choice : words)
        if (!has(choice.refuse, reader) && isWord(token->content, choice.word)) return std::int32_t{choice.value};
    return Unfit();
}
// Definitions must have the choice as a bare word, whereas changeChoice() also takes it as a
// string.
FormValue readChoice(CompileContext& context, Words words) {
    return choose(context.scanner.take(TokenKind::word), words, By::compile);
}

FormValue changeFlag(CompileContext& context, Words) {
    const auto token = wordOrString(context.scanner);
    if (!token) return Unreadable();
    const auto flag = booleanIn(token->content);
    return flag ? FormValue(std::int32_t{*flag}) : Unfit();
}
FormValue changeNumber(CompileContext& context, Words) {
    Scanner& scanner = context.scanner;
    // Remembered before the sign is taken, so that putBack() returns the skipped punctuation as
    // well if no value follows.
    const Token start = scanner.peek();
    const auto sign = scanner.take(TokenKind::punctuation);  // other punctuation than "-" is skipped
    if (const auto digits = scanner.take(TokenKind::integer)) {
        // The sign is applied to a double, which can hold 2147483648. As a 32-bit integer these
        // digits would not fit, although -2147483648 does.
        const double number = leadingNumber(digits->content, NumberForm::neutral);
        return nearestInt32(sign && sign->is(u'-') ? -number : number);
    }
    const auto text = scanner.take(TokenKind::string);
    if (!text) {
        scanner.putBack(start);
        return Unreadable();
    }
    std::u16string_view digits = text->content;
    const bool isSigned = digits.starts_with(u'-') || digits.starts_with(u'+');
    if (isSigned) digits.remove_prefix(1);
    // The sign is removed only for this check. The conversion below gets the whole text, so "-5"
    // keeps its minus, while "5 px" is Unfit because of the space and the letters. An empty text
    // passes, as all_of() is true for no characters.
    if (!std::ranges::all_of(digits, isDigit)) return Unfit();
    return leadingLong(text->content);
}
// Keeps the first UTF-16 unit and drops the rest without an error: "abc" becomes "a". An empty
// string is accepted and gives a default Text.
FormValue changeCharacter(CompileContext& context, Words) {
    const auto text = readQuoted(context.scanner);
    if (!text) return Unreadable();
    return text->empty() ? Text() : Text(text->view().substr(0, 1));
}
// Keeps the word as written, while readWord() converts it to lower case.
FormValue changeWord(CompileContext& context, Words) {
    const auto token = wordOrString(context.scanner);
    return token ? FormValue(token->text()) : Unreadable();
}
FormValue readWord(CompileContext& context, Words) {
    const auto token = wordOrString(context.scanner);
    return token ? FormValue(lowerCase(token->text())) : Unreadable();
}
FormValue changeChoice(CompileContext& context, Words words) {
    return choose(wordOrString(context.scanner), words, By::modify);
}

// The following functions write plain values into definitions, or return them for Describe.

const Text& textAt(const void* place) { return *static_cast<const Text*>(place); }

// Any number except 0 is written as "yes". With the form yesNoAsNumber, a 2 set by Modify in a
// 32-bit member is therefore written as yes, although putNumber() answers 2 for Describe.
bool putFlag(std::u16string& out, const AttributeEntry& entry, const void* place) {
    out += numberAt(entry, place) ? u"yes" : u"no";
    return true;
}
bool putNumber(std::u16string& out, const AttributeEntry& entry, const void* place) {
    appendNumber(out, numberAt(entry, place));
    return true;
}
// The text is appended before the result is known. If the result is false, answerOf() discards the
// string and returns std::nullopt.
bool putText(std::u16string& out, const AttributeEntry&, const void* place) {
    out += textAt(place).view();
    return textAt(place).given();
}
bool putEscaped(std::u16string& out, const AttributeEntry&, const void* place) {
    appendEscaped(out, textAt(place));
    return textAt(place).given();
}
// Succeeds even for a text that is not given, since isWritten() has decided before whether the
// attribute belongs in the definition.
bool putQuoted(std::u16string& out, const AttributeEntry&, const void* place) {
    out += quotedText(textAt(place));
    return true;
}
bool putWord(std::u16string& out, const AttributeEntry&, const void* place) {
    out += wordOrQuoted(textAt(place));
    return true;
}
bool putChoice(std::u16string& out, const AttributeEntry& entry, const void* place) {
    const auto& words = entry.attribute->more.words;
    // Several words can share a value, and the first of them is the one written. Their order in
    // the table therefore matters. A value without a word gives false, and the attribute is left
    // out.
    const auto word = std::ranges::find(words, numberAt(entry, place), &Word::value);
    if (word == words.end()) return false;
    out.append(word->word.begin(), word->word.end());
    return true;
}
bool answerLinks(std::u16string& out, const AttributeEntry&, const void* place) {
    const Text& text = static_cast<const VX_HTML_LINK*>(place)->argumentText;
    out += text.view();
    return text.given();
}
bool putLinks(std::u16string& out, const AttributeEntry&, const void* place) {
    out += quotedText(static_cast<const VX_HTML_LINK*>(place)->argumentText);
    return true;
}

// The functions for one plain form: `read` takes the value from a definition, `change` from the
// text for Modify, `write` puts it back into a definition, and `answer` returns it for Describe.
// The last two return false if there is no value to give.
struct PlainForm {
    FormValue (*read)(CompileContext&, Words);
    FormValue (*change)(CompileContext&, Words);
    bool (*write)(std::u16string& out, const AttributeEntry&, const void* place);
    bool (*answer)(std::u16string& out, const AttributeEntry&, const void* place);
};
const PlainForm& plainFormOf(Form form) {
    static constexpr PlainForm forms[] = {
        {readFlag, changeFlag, putFlag, putFlag},          // yesNo
        {readFlag, changeFlag, putFlag, putNumber},        // yesNoAsDigit
        {readFlag, changeNumber, putFlag, putNumber},      // yesNoAsNumber
        {readNumber, changeNumber, putNumber, putNumber},  // zeroOne
        {readNumber, changeNumber, putNumber, putNumber},  // number
        {readText, readText, putQuoted, putText},          // quoted
        {readText, readText, putQuoted, putEscaped},       // escaped
        {readText, changeWord, putQuoted, putEscaped},     // quotedOrWord
        {readText, changeCharacter, putQuoted, putText},   // character
        {readWord, readWord, putWord, putText},            // word
        {changeWord, changeWord, putWord, putText},        // wordAsWritten
        {readChoice, changeChoice, putChoice, putChoice},  // choice
        {readLinks, readLinks, putLinks, answerLinks},     // links
    };
    // The rows start at Form::yesNo and must follow the enumerators from there. Form::own has no
    // row, which is why readAttribute() and appendValue() turn it away before they get here.
    return forms[static_cast<std::size_t>(form) - static_cast<std::size_t>(Form::yesNo)];
}

}  // namespace

// `words` matters for the choice form alone; the other readers ignore it.
FormValue readChange(CompileContext& context, Form form, std::span<const Word> words) {
    if (const AttrForm* attr = attrFormOf(form)) return changedAttr(context, *attr);
    return plainFormOf(form).change(context, words);
}

// `purpose` must be one that can create missing parts, compile or change, because the address is
// used without a test for null. Unreadable and Unfit match no branch and store nothing, but
// reach() may have created a part by then, so callers should check the value first.
void storeValue(Subject subject, const AttributeEntry& entry, FormValue value, Purpose purpose) {
    void* const place = entry.reach(subject.owner, purpose);
    if (auto* attr = std::get_if<Attr>(&value)) {
        *static_cast<Attr*>(place) = std::move(*attr);
    } else if (auto* text = std::get_if<Text>(&value)) {
        *static_cast<Text*>(place) = std::move(*text);
    } else if (auto* links = std::get_if<VX_HTML_LINK>(&value)) {
        // Only these two members are replaced. Assigning the whole struct would also overwrite the
        // rest of the link, which other attributes may have set.
        auto& link = *static_cast<VX_HTML_LINK*>(place);
        link.argumentText = std::move(links->argumentText);
        link.arguments = std::move(links->arguments);
    } else if (const auto* number = std::get_if<std::int32_t>(&value)) {
        // The number is stored with the width of the member. A code keeps just the low 8 bits, so
        // 256 would become 0; the range has to be checked before.
        switch (entry.attribute->place.holds) {
            case Holds::flag:
                *static_cast<bool*>(place) = *number != 0;
                break;
            case Holds::code:
                *static_cast<std::uint8_t*>(place) = static_cast<std::uint8_t>(*number);
                break;
            default:
                *static_cast<std::int32_t*>(place) = *number;
        }
    }
}

bool readAttribute(CompileContext& context, Subject subject, const AttributeEntry& entry) {
    const Attribute& row = *entry.attribute;
    // An attribute's own function comes first and takes over everything, including the storing.
    // Form::own without such a function cannot be read.
    if (row.more.compile) return row.more.compile(context, subject, entry);
    if (row.form == Form::own) return false;
    FormValue value;
    if (const AttrForm* attr = attrFormOf(row.form)) {
        const Root root = rootAhead(context, *attr);
        // If nothing is read, `value` stays at its first alternative, Unreadable, and the check
        // below fails.
        if (const Attr read = readValue(context, root, attr->written, attr->units)) value = read;
    } else {
        value = plainFormOf(row.form).read(context, row.more.words);
    }
    const auto* number = std::get_if<std::int32_t>(&value);
    // The range applies to plain numbers only, not to compiled values. Checking before
    // storeValue() leaves the object untouched when this attribute is refused.
    if (!isRead(value) || (number && !row.more.compileRange.holds(*number))) return false;
    storeValue(subject, entry, std::move(value), Purpose::compile);
    return true;
}

// Reads the number in parentheses that can follow some names.
static bool readIndex(CompileContext& context, const AttributeEntry& entry) {
    // Reset for each attribute, so that an index from the one before is not taken over. A name
    // without parentheses keeps 0.
    context.index = 0;
    if (!entry.attribute->more.indexed || !context.scanner.accept(TokenKind::open)) return true;
    // A number that cannot be read becomes -1 instead of failing here, but the closing parenthesis
    // is still required.
    context.index = readLong(context.scanner).value_or(-1);
    return context.scanner.accept(TokenKind::close);
}

// Reads pairs of name and value up to the first token that is not a word, and notes which
// attributes occurred. No pairs at all is a success. A repeated attribute is simply read again.
// Values stored before a failure stay in the subject, so an empty result means that it may be
// partly filled.
std::optional<GivenAttributes> readGiven(CompileContext& context, Subject subject) {
    GivenAttributes given(subject.schema->entries().size());
    while (const auto word = context.scanner.take(TokenKind::word)) {
        const AttributeEntry* entry = subject.schema->find(word->content);
        // An unknown name ends the reading, as its value could have any form and cannot be
        // skipped.
        if (!entry || has(entry->refuse, By::compile) || !readIndex(context, *entry)) return {};
        if (!context.scanner.accept(u'=') || !readAttribute(context, subject, *entry)) return {};
        given[entry->index] = true;
    }
    return given;
}

bool readAttributes(CompileContext& context, Subject subject) {
    const auto given = readGiven(context, subject);
    if (!given) return false;
    // Fields of a rich text report have no position of their own.
    const bool isField = &subject.schema->table() == &columnTable || &subject.schema->table() == &computeTable;
    const bool hasNoPlace = isField && context.instance.processing == Processing::richText;
    // Each required attribute must have occurred, even if the object already has a value for it.
    // The exception is the across or down position of a column or computed field in a rich text
    // report.
    return std::ranges::all_of(subject.schema->entries(), [&](const AttributeEntry& entry) {
        const bool isPlace = entry.attribute->form == Form::across || entry.attribute->form == Form::down;
        return !entry.attribute->more.required || (*given)[entry.index] || (hasNoPlace && isPlace);
    });
}

std::optional<std::u16string> answerOf(const Attr& value) {
    // The range test relies on the order of the enumerators in Root: everything from boolean to
    // pointer counts as a known type, and list is added separately.
    const bool isAnswered =
        value && value->source.given() &&
        ((value->root >= Root::boolean && value->root <= Root::pointer) || value->root == Root::list);
    if (!isAnswered) return {};
    const std::u16string_view source = value->source;
    // A quote matters only at the beginning: a"b is returned as it is, while "ab" with its quotes
    // goes on to be quoted and escaped.
    if (source.find_first_of(u"?!\t\n") == source.npos && !source.starts_with(u'"')) return std::u16string(source);
    // In a result of Describe, some characters have a special meaning, such as "?", and so does a quote at the
    // beginning. This function puts a value that contains them into quotes.
    std::u16string quoted = u"\"";
    appendEscaped(quoted, source, u"\"");
    return quoted += u'"';
}

std::optional<std::u16string> answerOf(const AttributeEntry& entry, const void* place) {
    if (attrFormOf(entry.attribute->form)) return answerOf(*static_cast<const Attr*>(place));
    std::u16string answer;
    return plainFormOf(entry.attribute->form).answer(answer, entry, place) ? std::optional(answer) : std::nullopt;
}

namespace {

// Holds::other says nothing about the type behind `place`, so such a value counts as given.
bool isGiven(const AttributeEntry& entry, const void* place) {
    switch (entry.attribute->place.holds) {
        case Holds::attr:
            return static_cast<bool>(*static_cast<const Attr*>(place));
        case Holds::text:
            return static_cast<const Text*>(place)->given();
        case Holds::other:
            return true;
        default:
            return numberAt(entry, place) != 0;
    }
}

// When::several leaves out 0 and 1, and needs a place that holds a number. For the remaining
// cases, the comparison is true for a given value with When::set, and for a missing value
// otherwise.
bool isWritten(const WrittenEntry& written, const AttributeEntry& entry, const void* place) {
    if (written.when == When::always) return true;
    if (written.when == When::several) return numberAt(entry, place) > 1;
    return isGiven(entry, place) == (written.when == When::set);
}

// Returns false for Form::own, whose text can come only from the attribute's own write function.
// Compiled values are written from their source text in quotes, numbers too.
bool appendValue(std::u16string& out, const AttributeEntry& entry, const void* place) {
    if (entry.attribute->form == Form::own) return false;
    if (!attrFormOf(entry.attribute->form)) return plainFormOf(entry.attribute->form).write(out, entry, place);
    const Attr& value = *static_cast<const Attr*>(place);
    if (value) out += quotedText(value->source);
    return static_cast<bool>(value);
}

}  // namespace

bool isGiven(Subject subject, const AttributeEntry& entry) {
    // Looking creates no part, so asking about an attribute leaves the object unchanged. A missing
    // part counts as no value.
    const void* place = entry.reach(subject.owner, Purpose::look);
    return place && isGiven(entry, place);
}

bool appendValue(std::u16string& out, Subject subject, const AttributeEntry& entry) {
    const void* place = entry.reach(subject.owner, Purpose::look);
    return place && appendValue(out, entry, place);
}

void writeAttributes(std::u16string& out, Subject subject, bool (*isWanted)(const AttributeEntry&)) {
    // Collects each value separately, because the text before it may be written only once it is
    // certain that a value follows. The string is reused to save allocations.
    std::u16string value;
    for (const WrittenEntry& written : subject.schema->written()) {
        const AttributeEntry& entry = subject.schema->entries()[written.entry];
        if (isWanted && !isWanted(entry)) continue;
        if (!knows(written.styles, subject.instance.processing)) continue;
        // Such a function bypasses isWritten() and the null check on the place, so it has to
        // decide for itself whether anything is written.
        if (entry.attribute->more.write) {
            entry.attribute->more.write(out, subject, entry);
            continue;
        }
        const void* place = entry.reach(subject.owner, Purpose::look);
        if (!place || !isWritten(written, entry, place)) continue;
        value.clear();
        // `before` must bring the name and the equals sign, as appendValue() adds the bare value:
        // " width=" and "80" in quotes give width="80" after a space.
        if (appendValue(value, entry, place)) ((out += written.before) += value) += written.after;
    }
}
