/*
 * Describes, for each kind of object, how its attributes become the members of the record that a
 * design tool reads. Tables of members name what is copied from attributes, and an overload of
 * finish computes members that no attribute supplies as they are, such as type codes or names from
 * the table. The array of rows joins each object kind with its members, its record size and, where
 * needed, its finish function. From these rows and the schemas, infoOf builds its list once and
 * then answers by kind.
 */
#include "engine/info/objects.h"

#include "engine/compiler/attributes/tables.h"
#include "engine/expr/compile.h"
#include "engine/model/embedded.h"
#include "engine/model/instance.h"
#include "engine/model/names.h"
#include "engine/storage/image/image.h"

namespace {

// Members that many records have
#define PLACE INFO(x), INFO(y), INFO(width), INFO(height)
// Both slideup members depend on the one attribute slideup: slideup_allabove goes with its value
// 1, slideup_directlyabove with 2.
#define COMMON                                                                                              \
    INFO(visible), INFO(name), INFO(tag), INFO(pointer), INFO(resizeable), INFO(moveable), INFO(slideleft), \
        INFO_WHEN(slideup_allabove, "slideup", 1), INFO_WHEN(slideup_directlyabove, "slideup", 2), INFO(hidesnaked)
#define ACCESSIBLE INFO(accessibledescription), INFO(accessiblename), INFO(accessiblerole)
#define LINK INFO(html_link), INFO(html_linktarget), INFO(html_linkargs), INFO(html_appendedhtml)
#define BACKGROUND INFO(background_mode), INFO(background_color)
// fontMembers is defined further down. That works because the macro is expanded only where a table
// uses it, so the table of the font has to stay above the first table with LETTERS.
#define LETTERS INFO_GROUP(font, "font", fontMembers), BACKGROUND, INFO(color)
#define PEN INFO(pen_style), INFO(pen_width), INFO(pen_color)
#define BRUSH INFO(brush_color), INFO(brush_hatch)

// Has no general definition, so using a record type without a MEMBERS table in plain() fails to
// compile.
template <class Record>
struct MembersOf;
// The entries do not name the type of the record themselves. They rely on the alias Record, which
// therefore has to come before the array, just as it precedes columnMembers in context.cpp.
#define MEMBERS(Type, ...)                                     \
    template <>                                                \
    struct MembersOf<Type> {                                   \
        using Record = Type;                                   \
        static constexpr InfoMember members[] = {__VA_ARGS__}; \
    };

// Tables that are nested in others come first: the font is part of the letters and of the graph
// texts, the graph texts are part of the axes, and the axes are part of the graph. Each span has
// to exist before a constexpr table can refer to it.
MEMBERS(VX_INFO_FONT, INFO(height), INFO(width), INFO(weight), INFO(italic), INFO(underline), INFO(strikethrough),
        INFO(charset), INFO(pitch), INFO(family), INFO(face), INFO(orientation), INFO(escapement))
constexpr std::span<const InfoMember> fontMembers = MembersOf<VX_INFO_FONT>::members;

MEMBERS(VX_INFO_BITMAP, COMMON, PLACE, INFO(filename), INFO(invert), INFO(border), LINK, ACCESSIBLE)

MEMBERS(VX_INFO_COLUMN, COMMON, PLACE, LETTERS, LINK, ACCESSIBLE, INFO(html_valueishtml), INFO(format), INFO(alignment),
        INFO(border), INFO_OWN(edit_style), INFO(edit_name), INFO(ddvx_name), INFO(ddvx_displaycolumn),
        INFO(editmask_spinrange), INFO(ddvx_datacolumn), INFO(edit_format), INFO(editmask_mask), INFO(protect),
        INFO(row_in_detail), INFO(ddvx_percentwidth), INFO_OWN(limit), INFO(id), INFO_OWN(taborder), INFO(ddvx_lines),
        INFO(bitmapname), INFO_OWN(focusrectangle), INFO_OWN(accelerator), INFO(height_autosize),
        INFO(criteria_required), INFO(criteria_override_edit), INFO(crosstab_repeat), INFO(righttoleft),
        INFO(ink_color), INFO(ink_height), INFO(ink_width), INFO(ink_pentip), INFO(ink_transparency),
        INFO(ink_rasteroperation), INFO(ink_antialiased), INFO(ink_fittocurve), INFO(ink_ignorepressure),
        INFO(inkedit_factoid), INFO(inkedit_recognitiontimer), INFO(inkedit_inkmode), INFO(inkedit_zoomfactor),
        INFO(inkedit_editbar), INFO(inkedit_insertastext), INFO(inkedit_usemouseforinput))

MEMBERS(VX_INFO_COMPUTE, COMMON, PLACE, LETTERS, LINK, ACCESSIBLE, INFO(html_valueishtml), INFO(format),
        INFO(expression), INFO(alignment), INFO(border), INFO_OWN(type), INFO(height_autosize), INFO(crosstab_repeat))

MEMBERS(VX_INFO_SHAPE, COMMON, PLACE, PEN, BRUSH, BACKGROUND)
MEMBERS(VX_INFO_ROUNDRECT, COMMON, PLACE, PEN, BRUSH, BACKGROUND, INFO(ellipsewidth), INFO(ellipseheight))
MEMBERS(VX_INFO_LINE, COMMON, PEN, BACKGROUND, INFO(x1), INFO(y1), INFO(x2), INFO(y2))

MEMBERS(VX_INFO_TEXT, COMMON, PLACE, LETTERS, LINK, ACCESSIBLE, INFO(html_valueishtml), INFO(alignment), INFO(text),
        INFO(border), INFO(height_autosize))

// Group boxes and buttons never have an automatic height. So their member height_autosize is not copied from an
// attribute (INFO_OWN).
MEMBERS(VX_INFO_GROUPBOX, COMMON, PLACE, LETTERS, ACCESSIBLE, INFO(text), INFO(border), INFO_OWN(height_autosize),
        INFO(righttoleft))
MEMBERS(VX_INFO_BUTTON, COMMON, PLACE, LETTERS, ACCESSIBLE, INFO(text), INFO(filename), INFO(action), INFO(vtextalign),
        INFO(htextalign), INFO_OWN(height_autosize), INFO(defaultpicture), INFO(suppresseventprocessing), INFO(enabled))

MEMBERS(VX_INFO_REPORT, COMMON, PLACE, ACCESSIBLE, INFO(criteria), INFO(dataobject), INFO(border),
        INFO_OWN(nest_arguments), INFO(height_autosize), INFO(newpage), INFO(trail_footer))

MEMBERS(VX_INFO_OLE, COMMON, PLACE, ACCESSIBLE, INFO(border), INFO(target), INFO(groupby), INFO(clientname), INFO(type),
        INFO(activation), INFO(displaytype), INFO(contentsallowed), INFO(linkupdateoptions), INFO(range),
        INFO_OWN(isdragtarget), INFO_OWN(binaryindex), INFO(sizetodisplay))

MEMBERS(VX_INFO_BLOB, COMMON, PLACE, ACCESSIBLE, INFO(table), INFO(keyclause), INFO_OWN(column),
        INFO_NAMED(file_template, "template"), INFO(oleclass), INFO(clientname), INFO(border))

MEMBERS(VX_INFO_INKPIC, COMMON, PLACE, ACCESSIBLE, INFO(table), INFO(keyclause), INFO_OWN(column), INFO(backimage),
        INFO(inkpic_autoerase), INFO(inkpic_backcolor), INFO(inkpic_collectionmode), INFO(inkpic_dynamicrendering),
        INFO(inkpic_editmode), INFO(enabled), INFO(inkpic_erasermode), INFO(inkpic_eraserwidth),
        INFO(inkpic_highcontrastink), INFO(inkpic_inkenabled), INFO(inkpic_marginx), INFO(inkpic_marginy),
        INFO(inkpic_picturesizemode), INFO(ink_antialiased), INFO(ink_ignorepressure), INFO(ink_color),
        INFO(ink_height), INFO(ink_width), INFO(ink_pentip), INFO(ink_transparency), INFO(border))

MEMBERS(VX_INFO_CROSSTAB, INFO(columns), INFO(rows), INFO(values), INFO_OWN(sourcenames), INFO_OWN(context),
        INFO(crosstabonly), INFO_OWN(dynamic), ACCESSIBLE)

MEMBERS(VX_INFO_DISPATTR, INFO_GROUP(font, "font", fontMembers), INFO(backcolor), INFO(textcolor), INFO(alignment),
        INFO(format), INFO(autosize), INFO(displayexpression))
constexpr std::span<const InfoMember> graphTextMembers = MembersOf<VX_INFO_DISPATTR>::members;

// One axis holds two nested groups of text members, dispattr and labeldispattr. The graph uses
// this table three times, so a member added here appears in its series, category and values axes
// alike.
MEMBERS(VX_INFO_AXIS, INFO(autoscale), INFO(displayeverynlabels), INFO(droplines), INFO(frame), INFO(label),
        INFO(majordivisions), INFO(majorgridline), INFO(majortic), INFO(maximumvalue), INFO(minimumvalue),
        INFO(maxvaldatetime), INFO(minvaldatetime), INFO(minordivisions), INFO(minorgridline), INFO(minortic),
        INFO(originline), INFO(primaryline), INFO(roundto), INFO(roundtounit), INFO(scaletype), INFO(scalevalue),
        INFO(secondaryline), INFO(shadebackedge), INFO_GROUP(dispattr, "dispattr", graphTextMembers),
        INFO_GROUP(labeldispattr, "labeldispattr", graphTextMembers))
constexpr std::span<const InfoMember> axisMembers = MembersOf<VX_INFO_AXIS>::members;

// The three axis members are tied to the names series, category and values, not to their own
// names. The plain members series, category and values stand beside them, and the three type
// members are computed in finish.
MEMBERS(VX_INFO_GRAPH, COMMON, PLACE, ACCESSIBLE, INFO(graphtype), INFO(color), INFO(backcolor), INFO(shadecolor),
        INFO(perspective), INFO(rotation), INFO(title), INFO_GROUP(title_dispattr, "title_dispattr", graphTextMembers),
        INFO_GROUP(pie_dispattr, "pie_dispattr", graphTextMembers), INFO_GROUP(series_axis, "series", axisMembers),
        INFO_GROUP(category_axis, "category", axisMembers), INFO_GROUP(values_axis, "values", axisMembers),
        INFO(series), INFO(series_sort), INFO(category), INFO(category_sort), INFO(values), INFO(spacing), INFO(depth),
        INFO(elevation), INFO(overlappercent), INFO(border), INFO(legend), INFO(plotnulldata),
        INFO_GROUP(legend_dispattr, "legend_dispattr", graphTextMembers), INFO(range), INFO(sizetodisplay),
        INFO_OWN(series_type), INFO_OWN(category_type), INFO_OWN(values_type))

// These functions set the members of a record that are not copied from an attribute.

void finish(VX_INFO_COLUMN& record, VX_INSTANCE&, const VX_GOB_COLUMN& column, InfoArena&) {
    record.edit_style = editStyleWord(column);
    record.limit = commonOf(column.edit).limit;
    // Both conditions matter: without hasTabSequence, noTabStop is passed on as it is. With it,
    // column 3 gets 10 * 3 = 30, and any other tab sequence is copied unchanged.
    const bool isZero = column.hasTabSequence && column.tabSequence == VX_GOB_COLUMN::noTabStop;
    // If the report was compiled from a text with tabsequence=0, design tools get ten times the number of the column.
    record.taborder = isZero ? 10 * column.column : column.tabSequence;
    // Takes only the first UTF-16 unit, so a text "ab" gives 'a'. An empty text gives its
    // terminator, 0.
    record.accelerator = column.accelerator.c_str()[0];
    // An edit style that is not a TypedEdit gives null here, and the member then becomes false.
    const auto* typed = as<TypedEdit>(column.edit);
    record.focusrectangle = typed && typed->focusRectangle;
}

void finish(VX_INFO_COMPUTE& record, VX_INSTANCE&, const VX_GOB_COMPUTE& field, InfoArena&) {
    record.type = infoTypeOf(field.expression);
}

void finish(VX_INFO_REPORT& record, VX_INSTANCE&, const VX_GOB_REPORT& report, InfoArena& arena) {
    // hasArguments separates no arguments from an empty list. If it is set and the list is empty,
    // the record points to a VX_INFO_TEXTS with count 0 and a null list; otherwise the member is
    // not touched.
    if (report.hasArguments) record.nest_arguments = arena.one(arena.texts(report.arguments));
}

void finish(VX_INFO_OLE& record, VX_INSTANCE&, const VX_GOB_OLE& ole, InfoArena&) {
    // Tells only whether there is an index, not which one: 1 and 5 give the same result.
    record.binaryindex = ole.binaryIndex != 0;
}

// Shared by blobs and ink pictures, whose sources refer to a column of the table by its index.
// Returns null if the table has no such column or if the column has no database name. The arena
// keeps the text.
const char16_t* databaseName(VX_INSTANCE& instance, const BlobSource& source, InfoArena& arena) {
    const VX_TABLE& table = *instance.table;
    return table.hasColumn(source.column) ? arena.text(table.column(source.column).databaseName) : nullptr;
}
void finish(VX_INFO_BLOB& record, VX_INSTANCE& instance, const VX_GOB_TABLEBLOB& blob, InfoArena& arena) {
    record.column = databaseName(instance, blob.source, arena);
}
void finish(VX_INFO_INKPIC& record, VX_INSTANCE& instance, const VX_GOB_INKPIC& picture, InfoArena& arena) {
    record.column = databaseName(instance, picture.source, arena);
}

void finish(VX_INFO_CROSSTAB& record, VX_INSTANCE&, const VX_GOB_CROSSTAB& crosstab, InfoArena& arena) {
    // Is set before the early return, so it also reaches the record of a crosstab without source
    // names.
    record.dynamic = crosstab.isDynamic;
    if (!crosstab.sourceNames.given()) return;
    if (const auto names = vxGetCrosstabSourceList(crosstab.sourceNames))
        record.sourcenames = arena.one(arena.texts(*names));
}

void finish(VX_INFO_GRAPH& record, VX_INSTANCE&, const VX_GOB_GRAPH& graph, InfoArena&) {
    // A list is judged by its first item alone: a number followed by a datetime gives 2. Without
    // items the attribute itself is examined, and without an attribute the result is 0, a value
    // that infoTypeOf does not return.
    const auto typeOf = [](const Attr& list) {
        return !list ? 0 : infoTypeOf(list->items.empty() ? list : list->items.front());
    };
    record.series_type = typeOf(graph.series.data);
    record.category_type = typeOf(graph.category.data);
    record.values_type = typeOf(graph.values.data);
}

// Can be a constant, unlike InfoOfKind, whose InfoRecord is made from a schema at run time. A null
// finish means that the attributes supply the whole record.
struct RecordOfKind {
    ObjectKind kind;
    std::span<const InfoMember> members;
    std::size_t size;
    decltype(InfoOfKind::finish) finish = nullptr;
};
template <class Record>
constexpr RecordOfKind plain(ObjectKind kind) {
    return {kind, MembersOf<Record>::members, sizeof(Record)};
}
// Hides the concrete types behind one function type. The casts hold because the row is filed under
// Object::ownKind, so the function has to be called with an object of that kind and a record of
// that type. Overloads of finish have to be declared above this template to be found.
template <class Record, class Object>
constexpr RecordOfKind finished() {
    RecordOfKind row = plain<Record>(Object::ownKind);
    row.finish = [](void* record, VX_INSTANCE& instance, const VX_GOB& object, InfoArena& arena) {
        finish(*static_cast<Record*>(record), instance, static_cast<const Object&>(object), arena);
    };
    return row;
}

// infoOf looks up a row for every kind in allKinds, so a new ObjectKind needs one here. Ellipse
// and rectangle share a record type and differ only in kind, which selects the schema.
constexpr RecordOfKind records[] = {
    plain<VX_INFO_BITMAP>(ObjectKind::bitmap),
    finished<VX_INFO_COLUMN, VX_GOB_COLUMN>(),
    finished<VX_INFO_COMPUTE, VX_GOB_COMPUTE>(),
    plain<VX_INFO_SHAPE>(ObjectKind::ellipse),
    plain<VX_INFO_LINE>(ObjectKind::line),
    plain<VX_INFO_SHAPE>(ObjectKind::rectangle),
    plain<VX_INFO_ROUNDRECT>(ObjectKind::roundRectangle),
    plain<VX_INFO_TEXT>(ObjectKind::text),
    finished<VX_INFO_BLOB, VX_GOB_TABLEBLOB>(),
    finished<VX_INFO_GRAPH, VX_GOB_GRAPH>(),
    finished<VX_INFO_CROSSTAB, VX_GOB_CROSSTAB>(),
    finished<VX_INFO_REPORT, VX_GOB_REPORT>(),
    finished<VX_INFO_OLE, VX_GOB_OLE>(),
    plain<VX_INFO_BUTTON>(ObjectKind::button),
    plain<VX_INFO_GROUPBOX>(ObjectKind::groupBox),
    finished<VX_INFO_INKPIC, VX_GOB_INKPIC>(),
};

}  // namespace

const InfoOfKind& infoOf(ObjectKind kind) {
    // Is built on the first call and never changed afterwards, so the returned references stay
    // valid until the program ends.
    static const std::vector<InfoOfKind> kinds = [] {
        std::vector<InfoOfKind> made;
        for (const ObjectKind each : allKinds<ObjectKind>) {
            const RecordOfKind& row = rowOf<records>(each);
            made.push_back({InfoRecord(schemaOf(each), row.members, row.size), row.finish});
        }
        return made;
    }();
    // Uses the value of the kind as an index. This requires allKinds to list the kinds in the
    // order of their values, from 0 and without gaps.
    return kinds[static_cast<std::size_t>(kind)];
}

// Returns the type codes of the compute and graph records. Text and all types without a case of
// their own give 1. Table columns do not use these codes: nextColumn passes on the value of
// ColumnType itself.
int infoTypeOf(const Attr& expression) {
    switch (columnTypeOf(expression)) {
        case ColumnType::number:
            return 2;
        case ColumnType::datetime:
            return 3;
        case ColumnType::time:
            return 5;
        default:
            return 1;
    }
}
