#include "engine/syntaxgen/edit_style.h"

#include "engine/compiler/attributes/tables.h"
#include "engine/compiler/write.h"
#include "platform/text/scanner.h"

#include <algorithm>

bool isOfEditStyle(std::string_view attribute) {
    static constexpr std::string_view styles[] = {"edit.", "ddlb.",     "checkbox.", "radiobuttons.",
                                                  "ddvx.", "editmask.", "inkedit."};
    return std::ranges::any_of(styles, [&](std::string_view style) { return attribute.starts_with(style); });
}

std::u16string editStyleIn(std::u16string_view attributes) {
    std::u16string style;
    Scanner scanner(attributes);
    while (const auto name = scanner.take(TokenKind::word)) {
        const Entry* entry = schemaOf(ObjectKind::column).find(name->content);
        if (!entry || !isOfEditStyle(entry->name) || !scanner.accept(u'=')) return {};
        const Token value = scanner.next();
        const bool isPlain = value.kind == TokenKind::word || value.kind == TokenKind::integer;
        if (!isPlain && value.kind != TokenKind::string) return {};
        style.append(name->content).append(u"=");
        style.append(isPlain ? std::u16string(value.content) : quotedText(value.text())).append(u" ");
    }
    return scanner.atEnd() ? style : std::u16string();
}

std::u16string styleForCriteria(std::u16string_view codes) {
    return codes.empty() ? u""
                         : u"ddlb.limit=0 ddlb.allowedit=yes ddlb.case=any ddlb.autohscroll=yes ddlb.useasborder=no ";
}

std::u16string ruleAbout(std::u16string_view rule, ColumnType type) {
    const std::u16string_view typed = type == ColumnType::text || type == ColumnType::timestamp ? u"gettext()"
                                      : type == ColumnType::date                                ? u"date(gettext())"
                                      : type == ColumnType::time                                ? u"time(gettext())"
                                      : type == ColumnType::datetime                            ? u"datetime(gettext())"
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
