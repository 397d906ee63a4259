#include "engine/documents/documents.h"

#include "engine/data/data.h"
#include "engine/data/database/state.h"
#include "engine/data/nest.h"
#include "engine/data/questions.h"
#include "engine/documents/state.h"
#include "engine/documents/transfer.h"
#include "engine/expr/attr_value.h"
#include "engine/model/evaluation_row.h"
#include "platform/files/desktop.h"
#include "platform/files/document_type.h"
#include "platform/files/whole_file.h"
#include "platform/text/unicode.h"

#include <algorithm>
#include <array>

namespace {

constexpr std::u16string_view noName = u"No Name";

Text nameOf(VX_INSTANCE& instance, const Attr& name) {
    const Text evaluated = vxEvalStringAttr(instance, name);
    return evaluated.given() ? evaluated : Text(noName);
}

// A document as the functions of the program get it.
struct Handed {
    Handed(const ShownDocument& shown, Text withClass = {})
        : document(shown),
          oleClass(std::move(withClass)),
          content(shown.content.read()),
          type(content.empty() ? Text(u"") : documentTypeOf(content).name),
          record{.object = document.object->name.c_str(),
                 .row = document.row + 1,
                 .type = type.c_str(),
                 .name = document.name.c_str(),
                 .oleClass = oleClass.c_str(),
                 .bytes = content.data(),
                 .size = static_cast<std::int32_t>(content.size())} {}

    const ShownDocument document;
    const Text oleClass;
    const std::vector<std::byte> content;
    const Text type;
    const VX_DOCUMENT record;
};

// OLE objects with data

// Data of all rows are given once after these changed. Those of a row, a group or a nested report are others in every
// place.
LargeBytes withData(VX_INSTANCE& instance, const VX_GOB_OLE& object, const ShownDocument& shown) {
    DocumentsState& state = documentsState(instance);
    const auto fill = state.functions.fill;
    if (!fill || !object.target || shown.content.size() == 0) return shown.content;
    const bool isKept = object.range == 0 && !isNestedChild(instance);
    const std::uint64_t orderedAt = instance.rows.set->orderedAt();
    const auto known = state.filled.find(object.binaryIndex);
    if (isKept && known != state.filled.end() && known->second.from == shown.content &&
        known->second.rowsOrderedAt == orderedAt)
        return known->second.filled;

    const TransferTexts texts = transferTexts(instance, object, state.functions.wantsHeadings != 0);
    if (texts.table.empty()) return shown.content;
    const Handed handed(shown);
    const VX_DOCUMENT_DATA data = {texts.tabText.c_str(), texts.table.c_str()};
    std::int32_t size = 0;
    const void* const bytes = fill(instance.handle, &handed.record, &data, &size);
    const LargeBytes filled =
        bytes && size >= 0 ? LargeBytes(std::span(static_cast<const std::byte*>(bytes), size)) : shown.content;
    checkPinned();
    if (isKept) documentsState(instance).filled[object.binaryIndex] = {shown.content, filled, orderedAt};
    return filled;
}

// Opening

// Files are read under the rules for pictures.
LargeBytes templateOf(VX_INSTANCE& instance, const BlobSource& source) {
    constexpr std::size_t largest = 128 << 20;
    const Text name = vxEvalStringAttr(instance, source.fileTemplate);
    const auto bytes = name.empty() ? std::nullopt : readWholeFile(toUtf8(name), largest);
    return bytes ? LargeBytes(*bytes) : LargeBytes();
}

const OpenDocument* findOpen(const DocumentsState& state, const OpenDocument& wanted) {
    const auto found = std::ranges::find_if(state.open, [&](const OpenDocument& each) {
        return each.rows.lock() == wanted.rows.lock() && each.generation == wanted.generation &&
               each.row == wanted.row && each.number == wanted.number && each.content == wanted.content;
    });
    return found == state.open.end() ? nullptr : &*found;
}

bool isOpenedByProgram(VX_INSTANCE& instance, const ShownDocument& shown, const Text& oleClass) {
    const auto open = documentsState(instance).functions.open;
    if (!open) return false;
    const Handed handed(shown, oleClass);
    const bool isOpen = open(instance.handle, &handed.record) != 0;
    checkPinned();
    return isOpen;
}

// A document that is open already is shown again, with what was written into it.
bool openFile(VX_INSTANCE& instance, OpenDocument opened, const ShownDocument& shown) {
    DocumentsState& state = documentsState(instance);
    if (const OpenDocument* before = findOpen(state, opened)) return openOnDesktop(before->file->path());
    const std::vector<std::byte> bytes = shown.content.read();
    if (bytes.empty()) return false;
    opened.file = PrivateFile::create(shown.name, documentTypeOf(bytes).ending, bytes);
    if (!opened.file || !openOnDesktop(opened.file->path())) return false;
    state.open.push_back(std::move(opened));
    return true;
}

bool openItem(VX_INSTANCE& owner, const VX_GOB_TABLEBLOB& object, int row) {
    const std::shared_ptr<RowSet> rows = owner.rows.set;
    if (row < 0 || row >= rows->count()) return false;
    const EvaluationRow scope(owner, row);
    ShownDocument shown = documentShownBy(owner, object);
    OpenDocument opened = {rows, rows->generation(), rows->rows()[row], object.source.column, shown.content, nullptr};
    Text oleClass;
    if (shown.content.size() == 0) shown.content = templateOf(owner, object.source);
    if (shown.content.size() == 0) oleClass = vxEvalStringAttr(owner, object.oleClass);
    checkPinned();
    return isOpenedByProgram(owner, shown, oleClass) || openFile(owner, std::move(opened), shown);
}

bool openOleObject(VX_INSTANCE& instance, const VX_GOB_OLE& object) {
    const ShownDocument shown = documentShownBy(instance, object);
    return isOpenedByProgram(instance, shown, {}) ||
           openFile(instance, {{}, 0, 0, object.binaryIndex, shown.content, nullptr}, shown);
}

bool isThere(const VX_INSTANCE& owner, const OpenDocument& open) {
    const std::shared_ptr<RowSet> rows = open.rows.lock();
    return rows && rows == owner.rows.set && rows->generation() == open.generation &&
           std::ranges::any_of(std::array{RowBuffer::primary, RowBuffer::filtered, RowBuffer::deleted},
                               [&](RowBuffer buffer) { return rows->positionOf(open.row, buffer) >= 0; });
}

void takeWritten(VX_INSTANCE& instance) {
    if (!instance.documents) return;
    for (OpenDocument& open : instance.documents->open) {
        const auto bytes = open.file->takeChanged();
        if (!bytes) continue;
        open.content = LargeBytes(*bytes);
        if (open.row == 0)
            instance.documents->contents[open.number] = open.content;
        else if (isThere(instance, open))
            vxSetBlobItemData(instance, open.row, open.number, open.content);
    }
}

const VX_GOB_TABLEBLOB* objectShowing(VX_INSTANCE& instance, int column) {
    const VX_GOB_TABLEBLOB* found = nullptr;
    forEachObject(instance, [&](const VX_GOB& object) {
        const auto* blob = as<VX_GOB_TABLEBLOB>(&object);
        if (blob && blob->source.column == column && !found) found = blob;
    });
    return found;
}

}  // namespace

DocumentsState::DocumentsState(VX_INSTANCE& instance) { retrieveState(instance).documents = this; }

void DocumentsState::bringBack(VX_INSTANCE& instance) { bringDocumentsBack(instance); }

DocumentsState& documentsState(VX_INSTANCE& instance) {
    return instance.documents ? *instance.documents : instance.documents.make(instance);
}

ShownDocument documentShownBy(VX_INSTANCE& instance, const VX_GOB& object) {
    if (const auto* ole = as<VX_GOB_OLE>(&object)) {
        ShownDocument shown = {&object, -1, {}, ole->clientName.empty() ? Text(noName) : ole->clientName};
        const OleContents& contents = documentsState(instance).contents;
        if (const auto found = contents.find(ole->binaryIndex); found != contents.end()) shown.content = found->second;
        shown.content = withData(instance, *ole, shown);
        return shown;
    }
    const auto& blob = static_cast<const VX_GOB_TABLEBLOB&>(object);
    ShownDocument shown = {&object, instance.evaluationRow(), {}, nameOf(instance, blob.clientName)};
    const RowSet& rows = *instance.rows.set;
    if (shown.row < 0 || shown.row >= rows.count()) return shown;
    const RowId row = rows.rows()[shown.row];
    if (const LargeObject* held = rows.largeObject(row, blob.source.column)) shown.content = held->content;
    return shown;
}

std::optional<Bitmap> drawnByProgram(VX_INSTANCE& instance, const ShownDocument& document, Size size) {
    constexpr int longestSide = 8192;
    const auto draw = documentsState(instance).functions.draw;
    if (!draw || size.width < 1 || size.height < 1 || std::max(size.width, size.height) > longestSide) return {};
    Bitmap bitmap(size.width, size.height);
    bitmap.opaque = false;
    const Handed handed(document);
    const bool isDrawn = draw(instance.handle, &handed.record, bitmap.pixels.data(), size.width, size.height) != 0;
    checkPinned();
    return isDrawn ? std::optional(std::move(bitmap)) : std::nullopt;
}

bool openDocument(VX_INSTANCE& instance, const VX_GOB& object, int row) {
    if (isNestedChild(instance) || !instance.data->edit->acceptEdit(instance)) return false;
    checkPinned();
    bringDocumentsBack(instance);
    if (const auto* ole = as<VX_GOB_OLE>(&object)) return openOleObject(instance, *ole);
    const auto* blob = as<VX_GOB_TABLEBLOB>(&object);
    if (!blob) return false;
    VX_INSTANCE& owner = ownerOfRows(instance);
    if (&owner != &instance) blob = objectShowing(owner, blob->source.column);
    if (!blob) return false;
    const Operation operation(owner);
    return openItem(owner, *blob, row);
}

void bringDocumentsBack(VX_INSTANCE& instance) {
    VX_INSTANCE& owner = ownerOfRows(instance);
    if (&owner != &instance) takeWritten(instance);  // its OLE objects
    takeWritten(owner);
}

void forgetFilledDocuments(VX_INSTANCE& instance) {
    if (instance.documents) instance.documents->filled.clear();
}
