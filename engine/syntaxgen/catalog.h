// What a database can say about its columns, besides their types: headings, formats, edit styles and validation rules.
//
// This information is in optional tables, which orvex/syntax.h describes. It is not an error if tables or columns are
// missing.
#pragma once

#include "engine/syntaxgen/columns.h"

#include <array>
#include <string_view>
#include <unordered_map>

class Database;

class Catalog {
public:
    Catalog(Database& database, const Presentation& wanted);
    // Whether a column belongs to the primary key. `written` is the name of the table in the select, which can contain
    // a schema. It is empty if the select does not name the table.
    bool isKey(const std::u16string& table, std::u16string_view written, std::u16string_view column);
    // Adds what the database says about a column. If the select renames the column, the column keeps the heading and
    // the label that it had before this call.
    void apply(GeneratedColumn& column, std::u16string_view table, std::u16string_view name, bool isRenamed);
    std::optional<GeneratedFont> fontOf(std::u16string_view table, std::u16string_view part);

    enum Field : std::uint8_t {
        heading,
        label,
        format,
        initial,
        validation,
        message,
        alignment,
        headingAlignment,
        labelPosition,
        width,
        height,
        letterCase,
        picture,
        tag,
        editStyle,
        attributes,
        codes,
        fieldCount
    };

private:
    using Entry = std::array<Text, fieldCount>;
    using Entries = std::unordered_map<std::u16string, Entry>;  // by column name, in lower case
    const Entries& entriesOf(std::u16string_view table);
    void read(std::u16string_view table, Entries& entries);

    Database& database_;
    const Presentation& wanted_;
    std::u16string select_;  // the select that reads the catalog; empty if there is none, or if reading it has failed
    bool hasFonts_ = false;
    std::unordered_map<std::u16string, Entries> tables_;
    std::unordered_map<std::u16string, std::vector<Text>> keys_;
};
