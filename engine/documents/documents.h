// Documents in reports: those in the column that a table blob shows, one in each row, and those of OLE objects.
//
// An item contains the bytes of a file, and these determine the type of the document. The program (which uses this
// library) can draw, open and fill documents itself. Otherwise pictures are drawn, other documents are shown as icons,
// and the applications of the desktop open them.
#pragma once

#include "engine/data/row_key.h"
#include "engine/model/embedded.h"
#include "engine/rows/large_object.h"
#include "orvex/documents.h"
#include "platform/draw/bitmap.h"

#include <functional>
#include <map>
#include <optional>

// The document that an object shows in the evaluation row.
struct ShownDocument {
    const VX_GOB* object = nullptr;
    int row = -1;  // -1: the same in all rows
    LargeBytes content;
    Text name;
    bool isNote = false;  // the definition says that it is a plain text
};
ShownDocument documentShownBy(VX_INSTANCE& instance, const VX_GOB& object);

// Has the program draw a document. Returns std::nullopt if the program leaves that to the report.
std::optional<Bitmap> drawnByProgram(VX_INSTANCE& instance, const ShownDocument& document, Size size);

// Opens a document for the user: by the program, in place, or in an application of the desktop. An empty item begins
// with the template of its definition. If this fails, the user is told why.
enum class Opened : std::uint8_t {
    byProgram,
    failed,
    isEmpty,  // the item is empty, so there is nothing to open yet
};
// Opens a document in place. This is up to engine/edit, which knows the window. `oleClass` says what kind of document
// an empty item should become.
using OpenInPlace = std::function<bool(const ShownDocument& document, const Text& oleClass)>;
Opened openDocument(VX_INSTANCE& instance, const VX_GOB& object, int row, const OpenInPlace& openInPlace);

// Replaces the document of an OLE object. Null removes it. An object that has a document also has a number, by which
// the document is stored.
void setDocument(VX_INSTANCE& instance, VX_GOB_OLE& object, LargeBytes content);

bool areSame(const LargeBytes& a, const LargeBytes& b);  // compares the bytes, if they are not the same copy

// Stores what other applications have written into open documents. Call before rows are saved, printed or exported, and
// when the user comes back to the window. If the row of a document has gone, the document stays in its file, and the
// user is told where.
void syncOpenDocuments(VX_INSTANCE& instance);

// For documents that are edited outside their row. keyOfDocument() makes the key by which the row is found after all
// rows were retrieved again: the key columns of the report, and those by which the document is found in the database.
// saveOrphanedDocument() is for a document whose row has gone. It saves the document in a file and tells the user
// where. If that fails, it shows the text.
RowKey keyOfDocument(VX_INSTANCE& owner, RowId row, int column);
void saveOrphanedDocument(VX_INSTANCE& instance, const Text& name, const LargeBytes& content);

// Call before a report is closed. Documents that are still open in other applications stay as files, and the user is
// told where. Returns their number.
int leaveDocuments(VX_INSTANCE& instance);

// The contents of OLE objects, by the number that each has in the definition. They are stored and copied with the
// report.
using OleContents = std::map<int, LargeBytes>;
OleContents& oleContentsOf(VX_INSTANCE& instance);

// Forgets OLE objects that were filled with data. Call when the data are out of date.
void forgetFilledDocuments(VX_INSTANCE& instance);

// Sets the functions by which the program draws, opens and fills documents. Null removes them.
void useDocumentFunctions(VX_INSTANCE& instance, const VX_DOCUMENT_FUNCTIONS* functions);

// What the program can find out about the document that is being edited in place. knownControlInfo() returns null if
// there has never been one.
VX_OLE_CONTROL_INFO* knownControlInfo(VX_INSTANCE& instance);
VX_OLE_CONTROL_INFO& controlInfoOf(VX_INSTANCE& instance);

// Calls further functions of the program for a document. All of them may be null. Returns what `ask` returns.
using AskProgram = std::function<bool(const VX_DOCUMENT_FUNCTIONS& functions, const VX_DOCUMENT& document)>;
bool askAboutDocument(VX_INSTANCE& instance, const ShownDocument& document, const AskProgram& ask);
