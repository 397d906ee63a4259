// Saves and loads the rows of a report and of its nested reports.
#include "engine/data/data.h"
#include "engine/crosstab/crosstab.h"
#include "engine/data/database/retrieve.h"
#include "engine/data/delegates.h"
#include "engine/data/groups.h"
#include "engine/data/nest.h"
#include "engine/data/query/query_mode.h"
#include "engine/documents/documents.h"
#include "engine/expr/compile.h"
#include "engine/expr/eval.h"
#include "engine/expr/value_text.h"
#include "engine/items/delegates.h"
#include "engine/items/drop_down.h"
#include "engine/model/embedded.h"
#include "engine/model/names.h"
#include "engine/model/rich_text.h"
#include "engine/storage/data_stream.h"
#include "engine/storage/state.h"
#include "engine/storage/storage.h"
#include "platform/values/number_text.h"

#include <algorithm>
#include <numeric>
#include <set>
#include <unordered_map>

namespace {

// Whether the report is generated from a crosstab object. Then the rows of its source are saved, and not the cells.
bool isCrosstab(const VX_INSTANCE& instance) { return vxGetCrosstabDef(instance) != nullptr; }

void appendParts(std::u16string& name, std::initializer_list<std::int64_t> numbers, const Text& path = {}) {
    for (const std::int64_t number : numbers) {
        name += u'_';
        appendNumber(name, number);
    }
    if (!path.empty()) name.append(u"_").append(path.view());
}

// Finds a stream by name. Some versions left out all underscores after the first eight characters of a name.
std::shared_ptr<Stream> findStream(const Storage& storage, std::u16string name) {
    if (auto stream = storage.stream(name)) return stream;
    constexpr std::ptrdiff_t beginning = 8;
    name.erase(std::remove(name.begin() + beginning, name.end(), u'_'), name.end());
    return storage.stream(name);
}

// Drop-down lists

struct StoredList {
    std::u16string stream;
    VX_INSTANCE* rows;
};

// Returns the drop-down lists of all columns. Lists within these lists are left out, because their streams would get
// names that are already used.
std::vector<StoredList> listsOf(VX_INSTANCE& instance, const std::u16string& rowPath) {
    std::vector<StoredList> lists;
    std::vector<const VX_GOB_COLUMN*> columns;
    forEachObjectAndField(instance, [&](const VX_GOB& object) {
        const auto* column = as<VX_GOB_COLUMN>(&object);
        if (column && as<DropDownOrvex>(column->edit)) columns.push_back(column);
    });
    for (const VX_GOB_COLUMN* column : columns) {
        VX_INSTANCE* const list = listReport(instance, *column);
        if (!list) continue;
        std::u16string name = u"datadddw";
        appendParts(name, {vxNestDepth(instance), column->column, std::max(0, column->rowInDetail - 1)}, Text(rowPath));
        lists.push_back({std::move(name), list});
    }
    return lists;
}

bool saveRows(VX_INSTANCE& instance, Stream& stream, Storage& nested, const DataStreamForm& form,
              const std::u16string& rowPath) {
    // The cells of a crosstab are not saved, because they can be computed again.
    VX_INSTANCE* const rows = isCrosstab(instance) ? crosstabSource(instance) : &instance;
    if (!rows) return false;
    stream.bytes = vxWriteDataStream(*rows, form);
    for (const StoredList& list : listsOf(instance, rowPath)) {
        const auto to = nested.createStream(list.stream);
        if (!to) return false;
        to->bytes = vxWriteDataStream(*list.rows, {});
    }
    return true;
}

std::vector<StoredRowName> readRows(VX_INSTANCE& instance, const Stream& stream, const Storage* nested,
                                    const DataStreamForm& form, const std::u16string& rowPath) {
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
    for (const StoredList& list : listsOf(instance, rowPath)) {
        const auto from = nested->stream(list.stream);
        if (!from) continue;  // see lacksList()
        vxResetRows(*list.rows);
        checkPinned();
        vxReadDataStream(*list.rows, from->bytes, {.hasOldTexts = form.hasOldTexts});
        if (list.rows->table->dataSource != VX_TABLE::DataSource::none) markRetrieved(*list.rows);
        tellRowsChanged(*list.rows);
    }
    return names;
}

// Exchange of changes

// Continues the exchange of changes in which the stored report took part. The stream contains a table of the reports
// that exchange changes. Returns the index in RowExchange::partners for each of them. The result is empty if there is
// no such stream, or if it can't be used.
std::vector<std::uint32_t> joinExchange(VX_INSTANCE& instance, const std::shared_ptr<Stream>& stream) {
    if (!stream) return {};
    std::vector<std::uint32_t> numbers;
    for (ByteReader table(stream->bytes); table.left() >= sizeof(std::uint32_t);)
        numbers.push_back(table.take<std::uint32_t>());
    return goOnExchanging(instance, numbers);
}

void nameRows(RowSet& rows, RowId first, std::span<const StoredRowName> names, std::span<const std::uint32_t> places) {
    if (places.empty()) return;
    for (const StoredRowName& name : names) {
        // `madeBy` is an index in the stored table of reports that exchange changes. If a row has no other name than
        // its id, some versions wrote an index beyond the end of this table.
        const auto [number, madeBy] = std::pair(name.exchanged.number, name.exchanged.madeBy);
        const bool hasPlace = madeBy < places.size();
        setExchangedName(rows, first++, {hasPlace ? places[madeBy] : places[0], hasPlace ? number : name.row});
    }
}

// Nested reports

// Where the rows of a nested report are stored: the numbers of the report objects that enclose them, and the positions
// of the parents' rows, from 1. The innermost comes first.
struct StoredPlace {
    std::u16string objects, rows;

    StoredPlace within(int object, std::int64_t row) const {
        return {decimalText(object) + (objects.empty() ? u"" : u"_") + objects,
                decimalText(row) + (rows.empty() ? u"" : u"_") + rows};
    }
    // Returns the name of the stream with the rows of a nested report. `rowNumber` is the position of the parent's row,
    // from 1. If SavedRows::areCalledByNumber is true, it is the id of this row plus 1 instead.
    std::u16string streamOf(int object, std::int64_t rowNumber) const {
        std::u16string name = u"datanest";
        appendParts(name, {rowNumber, object}, Text(within(object, 0).objects));
        if (!rows.empty()) name.append(u"_").append(rows);
        return name;
    }
};
StoredPlace placeAround(const VX_INSTANCE& instance) {
    return {std::u16string(vxNestObjectPathName(instance).view()), std::u16string(vxNestRowPathName(instance).view())};
}

// Returns all objects that show a nested report. The number of a nested report is its position in this list, from 1.
std::vector<const VX_GOB_REPORT*> reportsIn(VX_INSTANCE& parent) {
    std::vector<const VX_GOB_REPORT*> reports;
    forEachObject(parent, [&](const VX_GOB& object) {
        if (const auto* report = as<VX_GOB_REPORT>(&object)) reports.push_back(report);
    });
    return reports;
}

// Returns the rows that the filter hides and whose nested reports have to be saved: all if `object` is in the detail
// band, one of each group if it is in a group header or trailer, otherwise none.
std::vector<int> hiddenRowsShowing(VX_INSTANCE& parent, const VX_GOB& object) {
    const auto group = std::ranges::find_if(
        parent.groups, [&](const auto& each) { return object.band == &each->header || object.band == &each->trailer; });
    const bool isOfGroup = group != parent.groups.end();
    if (!isOfGroup && object.band != &parent.detail) return {};
    std::vector<int> rows;
    std::set<std::u16string> groups;
    VX_EVAL_CONTEXT context(parent, 0);
    context.buffer = RowBuffer::filtered;
    for (int row = 0; row < parent.rows.set->count(context.buffer); ++row) {
        context.moveTo(row);
        std::u16string keys;
        for (const auto& around : parent.groups)
            if (isOfGroup && around->level <= (*group)->level)
                for (const Attr& key : around->keys)
                    (keys += vxValueToPlainText(evalExactValue(key, context), columnTypeOf(key)).view()) += u'\t';
        if (!isOfGroup || groups.insert(std::move(keys)).second) rows.push_back(row);
    }
    return rows;
}

// Returns the rows of a buffer whose nested reports have to be created, so that they can be saved. Normally a nested
// report is created when it is shown. Rows that the filter hides are included, because the filter may be removed after
// loading, when there may be no database. Deleted rows are not included.
std::vector<int> rowsNeeding(VX_INSTANCE& parent, const VX_GOB_REPORT& object, RowBuffer buffer) {
    if (buffer == RowBuffer::deleted) return {};
    std::vector<int> rows =
        buffer == RowBuffer::filtered ? hiddenRowsShowing(parent, object) : rowsShowing(parent, object);
    std::ranges::sort(rows);
    return rows;
}

// Whether to save the rows of a nested report for a row of its parent. Normally each row of the parent has nested rows
// of its own. But a nested crosstab has only one source, which all rows of the parent share. If the crosstab has
// arguments and the parent has several rows, the source may have been retrieved for another row of the parent. Then it
// is not saved, and has to be retrieved again after loading.
bool hasOwnRows(const VX_INSTANCE& child, const VX_GOB_REPORT& object) {
    return !isCrosstab(child) || object.arguments.empty() || child.nest->parent->rows.set->count() == 1;
}

// The streams with the state of a nested report: its filtered and deleted rows, and changes that are not saved yet.
// Their names begin with the name of the stream that has its rows.
constexpr struct {
    RowBuffer buffer;
    const char16_t *rows, *original, *replaced;
} childBuffers[] = {{RowBuffer::primary, nullptr, u"_original", u"_replaced"},
                    {RowBuffer::deleted, u"_deleted", u"_original_deleted", u"_replaced_deleted"},
                    {RowBuffer::filtered, u"_filtered", u"_original_filtered", u"_replaced_filtered"}};
constexpr const char16_t *marksOfChild = u"_marks", *exchangeOfChild = u"_exchange";

bool hasState(const RowSet& rows) {
    const auto isChanged = [&](RowId row) {
        const RowMarks marks = rows.marks(row);
        if (marks.isNew || marks.modified || marks.updated) return true;
        for (int column = 1; column <= rows.columnCount(); ++column)
            if (rows.unrounded(row, column)) return true;
        return false;
    };
    return rows.exchange || rows.count(RowBuffer::deleted) > 0 || rows.count(RowBuffer::filtered) > 0 ||
           std::ranges::any_of(rows.rows(), isChanged);
}

bool saveState(VX_INSTANCE& child, Storage& nested, const std::u16string& name) {
    const auto put = [&](const char16_t* part, std::vector<std::byte> bytes) {
        const auto stream = nested.createStream(name + part);
        if (stream) stream->bytes = std::move(bytes);
        return stream != nullptr;
    };
    bool isWhole = put(marksOfChild, writeRowMarks(*child.rows.set));
    if (child.rows.set->exchange) isWhole &= put(exchangeOfChild, writeExchange(child));
    for (const auto& [buffer, rows, original, replaced] : childBuffers) {
        if (rows) isWhole &= put(rows, vxWriteDataStream(child, {.buffer = buffer, .hasStatus = true}));
        isWhole &= put(original, vxWriteOriginalDataStream(child, buffer));
        isWhole &= put(replaced, writeReplacedObjects(child, buffer));
    }
    return isWhole;
}

// Reads the state of a nested report. Returns false if the file does not contain it.
bool readState(VX_INSTANCE& child, const Storage& nested, const std::u16string& name,
               std::span<const std::uint32_t> places) {
    const auto marks = nested.stream(name + marksOfChild);
    if (!marks) return false;
    RowSet& all = *child.rows.set;
    const auto shown = static_cast<RowId>(all.count());  // the number of rows that were read just before
    nameRows(all, all.lastId() + 1 - shown, readRowMarks(all, marks->bytes), places);
    for (const auto& [buffer, rows, original, replaced] : childBuffers) {
        const DataStreamForm form{.buffer = buffer, .hasStatus = true};
        const RowId first = all.lastId() + 1;
        if (const auto stream = rows ? nested.stream(name + rows) : nullptr)
            nameRows(all, first, vxReadDataStream(child, stream->bytes, form), places);
        if (const auto stream = nested.stream(name + original)) vxReadOriginalDataStream(child, stream->bytes, form);
        if (const auto stream = nested.stream(name + replaced)) readReplacedObjects(child, stream->bytes, buffer);
    }
    return true;
}

// The rows of one buffer, whose nested reports saveNested() saves.
struct SavedRows {
    RowBuffer buffer = RowBuffer::primary;
    // The rows of a nested report are numbered together, whatever their buffer, because the reports within them are all
    // saved into one storage. This is how many rows of other buffers come before those of `buffer`.
    int before = 0;
    bool areCalledByNumber = false;
};

// Saves the nested reports of some rows. Returns false if writing one of them fails, but goes on with the others. If a
// nested report has no rows because there was no database, it is left out. So it can be retrieved after loading.
bool saveNested(VX_INSTANCE& parent, const SavedRows& rows, Storage& nested, const StoredPlace& place, RowState state) {
    bool isWhole = true;
    int number = 0;
    for (const VX_GOB_REPORT* object : reportsIn(parent)) {
        ++number;
        const std::vector<int> needed = rowsNeeding(parent, *object, rows.buffer);
        for (int row = 0; row < parent.rows.set->count(rows.buffer); ++row) {
            if (std::ranges::binary_search(needed, row)) vxNestCreateChild(parent, *object, row, rows.buffer);
            checkPinned();
            const auto entry = vxNestGetChildEntry(parent, *object, row, rows.buffer);
            const EnteredChild child(parent, *object, row, rows.buffer);
            if (!child || !hasOwnRows(*child, *object)) continue;
            const RowSet& within = *child->rows.set;
            if (entry->read == NestEntry::Read::nowhere && within.count() == 0) continue;
            const std::int64_t count = rows.before + row + 1;
            const bool isNumbered = rows.areCalledByNumber;
            const std::u16string name =
                place.streamOf(number, isNumbered ? parent.rows.set->rows(rows.buffer)[row] + std::int64_t{1} : count);
            const StoredPlace inner = place.within(number, count);
            const auto stream = nested.createStream(name);
            isWhole &= stream && saveRows(*child, *stream, nested, {}, inner.rows);
            isWhole &= saveNested(*child, {}, nested, inner, state);
            if (state != RowState::full || isCrosstab(*child) || !hasState(within)) continue;
            isWhole &= saveState(*child, nested, name);
            const int shown = within.count(), deleted = within.count(RowBuffer::deleted);
            isWhole &= saveNested(*child, {RowBuffer::deleted, shown}, nested, inner, state);
            isWhole &= saveNested(*child, {RowBuffer::filtered, shown + deleted}, nested, inner, state);
        }
    }
    return isWhole;
}

// The numbers of the nested reports in a file. They are noted when the report is loaded, because the program may add
// other nested reports later.
struct StoredObjects {
    std::unordered_map<const VX_GOB*, int> numbers;
    std::vector<InstanceHandle> known;

    void meet(VX_INSTANCE& parent) {
        if (std::ranges::find(known, parent.handle) != known.end()) return;
        known.push_back(parent.handle);
        int number = 0;
        for (const VX_GOB_REPORT* report : reportsIn(parent)) numbers[report] = ++number;
    }
};

// The stored rows of nested reports, for all rows of one parent. The rows of the parent are identified by the ids that
// they got when they were loaded.
class RowsWithin final : public StoredChildRows {
public:
    RowsWithin(VX_INSTANCE& parent, StoredPlace place, std::shared_ptr<StoredObjects> objects, bool hasOldTexts)
        : place_(std::move(place)), objects_(std::move(objects)), hasOldTexts_(hasOldTexts) {
        objects_->meet(parent);
    }

    // Rows of the parent with successive ids. `storage` has the streams of the nested reports in these rows. `names`
    // has the ids that the rows had when they were saved. It is empty if the names of the streams contain the positions
    // of the rows instead of their ids.
    struct Part {
        RowId first = 0, last = 0;
        std::shared_ptr<const Storage> storage;
        std::vector<StoredRowName> names;
    };
    void add(Part part) { parts_.push_back(std::move(part)); }

    Found load(VX_INSTANCE& child) override {
        // Load a crosstab only once, and show it in all rows of the parent. The columns of a crosstab are made from its
        // rows. So if it were loaded for each row of the parent, its columns could differ from row to row. But a nested
        // report must have the same columns in all rows of its parent.
        const auto hasRows = [](const ShownRows* rows) { return rows->set && rows->set->count() > 0; };
        if (isCrosstab(child) && std::ranges::any_of(allRowsOf(child), hasRows)) return Found::nothing;
        const auto object = objects_->numbers.find(child.nest->object);
        const RowId row = child.nest->parentRow;
        const auto part =
            std::ranges::find_if(parts_, [&](const Part& each) { return each.first <= row && row <= each.last; });
        if (object == objects_->numbers.end() || part == parts_.end()) return Found::nothing;
        return read(child, sourceFor(*part, row, object->second), AndState::yes);
    }

    Found lend(VX_INSTANCE& child) override {
        const auto object = objects_->numbers.find(child.nest->object);
        const auto& declared = child.table->arguments;
        if (object == objects_->numbers.end() || std::ranges::any_of(declared, &RetrievalArgument::isList))
            return Found::nothing;
        auto known = lenders_.find(object->second);
        if (known == lenders_.end()) known = lenders_.emplace(object->second, lendersOf(child, object->second)).first;
        const std::vector<std::byte> wanted = writeArguments(child);
        const auto lender = std::ranges::find(known->second, wanted, &Lender::arguments);
        return lender == known->second.end() ? Found::nothing : read(child, lender->source, AndState::no);
    }

    void forget(const VX_GOB& object) override { objects_->numbers.erase(&object); }

private:
    struct Source {
        std::shared_ptr<const Storage> storage;
        std::u16string stream;
        StoredPlace place;  // identifies the streams of the reports that are nested in this one
    };
    struct Lender {
        std::vector<std::byte> arguments;
        Source source;
    };
    // Whether to read the state of the nested report, too (see readState()). The state belongs to a single row of the
    // parent, so lend() does not read it for another row.
    enum class AndState : std::uint8_t { no, yes };

    Source sourceFor(const Part& part, RowId row, int object) const {
        const std::int64_t place = std::int64_t{row} - part.first + 1;
        const std::int64_t number =
            part.names.empty() ? place : std::int64_t{part.names[static_cast<std::size_t>(place) - 1].row} + 1;
        return {part.storage, place_.streamOf(object, number), place_.within(object, place)};
    }

    // Returns the stored rows of a nested report, together with the arguments for which they were retrieved. lend()
    // uses them for other rows of the parent that need the same arguments. A nested report without arguments has the
    // same rows for each row of its parent, so the first stored ones are enough.
    std::vector<Lender> lendersOf(VX_INSTANCE& child, int object) const {
        std::vector<Lender> lenders;
        for (const Part& part : parts_) {
            for (RowId row = part.first; row <= part.last; ++row) {
                Source source = sourceFor(part, row, object);
                try {
                    const auto stream = findStream(*part.storage, source.stream);
                    if (!stream) continue;
                    if (child.table->arguments.empty()) return {{{}, std::move(source)}};
                    const auto arguments = argumentsAfterRows(child, stream->bytes, hasOldTexts_);
                    lenders.push_back({{arguments.begin(), arguments.end()}, std::move(source)});
                    // The damage is not reported here. load() reports it if it needs the same stream.
                } catch (const BytesMissing&) {}
            }
        }
        return lenders;
    }

    Found read(VX_INSTANCE& child, const Source& source, AndState andState) const {
        bool isInOrder = false;
        try {
            const auto stream = findStream(*source.storage, source.stream);
            if (!stream) return Found::nothing;
            std::vector<std::uint32_t> places;  // must be read before the rows
            if (andState == AndState::yes)
                places = joinExchange(child, source.storage->stream(source.stream + exchangeOfChild));
            readRows(child, *stream, source.storage.get(), {.hasOldTexts = hasOldTexts_}, source.place.rows);
            if (andState == AndState::yes) isInOrder = readState(child, *source.storage, source.stream, places);
            noteRowsBack(child);
        } catch (const BytesMissing& damage) {
            logFailure("vxLoadNestedReportData", damage);
            vxResetRows(child);
            checkPinned();
            return Found::damage;
        }
        if (child.hasReports) {
            const auto within = std::make_shared<RowsWithin>(child, source.place, objects_, hasOldTexts_);
            within->add({1, child.rows.set->lastId(), source.storage, {}});
            keepWith(child, within);
        }
        arrangeRows(child, {.sorts = !isInOrder, .filters = !isInOrder});
        return Found::rows;
    }

public:
    static void keepWith(VX_INSTANCE& parent, std::shared_ptr<StoredChildRows> stored) {
        RoomState<NestedRows>& children = parent.rows.view->children;
        (children ? *children : children.make()).stored = std::move(stored);
    }

private:
    const StoredPlace place_;
    const std::shared_ptr<StoredObjects> objects_;
    const bool hasOldTexts_;
    std::vector<Part> parts_;
    std::unordered_map<int, std::vector<Lender>> lenders_;  // by object
};

// Buffers

struct StoredBuffer {
    RowBuffer buffer;
    const char16_t *data, *nested, *original, *replaced;
};
constexpr StoredBuffer buffers[] = {
    {RowBuffer::primary, u"data", u"neststg", u"original_data", u"replaced_data"},
    {RowBuffer::deleted, u"data_deleted", u"nestdata_deleted", u"original_data_deleted", u"replaced_data_deleted"},
    {RowBuffer::filtered, u"data_filtered", u"nestdata_filtered", u"original_data_filtered", u"replaced_data_filtered"},
};

void readBuffers(VX_INSTANCE& instance, const Storage& storage, RowState state) {
    const bool isOld = isOldLayout(storage), isFull = state == RowState::full;
    const bool tellsObjects = tells(storage, changedObjects);
    const auto form = [&](const StoredBuffer& row) { return DataStreamForm{row.buffer, isFull, isOld, tellsObjects}; };
    const std::vector<std::uint32_t> places = joinExchange(instance, storage.stream(u"RSM"));
    const StoredPlace place = placeAround(instance);
    std::shared_ptr<RowsWithin> within;
    for (const StoredBuffer& row : buffers) {
        const auto stream = storage.stream(row.data);
        const bool isPrimary = row.buffer == RowBuffer::primary;
        const RowId first = instance.rows.set->lastId() + 1;
        if (!stream || (!isPrimary && isCrosstab(instance))) continue;
        // Without their status, all rows count as unchanged rows of the database. The next update would delete those in
        // the deleted buffer from the database. So leave these rows out.
        if (row.buffer == RowBuffer::deleted && !isFull) continue;
        const std::shared_ptr<Storage> nested = storage.storage(row.nested);
        std::vector<StoredRowName> names = readRows(instance, *stream, nested.get(), form(row), place.rows);
        nameRows(*instance.rows.set, first, names, places);
        if (!nested || !instance.hasReports) continue;
        if (instance.processing == Processing::composite) names.clear();
        if (!within) {
            within = std::make_shared<RowsWithin>(instance, place, std::make_shared<StoredObjects>(), isOld);
            RowsWithin::keepWith(instance, within);
        }
        within->add({first, instance.rows.set->lastId(), nested, std::move(names)});
    }
    if (isCrosstab(instance)) return;
    for (const StoredBuffer& row : buffers) {
        if (const auto stream = storage.stream(row.original))
            vxReadOriginalDataStream(instance, stream->bytes, form(row));
        if (const auto stream = storage.stream(row.replaced)) readReplacedObjects(instance, stream->bytes, row.buffer);
    }
}

// Whether the stored report lacks the rows of a drop-down list. The program may have given the report this list after
// it was stored. The lists of nested reports are not checked. Neither are those of rich text reports, because some
// versions did not store them.
bool lacksList(VX_INSTANCE& instance, const Storage& storage) {
    const auto nested = storage.storage(u"neststg");
    if (!nested || instance.richTextView || isNestedChild(instance)) return false;
    return std::ranges::any_of(listsOf(instance, placeAround(instance).rows),
                               [&](const StoredList& list) { return !nested->stream(list.stream); });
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
        rows.erase(rows.begin());  // the last row of a group is the one before the next group
        rows.push_back(count);
        for (int& row : rows) --row;
        return rows;
    }
    return {0};
}

void removeRowsOfEarlierSave(Storage& storage) {
    for (const StoredBuffer& row : buffers) {
        for (const char16_t* name : {row.original, row.replaced}) storage.remove(name);
        if (row.buffer == RowBuffer::primary) continue;
        for (const char16_t* name : {row.data, row.nested}) storage.remove(name);
    }
}

Status saveStreams(VX_INSTANCE& instance, Storage& storage, RowState state) {
    syncOpenDocuments(instance);
    checkPinned();
    if (!retrieveRest(instance)) return Status::failed;
    const DataRows data(ownerOfRows(instance));
    bringRowsUpToDate(instance);
    VX_INSTANCE* const rows = isCrosstab(instance) ? crosstabSource(instance) : &instance;
    const auto isSaved = [&](const StoredBuffer& row) {
        const bool isPrimary = row.buffer == RowBuffer::primary;
        return isPrimary || (rows && state != RowState::shown && rows->rows.set->count(row.buffer) > 0);
    };
    removeRowsOfEarlierSave(storage);
    Status result = Status::ok;
    const StoredPlace place = placeAround(instance);
    for (const StoredBuffer& row : buffers) {
        if (!isSaved(row)) continue;
        const auto stream = storage.createStream(row.data);
        const auto nested = storage.createStorage(row.nested);
        if (!stream || !nested) return Status::storageFailed;
        const DataStreamForm form{.buffer = row.buffer, .hasStatus = state == RowState::full};
        if (row.buffer != RowBuffer::primary)
            stream->bytes = vxWriteDataStream(*rows, form);
        else if (!saveRows(instance, *stream, *nested, form, place.rows))
            result = Status::storageFailed;
        if (row.buffer != RowBuffer::primary && isCrosstab(instance)) continue;
        const bool areCalledByNumber = form.hasStatus && instance.processing != Processing::composite;
        if (!saveNested(instance, {row.buffer, 0, areCalledByNumber}, *nested, place, state))
            result = Status::storageFailed;
    }
    if (!rows || state == RowState::shown) return result;
    for (const StoredBuffer& row : buffers) {
        if (!isSaved(row)) continue;
        if (const auto stream = storage.createStream(row.original))
            stream->bytes = vxWriteOriginalDataStream(*rows, row.buffer);
        if (const auto stream = storage.createStream(row.replaced))
            stream->bytes = writeReplacedObjects(*rows, row.buffer);
    }
    return result;
}

Status vxSaveDataStreams(VX_INSTANCE& instance, Storage& storage, RowState state) {
    // A crosstab that was not retrieved has no rows to save. Don't change the storage, which may have rows from an
    // earlier save.
    if (isCrosstab(instance) && !crosstabSource(instance)) return Status::storageFailed;
    const NeededChildren children(instance);
    const Status saved = saveStreams(instance, storage, state);
    return children.areRead() ? saved : Status::failed;
}

Status loadStoredRows(VX_INSTANCE& shows, const Storage& storage, RowState state) {
    VX_INSTANCE& instance = ownerOfRows(shows);
    const auto rowsThere = storage.stream(u"data");
    if (!rowsThere) return Status::storageFailed;
    const DataRows data(instance);
    vxResetRows(instance);
    checkPinned();
    Status result = Status::ok;
    try {
        // If there were no rows, the stream may contain only their count, which is 0.
        if (rowsThere->bytes != std::vector<std::byte>(sizeof(std::uint32_t))) {
            readBuffers(instance, storage, state);
            // Checked last, so that the rows are loaded even if a list is missing.
            mustHold(!lacksList(instance, storage));
        }
    } catch (const BytesMissing& damage) {
        logFailure("loadStoredRows", damage);
        result = Status::storageFailed;
    }
    // Rows that were saved with their status keep their order, and so do the rows of a report that was loaded from a
    // file. The cells of a crosstab are sorted, because they are computed again.
    const bool isInOrder = (state == RowState::full || storageState(instance).file) && !isCrosstab(instance);
    arrangeRows(instance, {.sorts = !isInOrder, .filters = !isInOrder});
    RowSet& rows = *instance.rows.set;
    if (state == RowState::full)  // hidden rows must be tested again unless the filter of this report hid them
        rows.filterChanged = !storageState(instance).file || !tells(storage, appliedFilter);
    noteRowsBack(instance);
    databaseDelegates(instance).window->showFirstRow(instance);
    checkPinned();
    return result;
}
