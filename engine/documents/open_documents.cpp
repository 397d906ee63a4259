#include "engine/documents/open_documents.h"

#include "engine/data/data.h"
#include "engine/data/database/connection.h"
#include "engine/data/delegates.h"
#include "engine/data/query/query_mode.h"
#include "engine/documents/opening.h"
#include "engine/documents/state.h"
#include "engine/documents/text_document.h"
#include "engine/expr/key_clause.h"
#include "engine/messages/messages.h"
#include "platform/files/desktop.h"
#include "platform/files/document_template.h"
#include "platform/files/document_type.h"
#include "platform/text/unicode.h"

#include <algorithm>
#include <filesystem>

namespace {

// Returns the columns by which the row of an open document can be found again: the key columns of the report, and those
// by which the document in `column` is found in the database.
std::vector<int> keyColumns(VX_INSTANCE& owner, int column) {
    std::vector<int> columns = owner.table->keyColumns;
    forEachObject(owner, [&](const VX_GOB& object) {
        const BlobSource* source = blobSourceOf(&object);
        if (!source || source->column != column) return;
        for (const KeyClausePart& part : partsOfKeyClause(owner, source->keyClause)) columns.push_back(part.column);
    });
    std::erase_if(columns, [&](int key) { return !owner.table->hasColumn(key); });
    return columns;
}

bool isIn(const RowSet& rows, RowId row, std::initializer_list<RowBuffer> buffers) {
    return std::ranges::any_of(buffers, [&](RowBuffer buffer) { return rows.positionOf(row, buffer) >= 0; });
}

// The row of an open document, or 0 if the row is not there. Also finds out whether another user has changed the
// document.
RowId rowOf(VX_INSTANCE& owner, OpenDocument& open) {
    KnownRow& known = *open.row;
    const std::shared_ptr<RowSet> rows = owner.rows.set;
    const RowId row = known.place.in(*rows);
    if (row == 0) return row;
    if (!known.place.isOf(*rows)) known.place = KeyedRow(rows, row, keyOfDocument(owner, row, open.number));
    const LargeObject* object = rows->largeObject(row, open.number);
    if (!object || !object->inDatabase) return row;
    // Whether the content that the database has now was written by this report, and not by another user. There are two
    // such cases. The database has the content that was last read from the open file. Or it has an older content, and
    // the user has gone on writing since; then the row has the content that was last read from the file.
    const bool isHers = areSame(open.content, *object->inDatabase) || areSame(open.content, object->content);
    known.isOutdated |= known.inDatabase && !areSame(*known.inDatabase, *object->inDatabase) && !isHers;
    if (!known.isOutdated) known.inDatabase = object->inDatabase;
    return row;
}

bool isWithoutRow(VX_INSTANCE& owner, OpenDocument& open) {
    return open.row && rowOf(owner, open) == 0 && open.file->isChanged();
}

// Stores the next document that has changed. Returns false if there is none, or only those that have to wait.
bool takeNext(VX_INSTANCE& instance) {
    const DataRows data(instance);
    DocumentsState& state = *instance.documents;
    for (OpenDocument& open : state.open) {
        if (!open.file->isChanged()) continue;
        const RowId row = open.row ? rowOf(instance, open) : 0;
        // The changes stay in the file while the document has no row in the report. The row may still be retrieved or,
        // if the user has deleted it, be restored.
        if (open.row && (row == 0 || isIn(*instance.rows.set, row, {RowBuffer::deleted}))) continue;
        const auto bytes = open.file->takeChanged();
        if (!bytes) continue;
        open.content = LargeBytes(*bytes);
        if (row == 0) {
            state.contents[open.number] = open.content;
            return true;
        }
        // If another user has changed the document in the database, updates that compare old values have to report the
        // conflict. So store which version the user has seen.
        if (std::exchange(open.row->isOutdated, false))
            instance.rows.set->setInDatabase(row, open.number, open.row->inDatabase);
        vxSetBlobItemData(instance, row, open.number, LargeBytes(open.content));
        checkPinned();
        return true;
    }
    return false;
}

void leaveFile(VX_INSTANCE& instance, const Text& name, PrivateFile& file) {
    file.leaveToUser();
    refuse(instance, vxFormatMessage(MessageName::documentStaysOutside, {name, fromUtf8(file.path())}));
}

void tellOfLostRows(VX_INSTANCE& instance) {
    std::vector<OpenDocument>& all = instance.documents->open;
    for (;;) {
        const auto lost = [&] {
            const DataRows data(instance);
            return std::ranges::find_if(all, [&](OpenDocument& open) { return isWithoutRow(instance, open); });
        }();
        if (lost == all.end()) return;
        const OpenDocument open = std::move(*lost);
        all.erase(lost);
        leaveFile(instance, open.name, *open.file);
    }
}

void takeWritten(VX_INSTANCE& instance) {
    if (!instance.documents || instance.documents->open.empty()) return;
    const bool isWorking = isDatabaseWorking(instance);  // if so, missing rows may still be retrieved
    const auto lacksRow = [&] {
        const DataRows data(instance);
        const auto count = std::ranges::count_if(instance.documents->open,
                                                 [&](OpenDocument& open) { return isWithoutRow(instance, open); });
        return count > 0;
    };
    if (lacksRow() && !isWorking) retrieveRest(instance);
    while (takeNext(instance)) {}
    if (!isWorking) tellOfLostRows(instance);
}

bool isStillWritten(const OpenDocument& open) { return open.file->isChanged() || open.file->isInUse(); }

Opened tellUnopened(VX_INSTANCE& instance, MessageName why, const Text& name) {
    refuse(instance, vxFormatMessage(why, {name}));
    return Opened::failed;
}

bool tellOfMissingPrograms(VX_INSTANCE& instance, std::chrono::milliseconds longest) {
    if (!instance.documents) return false;
    std::vector<OpenDocument>& all = instance.documents->open;
    const auto isUnopened = [&](OpenDocument& open) {
        if (!open.opening || open.opening->isShown(longest) != false) return false;
        if (!isStillWritten(open)) return true;
        open.opening.reset();  // the file was changed or is in use, so an application has opened it
        return false;
    };
    bool isAny = false;
    for (;;) {
        const auto unopened = std::ranges::find_if(all, isUnopened);
        if (unopened == all.end()) return isAny;
        const Text name = unopened->name;
        all.erase(unopened);  // the next attempt makes a new file
        isAny = true;
        tellUnopened(instance, MessageName::noProgramForDocument, name);
        checkPinned();
    }
}

}  // namespace

Opened openOutside(VX_INSTANCE& instance, const PlaceOfDocument& place, const ShownDocument& shown) {
    DocumentsState& state = documentsState(instance);
    const std::vector<std::byte> bytes = shown.content.read();
    if (bytes.empty()) return Opened::isEmpty;
    const auto before = std::ranges::find_if(state.open, [&](OpenDocument& open) {
        const RowId row = open.row ? rowOf(instance, open) : 0;
        return open.number == place.number && row == place.row &&
               (open.content == place.before || open.content.holds(place.before.read()));
    });
    if (before != state.open.end() && !std::filesystem::exists(before->file->path())) {
        state.open.erase(before);
    } else if (before != state.open.end()) {
        before->opening = openOnDesktop(before->file->path());
        return Opened::byProgram;
    }
    const DocumentType type = documentTypeOf(bytes);
    if (canBeRun(type)) return tellUnopened(instance, MessageName::documentIsProgram, shown.name);
    OpenDocument opened = {{},
                           place.number,
                           place.before,
                           shown.name,
                           PrivateFile::create(shown.name, type.ending, documentFromTemplate(bytes))};
    if (opened.file && place.isReadOnly) opened.file->forbidWriting();
    if (!opened.file) return tellUnopened(instance, MessageName::noProgramForDocument, shown.name);
    opened.opening = openOnDesktop(opened.file->path());
    if (place.row) {
        opened.row =
            KnownRow{.place = KeyedRow(instance.rows.set, place.row, keyOfDocument(instance, place.row, place.number))};
        rowOf(instance, opened);
    }
    state.open.push_back(std::move(opened));
    return Opened::byProgram;
}

bool areSame(const LargeBytes& a, const LargeBytes& b) {
    return a == b || (a.given() && b.given() && a.holds(b.read()));
}

RowKey keyOfDocument(VX_INSTANCE& owner, RowId row, int column) {
    return keyOfRow(*owner.rows.set, row, keyColumns(owner, column));
}

void saveOrphanedDocument(VX_INSTANCE& instance, const Text& name, const LargeBytes& content) {
    const std::vector<std::byte> bytes = content.read();
    if (const auto file = PrivateFile::create(name, documentTypeOf(bytes).ending, bytes))
        return leaveFile(instance, name, *file);
    // There is no file, but the user can still read the text, or its beginning, in the message.
    const auto text = textDocumentIn(content, true);
    std::u16string written = text ? text->text.plainText(text->text.all()) : std::u16string();
    constexpr std::size_t maxShown = 2000;
    if (written.size() > maxShown) written.replace(maxShown, written.npos, u"…");
    refuse(instance, vxFormatMessage(MessageName::documentIsLost, {name, written}));
}

void syncOpenDocuments(VX_INSTANCE& instance) {
    VX_INSTANCE& owner = ownerOfRows(instance);
    const Operation operation(owner);
    if (&owner != &instance) takeWritten(instance);  // this report can have OLE objects of its own
    takeWritten(owner);
}

bool areDocumentsOpening(VX_INSTANCE& instance) {
    const auto isAny = [](VX_INSTANCE& holds) {
        return holds.documents && std::ranges::any_of(holds.documents->open, [](OpenDocument& open) {
                   return open.opening && open.opening->isShown() != true;
               });
    };
    return isAny(instance) || isAny(ownerOfRows(instance));
}

bool tellUnopenedDocuments(VX_INSTANCE& instance, std::chrono::milliseconds longest) {
    VX_INSTANCE& owner = ownerOfRows(instance);
    const Operation operation(owner);
    // This report can have OLE objects of its own, whose documents may be open, too.
    const bool isAny = &owner != &instance && tellOfMissingPrograms(instance, longest);
    return tellOfMissingPrograms(owner, longest) || isAny;
}

int leaveDocuments(VX_INSTANCE& instance) {
    if (!instance.documents) return 0;
    int count = 0;
    for (const OpenDocument& open : std::exchange(instance.documents->open, {})) {
        if (!isStillWritten(open)) continue;
        ++count;
        leaveFile(instance, open.name, *open.file);
    }
    return count;
}

DocumentsState::DocumentsState(VX_INSTANCE& instance) { databaseDelegates(instance).documents = this; }

void DocumentsState::bringBack(VX_INSTANCE& instance) { syncOpenDocuments(instance); }

void DocumentsState::rowsWillBeRemoved(VX_INSTANCE& instance) {
    for (OpenDocument& each : open)
        if (each.row) rowOf(instance, each);
}

void DocumentsState::close() {
    for (const OpenDocument& each : open)
        if (isStillWritten(each)) each.file->keep();
    open.clear();
}
