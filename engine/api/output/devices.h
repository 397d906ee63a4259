// The devices for which programs have handles: windows, pictures in memory (orvex/paint.h), and the files and printed
// documents that a program begins with the functions of orvex/devices.h.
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

// Returns false if `device` is not a window, a picture or a file.
bool drawOn(VX_HANDLE device, const std::function<void(DeviceContext&)>& draw);
std::optional<Bitmap> pictureOf(VX_HANDLE device);  // a copy; std::nullopt if the device is not a picture in memory
bool writePdf(const std::string& path, Size size, const std::function<void(DeviceContext&)>& draw);

// A document on a printer, to which the program adds several reports.
struct PrintedDocument {
    std::unique_ptr<Printer> printer;
    PrinterSettings settings;  // the settings of the document; a report can override them
};
std::shared_ptr<PrintedDocument> printedDocument(VX_HANDLE device);  // null if the device is not a printed document

// Asks the user for the settings, unless the user cannot be asked, and prints a report. If `document` is not 0, the
// pages are added to this PrintedDocument.
Status printAsAsked(VX_INSTANCE& instance, int showsProgress, VX_HANDLE document = 0);
