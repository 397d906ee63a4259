// The application server that a program may run in. It hands rows to whoever called the program.
//
// It brings two libraries, which are looked for whenever rows are sent: one takes them, the other writes decimal
// numbers as the server has them.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <optional>
#include <string>

class ApplicationServer {
public:
    enum class State : std::uint8_t { absent, incomplete, ready };  // also absent when the program does not run in it

    struct Column {
        const char16_t* name;
        int type, length, precision = 0, scale = 0;
    };
    // The server reads it again with each row.
    struct Cell {
        void* data;
        int size;
        std::int32_t length = 0;
        std::int16_t indicator = 0;  // -1: null
    };
    using Numeric = std::array<char, 35>;

    ApplicationServer();
    ~ApplicationServer();

    State state() const { return state_; }

    // In this order; false when the server does not take it. Columns count from 1.
    bool begin(int columnCount);
    bool describe(int number, const Column& column);
    bool bind(int number, int type, Cell& cell);
    bool sendRow();
    bool end(int rowCount);

    std::optional<Numeric> vxServerDecimal(const std::string& number, int precision, int scale) const;

private:
    struct Calls;
    std::unique_ptr<Calls> calls_;
    State state_ = State::absent;
};
