// A report with eight columns side by side, in a window of 1000 by 700 pixels. Some texts need two lines.
#pragma once

#include "engine/data/data.h"
#include "engine/layout/layout.h"
#include "engine/model/column_object.h"
#include "engine/model/life.h"

// Builds a small report in memory, without compiling a definition, for benchmarks that need an
// instance to paint or print. The constructor describes the columns and their objects, starts the
// rows, fills them and lays out the bands last. number() wraps a constant as an attribute, which
// is how positions and sizes are given. The instance is registered before the constructor body
// runs and destroyed with the Report.
inline Attr number(int value, Units units = Units::none) {
    Attr attribute = Attr::make();
    attribute->root = Root::whole;
    attribute->units = units;
    attribute->literal = double(value);
    return attribute;
}

struct Report {
    explicit Report(int rowCount, int rowHeight = 20) {
        instance.units = DisplayUnits::pixels;
        instance.detail.height = rowHeight;
        instance.table = std::make_unique<VX_TABLE>();
        for (int column = 1; column <= 8; ++column) {
            instance.table->columns.push_back({.name = column == 1 ? u"first" : u"", .type = ColumnType::text});
            auto object = std::make_unique<VX_GOB_COLUMN>();
            object->band = &instance.detail;
            object->column = column;
            // Column 1 covers 100 to 190 and column 8 covers 800 to 890, so all fit into the width
            // of 1000.
            object->x = number(100 * column, Units::across);
            object->y = number(2, Units::down);
            object->width = number(90, Units::across);
            object->height = number(16, Units::down);
            object->font.height = number(-9);
            instance.detail.objects.push_back(std::move(object));
        }
        startRows(instance);
        const Text texts[] = {u"Northwind", u"a text for two lines, no more", u"2024-02-29", u"1,250.00"};
        RowSet& rows = *instance.rows.set;
        for (int i = 0; i < rowCount; ++i) {
            const RowId row = rows.append();
            // The texts shift by one column per row. The long one is in columns 1 and 5 of the
            // first row, and in 4 and 8 of the next.
            for (int column = 1; column <= 8; ++column) rows.store(row, column, texts[(i + column) % 4]);
        }
        vxLayoutBandsForClient(instance, 1000, 700);
    }

    VX_INSTANCE& instance = registerInstance(std::make_unique<VX_INSTANCE>());
    ~Report() { destroyInstance(instance); }
};
