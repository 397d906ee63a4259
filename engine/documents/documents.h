// Documents in reports: one in each row where a table blob shows a column, and those of OLE objects.
//
// An item holds the document's own bytes, as its program writes the file, and its type is told from them. The program
// that uses the library may draw, open and fill documents itself; else pictures are drawn, all others have an icon, and
// the desktop's own programs open them.
#pragma once

#include "engine/model/embedded.h"
#include "engine/rows/large_object.h"
#include "platform/draw/bitmap.h"

#include <optional>

// What an object shows in the evaluation row.
struct ShownDocument {
    const VX_GOB* object = nullptr;
    int row = -1;  // -1: the same in all rows
    LargeBytes content;
    Text name;
};
ShownDocument documentShownBy(VX_INSTANCE& instance, const VX_GOB& object);

// Nothing when the program leaves the drawing to the report.
std::optional<Bitmap> drawnByProgram(VX_INSTANCE& instance, const ShownDocument& document, Size size);

// For a person who wants to work on it. An empty item begins with the template of its definition. False when nothing
// opens it.
bool openDocument(VX_INSTANCE& instance, const VX_GOB& object, int row);

// Takes over what other programs changed meanwhile. Asked before rows go anywhere, and when the person comes back.
void bringDocumentsBack(VX_INSTANCE& instance);

// The data in OLE objects are old.
void forgetFilledDocuments(VX_INSTANCE& instance);
