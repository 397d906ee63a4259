/*
 * Finds the fields of a rich text report and works out how one looks in a given row. The fields
 * are in two lists of the report, one for columns and one for computed fields, so searches go
 * through both and need an instance with richText. lookOfField resolves the name, evaluates the
 * attributes for the row and fills a FieldLook, using the helpers for width, alignment and typing
 * rules.
 */
#include "engine/richtext/fields.h"

#include "engine/expr/attr_value.h"
#include "engine/items/item_text.h"
#include "engine/model/evaluation_row.h"
#include "engine/model/scale.h"
#include "engine/rows/rows.h"
#include "platform/text/unicode.h"

#include <algorithm>

namespace {

// The width in twips. An autosized field returns 0, and so does a negative width.
int widthOf(VX_INSTANCE& instance, const VX_GOB& field) {
    if (field.widthAutosize) return 0;
    // With twipsPerInch as the resolution, one unit of the result is one twip. The zoom is set to
    // 100 so that the width does not depend on the zoom of the report.
    LayoutScale twips = LayoutScale::ofPrinter(instance, {twipsPerInch, twipsPerInch});
    twips.zoom = 100;
    return std::max(0, numberOf(ScaledReport(instance, twips), field.width));
}

Alignment alignmentOf(VX_INSTANCE& instance, const Attr& alignment) {
    constexpr Alignment codes[] = {Alignment::left, Alignment::right, Alignment::center, Alignment::justified};
    // Codes out of range take the nearest valid one: -1 gives left and 7 gives justified.
    return codes[std::clamp(numberOf(instance, alignment), 0, 3)];
}

// What the user can type into the field: the letter case, the longest text, and whether there can be several lines. If
// Enter does not begin a new line, pasted texts cannot have line ends either, because the user would not see them.
TypingRules rulesOf(const AnyEditStyle& edit, bool breaksLines) {
    const auto rules = [](const auto& style, bool hasLines) {
        return TypingRules{.upperCase = style.letterCase == LetterCase::upper,
                           .lowerCase = style.letterCase == LetterCase::lower,
                           .hasLines = hasLines,
                           .limit = style.limit};
    };
    // Mark and mask styles keep the default letter case and limit. A password field has one line
    // even if its column allows several.
    return byStyle(
        edit, [](const MarkEdit&) { return TypingRules{.hasLines = false}; },
        [](const EditMask&) { return TypingRules{.hasLines = false}; },
        [&](const DropDownEdit& style) { return rules(style, false); },
        [&](const TypedEdit& style) { return rules(style, breaksLines); },
        [&](const EditField& style) { return rules(style, breaksLines && !style.password); });
}

}  // namespace

VX_GOB* fieldCalled(const VX_INSTANCE& instance, std::u16string_view name) {
    for (const auto* fields : {&instance.richText->computes, &instance.richText->columns})
        for (const auto& field : *fields)
            if (sameName(field->name, name)) return field.get();
    return nullptr;
}

std::vector<Text> fieldNames(const VX_INSTANCE& instance) {
    std::vector<Text> names;
    for (const auto* fields : {&instance.richText->columns, &instance.richText->computes})
        for (const auto& field : *fields)
            if (!field->name.empty()) names.push_back(field->name);
    return names;
}

bool isForTyping(const VX_INSTANCE& instance, const VX_GOB_COLUMN& column) {
    const auto* edit = std::get_if<EditField>(&column.edit);
    // The edit pointer is null for other edit styles, so displayOnly counts just for an EditField.
    return column.tabSequence != 0 && column.tabSequence != VX_GOB_COLUMN::noTabStop && !instance.readOnly &&
           !(edit && edit->displayOnly);
}

FieldLook lookOfField(VX_INSTANCE& instance, std::u16string_view name, int row) {
    const VX_GOB* const field = fieldCalled(instance, name);
    if (!field) return {};
    // Must exist before the first attribute is evaluated, and lasts until the look is returned.
    const EvaluationRow scope(instance, row);
    // Without a visible attribute the field is shown; an attribute that gives 0 hides it.
    FieldLook look = {.width = widthOf(instance, *field),
                      .visible = !field->visible || numberOf(instance, field->visible) != 0};
    if (const auto* column = as<VX_GOB_COLUMN>(field)) {
        look.text = shownText(instance, *column, row).text;
        look.alignment = alignmentOf(instance, column->alignment);
        look.hasLines = column->multiLine;
        look.removesLine = column->lineRemove;
        // A report without rows is still laid out with row 0, and nothing can be typed there. The
        // protect attribute is evaluated last, when the other conditions hold.
        look.canBeTyped = row < instance.rows.set->count() && isForTyping(instance, *column) &&
                          numberOf(instance, column->protect) == 0;
        look.tabOrder = column->tabSequence;
        look.typing = rulesOf(column->edit, column->multiLine);
        const auto* edit = as<EditField>(column->edit);
        look.isSecret = edit && edit->password;
    } else if (const auto* compute = as<VX_GOB_COMPUTE>(field)) {
        // A computed field cannot be typed into, so the members for typing keep their defaults.
        look.text = vxComputeDisplayText(instance, *compute).text;
        look.alignment = alignmentOf(instance, compute->alignment);
        look.hasLines = compute->multiLine;
        look.removesLine = compute->lineRemove;
    }
    return look;
}
