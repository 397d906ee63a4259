// Devices as programs name them: windows, the files of orvex/devices.h, and the pictures of orvex/paint.h.
#pragma once

#include "engine/model/status.h"
#include "orvex/types.h"
#include "platform/draw/surface.h"
#include "platform/print/print.h"

#include <functional>
#include <memory>
#include <optional>
#include <string>

struct VX_INSTANCE;

bool drawOn(VX_HANDLE device, const std::function<void(DeviceContext&)>& draw);  // false: there is no such device
std::optional<Bitmap> pictureOf(VX_HANDLE device);  // a copy; nothing for a device that is no picture in memory
bool writePdf(const std::string& path, Size size, const std::function<void(DeviceContext&)>& draw);

// A document that a program makes of several reports
struct PrintedDocument {
    std::unique_ptr<Printer> printer;
    PrinterSettings settings;  // that every report finds
};
std::shared_ptr<PrintedDocument> printedDocument(VX_HANDLE device);  // null for other devices

// Prints a report after a person has said how, into such a document or, for 0, by itself.
Status printAsAsked(VX_INSTANCE& instance, int showsProgress, VX_HANDLE document = 0);
