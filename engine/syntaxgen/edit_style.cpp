/*
 * Turns catalog texts into edit styles and adapts them for conditions. editStyleIn() reads the
 * attributes into a temporary column, settles and binds it together with the codes, and then takes
 * the finished style out of it. makeForCriteria() changes such a style and its code table
 * together, since the codes decide which style replaces it. ruleAbout() rewrites a validation rule
 * token by token.
 */
#include "engine/syntaxgen/edit_style.h"

#include "engine/compiler/attributes/tables.h"
#include "engine/compiler/context.h"
#include "engine/model/column_types.h"

std::optional<GeneratedEdit> editStyleIn(const Text& name, std::u16string_view attributes, const Text& codes) {
    VX_INSTANCE nowhere;
    CompileContext context(nowhere, attributes);
    VX_GOB_COLUMN column;
    // Text left over after the last attribute makes the whole style invalid, just like an
    // attribute that cannot be read.
    if (!readGiven(context, subjectOf(nowhere, &column, editStyleTable)) || !context.scanner.atEnd()) return {};
    if (attributes.empty() && codes.empty()) return {};  // the column gets the default edit style
    VX_COLUMN_DESC described;
    described.values = codes;
    settleEditStyle(column, described);
    if (!bindColumn(column, described)) return {};
    return GeneratedEdit{column.edit, name, column.accelerator, column.ink};
}

void makeForCriteria(GeneratedEdit& edit, Text& codes) {
    // In a condition, the user chooses the value of a check box from a list.
    if (const auto* box = as<CheckBox>(edit.style)) {
        // Each given value is followed by a slash, so "Y" and "N" without a third value become
        // "Y/N/". This must happen before the cases below, where codes that are not empty turn the
        // check box into a list.
        std::u16string values;
        for (const Text& value : {box->on, box->off, box->other})
            if (value.given()) values.append(value.view()).append(u"/");
        codes = Text(values);
    }
    const auto* typed = as<TypedEdit>(edit.style);
    const auto* dropDown = as<DropDownEdit>(edit.style);
    const LetterCase letterCase = typed ? typed->letterCase : dropDown ? dropDown->letterCase : LetterCase::any;
    // Works on a copy, so the settings that are not named here survive from the original list.
    const auto asList = [&](auto list) {
        list.limit = 0;
        list.letterCase = letterCase;
        list.allowEdit = list.autoHScroll = true;
        list.required = list.showList = list.useAsBorder = false;
        return list;
    };
    if (const auto* rows = as<DropDownOrvex>(edit.style)) {
        edit.style = asList(*rows);
    } else if (const auto* list = as<DropDownList>(edit.style)) {
        edit.style = asList(*list);
    } else if (as<RadioButtons>(edit.style) || !codes.empty()) {
        edit.style = asList(DropDownList::assumed());
    } else {
        const auto* known = as<EditField>(edit.style);
        EditField field = known ? *known : EditField::assumed();
        field.limit = 0;
        field.letterCase = letterCase;
        field.autoHScroll = true;
        field.required = field.password = field.displayOnly = field.codeTable = field.validateCode = false;
        edit.style = field;
    }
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
        // A sign without a word after it stays in the text, because `copied` does not move.
        // Otherwise "@age > 0" becomes "real(gettext()) > 0" for a number.
        if (!name) continue;
        text.append(rule.substr(copied, token.start - copied)).append(typed);
        copied = name->end;
    }
    return text.append(rule.substr(copied));
}
