// What is known of each database behind ODBC: one row for each, and one that has none does as the standard says.
#pragma once

#include <optional>
#include <string_view>

// Questions are selects, in the words of the database. %t stands there for the whole name of a table, %n for the last
// part of it, %s for its schema or null, %c for columns. Without a text nothing is asked.
struct Dialect {
    using Question = std::u16string_view;

    std::u16string_view name = {};  // as the driver tells it

    // How it works
    bool failureSpoilsWork = false;     // all that has begun, unless it goes back to a savepoint
    bool failedReadLeavesWork = false;  // the driver reads through a cursor, in a transaction that it does not end then
    int partOption = 0;                 // of its driver, that tells how many rows come at once
    bool failedProcedureStays = false;  // up to the statement that failed: only that is taken back
    bool locksScannedRows = false;      // by a change, also those that it doesn't mean
    bool readersBlockCommits = false;   // others, who can't commit meanwhile
    bool dropsRowsAtBegin = false;      // of work: the driver ends what is being read, without a word
    bool schemasAreDatabases = false;   // what stands before the name of a table
    bool checksReferencesWhenTold = false;

    // How it writes things. %e stands for the expression.
    std::u16string_view likeOperand = u"%e", exactMatchOperand = u"%e";  // before LIKE, and before "="
    bool quotesNumbersForColumns = false;
    bool infersParameterTypes = true;

    // What its driver makes of values
    bool bindsNumbers = false;         // see PlaceValues
    bool misreadsLongTexts = false;    // past their end, where they are bound to a column
    bool keepsMomentsAsTexts = false;  // whatever the driver makes of them
    bool misreadsDateTimes = false;    // which drivers read as others, unless they are asked for as texts
    bool castsMoments = false;         // to texts, since the driver takes even those for others
    bool capitalizesIds = false;       // those that the server writes with small letters
    bool padsTexts = true;             // those of a char(n), with blanks that nobody wrote
    bool comparesLongTexts = false;    // whatever the driver says

    // How many of the columns an INSERT may answer. Empty: a mistake shows when the INSERT is prepared. None: it can't.
    std::optional<Question> returnedColumns = {};
    // The number of the row that was inserted last, for versions that can't answer it with the INSERT
    Question identity = {};
    // The number that a row got before a trigger put it into another table: no other INSERT has taken one since.
    Question movedIdentity = {};

    // The names of the columns that the database computes itself,
    Question computedColumns = {};
    // of those whose type has no "=", or none for a text,
    Question incomparableColumns = {};
    // of those that a number is no value for, or another one than it seems,
    Question columnsWithoutNumbers = {};
    // and of texts that no blanks fill up
    Question unfilledColumns = {};
    Question room = {};  // bytes that a column takes

    // Whether a function may answer no row, whatever it has changed; and how many rows were changed so far. That may
    // count some of earlier work, too, so all tables are asked each time.
    Question emptyAnswers = {}, changedRows = {};
    Question endsOfWork = {};  // how often work has begun, was committed and rolled back: in the second column
    Question unkeptWork = {};  // whether a table keeps what was changed when the work goes back

    // A statement is cancelled beside it, where the driver would end the whole connection, or tells the server nothing
    // while rows are fetched. %p stands for the process that serves the connection.
    Question process = {};
    std::u16string_view cancel = {};
};

inline constexpr Dialect postgres = {
    .name = u"PostgreSQL",
    .failureSpoilsWork = true,
    .failedReadLeavesWork = true,
    .partOption = 65541,  // Fetch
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
    // A domain is written as the type below it.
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
    .endsOfWork = u"SHOW SESSION STATUS WHERE variable_name IN ('Com_begin', 'Com_commit', 'Com_rollback')",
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
        mysql.comparesLongTexts = false;
        mysql.locksScannedRows = false;  // it does, but its json equals no text, and has to be found exactly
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
