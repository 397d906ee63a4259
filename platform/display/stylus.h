// How hard somebody presses a pen.
//
// The display library tells only where a pointer is. The X server knows what else a tablet tells of its pen; it is
// asked while somebody draws.
#pragma once

#include <memory>

class Stylus {
public:
    Stylus();
    ~Stylus();
    Stylus(const Stylus&) = delete;
    Stylus& operator=(const Stylus&) = delete;

    double pressure();  // 0 to 1; a mouse has 1

private:
    struct Connection;
    std::unique_ptr<Connection> connection_;
};
