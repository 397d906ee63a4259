#include "engine/edit/in_place_document.h"

#include "engine/data/data.h"
#include "engine/data/groups.h"
#include "engine/data/shown_rows.h"
#include "engine/documents/documents.h"
#include "engine/edit/state.h"
#include "engine/layout/bands.h"
#include "engine/layout/looks.h"
#include "engine/layout/objects.h"
#include "engine/model/evaluation_row.h"
#include "engine/window/awaited_documents.h"
#include "engine/window/dialogs.h"
#include "platform/files/whole_file.h"
#include "platform/text/unicode.h"

namespace {

// Returns the position of the row to which the document belongs, or -1 if the report does not show this row. An OLE
// object is the same in each row, so its row is 0.
int rowOf(VX_INSTANCE& instance, const InPlaceDocument& placed) {
    return placed.row ? placed.row->positionIn(*instance.rows.set) : 0;
}

// Whether the report still shows the rows to which the document belongs.
bool areItsRows(const VX_INSTANCE& instance, const InPlaceDocument& placed) {
    return !placed.row || placed.row->isOf(*instance.rows.set);
}

bool isStillThere(const VX_INSTANCE& instance, const InPlaceDocument& placed) {
    return !placed.row || placed.row->isKeptIn(*instance.rows.set);
}

bool isObjectOf(VX_INSTANCE& instance, const VX_GOB* object) {
    bool isThere = false;
    forEachObject(instance, [&](const VX_GOB& each) { isThere |= &each == object; });
    return isThere;
}

LargeObject heldNow(VX_INSTANCE& instance, const InPlaceDocument& placed) {
    if (const auto* ole = as<VX_GOB_OLE>(placed.shown.object)) {
        const OleContents& contents = oleContentsOf(instance);
        const auto found = contents.find(ole->binaryIndex);
        return found == contents.end() ? LargeObject() : LargeObject{found->second, {}};
    }
    const int column = blobSourceOf(placed.shown.object)->column;
    const LargeObject* object = instance.rows.set->largeObject(placed.row->id(), column);
    return object ? *object : LargeObject();
}

void goOnIn(VX_INSTANCE& instance, InPlaceDocument& placed, RowId row) {
    const int column = std::exchange(placed.before, {})->column;
    const std::shared_ptr<RowSet> rows = instance.rows.set;
    if (!row || !rows->largeObject(row, column)) return;
    placed.row = RememberedRow(rows, row);
    refreshInPlaceDocument(instance);
}

// Finds the row of the document after all rows were retrieved again. Returns false while the database is still working,
// because the row may not have arrived yet.
bool findRowAgain(VX_INSTANCE& instance) {
    const auto lost = [&]() -> InPlaceDocument* {
        InPlaceDocument* const placed = editState(instance).placed.get();
        return placed && placed->before && !areItsRows(instance, *placed) ? placed : nullptr;
    };
    if (!lost()) return true;
    if (isDatabaseWorking(ownerOfRows(instance))) return false;
    const KeyedRow row = lost()->before->row;
    row.fetchedIn(instance);
    if (InPlaceDocument* const placed = lost()) goOnIn(instance, *placed, row.in(*instance.rows.set));
    return true;
}

void drop(VX_INSTANCE& instance) {
    const std::unique_ptr<InPlaceDocument> placed = std::move(editState(instance).placed);
    if (!placed) return;
    controlInfoOf(instance).window = 0;
    const bool hadFocus = focusWindow() == placed->window;
    if (isWindow(placed->window)) destroyWindow(placed->window);
    checkPinned();
    if (hadFocus) setFocus(windowOf(instance));
    invalidateReport(instance);
}

struct Taken {
    bool isRefused = false;
    std::optional<LargeBytes> other = {};  // std::nullopt if unchanged
};
Taken take(VX_INSTANCE& instance, const InPlaceDocument& placed) {
    if (placed.isText) return {.other = takeText(placed.window)};
    Taken taken = {.isRefused = true};
    askAboutDocument(instance, placed.shown, [&](const VX_DOCUMENT_FUNCTIONS& functions, const VX_DOCUMENT& document) {
        std::int32_t size = 0;
        const void* bytes = document.bytes;
        if (functions.take) bytes = functions.take(instance.handle, &document, placed.window, &size);
        if (!bytes && functions.take) return false;
        const std::span now(static_cast<const std::byte*>(bytes), static_cast<std::size_t>(std::max(0, size)));
        const bool isSame = !functions.take || placed.shown.content.holds(now);
        taken = {.other = isSame ? std::optional<LargeBytes>() : LargeBytes(now)};
        return true;
    });
    return taken;
}

// Returns what the user has written in a document whose row was not found after all rows were retrieved again. Returns
// std::nullopt for other documents, if the window or the object is gone, or if there is nothing to save.
std::optional<LargeBytes> takeWithoutRow(VX_INSTANCE& instance) {
    const InPlaceDocument placed = *editState(instance).placed;
    if (areItsRows(instance, placed) || !isWindow(placed.window) || !isObjectOf(instance, placed.shown.object))
        return {};
    const auto taken = take(instance, placed);
    checkPinned();
    if (taken.other) return taken.other;
    return placed.isUnsaved ? std::optional(placed.shown.content) : std::nullopt;
}

void store(VX_INSTANCE& instance, const InPlaceDocument& placed, const LargeBytes& content) {
    if (const auto* ole = as<VX_GOB_OLE>(placed.shown.object)) {
        if (isObjectOf(instance, ole)) setDocument(instance, const_cast<VX_GOB_OLE&>(*ole), content);
        return;
    }
    const BlobSource* source = blobSourceOf(placed.shown.object);
    vxSetBlobItemData(instance, placed.row->id(), source->column, content);
}

Rect areaOf(VX_INSTANCE& instance, const VX_GOB& object, int row) {
    const EvaluationRow scope(instance, row);
    return vxObjectClientRect(instance, object, row);
}

// Remembers the object and the row of a document that will be opened in place. Before the document is open, the program
// is called and may change the rows. So the row is remembered by its id and not by its position.
InPlaceDocument placeFor(VX_INSTANCE& instance, const VX_GOB& object, int row) {
    InPlaceDocument place = {.shown = {.object = &object}};
    if (as<VX_GOB_OLE>(&object)) return place;
    const std::shared_ptr<RowSet> rows = instance.rows.set;
    place.row = RememberedRow(rows, row >= 0 && row < rows->count() ? rows->rows()[row] : 0);
    return place;
}

bool canPlace(VX_INSTANCE& instance) {
    const WindowHandle window = windowOf(instance);
    return window && isVisible(window) && !hasStyle(instance, styleWithoutWindow) && !instance.readOnly &&
           !instance.queryMode && !instance.print.preview;
}

// The item of this row in the current column, or in the next column that the user can edit.
Item itemIn(VX_INSTANCE& instance, int row) {
    const int line = rowsBeside(instance, row).first, stop = std::max(0, currentItem(instance).stop);
    const TabOrder order = tabOrder(instance);
    for (int tried = 0; tried < order.stops; ++tried) {
        const int next = (stop + tried) % order.stops;
        const VX_GOB_COLUMN& column = *order.columns[next];
        if (rowShownBy(instance, column, line) == row && canBeEdited(instance, column, row)) return {line, next};
    }
    return {line, -1};
}

// Makes the row of the document current, because commands such as "Delete" are meant for it from now on. Does nothing
// if documents cannot be edited in place now. Returns false if the user has to stay in another row.
bool goTo(VX_INSTANCE& instance, const TrackedRow& meant) {
    if (!canPlace(instance)) return true;
    ensureCurrentItem(instance);
    checkPinned();
    if (meant.isGone() || meant.find() == currentRow(instance)) return true;
    const bool mayGo = vxMoveEditToItem(instance, itemIn(instance, meant.find()));
    checkPinned();
    if (!mayGo || meant.isGone()) return mayGo;
    const bool isThere = rowsBeside(instance, meant.find()).first == currentItem(instance).row;
    if (!isThere) editState(instance).strayTypingAt = tickCount();  // the next keys were meant for the document
    return isThere;
}

// Opens a document in place. Returns false if that is not possible, so that the document is opened in another way.
// Returns true if the document is open. Also returns true if it should not be opened any more, for example because its
// row has gone meanwhile.
bool place(VX_INSTANCE& instance, InPlaceDocument placed, const ShownDocument& document, const Text& type) {
    const VX_GOB& object = *placed.shown.object;
    const int row = rowOf(instance, placed);
    if (!canPlace(instance) || row < 0) return false;
    placed.shown = document;
    placed.shown.object = &object;
    placed.held = heldNow(instance, placed);
    const auto* ole = as<VX_GOB_OLE>(&object);
    if (!ole && intersection(areaOf(instance, object, row), bandArea(instance, *object.band)).empty())
        showRow(instance, row);
    checkPinned();
    const WindowHandle parent = windowOf(instance);
    const Rect area = areaOf(instance, object, row);
    askAboutDocument(instance, document, [&](const VX_DOCUMENT_FUNCTIONS& functions, const VX_DOCUMENT& record) {
        if (functions.place)
            placed.window =
                functions.place(instance.handle, &record, parent, area.left, area.top, area.width(), area.height());
        return true;
    });
    // Our own window does not edit an OLE object that is filled with data, because the next data would replace what the
    // user writes.
    const bool isFilled = ole && ole->target && !ole->target->items.empty();
    if (!isWindow(placed.window) && !isFilled) {
        placed.window = placeText(document, type, parent, area);
        placed.isText = true;
    }
    checkPinned();
    const WindowHandle window = placed.window;
    if (!isWindow(window)) return false;
    const bool isFree = closeInPlaceDocument(instance);  // the program may have opened another one
    checkPinned();
    if (!isFree || !isObjectOf(instance, &object) || !isStillThere(instance, placed)) {
        destroyWindow(window);
        return true;
    }
    editState(instance).placed = std::make_unique<InPlaceDocument>(std::move(placed));
    hideEdit(instance);
    controlInfoOf(instance).window = window;
    showInPlaceDocument(instance);
    setFocus(window);
    checkPinned();
    vxNotifyHost(instance, VX_EVENT_OLE_ACTIVATED);
    checkPinned();
    vxNotifyHost(instance, VX_EVENT_OLE_SITE_ACTIVATED);
    checkPinned();
    return true;
}

// Puts a document from a file into an empty item. The user chooses the file.
bool insertDocument(VX_INSTANCE& instance, const InPlaceDocument& place) {
    if (instance.readOnly || instance.queryMode) return false;
    const std::optional<Text> file = reportDialogs().askDocument(instance);
    checkPinned();
    constexpr std::size_t largest = 128 << 20;
    const auto bytes = file ? readWholeFile(toUtf8(*file), largest) : std::nullopt;
    if (!bytes || !isObjectOf(instance, place.shown.object) || !isStillThere(instance, place)) return false;
    store(instance, place, LargeBytes(*bytes));
    checkPinned();
    invalidateReport(instance);
    return true;
}

}  // namespace

bool activateDocument(VX_INSTANCE& instance, const VX_GOB& object, int row) {
    const Operation operation(instance);
    const TrackedRow meant(instance, row);
    // First store and close the documents that are open in reports with the same rows. One of them may be the document
    // that is to be opened here.
    const bool areOthersLeft =
        allOfLiveInstances(instance.rows.set->shownBy, [](VX_INSTANCE& shows) { return closeInPlaceDocument(shows); });
    checkPinned();
    // Accepting typed text notifies the program, which may change the rows. So find the row of the document after that.
    const bool isFree =
        areOthersLeft && vxAcceptText(instance, Accept::soFar) && (as<VX_GOB_OLE>(&object) || goTo(instance, meant));
    checkPinned();
    if (!isFree || !isObjectOf(instance, &object)) return false;
    if (meant.isGone()) {
        editState(instance).strayTypingAt = tickCount();
        return false;
    }
    const InPlaceDocument wanted = placeFor(instance, object, meant.find());
    const auto openInPlace = [&](const ShownDocument& document, const Text& oleClass) {
        return place(instance, wanted, document, oleClass);
    };
    const Opened opened = openDocument(instance, object, rowOf(instance, wanted), openInPlace);
    if (opened == Opened::byProgram) awaitDocuments(instance);
    return opened == Opened::byProgram || (opened == Opened::isEmpty && insertDocument(instance, wanted));
}

bool openByPerson(VX_INSTANCE& instance, const VX_GOB& object, int row) {
    const auto* ole = as<VX_GOB_OLE>(&object);
    if (!ole && !as<VX_GOB_TABLEBLOB>(&object)) return false;
    if (instance.print.preview || (ole && ole->activation != 1)) return false;
    if (ole) vxNotifyHost(instance, VX_EVENT_OLE_ACTIVATING);
    checkPinned();
    activateDocument(instance, object, row);
    return true;
}

void openDocumentOfRow(VX_INSTANCE& instance) {
    const int row = currentRow(instance);
    if (row < 0 || row >= instance.rows.set->count()) return;
    std::vector<const VX_GOB*> documents;
    for (const auto& object : instance.detail.objects) {
        const EvaluationRow scope(instance, row);
        const auto* ole = as<VX_GOB_OLE>(object.get());
        if ((as<VX_GOB_TABLEBLOB>(object.get()) || (ole && ole->activation == 1)) && isShown(instance, *object))
            documents.push_back(object.get());
    }
    if (documents.empty()) return;
    auto& [lastRow, last] = editState(instance).openedByKey;
    const RowId id = instance.rows.set->rows()[row];
    const auto before = lastRow == id ? std::ranges::find(documents, last) : documents.end();
    const bool isLast = before == documents.end() || before + 1 == documents.end();
    lastRow = id;
    last = isLast ? documents.front() : *(before + 1);
    openByPerson(instance, *last, row);
}

WindowHandle inPlaceDocument(VX_INSTANCE& instance) {
    const EditState& state = editState(instance);
    return state.placed && isWindow(state.placed->window) ? state.placed->window : 0;
}

// Keeps the document over its object, and hides it while the object is out of view or the report is read-only. Closes
// the document in the preview, or if its row has gone. The document can refuse to be closed.
void moveInPlaceDocument(VX_INSTANCE& instance) {
    if (!findRowAgain(instance)) return;
    const InPlaceDocument* placed = editState(instance).placed.get();
    if (!placed) return;
    const VX_GOB* object = placed->shown.object;
    const int row = isWindow(placed->window) && isObjectOf(instance, object) ? rowOf(instance, *placed) : -1;
    if (row < 0 && focusWindow() == placed->window)
        editState(instance).strayTypingAt = tickCount();  // what the user still types was meant for the document
    if (row < 0 || instance.print.preview) return void(closeInPlaceDocument(instance));
    const Rect place = areaOf(instance, *object, row), band = bandArea(instance, *object->band),
               area = instance.readOnly ? Rect() : intersection(place, band);
    checkPinned();
    placed = editState(instance).placed.get();
    if (!placed) return;
    const WindowHandle window = placed->window;
    if (placed->isText) zoomText(window, vxZoomFactor(instance));
    const Rect before = windowRect(window).movedBy(toClient(windowOf(instance), {}));
    if (!area.empty() && before != area) moveWindow(window, area);
    if (isVisible(window) == area.empty()) showWindow(window, !area.empty(), false);
}

void showInPlaceDocument(VX_INSTANCE& instance) {
    struct Seen {
        int row = -1;  // -1 if there is nothing to show
        Rect area;
        // Whether to scroll vertically (isCutDown) or horizontally (isCutAcross) to show more of the document.
        bool isCutDown = false, isCutAcross = false;
    };
    const auto seen = [&]() -> Seen {
        bringViewUpToDate(instance);
        const InPlaceDocument* placed = editState(instance).placed.get();
        const VX_GOB* object = placed ? placed->shown.object : nullptr;
        const int row = object && isObjectOf(instance, object) ? rowOf(instance, *placed) : -1;
        if (row < 0) return {};
        const Rect area = areaOf(instance, *object, row), band = bandArea(instance, *object->band),
                   shown = intersection(area, band);
        const bool comesWithRow = editState(instance).placed->row.has_value();
        return {row, area, comesWithRow && shown.height() < std::min(area.height(), band.height()),
                shown.width() < std::min(area.width(), band.width())};
    };
    if (const Seen now = seen(); now.isCutDown) showRow(instance, now.row);
    checkPinned();
    if (const Seen now = seen(); now.isCutDown) showWithinRow(instance, now.row, now.area);
    checkPinned();
    if (seen().isCutAcross)
        scrollAcross(instance, ScrollTo::position, false,
                     vxGetObjectX(instance, *editState(instance).placed->shown.object));
    checkPinned();
    moveInPlaceDocument(instance);
}

void onInPlaceDocumentRowsRemoved(VX_INSTANCE& instance) {
    refreshInPlaceDocument(instance);
    InPlaceDocument* const placed = editState(instance).placed.get();
    if (!placed || !placed->row || !isStillThere(instance, *placed) || !isObjectOf(instance, placed->shown.object))
        return;
    const int column = blobSourceOf(placed->shown.object)->column;
    const RowId row = placed->row->id();
    VX_INSTANCE& owner = ownerOfRows(instance);
    const DataRows data(owner, instance);
    placed->before = {column, KeyedRow(instance.rows.set, row, keyOfDocument(owner, row, column))};
    if (const auto taken = placed->isText && isWindow(placed->window) ? takeText(placed->window) : std::nullopt) {
        placed->shown.content = *taken;
        placed->isUnsaved = true;
    } else if (userActivity() != UserActivity::acts) {
        // The text may be stored in its row, but not in the database yet. It is lost when the rows are removed. So mark
        // it as unsaved, to store it again after the row has been retrieved. Do not mark it after a click or a command
        // of the user, because the program may have meant to discard the text.
        const auto& inDatabase = placed->held.inDatabase;
        placed->isUnsaved |= inDatabase && !areSame(*inDatabase, placed->held.content);
    }
}

void refreshInPlaceDocument(VX_INSTANCE& instance) {
    InPlaceDocument* const placed = editState(instance).placed.get();
    if (!placed || !isStillThere(instance, *placed) || !isObjectOf(instance, placed->shown.object)) return;
    const LargeObject now = heldNow(instance, *placed);
    const bool isOther = !areSame(now.content, placed->held.content);
    // If the row was retrieved again before the user's text was saved in the database, the row contains the old text,
    // and the user's text has to be stored again. Do not store it again if the program has retrieved the row because of
    // a click or a command, because the user may have wanted to undo the changes.
    const auto& before = placed->held.inDatabase;
    const bool isRetrieved =
        placed->row && !instance.rows.set->original(placed->row->id(), blobSourceOf(placed->shown.object)->column);
    if (isOther && isRetrieved && before && areSame(now.content, *before) && userActivity() != UserActivity::acts)
        placed->isUnsaved = true;
    if (isOther && (!placed->isText || placed->isUnsaved || hasWritten(placed->window))) return;
    placed->held = now;
    if (!isOther) return;
    placed->shown.content = now.content;
    // If the window cannot show the new text, set a row that does not exist. The document is then closed, as if its row
    // had been deleted.
    if (!showOtherText(placed->window, now.content)) placed->row = RememberedRow();
}

bool acceptInPlaceDocument(VX_INSTANCE& instance) {
    if (!findRowAgain(instance)) return true;  // the document stays open until its row has been retrieved
    InPlaceDocument* placed = editState(instance).placed.get();
    const bool isGone = !placed || !isWindow(placed->window) || !isObjectOf(instance, placed->shown.object);
    if (isGone || !isStillThere(instance, *placed)) return true;
    InPlaceDocument asked = *placed;  // the program may close the document meanwhile
    const auto taken = take(instance, asked);
    checkPinned();
    if (taken.isRefused) return false;
    placed = editState(instance).placed.get();
    if (!placed || placed->window != asked.window || !isStillThere(instance, asked)) return true;
    if (!taken.other && !placed->isUnsaved) return true;
    placed->isUnsaved = false;
    if (taken.other) placed->shown.content = asked.shown.content = *taken.other;
    // If another user has changed the document in the database, the update must report that and not overwrite it.
    const LargeBytes before = std::exchange(placed->held.content, asked.shown.content);
    const std::optional<LargeBytes> known = placed->held.inDatabase, now = heldNow(instance, asked).inDatabase;
    if (known && now && !areSame(before, *now))
        instance.rows.set->setInDatabase(asked.row->id(), blobSourceOf(asked.shown.object)->column, known);
    store(instance, asked, asked.shown.content);
    checkPinned();
    return true;
}

bool closeInPlaceDocument(VX_INSTANCE& instance) {
    if (!findRowAgain(instance)) return false;
    if (!editState(instance).placed) return true;
    if (!acceptInPlaceDocument(instance)) {
        if (const WindowHandle window = inPlaceDocument(instance)) setFocus(window);
        return false;
    }
    if (!editState(instance).placed) return true;
    const Text name = editState(instance).placed->shown.name;
    const std::optional<LargeBytes> written = takeWithoutRow(instance);
    drop(instance);
    if (written) saveOrphanedDocument(instance, name, *written);
    return true;
}
