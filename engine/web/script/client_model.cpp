// Writes the JavaScript that adds columns to the client object of a page (see client_model.h). This includes the
// objects that show the columns, and the functions that read, check, compute and format their values.
#include "engine/web/script/client_model.h"

#include "engine/data/data.h"
#include "engine/expr/attr_value.h"
#include "engine/items/codes.h"
#include "engine/layout/bands.h"
#include "engine/layout/dependencies.h"
#include "engine/model/column_types.h"
#include "engine/model/names.h"
#include "engine/web/posted/context.h"
#include "platform/text/unicode.h"

#include <algorithm>

using namespace std::string_view_literals;

namespace {

constexpr std::u16string_view none = u"null";

std::u16string quoted(std::u16string_view text) { return u'"' + scriptText(text) + u'"'; }

// The functions that check typed text and turn it into a value
struct Reading {
    std::array<std::u16string_view, 2> sections;
    std::u16string_view parse = none, isType = none;
};
Reading readingOf(ColumnType type) {
    constexpr std::array numbers = {u"NumberManagement"sv, u"VX_FormatNumber"sv};
    constexpr std::array dates = {u"DatetimeManagement"sv, u""sv};
    switch (type) {
        case ColumnType::text:
            return {{u"StringManagement", u"VX_FormatString"}, u"VX_StringParse", u"VX_IsString"};
        case ColumnType::number:
        case ColumnType::decimal:
        case ColumnType::real:
            return {numbers, u"VX_FloatParse", u"VX_IsNumber"};
        case ColumnType::wholeNumber:
            return {numbers, u"VX_IntParse", u"VX_IsNumber"};
        case ColumnType::unsignedNumber:
            return {numbers, u"VX_IntParse", u"VX_IsNonNegativeNumber"};
        case ColumnType::datetime:
        case ColumnType::timestamp:
            return {dates, u"VX_DatetimeParse", u"VX_IsDatetime"};
        case ColumnType::date:
            return {dates, u"VX_DateParse", u"VX_IsDate"};
        case ColumnType::time:
            return {dates, u"VX_TimeParse", u"VX_IsTime"};
        default:
            return {};
    }
}

struct EditFacts {
    bool isRequired = false, emptyIsNull = false, hasFocusRectangle = false, hasCalendar = false;
};
EditFacts factsOf(const AnyEditStyle& edit) {
    return byStyle(
        edit, [](const MarkEdit&) { return EditFacts(); },
        [](const DropDownList& style) { return EditFacts{style.required}; },
        [](const DropDownOrvex& style) {
            return EditFacts{style.required, style.nilIsNull};
        },
        [](const EditMask& style) {
            return EditFacts{style.required, false, style.focusRectangle, style.calendar};
        },
        [](const InkEdit& style) {
            return EditFacts{style.required, style.nilIsNull};
        },
        [](const EditField& style) {
            return EditFacts{style.required, style.nilIsNull, style.focusRectangle};
        });
}

// Returns the objects that depend on a column, each once and in the order of the bands.
std::vector<VX_GOB*> objectsShowing(VX_INSTANCE& instance, int column) {
    std::unordered_set<const VX_GOB*> dependents;
    for (const Dependent& each : dependentsOf(instance, column)) dependents.insert(each.object);
    std::vector<VX_GOB*> objects;
    forEachObject(instance, [&](VX_GOB& object) {
        if (dependents.contains(&object)) objects.push_back(&object);
    });
    return objects;
}

// Makes the name of a function. All characters except ASCII letters, digits, _ and $ are written as numbers.
std::u16string functionName(std::initializer_list<std::u16string_view> parts) {
    std::u16string name;
    for (const std::u16string_view part : parts) {
        if (!name.empty()) name += u'_';
        for (const char16_t c : part) {
            if (isInScriptName(c))
                name += c;
            else
                appendNumber(name += u'$', c);
        }
    }
    return name;
}

}  // namespace

ClientModel::ClientModel(VX_INSTANCE& instance, const CvxWebGenArgs& page, PageRows rows)
    : instance_(instance), page_(page), rows_(rows), args_(page_) {
    const int columns = instance.table ? instance.table->columnCount() : 0;
    for (int column = 1; column <= columns; ++column)
        if (isPassword(instance, column)) secrets_.push_back(column);
    if (!instance.table || instance.queryMode) return;
    compared_ = columnsCompared(ownerOfRows(instance));
}

int bandRegion(const VX_INSTANCE& instance, const VX_BAND& band) {
    switch (kindOf(instance, band)) {
        case BandKind::detail:
            return 0;
        case BandKind::header:
        case BandKind::background:
        case BandKind::foreground:
            return 1;
        case BandKind::footer:
            return 2;
        case BandKind::summary:
            return 3;
        default:
            return 4;
    }
}

// Sections

void ClientModel::expand(std::u16string_view section, Text16& out) const {
    clientTemplate().ExpandSectionWithArgs(section, out, args_);
}

// Expands a section for an object. The section refers to the object by its name, for example as `gobs.price`. If the
// name is not valid in JavaScript, the access is written in another way, as in `gobs["unit-price"]`.
void ClientModel::expandFor(const VX_GOB& object, std::u16string_view section, Text16& out) const {
    const Text16 member = scriptMember(object.name), written = u".gobs." + scriptName(object.name);
    Text16 text;
    expand(section, text);
    for (std::size_t at = 0; member[0] != u'.' && (at = text.find(written, at)) != text.npos;)
        text.replace(at, written.size(), u".gobs" + member);
    out += text;
}

void ClientModel::IncludeSection(Text16& out, std::u16string_view name) {
    if (!included_.emplace(name).second) return;
    const auto group = groupOfSection(name);
    const Text* file = group ? &page_.libraryFiles[static_cast<std::size_t>(*group)] : nullptr;
    if (!file || file->empty()) return expand(name, out);
    if (included_.emplace(file->view()).second) files_.emplace_back(file->view());
}

std::u16string ClientModel::WriteExprFunction(Text16& out, const Text& owner, std::u16string_view suffix,
                                              const Attr& expression, ScriptResult result) {
    if (!expression) return Text16(none);
    VX_SECTION_LIST sections;
    CvxJSExprTranslator translator(page_.javaScript40);
    const auto body = translator.Translate(result, expression, u"result", sections);
    const auto isComputed = [&](const Text& field) { return hasFunction(out, objectNamed(instance_, field)); };
    if (!body || !std::ranges::all_of(translator.fields(), isComputed)) {
        out += u"// could not generate " + Text16(suffix) + u" expression function for " + Text16(owner.view()) +
               u"\r\n" + sourceComment(expression);
        return Text16(none);
    }
    args_.Reset({});
    for (const std::u16string_view section : sections) IncludeSection(out, section);
    args_.b = *body;
    args_.s = functionName({page_.objectName, owner, suffix});
    expand(u"ExprFunction", out);
    return args_.s;
}

// Columns

void ClientModel::WriteColumnCreation(Text16& out, int number) {
    const VX_COLUMN_DESC& column = instance_.table->column(number);
    const Reading reading = readingOf(instance_.queryMode ? ColumnType::text : column.type);
    args_.Reset({});
    for (const std::u16string_view section : reading.sections)
        if (!section.empty()) IncludeSection(out, section);
    const bool validates = page_.clientValidation && !instance_.queryMode;
    const Text16 validate =
        WriteExprFunction(out, column.name, u"validate", validates ? column.validation : Attr(), ScriptResult::boolean);
    const Text16 message = WriteExprFunction(out, column.name, u"validateMsg",
                                             validates ? column.validationMessage : Attr(), ScriptResult::text);
    const Text16 shownBy = column.shownBy && !column.shownBy->name.empty()
                               ? u'\'' + scriptName(column.shownBy->name) + u'\''
                               : Text16(none);
    args_.Reset({.column = number});
    expand(u"ColumnCreation", out);
    out += u'\'' + scriptName(column.name) + u"'," + Text16(reading.parse) + u',' + Text16(reading.isType) + u',' +
           validate + u',' + message + u",null," + shownBy + u");\r\n";
    writeDependents(out, number);
}

void ClientModel::writeDependents(Text16& out, int column) {
    for (const VX_GOB* object : objectsShowing(instance_, column)) {
        if (const auto* shown = as<VX_GOB_COLUMN>(object))
            WriteColumnDefinition(out, column, *shown);
        else if (const auto* field = as<VX_GOB_COMPUTE>(object))
            WriteComputeDefinition(out, column, *field);
    }
}

void ClientModel::WriteColumnDefinition(Text16& out, int column, const VX_GOB_COLUMN& object) {
    if (defined_.insert(&object).second) defineColumn(out, object);
    args_.Reset({.column = column, .object = object.name});
    expandFor(object, u"DependentColumn", out);
}

ClientModel::Formatting ClientModel::formattingOf(ColumnType type) {
    if (holdsNumbers(type)) return {u"VX_FormatNumber", u"", true};
    switch (type) {
        case ColumnType::datetime:
        case ColumnType::timestamp:
            return {u"VX_FormatDate", u"[SHORTDATE] [TIME]"};
        case ColumnType::date:
            return {u"VX_FormatDate", u"[SHORTDATE]"};
        case ColumnType::time:
            return {u"VX_FormatDate", u"[TIME]"};
        default:
            return {u"VX_FormatString", u"", true};
    }
}

std::u16string ClientModel::formatOf(Text16& out, const Text& owner, std::u16string_view suffix, const Attr& format,
                                     const Formatting& how) {
    Text16 script(none);
    if (format && format->tree) {
        script = WriteExprFunction(out, owner, suffix, format, ScriptResult::format);
    } else if (const Text text = vxEvalStringAttr(instance_, format); !text.empty()) {
        const bool showsNothingElse = how.knowsGeneral && isWord(text, "[general]");
        if (!showsNothingElse) script = quoted(text);
    }
    return script == none && !how.assumed.empty() ? quoted(how.assumed) : script;
}

void ClientModel::defineColumn(Text16& out, const VX_GOB_COLUMN& object) {
    if (instance_.queryMode) return writeColumnGob(out, object, none, none, none);  // conditions can be any text
    const ColumnType type = instance_.table->column(object.column).type;
    const Formatting how = formattingOf(type);
    const auto* mask = as<EditMask>(object.edit);
    const auto* field = as<EditField>(object.edit);
    Text16 edited = how.assumed.empty() ? Text16(none) : quoted(how.assumed), function(none);
    if (mask || field) edited = formatOf(out, object.name, u"editformat", mask ? mask->mask : field->format, how);
    Text16 display = mask && !mask->useFormat ? edited : formatOf(out, object.name, u"dispformat", object.format, how);
    // Without formatting in the browser, the user edits the text that the server wrote.
    const Text16 typed = page_.clientFormatting ? edited : display;
    if (!page_.clientFormatting) {
        display = edited = none;
    } else if (display != none || edited != none) {
        args_.Reset({});
        IncludeSection(out, how.function);
        function = how.function;
    }
    writeColumnGob(out, object, function, display, edited);
    if (const auto* style = as<TypedEdit>(object.edit)) writeEntryRules(out, object, *style, typed);
    defineCodeTable(out, object);
}

void ClientModel::writeColumnGob(Text16& out, const VX_GOB_COLUMN& object, std::u16string_view function,
                                 std::u16string_view display, std::u16string_view edited) {
    const EditFacts facts = instance_.queryMode ? EditFacts() : factsOf(object.edit);
    args_.Reset({.column = object.column, .object = object.name});
    args_.numbers[1] = bandRegion(instance_, *object.band);
    args_.flags = {facts.isRequired, facts.emptyIsNull, facts.hasFocusRectangle, facts.hasCalendar, false};
    args_.s = function;
    args_.d = display;
    args_.e = edited;
    expandFor(object, u"DefineColumnGob", out);
}

// Writes rules for typed text, so that the user can enter the same as in the window of a report. Otherwise the server
// could refuse the text, together with all other changes on the page.
void ClientModel::writeEntryRules(Text16& out, const VX_GOB_COLUMN& object, const TypedEdit& style,
                                  const Text16& format) {
    const VX_COLUMN_DESC& column = instance_.table->column(object.column);
    const bool isText = column.type == ColumnType::text, isMask = as<EditMask>(object.edit) != nullptr;
    args_.Reset({.column = object.column, .object = object.name});
    args_.s = format == none                   ? none
              : holdsDatesOrTimes(column.type) ? u"VX_ReadDateAs"
              : !isText                        ? u"VX_ReadNumberAs"
              : isMask                         ? u"VX_ReadMask"
                                               : u"VX_WithoutFormat";
    args_.e = format;
    args_.numbers = {isText ? column.length : 0, column.type == ColumnType::decimal ? column.decimalPlaces : -1,
                     static_cast<int>(style.letterCase), -1, -1};
    args_.flags = {isMask, column.type == ColumnType::wholeNumber, false, false, false};
    expandFor(object, u"EntryRules", out);
}

// Writes the code table of a column. Only fields for typed text need it, because lists, check boxes and radio buttons
// have their values in the page.
void ClientModel::defineCodeTable(Text16& out, const VX_GOB_COLUMN& object) {
    const auto* field = as<EditField>(object.edit);
    const auto* mask = as<EditMask>(object.edit);
    const bool isCoded = field ? field->codeTable : mask && mask->codeTable;
    const CodeTable* codes = isCoded ? codeTableOf(instance_, object.column) : nullptr;
    if (!codes) return;
    args_.Reset({});
    IncludeSection(out, u"VX_ShowCodeTableDisplayValue");
    for (int i = 0; const CodeTable::Entry& entry : codes->entries()) {
        args_.Reset({.column = object.column, .object = object.name});
        args_.numbers[0] = i++;
        args_.d = scriptText(entry.shown);
        args_.e = scriptText(entry.stored);
        expand(u"ColumnClassDisplayAndDataValues", out);
    }
    args_.Reset({.column = object.column, .object = object.name});
    args_.d = !field || field->validateCode ? u"VX_IsValidDisplayOrDataValue" : none;
    expandFor(object, u"CodeTableFunctions", out);
}

void ClientModel::addList(const VX_GOB_COLUMN& column, const PageChoices& choices) {
    if (!listed_.insert(&column).second) return;
    args_.Reset({.column = column.column, .object = column.name});
    for (const PageChoices::Entry& entry : choices.entries())
        args_.b += (args_.b.empty() ? u"" : u",") + quoted(entry.stored) + u',' + quoted(entry.shown);
    expandFor(column, u"LongList", lists_);
}

// Computed fields

void ClientModel::WriteComputeDefinition(Text16& out, int column, const VX_GOB_COMPUTE& object) {
    if (!hasFunction(out, &object)) return;
    defined_.insert(&object);
    args_.Reset({.column = column, .object = object.name});
    expandFor(object, u"DependentCompute", out);
}

// Whether the browser can compute a field. Writes the function that computes it, unless the page has this function
// already.
bool ClientModel::hasFunction(Text16& out, const VX_GOB* field) {
    const auto* compute = as<VX_GOB_COMPUTE>(field);
    // The script could not tell fields without a name apart.
    if (!compute || compute->name.empty() || !page_.clientComputedFields || instance_.queryMode) return false;
    if (computed_.try_emplace(field, false).second) computed_[field] = defineCompute(out, *compute);
    return computed_[field];
}

bool ClientModel::defineCompute(Text16& out, const VX_GOB_COMPUTE& object) {
    constexpr struct {
        Root root;
        ScriptResult result;
        ColumnType shownAs;
    } kinds[] = {
        {Root::boolean, ScriptResult::boolean, ColumnType::text},
        {Root::number, ScriptResult::number, ColumnType::number},
        {Root::text, ScriptResult::text, ColumnType::text},
        {Root::picture, ScriptResult::text, ColumnType::text},
        {Root::date, ScriptResult::moment, ColumnType::date},
        {Root::time, ScriptResult::moment, ColumnType::time},
        {Root::datetime, ScriptResult::moment, ColumnType::datetime},
    };
    if (!object.expression) return false;
    const auto* kind = std::ranges::find(kinds, object.expression->root, [](const auto& each) { return each.root; });
    if (kind == std::end(kinds)) return false;
    const Text16 compute = WriteExprFunction(out, object.name, u"compute", object.expression, kind->result);
    if (compute == none) return false;

    Text16 display(none), function(none);
    if (page_.clientFormatting) {
        const Formatting how = formattingOf(kind->shownAs);
        display = formatOf(out, object.name, u"dispformat", object.format, how);
        if (display != none) {
            args_.Reset({});
            IncludeSection(out, how.function);
            function = how.function;
        }
    }
    args_.Reset({.object = object.name});
    args_.numbers[1] = bandRegion(instance_, *object.band);
    args_.b = compute;
    args_.s = function;
    args_.d = display;
    expandFor(object, u"DefineComputeGob", out);
    return true;
}
