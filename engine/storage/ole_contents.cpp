#include "engine/storage/ole_contents.h"

#include "platform/text/unicode.h"
#include "platform/values/number_text.h"

#include <optional>

namespace {

constexpr int maxObjects = 10000;

// Returns the name of a stream: "ole_2", or "ole_2_3" for an object of the nested or drop-down report with the number
// 3.
std::u16string streamName(int object, int child) {
    const std::u16string name = u"ole_" + decimalText(object);
    return child == 0 ? name : name + u'_' + decimalText(child);
}

// Returns the number of the object from the name of its stream, or 0 if this is not the name of such a stream.
int objectIn(std::u16string_view name, int child) {
    int object = 0;
    for (std::size_t at = 4; at < name.size() && isDigit(name[at]) && object < maxObjects; ++at)
        object = 10 * object + name[at] - u'0';
    return sameName(name, streamName(object, child)) ? object : 0;
}

void put(ByteWriter& to, const LargeBytes& content) {
    to.put(static_cast<std::uint32_t>(content.size()));
    to.put(content.read());
}

// Reads the content of an object. Returns std::nullopt if it is not complete.
std::optional<LargeBytes> take(ByteReader& from) {
    try {
        return LargeBytes(from.take(from.take<std::uint32_t>()));
    } catch (const BytesMissing&) { return {}; }
}

}  // namespace

void saveOleContents(const OleContents& contents, Storage& to, int child) {
    for (const auto& [object, content] : contents) {
        const auto stream = to.createStream(streamName(object, child));
        if (!stream) continue;
        ByteWriter bytes;
        put(bytes, content);
        stream->bytes = std::move(bytes.bytes);
    }
}

OleContents readOleContents(const Storage& from, int child) {
    OleContents contents;
    for (const Storage::Element& element : from.elements()) {
        const int object = element.stream ? objectIn(element.name, child) : 0;
        if (object == 0) continue;
        ByteReader bytes(element.stream->bytes);
        if (auto content = take(bytes)) contents[object] = *std::move(content);
    }
    return contents;
}

// Writes all contents one after the other. The number of an object follows from its position, so missing objects are
// written as empty ones.
std::vector<std::byte> oleChunks(const OleContents& contents) {
    ByteWriter chunks;
    int next = 1;
    for (const auto& [object, content] : contents) {
        for (; next < object; ++next) put(chunks, {});
        put(chunks, content);
        ++next;
    }
    return std::move(chunks.bytes);
}

OleContents readOleChunks(std::span<const std::byte> chunks, ByteOrder order) {
    OleContents contents;
    ByteReader bytes(chunks, order);
    for (int object = 1; bytes.left() > 0 && object < maxObjects; ++object) {
        auto content = take(bytes);
        if (!content) break;
        if (content->size() > 0) contents[object] = *std::move(content);
    }
    return contents;
}
