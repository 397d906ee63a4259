// What engine/documents stores in each report.
#pragma once

#include "engine/data/database/retrieve.h"
#include "engine/data/delegates.h"
#include "engine/data/row_key.h"
#include "engine/documents/documents.h"
#include "engine/documents/ink_picture.h"
#include "engine/rows/large_object.h"
#include "engine/rows/remembered_row.h"
#include "orvex/documents.h"
#include "platform/files/desktop.h"
#include "platform/files/private_file.h"

// The row of an open document
struct KnownRow {
    KeyedRow place;
    std::optional<LargeBytes> inDatabase;  // the version that the user has seen; see LargeObject
    bool isOutdated = false;               // another user has changed the document in the database
};

// A document that is open in another application. What is written into its file goes back to the row or the OLE object.
struct OpenDocument {
    std::optional<KnownRow> row;  // std::nullopt for an OLE object
    int number = 0;               // the column, or the number of the OLE object
    // The content that the object showed when the file was opened, or what was last read from the file.
    LargeBytes content;
    Text name;
    std::unique_ptr<PrivateFile> file;
    std::optional<OpeningFile> opening;  // tells whether an application has opened the file
};

// The document of an OLE object, filled with data of the report.
struct FilledDocument {
    LargeBytes from, filled;
    std::uint64_t rowsOrderedAt = 0;
};

struct DocumentsState final : DataDocumentsDelegate {
    explicit DocumentsState(VX_INSTANCE& instance);
    void bringBack(VX_INSTANCE& instance) override;
    void rowsWillBeRemoved(VX_INSTANCE& instance) override;
    void close();

    OleContents contents;
    std::map<int, FilledDocument> filled;            // by the numbers of the OLE objects, like `contents`
    std::optional<VX_DOCUMENT_FUNCTIONS> functions;  // set by the program
    std::vector<const VX_GOB*> beingAsked;           // their documents are being filled, or drawn by the program
    std::vector<OpenDocument> open;
    InkInWork inWork;
    std::unique_ptr<VX_OLE_CONTROL_INFO> controlInfo;  // null until controlInfoOf() is called
};
DocumentsState& documentsState(VX_INSTANCE& instance);
