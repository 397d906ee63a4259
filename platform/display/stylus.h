// The pressure of a pen on a tablet.
//
// SDL only reports the position of the pen. So the X server is asked for the pressure while the user draws.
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
