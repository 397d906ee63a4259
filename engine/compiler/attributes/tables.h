// The tables of all kinds, and the schemas made from them.
#pragma once

#include "engine/compiler/attributes/schema.h"
#include "engine/model/object.h"

// Shared by several kinds
extern const Table commonTable, carriedPointerTable, positionTable, accessibleTable, linkTable;
extern const Table fontTable, backgroundTable, penTable, brushTable, shapeTable, inkTable, blobTable;

// Objects
extern const Table textTable, groupBoxTable, rectangleTable, ellipseTable, roundRectangleTable, lineTable;
extern const Table bitmapTable, buttonTable, columnTable, editStyleTable, computeTable;
extern const Table reportTable, graphTable, crosstabTable, oleTable, tableBlobTable, inkPictureTable;

// The report and its parts
extern const Table orvexTable, bandTable, detailTable, summaryTable, groupBandTable, groupTable;
extern const Table richTextTable, documentPartTable, columnFieldTable, computeFieldTable;
extern const Table tableTable, liveTableTable, tableColumnTable;
extern const Table xmlExportTable, xmlImportTable, pdfExportTable, xhtmlExportTable;
extern const Table htmlTableTable, htmlGenTable, xhtmlGenTable, cssGenTable, xmlGenTable, xsltGenTable, jsGenTable;

const Table& tableOf(ObjectKind kind);
const Schema& schemaOf(ObjectKind kind);
const Schema& schemaOf(const Table& table);  // made when first asked for

Subject subjectOf(VX_INSTANCE& instance, VX_GOB& object);
Subject subjectOf(VX_INSTANCE& instance, void* owner, const Table& table);
