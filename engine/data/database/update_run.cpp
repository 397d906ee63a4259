#include "engine/data/database/update_run.h"

#include <utility>
#include "engine/data/database/update_keys.h"
#include "engine/data/database/update_procedure.h"
#include "engine/data/database/update_read_back.h"
#include "engine/messages/messages.h"
#include "engine/notify/notify.h"

namespace {

std::optional<UpdateMethod> copyOf(const std::unique_ptr<UpdateMethod>& method) {
    return method ? std::optional(*method) : std::nullopt;
}

}  // namespace

UpdateRun::UpdateRun(VX_INSTANCE& owner, VX_INSTANCE& heardBy, const std::shared_ptr<Database>& database)
    : owner_(owner),
      heardBy_(heardBy),
      database_(database),
      table_(*owner.table, *database),
      largeObjects_(owner, *database),
      deleteMethod_(copyOf(owner.table->deleteMethod)),
      insertMethod_(copyOf(owner.table->insertMethod)),
      updateMethod_(copyOf(owner.table->updateMethod)),
      rowsOfReport_(owner.rows.set),
      sent_(std::make_shared<SentRows>(*rowsOfReport_)),
      rows_(*sent_),
      isReplaced_(replacedRows(table_, *database, largeObjects_, rows_)),
      request_(*database),
      mayWait_(database->sendsManyAtOnce() && !table_.identity && table_.largeObjects.empty() &&
               !hostWants(heardBy, VX_EVENT_SQL_PREVIEW)) {
    made_.table = table_.plainName;
    for (const UpdateTable::Column& column : table_.columns) {
        if (!column.isOfTable || !(column.isKey || column.number == table_.identity)) continue;
        if (column.number == table_.identity) made_.numbered = madeColumns_.size();
        madeColumns_.push_back(column.number);
        made_.names.push_back(column.name);
        made_.bindings.push_back(column.binding);
    }
}

BufferRow UpdateRun::place() const {
    if (!row_) return {};
    const SentRows::Place place = rows_.placeOf(*row_);
    return {place.buffer, place.row};
}

void UpdateRun::send(bool mayLeaveReferences) {
    struct Ended {
        UpdateRun& run;
        ~Ended() {
            if (run.savepoint_) run.isTakenBack_ = run.savepoint_->takeBack(run.table_.plainName);
            run.savepoint_.reset();
        }
    } ended{*this};
    for (;;) {
        try {
            sendAll();
            const bool areFound = readBack(table_, *database_, rows_, written_);
            if (areFound || !mayWait_ || !savepoint_ || !savepoint_->isOpen()) break;
        } catch (const DatabaseError&) {
            if (waiting_.size() < 2 || !savepoint_->isOpen()) throw;
        }
        // One of the rows that were sent together has failed, or the database has changed the key of a new row. Send
        // them again, one by one, to find out which row has failed, or which keys the new rows have.
        savepoint_.reset();
        mayWait_ = false;
        waiting_.clear();
        written_.clear();
        prepared_.clear();
        counts_ = {};
    }
    if (!mayLeaveReferences) checkReferences();
    if (savepoint_) savepoint_->keep();
}

void UpdateRun::begin() {
    if (savepoint_) return;
    savepoint_.emplace(*database_);
    request_.useSavepoint(*savepoint_);
}

void UpdateRun::sendAll() {
    sendDeleted();
    sendReplaced();
    sendChanged();
}

void UpdateRun::sendDeleted() {
    for (const SentRow& row : rows_.all()) {
        if (row.buffer != RowBuffer::deleted) break;  // deleted rows come first
        sendRow(row, StatementKind::remove);
        ++counts_.deleted;
    }
    flush();
}

void UpdateRun::sendReplaced() {
    std::vector<const SentRow*> replaced;
    for (const SentRow& row : rows_.all())
        if (isReplaced_[row.copy]) replaced.push_back(&row);
    if (replaced.empty()) return;
    begin();
    if (table_.isNamed) readRewritten(table_, *database_, rows_, replaced);
    for (const SentRow* row : replaced) {
        row_ = row;
        largeObjects_.mustBeAsRead(rows_.values(), row->copy);
        sendRow(*row, StatementKind::remove);
    }
    flush();
}

void UpdateRun::sendChanged() {
    for (const SentRow* row : rowsInOrderOfKeys(table_, rows_, isReplaced_)) {
        const bool isNew = rows_.values().marks(row->copy).isNew, isInserted = isNew || isReplaced_[row->copy];
        const bool isSent = sendRow(*row, isInserted ? StatementKind::insert : StatementKind::update);
        ++(isNew ? counts_.inserted : counts_.updated);
        if (!table_.largeObjects.empty()) begin();
        const auto which = isInserted ? LargeObjectColumns::all : LargeObjectColumns::changed;
        const bool hasSentObjects = largeObjects_.send(rows_.values(), row->copy, which, statement_.text);
        if (isSent || hasSentObjects) written_.push_back(row);
    }
    flush();
}

// One row

bool UpdateRun::sendRow(const SentRow& row, StatementKind kind) {
    row_ = &row;
    statement_ = {};
    const std::optional<UpdateMethod>& method = methodFor(kind);
    if (method && method->type == UpdateMethod::Type::storedProcedure) return callProcedure(*method, kind), false;
    if (!table_.isNamed) failWithoutMethod(kind);

    statement_ = statementFor(row, kind);
    if (statement_.text.empty() || isSkipped(kind, heardBy_)) return false;
    begin();
    kind == StatementKind::insert && !mayWait_ ? insert() : execute(kind);
    noteReferences();
    return true;
}

SqlStatement UpdateRun::statementFor(const SentRow& row, StatementKind kind) const {
    const Compared compared = isReplaced_[row.copy] ? Compared::allInserted : Compared::asDefined;
    if (kind == StatementKind::remove) return deleteStatement(table_, rows_.values(), row.copy, compared);
    if (kind == StatementKind::insert) return insertStatement(table_, rows_.values(), row.copy);
    return updateStatement(table_, rows_.values(), row.copy);
}

bool UpdateRun::isSkipped(StatementKind kind, VX_INSTANCE& heardBy) {
    if (!hostWants(heardBy, VX_EVENT_SQL_PREVIEW)) return false;
    const BufferRow now = place();
    RetrieveState& state = *owner_.retrieval;
    state.updateRow = now.row;
    state.updateBuffer = now.buffer;
    const int answer = previewStatement(heardBy, statement_, RequestKind::update, kind, now);
    constexpr int stop = 1;
    if (answer == stop || state.isCancelled) throw DatabaseError(0, {});
    return answer != 0;
}

void UpdateRun::execute(StatementKind kind) {
    if (statement_.text != prepared_) {
        flush();
        prepared_ = statement_.text;
        request_.prepare(prepared_);
    }
    waitingKind_ = kind;
    waiting_.push_back(row_);
    request_.add(statement_.values);
    // Several rows can only be sent together if the statement has bound values, which differ from row to row. Without
    // bound values, send this row now.
    if (!mayWait_ || statement_.values.empty()) flush();
}

// Inserts a row, and reads at once which keys the database has given it. The report would otherwise look for the row by
// the keys that it has sent, and might find another row that has these keys.
void UpdateRun::insert() {
    flush();
    prepared_.clear();
    const std::vector<DatabaseValue> values = request_.insert(statement_.text, statement_.values, made_);
    for (std::size_t i = 0; i < values.size(); ++i)
        if (values[i].index() != 0) rows_.receive(*row_, madeColumns_[i], columnValue(values[i]));
}

void UpdateRun::flush() {
    if (waiting_.empty()) return;
    // If this fails, the reason is one of the waiting rows. So report the first of them, and not the row for which the
    // next statement is being prepared.
    const SentRow* const next = std::exchange(row_, waiting_.front());
    const std::vector<std::int64_t> matched = request_.flush();
    row_ = next;
    const std::vector<const SentRow*> sent = std::exchange(waiting_, {});
    if (waitingKind_ == StatementKind::insert) return;
    for (std::size_t i = 0; i < sent.size(); ++i) {
        if (matched.at(i) == 1 || (matched[i] > 1 && !table_.keys.empty())) continue;
        row_ = sent[i];
        statement_.text = prepared_;
        failUnmatched(matched[i]);
    }
}

void UpdateRun::noteReferences() {
    if (!database_->pendingForeignKeyError()) {
        leavesReference_ = nullptr;
    } else if (!leavesReference_) {
        leavesReference_ = row_;
        leavingStatement_ = statement_.text;
    }
}

// Fails now if the database reports that a broken reference would make the commit fail. Otherwise the update would
// succeed, and its rows would count as unchanged. If the program committed later and the commit failed, their changes
// would be lost.
void UpdateRun::checkReferences() {
    const std::optional<DatabaseError> failure = savepoint_ ? database_->pendingForeignKeyError() : std::nullopt;
    if (!failure) return;
    if (leavesReference_) {
        row_ = leavesReference_;
        statement_.text = leavingStatement_;
    }
    throw *failure;
}

// Throws the error for row_, whose statement has not matched exactly one row of the table. `rows` is the number that
// the database has reported. It is greater than 1 only if the report has no key columns. If it is negative, the error
// says that the key is not unique.
void UpdateRun::failUnmatched(std::int64_t rows) const {
    if (rows > 1) failWith(MessageName::noKey);
    if (rows != 0) failWith(MessageName::keyIsNotUnique);
    for (const int key : table_.keys)
        if (isNull(rows_.values().valueBefore(row_->copy, key)) && owner_.table->hasColumn(key))
            throw DatabaseError(foundByEngine,
                                vxFormatMessage(MessageName::keyIsMissing, {owner_.table->column(key).name}));
    failWith(MessageName::rowChanged);
}

// Stored procedures

const std::optional<UpdateMethod>& UpdateRun::methodFor(StatementKind kind) const {
    if (kind == StatementKind::remove) return deleteMethod_;
    return kind == StatementKind::insert ? insertMethod_ : updateMethod_;
}

void UpdateRun::callProcedure(const UpdateMethod& method, StatementKind kind) {
    flush();
    statement_.text = u"execute " + std::u16string(method.text) + u' ';
    if (isSkipped(kind, owner_)) return;
    begin();
    std::vector<ProcedureArgument> arguments =
        vxProcBuildArgs(owner_, method, rows_.values(), row_->copy, rows_.placeOf(*row_));
    const std::vector<ProcedureArgument> sent = arguments;
    const std::int64_t matched = request_.callProcedure(method.text, arguments);
    vxProcStoreOutputs(method, sent, arguments, rows_, *row_);
    if (matched <= 0) failUnmatched(matched);
}

void UpdateRun::failWithoutMethod(StatementKind kind) {
    constexpr int noMethod = -5;
    const MessageName message = kind == StatementKind::remove   ? MessageName::noDeleteMethod
                                : kind == StatementKind::insert ? MessageName::noInsertMethod
                                                                : MessageName::noUpdateMethod;
    tellFailure(owner_, heardBy_, {noMethod, vxFormatMessage(message), {}, place()});
    throw DatabaseError(0, {});
}
