// Documents that are edited in place, in a window over their object. The program can provide the window. For texts we
// have one of our own.
//
// Opening a document makes its row current. The window moves with the object, and the content is stored in the row
// whenever typed text is accepted. When the user goes to another item, the document is closed. If it refuses to be
// closed, the user stays in the old item. A click on a button stores the content, but does not close the document.
//
// If the program retrieves all rows again, the document stays open in the row with the same key. If there is none, what
// is not stored yet is saved in a file, and the user is told where.
#pragma once

#include "engine/documents/documents.h"
#include "engine/model/instance.h"
#include "engine/rows/remembered_row.h"
#include "platform/windows/window.h"

struct AccessibleText;  // platform/windows/accessibility.h

struct InPlaceDocument {
    ShownDocument shown;
    // std::nullopt for an OLE object. RememberedRow() if the document has to be closed.
    std::optional<RememberedRow> row;
    LargeObject held;  // the content of the row when the window last showed or stored it
    WindowHandle window = 0;
    bool isText = false;     // The document is a text, in a window of our own.
    bool isUnsaved = false;  // what was last taken from the window is not in the row yet
    struct Before {
        int column = 0;
        KeyedRow row;
    };
    // The row of the document when all rows were removed. It is used to find the row again if the rows are retrieved
    // again.
    std::optional<Before> before;
};

// Opens a document for the user. An empty item is opened with its template, or as a new document. If neither is
// possible, the user can choose a file for it, unless the report is read-only or in query mode. Returns whether the
// document was opened or inserted, or an application of the desktop was asked to open it. If there was a problem with
// the document, the user has been told.
bool activateDocument(VX_INSTANCE& instance, const VX_GOB& object, int row);

// Opens the document of an object. Call when the user double-clicks the object or presses F2. Does nothing and returns
// false in the preview, and for objects whose documents the user cannot open.
bool openByPerson(VX_INSTANCE& instance, const VX_GOB& object, int row);
// Opens the document of the current row. If there are several, opens the next one each time.
void openDocumentOfRow(VX_INSTANCE& instance);

WindowHandle inPlaceDocument(VX_INSTANCE& instance);  // 0 if there is none
void moveInPlaceDocument(VX_INSTANCE& instance);
void onInPlaceDocumentRowsRemoved(VX_INSTANCE& instance);  // call before all rows are removed
// Call when the row or the OLE object may contain another text. If the document is open in our own text window, the new
// text is shown there, unless the user has changed the text in the window and the changes are not in the row yet. If
// the window cannot show the new text, the document will be closed.
void refreshInPlaceDocument(VX_INSTANCE& instance);
void showInPlaceDocument(VX_INSTANCE& instance);    // scrolls to the document
bool acceptInPlaceDocument(VX_INSTANCE& instance);  // stores the content; false if the document refuses
bool closeInPlaceDocument(VX_INSTANCE& instance);

// Text documents: the window in which the user writes, and what is in it
WindowHandle placeText(const ShownDocument& document, std::u16string_view type, WindowHandle parent, const Rect& area);
std::optional<LargeBytes> takeText(WindowHandle window);  // std::nullopt if unchanged
// Whether the user has changed the text since the last takeText().
bool hasWritten(WindowHandle window);
// Shows another text, with the caret at its end. Returns false if it cannot be edited here.
bool showOtherText(WindowHandle window, const LargeBytes& content);
void zoomText(WindowHandle window, double zoom);
std::optional<AccessibleText> accessibleText(WindowHandle window);
