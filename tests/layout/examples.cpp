// The layout of the example reports. Rows do not overlap, and each row is found at its position.
#include "engine/compiler/compile.h"
#include "engine/layout/hit_test.h"
#include "engine/layout/paper.h"
#include "report.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <iterator>

namespace {

struct Example {
    explicit Example(const std::filesystem::path& path) {
        std::ifstream file(path);
        const std::string syntax((std::istreambuf_iterator<char>(file)), {});
        CompiledReport compiled = compileText(textOf(syntax));
        if (!compiled.instance) throw std::runtime_error(toUtf8(compiled.error));
        instance = &registerInstance(std::move(compiled.instance));
        startRows(*instance);
        RowSet& rows = *instance->rows.set;
        for (int i = 0; i < 60; ++i) {
            const RowId row = rows.append();
            for (int column = 1; column <= rows.columnCount(); ++column) {
                if (rows.type(column) == ColumnType::text)
                    rows.store(row, column, textOf(std::string(std::size_t(i / 7 % 5) * 9 + 1, 'a') + " text"));
                else
                    rows.store(row, column, double(i));
            }
        }
    }
    ~Example() { destroyInstance(*instance); }

    void check() const {
        RowGeometry& rows = geometryOf(*instance);
        int end = 0, page = 0;
        for (int row = 0; row < rows.rowCount(); row = rows.lineOf(row).last + 1) {
            const RowLine line = rows.lineOf(row);
            ASSERT_EQ(line.first, row);
            ASSERT_GE(line.blockTop(), end);
            ASSERT_GE(line.page, page);
            if (line.height > 0) { ASSERT_EQ(rows.firstRowAt(line.top), row); }
            const RowGeometry::Page shown = rows.page(line.page);
            ASSERT_TRUE(shown.firstRow <= row && row <= shown.lastRow);
            end = line.bottom() + line.below;
            page = line.page;
        }
        ASSERT_GE(rows.totalHeight(), end);
        for (int y = -5; y < 300; y += 7) vxHitTest(*instance, {y, y});
    }

    VX_INSTANCE* instance;
};

TEST(Examples, rowsDoNotOverlap) {
    for (const auto& file : std::filesystem::directory_iterator("examples")) {
        if (file.path().extension() != ".orvex") continue;
        SCOPED_TRACE(file.path().string());
        const Example example(file.path());
        for (const int zoom : {1, 33, 100, 1000}) {
            SCOPED_TRACE(zoom);
            example.instance->zoom = zoom;
            vxLayoutRows(*example.instance);
            for (const Size client : {Size{0, 0}, Size{300, 10}, Size{300, 250}, Size{3000, 20000}}) {
                vxLayoutBandsForClient(*example.instance, client.width, client.height);
                example.check();
            }
            example.instance->print.preview = true;
            example.check();
            example.instance->print.preview = false;
            const PrintLayout job(*example.instance, {.size = {500, 700}, .dotsPerInchAcross = 60});
            example.check();
        }
    }
}

}  // namespace
