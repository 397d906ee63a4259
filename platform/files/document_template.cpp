#include "platform/files/document_template.h"

#include <zip.h>

#include <cstdlib>
#include <cstring>
#include <list>
#include <memory>
#include <string>

namespace {

constexpr const char* partsWithType[] = {"mimetype", "META-INF/manifest.xml", "[Content_Types].xml"};

constexpr struct {
    std::string_view ofTemplate, ofDocument;
} types[] = {
    {"opendocument.text-template", "opendocument.text"},
    {"opendocument.spreadsheet-template", "opendocument.spreadsheet"},
    {"opendocument.presentation-template", "opendocument.presentation"},
    {"opendocument.graphics-template", "opendocument.graphics"},
    {"wordprocessingml.template.main", "wordprocessingml.document.main"},
    {"spreadsheetml.template.main", "spreadsheetml.sheet.main"},
    {"presentationml.template.main", "presentationml.presentation.main"},
};

bool replaceTypes(std::string& text) {
    bool isOther = false;
    for (const auto& [ofTemplate, ofDocument] : types)
        for (std::size_t at = 0; (at = text.find(ofTemplate, at)) != text.npos; isOther = true)
            text.replace(at, ofTemplate.size(), ofDocument);
    return isOther;
}

std::string readPart(zip_t* package, zip_uint64_t part) {
    constexpr zip_uint64_t longest = 1 << 20;
    zip_stat_t facts;
    zip_file_t* const file = zip_fopen_index(package, part, 0);
    if (!file) return {};
    std::string text;
    if (zip_stat_index(package, part, 0, &facts) == 0 && facts.size <= longest) text.resize(facts.size);
    if (zip_fread(file, text.data(), text.size()) != static_cast<zip_int64_t>(text.size())) text.clear();
    zip_fclose(file);
    return text;
}

// Makes an ordinary document of a packed template. For this, replaces the type of the template, such as
// "opendocument.text-template", in the parts that declare it. Returns false if no part declares such a type, or if a
// part can't be replaced. `texts` must exist until the package is written.
bool changeParts(zip_t* package, std::list<std::string>& texts) {
    for (const char* name : partsWithType) {
        const zip_int64_t part = zip_name_locate(package, name, 0);
        std::string text = part < 0 ? std::string() : readPart(package, static_cast<zip_uint64_t>(part));
        if (!replaceTypes(text)) continue;
        const std::string& changed = texts.emplace_back(std::move(text));
        zip_source_t* const source = zip_source_buffer(package, changed.data(), changed.size(), 0);
        if (!source || zip_file_replace(package, static_cast<zip_uint64_t>(part), source, 0) != 0) {
            zip_source_free(source);
            return false;
        }
        // Other programs look for this part at a fixed position, so it must not be compressed.
        if (name == partsWithType[0])
            zip_set_file_compression(package, static_cast<zip_uint64_t>(part), ZIP_CM_STORE, 0);
    }
    return !texts.empty();
}

std::vector<std::byte> readAll(zip_source_t* source) {
    zip_stat_t facts;
    if (zip_source_stat(source, &facts) != 0 || zip_source_open(source) != 0) return {};
    std::vector<std::byte> bytes(facts.size);
    const zip_int64_t read = zip_source_read(source, bytes.data(), bytes.size());
    zip_source_close(source);
    if (read != static_cast<zip_int64_t>(bytes.size())) bytes.clear();
    return bytes;
}

}  // namespace

std::vector<std::byte> documentFromTemplate(std::vector<std::byte> bytes) {
    void* const copy = bytes.empty() ? nullptr : std::malloc(bytes.size());  // the library frees it
    if (!copy) return bytes;
    std::memcpy(copy, bytes.data(), bytes.size());
    const std::unique_ptr<zip_source_t, decltype(&zip_source_free)> source(
        zip_source_buffer_create(copy, bytes.size(), 1, nullptr), zip_source_free);
    zip_t* const package = source ? zip_open_from_source(source.get(), 0, nullptr) : nullptr;
    if (!package) return bytes;
    zip_source_keep(source.get());  // zip_close() releases the source, but it is still needed
    std::list<std::string> texts;
    if (!changeParts(package, texts) || zip_close(package) != 0) {
        zip_discard(package);
        return bytes;
    }
    std::vector<std::byte> document = readAll(source.get());
    return document.empty() ? bytes : document;
}
