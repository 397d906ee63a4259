#include "engine/info/report.h"

#include "engine/compiler/attributes/tables.h"
#include "engine/compiler/write.h"
#include "engine/expr/attr_value.h"
#include "engine/info/context.h"
#include "engine/info/objects.h"
#include "engine/model/column_object.h"
#include "engine/model/export_settings.h"
#include "engine/model/rich_text.h"
#include "engine/model/web_settings.h"
#include "engine/props/texts.h"

#include <algorithm>
#include <ranges>
#include <type_traits>

namespace {

// clang-format off
using Record = VX_INFO_ORVEX;
constexpr InfoMember reportMembers[] = {
    INFO(timer_interval), INFO(color), INFO(rows_per_detail), INFO(pointer), INFO(units), INFO(processing),

    INFO(print_documentname), INFO(print_printername), INFO(print_orientation), INFO(print_margin_left),
    INFO(print_margin_right), INFO(print_margin_top), INFO(print_margin_bottom), INFO(print_columns_width),
    INFO(print_columns), INFO(print_paper_size), INFO(print_paper_source), INFO(print_canusedefaultprinter),
    INFO(print_prompt), INFO(print_buttons), INFO(print_preview_buttons), INFO(print_overrideprintjob),
    INFO(print_cliptext), INFO(print_collate), INFO(ole_client_class), INFO(ole_client_name),

    INFO(label_name), INFO(label_width), INFO(label_height), INFO(label_rows),
    INFO(label_rows_spacing), INFO(label_columns), INFO(label_columns_spacing), INFO(label_topdown),
    INFO(label_sheet), INFO(label_shape), INFO(label_ellipse_height), INFO(label_ellipse_width),

    INFO(grid_lines), INFO(row_resize), INFO(grid_columnmove), INFO(selected_mouse), INFO(htmlvx), INFO(hidegrayline),

    INFO(htmltable_generatecss), INFO(htmltable_nowrap), INFO(htmltable_border), INFO(htmltable_cellspacing),
    INFO(htmltable_cellpadding), INFO_OWN(htmltable_stylesheet), INFO(htmltable_width),
    INFO(htmlgen_generatejavascript), INFO(htmlgen_clientevents), INFO(htmlgen_clientvalidation),
    INFO(htmlgen_clientcomputedfields), INFO(htmlgen_clientformatting), INFO(htmlgen_clientscriptable),
    INFO(htmlgen_firstonpage), INFO(htmlgen_pagesize), INFO(htmlgen_selflink), INFO(htmlgen_selflinkargs),
    INFO(htmlgen_encodeselflinkargs), INFO(htmlgen_objectname), INFO(htmlgen_browser), INFO(htmlgen_htmlversion),
    INFO(htmlgen_resourcebase), INFO(htmlgen_commonjsfile), INFO(htmlgen_datejsfile), INFO(htmlgen_numberjsfile),
    INFO(htmlgen_stringjsfile), INFO(htmlgen_userjsfile), INFO(htmlgen_netscapelayers), INFO(htmlgen_tabindexbase),
    INFO(xhtmlgen_browser), INFO(cssgen_resourcebase), INFO(cssgen_publishpath), INFO(cssgen_sessionspecific),
    INFO(xmlgen_resourcebase), INFO(xmlgen_publishpath), INFO(xmlgen_inline),
    INFO(xsltgen_resourcebase), INFO(xsltgen_publishpath), INFO(jsgen_resourcebase), INFO(jsgen_publishpath),
    INFO_OWN(export_xml_templates), INFO(import_xml_usetemplate), INFO(import_xml_trace), INFO(import_xml_tracefile),
    INFO_OWN(export_templates), INFO_OWN(import_templates),

    INFO_OWN(detail_text), INFO_OWN(header_text), INFO_OWN(footer_text), INFO_OWN(computes), INFO_OWN(columns),
    INFO(richtext_headerfooter), INFO(richtext_wordwrap), INFO(richtext_returnsvisible), INFO(richtext_spacesvisible),
    INFO(richtext_tabsvisible), INFO(richtext_inputfieldsvisible), INFO(richtext_pictureframe),
    INFO(richtext_inputfieldnamesvisible), INFO(richtext_popmenu), INFO(richtext_toolbar), INFO(richtext_tabbar),
    INFO(richtext_rulerbar), INFO(richtext_readonly), INFO_OWN(richtext_measure), INFO(richtext_inputfieldbackcolor),
    INFO(richtext_backcolor), INFO(richtext_initialfile),
};
// clang-format on

// The following functions set the members of a record that only labels or only rich text reports use. In all other
// reports these members are 0.

constexpr int oval = 3, rectangle = 5, roundRectangle = 6;

template <class First, class Next>
void forget(First& first, Next& next) {
    std::fill(reinterpret_cast<std::byte*>(&first), reinterpret_cast<std::byte*>(&next), std::byte{0});
}

void giveLabel(const VX_INSTANCE& instance, Record& record) {
    if (instance.processing != Processing::label) return forget(record.label_name, record.grid_lines);
    record.rows_per_detail = 1;
    if (record.label_shape != oval && record.label_shape != rectangle) record.label_shape = roundRectangle;
}

// Makes default settings for a rich text report that has none.
RichTextSettings& makeRichText(VX_INSTANCE& instance) {
    RichTextSettings& text = instance.richText.make();
    text.backColor = 0xFFFFFF;
    text.inputFieldBackColor = 0x20000000;
    text.wordWrap = false;
    return text;
}

template <class Object>
VX_INFO_INPUT_FIELD inputField(VX_INSTANCE& instance, const Object& object, InfoArena& arena) {
    VX_INFO_INPUT_FIELD field{};
    field.name = arena.text(object.name);
    field.format = arena.source(object.format);
    field.lineremove = object.lineRemove;
    field.width_autosize = object.widthAutosize;
    field.multiline = object.multiLine;
    field.isright = numberOf(instance, object.alignment) == 1;
    field.width = numberOf(instance, object.width);
    if constexpr (std::is_same_v<Object, VX_GOB_COMPUTE>) {
        field.expression = arena.source(object.expression);
        field.type = infoTypeOf(object.expression);
    }
    return field;
}

// Links the fields in the order that programs expect: the first one, and then the others beginning with the last.
const VX_INFO_INPUT_FIELD* linked(std::span<VX_INFO_INPUT_FIELD> fields) {
    if (fields.empty()) return nullptr;
    for (std::size_t i = 2; i < fields.size(); ++i) fields[i].next = &fields[i - 1];
    if (fields.size() > 1) fields.front().next = &fields.back();
    return &fields.front();
}

template <class Object, class Objects>
const VX_INFO_INPUT_FIELD* inputFields(VX_INSTANCE& instance, const Objects& objects, InfoArena& arena) {
    const std::size_t count = objects.size();
    const std::span fields(arena.list<VX_INFO_INPUT_FIELD>(count), count);
    std::ranges::transform(objects, fields.begin(),
                           [&](const auto& object) { return inputField(instance, *as<Object>(object.get()), arena); });
    return linked(fields);
}

void giveRichText(VX_INSTANCE& instance, Record& record, InfoArena& arena) {
    if (instance.processing != Processing::richText) return forget(record.detail_text, record.hidegrayline);
    if (instance.richTextView) instance.richTextView->storeTexts();
    const RichTextSettings& text = *instance.richText;
    record.detail_text = arena.text(text.detailText);
    record.header_text = arena.text(text.headerText);
    record.footer_text = arena.text(text.footerText);
    record.computes = inputFields<VX_GOB_COMPUTE>(instance, std::views::reverse(text.computes), arena);
    record.columns = inputFields<VX_GOB_COLUMN>(instance, text.columns, arena);
    record.richtext_measure = instance.units == DisplayUnits::thousandthsOfInch ? 1000 : 2540;
}

// The table

const VX_INFO_ARGS* infoOf(const std::vector<RetrievalArgument>& arguments, InfoArena& arena) {
    if (arguments.empty()) return nullptr;
    const auto typeOf = [](const RetrievalArgument& argument) {
        switch (argument.type) {
            case ColumnType::text:
                return 3;
            case ColumnType::datetime:
                return 5;
            case ColumnType::date:
                return 7;
            case ColumnType::time:
                return 9;
            default:
                return 1;
        }
    };
    const auto records = arena.list<VX_ARGUMENT>(arguments.size());
    std::ranges::transform(arguments, records, [&](const RetrievalArgument& argument) {
        return VX_ARGUMENT{arena.text(argument.name), static_cast<std::uint8_t>(typeOf(argument) + argument.isList)};
    });
    return arena.one(VX_INFO_ARGS{static_cast<std::uint16_t>(arguments.size()), records});
}

const VX_INFO_METHOD* infoOf(const UpdateMethod* method, InfoArena& arena) {
    if (!method) return nullptr;
    const auto records = arena.list<VX_INFO_METHOD_ARGUMENT>(method->arguments.size());
    std::ranges::transform(method->arguments, records, [&](const MethodArgument& argument) {
        return VX_INFO_METHOD_ARGUMENT{arena.text(argument.name), arena.text(argument.sourceName),
                                       arena.source(argument.expression), static_cast<int>(argument.direction),
                                       argument.originalValue};
    });
    return arena.one(
        VX_INFO_METHOD{arena.text(method->text), static_cast<std::int32_t>(method->arguments.size()), records});
}

// Returns the rows that are part of the definition, written as data(…). Later changes to these rows are left out.
Text storedRows(const VX_TABLE& table) {
    if (table.storedRows.empty()) return {};
    std::u16string text = u"data(";
    for (const std::vector<Value>& row : table.storedRows)
        for (std::size_t i = 0; i < row.size() && i < table.columns.size(); ++i) {
            const VX_COLUMN_DESC& column = table.columns[i];
            if (!column.isDestroyed && !column.compute && column.type != ColumnType::blob)
                text += isNull(row[i]) ? u"null " : valueAsSyntax(row[i], column.type) + u", ";
        }
    return Text(text + u") ");
}

}  // namespace

const InfoRecord& infoOfReport() {
    static const InfoRecord record(schemaOf(orvexTable), reportMembers, sizeof(Record));
    return record;
}

void giveReport(VX_INSTANCE& instance, VX_INFO_ORVEX& record, InfoArena& arena) {
    if (instance.processing == Processing::richText && !instance.richText) makeRichText(instance);
    infoOfReport().fill(&record, subjectOf(instance, &instance, orvexTable), arena);
    giveLabel(instance, record);
    giveRichText(instance, record, arena);
    if (instance.web && instance.web->htmlTable)
        record.htmltable_stylesheet = arena.text(instance.web->htmlTable->styleSheet);
    if (!instance.exports || !instance.exports->xml) return;
    std::vector<Text> names;
    for (const auto& each : instance.exports->xml->templates) names.push_back(each.name);
    record.export_xml_templates = arena.one(arena.texts(names));
}

void giveTable(VX_INSTANCE& instance, VX_INFO_TABLE& record, InfoArena& arena) {
    const VX_TABLE& table = *instance.table;
    const auto isUpdatable = [](const VX_COLUMN_DESC& column) { return column.isUpdatable && !column.isDestroyed; };
    record = {
        .sort = infoOf(table.sort, arena),
        .arguments = infoOf(table.arguments, arena),
        .update = arena.text(table.updateTable),
        .filter = arena.source(table.filter),
        .source = table.sql.pieces.empty() ? nullptr : arena.text(Text(selectText(table.sql))),
        .language = arena.text(table.language),
        .data = arena.text(storedRows(table)),
        .columns = table.columnCount(),
        .sourcekind = static_cast<int>(table.dataSource),
        .updatewhere = static_cast<int>(table.updateWhere),
        .updatekeyinplace = table.updateKeyInPlace,
        .canupdate = !table.updateTable.empty() && std::ranges::any_of(table.columns, isUpdatable),
        .retrieve_asneeded = table.retrieveAsNeeded,
        .inmemory = !table.keepsRowsOnDisk,
        .crosstabdata = table.crosstabData.empty() ? nullptr : arena.one(arena.texts(table.crosstabData)),
        .insertmethod = infoOf(table.insertMethod.get(), arena),
        .deletemethod = infoOf(table.deleteMethod.get(), arena),
        .updatemethod = infoOf(table.updateMethod.get(), arena),
    };
}
