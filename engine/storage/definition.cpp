// Saves and loads the definitions of a report and of its nested and drop-down reports.
#include "engine/compiler/compile.h"
#include "engine/data/data.h"
#include "engine/data/database/retrieve.h"
#include "engine/data/nest.h"
#include "engine/data/query/query_mode.h"
#include "engine/data/report_library.h"
#include "engine/documents/documents.h"
#include "engine/items/delegates.h"
#include "engine/items/drop_down.h"
#include "engine/model/column_object.h"
#include "engine/model/embedded.h"
#include "engine/model/rich_text.h"
#include "engine/props/describe.h"
#include "engine/storage/data_stream.h"
#include "engine/storage/image/image.h"
#include "engine/storage/ole_contents.h"
#include "engine/storage/state.h"
#include "engine/storage/storage.h"
#include "platform/text/encoding.h"
#include "platform/values/number_text.h"

#include <algorithm>

namespace {

// Returns "source" or "object", or the name for a nested or drop-down report, such as "source_3".
std::u16string elementName(const std::u16string& name, int child) {
    return child == 0 ? name : name + u'_' + decimalText(child);
}

bool saveDefinition(Storage& storage, std::u16string_view syntax, const VX_INSTANCE& compiled, int child) {
    const auto source = storage.createStream(elementName(u"source", child));
    const auto object = storage.createStream(elementName(u"object", child));
    if (!source || !object) return false;
    ByteWriter text;
    text.put(syntax);
    source->bytes = std::move(text.bytes);
    object->bytes = vxSerialWriteInstance(compiled);
    return true;
}

// Reads the text of a definition. In older files, the text is in the code page of the engine instead of UTF-16. These
// files can be recognised because a definition begins with an ASCII character, whose second byte is 0 in UTF-16.
std::u16string definitionText(std::span<const std::byte> bytes) {
    const bool isWide = bytes.size() >= 2 && bytes[1] == std::byte{0};
    const std::string_view text(reinterpret_cast<const char*>(bytes.data()), bytes.size());
    return decodeText(text, isWide ? Encoding::utf16LittleEndian : Encoding::codePage).text;
}

// Reads the compiled definition. If it is damaged, or if `isOld`, compiles the text of the definition instead. Returns
// null if there is no compiled definition, or if the text is needed but is missing or can't be compiled.
std::unique_ptr<VX_INSTANCE> loadDefinition(const Storage& storage, void* hostContext, bool isOld, int child = 0) {
    const auto object = storage.stream(elementName(u"object", child));
    if (!object) return nullptr;
    std::unique_ptr<VX_INSTANCE> instance = isOld ? nullptr : vxLoaderReadImage(object->bytes);
    if (instance) {
        instance->hostContext = hostContext;
        return instance;
    }
    const auto source = storage.stream(elementName(u"source", child));
    return source ? compileText(definitionText(source->bytes), hostContext).instance : nullptr;
}

// The stream FSInfo contains its size, the version, facts about the rows, and reserved space.
constexpr std::uint16_t infoSize = 132, layoutVersion = 100;

void saveInfo(VX_INSTANCE& instance, Storage& storage) {
    const bool isFilterOld = ownerOfRows(instance).rows.set->filterChanged;
    ByteWriter info;
    info.put(infoSize);
    info.put(layoutVersion);
    info.put(static_cast<std::uint16_t>(changedObjects | (isFilterOld ? 0 : appliedFilter)));
    info.fillTo(infoSize);
    if (const auto stream = storage.createStream(u"FSInfo")) stream->bytes = std::move(info.bytes);
}

// Saves which reports exchange changes with this one. So its changes can still be sent to them after it was loaded
// elsewhere.
void saveExchange(VX_INSTANCE& instance, Storage& storage) {
    if (const auto stream = storage.createStream(u"RSM")) stream->bytes = writeExchange(instance);
}

// How the names are written in the index that a stored report has of its nested and drop-down reports. The index
// consists of a count, and then the name and number of each report.
struct LookupForm {
    std::size_t nameSize;
    bool isWide;
};
constexpr LookupForm lookupEntry = {84, true}, oldLookupEntry = {42, false};

// Names in the index have a limited length. Longer ones end with a hash of the whole name, because the paths of files
// in one folder begin with the same characters. Older files only have the beginning of the name.
constexpr std::size_t longestName = lookupEntry.nameSize / 2 - 1;
Text cutName(const Text& name) { return name.size() <= longestName ? name : Text(name.view().substr(0, longestName)); }
Text nameInIndex(const Text& name) {
    if (name.size() <= longestName) return name;
    constexpr std::size_t digits = 16;
    std::uint64_t sum = 0xCBF29CE484222325;
    const Text lowered = lowerCase(name);
    for (const char16_t character : lowered.view()) sum = (sum ^ character) * 0x100000001B3;
    std::u16string shortened(name.view().substr(0, longestName - digits));
    for (std::size_t i = 0; i < digits; ++i, sum >>= 4) shortened += u"0123456789abcdef"[sum & 15];
    return Text(shortened);
}

std::vector<std::byte> lookupStream(const std::vector<Text>& names) {
    ByteWriter index;
    if (names.empty()) return {};
    index.put(static_cast<std::uint32_t>(names.size()));
    std::uint16_t number = 0;
    for (const Text& name : names) {
        const std::size_t end = index.bytes.size() + lookupEntry.nameSize;
        index.put(name);
        index.fillTo(end);
        index.put(++number);
    }
    return std::move(index.bytes);
}

void readLookup(VX_STORED_FILE& file, std::span<const std::byte> bytes) {
    const LookupForm& form = file.hasOldTexts ? oldLookupEntry : lookupEntry;
    ByteReader index(bytes);
    if (index.left() < 4) return;
    const std::size_t count = std::min(std::size_t{index.take<std::uint32_t>()}, index.left() / (form.nameSize + 2));
    for (std::size_t i = 0; i < count; ++i) {
        const auto name = index.take(form.nameSize);
        const std::string_view text(reinterpret_cast<const char*>(name.data()), name.size());
        const std::u16string read =
            decodeText(text, form.isWide ? Encoding::utf16LittleEndian : Encoding::codePage).text;
        file.definitionNumbers.try_emplace(Text(read.substr(0, read.find(u'\0'))), index.take<std::uint16_t>());
    }
}

// Saves the definitions of nested and drop-down reports. Each report is stored once, even if several objects show it.
class ChildReports {
public:
    ChildReports(Storage& definitions, Storage& oleContents) : definitions_(definitions), oleContents_(oleContents) {}

    void saveWithin(VX_INSTANCE& parent) {
        std::vector<const VX_GOB_COLUMN*> columns;
        std::vector<const VX_GOB_REPORT*> reports;
        forEachObjectAndField(parent, [&](const VX_GOB& object) {
            if (const auto* column = as<VX_GOB_COLUMN>(&object)) columns.push_back(column);
            if (const auto* report = as<VX_GOB_REPORT>(&object)) reports.push_back(report);
        });
        for (const VX_GOB_COLUMN* column : columns) {
            const auto* style = as<DropDownOrvex>(column->edit);
            VX_INSTANCE* list = style ? listReport(parent, *column) : nullptr;
            if (list && save(*list, style->name)) saveWithin(*list);
        }
        for (const VX_GOB_REPORT* report : reports) saveNested(parent, *report);
    }

    const std::vector<Text>& names() const { return names_; }

private:
    // Saves a nested report with the reports within it. Its definition is the same in all rows, but the reports within
    // it may exist only in some rows.
    void saveNested(VX_INSTANCE& parent, const VX_GOB_REPORT& report) {
        if (!saveFromRows(parent, report)) saveAsNamed(parent, report);
    }
    bool saveFromRows(VX_INSTANCE& parent, const VX_GOB_REPORT& report) {
        bool isThere = false;
        for (const int row : rowsShowing(parent, report)) {
            vxNestCreateChild(parent, report, row);
            checkPinned();
            const EnteredChild child(parent, report, row);
            if (!child) continue;
            isThere = true;
            if (save(*child, report.dataObject) || child->hasReports) saveWithin(*child);
            if (!child->hasReports) break;
        }
        return isThere;
    }
    // Opens the report by its name to save it, because no row of the parent has it. The parent may have no rows, for
    // example.
    void saveAsNamed(VX_INSTANCE& parent, const VX_GOB_REPORT& report) {
        VX_INSTANCE* const opened = openReport(parent, report.dataObject, ReportUse::nested);
        if (!opened) return;
        const Operation operation(*opened);
        if (save(*opened, report.dataObject)) saveWithin(*opened);
        destroyInstance(*opened);
    }

    // Saves the definition of a report. Returns false if the report has no name, is already stored, or can't be saved.
    bool save(VX_INSTANCE& child, const Text& fullName) {
        const Text name = nameInIndex(fullName);
        const bool isKnown = std::ranges::any_of(names_, [&](const Text& known) { return sameName(known, name); });
        if (name.empty() || isKnown) return false;
        names_.push_back(name);
        const int number = static_cast<int>(names_.size());
        std::u16string syntax;
        const std::unique_ptr<VX_INSTANCE> copy = compiledCopy(child, &syntax);
        if (!copy || !saveDefinition(definitions_, syntax, *copy, number)) return false;
        saveOleContents(oleContentsOf(child), oleContents_, number);
        return true;
    }

    Storage &definitions_, &oleContents_;
    std::vector<Text> names_;
};

}  // namespace

StorageState& storageState(VX_INSTANCE& instance) {
    return instance.storage ? *instance.storage : instance.storage.make();
}

bool tells(const Storage& storage, RowsTell fact) {
    const auto info = storage.stream(u"FSInfo");
    return info && info->bytes.size() >= infoSize &&
           (ByteReader(std::span(info->bytes).subspan(4)).take<std::uint16_t>() & fact) != 0;
}

bool isOldLayout(const Storage& storage) {
    if (const auto info = storage.stream(u"FSInfo"); info && info->bytes.size() >= infoSize)
        return ByteReader(std::span(info->bytes).subspan(2)).take<std::uint16_t>() < layoutVersion;
    const auto data = storage.stream(u"data");
    const Expected<int> version = data ? dataStreamVersion(data->bytes) : Status::failed;
    return version && *version < layoutVersion;
}

namespace {

// Returns the rows that belong to the definition, without the values of destroyed columns. A compiled copy of the
// report does not have these columns.
std::vector<std::vector<Value>> rowsOfDefinition(const VX_TABLE& table) {
    std::vector<std::vector<Value>> rows = table.storedRows;
    for (std::vector<Value>& row : rows)
        for (std::size_t column = row.size(); column-- > 0;)
            if (column < table.columns.size() && table.columns[column].isDestroyed)
                row.erase(row.begin() + static_cast<std::ptrdiff_t>(column));
    return rows;
}

}  // namespace

std::unique_ptr<VX_INSTANCE> compiledCopy(VX_INSTANCE& instance, std::u16string* syntax) {
    const Text text = vxDescribeInstance(instance, u"orvex.syntax");
    if (syntax) *syntax = text.view();
    std::unique_ptr<VX_INSTANCE> copy = compileText(text, instance.hostContext).instance;
    if (copy) copy->table->storedRows = rowsOfDefinition(*instance.table);  // the text does not contain these rows
    return copy;
}

bool saveDefinition(Storage& storage, std::u16string_view syntax, const VX_INSTANCE& compiled) {
    return saveDefinition(storage, syntax, compiled, 0);
}

Status vxSaveChildReports(VX_INSTANCE& instance, Storage& storage) {
    const DataRows data(ownerOfRows(instance));
    const auto ole = storage.storage(u"olestg"), definitions = storage.createStorage(u"vxstg");
    const auto lookup = definitions ? definitions->createStream(u"vxlookup") : nullptr;
    if (!ole || !lookup) return Status::storageFailed;
    ChildReports children(*definitions, *ole);
    children.saveWithin(instance);
    lookup->bytes = lookupStream(children.names());
    return Status::ok;
}

Status vxSaveOleObjects(VX_INSTANCE& instance, Storage& storage) {
    const auto ole = storage.storage(u"olestg");
    if (!ole) return Status::storageFailed;
    saveOleContents(oleContentsOf(instance), *ole);
    return Status::ok;
}

std::vector<std::byte> oleChunksOf(VX_INSTANCE& instance) { return oleChunks(oleContentsOf(instance)); }

void loadOleObjects(VX_INSTANCE& instance, const Storage& storage) {
    if (const auto ole = storage.storage(u"olestg"))
        for (auto& [object, content] : readOleContents(*ole)) oleContentsOf(instance)[object] = std::move(content);
}

namespace {

// Prepares a report for storing if it shares the rows of another report, the owner. As long as the rows are shared, the
// select, the filter and the sort order of the owner apply. But after loading, the stored report has no owner, so it
// has to retrieve, filter and sort its rows itself. Therefore the two reports exchange their filters and sort orders
// for as long as this object exists. If areRetrieved() returns true, they also exchange their selects.
class ShownBy {
public:
    explicit ShownBy(VX_INSTANCE& instance) : shows_(*instance.table), owner_(*ownerOfRows(instance).table) {
        exchange();
    }
    ~ShownBy() { exchange(); }
    ShownBy(const ShownBy&) = delete;
    ShownBy& operator=(const ShownBy&) = delete;

private:
    void exchange() {
        if (&shows_ == &owner_) return;
        std::swap(shows_.filter, owner_.filter);
        std::swap(shows_.sort, owner_.sort);
        if (!areRetrieved_) return;
        std::swap(shows_.dataSource, owner_.dataSource);
        std::swap(shows_.sql, owner_.sql);
        if (hasNoArguments_) std::swap(shows_.arguments, owner_.arguments);
    }
    // Whether the stored report can retrieve its rows with the select or the procedure of the owner. If so, the two
    // reports exchange the select or the procedure, and not only the filter and the sort order. If the stored report
    // has retrieval arguments, it keeps them, because its objects may use them. Then the owner must have the same
    // arguments, or none.
    bool areRetrieved() const {
        using enum VX_TABLE::DataSource;
        const auto isSame = [](const RetrievalArgument& a, const RetrievalArgument& b) {
            return sameName(a.name, b.name) && a.type == b.type && a.isList == b.isList;
        };
        return (owner_.dataSource == select || owner_.dataSource == procedure) &&
               (hasNoArguments_ || owner_.arguments.empty() ||
                std::ranges::equal(shows_.arguments, owner_.arguments, isSame));
    }

    VX_TABLE &shows_, &owner_;
    const bool hasNoArguments_ = shows_.arguments.empty(), areRetrieved_ = areRetrieved();
};

}  // namespace

Expected<int> vxSaveFullState(VX_INSTANCE& instance, Storage& storage, RowState state) {
    syncOpenDocuments(instance);
    checkPinned();
    if (!retrieveRest(instance)) return Status::failed;
    const DataRows data(ownerOfRows(instance));
    std::u16string syntax;
    const std::unique_ptr<VX_INSTANCE> copy = [&] {
        const ShownBy shown(instance);
        return compiledCopy(instance, &syntax);
    }();
    if (!copy) return Status::failed;
    const NeededChildren children(instance);
    saveInfo(instance, storage);
    if (!storage.createStorage(u"olestg") || !saveDefinition(storage, syntax, *copy)) return Status::failed;
    saveExchange(instance, storage);
    // If a part can't be stored, the state is saved without it, because an incomplete state is better than none.
    std::ignore = vxSaveOleObjects(instance, storage);
    std::ignore = vxSaveChildReports(instance, storage);
    std::ignore = saveStreams(instance, storage, state);
    return children.areRead() ? Expected(instance.rows.set->count()) : Status::failed;
}

std::unique_ptr<VX_INSTANCE> loadDefinition(const Storage& storage, void* hostContext) {
    return loadDefinition(storage, hostContext, isOldLayout(storage));
}

std::unique_ptr<VX_INSTANCE> loadCompiled(std::span<const std::byte> image, std::span<const std::byte> oleChunks) {
    std::unique_ptr<VX_INSTANCE> instance = vxLoaderReadImage(image);
    if (instance && !oleChunks.empty()) oleContentsOf(*instance) = readOleChunks(oleChunks, byteOrderOf(image));
    return instance;
}

void useReportsWithin(VX_INSTANCE& instance, const Storage& storage) {
    if (storageState(instance).file) return;
    auto file = std::make_shared<VX_STORED_FILE>();
    file->hasOldTexts = isOldLayout(storage);
    file->oleContents = storage.storage(u"olestg");
    file->definitions = storage.storage(u"vxstg");
    const auto lookup = file->definitions ? file->definitions->stream(u"vxlookup") : nullptr;
    if (lookup) readLookup(*file, lookup->bytes);
    // Read all definitions now, because another process may write into the file later.
    if (file->definitions) file->definitions->elements();
    storageState(instance).file = std::move(file);
}

std::unique_ptr<VX_INSTANCE> vxLoadFileBlob(const Storage& storage, void* hostContext) {
    std::unique_ptr<VX_INSTANCE> instance = loadDefinition(storage, hostContext);
    if (!instance) return nullptr;
    loadOleObjects(*instance, storage);
    useReportsWithin(*instance, storage);
    return instance;
}

std::unique_ptr<VX_INSTANCE> loadStoredChild(VX_INSTANCE& parent, const Text& child) {
    const std::shared_ptr<const VX_STORED_FILE> file = parent.storage ? parent.storage->file : nullptr;
    if (!file || !file->definitions) return nullptr;
    auto number = file->definitionNumbers.find(nameInIndex(child));
    if (number == file->definitionNumbers.end()) number = file->definitionNumbers.find(cutName(child));
    if (number == file->definitionNumbers.end()) return nullptr;
    std::unique_ptr<VX_INSTANCE> instance =
        loadDefinition(*file->definitions, parent.hostContext, file->hasOldTexts, number->second);
    if (!instance) return nullptr;
    StorageState& state = storageState(*instance);
    state.file = file;  // for the reports within this one
    if (file->oleContents) oleContentsOf(*instance) = readOleContents(*file->oleContents, number->second);
    return instance;
}
