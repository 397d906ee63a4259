// An update that is running: the statements that its rows need, and how they are sent.
#pragma once

#include "engine/data/database/state.h"
#include "engine/data/database/update_rows.h"
#include "engine/data/database/update_statement.h"
#include "engine/data/large_object_columns.h"

#include <optional>

class UpdateRun {
public:
    UpdateRun(VX_INSTANCE& owner, VX_INSTANCE& heardBy, const std::shared_ptr<Database>& database);

    // Throws a DatabaseError if a row cannot be saved. Then the database has none of the changes, unless isTakenBack()
    // returns false.
    //
    // With `mayLeaveReferences`, rows may refer to rows that do not exist yet, if the database only checks references
    // at the commit. Another update can still add the missing rows. If none does, the commit fails. So the caller must
    // let all rows that were sent count as changed until the commit has succeeded.
    void send(bool mayLeaveReferences);

    struct Counts {
        int inserted = 0, updated = 0, deleted = 0;
    };
    const Counts& counts() const { return counts_; }
    const std::shared_ptr<SentRows>& rows() const { return sent_; }
    bool isTakenBack() const { return isTakenBack_; }  // after a failure: whether all changes were undone

    // The row that is being sent, and its statement. After a failure, those that are reported to the program.
    BufferRow place() const;
    Text statement() const { return Text(waiting_.empty() ? statement_.text : prepared_); }

private:
    void begin();  // called with the first statement, so that an update without changes locks nobody out
    void sendAll();
    void sendDeleted();
    void sendReplaced();
    void sendChanged();
    // Sends a statement for the row, or calls the procedure that saves it. The statement may wait until flush() sends
    // it together with others. Returns true if a statement was sent or is waiting. After the call of a procedure, the
    // result is false, because the row need not be read back.
    bool sendRow(const SentRow& row, StatementKind kind);
    SqlStatement statementFor(const SentRow& row, StatementKind kind) const;
    bool isSkipped(StatementKind kind, VX_INSTANCE& heardBy);
    void execute(StatementKind kind);
    void insert();
    void flush();
    void noteReferences();
    void checkReferences();

    const std::optional<UpdateMethod>& methodFor(StatementKind kind) const;
    void callProcedure(const UpdateMethod& method, StatementKind kind);
    [[noreturn]] void failUnmatched(std::int64_t rows) const;
    [[noreturn]] void failWithoutMethod(StatementKind kind);

    VX_INSTANCE& owner_;
    VX_INSTANCE& heardBy_;  // gets the events for statements, except for calls of procedures
    const std::shared_ptr<Database> database_;
    const UpdateTable table_;
    const LargeObjectColumns largeObjects_;
    std::optional<UpdateMethod> deleteMethod_, insertMethod_, updateMethod_;
    const std::shared_ptr<RowSet> rowsOfReport_;  // the report may get other rows meanwhile
    const std::shared_ptr<SentRows> sent_;
    SentRows& rows_;
    // Which rows are deleted and inserted again, because their key has changed. The index is SentRow::copy.
    const std::vector<bool> isReplaced_;
    std::vector<const SentRow*> written_;
    Counts counts_;

    DatabaseRequest request_;
    std::optional<Savepoint> savepoint_;
    bool isTakenBack_ = true;
    std::u16string prepared_;
    const SentRow* row_ = nullptr;  // the row that is being sent, with its statement
    SqlStatement statement_;
    // The row that was being sent when the database began to report a broken reference. Null if it reports none now.
    const SentRow* leavesReference_ = nullptr;
    std::u16string leavingStatement_;
    std::vector<int> madeColumns_;  // the keys and the automatic number, which the database may set in a new row
    NewRowColumns made_;

    // Whether rows with the same statement are sent together. That is not possible, for example, if the program is
    // shown each statement, or if the database numbers new rows.
    bool mayWait_;
    std::vector<const SentRow*> waiting_;
    StatementKind waitingKind_ = StatementKind::update;
};
