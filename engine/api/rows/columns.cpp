// Exported functions that read and change columns.
#include "orvex/columns.h"
#include "orvex/items.h"

#include "engine/api/functions.h"
#include "engine/api/rows/items.h"
#include "engine/data/nest.h"
#include "engine/expr/attr_value.h"
#include "engine/items/codes.h"
#include "engine/model/column_object.h"
#include "engine/model/column_types.h"
#include "engine/model/names.h"
#include "engine/props/delegates.h"
#include "engine/props/modify.h"
#include "engine/props/names.h"
#include "platform/text/unicode.h"

#include <string>

namespace {

std::u16string_view given(const char16_t* text) { return text ? std::u16string_view(text) : std::u16string_view(); }

// Builds the name under which assignAttribute() finds an attribute of a column: column 3 and
// "format" give "#3.format". The number works even for a column whose object has no name.
std::u16string path(int column, std::u16string_view attribute) {
    std::u16string path = u"#";
    appendNumber(path, column);
    return path.append(u".").append(attribute);
}

// Numbers and types of columns

Expected<int> numberOf(VX_INSTANCE& instance, const char16_t* text) {
    // A longer text is cut to 49 units before the search, so what follows cannot influence the
    // result.
    constexpr std::size_t longestName = 49;
    if (!text) return Status::badArgument;
    std::u16string_view name = given(text).substr(0, longestName);
    // The name ends at the first tab. Without a tab, find() returns npos and substr() keeps the
    // whole text.
    name = name.substr(0, name.find(u'\t'));
    // A column name takes precedence over an object of the same name. The number 0 means that no
    // such column was found, so the search goes on with the objects, in lower case.
    if (const int column = columnCalled(instance, name)) return column;
    const VX_GOB* const object = objectNamed(instance, lowerCase(Text(name)));
    if (!object) return 0;
    // A computed field has a number of its own. Any other object stands for the column that it
    // shows.
    const auto* field = as<VX_GOB_COMPUTE>(object);
    return field ? field->number : columnShownBy(*object);
}

Expected<int> typeOf(VX_INSTANCE& instance, int column) {
    // Computed fields have no entry in the table, so they must branch off before the table is
    // asked for a column.
    if (column >= firstComputedField) return vxGetItemType(instance.handle, column);
    if (!instance.table->hasColumn(column)) return Status::badColumn;
    const ColumnType type = instance.table->column(column).type;
    // The different kinds of text are reported as one type, so a program does not learn which of
    // them a column has.
    if (holdsTexts(type)) return int(ColumnType::text);
    // A large object or a column of unknown type has no value of a simple type to report, so it
    // gives badArgument although the column exists.
    const bool isValue = type != ColumnType::unknown && !isLargeObject(type);
    return isValue ? Expected(int(type)) : Status::badArgument;
}

// Texts of a column: its display format and its validation rule. getText() copies such a text into a buffer of the
// program, lengthOfText() returns its length.

using Find = Expected<Text> (*)(VX_INSTANCE&, int column);

// The function that finds the text is a template parameter. So each instance has a plain signature
// that can be exported, and format and rule share the handling of the buffer. If nothing is found,
// the buffer keeps its contents.
template <Find find>
Status getText(VX_INSTANCE& instance, int column, char16_t* text, int size) {
    if (!text || size < 1) return Status::badArgument;
    const Expected<Text> found = find(instance, column);
    if (found) giveText(*found, text, size);
    return found.status();
}
// The length does not include a closing 0.
template <Find find>
Expected<int> lengthOfText(VX_INSTANCE& instance, int column) {
    const Expected<Text> found = find(instance, column);
    return found ? Expected(static_cast<int>(found->size())) : found.status();
}

Expected<Text> findFormat(VX_INSTANCE& instance, int column) {
    if (!instance.table->hasColumn(column)) return Status::badColumn;
    const VX_GOB_COLUMN* shown = objectShowing(instance, column);
    // The format belongs to the object, not to the column in the table. So a column that exists
    // but is not shown gives wrongType, while a shown column without a format gives an empty text.
    if (!shown) return Status::wrongType;
    return shown->format ? shown->format->source : Text();
}
Status setFormat(VX_INSTANCE& instance, int column, const char16_t* format) {
    if (!format) return Status::badArgument;
    // Unlike findFormat(), this reports badColumn for a column that is not shown as well.
    if (!instance.table->hasColumn(column) || !objectShowing(instance, column)) return Status::badColumn;
    return assignAttribute(instance, path(column, u"format"), Text(format)) ? Status::ok : Status::notCompiled;
}

// The rule is kept in the table, so it can be read even if no object shows the column.
Expected<Text> findRule(VX_INSTANCE& instance, int column) {
    if (!instance.table->hasColumn(column)) return Status::badColumn;
    const Attr& rule = instance.table->column(column).validation;
    return rule ? rule->source : Text();
}
Status setRule(VX_INSTANCE& instance, int column, const char16_t* rule) {
    // A nested report can be asked for its rules, but they cannot be changed through it.
    if (isNestedChild(instance) || !rule) return Status::badArgument;
    if (instance.processing == Processing::crosstab || !instance.table->hasColumn(column)) return Status::badColumn;
    return assignAttribute(instance, path(column, u"validation"), Text(rule)) ? Status::ok : Status::notCompiled;
}

// The code table

Expected<Text> findCode(VX_INSTANCE& instance, int column, int entry) {
    if (instance.processing == Processing::richText) return Status::badArgument;
    if (!instance.table->hasColumn(column)) return Status::badColumn;
    const CodeTable* codes = codeTableOf(instance, column);
    if (!codes) return Status::wrongType;
    // Entries are numbered from 1. The result has the form that setCodeFromText() accepts: an
    // entry shown as "Yes" and stored as "Y" gives "Yes", a tab and "Y".
    if (entry < 1 || entry > static_cast<int>(codes->entries().size())) return Status::badIndex;
    const CodeTable::Entry& found = codes->entries()[entry - 1];
    return Text(std::u16string(found.shown) + u"\t" + std::u16string(found.stored));
}
Status getCode(VX_INSTANCE& instance, int column, char16_t* text, int size, int entry) {
    if (!text || size < 1) return Status::badArgument;
    const Expected<Text> found = findCode(instance, column, entry);
    if (found || found.status() == Status::wrongType) giveText(*found, text, size);
    return found.status();
}
Expected<int> codeLength(VX_INSTANCE& instance, int column, int entry) {
    const Expected<Text> found = findCode(instance, column, entry);
    return found ? Expected(static_cast<int>(found->size())) : found.status();
}

// Changes the code table of a column. The column's list of choices is made again from the new table.
template <class Change>
void changeCodes(VX_INSTANCE& instance, int column, Change change) {
    VX_GOB_COLUMN* shown = objectShowing(instance, column);
    // The view has to hear of the change while the old codes are still in place. Afterwards the
    // editor is made again before the object is reported as changed. If no object shows the
    // column, just the codes change.
    if (shown) viewOf(instance).columnWillChange(instance, *shown);
    change();
    if (!shown) return;
    viewOf(instance).remakeEditor(instance, *shown);
    viewOf(instance).objectChanged(instance, *shown);
}

Status setCodeFromText(VX_INSTANCE& instance, int column, const char16_t* text, int entry) {
    if (instance.processing == Processing::richText || isNestedChild(instance) || !text) return Status::badArgument;
    if (instance.processing == Processing::crosstab || !instance.table->hasColumn(column)) return Status::badColumn;
    // There is no upper limit here, so setCodeEntry() must cope with an entry beyond the end of
    // the table.
    if (entry < 1) return Status::badIndex;
    const std::u16string_view code = text;
    const std::size_t tab = code.find(u'\t');
    // "Yes", a tab and "Y" show Yes and store Y. Without a tab, "Yes" is both shown and stored.
    // Only the first tab separates, so a further one becomes part of the stored text.
    const Text shown(code.substr(0, tab)), stored(tab == code.npos ? code : code.substr(tab + 1));
    changeCodes(instance, column, [&] { setCodeEntry(instance, column, entry, {shown, stored}); });
    return Status::ok;
}
Status resetCodes(VX_INSTANCE& instance, int column) {
    if (instance.processing == Processing::richText || instance.processing == Processing::crosstab)
        return Status::badArgument;
    if (!instance.table->hasColumn(column)) return Status::badColumn;
    // Tested before changeCodes(), so that a column without codes does not have its editor remade
    // for nothing.
    if (!codeTableOf(instance, column)) return Status::wrongType;
    changeCodes(instance, column, [&] { dropCodes(instance, column); });
    return Status::ok;
}

// The following functions read and change attributes of the object that shows a column.

Expected<int> getBorder(VX_INSTANCE& instance, int column) {
    if (!instance.table->hasColumn(column)) return Status::badColumn;
    const VX_GOB_COLUMN* shown = objectShowing(instance, column);
    // The border can be an expression, so it is evaluated for the answer and not just read.
    return shown ? Expected(vxEvalNumberAttr(instance, shown->border)) : Status::wrongType;
}
Status setBorder(VX_INSTANCE& instance, int column, int border) {
    // Relies on none and raised being the first and last values of Border. A new style outside
    // this range would be refused.
    if (border < Border::none || border > Border::raised) return Status::badArgument;
    if (!instance.table->hasColumn(column)) return Status::badColumn;
    if (!objectShowing(instance, column)) return Status::wrongType;
    return assignAttribute(instance, path(column, u"border"), double(border)) ? Status::ok : Status::notCompiled;
}

// Changes the place of a column in the tab order and returns the former one. A column that was no
// tab stop reports 0.
Expected<int> setTabSequence(VX_INSTANCE& instance, int column, int place) {
    if (place < 0 || isNestedChild(instance)) return Status::badArgument;
    if (instance.processing == Processing::crosstab || !instance.table->hasColumn(column)) return Status::badColumn;
    const VX_GOB_COLUMN* shown = objectShowing(instance, column);
    if (!shown) return Status::badRow;
    // Outside rich text, a column takes part in the tab order only if its object is in the detail
    // band.
    if (instance.processing != Processing::richText && shown->band != &instance.detail) return Status::badColumn;
    // Has to be read before the assignment below, which changes the attribute.
    const int before = shown->tabSequence == VX_GOB_COLUMN::noTabStop ? 0 : shown->tabSequence;
    assignAttribute(instance, path(column, u"tabsequence"), double(place));
    return before;
}

}  // namespace

ORVEX_FUNCTION(int, vxGetColumnNumber, -5, numberOf, (const char16_t* name), (name))
ORVEX_FUNCTION(int, vxGetColumnType, 0, typeOf, (int column), (column))
ORVEX_FUNCTION(int, vxGetColumnFormat, 0, getText<findFormat>, (int column, char16_t* text, int size),
               (column, text, size))
ORVEX_FUNCTION(int, vxGetColumnFormatLength, 0, lengthOfText<findFormat>, (int column), (column))
ORVEX_FUNCTION(int, vxSetColumnFormat, 0, setFormat, (int column, const char16_t* format), (column, format))
ORVEX_FUNCTION(int, vxGetColumnValidation, 0, getText<findRule>, (int column, char16_t* text, int size),
               (column, text, size))
ORVEX_FUNCTION(int, vxGetColumnValidationLength, 0, lengthOfText<findRule>, (int column), (column))
ORVEX_FUNCTION(int, vxSetColumnValidation, 0, setRule, (int column, const char16_t* rule), (column, rule))
ORVEX_FUNCTION(int, vxGetColumnValue, 0, getCode, (int column, char16_t* text, int size, int entry),
               (column, text, size, entry))
ORVEX_FUNCTION(int, vxGetColumnValueLength, 0, codeLength, (int column, int entry), (column, entry))
ORVEX_FUNCTION(int, vxSetColumnValue, 0, setCodeFromText, (int column, const char16_t* text, int entry),
               (column, text, entry))
ORVEX_FUNCTION(int, vxResetColumnValues, -5, resetCodes, (int column), (column))
ORVEX_FUNCTION(int, vxGetColumnBorder, 0, getBorder, (int column), (column))
ORVEX_FUNCTION(int, vxSetColumnBorder, 0, setBorder, (int column, int border), (column, border))
ORVEX_FUNCTION(int, vxSetColumnTabSequence, 0, setTabSequence, (int column, int place), (column, place))
