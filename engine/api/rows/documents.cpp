// Exported functions for documents and drawings.
#include "orvex/documents.h"

#include "engine/api/functions.h"
#include "engine/data/data.h"
#include "engine/data/nest.h"
#include "engine/data/target.h"
#include "engine/documents/documents.h"
#include "engine/documents/opening.h"
#include "engine/edit/in_place_document.h"
#include "engine/model/column_types.h"
#include "engine/model/names.h"
#include "engine/notify/notify.h"
#include "engine/props/names.h"
#include "engine/rows/rows.h"
#include "engine/window/window.h"
#include "platform/text/unicode.h"
#include "platform/windows/queue.h"

#include <algorithm>
#include <cstring>

namespace {

// Finds an item in a column of large objects, and runs the work on it.
template <class Result, class Work>
Result onItem(VX_INSTANCE& addressed, Target::Rows whose, int row, int column, int buffer, Work work) {
    return onData(addressed, whose, Result(Status::badArgument), [&](VX_INSTANCE& instance) -> Result {
        // Must come before the cast to RowBuffer, which would accept any number.
        if (!isBuffer(buffer)) return Status::badArgument;
        if (buffer == 0) bringPlacesUpToDate(instance);
        const auto rows = instance.rows.set->rows(static_cast<RowBuffer>(buffer));
        // Rows count from 1, so row 1 is rows[0]. Testing for less than 1 first keeps a negative
        // row from turning into a huge unsigned number.
        if (row < 1 || static_cast<std::size_t>(row) > rows.size()) return Status::badRow;
        if (!instance.table->hasColumn(column)) return Status::badColumn;
        if (!isLargeObject(instance.table->column(column).type)) return Status::wrongType;
        return work(instance, rows[row - 1]);
    });
}

// Returns the full size of the content, not the number of bytes copied. With 300 bytes of content
// and room for 100, it copies 100 and returns 300. A program can thus ask with size 0 first and
// then provide enough memory. The content is not read for such a question.
int give(const LargeBytes& content, void* bytes, int size) {
    if (size > 0) {
        const std::vector<std::byte> all = content.read();
        std::copy_n(all.begin(), std::min(all.size(), static_cast<std::size_t>(size)), static_cast<std::byte*>(bytes));
    }
    return static_cast<int>(content.size());
}

// A null pointer gives empty LargeBytes whatever the size says. The size must not be negative,
// because the cast would make it huge; both callers check that first.
LargeBytes taken(const void* bytes, int size) {
    const std::span content(static_cast<const std::byte*>(bytes), static_cast<std::size_t>(size));
    return bytes ? LargeBytes(content) : LargeBytes();
}

Expected<int> getBytes(VX_INSTANCE& addressed, int row, int column, void* bytes, int size, int buffer) {
    // Null memory is allowed only with size 0, which is how a program asks for the size alone.
    if (size < 0 || (!bytes && size > 0)) return Status::badArgument;
    return onItem<Expected<int>>(addressed, Target::Rows::own, row, column, buffer,
                                 [&](VX_INSTANCE& instance, RowId id) -> Expected<int> {
                                     const LargeObject* object = instance.rows.set->largeObject(id, column);
                                     // An item without an object and an object without content get
                                     // the same answer, so a program can tell both from content of
                                     // size 0.
                                     if (!object || !object->content.given()) return Status::isNull;
                                     return give(object->content, bytes, size);
                                 });
}

Status setBytes(VX_INSTANCE& addressed, int row, int column, const void* bytes, int size) {
    if (size < 0) return Status::badArgument;
    // Always writes to buffer 0, so the row is a position in that buffer, looked up after its
    // places are brought up to date.
    return onItem<Status>(addressed, Target::Rows::ofOwner, row, column, 0, [&](VX_INSTANCE& instance, RowId id) {
        vxSetBlobItemData(instance, id, column, taken(bytes, size));
        return Status::ok;
    });
}

// OLE objects

VX_GOB_OLE* oleObjectCalled(VX_INSTANCE& instance, const char16_t* name) {
    // The name is put into lower case before the search, so programs may write it in any case. The
    // result can be null, and both callers check for it.
    return as<VX_GOB_OLE>(objectNamed(instance, lowerCase(Text(name))));
}

Expected<int> getObjectBytes(VX_INSTANCE& instance, const char16_t* name, void* bytes, int size) {
    const VX_GOB_OLE* object = oleObjectCalled(instance, name);
    if (!object || size < 0 || (!bytes && size > 0)) return Status::badArgument;
    const OleContents& contents = oleContentsOf(instance);
    const auto found = contents.find(object->binaryIndex);
    // The status is wrapped by hand because both branches of the conditional need a common type.
    return found == contents.end() ? Expected<int>(Status::isNull) : give(found->second, bytes, size);
}

Status setObjectBytes(VX_INSTANCE& instance, const char16_t* name, const void* bytes, int size) {
    VX_GOB_OLE* object = oleObjectCalled(instance, name);
    if (!object || size < 0) return Status::badArgument;
    // The new content must be in place before the next two steps, so that the refreshed document
    // and the repainted report do not show the old one.
    setDocument(instance, *object, taken(bytes, size));
    refreshInPlaceDocument(instance);
    invalidateReport(outermost(instance));
    return Status::ok;
}

// Opening documents, and filling them

Status activateItem(VX_INSTANCE& addressed, int row, int column, int) {
    return onData(addressed, Target::Rows::own, Status::badArgument, [&](VX_INSTANCE& instance) {
        // The row is checked here and not by onItem, because this function looks for the object
        // that shows the column and needs no row id.
        if (row < 1 || row > instance.rows.set->count()) return Status::badRow;
        if (!instance.table->hasColumn(column)) return Status::badColumn;
        const VX_GOB* shownBy = nullptr;
        forEachObject(instance, [&](const VX_GOB& object) {
            // Prefers the first tableBlob object that shows the column. Until one is found, each
            // other object showing the column replaces the one before. If a text object and then
            // two tableBlob objects show column 4, the text is taken first, the first tableBlob
            // replaces it, and the second is passed over.
            const bool isFirst = !shownBy || shownBy->kind != ObjectKind::tableBlob;
            if (isFirst && columnShownBy(object) == column) shownBy = &object;
        });
        if (!shownBy) return Status::badArgument;
        // An object of another kind remains only if no tableBlob shows the column. That gives
        // badColumn, while a column shown by no object gives badArgument.
        if (shownBy->kind != ObjectKind::tableBlob) return Status::badColumn;
        // Rows count from 1 for the program and from 0 for activateDocument.
        if (!activateDocument(instance, *shownBy, row - 1)) return Status::badArgument;
        // Waits no longer than this for the application that opens the document. After that, the document counts as
        // opened.
        constexpr std::chrono::seconds longest{2};
        return tellUnopenedDocuments(instance, longest) ? Status::badArgument : Status::ok;
    });
}

Status useFunctions(VX_INSTANCE& instance, const VX_DOCUMENT_FUNCTIONS* functions) {
    useDocumentFunctions(instance, functions);
    invalidateReport(outermost(instance));
    return Status::ok;
}

int fillAgain(VX_INSTANCE& instance, int) {
    // Forgetting comes before the repaint is requested, so that painting cannot fall back on
    // documents filled earlier.
    forgetFilledDocuments(instance);
    invalidateReport(outermost(instance));
    return 0;
}

// The document that the user is editing within the report

int focusPlaced(VX_INSTANCE& instance, int activate) {
    const WindowHandle window = inPlaceDocument(instance);
    // A nonzero value gives the focus to the document's window, and 0 gives it back to the report.
    // If no document is being edited, the focus stays where it is and the result is 0.
    if (window) setFocus(activate ? window : windowOf(instance));
    return window != 0;
}

// Closing is tried only if a document is open. The result is 1 only if it was open and the closing
// succeeded.
int leavePlaced(VX_INSTANCE& instance, int, int) { return inPlaceDocument(instance) && closeInPlaceDocument(instance); }

int resizePlaced(VX_INSTANCE& instance) {
    moveInPlaceDocument(instance);
    return inPlaceDocument(instance) != 0;
}

intptr_t askValue(VX_INSTANCE& instance) {
    // The value is read from the control info after the notification returns, so the host has to
    // store its answer there while it handles the event.
    vxNotifyHost(instance, VX_EVENT_OLE_VALUE_WANTED);
    checkPinned();
    return controlInfoOf(instance).asked;
}

int giveValue(VX_INSTANCE& instance, intptr_t value) {
    // Stored before the host is notified, so that the host finds the new value when it handles the
    // event. The order is the reverse of askValue, where the host supplies the value.
    controlInfoOf(instance).given = value;
    vxNotifyHost(instance, VX_EVENT_OLE_VALUE_GIVEN);
    return 1;
}

}  // namespace

ORVEX_FUNCTION(int, vxGetItemBytes, Status::badArgument, getBytes,
               (int row, int column, void* bytes, int size, int buffer), (row, column, bytes, size, buffer))
ORVEX_FUNCTION(int, vxSetItemBytes, Status::badArgument, setBytes, (int row, int column, const void* bytes, int size),
               (row, column, bytes, size))
ORVEX_FUNCTION(int, vxGetObjectBytes, Status::badArgument, getObjectBytes,
               (const char16_t* object, void* bytes, int size), (object, bytes, size))
ORVEX_FUNCTION(int, vxSetObjectBytes, Status::badArgument, setObjectBytes,
               (const char16_t* object, const void* bytes, int size), (object, bytes, size))
ORVEX_FUNCTION(int, vxOleActivateItem, 0, activateItem, (int row, int column, int verb), (row, column, verb))
ORVEX_FUNCTION(int, vxSetDocumentFunctions, Status::badArgument, useFunctions, (const VX_DOCUMENT_FUNCTIONS* functions),
               (functions))
ORVEX_FUNCTION(int, vxLeaveDocuments, 0, leaveDocuments, (), ())
ORVEX_FUNCTION(VX_OLE_CONTROL_INFO*, vxOleGetControlInfo, nullptr, knownControlInfo, (), ())
ORVEX_FUNCTION(int, vxOleIPactivate, 0, focusPlaced, (int activate), (activate))
ORVEX_FUNCTION(int, vxOleDeactivate, 0, leavePlaced, (int retry, int value), (retry, value))
ORVEX_FUNCTION(int, vxOleIPResize, 0, resizePlaced, (), ())
ORVEX_FUNCTION(intptr_t, vxOleAskValue, 0, askValue, (), ())
ORVEX_FUNCTION(int, vxOleGiveValue, 0, giveValue, (intptr_t value), (value))
ORVEX_FUNCTION(int, vxOleReset, 0, fillAgain, (int release), (release))
