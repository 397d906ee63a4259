// Freely placed objects as a table: for texts that know only rows and columns of cells.
//
// The objects of all bands share the columns. Each edge of an object begins one, so an object covers as many columns as
// there are edges below and above it. Rows belong to a band and are found the same way. Objects that overlap are moved
// apart before, because a cell has room for one.
//
// Renderers derive from CvxSGMLTableRenderer besides CvxTextRenderer (engine/layout/text_renderer.h), and their regions
// from CvxSGMLTableRegion.
#pragma once

#include "engine/layout/text_renderer.h"
#include "engine/model/scale.h"
#include "platform/draw/geometry.h"

#include <span>
#include <unordered_map>
#include <vector>

// An object with its place. Ends are behind the last column and row.
struct TableItem {
    VX_GOB* object;
    int left, top, right, bottom;
    int startColumn = 0, endColumn = 0, startRow = 0, endRow = 0;
    int number = 0;               // in its band
    bool isIncluded = true;       // false: another object lies over it, or has the cell
    TableItem* beside = nullptr;  // the next one in the same cell
    Rect own;                     // where it really lies, in pixels or hundredths of a position
};

class CvxSGMLTableRenderer {
public:
    struct Settings {
        int firstColumn = -1, lastColumn = -1;  // of the table, whose objects take part; -1: all
        int positionsAcross = 8, positionsDown = 8;
        bool resolvesOverlaps = true;
    };
    explicit CvxSGMLTableRenderer(Settings settings) : settings_(settings) {}
    virtual ~CvxSGMLTableRenderer() = default;

    void GatherObjects(VX_INSTANCE& instance);
    virtual bool IncludesGob(const VX_GOB& object) const;
    virtual void BuildColumnBounds();

    int columnCount() const { return static_cast<int>(columnEnds_.size()); }
    int columnWidth(int column) const;  // in hundredths of the whole
    int tableWidth() const;             // pixels of a page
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
        TableItem* item = nullptr;  // none: empty
        bool isFirst = false;       // of those that the item covers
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
