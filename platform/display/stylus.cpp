#include "platform/display/stylus.h"

#include <X11/extensions/XInput2.h>

#include <algorithm>
#include <span>

struct Stylus::Connection {
    Connection() : server(XOpenDisplay(nullptr)) {
        int major = 2, minor = 2;
        if (!server || XIQueryVersion(server, &major, &minor) != Success) return;
        axis = XInternAtom(server, "Abs Pressure", False);
        XSetIOErrorExitHandler(
            server, [](Display*, void* lost) { static_cast<Connection*>(lost)->axis = None; }, this);
    }
    ~Connection() {
        if (server) XCloseDisplay(server);
    }
    Connection(const Connection&) = delete;
    Connection& operator=(const Connection&) = delete;

    Display* const server;
    Atom axis = None;  // the axis for pressure; None if the server can't be asked
};

Stylus::Stylus() = default;
Stylus::~Stylus() = default;

// Returns the pressure of the pen, from 0 to 1. Returns 1 if a mouse has moved the pointer last: the pointer has the
// axes of the device that moved it last, and a mouse has no axis for pressure. Also returns 1 if the server can't be
// asked.
double Stylus::pressure() {
    if (!connection_) connection_ = std::make_unique<Connection>();
    if (connection_->axis == None) return 1;
    int count = 0;
    XIDeviceInfo* const devices = XIQueryDevice(connection_->server, XIAllMasterDevices, &count);
    double pressure = 1;
    for (const XIDeviceInfo& device : std::span(devices, devices ? count : 0)) {
        if (device.use != XIMasterPointer) continue;
        for (const XIAnyClassInfo* each : std::span(device.classes, device.num_classes)) {
            const auto* axis = reinterpret_cast<const XIValuatorClassInfo*>(each);
            if (each->type != XIValuatorClass || axis->label != connection_->axis || axis->max <= axis->min) continue;
            pressure = std::clamp((axis->value - axis->min) / (axis->max - axis->min), 0.0, 1.0);
        }
    }
    if (devices) XIFreeDeviceInfo(devices);
    return pressure;
}
