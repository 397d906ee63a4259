#include "engine/web/posted/changes.h"

#include "engine/data/data.h"
#include "engine/edit/edit.h"
#include "engine/expr/compare.h"
#include "engine/items/typed_text.h"
#include "engine/web/gen_args.h"
#include "engine/web/script/script_text.h"
#include "engine/web/script/values.h"
#include "platform/values/date_time.h"
#include "platform/values/decimal.h"
#include "platform/values/encryption.h"
#include "platform/values/number_text.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <unordered_set>

namespace {

// Reads a value that a page has sent. Numbers and dates have a neutral form, not that of the user's region.
std::optional<Value> posted(const Text& text, ColumnType type) {
    const auto ifRead = [](const auto& value) { return value ? std::optional<Value>(*value) : std::nullopt; };
    const auto asNumber = [](const auto& number) {
        return number ? std::optional<Value>(static_cast<double>(*number)) : std::nullopt;
    };
    if (!text.given()) return Value();
    switch (type) {
        case ColumnType::text:
            return text;
        case ColumnType::datetime:
        case ColumnType::date:
        case ColumnType::time:
            return ifRead(parseDateTime(text, partsOf(type)));
        case ColumnType::decimal:
            return ifRead(parseDecimal(text, keepScale, NumberForm::neutral));
        case ColumnType::real: {
            const std::optional<double> number = parseNumber(text, NumberForm::neutral);
            const bool fits = number && std::abs(*number) <= std::numeric_limits<float>::max();
            return fits ? std::optional<Value>(double{static_cast<float>(*number)}) : std::nullopt;
        }
        case ColumnType::wholeNumber:
            return asNumber(parseLong(text, NumberForm::neutral));
        case ColumnType::unsignedNumber:
            return asNumber(parseULong(text, NumberForm::neutral));
        case ColumnType::number:
            return ifRead(parseNumber(text, NumberForm::neutral));
        default:
            return std::nullopt;
    }
}

// Returns a value as it would come back from a page. It may be less exact than the value in the database.
std::optional<Value> asPosted(const SeenValue& held) {
    const std::optional<std::u16string> text = stateText(held.type, held.value);
    return posted(text ? Text(*text) : Text(), held.type);
}

bool isSame(const Value& value, const Value& wanted) {
    if (isNull(value) || isNull(wanted)) return isNull(value) && isNull(wanted);
    if (const Text* text = std::get_if<Text>(&value))
        return equalButForBlanks(withoutBroken(*text), std::get<Text>(wanted));
    return compareValues(value, wanted) == 0;
}

// Returns a hash of a value. Values that isSame() regards as equal have the same hash. Numbers are rounded down after
// `aside` was added, so 3 and 2.9999999999 have the same hash, too.
std::size_t signOf(const Value& value) {
    constexpr double aside = 0.31415926535897931;
    if (isNull(value)) return 0;
    if (const Text* text = std::get_if<Text>(&value)) {
        std::u16string sign = withoutBroken(*text);
        std::erase(sign, u' ');
        return std::hash<std::u16string>()(sign);
    }
    if (const VX_DATETIME* moment = std::get_if<VX_DATETIME>(&value))
        return hasDate(*moment) ? static_cast<std::size_t>((moment->year * 12 + moment->month) * 31 + moment->day) : 0;
    return std::hash<double>()(std::floor(numberIn(value) + aside));
}

}  // namespace

PostedChanges::PostedChanges(VX_INSTANCE& instance, std::vector<KeylessRow> keyless, std::vector<StoredRow> stored)
    : instance_(instance),
      owner_(ownerOfRows(instance)),
      data_(owner_),
      rows_(owner_.rows.set),
      generation_(rows_->generation()),
      keyless_(std::move(keyless)),
      stored_(std::move(stored)) {}

PostedChanges::~PostedChanges() {
    if (areRowsThere()) takeBackTo(0);
}

void PostedChanges::takeBackTo(std::size_t done) {
    for (; steps_.size() > done; steps_.pop_back()) takeBack(steps_.back());
}

bool PostedChanges::areRowsThere() const { return rows_->generation() == generation_ && !rows_->isWalked(); }

void PostedChanges::takeBack(const Step& step) {
    using enum RowBuffer;
    switch (step.kind) {
        case Step::edited:
            rows_->store(step.row, step.place, step.value);
            rows_->setOriginal(step.row, step.place, step.original);
            return rows_->setMarks(step.row, step.marks);
        case Step::marked:
            return rows_->setMarks(step.row, step.marks);
        case Step::expected:
            return rows_->setUnrounded(step.row, step.place, step.original);
        case Step::inserted:
            if (const int place = rows_->positionOf(step.row, primary); place >= 0) rows_->discard(primary, place, 1);
            return;
        case Step::deleted:
            if (const int place = rows_->positionOf(step.row, deleted); place >= 0)
                rows_->move(deleted, place, 1, primary, std::min(step.place, rows_->count()));
    }
}

// Rows

std::optional<PostedChanges::Key> PostedChanges::keyIn(const std::vector<VX_HTML_VALUE>& given) const {
    Key key;
    for (const VX_HTML_VALUE& each : given) {
        if (!owner_.table->hasColumn(each.column)) return {};
        std::optional<Value> value = posted(each.text, owner_.table->column(each.column).type);
        if (!value) return {};
        key.emplace_back(each.column, *std::move(value));
    }
    return key;
}

bool PostedChanges::hasKey(RowId row, const Key& key) const {
    return std::ranges::all_of(
        key, [&](const auto& each) { return isSame(rows_->valueBefore(row, each.first), each.second); });
}

std::vector<RowId> PostedChanges::rowsLike(const Key& key) const {
    const auto isThere = [&](RowId row) { return rows_->positionOf(row, RowBuffer::primary) >= 0; };
    if (keys_.last == 0) {
        keys_.last = rows_->lastId();
        for (const RowId row : rows_->rows())
            if (rows_->marks(row).isNew) keys_.newRows.push_back(row);
    }
    std::vector<RowId> found;
    std::size_t fewest = std::numeric_limits<std::size_t>::max();
    for (const auto& [column, value] : key) {
        if (fewest <= 1) break;  // at most one row is left, so more columns would only cost time
        auto& known = keys_.rows[column];
        if (known.empty())
            for (const RowId row : rows_->rows())
                if (!rows_->marks(row).isNew) known.emplace(signOf(rows_->valueBefore(row, column)), row);
        const std::size_t sign = signOf(value), count = known.count(sign);
        if (count >= fewest) continue;
        fewest = count;
        found.clear();
        for (auto [each, end] = known.equal_range(sign); each != end; ++each) found.push_back(each->second);
    }
    found.insert(found.end(), keys_.newRows.begin(), keys_.newRows.end());
    for (RowId row = keys_.last + 1; row <= rows_->lastId(); ++row) found.push_back(row);
    std::erase_if(found, [&](RowId row) { return !isThere(row); });
    return found;
}

std::vector<RowId> PostedChanges::rowsWith(const Key& key) const {
    std::vector<RowId> rows = rowsLike(key);
    std::erase_if(rows, [&](RowId row) { return !hasKey(row, key); });
    return rows;
}

const StoredRow* PostedChanges::storedFrom(int pageRow) const {
    const auto found = std::ranges::find(stored_, pageRow, &StoredRow::pageRow);
    return found == stored_.end() ? nullptr : &*found;
}

int PostedChanges::positionOf(int pageRow, const std::vector<VX_HTML_VALUE>& given) const {
    const auto onlyOneWith = [&](const Key& key) {  // -1 if there is no such row, or more than one
        const std::vector<RowId> rows = rowsWith(key);
        return rows.size() == 1 ? rows_->positionOf(rows.front(), RowBuffer::primary) : -1;
    };
    for (const KeylessRow& each : keyless_)
        if (each.place == pageRow) return rows_->positionOf(each.row, RowBuffer::primary);
    if (const StoredRow* const stored = storedFrom(pageRow)) return onlyOneWith(stored->key);
    const std::optional<Key> key = keyIn(given);
    if (pageRow >= 0 && pageRow < rows_->count()) {
        const RowId there = rows_->rows()[pageRow];
        // A row that is not stored yet may have got its key since the page was made.
        const bool hadNone = !given.empty() && !given.front().text.given() && rows_->marks(there).isNew;
        if (hadNone || (key && hasKey(there, *key))) return pageRow;
    }
    return key && !key->empty() ? onlyOneWith(*key) : -1;
}

void PostedChanges::meetAgain(const std::vector<VX_HTML_CHANGE>& fromPage) {
    // Remembers the hash for each position. stored_ can contain many rows with the same position, because the user can
    // store a new row and then enter the next one in its place.
    std::unordered_map<int, std::u16string> signs;
    const auto signOfRow = [&](int pageRow) {
        const auto [sign, isNew] = signs.try_emplace(pageRow);
        if (isNew) sign->second = fingerprintOfValues(fromPage, pageRow);
        return std::u16string_view(sign->second);
    };
    // Keep the rows without a hash. They were not new when they were stored, so the user cannot have entered another
    // new row in their position.
    std::erase_if(stored_, [&](const StoredRow& stored) {
        return !stored.sent.empty() && stored.sent != signOfRow(stored.pageRow);
    });
    std::erase_if(keyless_, [&](const KeylessRow& known) {
        const bool hasValues = std::ranges::find(fromPage, known.place, &VX_HTML_CHANGE::pageRow) != fromPage.end();
        // The page has sent values for this row before, but now it sends none: the user has gone back to the page, and
        // sees an empty row there.
        const bool isEmptyAgain = !hasValues && known.wasEmpty && !known.sent.empty();
        return known.isStored && known.sent != signOfRow(known.place) && (hasValues || isEmptyAgain);
    });
}

bool PostedChanges::knows(int pageRow) const {
    return storedFrom(pageRow) || std::ranges::find(keyless_, pageRow, &KeylessRow::place) != keyless_.end();
}

bool PostedChanges::isStoredAsSent(int pageRow) const {
    const StoredRow* const stored = storedFrom(pageRow);
    return (stored && !stored->sent.empty()) || std::ranges::any_of(keyless_, [&](const KeylessRow& known) {
               return known.isStored && known.place == pageRow;
           });
}

// Changes

void PostedChanges::hear(const std::vector<VX_HTML_CHANGE>& changes, MadeBy madeBy) {
    for (const VX_HTML_CHANGE& change : changes) {
        const int place = change.kind == VX_HTML_CHANGE::modify ? positionOf(change.pageRow, change.key) : -1;
        if (place < 0) continue;
        for (const VX_HTML_VALUE& given : change.values)
            if (const auto value = owner_.table->hasColumn(given.column) ? valueOf(given, madeBy) : std::nullopt)
                wishes_[rows_->rows()[place]].emplace_back(given.column, *value);
    }
}

Status PostedChanges::carryOut(const std::vector<VX_HTML_CHANGE>& changes, MadeBy madeBy) {
    Status result = Status::ok;
    const auto note = [&](Status status) { result = result == Status::ok ? status : result; };
    for (const VX_HTML_CHANGE& change : changes) note(carryOut(change, madeBy));
    note(enter(std::exchange(entries_, {})));
    return result;
}

// Enters the values of the user. Their order is not known, and whether a field is protected or a value is valid may
// depend on other fields. So all values are checked before any of them is entered. Those that were refused are checked
// again after the others have been entered.
Status PostedChanges::enter(std::vector<Entry> entries) {
    constexpr int most = 10;  // rounds; each one checks again what was refused before
    for (int round = 0; !entries.empty(); ++round) {
        std::vector<Entry> accepted, refused;
        for (Entry& entry : entries) {
            const int place = rows_->positionOf(entry.row, RowBuffer::primary);
            const std::uint64_t before = rows_->changes();
            std::optional<Value> value = enteredValue(instance_, entry.value, place, entry.column);
            checkPinned();
            if (rows_->changes() != before) keys_ = {};  // the program has changed the rows
            if (!areRowsThere()) return Status::badArgument;
            if (value) entry.value = *std::move(value);
            if (value || !isThere(entry)) (value ? accepted : refused).push_back(std::move(entry));
        }
        if ((accepted.empty() && !refused.empty()) || round == most) return Status::badArgument;
        for (const Entry& entry : accepted) edit(entry.row, entry.column, entry.value);
        entries = std::move(refused);
    }
    return Status::ok;
}

Status PostedChanges::bringBack(const std::vector<VX_HTML_CHANGE>& known, PlacesOfRows places) {
    Status result = Status::ok;
    std::vector<std::pair<int, RowId>> changed;
    for (const VX_HTML_CHANGE& change : known) {
        const std::size_t done = steps_.size();
        const Status status = carryOut(change, MadeBy::engine);
        if (status != Status::ok) {  // for example because another user has deleted the row
            result = status;
            takeBackTo(done);
        } else if (steps_.size() > done &&
                   (change.kind == VX_HTML_CHANGE::insert || change.kind == VX_HTML_CHANGE::modify)) {
            changed.emplace_back(change.pageRow, steps_[done].row);
        }
    }
    keep();
    if (places == PlacesOfRows::ofPage && areRowsThere()) putAt(std::move(changed));
    return result;
}

// Moves changed rows to their positions on the page. The report was sorted before these changes were applied, so by the
// old values of the rows.
void PostedChanges::putAt(std::vector<std::pair<int, RowId>> places) {
    std::ranges::sort(places);
    std::vector<RowId> order;
    for (const RowId row : rows_->rows())
        if (std::ranges::find(places, row, &std::pair<int, RowId>::second) == places.end()) order.push_back(row);
    for (const auto& [place, row] : places)
        if (rows_->positionOf(row, RowBuffer::primary) >= 0)
            order.insert(order.begin() + std::clamp(place, 0, static_cast<int>(order.size())), row);
    RowIds arranged;
    arranged.reserve(order.size());
    for (const RowId row : order) arranged.push_back(row);
    rows_->arrange(RowBuffer::primary, std::move(arranged));
    tellRowsChanged(owner_);
}

Status PostedChanges::carryOut(const VX_HTML_CHANGE& change, MadeBy madeBy) {
    if (change.kind == VX_HTML_CHANGE::insert) {
        const int end = rows_->count(), place = change.pageRow >= 0 ? std::min(change.pageRow, end) : end;
        const RowId row = vxMakeInitialRow(owner_, place);
        steps_.push_back({Step::inserted, row});
        if (madeBy == MadeBy::engine) keyless_.push_back({change.pageRow, row, false});
        return setValues(row, change, madeBy);
    }
    // Enter the values of earlier changes first, because this change may delete their row, or mark it as not modified.
    if (change.kind != VX_HTML_CHANGE::modify)
        if (const Status status = enter(std::exchange(entries_, {})); status != Status::ok) return status;
    const bool isRemoved = change.kind == VX_HTML_CHANGE::remove;
    // If the report has no key, an update can find a deleted row only by the values in `change.before`.
    const VX_TABLE& table = *owner_.table;
    const bool isNamedByValues = isRemoved && madeBy == MadeBy::engine && table.keyColumns.empty() &&
                                 table.updateWhere == VX_TABLE::WhereClause::keysAndUpdatable;
    const std::vector<VX_HTML_VALUE>& name = isNamedByValues ? change.before : change.key;
    const int place = positionOf(change.pageRow, name);
    if (isRemoved && madeBy == MadeBy::engine && place < 0) {
        const std::optional<Key> key = keyIn(change.key);
        if (key && !key->empty() && rowsWith(*key).empty()) return Status::ok;  // the row is gone already
    }
    if (place < 0 || (isRemoved && name.empty())) return Status::badRow;
    const RowId row = rows_->rows()[place];
    if (!isRemoved) modified_.emplace_back(change.pageRow, row);
    expect(row, change.before);
    switch (change.kind) {
        case VX_HTML_CHANGE::modify:
            return setValues(row, change, madeBy);
        case VX_HTML_CHANGE::remove:
            steps_.push_back({Step::deleted, row, place});
            rows_->move(RowBuffer::primary, place, 1, RowBuffer::deleted, rows_->count(RowBuffer::deleted));
            return Status::ok;
        default: {
            // A page contains VX_HTML_CHANGE::unmodify for a new row that had only its initial values when the page was
            // made. Entering these values again must not make the row count as modified.
            RowMarks marks = rows_->marks(row);
            if (!marks.isNew) return Status::badArgument;
            steps_.push_back({.kind = Step::marked, .row = row, .marks = marks});
            marks.modified = false;
            rows_->setMarks(row, marks);
            return Status::ok;
        }
    }
}

Status PostedChanges::setValues(RowId row, const VX_HTML_CHANGE& change, MadeBy madeBy) {
    for (const VX_HTML_VALUE& given : change.values) {
        if (!owner_.table->hasColumn(given.column)) return Status::badColumn;
        const bool isNew = change.kind == VX_HTML_CHANGE::insert, isEmptied = !given.text.given();
        // Skip the empty fields of a row that is inserted, so that they keep their initial values. But in a change by
        // the engine, an empty value can mean that an initial value was removed.
        if (isNew && isEmptied && (madeBy == MadeBy::people || rows_->isNull(row, given.column))) continue;
        const std::optional<Value> value = valueOf(given, madeBy);
        if (!value) return Status::badArgument;
        // A password field is empty on a new page, so an empty value means that the user has not changed the password.
        const bool isUntouched = isPassword(instance_, given.column) && given.text.empty();
        if (madeBy == MadeBy::engine)
            edit(row, given.column, *value);
        else if (!isUntouched)
            entries_.push_back({row, given.column, *value});
    }
    return Status::ok;
}

std::optional<Value> PostedChanges::valueOf(const VX_HTML_VALUE& given, MadeBy madeBy) const {
    const ColumnType type = owner_.table->column(given.column).type;
    if (!given.isLocked) return posted(given.text, type);
    const auto text = madeBy == MadeBy::engine ? decrypted(contextKey(), given.text) : std::nullopt;
    return text ? posted(Text(*text), type) : std::nullopt;
}

// Whether an existing row already has the value that is to be entered. In this case, the value may be refused without
// consequences. For example, if the response to a save gets lost, the page sends the same values again. By then, the
// saved values may have made the field read-only.
bool PostedChanges::isThere(const Entry& entry) const {
    return !rows_->marks(entry.row).isNew && !rows_->unrounded(entry.row, entry.column) &&
           isSameValue(entry.value, rows_->value(entry.row, entry.column), rows_->type(entry.column));
}

bool PostedChanges::isWished(RowId row, int column) const {
    const auto wishes = wishes_.find(row);
    if (wishes == wishes_.end()) return false;
    const std::optional<Value> held = asPosted(valueSeen(owner_, row, column, false));
    return held && std::ranges::any_of(wishes->second, [&](const auto& wish) {
               return wish.first == column && isSame(*held, wish.second);
           });
}

void PostedChanges::expect(int position, const std::vector<VX_HTML_VALUE>& before) {
    expect(rows_->rows()[position], before);
}

void PostedChanges::expect(RowId row, const std::vector<VX_HTML_VALUE>& before) {
    if (before.empty() || rows_->marks(row).isNew) return;
    const std::vector<int> compared = columnsCompared(owner_);  // never key columns, which identify the row
    const auto hasNewKey = [&] {
        return std::ranges::any_of(stored_, [&](const StoredRow& known) { return hasKey(row, known.key); });
    };
    for (const VX_HTML_VALUE& given : before) {
        if (std::ranges::find(compared, given.column) == compared.end()) continue;
        const bool isSecret = isPassword(instance_, given.column);
        // The hash of the password depends on the key of the row, which has changed since.
        if (isSecret && hasNewKey()) continue;
        const SeenValue held = valueSeen(owner_, row, given.column, isSecret);
        const std::optional<Value> seen = posted(given.text, held.type), now = asPosted(held);
        if (!seen || (now && isSame(*now, *seen)) || isWished(row, given.column)) continue;
        steps_.push_back({Step::expected, row, given.column, {}, rows_->unrounded(row, given.column)});
        rows_->setUnrounded(row, given.column, *seen);
        // If the table has a timestamp, an update does not compare this column. So remove the timestamp from the row:
        // the update then finds no such row in the database, and the user is warned.
        for (const int timestamp : timestampsOf(*owner_.table)) {
            noteEdited(row, timestamp);
            rows_->store(row, timestamp, Value());
        }
    }
}

void PostedChanges::edit(RowId row, int column, const Value& value) {
    noteEdited(row, column);
    rows_->edit(row, column, value);
}

void PostedChanges::noteEdited(RowId row, int column) {
    steps_.push_back(
        {Step::edited, row, column, rows_->value(row, column), rows_->original(row, column), rows_->marks(row)});
}

void PostedChanges::keep() {
    const std::vector<Step> steps = std::exchange(steps_, {});
    keys_ = {};
    for (const Step& step : steps) {
        // Put the row back, and delete it like a row that the user deletes. It then waits in the deleted buffer only if
        // the database has to delete it, too.
        if (step.kind == Step::deleted) {
            const int place = std::min(step.place, rows_->count());
            rows_->move(RowBuffer::deleted, rows_->positionOf(step.row, RowBuffer::deleted), 1, RowBuffer::primary,
                        place);
            vxRowDelete(owner_, place);
        } else if (const int place = rows_->positionOf(step.row, RowBuffer::primary); place >= 0) {
            if (step.kind == Step::inserted) placeInsertedRow(owner_, place);
            if (step.kind == Step::edited) vxItemChangedRefresh(owner_, place, step.place);
        }
        checkPinned();
        if (!areRowsThere()) return;
    }
}

std::vector<PostedChanges::RowWithNewKey> PostedChanges::rowsWithNewKeys() const {
    std::vector<RowWithNewKey> found;
    if (!areRowsThere()) return found;
    const auto note = [&](int pageRow, RowId row, bool wasNew) {
        found.push_back({pageRow, RememberedRow(rows_, row), wasNew});
    };
    for (const KeylessRow& each : keyless_) note(each.place, each.row, each.isStored || rows_->marks(each.row).isNew);
    for (const auto& [place, row] : modified_)
        if (getsNewKey(owner_, row) && !rows_->marks(row).isNew) note(place, row, false);
    return found;
}

RefusedValues PostedChanges::giveUp() {
    if (!areRowsThere()) return {};
    std::unordered_set<RowId> changedByOthers;
    std::vector<Entry> entered;
    for (const Step& step : steps_) {
        if (step.kind == Step::expected) changedByOthers.insert(step.row);
        if (step.kind == Step::edited) entered.push_back({step.row, step.place, rows_->value(step.row, step.place)});
    }
    takeBackTo(0);
    RefusedValues refused;
    for (const auto& [row, column, value] : entered)
        if (!changedByOthers.contains(row)) refused.typed.push_back({RememberedRow(rows_, row), column, value});
    return refused;
}

RefusedValues criteriaAsTyped(const VX_INSTANCE& instance, const std::vector<VX_HTML_CHANGE>& typed) {
    const std::shared_ptr<RowSet>& rows = instance.rows.set;
    RefusedValues refused;
    for (const VX_HTML_CHANGE& change : typed)
        for (const VX_HTML_VALUE& given : change.values)
            if (change.pageRow >= 0 && change.pageRow < rows->count())
                refused.typed.push_back({RememberedRow(rows, rows->rows()[change.pageRow]), given.column,
                                         given.text.given() ? Value(given.text) : Value()});
    return refused;
}

Status enterCriteria(VX_INSTANCE& instance, const std::vector<VX_HTML_CHANGE>& typed) {
    struct Cell {
        int row, column;
        Value condition;
    };
    std::vector<Cell> cells;
    for (const VX_HTML_CHANGE& change : typed) {
        if (change.kind != VX_HTML_CHANGE::modify) return Status::badArgument;
        if (change.pageRow < 0 || change.pageRow >= instance.rows.set->count()) return Status::badRow;
        for (const VX_HTML_VALUE& given : change.values) {
            if (!instance.table->hasColumn(given.column)) return Status::badColumn;
            const std::optional<Value> condition =
                enteredValue(instance, given.text.given() ? Value(given.text) : Value(), change.pageRow, given.column);
            if (!condition) return Status::badArgument;
            cells.push_back({change.pageRow, given.column, *condition});
        }
    }
    const RowSet* const criteria = instance.rows.set.get();
    for (const Cell& cell : cells) {
        if (instance.rows.set.get() != criteria || cell.row >= criteria->count()) return Status::badRow;
        vxRowSetItemValue(instance, cell.row, cell.column, cell.condition);
        checkPinned();
    }
    return Status::ok;
}
