// The rows of a report and of those within it.
#include "engine/data/data.h"
#include "engine/crosstab/crosstab.h"
#include "engine/data/groups.h"
#include "engine/data/nest.h"
#include "engine/data/query/query_mode.h"
#include "engine/data/questions.h"
#include "engine/documents/documents.h"
#include "engine/items/drop_down.h"
#include "engine/items/questions.h"
#include "engine/model/embedded.h"
#include "engine/model/names.h"
#include "engine/storage/data_stream.h"
#include "engine/storage/state.h"
#include "engine/storage/storage.h"

#include <numeric>

namespace {

// What is saved of one are the rows behind it. A report may have its looks without being one.
bool isCrosstab(const VX_INSTANCE& instance) { return vxGetCrosstabDef(instance) != nullptr; }

void appendParts(std::u16string& name, std::initializer_list<std::int64_t> numbers, const Text& path = {}) {
    for (const std::int64_t number : numbers) {
        name += u'_';
        appendNumber(name, number);
    }
    if (!path.empty()) name.append(u"_").append(path.view());
}

// Some versions left the underscores out behind the beginning of a name.
std::shared_ptr<Stream> findStream(const Storage& storage, std::u16string name) {
    if (auto stream = storage.stream(name)) return stream;
    constexpr std::ptrdiff_t beginning = 8;
    name.erase(std::remove(name.begin() + beginning, name.end(), u'_'), name.end());
    return storage.stream(name);
}

// Lists of drop-down columns

struct StoredList {
    std::u16string stream;
    VX_INSTANCE* rows;
};

// A list within a list has no place of its own: it would get the name of another one.
std::vector<StoredList> listsOf(VX_INSTANCE& instance) {
    std::vector<StoredList> lists;
    std::vector<const VX_GOB_COLUMN*> columns;
    forEachObject(instance, [&](const VX_GOB& object) {
        const auto* column = as<VX_GOB_COLUMN>(&object);
        if (column && as<DropDownOrvex>(column->edit)) columns.push_back(column);
    });
    for (const VX_GOB_COLUMN* column : columns) {
        VX_INSTANCE* const list = listReport(instance, *column);
        if (!list) continue;
        std::u16string name = u"datadddw";
        appendParts(name, {vxNestDepth(instance), column->column, std::max(0, column->rowInDetail - 1)},
                    vxNestRowPathName(instance));
        lists.push_back({std::move(name), list});
    }
    return lists;
}

bool saveRows(VX_INSTANCE& instance, Stream& stream, Storage& nested, const DataStreamForm& form) {
    VX_INSTANCE* const rows = isCrosstab(instance) ? crosstabSource(instance) : &instance;  // cells are computed again
    if (!rows) return false;
    stream.bytes = vxWriteDataStream(*rows, form);
    for (const StoredList& list : listsOf(instance)) {
        const auto to = nested.createStream(list.stream);
        if (!to) return false;
        to->bytes = vxWriteDataStream(*list.rows, {});
    }
    return true;
}

std::vector<StoredRowName> readRows(VX_INSTANCE& instance, const Stream& stream, const Storage* nested,
                                    const DataStreamForm& form) {
    std::vector<StoredRowName> names;
    if (isCrosstab(instance)) {
        auto table = std::make_unique<VX_TABLE>();
        table->columns = describedColumns(stream.bytes, form.hasOldTexts);
        table->arguments = instance.table->arguments;
        VX_INSTANCE& source = makeCrosstabSource(instance, std::move(table));
        vxReadDataStream(source, stream.bytes, form);
        instance.rows.set->arguments = source.rows.set->arguments;
        vxCrosstabCalcData(instance);
        checkPinned();
    } else {
        names = vxReadDataStream(instance, stream.bytes, form);
    }
    if (!nested || form.buffer != RowBuffer::primary) return names;
    for (const StoredList& list : listsOf(instance)) {
        const auto from = nested->stream(list.stream);
        mustHold(from != nullptr);
        vxResetRows(*list.rows);
        checkPinned();
        vxReadDataStream(*list.rows, from->bytes, {.hasOldTexts = form.hasOldTexts});
        tellRowsChanged(*list.rows);
    }
    return names;
}

// Nested reports

// The rows of the parents of a report, innermost first, by their places when they were saved.
Text savedRowPath(const VX_INSTANCE& instance) {
    std::u16string path;
    for (const VX_INSTANCE* level = &instance; isNestedChild(*level); level = level->nest->parent) {
        if (!path.empty()) path += u'_';
        appendNumber(path, level->nest->parentRow);
    }
    return Text(path);
}

std::u16string nestedName(const VX_INSTANCE& child, std::int64_t row, const Text& rowPath) {
    std::u16string name = u"datanest";
    appendParts(name, {row, child.nest->objectNumber}, vxNestObjectPathName(child));
    if (!rowPath.empty()) name.append(u"_").append(rowPath.view());
    return name;
}

// Whoever lays a report out makes the children that it needs. All of them have to be there now.
void makeChildren(VX_INSTANCE& parent, const VX_GOB_REPORT& object) {
    for (const int row : rowsShowing(parent, object)) {
        vxNestCreateChild(parent, object, row);
        checkPinned();
    }
}

// A crosstab has the source of one parent row at a time. That is the one of all rows unless its arguments differ: then
// it is retrieved again.
bool hasOwnRows(const VX_INSTANCE& child, const VX_GOB_REPORT& object) {
    return !isCrosstab(child) || object.arguments.empty() || child.nest->parent->rows.set->count() == 1;
}

// What waits to be sent from a report within stands beside its rows, where older versions do not look.
constexpr struct {
    RowBuffer buffer;
    const char16_t *rows, *original;
} childBuffers[] = {{RowBuffer::primary, nullptr, u"_original"},
                    {RowBuffer::deleted, u"_deleted", u"_original_deleted"},
                    {RowBuffer::filtered, u"_filtered", u"_original_filtered"}};
constexpr const char16_t* marksOfChild = u"_marks";

bool hasState(const RowSet& rows) {
    const auto isChanged = [&](RowId row) {
        const RowMarks marks = rows.marks(row);
        return marks.isNew || marks.modified || marks.updated;
    };
    return rows.count(RowBuffer::deleted) > 0 || rows.count(RowBuffer::filtered) > 0 ||
           std::ranges::any_of(rows.rows(), isChanged);
}

bool saveState(VX_INSTANCE& child, Storage& nested, const std::u16string& name) {
    if (isCrosstab(child) || !hasState(*child.rows.set)) return true;
    const auto put = [&](const char16_t* part, std::vector<std::byte> bytes) {
        const auto stream = nested.createStream(name + part);
        if (stream) stream->bytes = std::move(bytes);
        return stream != nullptr;
    };
    bool isWhole = put(marksOfChild, writeRowMarks(*child.rows.set));
    for (const auto& [buffer, rows, original] : childBuffers) {
        if (rows) isWhole &= put(rows, vxWriteDataStream(child, {.buffer = buffer, .hasStatus = true}));
        isWhole &= put(original, vxWriteOriginalDataStream(child, buffer));
    }
    return isWhole;
}

// False when nothing waits there, or the file tells nothing of it.
bool readState(VX_INSTANCE& child, const Storage& nested, const std::u16string& name) {
    const auto marks = nested.stream(name + marksOfChild);
    if (!marks) return false;
    readRowMarks(*child.rows.set, marks->bytes);
    for (const auto& [buffer, rows, original] : childBuffers) {
        const DataStreamForm form{.buffer = buffer, .hasStatus = true};
        if (const auto stream = rows ? nested.stream(name + rows) : nullptr)
            vxReadDataStream(child, stream->bytes, form);
        if (const auto stream = nested.stream(name + original)) vxReadOriginalDataStream(child, stream->bytes, form);
    }
    return true;
}

// Rows of the outermost report have a number of their own when their state is saved too.
// False when some cannot be saved; all others are.
bool saveNested(VX_INSTANCE& parent, Storage& nested, bool namesRowsByNumber, RowState state) {
    bool isWhole = true;
    std::vector<const VX_GOB_REPORT*> objects;
    forEachObject(parent, [&](const VX_GOB& object) {
        if (const auto* report = as<VX_GOB_REPORT>(&object)) objects.push_back(report);
    });
    for (const VX_GOB_REPORT* object : objects) {
        makeChildren(parent, *object);
        for (int row = 0; row < parent.rows.set->count(); ++row) {
            const EnteredChild child(parent, *object, row);
            if (!child || !hasOwnRows(*child, *object)) continue;
            const std::int64_t number = namesRowsByNumber ? parent.rows.set->rows()[row] : row;
            const std::u16string name = nestedName(*child, number + 1, vxNestRowPathName(parent));
            const auto stream = nested.createStream(name);
            isWhole &= stream && saveRows(*child, *stream, nested, {});
            if (state == RowState::full) isWhole &= saveState(*child, nested, name);
            isWhole &= saveNested(*child, nested, false, state);
        }
    }
    return isWhole;
}

class NestedRows final : public StoredChildRows {
public:
    NestedRows(VX_INSTANCE& instance, std::shared_ptr<const Storage> storage, std::vector<StoredRowName> names,
               bool hasOldTexts)
        : storage_(std::move(storage)),
          names_(std::move(names)),
          hasOldTexts_(hasOldTexts),
          rows_(instance.rows.set),
          generation_(rows_.lock()->generation()),
          count_(rows_.lock()->lastId()) {}

    // Rows are numbered from 1 when they are loaded, so their numbers are the places that they had.
    bool load(VX_INSTANCE& child) override {
        VX_INSTANCE& parent = *child.nest->parent;
        const RowId row = child.nest->parentRow;
        if (!knows(child)) return false;
        // The columns of a crosstab come from its rows, so it is made once, and all rows of its parent show it.
        const auto hasRows = [](const ShownRows* rows) { return rows->set && rows->set->count() > 0; };
        if (isCrosstab(child) && std::ranges::any_of(allRowsOf(child), hasRows)) return false;
        const bool hasNumber = !isNestedChild(parent) && row <= names_.size();
        const std::int64_t number = hasNumber ? std::int64_t{names_[row - 1].row} + 1 : row;
        const std::u16string name = nestedName(child, number, savedRowPath(parent));
        const auto stream = findStream(*storage_, name);
        if (!stream) return !isCrosstab(child);
        bool isInOrder = false;
        try {
            readRows(child, *stream, storage_.get(), {.hasOldTexts = hasOldTexts_});
            isInOrder = readState(child, *storage_, name);
        } catch (const BytesMissing& damage) { logFailure("vxLoadNestedReportData", damage); }
        arrangeRows(child, {.sorts = !isInOrder, .filters = !isInOrder});
        return true;
    }

private:
    bool knows(const VX_INSTANCE& child) const {
        const VX_INSTANCE* level = &child;
        while (isNestedChild(*level->nest->parent)) level = level->nest->parent;
        const std::shared_ptr<RowSet> rows = rows_.lock();
        return rows && rows == level->nest->parent->rows.set && rows->generation() == generation_ &&
               level->nest->parentRow <= count_;
    }

    const std::shared_ptr<const Storage> storage_;
    const std::vector<StoredRowName> names_;
    const bool hasOldTexts_;
    const std::weak_ptr<RowSet> rows_;
    const std::uint32_t generation_;
    const RowId count_;
};

// Buffers

struct StoredBuffer {
    RowBuffer buffer;
    const char16_t *data, *nested, *original;
};
constexpr StoredBuffer buffers[] = {
    {RowBuffer::primary, u"data", u"neststg", u"original_data"},
    {RowBuffer::deleted, u"data_deleted", u"nestdata_deleted", u"original_data_deleted"},
    {RowBuffer::filtered, u"data_filtered", u"nestdata_filtered", u"original_data_filtered"},
};

// The report speaks for the one that was saved: it knows the rows by the same names. Answers what the places in the
// table there mean here; nothing when there is none, or one that cannot be taken over.
std::vector<std::uint32_t> joinExchange(VX_INSTANCE& instance, const Storage& storage) {
    const auto stream = storage.stream(u"RSM");
    if (!stream || stream->bytes.size() < sizeof(std::uint32_t)) return {};
    ByteReader table(stream->bytes);
    const auto count = table.take<std::uint32_t>();
    constexpr std::size_t idAndCounts = 3 * sizeof(std::uint32_t);
    if (count == 0 || count > mostPartners || table.left() < count * idAndCounts) return {};
    std::vector<std::uint32_t> ids;
    for (std::uint32_t i = 0; i < count; ++i) ids.push_back(ByteReader(table.take(idAndCounts)).take<std::uint32_t>());
    auto joined = vxReadChangeSyncTable(instance, ids);
    if (!joined) return {};
    instance.rows.set->exchange = std::move(joined->exchange);
    joined->placeOf.resize(ids.size());
    return std::move(joined->placeOf);
}

void nameRows(RowSet& rows, RowId first, std::span<const StoredRowName> names, std::span<const std::uint32_t> places) {
    for (const StoredRowName& name : names) {
        // Some versions name a place behind the last one when a row has no other name than its id.
        const auto [number, madeBy] = std::pair(name.exchanged.number, name.exchanged.madeBy);
        const bool hasPlace = madeBy < places.size();
        setExchangedName(rows, first++, {hasPlace ? places[madeBy] : places[0], hasPlace ? number : name.row});
    }
}

void readBuffers(VX_INSTANCE& instance, const Storage& storage, RowState state) {
    const bool isOld = isOldLayout(storage), isFull = state == RowState::full;
    const std::shared_ptr<Storage> nested = storage.storage(u"neststg");
    const bool tellsObjects = tells(storage, changedObjects);
    const auto form = [&](const StoredBuffer& row) { return DataStreamForm{row.buffer, isFull, isOld, tellsObjects}; };
    const std::vector<std::uint32_t> places = joinExchange(instance, storage);
    for (const StoredBuffer& row : buffers) {
        const auto stream = storage.stream(row.data);
        const bool isPrimary = row.buffer == RowBuffer::primary;
        const RowId first = instance.rows.set->lastId() + 1;
        if (!stream || (!isPrimary && isCrosstab(instance))) continue;
        // Without their state no rows wait to be sent, and those that were removed would wait for their DELETE.
        if (row.buffer == RowBuffer::deleted && !isFull) continue;
        std::vector<StoredRowName> names = readRows(instance, *stream, isPrimary ? nested.get() : nullptr, form(row));
        if (!places.empty()) nameRows(*instance.rows.set, first, names, places);
        if (!isPrimary || !nested || !instance.hasReports) continue;
        if (instance.processing == Processing::composite) names.clear();
        nestState(instance).stored = std::make_shared<NestedRows>(instance, nested, std::move(names), isOld);
    }
    if (isCrosstab(instance)) return;
    for (const StoredBuffer& row : buffers)
        if (const auto stream = storage.stream(row.original))
            vxReadOriginalDataStream(instance, stream->bytes, form(row));
}

}  // namespace

std::vector<int> rowsShowing(VX_INSTANCE& parent, const VX_GOB& object) {
    const int count = parent.rows.set->count();
    if (count == 0) return {};
    if (object.band == &parent.summary || object.band == &parent.footer) return {count - 1};
    if (object.band == &parent.detail) {
        std::vector<int> all(count);
        std::iota(all.begin(), all.end(), 0);
        return all;
    }
    for (const auto& group : parent.groups) {
        if (object.band != &group->header && object.band != &group->trailer) continue;
        std::vector<int> rows = groupsOf(parent).firstRows[group->level];
        if (object.band == &group->header || rows.empty()) return rows;
        rows.erase(rows.begin());  // a group ends where the next one begins
        rows.push_back(count);
        for (int& row : rows) --row;
        return rows;
    }
    return {0};
}

Status saveStreams(VX_INSTANCE& instance, Storage& storage, RowState state) {
    bringDocumentsBack(instance);
    checkPinned();
    if (!retrieveRest(instance)) return Status::failed;
    const DataRows data(ownerOfRows(instance));
    bringRowsUpToDate(instance);
    VX_INSTANCE* const rows = isCrosstab(instance) ? crosstabSource(instance) : &instance;
    const auto isSaved = [&](const StoredBuffer& row) {
        const bool isPrimary = row.buffer == RowBuffer::primary;
        return isPrimary || (rows && state != RowState::shown && rows->rows.set->count(row.buffer) > 0);
    };
    Status result = Status::ok;
    for (const StoredBuffer& row : buffers) {
        if (!isSaved(row)) continue;
        const auto stream = storage.createStream(row.data);
        const auto nested = storage.createStorage(row.nested);
        if (!stream || !nested) return Status::storageFailed;
        const DataStreamForm form{.buffer = row.buffer, .hasStatus = state == RowState::full};
        if (row.buffer != RowBuffer::primary) {
            stream->bytes = vxWriteDataStream(*rows, form);
            continue;
        }
        if (!saveRows(instance, *stream, *nested, form)) result = Status::storageFailed;
        if (!saveNested(instance, *nested, form.hasStatus && instance.processing != Processing::composite, state))
            result = Status::storageFailed;
    }
    if (!rows || state == RowState::shown) return result;
    for (const StoredBuffer& row : buffers) {
        const auto original = isSaved(row) ? storage.createStream(row.original) : nullptr;
        if (original) original->bytes = vxWriteOriginalDataStream(*rows, row.buffer);
    }
    return result;
}

Status vxSaveDataStreams(VX_INSTANCE& instance, Storage& storage, RowState state) {
    const NeededChildren children(instance);
    const Status saved = saveStreams(instance, storage, state);
    return children.areRead() ? saved : Status::failed;
}

Status loadStoredRows(VX_INSTANCE& shows, const Storage& storage, RowState state) {
    VX_INSTANCE& instance = ownerOfRows(shows);
    if (!storage.stream(u"data")) return Status::storageFailed;
    const DataRows data(instance);
    vxResetRows(instance);
    checkPinned();
    Status result = Status::ok;
    try {
        readBuffers(instance, storage, state);
    } catch (const BytesMissing& damage) {
        logFailure("loadStoredRows", damage);
        result = Status::storageFailed;
    }
    // Rows that came with their report are in the order in which they were saved, but the cells of a crosstab are new.
    const bool isInOrder = (state == RowState::full || storageState(instance).file) && !isCrosstab(instance);
    arrangeRows(instance, {.sorts = !isInOrder, .filters = !isInOrder});
    RowSet& rows = *instance.rows.set;
    if (state == RowState::full)  // and another report may have another filter
        rows.filterChanged = !storageState(instance).file || !tells(storage, appliedFilter);
    if (rows.exchange) rows.exchange->writtenAt = rows.valueChanges();  // what came is no change made here
    databaseAnswers(instance).window->showFirstRow(instance);
    checkPinned();
    return result;
}
