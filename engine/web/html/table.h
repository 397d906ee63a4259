// Writes the objects of a report into the cells of an HTML table.
#pragma once

#include "engine/web/html/layouts.h"

class CvxHTMLTableRenderer : public CvxHTMLPageRenderer, public CvxSGMLTableRenderer {
public:
    CvxHTMLTableRenderer(std::unique_ptr<CvxHTMLGenArgs> settings, ColumnRange columns);

    void BeginDocument() override;
    std::unique_ptr<CvxTextRegion> CreateRegion(VX_BAND& band) override;
    void EndDocument(std::u16string& page) override;

    void writeColumns();
    HtmlStyle styleOfTable() const;

protected:
    void layOut();
};

class CvxHTMLTableRegion : public CvxSGMLTableRegion {
public:
    CvxHTMLTableRegion(VX_INSTANCE& instance, VX_BAND& band, CvxHTMLTableRenderer& renderer)
        : CvxSGMLTableRegion(instance, band, renderer), page_(renderer) {}
    void RenderRow(int row, bool isOnce, int limit) override;

protected:
    struct Content {  // the band that is being written
        int row;
        bool isOnce;  // the band is above the rows, so its cells are headers
        std::uint32_t color;
    };
    HtmlStyle styleOfRegion(std::uint32_t& color) const;
    void writeEnd(bool isHeader) const {
        isHeader ? page_.writer().WriteHeaderCellEnd() : page_.writer().WriteCellEnd();
    }

    CvxHTMLTableRenderer& page_;

private:
    void writeCell(const TableItem& place, const TableItem& item, const Content& content);
    void writeBeside(const TableItem& item, const Content& content);
};
