// Documents in reports. A table blob is an object that shows the documents of a column, one in each row. An OLE object
// contains a document of its own.
//
// An item contains the bytes of a file, from which the type of the document is recognised. The program (which uses this
// library) can draw, open and fill documents itself. Otherwise the report draws pictures and texts, and shows other
// documents as icons. The user can edit simple texts in place. Other documents are opened in an application of the
// desktop, unless they could be run as programs.
#pragma once

#include "engine/data/row_key.h"
#include "engine/model/embedded.h"
#include "engine/rows/large_object.h"
#include "orvex/documents.h"
#include "platform/draw/bitmap.h"

#include <functional>
#include <map>
#include <optional>

// The document that an object shows for the evaluation row (engine/model/evaluation_row.h).
struct ShownDocument {
    const VX_GOB* object = nullptr;
    int row = -1;  // -1 for an OLE object
    LargeBytes content;
    Text name;
    bool isNote = false;  // the definition says that it is a plain text
};
ShownDocument documentShownBy(VX_INSTANCE& instance, const VX_GOB& object);

// Calls the program to draw a document. Returns std::nullopt if the report has to draw it itself.
std::optional<Bitmap> drawnByProgram(VX_INSTANCE& instance, const ShownDocument& document, Size size);

// The result of openDocument().
enum class Opened : std::uint8_t {
    // The program or the report has opened the document, or an application of the desktop was asked to open it. There
    // may be no such application (see opening.h).
    byProgram,
    failed,
    isEmpty,  // the item is empty and no template was found, so there is nothing to open yet
};
// Opens a document in place. This is up to engine/edit, which knows the window. `oleClass` says what kind of document
// an empty item should become.
using OpenInPlace = std::function<bool(const ShownDocument& document, const Text& oleClass)>;
// Opens a document for the user: by the program, in place, or in an application of the desktop. An empty item begins
// with the template of its definition. If there is a problem with the document, the user is told. Returns
// Opened::failed for nested reports.
Opened openDocument(VX_INSTANCE& instance, const VX_GOB& object, int row, const OpenInPlace& openInPlace);

// Replaces the document of an OLE object. Null removes it. An object that has a document also has a number, by which
// the document is stored.
void setDocument(VX_INSTANCE& instance, VX_GOB_OLE& object, LargeBytes content);

bool areSame(const LargeBytes& a, const LargeBytes& b);  // whether the bytes are equal, even in two separate copies

// Stores what other applications have written into open documents. Call before rows are saved, printed or exported, and
// when the user comes back to the window. If the row of a changed document has gone, the document stays in its file,
// and the user is told where.
void syncOpenDocuments(VX_INSTANCE& instance);

// The key by which the row of a document is found after all rows were retrieved again. It consists of the key columns
// of the report, and of those by which the document is found in the database.
RowKey keyOfDocument(VX_INSTANCE& owner, RowId row, int column);
// Call for a document whose row has gone. Writes the document to a file, and tells the user where the file is. If that
// fails, shows up to 2000 characters of the text in the document.
void saveOrphanedDocument(VX_INSTANCE& instance, const Text& name, const LargeBytes& content);

// Call before a report is closed. Documents that seem to be open in other applications, or whose changes were not
// stored, stay as files, and the user is told where. Returns their number.
int leaveDocuments(VX_INSTANCE& instance);

// The contents of OLE objects, by the number that each has in the definition. They are stored and copied with the
// report.
using OleContents = std::map<int, LargeBytes>;
OleContents& oleContentsOf(VX_INSTANCE& instance);

// Forgets the documents of OLE objects that were filled with data. Call when the data are out of date.
void forgetFilledDocuments(VX_INSTANCE& instance);

// Sets the functions by which the program draws, opens and fills documents. Null removes them.
void useDocumentFunctions(VX_INSTANCE& instance, const VX_DOCUMENT_FUNCTIONS* functions);

// What the program can find out about the document that is being edited in place. knownControlInfo() returns null until
// controlInfoOf() has been called.
VX_OLE_CONTROL_INFO* knownControlInfo(VX_INSTANCE& instance);
VX_OLE_CONTROL_INFO& controlInfoOf(VX_INSTANCE& instance);

// Calls `ask` with a document and the functions of the program, and returns the result. Each of these functions can be
// null.
using AskProgram = std::function<bool(const VX_DOCUMENT_FUNCTIONS& functions, const VX_DOCUMENT& document)>;
bool askAboutDocument(VX_INSTANCE& instance, const ShownDocument& document, const AskProgram& ask);
