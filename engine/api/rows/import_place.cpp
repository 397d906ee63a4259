/*
 * Turns a source string and a numeric code into an ImportPlace. With VX_IMPORT_BY_ENDING the
 * string is taken as a file name whose ending selects the format; with other codes, bits of the
 * number select the source and the format. Both ways use the same table of formats, so a new
 * format needs one row there.
 */
#include "engine/api/rows/import_place.h"

#include "orvex/import.h"
#include "platform/text/unicode.h"

#include <algorithm>
#include <iterator>
#include <string_view>

namespace {

constexpr struct {
    int code;
    ImportFormat format;
    std::string_view ending;
} formats[] = {{VX_IMPORT_TEXT, ImportFormat::text, ".txt"},
               {VX_IMPORT_XML, ImportFormat::xml, ".xml"},
               {VX_IMPORT_DBASE, ImportFormat::dbase, ".dbf"},
               {VX_IMPORT_CSV, ImportFormat::csv, ".csv"}};

constexpr struct {
    int code;
    ImportSource source;
} sources[] = {{VX_IMPORT_FROM_FILE, ImportSource::file},
               {VX_IMPORT_FROM_STRING, ImportSource::text},
               {VX_IMPORT_FROM_CLIPBOARD, ImportSource::clipboard}};

Status readFileName(ImportPlace& place) {
    const std::u16string_view name = place.name;
    // Only the part from the last point on is compared, so "sales.2.csv" is looked up as ".csv". A
    // name without a point has to be turned away before substr(), which throws for npos.
    const std::size_t point = name.rfind(u'.');
    if (point == name.npos) return Status::unknownEnding;
    const auto* format =
        std::ranges::find_if(formats, [&](const auto& each) { return isWord(name.substr(point), each.ending); });
    if (format == std::end(formats)) return Status::unknownEnding;
    place.format = format->format;
    return Status::ok;
}

}  // namespace

Status readImportPlace(const char16_t* source, int code, ImportPlace& place) {
    place.name = source;
    if (code == VX_IMPORT_BY_ENDING) return readFileName(place);
    // Codes are tested as bits, so one number can carry a source and a format together. If several
    // entries match, the first one in the table wins.
    const auto isNamed = [&](const auto& each) { return (code & each.code) != 0; };
    const auto* format = std::ranges::find_if(formats, isNamed);
    const auto* from = std::ranges::find_if(sources, isNamed);
    // A source is required, but a format may be absent if the code is exactly that of the source.
    // Then place.format keeps the value it came with. Additional bits that belong to no known
    // format are refused.
    if (from == std::end(sources) || (format == std::end(formats) && code != from->code)) return Status::badRange;
    place.source = from->source;
    if (format != std::end(formats)) place.format = format->format;
    return Status::ok;
}
