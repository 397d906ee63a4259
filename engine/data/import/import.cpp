#include "engine/data/import/import.h"

std::unique_ptr<CVX_ImportData> newImporter(const ImportPlace& place, VX_INSTANCE* instance) {
    switch (place.format) {
        case ImportFormat::dbase:
            return newDbaseImporter(place);
        case ImportFormat::xml:
            return newXmlImporter(place, instance);
        default:
            return newTextImporter(place);
    }
}
