#include "engine/syntaxgen/edit_style.h"

#include "engine/compiler/attributes/tables.h"
#include "engine/compiler/write.h"
#include "engine/model/column_types.h"
#include "platform/text/scanner.h"
#include "platform/text/unicode.h"

#include <algorithm>

bool isOfEditStyle(std::string_view attribute) {
    static constexpr std::string_view styles[] = {"edit.", "ddlb.",     "checkbox.", "radiobuttons.",
                                                  "ddvx.", "editmask.", "inkedit."};
    return std::ranges::any_of(styles, [&](std::string_view style) { return attribute.starts_with(style); });
}

std::u16string WrittenStyle::text() const {
    std::u16string text;
    for (const auto& [name, value] : attributes) text.append(name).append(u"=").append(value).append(u" ");
    return text;
}

std::u16string_view WrittenStyle::valueOf(std::u16string_view name) const {
    const auto found = std::ranges::find(attributes, name, [](const auto& each) { return each.first; });
    return found == attributes.end() ? std::u16string_view() : found->second;
}

WrittenStyle editStyleIn(const Text& name, std::u16string_view attributes, const Text& codes) {
    WrittenStyle style{{}, codes};
    if (!name.empty()) style.attributes.emplace_back(u"edit.name", quotedText(name));
    Scanner scanner(attributes);
    while (const auto word = scanner.take(TokenKind::word)) {
        const Entry* entry = schemaOf(ObjectKind::column).find(word->content);
        const bool isKnown = entry && (isOfEditStyle(entry->name) || entry->name == "accelerator");
        if (!isKnown || !scanner.accept(u'=')) return {{}, codes};
        const Token value = scanner.next();
        const bool isPlain = value.kind == TokenKind::word || value.kind == TokenKind::integer;
        if (!isPlain && value.kind != TokenKind::string) return {{}, codes};
        style.attributes.emplace_back(lowerCase(Text(word->content)).view(),
                                      isPlain ? std::u16string(value.content) : quotedText(value.text()));
    }
    return scanner.atEnd() ? style : WrittenStyle{{}, codes};
}

WrittenStyle forCriteria(WrittenStyle style) {
    static constexpr std::u16string_view notThere[] = {u"limit",     u"allowedit",    u"case",       u"required",
                                                       u"showlist",  u"useasborder",  u"password",   u"displayonly",
                                                       u"codetable", u"validatecode", u"autohscroll"};
    std::u16string kind;
    for (const auto& [name, value] : style.attributes)
        if (name != u"edit.name" && name != u"accelerator") kind = name.substr(0, name.find(u'.'));
    if (kind == u"checkbox") {  // its values are what people look for
        std::u16string codes;
        for (const char16_t* state : {u"checkbox.on", u"checkbox.off", u"checkbox.other"})
            if (const std::u16string_view value = style.valueOf(state); !value.empty()) {
                Scanner scanner(value);
                codes.append(scanner.next().text().view()).append(u"/");
            }
        style.codes = Text(codes);
    }
    const bool isList = kind == u"ddlb" || kind == u"radiobuttons" || (kind != u"ddvx" && !style.codes.empty());
    const std::u16string now = isList ? u"ddlb" : kind == u"ddvx" ? kind : u"edit";
    const std::u16string letterCase(style.valueOf(kind + u".case"));
    std::erase_if(style.attributes, [&](const auto& attribute) {
        const std::u16string& name = attribute.first;
        if (name == u"edit.name" || name == u"accelerator") return false;
        return kind != now || std::ranges::find(notThere, name.substr(kind.size() + 1)) != std::end(notThere);
    });
    const auto add = [&](const char16_t* name, std::u16string value) {
        style.attributes.emplace_back(now + name, std::move(value));
    };
    add(u".limit", u"0");
    add(u".case", letterCase.empty() ? u"any" : letterCase);
    add(u".autohscroll", u"yes");
    if (now == u"edit") return style;
    add(u".allowedit", u"yes");
    add(u".useasborder", u"no");
    return style;
}

std::u16string ruleAbout(std::u16string_view rule, ColumnType type) {
    const std::u16string_view typed = holdsTexts(type)               ? u"gettext()"
                                      : type == ColumnType::date     ? u"date(gettext())"
                                      : type == ColumnType::time     ? u"time(gettext())"
                                      : type == ColumnType::datetime ? u"datetime(gettext())"
                                                                     : u"real(gettext())";
    std::u16string text;
    std::size_t copied = 0;
    Scanner scanner(rule);
    for (Token token = scanner.next(); token.kind != TokenKind::end; token = scanner.next()) {
        if (!token.is(u'@')) continue;
        const auto name = scanner.take(TokenKind::word);
        if (!name) continue;
        text.append(rule.substr(copied, token.start - copied)).append(typed);
        copied = name->end;
    }
    return text.append(rule.substr(copied));
}
