// A block of rows from a database. Each column is an array, and all texts are in the same memory.
//
// The array of a text column contains the position of each text in that memory, counted in UTF-16 units. At this
// position, two units contain the length of the text. Its characters follow.
#pragma once

#include "orvex/values.h"
#include "platform/text/text.h"

#include <cstddef>
#include <cstdint>
#include <cstring>
#include <memory>
#include <string_view>
#include <variant>
#include <vector>

// The types of result columns and of bound values. The comments name the C++ type that a value has in a RowBlock.
enum class DatabaseType : std::uint8_t {
    unknown = 0,          // the type is not known, for example that of an expression in SQLite
    text = 1,             // TextOffset
    number = 3,           // double
    decimal = 4,          // VX_DECIMAL
    date = 7,             // VX_DATETIME
    time = 8,             // VX_DATETIME
    datetime = 9,         // VX_DATETIME
    blob = 12,            // not fetched with the rows; see Database::readLargeObject
    longText = 14,        // TextOffset; a text that some databases cannot compare
    timestamp = 18,       // TextOffset; changed by the database with every update of the row
    unsignedNumber = 20,  // std::uint32_t
    real = 21,            // float
    wholeNumber = 22,     // std::int32_t
};

constexpr bool holdsText(DatabaseType type) {
    return type == DatabaseType::text || type == DatabaseType::longText || type == DatabaseType::timestamp;
}

// std::monostate is null. Every number is a double here, except a decimal.
using DatabaseValue = std::variant<std::monostate, double, Text, VX_DATETIME, VX_DECIMAL>;

using TextOffset = std::uint32_t;

// The memory for the texts of a RowBlock.
class TextMemory {
public:
    std::u16string_view text(TextOffset place) const {
        std::uint32_t length;
        std::memcpy(&length, units_.get() + place, sizeof length);
        return {units_.get() + place + lengthUnits, length};
    }
    std::size_t size() const { return size_; }  // returns the used memory in UTF-16 units

    // To add a text, call begin() with the maximum length, write the characters, and call end() with the true length.
    char16_t* begin(std::size_t units) {
        if (capacity_ - size_ < units + lengthUnits) grow(units + lengthUnits);
        return units_.get() + size_ + lengthUnits;
    }
    TextOffset end(std::size_t length) {
        const auto place = static_cast<TextOffset>(size_);
        const auto stored = static_cast<std::uint32_t>(length);
        std::memcpy(units_.get() + place, &stored, sizeof stored);
        size_ += length + lengthUnits;
        return place;
    }
    void clear() { size_ = 0; }

private:
    static constexpr std::size_t lengthUnits = 2;
    void grow(std::size_t units);

    std::unique_ptr<char16_t[]> units_;
    std::size_t size_ = 0, capacity_ = 0;
};

class RowBlock {
public:
    int rowCount() const { return rowCount_; }
    int columnCount() const { return static_cast<int>(columns_.size()); }

    // Columns and rows count from 0.
    DatabaseType type(int column) const { return at(column).type; }
    bool isNull(int column, int row) const { return at(column).nulls[row]; }
    const bool* nulls(int column) const { return at(column).nulls.get(); }

    // All values of a column, in the C++ type that belongs to its DatabaseType. The values of nulls are undefined.
    template <class Value>
    const Value* values(int column) const {
        return reinterpret_cast<const Value*>(at(column).values.get());
    }
    std::u16string_view text(int column, int row) const { return texts_.text(values<TextOffset>(column)[row]); }

    DatabaseValue value(int column, int row) const;  // returns a single value; slower than values()

    // The following members are mainly for drivers, which use them to put rows into the block.
    struct Column {
        DatabaseType type = DatabaseType::unknown;
        std::unique_ptr<bool[]> nulls;
        std::unique_ptr<std::byte[]> values;

        template <class Value>
        void set(int row, Value value) {
            reinterpret_cast<Value*>(values.get())[row] = value;
            nulls[row] = false;
        }
        void setNull(int row) { nulls[row] = true; }
    };
    void start(const std::vector<DatabaseType>& types, int limit);
    // Starts a block for rows that are kept in memory until they are fetched. It can have more text than other blocks.
    void startToKeep(const std::vector<DatabaseType>& types);
    Column& column(int number) { return columns_[number]; }
    TextMemory& textMemory() { return texts_; }

    // The original value, if it was rounded or changed to fit its column
    struct Unrounded {
        int column, row;
        DatabaseValue value;
    };
    std::vector<Unrounded> unrounded;

    void copyRows(const RowBlock& from, int first, int count);
    void rowEnded() { ++rowCount_; }
    bool isFull() const { return rowCount_ == capacity_ || texts_.size() >= fullTextSize_; }

private:
    // A block is full when its texts have this size, in UTF-16 units. The usual size is small, so that the texts are
    // still in the processor's cache if they are read right after they were fetched.
    static constexpr std::size_t usualTextSize = 8 * 1024, keptTextSize = 60 * 1024;

    const Column& at(int column) const { return columns_[column]; }

    std::vector<Column> columns_;
    TextMemory texts_;
    std::size_t fullTextSize_ = usualTextSize;
    int rowCount_ = 0, capacity_ = 0, allocated_ = 0;
};
