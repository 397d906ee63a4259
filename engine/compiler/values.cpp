#include "engine/compiler/context.h"

#include "engine/expr/symbols.h"
#include "platform/text/unicode.h"
#include "platform/values/number_text.h"

#include <algorithm>

std::optional<std::int32_t> readLong(Scanner& scanner) {
    const bool inParentheses = scanner.accept(TokenKind::open);
    bool isNegative = false;
    if (const auto sign = scanner.take(TokenKind::punctuation)) isNegative = sign->is(u'-');
    const auto token = scanner.takeNumber();
    if (!token) return {};
    if (inParentheses) scanner.accept(TokenKind::close);
    const double number = leadingNumber(token->content, NumberForm::neutral);
    return nearestInt32(isNegative ? -number : number);
}

std::optional<Text> readQuoted(Scanner& scanner) {
    const auto token = scanner.take(TokenKind::string);
    return token ? std::optional(token->text()) : std::nullopt;
}

std::optional<Text> readName(Scanner& scanner) {
    const auto token = scanner.take(TokenKind::word);
    return token ? std::optional(lowerCase(token->text())) : std::nullopt;
}

std::optional<bool> readBoolean(Scanner& scanner) {
    const auto token = scanner.take(TokenKind::word);
    if (!token) return {};
    if (isWord(token->content, "yes") || isWord(token->content, "true")) return true;
    if (isWord(token->content, "no") || isWord(token->content, "false")) return false;
    return {};
}

Attr shareFormat(CompileContext& context, Attr format) {
    if (format->pending) return format;
    return context.values.try_emplace({format->source, Root::format, Units::none, format->valueType}, format)
        .first->second;
}

Attr compileValue(CompileContext& context, std::u16string_view text, Root root, Written written, Units units) {
    CompiledExpr compiled = vxCompileExpr(symbolsOf(context.instance), text, root, written);
    if (!compiled.value) {
        compiled = vxNewAttrRecord(text, root, written);
        compiled.value->pending = true;
        context.pending.push_back(compiled.value);
    }
    compiled.value->units = units;
    compiled.value->readAsText = written == Written::value;
    if (compiled.value->tree && written == Written::value) context.instance.hasRowDependentAttributes = true;
    return compiled.value;
}

Attr readValue(CompileContext& context, Root root, Written written, Units units) {
    const auto text = readQuoted(context.scanner);
    if (!text) return {};
    const bool isShared =
        written == Written::value && (root == Root::whole || root == Root::text || root == Root::pointer);
    if (!isShared) return compileValue(context, *text, root, written, units);

    const CompileContext::Key key = {*text, root, units, ColumnType::unknown};
    if (const auto known = context.values.find(key); known != context.values.end()) return known->second;
    const Attr value = compileValue(context, *text, root, written, units);
    if (!value->pending) context.values.emplace(key, value);
    return value;
}

std::u16string_view defaultFormatText(ColumnType type) {
    return type == ColumnType::time ? u"[time]" : type == ColumnType::datetime ? u"[shortdate] [time]" : u"[general]";
}

Attr defaultFormat(CompileContext& context, ColumnType type) {
    Attr format = compileValue(context, defaultFormatText(type), Root::format, Written::value);
    format->valueType = type;
    return shareFormat(context, format);
}

std::optional<std::vector<Attr>> readValueList(CompileContext& context) {
    Scanner& scanner = context.scanner;
    std::vector<Attr> items;
    if (scanner.accept(u'?')) return items;  // stands for an empty list
    if (!scanner.accept(TokenKind::open)) return {};
    while (scanner.accept(TokenKind::open)) {
        Attr item = readValue(context, Root::any, Written::expression);
        if (!item || !scanner.accept(TokenKind::close)) return {};
        items.push_back(item);
        scanner.accept(u',');
    }
    if (!scanner.accept(TokenKind::close)) return {};
    return items;
}

std::optional<VX_HTML_LINK> readLinkArguments(CompileContext& context) {
    const auto text = readQuoted(context.scanner);
    if (!text) return {};
    VX_HTML_LINK link;
    link.argumentText = *text;
    Scanner pairs(*text);
    while (const auto name = pairs.take(TokenKind::word)) {
        if (!pairs.accept(u'=')) return {};
        const auto value = readQuoted(pairs);
        if (!value) return {};
        link.arguments.push_back({name->text(), compileValue(context, *value, Root::any, Written::expression)});
        if (!pairs.accept(u'|')) break;
    }
    return pairs.atEnd() ? std::optional(std::move(link)) : std::nullopt;
}

VX_BAND& backgroundBand(VX_INSTANCE& instance) {
    if (!instance.background) instance.background = std::make_unique<VX_BAND>();
    return *instance.background;
}

VX_BAND& foregroundBand(VX_INSTANCE& instance) {
    if (!instance.foreground) instance.foreground = std::make_unique<VX_BAND>();
    return *instance.foreground;
}

namespace {

// "header.2" and "trailer.2" are the bands of a group. While a definition is being read, the number is the level that
// the definition gives to the group. Later it is the position of the group, from 1.
VX_BAND* bandOfGroup(CompileContext& context, std::u16string_view name) {
    const std::size_t period = name.find(u'.');
    if (period == name.npos) return nullptr;
    const int number = leadingLong(name.substr(period + 1));
    const int level = context.whileWhole ? number : number - 1;
    const auto group = std::ranges::find(context.instance.groups, level, [](const auto& g) { return g->level; });
    if (group == context.instance.groups.end()) return nullptr;
    if (name.substr(0, period) == u"header") return &(*group)->header;
    return name.substr(0, period) == u"trailer" ? &(*group)->trailer : nullptr;
}

}  // namespace

VX_BAND* headerOfLevel(VX_INSTANCE& instance, int level) {
    if (level == 1) return &instance.header;
    for (const auto& band : instance.furtherHeaders)
        if (band->level == level - 1) return band.get();
    return nullptr;
}

VX_BAND* readBand(CompileContext& context) {
    const auto name = readName(context.scanner);
    if (!name) return nullptr;
    VX_INSTANCE& instance = context.instance;
    if (context.scanner.accept(u'[')) {
        const auto level = readLong(context.scanner);
        if (!level || !context.scanner.accept(u']') || *name != u"header") return nullptr;
        return headerOfLevel(instance, *level);
    }
    if (*name == u"detail") return &instance.detail;
    if (*name == u"header") return &instance.header;
    if (*name == u"footer") return &instance.footer;
    if (*name == u"summary") return &instance.summary;
    if (*name == u"background") return &backgroundBand(instance);
    if (*name == u"foreground") return &foregroundBand(instance);
    return bandOfGroup(context, *name);
}
