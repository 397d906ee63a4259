// A document that a person works on where it stands: in a window over its object. The program may have made the window;
// texts have one of ours.
//
// It moves with its object, and its content goes into the row whenever typed text is accepted. It is over when somebody
// goes to an item, unless it refuses; a button or a click beside the items leaves it open.
#pragma once

#include "engine/documents/documents.h"
#include "engine/model/instance.h"
#include "engine/rows/rows.h"
#include "platform/windows/window.h"

struct SpokenText;  // platform/windows/spoken.h

struct PlacedDocument {
    ShownDocument shown;
    std::shared_ptr<RowSet> rows;  // null: an OLE object
    std::uint32_t generation = 0;
    RowId row = 0;
    WindowHandle window = 0;
    bool isText = false;  // ours
};

// A person wants to work on a document: in its place, in another program, or, where there is none yet, on one from a
// file. False when nothing came of it; why was told.
bool activateDocument(VX_INSTANCE& instance, const VX_GOB& object, int row);

// What a person does to open one. False: the object has none, or not for her.
bool openByPerson(VX_INSTANCE& instance, const VX_GOB& object, int row);
void openDocumentOfRow(VX_INSTANCE& instance);  // the current one; of several the next each time

WindowHandle placedDocument(VX_INSTANCE& instance);  // 0: none
void movePlacedDocument(VX_INSTANCE& instance);
void showPlacedDocument(VX_INSTANCE& instance);    // comes into view
bool acceptPlacedDocument(VX_INSTANCE& instance);  // it stays; false: it refuses
bool leavePlacedDocument(VX_INSTANCE& instance);

// Texts: a window that a person writes in, and what is written there.
WindowHandle placeText(const ShownDocument& document, std::u16string_view type, WindowHandle parent, const Rect& area);
std::optional<LargeBytes> takeText(WindowHandle window);  // nothing when it is as before
void zoomText(WindowHandle window, double zoom);
std::optional<SpokenText> spokenText(WindowHandle window);
