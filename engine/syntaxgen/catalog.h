// What a database says of its columns besides their types: headings, formats, how they are edited, what is valid.
//
// Whoever keeps the database may write that into tables of it, which orvex/syntax.h describes. A table or column that
// is not there says nothing.
#pragma once

#include "engine/syntaxgen/columns.h"

#include <array>
#include <string_view>
#include <unordered_map>

class Database;

class Catalog {
public:
    Catalog(Database& database, const Presentation& wanted);
    // The select may write the table with its schema, or in other letters than the database has.
    bool isKey(const std::u16string& table, std::u16string_view written, std::u16string_view column);
    // A column that the select renames has its own heading.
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
    using Entries = std::unordered_map<std::u16string, Entry>;  // by their names, lower case
    const Entries& entriesOf(std::u16string_view table);
    void read(std::u16string_view table, Entries& entries);

    Database& database_;
    const Presentation& wanted_;
    std::u16string select_;  // of the fields of all columns; empty without a catalog
    bool hasFonts_ = false;
    std::unordered_map<std::u16string, Entries> tables_;
    std::unordered_map<std::u16string, std::vector<Text>> keys_;
};
