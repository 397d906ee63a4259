// Documents in reports: one in each row where a table blob shows a column, and those of OLE objects.
//
// An item holds the document's own bytes, as its program writes the file, and its type is told from them. The program
// that uses the library may draw, open and fill documents itself; else pictures are drawn, all others have an icon, and
// the desktop's own programs open them.
#pragma once

#include "engine/data/row_key.h"
#include "engine/model/embedded.h"
#include "engine/rows/large_object.h"
#include "orvex/documents.h"
#include "platform/draw/bitmap.h"

#include <functional>
#include <map>
#include <optional>

// What an object shows in the evaluation row.
struct ShownDocument {
    const VX_GOB* object = nullptr;
    int row = -1;  // -1: the same in all rows
    LargeBytes content;
    Text name;
    bool isNote = false;  // its definition wants plain texts
};
ShownDocument documentShownBy(VX_INSTANCE& instance, const VX_GOB& object);

// Nothing when the program leaves the drawing to the report.
std::optional<Bitmap> drawnByProgram(VX_INSTANCE& instance, const ShownDocument& document, Size size);

// For a person who wants to work on it: by the program that uses the library, or by one of the desktop. An empty item
// begins with the template of its definition. Why nothing opens was told.
enum class Opened : std::uint8_t {
    byProgram,
    failed,
    isEmpty,  // so there is nothing to open yet
};
// In its place it is opened by whoever knows the window. The class is what an empty item wants to become.
using OpenInPlace = std::function<bool(const ShownDocument& document, const Text& oleClass)>;
Opened openDocument(VX_INSTANCE& instance, const VX_GOB& object, int row, const OpenInPlace& openInPlace);

// Another document. Nothing takes it away. Each OLE object that gets one has a number by which it is stored.
void setDocument(VX_INSTANCE& instance, VX_GOB_OLE& object, LargeBytes content);

bool areSame(const LargeBytes& a, const LargeBytes& b);  // whatever copies they are

// Takes over what other programs changed meanwhile. Asked before rows go anywhere, and when the person comes back.
// What cannot go back stays in its file, and the person is told where.
void syncOpenDocuments(VX_INSTANCE& instance);

// For whoever writes a document elsewhere: its row can be found again when all were read anew, by the keys of the
// report and whatever else tells where the document lies. What has no row any more stays in a file, and the person is
// told where; or what it was, where no file can be written.
RowKey keyOfDocument(VX_INSTANCE& owner, RowId row, int column);
void saveOrphanedDocument(VX_INSTANCE& instance, const Text& name, const LargeBytes& content);

// Before a report closes: the documents that other programs still have open stay as files, and the person is told
// where. The answer is how many.
int leaveDocuments(VX_INSTANCE& instance);

// The contents of OLE objects, by the number that the definition gives to each. They go wherever their report goes.
using OleContents = std::map<int, LargeBytes>;
OleContents& oleContentsOf(VX_INSTANCE& instance);

// The data in OLE objects are old.
void forgetFilledDocuments(VX_INSTANCE& instance);

// The program draws, opens and fills documents from now on; null: it no longer does.
void useDocumentFunctions(VX_INSTANCE& instance, const VX_DOCUMENT_FUNCTIONS* functions);

// What the program knows of the document that a person works on in its place; null until there is something to tell.
VX_OLE_CONTROL_INFO* knownControlInfo(VX_INSTANCE& instance);
VX_OLE_CONTROL_INFO& controlInfoOf(VX_INSTANCE& instance);

// For what else the program does with a document; all its functions may be null. Answers what was answered.
using AskProgram = std::function<bool(const VX_DOCUMENT_FUNCTIONS& functions, const VX_DOCUMENT& document)>;
bool askAboutDocument(VX_INSTANCE& instance, const ShownDocument& document, const AskProgram& ask);
