// The application server in which the program may run. It sends rows to the client that has called the program.
//
// The server has two libraries, which are loaded whenever rows are sent. One of them takes the rows. The other converts
// decimal numbers to the format of the server.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <optional>
#include <string>

class ApplicationServer {
public:
    // `absent`: the server is not installed, or the program does not run in it. `incomplete`: a function for sending
    // rows is missing.
    enum class State : std::uint8_t { absent, incomplete, ready };

    struct Column {
        const char16_t* name;
        int type, length, precision = 0, scale = 0;
    };
    // The value of a column. The server reads it from the same memory for each row.
    struct Cell {
        void* data;
        int size;
        std::int32_t length = 0;
        std::int16_t indicator = 0;  // -1 for null
    };
    using Numeric = std::array<char, 35>;

    ApplicationServer();
    ~ApplicationServer();

    State state() const { return state_; }

    // Call these functions in this order. They return false if the server refuses something. Columns count from 1.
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
