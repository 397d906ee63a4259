#include "engine/documents/documents.h"

#include "engine/data/data.h"
#include "engine/data/database/retrieve.h"
#include "engine/data/delegates.h"
#include "engine/data/nest.h"
#include "engine/data/query/query_mode.h"
#include "engine/data/report_library.h"
#include "engine/documents/open_documents.h"
#include "engine/documents/state.h"
#include "engine/documents/text_document.h"
#include "engine/documents/transfer.h"
#include "engine/expr/attr_value.h"
#include "engine/model/evaluation_row.h"
#include "platform/files/document_type.h"
#include "platform/files/whole_file.h"
#include "platform/text/unicode.h"

#include <algorithm>

namespace {

constexpr std::u16string_view noName = u"No Name";

Text nameOf(VX_INSTANCE& instance, const Attr& name) {
    const Text evaluated = vxEvalStringAttr(instance, name);
    return evaluated.given() ? evaluated : Text(noName);
}

// A document in the form in which the functions of the program receive it.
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

// The functions that the program has set for this report, or for a report around it.
const VX_DOCUMENT_FUNCTIONS& functionsFor(VX_INSTANCE& instance) {
    static constexpr VX_DOCUMENT_FUNCTIONS none = {};
    for (VX_INSTANCE* level = &instance;; level = level->nest->parent) {
        if (level->documents && level->documents->functions) return *level->documents->functions;
        if (!isNestedChild(*level)) return none;
    }
}

// Marks an object while its document is filled, or while the program draws it. Converts to false if the object is
// marked already. If the program changes the report meanwhile, the report may be painted at once, and the document is
// needed again. The mark then prevents a second call of the program for this object.
class Asking {
public:
    Asking(VX_INSTANCE& instance, const VX_GOB& object)
        : asked_(documentsState(instance).beingAsked), isFirst_(std::ranges::find(asked_, &object) == asked_.end()) {
        if (isFirst_) asked_.push_back(&object);
    }
    ~Asking() {
        if (isFirst_) asked_.pop_back();
    }
    Asking(const Asking&) = delete;
    Asking& operator=(const Asking&) = delete;

    explicit operator bool() const { return isFirst_; }

private:
    std::vector<const VX_GOB*>& asked_;
    const bool isFirst_;
};

// OLE objects that are filled with data of the report

FirstLine firstLineFor(const VX_DOCUMENT_FUNCTIONS& functions) {
    constexpr int empty = 2;
    if (functions.wantsHeadings == empty) return FirstLine::empty;
    return functions.wantsHeadings ? FirstLine::headings : FirstLine::data;
}

// The document of an OLE object, filled with data of the report. If the range of the object is 0, the data come from
// all rows. The result is then kept until the document is replaced, until rows are added, removed or moved, or until
// forgetFilledDocuments() is called. With other ranges and in nested reports, the data can be different each time the
// object is drawn, so that the result is not kept.
LargeBytes withData(VX_INSTANCE& instance, const VX_GOB_OLE& object, const ShownDocument& shown) {
    DocumentsState& state = documentsState(instance);
    const VX_DOCUMENT_FUNCTIONS functions = functionsFor(instance);
    if (!object.target || shown.content.size() == 0) return shown.content;
    if (!functions.fill && !isRichText(shown.content)) return shown.content;
    const bool isKept = object.range == 0 && !isNestedChild(instance);
    const std::uint64_t orderedAt = instance.rows.set->orderedAt();
    const auto known = state.filled.find(object.binaryIndex);
    if (isKept && known != state.filled.end() && known->second.from == shown.content &&
        known->second.rowsOrderedAt == orderedAt)
        return known->second.filled;

    const Asking asking(instance, object);
    if (!asking) return known != state.filled.end() ? known->second.filled : shown.content;
    const TransferTexts texts = transferTexts(instance, object, firstLineFor(functions));
    if (texts.table.empty()) return shown.content;
    LargeBytes filled = shown.content;
    if (functions.fill) {
        const Handed handed(shown);
        const VX_DOCUMENT_DATA data = {texts.tabText.c_str(), texts.table.c_str()};
        std::int32_t size = 0;
        const void* const bytes = functions.fill(instance.handle, &handed.record, &data, &size);
        if (bytes && size >= 0) filled = LargeBytes(std::span(static_cast<const std::byte*>(bytes), size));
        checkPinned();
    } else {
        filled = LargeBytes(std::as_bytes(std::span(texts.table)));
    }
    if (isKept) documentsState(instance).filled[object.binaryIndex] = {shown.content, filled, orderedAt};
    return filled;
}

// Opening

// Reads the template for an empty item. The file is found in the same way as the file of a picture.
LargeBytes templateOf(VX_INSTANCE& instance, const BlobSource& source) {
    constexpr std::size_t largest = 128 << 20;
    const Text name = vxEvalStringAttr(instance, source.fileTemplate);
    const auto bytes = name.empty() ? std::nullopt : readWholeFile(toUtf8(fileNamed(instance, name)), largest);
    return bytes ? LargeBytes(*bytes) : LargeBytes();
}

bool isOpenedByProgram(VX_INSTANCE& instance, const ShownDocument& shown, const Text& oleClass) {
    const auto open = functionsFor(instance).open;
    if (!open) return false;
    const Handed handed(shown, oleClass);
    const bool isOpen = open(instance.handle, &handed.record) != 0;
    checkPinned();
    return isOpen;
}

// Opens the document that `object` shows in a row. `shows` is the report that contains `object`. If the user has
// clicked in a report that shares the rows of another one, openDocument() passes that other report, the owner of the
// rows, provided that it shows the column as documents, too.
Opened openItem(VX_INSTANCE& shows, const VX_GOB_TABLEBLOB& object, int row, bool isReadOnly,
                const OpenInPlace& openInPlace) {
    const std::shared_ptr<RowSet> rows = shows.rows.set;
    if (row < 0 || row >= rows->count()) return Opened::failed;
    const EvaluationRow scope(shows, row);
    ShownDocument shown = documentShownBy(shows, object);
    const PlaceOfDocument place = {object.source.column, rows->rows()[row], shown.content, isReadOnly};
    Text oleClass;
    if (shown.content.size() == 0) shown.content = templateOf(shows, object.source);
    if (shown.content.size() == 0) oleClass = vxEvalStringAttr(shows, object.oleClass);
    checkPinned();
    if (isOpenedByProgram(shows, shown, oleClass) || openInPlace(shown, oleClass)) return Opened::byProgram;
    return openOutside(ownerOfRows(shows), place, shown);
}

Opened openOleObject(VX_INSTANCE& instance, const VX_GOB_OLE& object, const OpenInPlace& openInPlace) {
    const ShownDocument shown = documentShownBy(instance, object);
    if (isOpenedByProgram(instance, shown, {}) || openInPlace(shown, {})) return Opened::byProgram;
    return openOutside(instance, {object.binaryIndex, 0, shown.content, instance.readOnly}, shown);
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

DocumentsState& documentsState(VX_INSTANCE& instance) {
    return instance.documents ? *instance.documents : instance.documents.make(instance);
}

OleContents& oleContentsOf(VX_INSTANCE& instance) { return documentsState(instance).contents; }

void useDocumentFunctions(VX_INSTANCE& instance, const VX_DOCUMENT_FUNCTIONS* functions) {
    documentsState(instance).functions = functions ? std::optional(*functions) : std::nullopt;
    forgetFilledDocuments(instance);
}

VX_OLE_CONTROL_INFO* knownControlInfo(VX_INSTANCE& instance) {
    return instance.documents ? instance.documents->controlInfo.get() : nullptr;
}
VX_OLE_CONTROL_INFO& controlInfoOf(VX_INSTANCE& instance) {
    auto& info = documentsState(instance).controlInfo;
    if (!info) info = std::make_unique<VX_OLE_CONTROL_INFO>(VX_OLE_CONTROL_INFO{.report = instance.handle});
    return *info;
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
    shown.isNote = vxEvalStringAttr(instance, blob.oleClass) == u"text/plain";
    const RowSet& rows = *instance.rows.set;
    if (shown.row < 0 || shown.row >= rows.count()) return shown;
    const RowId row = rows.rows()[shown.row];
    if (const LargeObject* held = rows.largeObject(row, blob.source.column)) shown.content = held->content;
    return shown;
}

std::optional<Bitmap> drawnByProgram(VX_INSTANCE& instance, const ShownDocument& document, Size size) {
    constexpr int longestSide = 8192;
    const auto draw = functionsFor(instance).draw;
    if (!draw || size.width < 1 || size.height < 1 || std::max(size.width, size.height) > longestSide) return {};
    const Asking asking(instance, *document.object);
    if (!asking) return {};
    Bitmap bitmap(size.width, size.height);
    bitmap.opaque = false;
    const Handed handed(document);
    const bool isDrawn = draw(instance.handle, &handed.record, bitmap.pixels.data(), size.width, size.height) != 0;
    checkPinned();
    return isDrawn ? std::optional(std::move(bitmap)) : std::nullopt;
}

Opened openDocument(VX_INSTANCE& instance, const VX_GOB& object, int row, const OpenInPlace& openInPlace) {
    if (isNestedChild(instance) || !instance.data->edit->acceptEdit(instance)) return Opened::failed;
    checkPinned();
    syncOpenDocuments(instance);
    if (const auto* ole = as<VX_GOB_OLE>(&object)) return openOleObject(instance, *ole, openInPlace);
    const auto* blob = as<VX_GOB_TABLEBLOB>(&object);
    if (!blob) return Opened::failed;
    VX_INSTANCE& owner = ownerOfRows(instance);
    const DataRows data(owner, instance);
    const VX_GOB_TABLEBLOB* const ofOwner = &owner == &instance ? blob : objectShowing(owner, blob->source.column);
    if (ofOwner) return openItem(owner, *ofOwner, row, instance.readOnly, openInPlace);
    return openItem(instance, *blob, row, instance.readOnly, openInPlace);
}

void setDocument(VX_INSTANCE& instance, VX_GOB_OLE& object, LargeBytes content) {
    OleContents& contents = documentsState(instance).contents;
    if (!content.given()) {
        contents.erase(object.binaryIndex);
        return;
    }
    if (object.binaryIndex == 0) {
        int last = contents.empty() ? 0 : contents.rbegin()->first;
        forEachObject(instance, [&](const VX_GOB& other) {
            if (const auto* ole = as<VX_GOB_OLE>(&other)) last = std::max(last, ole->binaryIndex);
        });
        object.binaryIndex = last + 1;
    }
    contents[object.binaryIndex] = std::move(content);
}

void forgetFilledDocuments(VX_INSTANCE& instance) {
    if (instance.documents) instance.documents->filled.clear();
}

bool askAboutDocument(VX_INSTANCE& instance, const ShownDocument& document, const AskProgram& ask) {
    const VX_DOCUMENT_FUNCTIONS functions = functionsFor(instance);
    const Handed handed(document);
    const bool isAnswered = ask(functions, handed.record);
    checkPinned();
    return isAnswered;
}
