// One update while it runs: which statements its rows need, and how they go.
#pragma once

#include "engine/data/database/state.h"
#include "engine/data/database/update_rows.h"
#include "engine/data/database/update_statement.h"
#include "engine/data/large_object_columns.h"

#include <optional>

class UpdateRun {
public:
    UpdateRun(VX_INSTANCE& owner, VX_INSTANCE& heardBy, const std::shared_ptr<Database>& database);

    // Throws DatabaseError; then the database holds nothing of it. With `mayLeaveReferences` somebody else may still
    // bring the rows that those sent refer to: the changes count until the commit.
    void send(bool mayLeaveReferences);

    struct Counts {
        int inserted = 0, updated = 0, deleted = 0;
    };
    const Counts& counts() const { return counts_; }
    const std::shared_ptr<SentRows>& rows() const { return sent_; }
    bool isTakenBack() const { return isTakenBack_; }  // all of it, when it failed

    // What it was at when it failed
    BufferRow place() const;
    Text statement() const { return Text(waiting_.empty() ? statement_.text : prepared_); }

private:
    void begin();  // with the first statement, so that an update without any locks nobody out
    void sendAll();
    void sendDeleted();
    void sendReplaced();
    void sendChanged();
    bool sendRow(const SentRow& row, StatementKind kind);  // false when there was nothing to send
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
    VX_INSTANCE& heardBy_;  // of statements
    const std::shared_ptr<Database> database_;
    const UpdateTable table_;
    const LargeObjectColumns largeObjects_;
    std::optional<UpdateMethod> deleteMethod_, insertMethod_, updateMethod_;
    const std::shared_ptr<RowSet> rowsOfReport_;  // which may get others meanwhile
    const std::shared_ptr<SentRows> sent_;
    SentRows& rows_;
    const std::vector<bool> isReplaced_;  // by copy: deleted and inserted, because its key changed
    std::vector<const SentRow*> written_;
    Counts counts_;

    DatabaseRequest request_;
    std::optional<Savepoint> savepoint_;
    bool isTakenBack_ = true;
    std::u16string prepared_;
    const SentRow* row_ = nullptr;  // the current one, and what is sent for it
    SqlStatement statement_;
    const SentRow* leavesReference_ = nullptr;  // the first one behind which a reference was open, up to now
    std::u16string leavingStatement_;
    std::vector<int> madeColumns_;  // that the database may fill or change when it gets a row
    NewRowColumns made_;

    // Rows of one statement travel together, unless something has to be known of each.
    bool mayWait_;
    std::vector<const SentRow*> waiting_;
    StatementKind waitingKind_ = StatementKind::update;
};
