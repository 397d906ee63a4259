/*
 * Writes a report as one HTML table, band by band. BeginDocument() works out the columns from the
 * objects and opens the table, CreateRegion() builds the grid of a band, and EndDocument() closes
 * the table before the page is completed. For a row of the report, RenderRow() writes a table row
 * for each line of the band's grid. Objects that share a cell are linked through `beside`, and
 * their styles are filled in by RenderObject() before any tag is written.
 */
#include "engine/web/html/table.h"

#include "engine/layout/objects.h"
#include "engine/model/evaluation_row.h"

CvxHTMLTableRenderer::CvxHTMLTableRenderer(std::unique_ptr<CvxHTMLGenArgs> settings, ColumnRange columns)
    : CvxHTMLPageRenderer(std::move(settings)),
      CvxSGMLTableRenderer({.firstColumn = columns.first, .lastColumn = columns.last}) {
    // The table determines where the objects stand, so they get no positions of their own.
    htmlArgs_->positionedLayout = false;
}

HtmlStyle CvxHTMLTableRenderer::styleOfTable() const {
    // A colour with either of these bits makes the table transparent.
    // `HtmlStyle::transparentColor`, 0x20000000, is one of them.
    constexpr std::uint32_t windowColors = 0x60000000;
    HtmlStyle style;
    style.backgroundColor = instance_->color;
    style.isTransparent = (instance_->color & windowColors) != 0;
    return style;
}

// Belongs directly after the start of the table, since browsers expect COL tags before the first
// row.
void CvxHTMLTableRenderer::writeColumns() {
    for (int column = 0; column < columnCount(); ++column) writer().WriteColumn(columnWidth(column));
    writer().WriteLineEnd();
}

void CvxHTMLTableRenderer::layOut() {
    GatherObjects(*instance_);
    BuildColumnBounds();
}

void CvxHTMLTableRenderer::BeginDocument() {
    CvxHTMLPageRenderer::BeginDocument();
    // The number and widths of the columns are used below, so the layout comes before the first
    // tag of the table.
    layOut();
    HtmlStyle style = styleOfTable();
    // On HTML 4.0 pages, draw single lines between the cells, as in the window, and not a frame around each cell.
    style.collapsesBorders = htmlArgs_->gridLayout && htmlArgs_->htmlTableCellSpacing == HtmlStyle::notGiven;
    const std::u16string name = htmlArgs_->webOrvex ? GetControlName() : std::u16string();
    writer().WriteTableStart({.hasBorder = htmlArgs_->gridLayout,
                              .border = htmlArgs_->htmlTableBorder,
                              .spacing = htmlArgs_->htmlTableCellSpacing,
                              .padding = htmlArgs_->htmlTableCellPadding,
                              .width = htmlArgs_->htmlTableWidth == HtmlStyle::notGiven ? -1 : tableWidth(),
                              .id = name},
                             &style);
    writeColumns();
}

// The grid must exist before RenderRow(), which goes through its lines and cells.
std::unique_ptr<CvxTextRegion> CvxHTMLTableRenderer::CreateRegion(VX_BAND& band) {
    auto region = std::make_unique<CvxHTMLTableRegion>(*instance_, band, *this);
    region->BuildGrid();
    return region;
}

void CvxHTMLTableRenderer::EndDocument(std::u16string& page) {
    // Must precede the base class, which finishes the page.
    writer().WriteTableEnd();
    CvxHTMLPageRenderer::EndDocument(page);
}

// The colour goes back to the caller through the reference, and RenderRow() hands it on to the
// objects in the band.
HtmlStyle CvxHTMLTableRegion::styleOfRegion(std::uint32_t& color) const {
    HtmlStyle style = page_.styleOfBand(band_, color);
    // Table rows follow each other, so an absolute position would take them out of the table.
    style.isAbsolute = false;
    return style;
}

void CvxHTMLTableRegion::RenderRow(int row, bool isOnce, int) {
    // A band without lines in its grid leaves no trace in the table.
    if (rows_ == 0) return;
    Content content{row, isOnce, 0};
    HtmlStyle style = styleOfRegion(content.color);
    const std::u16string name = page_.GetBandName(band_, row);
    CvxHTML32& writer = page_.writer();
    // A band with two lines of objects gives two TR elements for a single row of the report.
    for (int line = 0; line < rows_; ++line) {
        writer.WriteRowStart(&style, name);
        writer.WriteLineEnd();
        for (const Cell& cell : cellsOf(line)) {
            if (!cell.item) {
                writer.WriteText(u"    ");
                // In a grid, even an empty cell needs a style, because the colour of the lines
                // comes with its class.
                HtmlStyle empty;
                writer.WriteCellStart({}, page_.settings().gridLayout ? &empty : nullptr);
                writer.WriteCellEnd();
            } else if (cell.isFirst) {
                // The other cells of the object are covered by COLSPAN and ROWSPAN. Tags for them
                // would push the following cells to the right.
                writeCell(*cell.item, *cell.item, content);
            }
            writer.WriteLineEnd();
        }
        writer.WriteRowEnd();
        writer.WriteLineEnd();
    }
}

// Writes a cell with all objects that share it. The first visible object determines the style of the cell.
void CvxHTMLTableRegion::writeCell(const TableItem& place, const TableItem& item, const Content& content) {
    const VX_GOB& object = *item.object;
    HtmlStyle style;
    const Text text = page_.RenderObject(object, style, content.row, content.color);
    // From here to the end of the function, expressions are evaluated for the row that the object
    // shows. A negative row counts as 0.
    const EvaluationRow scope(instance_, std::max(0, rowShownBy(instance_, object, content.row)));
    const bool isShown = page_.IsObjectShown(object, style);
    // Moves on to the next object but keeps `place`, so the cell still spans the columns of the
    // first one. If the last object is hidden too, the cell is written without content, which
    // keeps the columns aligned.
    if (!isShown && item.beside) return writeCell(place, *item.beside, content);
    CvxHTML32& writer = page_.writer();
    writer.WriteText(u"    ");
    const std::optional<std::u16string> events = page_.WriteCellEvents(object, style);
    // The ends are exclusive: an object from column 2 to column 5 spans three columns.
    const CvxHTML32::Cell cell{.events = events ? std::u16string_view(*events) : std::u16string_view(),
                               .columns = place.endColumn - place.startColumn,
                               .rows = place.endRow - place.startRow,
                               .keepsLine = page_.settings().htmlTableNoWrap};
    // The style of a button is meant for the button itself, so its cell gets none.
    HtmlStyle* const ofCell = object.kind == ObjectKind::button ? nullptr : &style;
    const int border = style.border;
    const bool looksLikeOthers = page_.settings().gridLayout && border == Border::none;
    // Write no border for the cell if the object writes one itself, as a field does. In a grid, also leave out the
    // border "none" of an object, because it would remove the lines of the grid from the cell.
    if (looksLikeOthers || !events) style.border = HtmlStyle::notGiven;
    content.isOnce ? writer.WriteHeaderCellStart(cell, ofCell) : writer.WriteCellStart(cell, ofCell);
    // The object is drawn with its real border, which was only hidden from the cell.
    style.border = border;
    style.isHeading = content.isOnce && object.kind == ObjectKind::text;
    if (isShown) page_.RenderObjectByKind(object, style, text);
    for (const TableItem* next = item.beside; next; next = next->beside) writeBeside(*next, content);
    writeEnd(content.isOnce);
}

// Writes a further object into a cell that is already open. A hidden object adds nothing, not even
// the blank.
void CvxHTMLTableRegion::writeBeside(const TableItem& item, const Content& content) {
    const VX_GOB& object = *item.object;
    HtmlStyle style;
    const Text text = page_.RenderObject(object, style, content.row, content.color);
    const EvaluationRow scope(instance_, std::max(0, rowShownBy(instance_, object, content.row)));
    if (!page_.IsObjectShown(object, style)) return;
    CvxHTML32& writer = page_.writer();
    writer.WriteText(u" ");
    const std::optional<std::u16string> events = page_.WriteCellEvents(object, style);
    // An empty text still opens a SPAN, which then carries the style. Only a missing value means
    // that there is none to write, and the end tag depends on the same test.
    if (events) writer.writeBlockStart({.events = *events}, &style);
    page_.RenderObjectByKind(object, style, text);
    if (events) writer.writeBlockEnd();
}

std::unique_ptr<CvxTextRenderer> makeTableRenderer(std::unique_ptr<CvxHTMLGenArgs> settings, ColumnRange columns) {
    return std::make_unique<CvxHTMLTableRenderer>(std::move(settings), columns);
}
