// Objects with content of their own: nested reports, charts, crosstabs, documents and drawings.
#pragma once

#include "engine/model/column_object.h"
#include "engine/model/object.h"

struct VX_GOB_REPORT : GobOfKind<VX_GOB_REPORT, ObjectKind::report> {
    Text dataObject, criteria;
    std::vector<Attr> arguments;
    bool hasArguments = false;  // also true for an empty list
    bool newPage = false, trailFooter = false;
};

// A text of a chart: its title, legend, labels or values.
struct GraphTextAttrs {
    Attr backColor, alignment, autosize, displayExpression, format, textColor;
    VX_FONT_ATTRS font;
};

struct VX_GRAPH_AXIS {
    Attr data;  // the expressions for the series, categories or values of the chart
    Attr autoscale, displayEveryNLabels, dropLines, frame, label, majorDivisions, majorGridline, majorTic;
    Attr maximumValue, minimumValue, maximumDate, minimumDate, minorDivisions, minorGridline, minorTic;
    Attr originLine, primaryLine, roundTo, roundToUnit, scaleType, scaleValue, secondaryLine, shadeBackEdge, sort;
    GraphTextAttrs values, labels;
};

struct VX_GOB_GRAPH : GobOfKind<VX_GOB_GRAPH, ObjectKind::graph> {
    Attr graphType, title, backColor, color, depth, elevation, legend, overlapPercent, perspective, rotation;
    Attr shadeColor, spacing, plotNullData;
    GraphTextAttrs titleText, pieText, legendText;
    VX_GRAPH_AXIS category, series, values;
    int range = 0;
};

struct VX_GOB_CROSSTAB : GobOfKind<VX_GOB_CROSSTAB, ObjectKind::crosstab> {
    Attr columns, rows, values;  // lists of expressions
    Text sourceNames;
    bool crosstabOnly = false;
    // Whether the columns of the crosstab are made from the values that the expressions in `columns` have in the rows.
    bool isDynamic = false;
};

struct VX_GOB_OLE : GobOfKind<VX_GOB_OLE, ObjectKind::ole> {
    Attr groupBy, target;
    Text clientName;
    int type = 0, range = 0, binaryIndex = 0, activation = 0, displayType = 0, contentsAllowed = 0, linkOptions = 0;
};

// Where the database stores the content of an object: in a column of large objects, which is read row by row.
struct BlobSource {
    int column = 0;
    Text table, keyClause;
    Attr fileTemplate;
};

struct VX_GOB_TABLEBLOB : GobOfKind<VX_GOB_TABLEBLOB, ObjectKind::tableBlob> {
    BlobSource source;
    Attr clientName, oleClass;
};

struct VX_GOB_INKPIC : GobOfKind<VX_GOB_INKPIC, ObjectKind::inkPicture> {
    BlobSource source;
    Attr backImage;
    bool enabled = false, autoErase = false, dynamicRendering = false, highContrastInk = false, inkEnabled = false;
    int backColor = 0, collectionMode = 0, editMode = 0, eraserMode = 0, eraserWidth = 0, marginX = 0, marginY = 0;
    int pictureSizeMode = 0;
    InkSettings ink;
};

// Returns where the database stores the content of an object. Null for kinds other than `tableBlob` and `inkPicture`.
inline BlobSource* blobSourceOf(VX_GOB* object) {
    if (auto* document = as<VX_GOB_TABLEBLOB>(object)) return &document->source;
    auto* drawing = as<VX_GOB_INKPIC>(object);
    return drawing ? &drawing->source : nullptr;
}
inline const BlobSource* blobSourceOf(const VX_GOB* object) { return blobSourceOf(const_cast<VX_GOB*>(object)); }
