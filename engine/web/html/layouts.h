// The layouts that an HTML page can have. The functions whose names begin with "make" return a renderer, which makes
// one page.
#pragma once

#include "engine/web/html/page.h"

#include <memory>

// Positions the objects as in the report.
std::unique_ptr<CvxTextRenderer> makeAbsPositionRenderer(std::unique_ptr<CvxHTMLGenArgs> settings);

// The columns of the report that the page shows. This does not affect other objects, such as texts.
struct ColumnRange {
    int first = -1, last = -1;  // -1 for all
};
// Puts objects into the cells of one table.
std::unique_ptr<CvxTextRenderer> makeTableRenderer(std::unique_ptr<CvxHTMLGenArgs> settings, ColumnRange columns = {});

// Puts the objects of a grid into one table, whose columns are those of the grid.
std::unique_ptr<CvxTextRenderer> makeGridRenderer(std::unique_ptr<CvxHTMLGenArgs> settings);

// Returns whether the settings and the columns of a grid allow the layout of makeEnhancedGridRenderer().
bool columnsHaveTables(VX_INSTANCE& instance);
// Puts the objects of a grid into a table that has a small table in each cell, so that the objects in different columns
// need not be aligned.
std::unique_ptr<CvxTextRenderer> makeEnhancedGridRenderer(std::unique_ptr<CvxHTMLGenArgs> settings);
