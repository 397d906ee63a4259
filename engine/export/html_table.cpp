/*
 * Writes a report as a title element and one HTML table. Reports without named objects, and kinds
 * that place nothing in bands, get a plain table of their data columns. For the others the text
 * render driver calls a renderer, which works out column bounds shared by all bands and opens the
 * table, and then makes a region for each band it is asked to render. The regions append to the
 * same string as the renderer, so that string must outlive them, and the order of the calls is the
 * order in the page.
 */
#include "engine/export/html_table.h"

#include "engine/data/data.h"
#include "engine/export/object_text.h"
#include "engine/export/table_layout.h"
#include "engine/items/item_text.h"
#include "engine/layout/objects.h"
#include "engine/model/column_object.h"
#include "engine/model/shapes.h"
#include "engine/model/web_settings.h"
#include "platform/text/unicode.h"

#include <algorithm>
#include <iterator>
#include <optional>

namespace {

// Everything that is no ASCII character is written by its number, so a page is right in any encoding.
void appendEscaped(std::u16string& to, std::u16string_view text) {
    for (std::size_t i = 0; i < text.size(); ++i) {
        const char16_t character = text[i];
        // A first half of a pair at the very end of the text is not treated as a pair, so text[i +
        // 1] below stays within the text.
        const bool isPair = character >= 0xD800 && character < 0xDC00 && i + 1 < text.size();
        if (character == u'<') {
            to += u"&lt;";
        } else if (character == u'>') {
            to += u"&gt;";
        } else if (character == u'&') {
            to += u"&amp;";
        } else if (character == u'"') {
            to += u"&quot;";
        } else if (character == u'\r' || character == u'\n') {
            // A carriage return followed by a line feed is one line break, so the line feed is
            // skipped. Either of them alone also gives one <BR>.
            if (character == u'\r' && i + 1 < text.size() && text[i + 1] == u'\n') ++i;
            to += u"<BR>";
        } else if (character < 0x7F) {
            to += character;
        } else {
            to += u"&#";
            // The two halves of a pair become one number. For D83D DE00 this is 0x10000 + (0x3D <<
            // 10) + 0x200 = 0x1F600, written as &#128512;.
            appendNumber(to, isPair ? 0x10000 + ((character - 0xD800) << 10) + (text[i + 1] - 0xDC00) : character);
            to += u';';
            i += std::size_t{isPair};
        }
    }
}

void appendSetting(std::u16string& to, std::u16string_view name, std::optional<int> value) {
    // Only a missing value leaves the attribute out. A value of 0 is written, so a border of 0
    // gives BORDER=0.
    if (!value) return;
    to += name;
    appendNumber(to, *value);
}

// Objects of other kinds, such as pictures, count as 0, which writeCell() treats as neither right
// nor centered.
int alignmentOf(VX_INSTANCE& instance, const VX_GOB& object) {
    if (const auto* column = as<VX_GOB_COLUMN>(&object)) return numberOf(instance, column->alignment);
    if (const auto* field = as<VX_GOB_COMPUTE>(&object)) return numberOf(instance, field->alignment);
    if (const auto* text = as<VX_GOB_TEXT>(&object)) return numberOf(instance, text->alignment);
    return 0;
}

class CvxHTMLTableRenderer final : public CvxTextRenderer, public CvxSGMLTableRenderer {
public:
    explicit CvxHTMLTableRenderer(std::u16string& page) : CvxSGMLTableRenderer({}), page(page) {}

    // The other methods use instance_ without checking it, so this must be called first.
    void Begin(VX_INSTANCE& instance) override { instance_ = &instance; }
    RowRange GetRowRange() override { return {0, instance_->rows.set->count(), instance_->rowsPerDetail}; }
    void BeginDocument() override {
        GatherObjects(*instance_);
        BuildColumnBounds();
        startTable();
        page += u"<TR>";
        // This first row has no content. It gives each column its width in percent, since the
        // cells of later rows can span several columns and carry no width.
        for (int column = 0; column < columnCount(); ++column) {
            page += u"<TD WIDTH=";
            appendNumber(page, columnWidth(column));
            page += u"%>";
        }
        page += u"</TR>\r\n";
    }
    // Nothing is written here because one band can take several table rows. RenderRow() writes the
    // <TR> elements itself.
    void BeginRow(int, bool) override {}
    void EndRow(int, bool) override {}
    void RenderBand(VX_BAND& band, int row, int flag) override {
        if (row != pageBreak) CreateRegion(band)->RenderRow(row, flag, CvxTextRegion::noLimit);
    }
    std::unique_ptr<CvxTextRegion> CreateRegion(VX_BAND& band) override;
    void EndDocument(std::u16string&) override { page += u"</TABLE>\r\n"; }

    std::u16string& page;

private:
    void startTable() {
        const HtmlTableSettings* settings = instance_->web ? instance_->web->htmlTable.get() : nullptr;
        // Gives std::nullopt if the report has no table settings or this one is not set, so that
        // appendSetting() leaves the attribute out.
        const auto given = [&](Attr HtmlTableSettings::*setting) {
            return settings && settings->*setting ? std::optional(numberOf(*instance_, settings->*setting))
                                                  : std::nullopt;
        };
        const bool isGrid = instance_->processing == Processing::grid || instance_->processing == Processing::crosstab;
        page += u"<TABLE";
        appendSetting(page, u" CELLSPACING=", given(&HtmlTableSettings::cellSpacing));
        appendSetting(page, u" CELLPADDING=", given(&HtmlTableSettings::cellPadding));
        const std::optional<int> border = given(&HtmlTableSettings::border);
        appendSetting(page, u" BORDER=", border);
        // Grids and crosstabs get lines by default. A border in the settings takes precedence,
        // even if it is 0.
        if (isGrid && !border) page += u" BORDER";
        appendSetting(page, u" WIDTH=", given(&HtmlTableSettings::width));
        page += u">\r\n";
    }

    VX_INSTANCE* instance_ = nullptr;
};

class CvxHTMLTableRegion final : public CvxSGMLTableRegion {
public:
    CvxHTMLTableRegion(VX_INSTANCE& instance, VX_BAND& band, CvxHTMLTableRenderer& renderer)
        : CvxSGMLTableRegion(instance, band, renderer), page_(renderer.page) {
        // The grid is built once here, so rows_ and the cells are known before RenderRow() is
        // called for any row.
        BuildGrid();
    }

    void RenderRow(int row, int isHeader, int) override {
        for (int line = 0; line < rows_; ++line) {
            page_ += u"<TR>\r\n";
            for (const Cell& cell : cellsOf(line)) {
                // There are three cases: a place without an object gets an empty cell, the first
                // place of an object gets its cell, and the other places it covers get nothing.
                // Their space is already taken by COLSPAN and ROWSPAN, and further cells would
                // push the rest of the line to the right.
                if (!cell.item) page_ += u"    <TD></TD>\r\n";
                if (cell.isFirst) writeCell(*cell.item, row, isHeader != 0);
            }
            page_ += u"</TR>\r\n";
        }
    }

private:
    void writeCell(const TableItem& item, int row, bool isHeader) {
        enum { right = 1, center = 2 };
        const int alignment = alignmentOf(instance_, *item.object);
        page_ += isHeader ? u"    <TH" : u"    <TD";
        // Only what differs from the usual look in browsers is written. They center <TH> and align
        // <TD> to the left, so a heading needs ALIGN=left, and a data cell needs ALIGN=center.
        if (alignment == right) page_ += u" ALIGN=right";
        if (alignment == center && !isHeader) page_ += u" ALIGN=center";
        if (alignment != right && alignment != center && isHeader) page_ += u" ALIGN=left";
        const auto appendSpan = [&](std::u16string_view name, int cells) {
            if (cells > 1) appendSetting(page_, name, cells);
        };
        // The end is exclusive: an object from column 1 to column 3 spans 2 columns. A span of 1
        // is the default in HTML and is left out.
        appendSpan(u" COLSPAN=", item.endColumn - item.startColumn);
        appendSpan(u" ROWSPAN=", item.endRow - item.startRow);
        page_ += u'>';
        // A hidden object still gets its cell, only without content, so the cells after it stay in
        // their columns.
        if (isShown(instance_, *item.object)) writeObject(*item.object, row);
        page_ += isHeader ? u"</TH>\r\n" : u"</TD>\r\n";
    }

    void writeObject(const VX_GOB& object, int row) {
        if (object.kind == ObjectKind::button) return;  // nothing would happen
        const Text text = exportedText(instance_, object, row).text;
        if (object.kind == ObjectKind::bitmap) {
            page_ += u"<IMG SRC=\"";
            // The text of a picture is used as its address. Escaping turns a quotation mark into
            // &quot;, so it does not end the attribute.
            appendEscaped(page_, text);
            page_ += u"\">";
        } else {
            appendEscaped(page_, object.kind == ObjectKind::text ? withoutKeyMarks(text) : text);
        }
    }

    std::u16string& page_;
};

// Defined down here because std::make_unique needs the complete CvxHTMLTableRegion.
std::unique_ptr<CvxTextRegion> CvxHTMLTableRenderer::CreateRegion(VX_BAND& band) {
    return std::make_unique<CvxHTMLTableRegion>(*instance_, band, *this);
}

// The columns of the table, for reports that place nothing themselves.
void writeDataTable(VX_INSTANCE& instance, std::u16string& page) {
    page += u"<TABLE BORDER>\r\n<TR>";
    const VX_TABLE& table = *instance.table;
    for (const VX_COLUMN_DESC& column : table.columns) {
        if (column.isDestroyed) continue;
        page += u"<TH>";
        appendEscaped(page, column.name.empty() ? column.databaseName : column.name);
        page += u"</TH>";
    }
    page += u"</TR>\r\n";
    for (int row = 0; row < instance.rows.set->count(); ++row) {
        page += u"<TR>";
        // Columns count from 1 and rows from 0. Destroyed columns are skipped here just as in the
        // headings, so both have the same number of cells.
        for (int column = 1; column <= table.columnCount(); ++column) {
            if (table.column(column).isDestroyed) continue;
            page += u"<TD>";
            appendEscaped(page, vxItemDisplayText(instance, row, column).text);
            page += u"</TD>";
        }
        page += u"</TR>\r\n";
    }
    page += u"</TABLE>\r\n";
}

}  // namespace

HtmlTable vxGenerateHTMLTable(VX_INSTANCE& instance) {
    // Comes first, because both ways of writing the table read the row count and the values
    // afterwards.
    bringRowsUpToDate(instance);
    HtmlTable html;
    html.title = u"<title>";
    appendEscaped(html.title, instance.title);
    html.title += u"</title>\r\n";
    const PagesOfText pages(instance, {.savingText = true});
    constexpr Processing unplaced[] = {Processing::graph, Processing::composite, Processing::ole, Processing::richText};
    if (instance.objectNames.empty() || std::ranges::find(unplaced, instance.processing) != std::end(unplaced)) {
        writeDataTable(instance, html.body);
        return html;
    }
    CvxHTMLTableRenderer renderer(html.body);
    // The driver needs a string to write to, but the renderer puts the whole table into html.body,
    // so this one is dropped.
    std::u16string nothing;
    vxTextRenderDriverRun(renderer, instance, nothing, {.breaksPages = false});
    return html;
}
