/*
 * Keeps the files, printed documents and pictures that the host opens, and lets reports draw on
 * them by handle. All of them are in one table behind a lock: keep adds a device, deviceCalled
 * lends it and end takes it out. The lock is held only for these steps, never while drawing or
 * writing; shared ownership keeps a device alive meanwhile. What was drawn reaches a file or
 * printer when vxCloseDevice calls write.
 */
#include "engine/api/output/devices.h"

#include "engine/api/functions.h"
#include "orvex/devices.h"
#include "orvex/paint.h"
#include "platform/draw/faces.h"
#include "platform/draw/pdf_surface.h"
#include "platform/files/output_file.h"
#include "platform/pictures/pictures.h"
#include "platform/text/unicode.h"
#include "platform/windows/window.h"

#include <mutex>
#include <unordered_map>

namespace {

struct Device {
    virtual ~Device() = default;
    virtual bool write() { return true; }  // saves or prints what was drawn
};
// Separates devices with a surface from PrintedFile, which has none, so the cast in drawOn turns
// printed documents away.
struct DrawnDevice : Device {
    virtual DeviceContext device() = 0;
};

class PictureInMemory final : public DrawnDevice {
public:
    explicit PictureInMemory(Size size) : surface_(size) { device().fill(surface_.area(), white); }
    DeviceContext device() override { return DeviceContext(surface_); }
    const std::uint32_t* pixels() { return surface_.bitmap().pixels.data(); }
    const Bitmap& bitmap() const { return surface_.bitmap(); }

private:
    PixelSurface surface_;
};

class PictureFile final : public DrawnDevice {
public:
    PictureFile(std::string path, Size size) : path_(std::move(path)), surface_(size) {}
    DeviceContext device() override { return DeviceContext(surface_); }
    bool write() override { return savePicture(surface_.bitmap(), path_); }

private:
    const std::string path_;
    PixelSurface surface_;
};

class PdfFile final : public DrawnDevice {
public:
    PdfFile(const std::string& path, Size size)
        : file_(OutputFile::replace(path)), surface_(DeviceTraits{.size = size, .printer = true, .sheet = size}) {
        // If the file could not be opened, the constructor still succeeds; the callback and write
        // then answer false. The callback keeps `this`, so the object must not move.
        surface_.startFile([this](std::span<const std::byte> bytes) { return file_ && file_->write(bytes); }, u"");
        // The single page stays open from here until write ends it.
        surface_.startPage();
    }
    DeviceContext device() override { return DeviceContext(surface_); }
    bool write() override {
        surface_.endPage();
        // The order counts: endFile can still send bytes through the callback, so the file is
        // finished last, and only if that succeeded.
        return surface_.endFile() && file_ && file_->finish();
    }

private:
    // Declared before surface_, so it is opened earlier and destroyed later than the surface whose
    // callback writes to it.
    std::unique_ptr<OutputFile> file_;
    PdfSurface surface_;
};

// A document on a printer, to which the program adds several reports.
struct PrintedFile final : Device, PrintedDocument {
    // Needs no check for null, because vxOpenPrinter keeps a document only after its printer has
    // started it.
    bool write() override { return printer->endDocument(); }
};

// All open devices. Each thread can draw on its own devices, so the list needs a lock.
struct Open {
    std::mutex lock;
    // Handles of devices begin here, so they differ from those of reports and windows.
    VX_HANDLE last = VX_HANDLE{3} << 40;
    std::unordered_map<VX_HANDLE, std::shared_ptr<Device>> devices;
};
Open& open() {
    // Never destroyed, so code that runs while the program exits can still use the table.
    static Open* const all = new Open;
    return *all;
}

// A null device gives the handle 0, so a failed makeFile needs no check by the caller. Handles
// count upwards and are not used again; the first is one above the initial value of `last`.
VX_HANDLE keep(std::shared_ptr<Device> device) {
    if (!device) return 0;
    const std::lock_guard guard(open().lock);
    open().devices.emplace(++open().last, std::move(device));
    return open().last;
}
std::shared_ptr<Device> deviceCalled(VX_HANDLE handle) {
    const std::lock_guard guard(open().lock);
    const auto found = open().devices.find(handle);
    return found == open().devices.end() ? nullptr : found->second;
}
// Hands the last reference of the table to the caller, so that writing and destroying the device
// happen without the lock. Null if the handle is unknown or already ended.
std::shared_ptr<Device> end(VX_HANDLE handle) {
    const std::lock_guard guard(open().lock);
    const auto node = open().devices.extract(handle);
    return node ? node.mapped() : nullptr;
}

// Both limits are included: with a longest side of 10000, 10000 by 1 passes, while 10001 by 1 and
// 0 by 5 do not.
bool isSize(Size size, int longestSide) {
    return size.width >= 1 && size.height >= 1 && size.width <= longestSide && size.height <= longestSide;
}

// The end of the path chooses the format and is compared exactly, in lower case; other endings
// give null.
std::shared_ptr<Device> makeFile(const std::string& path, Size size) {
    constexpr int longestSide = 10000;
    if (!isSize(size, longestSide) || !canDrawLetters()) return nullptr;
    if (path.ends_with(".png")) return std::make_shared<PictureFile>(path, size);
    if (path.ends_with(".pdf")) return std::make_shared<PdfFile>(path, size);
    return nullptr;
}

}  // namespace

VX_HANDLE vxOpenDevice(const char16_t* fileName, int width, int height) {
    return guarded<VX_HANDLE>("vxOpenDevice", [&] { return keep(makeFile(toUtf8(Text(fileName)), {width, height})); });
}
// The device leaves the table before it is written, so its handle is gone even if writing fails,
// and a second call returns 0. The result is 1 only if write succeeded.
int vxCloseDevice(VX_HANDLE device) {
    const std::shared_ptr<Device> closed = end(device);
    return closed && guarded<int>("vxCloseDevice", [&] { return closed->write(); }) == 1;
}

VX_HANDLE vxOpenPrinter(const char16_t* printer, const char16_t* fileName, const char16_t* documentName) {
    return guarded<VX_HANDLE>("vxOpenPrinter", [&]() -> VX_HANDLE {
        const auto named = findPrinter(Text(printer));
        auto document = std::make_shared<PrintedFile>();
        // An unknown printer leaves `printer` null, which the next line turns into 0 together with
        // a printer that cannot be opened.
        if (named) document->printer = openPrinter({named->name, Text(fileName), {}});
        if (!document->printer || !document->printer->startDocument(Text(documentName))) return 0;
        document->settings = printerSettings(named->name);
        return keep(std::move(document));
    });
}

VX_HANDLE vxCreateDC(int width, int height) {
    constexpr int longestSide = 32767;
    if (!isSize({width, height}, longestSide)) return 0;
    return guarded<VX_HANDLE>("vxCreateDC", [&] {
        return keep(std::make_shared<PictureInMemory>(Size{width, height}));
    });
}
// Points into the bitmap of the device, so the host can use it only until the device is deleted.
// Null for files and printed documents.
const uint32_t* vxGetDCPixels(VX_HANDLE device) {
    const auto picture = std::dynamic_pointer_cast<PictureInMemory>(deviceCalled(device));
    return picture ? picture->pixels() : nullptr;
}
// Unlike vxCloseDevice, this does not call write.
int vxDeleteDC(VX_HANDLE device) { return end(device) != nullptr; }

bool drawOn(VX_HANDLE handle, const std::function<void(DeviceContext&)>& draw) {
    // Holds the device, because drawing can run code of the program that closes it.
    const auto made = std::dynamic_pointer_cast<DrawnDevice>(deviceCalled(handle));
    if (!made && !isWindow(handle)) return false;
    DeviceContext device = made ? made->device() : deviceOf(handle);
    draw(device);
    return true;
}

// The result shares ownership of the whole PrintedFile, so the printer remains usable while a
// caller holds it, even if the program closes the handle.
std::shared_ptr<PrintedDocument> printedDocument(VX_HANDLE handle) {
    return std::dynamic_pointer_cast<PrintedFile>(deviceCalled(handle));
}

std::optional<Bitmap> pictureOf(VX_HANDLE handle) {
    const auto picture = std::dynamic_pointer_cast<PictureInMemory>(deviceCalled(handle));
    return picture ? std::optional(picture->bitmap()) : std::nullopt;
}

// The file exists only during this call, so it needs neither a handle nor the lock.
bool writePdf(const std::string& path, Size size, const std::function<void(DeviceContext&)>& draw) {
    PdfFile file(path, size);
    DeviceContext device = file.device();
    draw(device);
    return file.write();
}
