// What has to be known about each database that is used through ODBC. A database that is not here is expected to follow
// the standard.
#pragma once

#include <optional>
#include <string_view>

// A Question is a query in the SQL of the database. In it, %t is replaced with the whole name of a table, %n with the
// last part of that name, %s with its schema or null, and %c with the names of the columns that the question is about.
// All these names are written as SQL texts in quotes, for example 'price', 'unit' for %c. An empty question is not
// sent.
struct Dialect {
    using Question = std::u16string_view;

    std::u16string_view name = {};  // the name of the database, as the driver reports it

    // How the database works
    bool failureSpoilsWork = false;  // after a failure, a transaction can only be rolled back, wholly or to a savepoint
    bool failedReadLeavesWork = false;  // The driver reads rows in a transaction, and does not end it if reading fails.
    int partOption = 0;                 // the driver's attribute that returns how many rows are fetched at once
    // If a procedure fails, only the statement that failed is rolled back, not the earlier statements of the procedure.
    bool failedProcedureStays = false;
    // The code of an error after which the whole transaction is rolled back, although its SQLSTATE is not 40001.
    std::optional<int> rollbackCode = {};
    bool locksScannedRows = false;     // an UPDATE or DELETE locks each row that it examines, so it should use an index
    bool readersBlockCommits = false;  // other connections cannot commit while rows are being read
    // When a transaction begins, the driver drops the rows that are still to be fetched, without an error.
    bool dropsRowsAtBegin = false;
    bool schemasAreDatabases = false;  // in "shop.orders", "shop" is a database, not a schema
    bool checksReferencesWhenTold = false;

    // How expressions are written. %e is replaced with the expression.
    //
    // likeOperand is compared in place of a text if the comparison could fail because the database has filled the text
    // with spaces, or if the type of the column has no "=" for texts. exactMatchOperand is compared in place of a
    // column if texts have to match exactly.
    std::u16string_view likeOperand = u"%e", exactMatchOperand = u"%e";
    bool quotesNumbersForColumns = false;
    bool infersParameterTypes = true;

    // How the driver of the database handles values
    bool bindsNumbers = false;         // some numbers are bound as numbers, not as texts; see PlaceValues
    bool misreadsLongTexts = false;    // reads beyond the end of long texts, if they are bound to a column
    bool keepsMomentsAsTexts = false;  // stores dates and times as texts, whatever the driver reports
    bool misreadsDateTimes = false;    // changes some dates and times, unless they are fetched as texts
    // The driver changes dates and times even if they are fetched as texts, so the select has to convert them.
    bool castsMoments = false;
    bool capitalizesIds = false;     // returns UUIDs in capitals, although the server has small letters
    bool padsTexts = true;           // texts of a char(n) may be returned with spaces at the end
    bool comparesLongTexts = false;  // can compare long texts, although the driver denies it

    // Finds out whether an INSERT can return certain columns with RETURNING. The names of these columns replace %c in
    // the question, which returns how many of them can be returned. If the question is empty, this is found out by
    // preparing the INSERT with RETURNING, which fails if it is not possible. If there is no question (std::nullopt),
    // no INSERT gets a RETURNING.
    std::optional<Question> returnedColumns = {};
    // Returns the automatic number of the last inserted row, for an INSERT that cannot return it.
    Question identity = {};
    // For an INSERT into the table %t whose new row was put into another table by a trigger. Returns the automatic
    // number of this row, which is the last number that this connection has taken from the sequence of %t.
    Question movedIdentity = {};

    // Returns the names of the columns that the database computes.
    Question computedColumns = {};
    // Returns the names of the columns that cannot be compared with texts, because the type of the column has no "="
    // for texts.
    Question incomparableColumns = {};
    // Returns the names of the columns that may refuse numbers as literals, or change their value.
    Question columnsWithoutNumbers = {};
    // Returns the names of the text columns whose values the database does not fill with spaces up to the length of the
    // column.
    Question unfilledColumns = {};
    Question room = {};  // returns the maximum size of a value in a column, in bytes

    // Some functions of the database can change something and return no row, as if they had found nothing to change.
    // emptyAnswers is sent with the name of a function in place of %n, and returns a row if the function is of this
    // kind. For such a function, changedRows is sent before the call, and again if the call has returned no row. It
    // returns how many rows the current transaction has changed in all tables, so the call has changed something if the
    // two numbers differ. The numbers may include rows that were changed before the call.
    Question emptyAnswers = {}, changedRows = {};
    // Returns four rows. Their second column says how often this connection has executed the statements BEGIN, COMMIT
    // and ROLLBACK, and how often changes were undone (see WorkCounts).
    Question endsOfWork = {};
    Question unkeptWork = {};  // returns a row if the table cannot roll back its changes

    // Cancels a statement through a second connection. The driver itself would end the whole connection, or would not
    // notify the server while rows are fetched. `process` returns the server process of the connection, which replaces
    // %p in `cancel`.
    Question process = {};
    std::u16string_view cancel = {};
};

inline constexpr Dialect postgres = {
    .name = u"PostgreSQL",
    .failureSpoilsWork = true,
    .failedReadLeavesWork = true,
    .partOption = 65541,  // the attribute that returns the value of the connection parameter Fetch
    .likeOperand = u"CAST(%e AS text)",
    .quotesNumbersForColumns = true,
    .infersParameterTypes = false,
    .misreadsDateTimes = true,
    .castsMoments = true,
    .capitalizesIds = true,
    .returnedColumns =
        u"SELECT count(*) FROM pg_attribute a WHERE attrelid = to_regclass(%t) AND attname IN (%c) AND "
        u"has_column_privilege(attrelid, attnum, 'SELECT') AND "
        u"NOT EXISTS (SELECT 1 FROM pg_rewrite WHERE ev_class = attrelid AND ev_type = '3')",
    .movedIdentity = u"SELECT currval(pg_get_serial_sequence(%t, %c))",
    .computedColumns =
        u"SELECT column_name FROM information_schema.columns WHERE table_name = %n AND "
        u"is_generated = 'ALWAYS' AND "
        u"to_regclass(format('%I.%I', table_schema, table_name)) = to_regclass(%t)",
    // Types are recognized by their output functions, because a domain has the same output function as the type on
    // which it is based.
    .incomparableColumns =
        u"SELECT attname FROM pg_attribute JOIN pg_type t ON t.oid = atttypid JOIN pg_type item ON "
        u"item.oid = CASE t.typcategory WHEN 'A' THEN t.typelem ELSE t.oid END WHERE "
        u"attrelid = to_regclass(%t) AND (t.typoutput::text = 'record_out' OR item.typoutput::text "
        u"IN ('json_out', 'jsonpath_out', 'xml_out', 'point_out', 'poly_out'))",
    .columnsWithoutNumbers =
        u"SELECT attname FROM pg_attribute WHERE attrelid = to_regclass(%t) AND atttypid NOT IN "
        u"('int2'::regtype, 'int4'::regtype, 'int8'::regtype, 'numeric'::regtype, "
        u"'float8'::regtype)",
    .unfilledColumns =
        u"SELECT attname FROM pg_attribute JOIN pg_type t ON t.oid = atttypid WHERE "
        u"attrelid = to_regclass(%t) AND typcategory = 'S' AND typoutput <> 'bpcharout'::regproc",
    .emptyAnswers =
        u"SELECT 1 FROM pg_proc WHERE proname = %n AND proretset AND (%s IS NOT NULL OR "
        u"pg_function_is_visible(oid)) LIMIT 1",
    .changedRows =
        u"SELECT sum(pg_stat_get_xact_tuples_inserted(oid) + pg_stat_get_xact_tuples_updated(oid) + "
        u"pg_stat_get_xact_tuples_deleted(oid))::text FROM pg_class WHERE relkind = 'r' AND oid >= 16384",
    .process = u"SELECT pg_backend_pid()::text",
    .cancel = u"SELECT pg_cancel_backend(%p)",
};

inline constexpr Dialect mariadb = {
    .name = u"MariaDB",
    .failedProcedureStays = true,
    .rollbackCode = 1020,  // with innodb_snapshot_isolation: another transaction has changed the row
    .locksScannedRows = true,
    .schemasAreDatabases = true,
    .exactMatchOperand = u"CONVERT(%e USING utf8mb4) COLLATE utf8mb4_bin",
    .bindsNumbers = true,
    .misreadsLongTexts = true,
    .misreadsDateTimes = true,
    .comparesLongTexts = true,
    .returnedColumns = Dialect::Question(),
    .identity =
        u"SELECT last_insert_id() FROM information_schema.columns WHERE table_schema = ifnull(%s, database()) "
        u"AND table_name = %n AND column_name = %c AND extra = 'auto_increment'",
    .computedColumns =
        u"SELECT column_name FROM information_schema.columns WHERE table_schema = ifnull(%s, database()) "
        u"AND table_name = %n AND generation_expression <> ''",
    .room =
        u"SELECT CAST(character_octet_length AS char) FROM information_schema.columns WHERE "
        u"table_schema = ifnull(%s, database()) AND table_name = %n AND column_name = %c",
    .endsOfWork =
        u"SHOW SESSION STATUS WHERE variable_name IN ('Com_begin', 'Com_commit', 'Com_rollback', 'Handler_rollback')",
    .unkeptWork =
        u"SELECT 1 FROM information_schema.tables t JOIN information_schema.engines e ON e.engine = t.engine "
        u"WHERE table_schema = ifnull(%s, database()) AND table_name = %n AND transactions = 'NO'",
    .process = u"SELECT CAST(connection_id() AS char)",
    .cancel = u"KILL QUERY %p",
};

inline constexpr Dialect dialects[] = {
    postgres,
    mariadb,
    [] {
        Dialect mysql = mariadb;
        mysql.name = u"MySQL";
        mysql.rollbackCode = {};
        mysql.comparesLongTexts = false;
        // If locksScannedRows is true, conditions can compare texts with a plain "=", so that the database can use an
        // index. In MySQL, such a condition never finds a value of the type json. So locksScannedRows is false here,
        // although MySQL locks each row that it examines, too.
        mysql.locksScannedRows = false;
        return mysql;
    }(),
    {.name = u"SQLite",
     .readersBlockCommits = true,
     .dropsRowsAtBegin = true,
     .checksReferencesWhenTold = true,
     .keepsMomentsAsTexts = true,
     .padsTexts = false,
     .identity = u"SELECT last_insert_rowid()"},
    {.name = u"Microsoft SQL Server",
     .identity = u"SELECT @@IDENTITY",
     .computedColumns = u"SELECT name FROM sys.computed_columns WHERE object_id = object_id(%t)"},
};

inline const Dialect& dialectOf(std::u16string_view database) {
    static constexpr Dialect standard;
    for (const Dialect& dialect : dialects)
        if (dialect.name == database) return dialect;
    return standard;
}
