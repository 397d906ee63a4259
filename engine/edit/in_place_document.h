// A document that a person works on where it stands: in a window over its object. The program may have made the window;
// texts have one of ours.
//
// Whoever opens it goes to its row. It moves with its object, and its content goes into the row whenever typed text is
// accepted. It is over when somebody goes to an item, unless it refuses; a button or a click beside the items leaves it
// open. So does a program that reads the rows again: it goes on in the row with the same key. Without one, what was
// written stays in a file, and people are told.
#pragma once

#include "engine/documents/documents.h"
#include "engine/model/instance.h"
#include "engine/rows/remembered_row.h"
#include "platform/windows/window.h"

struct AccessibleText;  // platform/windows/accessibility.h

struct InPlaceDocument {
    ShownDocument shown;
    std::optional<RememberedRow> row;  // none: an OLE object
    LargeObject held;                  // by its row, as far as the person knows
    WindowHandle window = 0;
    bool isText = false;     // ours
    bool isUnsaved = false;  // the row lacks what was taken last
    struct Before {
        int column = 0;
        KeyedRow row;
    };
    std::optional<Before> before;  // its row, when all of them went: they may be read again
};

// A person wants to work on a document: in its place, in another program, or, where there is none yet, on one from a
// file. False when nothing came of it; why was told.
bool activateDocument(VX_INSTANCE& instance, const VX_GOB& object, int row);

// What a person does to open one. False: the object has none, or not for her.
bool openByPerson(VX_INSTANCE& instance, const VX_GOB& object, int row);
void openDocumentOfRow(VX_INSTANCE& instance);  // the current one; of several the next each time

WindowHandle inPlaceDocument(VX_INSTANCE& instance);  // 0: none
void moveInPlaceDocument(VX_INSTANCE& instance);
void onInPlaceDocumentRowsRemoved(VX_INSTANCE& instance);  // all of them
// Its row, or the OLE object, may hold another text by now. That is shown, unless she has written since hers was taken.
void refreshInPlaceDocument(VX_INSTANCE& instance);
void showInPlaceDocument(VX_INSTANCE& instance);    // comes into view
bool acceptInPlaceDocument(VX_INSTANCE& instance);  // it stays; false: it refuses
bool closeInPlaceDocument(VX_INSTANCE& instance);

// Texts: a window that a person writes in, and what is written there.
WindowHandle placeText(const ShownDocument& document, std::u16string_view type, WindowHandle parent, const Rect& area);
std::optional<LargeBytes> takeText(WindowHandle window);  // nothing when it is as before
bool hasWritten(WindowHandle window);                     // since then
// With the cursor behind it. False: nobody can write in that one.
bool showOtherText(WindowHandle window, const LargeBytes& content);
void zoomText(WindowHandle window, double zoom);
std::optional<AccessibleText> accessibleText(WindowHandle window);
