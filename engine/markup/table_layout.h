// Arranges freely placed objects as a table, for documents that have only rows and columns of cells.
//
// All bands share the same columns. The left and right edges of objects divide the table into columns, so an object can
// cover several of them. In the same way, the upper and lower edges of its objects divide a band into table rows. A
// cell normally shows only one object. So BuildColumnBounds() first moves objects apart that overlap. If one of them
// covers the other completely, it leaves out one of the two instead.
//
// A renderer derives from CvxSGMLTableRenderer and from CvxTextRenderer (engine/layout/text_renderer.h), and its
// regions derive from CvxSGMLTableRegion.
#pragma once

#include "engine/layout/text_renderer.h"
#include "engine/model/scale.h"
#include "platform/draw/geometry.h"

#include <span>
#include <unordered_map>
#include <vector>

// An object and its cells. `endColumn` and `endRow` are those after the last column and row.
struct TableItem {
    VX_GOB* object;
    int left, top, right, bottom;
    int startColumn = 0, endColumn = 0, startRow = 0, endRow = 0;
    int number = 0;               // its number among the items of its band, from 1
    bool isIncluded = true;       // false if it is left out, or if it is shown in the cells of another object
    TableItem* beside = nullptr;  // the next object in the same cell
    // The exact rectangle of the object. It is in pixels if the report measures in pixels, otherwise in hundredths of
    // the table's unit of length.
    Rect own;
};

class CvxSGMLTableRenderer {
public:
    struct Settings {
        int firstColumn = -1, lastColumn = -1;  // the columns of the report whose objects are included; -1 for all
        // How many units of length the table has to the inch
        int positionsAcross = 8, positionsDown = 8;
        bool resolvesOverlaps = true;
    };
    explicit CvxSGMLTableRenderer(Settings settings) : settings_(settings) {}
    virtual ~CvxSGMLTableRenderer() = default;

    void GatherObjects(VX_INSTANCE& instance);
    virtual bool IncludesGob(const VX_GOB& object) const;
    virtual void BuildColumnBounds();

    int columnCount() const { return static_cast<int>(columnEnds_.size()); }
    int columnWidth(int column) const;  // in percent of the table
    int tableWidth() const;             // in pixels of a web page
    std::vector<TableItem*> itemsOf(const VX_BAND& band);

protected:
    void setColumns(std::vector<int> ends) { columnEnds_ = std::move(ends); }

    VX_INSTANCE* gathered_ = nullptr;
    std::vector<TableItem> items_;

private:
    TableItem measure(VX_GOB& object) const;

    const Settings settings_;
    std::unordered_map<const VX_GOB*, std::size_t> places_;
    std::vector<int> columnEnds_;
};

class CvxSGMLTableRegion : public CvxTextRegion {
public:
    CvxSGMLTableRegion(VX_INSTANCE& instance, VX_BAND& band, CvxSGMLTableRenderer& renderer)
        : instance_(instance), band_(band), renderer_(renderer) {}

    struct Cell {
        TableItem* item = nullptr;  // null if the cell is empty
        bool isFirst = false;       // whether this is the first cell that the item covers
    };
    void BuildGrid();

protected:
    virtual void ComputeRowBounds();
    virtual void BuildCellMatrix();
    std::span<Cell> cellsOf(int row) { return std::span(cells_).subspan(row * columns_, columns_); }
    void resize(int columns) {
        columns_ = columns;
        cells_.assign(rows_ * columns, {});
    }

    VX_INSTANCE& instance_;
    VX_BAND& band_;
    CvxSGMLTableRenderer& renderer_;
    int rows_ = 0, columns_ = 0;

private:
    std::vector<Cell> cells_;
};
