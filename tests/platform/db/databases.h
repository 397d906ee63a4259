// The databases that tests run on: a file of its own for each test, and a real server when one was started.
#pragma once

#include "platform/db/db.h"
#include "platform/db/stored_values.h"
#include "platform/text/unicode.h"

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

enum class Kind { sqlite, postgres };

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
            const char* server = std::getenv("ORVEX_TEST_POSTGRES");
            if (!server) GTEST_SKIP() << "no PostgreSQL was started";
            parameters = {.vendor = u"ODBC", .server = wideText(server)};
        }
        database = Database::connect(parameters);
    }
    void TearDown() override {
        database.reset();
        if (!file.empty()) std::filesystem::remove(file);
    }

    bool isPostgres() const { return GetParam() == Kind::postgres; }

    void run(std::u16string_view sql, std::vector<DatabaseParameter> values = {}) {
        DatabaseRequest request(*database);
        request.prepare(sql);
        request.execute(values);
    }
    // A new table, in place of what other tests left
    void create(const std::u16string& name, const std::u16string& columns) {
        run(u"drop table if exists " + name);
        run(u"create table " + name + u" (" + columns + u")");
        database->commit();
    }
    // The first value, as shown() writes it
    std::string ask(std::u16string_view sql) {
        DatabaseRequest request(*database);
        request.prepare(sql);
        request.execute();
        RowBlock rows;
        return request.fetch(rows, 1) ? shown(rows.value(0, 0)) : "no row";
    }

    std::filesystem::path file;
    ConnectParameters parameters;
    std::shared_ptr<Database> database;
};

#define ON_ALL_DATABASES(suite)                                                         \
    INSTANTIATE_TEST_SUITE_P(All, suite, testing::Values(Kind::sqlite, Kind::postgres), \
                             [](const auto& kind) { return kind.param == Kind::sqlite ? "SQLite" : "PostgreSQL"; })
