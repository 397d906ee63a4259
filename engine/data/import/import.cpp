#include "engine/data/import/import.h"

#include "platform/files/whole_file.h"
#include "platform/text/unicode.h"

namespace {

// The importer for a device or pipe. These are refused, because their end may never come.
struct NoSource final : CVX_ImportData {
    Status Open() override { return Status::noSource; }
    Status NextRow(ImportedRow&) override { return Status::noMoreRows; }
};

}  // namespace

std::unique_ptr<CVX_ImportData> newImporter(const ImportPlace& place, VX_INSTANCE* instance) {
    if (instance) instance->messageText = Text();  // so that vxGetMessageText() returns no earlier message
    if (place.source == ImportSource::file && isDeviceOrPipe(toUtf8(place.name))) return std::make_unique<NoSource>();
    switch (place.format) {
        case ImportFormat::dbase:
            return newDbaseImporter(place);
        case ImportFormat::xml:
            return newXmlImporter(place, instance);
        default:
            return newTextImporter(place);
    }
}
