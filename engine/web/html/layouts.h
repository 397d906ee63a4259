// The ways in which objects stand on a page. A renderer serves one page.
#pragma once

#include "engine/web/html/page.h"

#include <memory>

// At their places
std::unique_ptr<CvxTextRenderer> makeAbsPositionRenderer(std::unique_ptr<CvxHTMLGenArgs> settings);

// In the cells of a table that all bands share; `columns` are those of the report whose objects take part.
struct ColumnRange {
    int first = -1, last = -1;  // -1: all
};
std::unique_ptr<CvxTextRenderer> makeTableRenderer(std::unique_ptr<CvxHTMLGenArgs> settings, ColumnRange columns = {});

// In a table with the columns of the grid
std::unique_ptr<CvxTextRenderer> makeGridRenderer(std::unique_ptr<CvxHTMLGenArgs> settings);

// The same with a table of its own in each column, where the settings want that and the grid has room for it.
bool columnsHaveTables(VX_INSTANCE& instance);
std::unique_ptr<CvxTextRenderer> makeEnhancedGridRenderer(std::unique_ptr<CvxHTMLGenArgs> settings);
