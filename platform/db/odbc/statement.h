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
        bool takesArrays = false;           // and tells what each row of them matched
        bool rereadsColumns = false;        // a value that was too long for its buffer can be asked for again
        TextForm texts = TextForm::utf16;   // that the driver does not count wrongly
        bool warnsOfFailures = false;       // some of them, although nothing was done
        int rowsOfPart = 1;                 // that a cursor brings at once
        std::function<void()> cancel = {};  // in place of the driver's own way
        bool* hasLostWork = nullptr;        // to be set when a failure took back more than its statement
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

    void moveToResult(int number);  // from 1
    std::int64_t callWithArguments(std::vector<ProcedureArgument>& arguments);

private:
    // What the driver makes of a text: it fills it up with blanks to the length of its column, or writes capitals.
    enum class Spelling : std::uint8_t { asStored, filled, capitalized };
    // Where the driver puts the values of a column.
    struct Buffer {
        SQLSMALLINT type = SQL_C_WCHAR;
        std::vector<char> data;
        SQLLEN length = 0;
        std::size_t sent = 0;  // of an argument: bytes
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
    std::u16string sql_;  // until moments are asked for as texts
    bool changesData_;
    bool mayHaveResults_ = false;  // behind the rows that are fetched, as a procedure has
    std::vector<ResultColumn> columns_;
    std::vector<SQLSMALLINT> numbersAs_;  // for each column; the default is to ask for what is wanted
    std::vector<Spelling> spellings_;     // for each column
    std::vector<WantedColumn> wanted_;
    std::function<bool()> mayGoOn_;
    std::vector<Buffer> buffers_;
    bool areBuffersBound_ = false, isOpen_ = false, areMomentsTexts_ = false;
    std::int64_t rowsMatched_ = 0;
    std::vector<std::vector<DatabaseParameter>> batch_;
    std::size_t batchSize_ = 0;  // bytes of its longest row, for each row
    std::vector<std::int64_t> matched_;
};
