// What the documents room keeps with a report.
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

// The row of a document
struct KnownRow {
    KeyedRow place;
    std::optional<LargeBytes> inDatabase;  // the document there, as far as whoever writes it knows: see LargeObject
    bool isOutdated = false;               // since the row was read again it is another one
};

// A document that another program has open. Its file comes back into the row, or into the content of an OLE object.
struct OpenDocument {
    std::optional<KnownRow> row;  // none: an OLE object
    int number = 0;               // the column, or the number of the OLE object
    LargeBytes content;           // of the item, which the file began with or gave to it
    Text name;
    std::unique_ptr<PrivateFile> file;
    std::optional<OpeningFile> opening;  // until it is known whether there is a program for it
};

// An OLE object with the data of the report in it.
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
    std::map<int, FilledDocument> filled;            // by the same numbers
    std::optional<VX_DOCUMENT_FUNCTIONS> functions;  // of the program
    std::vector<const VX_GOB*> beingAsked;           // objects whose document the program fills or draws just now
    std::vector<OpenDocument> open;
    InkInWork inWork;
    std::unique_ptr<VX_OLE_CONTROL_INFO> controlInfo;  // null until there is something to tell
};
DocumentsState& documentsState(VX_INSTANCE& instance);
