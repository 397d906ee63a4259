// Tables of attributes, and the schemas that are made from them.
#pragma once

#include "engine/compiler/attributes/schema.h"
#include "engine/model/object.h"

// Attributes that several kinds of objects share
extern const AttributeTable commonTable, carriedPointerTable, positionTable, accessibleTable, linkTable;
extern const AttributeTable fontTable, backgroundTable, penTable, brushTable, shapeTable, inkTable, blobTable;

// Objects
extern const AttributeTable textTable, groupBoxTable, rectangleTable, ellipseTable, roundRectangleTable, lineTable;
// No ObjectKind leads to editStyleTable. The table of columns includes it as a group without a
// prefix.
extern const AttributeTable bitmapTable, buttonTable, columnTable, editStyleTable, computeTable;
extern const AttributeTable reportTable, graphTable, crosstabTable, oleTable, tableBlobTable, inkPictureTable;

// The report and its parts
extern const AttributeTable orvexTable, bandTable, detailTable, summaryTable, groupBandTable, groupTable;
extern const AttributeTable richTextTable, documentPartTable, columnFieldTable, computeFieldTable;
extern const AttributeTable tableTable, liveTableTable, tableColumnTable;
extern const AttributeTable xmlExportTable, xmlImportTable, pdfExportTable, xhtmlExportTable;
extern const AttributeTable htmlTableTable, htmlGenTable, xhtmlGenTable, cssGenTable, xmlGenTable, xsltGenTable,
    jsGenTable;

// Covers only objects. Bands, groups and other parts of the report have no kind, so their schemas
// are requested by table.
const AttributeTable& tableOf(ObjectKind kind);
// The same schema as for tableOf(kind), but without a lock once it is known.
const Schema& schemaOf(ObjectKind kind);
const Schema& schemaOf(const AttributeTable& table);  // made when first needed

// The schema follows from the kind of the object, so the kind has to be set before.
Subject subjectOf(VX_INSTANCE& instance, VX_GOB& object);
// The owner loses its type here. It has to point to the type whose members the table names, such
// as VX_GROUP for groupTable.
Subject subjectOf(VX_INSTANCE& instance, void* owner, const AttributeTable& table);
