// The databases for tests: a new SQLite file for each test, and PostgreSQL and MariaDB if ./test has started them.
#pragma once

#include "platform/db/db.h"
#include "platform/db/stored_values.h"
#include "platform/text/unicode.h"

#include <errno.h>
#include <gtest/gtest.h>
#include <unistd.h>

#include <cstdlib>
#include <filesystem>
#include <string>

inline Text wideText(const std::string& plain) { return Text(std::u16string(plain.begin(), plain.end())); }

inline std::string shown(const DatabaseValue& value) {
    if (const double* number = std::get_if<double>(&value)) return numberText(*number);
    if (const Text* text = std::get_if<Text>(&value)) return toUtf8(*text);
    if (const VX_DATETIME* moment = std::get_if<VX_DATETIME>(&value))
        return dateTimeText(*moment, DatabaseType::datetime);
    if (const VX_DECIMAL* decimal = std::get_if<VX_DECIMAL>(&value)) return decimalText(*decimal);
    return "null";
}

enum class Kind { sqlite, postgres, mariadb };

class DatabaseTest : public testing::TestWithParam<Kind> {
protected:
    void SetUp() override {
        if (GetParam() == Kind::sqlite) {
            const auto* test = testing::UnitTest::GetInstance()->current_test_info();
            std::string name = std::string(test->test_suite_name()) + test->name() + std::to_string(getpid()) + ".db";
            for (char& c : name)
                if (c == '/') c = '-';
            file = std::filesystem::path(testing::TempDir()) / name;
            std::filesystem::remove(file);
            parameters = {.vendor = u"SQLite", .database = wideText(file)};
        } else {
            const char* server = std::getenv(isPostgres() ? "ORVEX_TEST_POSTGRES" : "ORVEX_TEST_MARIADB");
            if (!server) GTEST_SKIP() << "its server was not started";
            parameters = {.vendor = u"ODBC", .server = wideText(ownPlaceOn(server))};
        }
        database = Database::connect(parameters);
    }
    void TearDown() override {
        database.reset();
        if (!file.empty()) std::filesystem::remove(file);
    }

    // Several test programs can run at the same time, so each has its own schema or database on the server.
    std::string ownPlaceOn(std::string server) const {
        const std::string own = program_invocation_short_name;
        // The setting applies to all connections of this test program.
        if (isPostgres()) setenv("PGOPTIONS", ("-csearch_path=" + own).c_str(), 1);
        const auto shared = Database::connect({.vendor = u"ODBC", .server = wideText(server)});
        DatabaseRequest request(*shared);
        request.prepare((isPostgres() ? u"create schema if not exists " : u"create database if not exists ") +
                        std::u16string(own.begin(), own.end()));
        request.execute();
        shared->commit();
        const std::string_view database = "DATABASE=orvex";
        return isPostgres() ? server : server.replace(server.find(database), database.size(), "DATABASE=" + own);
    }

    bool isSqlite() const { return GetParam() == Kind::sqlite; }
    bool isPostgres() const { return GetParam() == Kind::postgres; }
    bool isMariadb() const { return GetParam() == Kind::mariadb; }

    // Returns a select over the column i of a table that is so long that no test could wait for the result.
    std::u16string endless(const std::u16string& columns) const {
        return isMariadb()
                   ? u"select " + columns + u" from (select a.seq as i from seq_1_to_1000000 a, seq_1_to_1000000 b) n"
                   : u"with recursive n(i) as (select 1 union all select i + 1 from n where i < 900000000) "
                     u"select " +
                         columns + u" from n";
    }
    // Returns the process number of a connection, which endProcess() needs to end the connection.
    static std::string processOf(Database& served, bool isPostgres) {
        return askOn(served, isPostgres ? u"select pg_backend_pid()" : u"select connection_id()");
    }
    void endProcess(const std::string& process) {
        const std::u16string number(process.begin(), process.end());
        run(isPostgres() ? u"select pg_terminate_backend(" + number + u")" : u"kill " + number);
    }

    void run(std::u16string_view sql, std::vector<DatabaseParameter> values = {}) {
        DatabaseRequest request(*database);
        request.prepare(sql);
        request.execute(values);
    }
    // Creates a table, and removes one that another test has left.
    void create(const std::u16string& name, const std::u16string& columns) {
        run(u"drop table if exists " + name);
        run(u"create table " + name + u" (" + columns + u")");
        database->commit();
    }
    // Returns the declaration of a key column whose values the database assigns.
    std::u16string madeNumber(const std::u16string& name = u"id") const {
        return name + (isPostgres()  ? u" serial primary key"
                       : isMariadb() ? u" integer auto_increment primary key"
                                     : u" integer primary key autoincrement");
    }
    // Returns the first value of the result, as a text.
    std::string ask(std::u16string_view sql) { return askOn(*database, sql); }
    static std::string askOn(Database& asked, std::u16string_view sql) {
        DatabaseRequest request(asked);
        request.prepare(sql);
        request.execute();
        RowBlock rows;
        return request.fetch(rows, 1) ? shown(rows.value(0, 0)) : "no row";
    }

    std::filesystem::path file;
    ConnectParameters parameters;
    std::shared_ptr<Database> database;
};

inline std::string nameOf(Kind kind) {
    return kind == Kind::sqlite ? "SQLite" : kind == Kind::postgres ? "PostgreSQL" : "MariaDB";
}

#define ON_ALL_DATABASES(suite)                                                                        \
    INSTANTIATE_TEST_SUITE_P(All, suite, testing::Values(Kind::sqlite, Kind::postgres, Kind::mariadb), \
                             [](const auto& kind) { return nameOf(kind.param); })
