/*
 * Writes the text of a definition from a description of its style and a table of columns. The
 * table is either described by the database for a select or passed in by the caller, and both ways
 * meet in written(). That function chooses the layout by style and fills one GeneratedReport in a
 * fixed order of steps before it is written out as text. A CannotWrite thrown on the way is caught
 * in the public functions and becomes the message of the result.
 */
#include "engine/syntaxgen/syntaxgen.h"

#include "engine/compiler/write.h"
#include "engine/model/shapes.h"
#include "engine/syntaxgen/generated_report.h"
#include "engine/syntaxgen/looks.h"

#include <algorithm>
#include <array>

namespace {

using Make = void (*)(GeneratedReport&);
void makeNothing(GeneratedReport&) {}

// The functions that make the objects, in the order of Style
struct Layouts {
    Make ofSelect, ofColumns;
};
// The number of a style is the index here, so a new Style needs its row at the same position. Two
// rows depend on where the columns come from: a crosstab (4) made from a select is laid out as
// tabular, and a nested report (6) made from given columns gets no objects.
constexpr std::array<Layouts, 9> layouts = {{{makeTabular, makeTabular},
                                             {makeForm, makeForm},
                                             {makeStack, makeStack},
                                             {makeGraph, makeGraph},
                                             {makeTabular, makeCrosstab},
                                             {makeGroups, makeGroups},
                                             {makeStack, makeNothing},
                                             {makeOle, makeOle},
                                             {makeRichText, makeRichText}}};

// Replaces line ends within texts by escapes, so that a program can store the definition line by line.
std::u16string withWholeLines(std::u16string_view syntax) {
    std::u16string text;
    bool isQuoted = false, isEscaped = false;
    for (const char16_t unit : syntax) {
        if (unit == u'"' && !isEscaped) isQuoted = !isQuoted;
        // A tilde escapes just the next character. In ~" the quote doesn't end the text, but in
        // ~~" it does, because the second tilde is itself escaped. This must follow the test for
        // quotes, which needs the state left by the character before.
        isEscaped = unit == u'~' && !isEscaped;
        if (isQuoted && (unit == u'\r' || unit == u'\n'))
            text += unit == u'\r' ? u"~r" : u"~n";
        else
            text += unit;
    }
    return text;
}

// `layout` selects one of the two functions in a row of `layouts`. `wanted` is a copy, so the
// corrections below don't reach the caller.
Text written(Presentation wanted, GeneratedTable table, Make Layouts::*layout) {
    const int columns = static_cast<int>(table.columns.size());
    // Column numbers start at 1: of the groups 0, 2 and 4 in a table with 3 columns, only 2
    // remains. A group report that has no group left becomes tabular, which has to be settled
    // before the layout is looked up.
    std::erase_if(wanted.groupColumns, [&](int number) { return number < 1 || number > columns; });
    if (wanted.style == Style::group && wanted.groupColumns.empty()) wanted.style = Style::tabular;
    const Make makeObjects = layouts[static_cast<std::size_t>(wanted.style)].*layout;
    // Fonts that come with the table win over those of the description.
    wanted.column.font = table.columnFont.value_or(wanted.column.font);
    wanted.text.font = table.textFont.value_or(wanted.text.font);
    GeneratedReport report(wanted, std::move(table));
    makeSettings(report);
    makeTable(report);
    makeObjects(report);
    makeHtmlTable(report);
    return Text(withWholeLines(vxWriteSyntax(report.definition, {"message.title"})));
}

// Takes the style of the columns from the first column of a report, and that of the headings from the first text in the
// header above it.
void lookLike(const VX_INSTANCE& model, Presentation& wanted) {
    const Ruler ruler(model.units);
    // The heights for column and heading aren't listed, so they are 0 until a matching object is
    // found below.
    wanted.least = {roomFor(model.header.height), roomFor(model.detail.height), roomFor(model.summary.height)};
    const auto isKind = [](ObjectKind kind) { return [kind](const auto& object) { return object->kind == kind; }; };
    const auto column = std::ranges::find_if(model.detail.objects, isKind(ObjectKind::column));
    if (column != model.detail.objects.end()) {
        wanted.column = lookOf(*as<VX_GOB_COLUMN>(column->get()), ruler);
        wanted.least.column = roomFor(numberIn((*column)->height));
    }
    // If there are several header bands, the last one is searched, since the column headings are
    // in the lowest band.
    const VX_BAND& header = model.furtherHeaders.empty() ? model.header : *model.furtherHeaders.back();
    const auto text = std::ranges::find_if(header.objects, isKind(ObjectKind::text));
    if (text == header.objects.end()) return;
    wanted.text = lookOf(*as<VX_GOB_TEXT>(text->get()), ruler);
    wanted.least.heading = roomFor(numberIn((*text)->height));
}

}  // namespace

GeneratedSyntax generateFromSelect(const std::shared_ptr<Database>& database, const Text& select,
                                   const std::vector<RetrievalArgument>& arguments, std::u16string_view description) {
    GeneratedSyntax result;
    Presentation wanted;
    // A mistake doesn't end the work here: the definition is made with the settings read before
    // it, and the message is returned beside it. If writing fails too, the later message replaces
    // this one.
    if (!vxGenParseDescription(wanted, description))
        result.message = vxFormatMessage(MessageName::badStyle, {description});
    try {
        // Null and empty differ: a null select gives a report without columns, an empty one is an
        // error.
        if (select.given() && select.empty()) throw CannotWrite(vxFormatMessage(MessageName::emptySelect));
        result.text = written(wanted, describeSource(database, select, arguments, wanted), &Layouts::ofSelect);
    } catch (const CannotWrite& reason) { result.message = reason.reason(); }
    return result;
}

std::optional<Presentation> readPresentation(std::u16string_view description, const VX_INSTANCE* model) {
    Presentation wanted;
    const SourceSettings settings = {model ? model->units : DisplayUnits::own, model ? int(model->color) : 0};
    if (!vxGenParseDescription(wanted, description, model ? &settings : nullptr)) return {};
    // This comes after parsing, so the looks found in the model replace what the description says
    // about columns and texts.
    if (model) lookLike(*model, wanted);
    return wanted;
}

GeneratedSyntax generateFromColumns(GeneratedTable table, const Presentation& wanted) {
    try {
        // Fills in what the columns lack before anything is measured or placed. It is inside the
        // try block so that its CannotWrite becomes a message as well.
        completeColumns(table, wanted);
        return {written(wanted, std::move(table), &Layouts::ofColumns), {}};
    } catch (const CannotWrite& reason) { return {{}, reason.reason()}; }
}

GeneratedSyntax generateFromColumns(GeneratedTable table, std::u16string_view description, const VX_INSTANCE* model) {
    const auto wanted = readPresentation(description, model);
    if (!wanted) return {{}, vxFormatMessage(MessageName::badStyle, {description})};
    return generateFromColumns(std::move(table), *wanted);
}
