// What a database says of its columns besides their types: headings, formats, how they are edited, what is valid.
//
// Whoever keeps the database may write that into two tables of it. Without them nothing is said.
//
//     orvex_columns       table_name, column_name (the key); heading, label, format, initial, edit_style
//                         validation, message: expressions, in which "@" and a name is what was typed
//     orvex_edit_styles   name (the key); attributes, as a definition has them: ddlb.allowedit=no ddlb.limit=0
//                         codes, as "values" of a table column
#pragma once

#include "engine/syntaxgen/columns.h"

#include <string_view>
#include <unordered_map>

class Database;

class Catalog {
public:
    Catalog(Database& database, bool forCriteria);
    // A column that the select renames has its own heading.
    bool isKey(const std::u16string& table, std::u16string_view column);
    void apply(GeneratedColumn& column, std::u16string_view table, std::u16string_view name, bool isRenamed);

private:
    struct Entry {
        Text heading, label, format, initial, validation, message, attributes, codes;
    };
    using Entries = std::unordered_map<std::u16string, Entry>;  // by their names, lower case
    const Entries& entriesOf(std::u16string_view table);
    void read(std::u16string_view table, Entries& entries);

    Database& database_;
    const bool forCriteria_;
    bool exists_ = false;
    std::unordered_map<std::u16string, Entries> tables_;
    std::unordered_map<std::u16string, std::vector<Text>> keys_;
};
