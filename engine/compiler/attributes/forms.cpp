#include "engine/compiler/attributes/forms.h"

#include "engine/compiler/context.h"
#include "engine/compiler/write.h"
#include "platform/text/scanner.h"
#include "platform/text/unicode.h"

#include <algorithm>

const AttrForm* attrFormOf(Form form) {
    using enum Written;
    static constexpr AttrForm forms[] = {
        {Root::whole, value},                 // whole
        {Root::whole, value, Units::across},  // across
        {Root::whole, value, Units::down},    // down
        {Root::number, value},                // real
        {Root::boolean, value},               // boolean
        {Root::text, value},                  // text
        {Root::format, value},                // format
        {Root::datetime, value},              // moment
        {Root::pointer, value},               // pointer
        {Root::any, expression},              // expression
        {Root::list, expression},             // list
    };
    return form <= Form::list ? &forms[static_cast<std::size_t>(form)] : nullptr;
}

namespace {

template <class Type>
bool store(Subject subject, const Entry& entry, Type value) {
    *static_cast<Type*>(entry.reach(subject.owner, Purpose::compile)) = std::move(value);
    return true;
}

bool storeNumber(Subject subject, const Entry& entry, std::int32_t number) {
    void* place = entry.reach(subject.owner, Purpose::compile);
    switch (entry.attribute->place.holds) {
        case Holds::flag:
            *static_cast<bool*>(place) = number != 0;
            return true;
        case Holds::code:
            *static_cast<std::uint8_t*>(place) = static_cast<std::uint8_t>(number);
            return true;
        default:
            *static_cast<std::int32_t*>(place) = number;
            return true;
    }
}

std::int32_t numberAt(const Entry& entry, const void* place) {
    switch (entry.attribute->place.holds) {
        case Holds::flag:
            return *static_cast<const bool*>(place);
        case Holds::code:
            return *static_cast<const std::uint8_t*>(place);
        default:
            return *static_cast<const std::int32_t*>(place);
    }
}

bool readChoice(CompileContext& context, Subject subject, const Entry& entry) {
    const auto word = context.scanner.take(TokenKind::word);
    if (!word) return false;
    for (const Word& choice : entry.attribute->more.words)
        if (isWord(word->content, choice.word)) return storeNumber(subject, entry, choice.value);
    return false;
}

bool readWhole(CompileContext& context, Subject subject, const Entry& entry) {
    const auto number = readLong(context.scanner);
    return number && entry.attribute->more.compileRange.holds(*number) && storeNumber(subject, entry, *number);
}

}  // namespace

bool readAttribute(CompileContext& context, Subject subject, const Entry& entry) {
    const Form form = entry.attribute->form;
    if (const AttrForm* attr = attrFormOf(form)) {
        Attr value = readValue(context, attr->root, attr->written, attr->units);
        return value && store(subject, entry, form == Form::format ? value : shareValue(context, value));
    }
    switch (form) {
        case Form::yesNo: {
            const auto flag = readBoolean(context.scanner);
            return flag && storeNumber(subject, entry, *flag);
        }
        case Form::zeroOne:
        case Form::number:
            return readWhole(context, subject, entry);
        case Form::quoted: {
            auto text = readQuoted(context.scanner);
            return text && store(subject, entry, *text);
        }
        case Form::word: {
            auto name = readName(context.scanner);
            return name && store(subject, entry, *name);
        }
        case Form::choice:
            return readChoice(context, subject, entry);
        case Form::links:
            return readLinkArguments(context,
                                     *static_cast<VX_HTML_LINK*>(entry.reach(subject.owner, Purpose::compile)));
        default:
            return entry.attribute->more.compile && entry.attribute->more.compile(context, subject, entry);
    }
}

bool readAttributes(CompileContext& context, Subject subject) {
    std::vector<bool> given(subject.schema->entries().size());
    while (const auto word = context.scanner.take(TokenKind::word)) {
        const Entry* entry = subject.schema->find(word->content);
        if (!entry || has(entry->refuse, By::compile) || !context.scanner.accept(u'=')) return false;
        if (!readAttribute(context, subject, *entry)) return false;
        given[static_cast<std::size_t>(entry->index)] = true;
    }
    const bool mayLack = context.instance.processing == Processing::richText;
    return std::ranges::all_of(subject.schema->entries(), [&](const Entry& entry) {
        return !entry.attribute->more.required || mayLack || given[static_cast<std::size_t>(entry.index)];
    });
}

bool isGiven(Subject subject, const Entry& entry) {
    const void* place = entry.reach(subject.owner, Purpose::look);
    if (!place) return false;
    switch (entry.attribute->place.holds) {
        case Holds::attr:
            return static_cast<bool>(*static_cast<const Attr*>(place));
        case Holds::text:
            return !static_cast<const Text*>(place)->empty();
        case Holds::other:
            return true;
        default:
            return numberAt(entry, place) != 0;
    }
}

bool appendValue(std::u16string& out, Subject subject, const Entry& entry) {
    const void* place = entry.reach(subject.owner, Purpose::look);
    if (!place) return false;
    const auto appendWord = [&](std::string_view word) { out.append(word.begin(), word.end()); };
    switch (entry.attribute->form) {
        case Form::yesNo:
            appendWord(numberAt(entry, place) ? "yes" : "no");
            return true;
        case Form::zeroOne:
        case Form::number:
            appendNumber(out, numberAt(entry, place));
            return true;
        case Form::quoted:
            out += quotedText(*static_cast<const Text*>(place));
            return true;
        case Form::word:
            out += *static_cast<const Text*>(place);
            return true;
        case Form::links:
            out += quotedText(static_cast<const VX_HTML_LINK*>(place)->argumentText);
            return true;
        case Form::choice: {
            const auto& words = entry.attribute->more.words;
            const auto word = std::ranges::find(words, numberAt(entry, place), &Word::value);
            if (word == words.end()) return false;
            appendWord(word->word);
            return true;
        }
        case Form::own:
            return false;
        default: {
            const Attr& value = *static_cast<const Attr*>(place);
            if (!value) return false;
            out += quotedText(value->source);
            return true;
        }
    }
}

namespace {

void writeItem(std::u16string& out, Subject subject, const WrittenItem& written, const std::string& prefix) {
    const Entry* entry = subject.schema->find(std::string_view(prefix + nameIn(written)));
    if (!entry) return;  // a list that several kinds share names more than each of them has
    if (entry->attribute->more.write) return entry->attribute->more.write(out, subject, *entry);
    const bool given = isGiven(subject, *entry);
    if (written.when == When::no ? given : written.when == When::set && !given) return;

    std::u16string value;
    if (!appendValue(value, subject, *entry)) return;
    const auto append = [&](std::string_view ascii) { out.append(ascii.begin(), ascii.end()); };
    const std::size_t sign = written.item.find('@');
    append(prefix);
    append(written.item.substr(0, sign));
    if (sign == std::string_view::npos) append("=");
    out += value;
    append(sign == std::string_view::npos ? std::string_view(" ") : written.item.substr(sign + 1));
}

void writeOrder(std::u16string& out, Subject subject, const Table& table, const std::string& prefix) {
    for (const WrittenItem& written : table.order) {
        if (!written.item.ends_with('.'))
            writeItem(out, subject, written, prefix);
        else if (const Group* group = groupCalled(table, written.item))
            writeOrder(out, subject, group->table, prefix + std::string(group->prefix));
    }
}

}  // namespace

void writeAttributes(std::u16string& out, Subject subject) { writeOrder(out, subject, subject.schema->table(), ""); }
