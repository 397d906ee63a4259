// A statement that an ODBC driver has prepared.
#pragma once

#include "platform/db/driver.h"
#include "platform/db/odbc/dialects.h"
#include "platform/db/odbc/handle.h"
#include "platform/db/odbc/values.h"

#include <functional>
#include <optional>
#include <span>
#include <vector>

class OdbcStatement : public DatabaseStatement {
public:
    struct Abilities {
        const Dialect* dialect = &dialectOf({});
        // Accepts the values of many rows at once, and reports for each of them how many rows of the table have
        // matched.
        bool takesArrays = false;
        bool rereadsColumns = false;  // a value that was too long for its buffer can be read again
        // The form in which the driver needs texts. If it gets them in another form, it may miscount their characters.
        TextForm texts = TextForm::utf16;
        bool warnsOfFailures = false;       // reports some failures only as warnings
        int rowsOfPart = 1;                 // how many rows a cursor fetches at once
        std::function<void()> cancel = {};  // cancels a statement in place of SQLCancel(), unless this is empty
        // Statements set it to true if the database reports that all work was rolled back.
        bool* hasLostWork = nullptr;
    };

    OdbcStatement(SQLHDBC connection, Abilities abilities, std::u16string_view sql, bool changesData);

    bool changesData() const override { return changesData_; }
    std::vector<ResultColumn> describe() override;
    void bindResults(std::vector<WantedColumn> columns) override;
    void execute(std::span<const DatabaseParameter> parameters) override;
    void fetch(RowBlock& rows) override;
    void finish() override;
    void close() override;
    std::int64_t rowsMatched() const override { return rowsMatched_; }
    bool mayBeCut() const override;

    void add(std::span<const DatabaseParameter> parameters) override;
    std::vector<std::int64_t> flush() override;

    void setWaitCallback(std::function<bool()> mayGoOn) override { mayGoOn_ = std::move(mayGoOn); }
    bool fetchesManyAtOnce() const override { return true; }

    std::optional<std::vector<std::uint8_t>> readBytes(std::span<const DatabaseParameter> parameters) override;
    void executeWithBytes(std::span<const std::uint8_t> bytes, std::span<const DatabaseParameter> parameters) override;

    void moveToResult(int number);  // results count from 1
    std::int64_t callWithArguments(std::vector<ProcedureArgument>& arguments);

private:
    // How the driver changes texts: it fills them with spaces up to the length of their column, or returns them in
    // upper case.
    enum class Spelling : std::uint8_t { asStored, filled, capitalized };
    // The memory that the driver uses for the values of a column, or for an argument of a procedure.
    struct Buffer {
        SQLSMALLINT type = SQL_C_WCHAR;
        std::vector<char> data;
        SQLLEN length = 0;
        std::size_t sent = 0;  // for an argument: the size of its value before the call, in bytes
        Spelling spelling = Spelling::asStored;
    };

    void check(SQLRETURN result) const {
        if (!SQL_SUCCEEDED(result)) failWith(diagnose(SQL_HANDLE_STMT, statement_));
    }
    [[noreturn]] void failWith(const Diagnosis& diagnosis) const;
    void checkExecuted(SQLRETURN result) const;
    void describeColumn(SQLUSMALLINT number, ResultColumn& column);
    Spelling spellingOf(SQLLEN sqlType) const;
    void run(std::span<const std::vector<DatabaseParameter>> rows, SQLUSMALLINT firstPlace = 1);
    void fetchSome(RowBlock& rows);
    template <class Call>
    auto wait(Call call);
    void sendBatch();
    void bindArgument(SQLUSMALLINT place, const ProcedureArgument& argument, Buffer& buffer);
    static void takeOutput(ProcedureArgument& argument, const Buffer& buffer);
    void askForMomentsAsTexts();
    SQLSMALLINT bufferTypeFor(const WantedColumn& column) const;
    void bindBuffers();
    void takeValue(RowBlock& rows, int number);
    void takeText(RowBlock& rows, int number, Buffer& buffer);
    void takeCharacters(RowBlock& rows, int number, const Buffer& buffer);
    template <class Unit>
    void readRest(SQLUSMALLINT column, SQLSMALLINT type, std::vector<Unit>& units);

    OwnedHandle statement_;
    Abilities abilities_;
    std::u16string sql_;  // the select, as long as askForMomentsAsTexts() can change it; otherwise empty
    bool changesData_;
    bool mayHaveResults_ = false;  // other results may follow the rows, as after a procedure
    std::vector<ResultColumn> columns_;
    // For each column: the C type in which its numbers are fetched. If it is SQL_C_DEFAULT, bufferTypeFor() decides.
    std::vector<SQLSMALLINT> numbersAs_;
    std::vector<Spelling> spellings_;  // how the driver changes the texts of each column
    std::vector<WantedColumn> wanted_;
    std::function<bool()> mayGoOn_;
    std::vector<Buffer> buffers_;
    bool areBuffersBound_ = false, isOpen_ = false, areMomentsTexts_ = false;
    std::int64_t rowsMatched_ = 0;
    std::vector<std::vector<DatabaseParameter>> batch_;
    std::size_t batchSize_ = 0;  // the size of the longest text in the batch, in bytes
    std::vector<std::int64_t> matched_;
};
