/*
 * Gives the host handles to drawing surfaces that become PNG or PDF files. vxOpenDevice chooses
 * the kind of file by the end of its name and puts the device into a table shared by all threads.
 * drawOn looks the handle up there, or draws straight on a window, and vxCloseDevice takes the
 * device out and writes the file. The mutex covers just the access to the table, not the drawing
 * or writing. writePdf does the same steps in one call, without a handle.
 */
#include "engine/api/devices.h"

#include "engine/api/functions.h"
#include "orvex/devices.h"
#include "platform/draw/pdf_surface.h"
#include "platform/files/output_file.h"
#include "platform/pictures/pictures.h"
#include "platform/text/unicode.h"
#include "platform/windows/window.h"

#include <mutex>
#include <unordered_map>

namespace {

constexpr int longestSide = 10000;

class FileDevice {
public:
    FileDevice(std::string path, Size size) : path_(std::move(path)), size_(size) {}
    virtual ~FileDevice() = default;
    virtual DeviceContext device() = 0;
    virtual bool write() = 0;

protected:
    const std::string path_;
    const Size size_;
};

class PictureFile final : public FileDevice {
public:
    using FileDevice::FileDevice;
    DeviceContext device() override { return DeviceContext(surface_); }
    bool write() override { return savePicture(surface_.bitmap(), path_); }

private:
    PixelSurface surface_{size_};
};

class PdfFile final : public FileDevice {
public:
    PdfFile(const std::string& path, Size size) : FileDevice(path, size), file_(OutputFile::replace(path)) {
        // The callback keeps `this`, so the object must stay at one address, as it does under
        // make_shared and in writePdf. If file_ is null, the callback returns false and write()
        // fails too.
        surface_.startFile([this](std::span<const std::byte> bytes) { return file_ && file_->write(bytes); }, u"");
        surface_.startPage();
    }
    DeviceContext device() override { return DeviceContext(surface_); }
    bool write() override {
        surface_.endPage();
        return surface_.endFile() && file_ && file_->finish();
    }

private:
    // Declared before surface_, so that it is destroyed after the surface whose callback uses it.
    std::unique_ptr<OutputFile> file_;
    PdfSurface surface_{DeviceTraits{.size = size_, .printer = true, .sheet = size_}};
};

struct Open {
    std::mutex lock;
    VX_HANDLE last = VX_HANDLE{3} << 40;  // above those of everything else
    std::unordered_map<VX_HANDLE, std::shared_ptr<FileDevice>> devices;
};
Open& open() {
    // Not deleted, so the table stays usable while other static objects are destroyed at exit.
    static Open* const all = new Open;
    return *all;
}

std::shared_ptr<FileDevice> make(const std::string& path, Size size) {
    if (size.width < 1 || size.height < 1 || size.width > longestSide || size.height > longestSide) return nullptr;
    // The comparison is case-sensitive: "a.PNG" gets no device, and vxOpenDevice returns 0.
    if (path.ends_with(".png")) return std::make_shared<PictureFile>(path, size);
    if (path.ends_with(".pdf")) return std::make_shared<PdfFile>(path, size);
    return nullptr;
}

}  // namespace

VX_HANDLE vxOpenDevice(const char16_t* fileName, int width, int height) {
    const std::shared_ptr<FileDevice> made = make(toUtf8(Text(fileName)), {width, height});
    if (!made) return 0;
    const std::lock_guard guard(open().lock);
    // The number is raised before use, so the first handle is 3 * 2^40 + 1, and 0 stays free to
    // mean failure.
    open().devices.emplace(++open().last, made);
    return open().last;
}

int vxCloseDevice(VX_HANDLE device) {
    // Moved out of the table under the lock but written after it, so a slow write does not block
    // other devices. A second close of the same handle finds nothing and returns 0.
    std::shared_ptr<FileDevice> closed;
    {
        const std::lock_guard guard(open().lock);
        const auto found = open().devices.find(device);
        if (found == open().devices.end()) return 0;
        closed = std::move(found->second);
        open().devices.erase(found);
    }
    return closed->write();
}

bool drawOn(VX_HANDLE handle, const std::function<void(DeviceContext&)>& draw) {
    if (isWindow(handle)) {
        DeviceContext device = deviceOf(handle);
        draw(device);
        return true;
    }
    // This shared pointer keeps the device alive after the lock is released. The mutex is not
    // recursive, so holding it during draw() would deadlock if the callback opened or closed a
    // device.
    std::shared_ptr<FileDevice> file;
    {
        const std::lock_guard guard(open().lock);
        if (const auto found = open().devices.find(handle); found != open().devices.end()) file = found->second;
    }
    if (!file) return false;
    DeviceContext device = file->device();
    draw(device);
    return true;
}

bool writePdf(const std::string& path, Size size, const std::function<void(DeviceContext&)>& draw) {
    PdfFile file(path, size);
    DeviceContext device = file.device();
    draw(device);
    return file.write();
}

ORVEX_CALLABLE(vxOpenDevice)
ORVEX_CALLABLE(vxCloseDevice)
