// Writes and reads the records of a report (layout.h), and the lists, fonts and links to which they refer. The
// functions of parts.h use this for all parts of a report.
#pragma once

#include "engine/compiler/attributes/forms.h"
#include "engine/compiler/context.h"
#include "engine/model/instance.h"
#include "engine/storage/image/expressions.h"
#include "engine/storage/image/layout.h"

#include <map>
#include <span>
#include <string>
#include <unordered_map>
#include <vector>

struct ReportWriter {
    explicit ReportWriter(VX_INSTANCE& ofInstance) : instance(ofInstance) {}

    VX_INSTANCE& instance;
    VX_SERIAL_CONTEXT image;
    ExpressionWriter expressions{image};

    struct AggregateRun {
        std::uint32_t first = 0, end = 0;
    };
    // The stored report has one list with the aggregates that objects calculate for their own rows (objectRows in
    // engine/expr/node.h). These are the positions of each object's aggregates in this list.
    std::unordered_map<const VX_GOB*, AggregateRun> aggregateRuns;

    // Writes the attributes of a record. If a value or text is missing, the number of its block stays 0.
    void fill(const OutBlock& block, const RecordLayout& layout, void* owner);

    // A list consists of its length in 16 bits, 16 unused bits, and the items.
    BlockId copyTexts(std::span<const Text> texts);
    BlockId copyValues(std::span<const Attr> values);
    BlockId copySortKeys(const VX_SORT_KEYS& keys);
    BlockId copyAggregates(int range);
    BlockId copyRoomForResults(int range);  // space for the results: an item for each aggregate
    BlockId copyFont(VX_FONT_ATTRS& font);
    BlockId copyLinks(const VX_HTML_LINK& link);
    OutBlock newList(std::size_t count, std::size_t itemSize);

    // Writes the appendix: attributes that have no position in their record, and numbers that are too large for their
    // position. The appendix is the last block. No other block refers to it, so programs that don't know it ignore it.
    void writeAppendix();

private:
    struct Behind {
        BlockId record;
        const AttributeEntry* entry;
        std::uint32_t value;  // a number itself, or the block of a text or an expression
    };
    std::vector<Behind> behind_;
    // Keeps values alive. Blocks are found by address, so an address must not be used again while the image is written.
    std::vector<Attr> kept_;
    void fillNumber(const OutBlock& block, const RecordLayout::Place& place, std::int32_t number);
    void leaveBehind(const OutBlock& block, const AttributeEntry& entry, void* found);
};

struct ReportReader {
    ReportReader(VX_INSTANCE& ofInstance, VX_LOADER_CONTEXT& ofImage);

    VX_INSTANCE& instance;
    VX_LOADER_CONTEXT& image;
    ExpressionReader expressions{image, instance};
    CompileContext context{instance, {}};          // adds objects to the report
    std::unordered_map<BlockId, VX_GOB*> objects;  // the objects that were read, by the number of their block

    void read(const InBlock& block, const RecordLayout& layout, void* owner);

    std::vector<Text> textsAt(const InBlock& record, int offset);
    // Reads `count` expressions. Throws BytesMissing if one of them is missing or has a wrong type.
    std::vector<Attr> valuesAt(const InBlock& record, int offset, int count);
    void readSortKeys(const InBlock& record, int offset, VX_SORT_KEYS& keys);
    void readFont(const InBlock& block, VX_FONT_ATTRS& font);
    void readLinks(const InBlock& block, VX_HTML_LINK& link);
    int countOf(const InBlock& list, std::size_t itemSize);  // 0 if there is no list

private:
    void readNumber(const InBlock& block, const RecordLayout::Place& place, void* owner);
    void readBehind(int offset, const AttributeEntry& entry, void* owner);
    void readValue(const InBlock& block, int offset, const AttributeEntry& entry, void* owner);
    void storeNumber(std::int32_t number, const AttributeEntry& entry, void* owner);
    void store(const AttributeEntry& entry, FormValue value, void* owner);

    InBlock appendix_;
    // The offsets of the values in the appendix. They are found by the block of the record to which an attribute
    // belongs, and by the name of the attribute.
    std::unordered_map<BlockId, std::map<std::string, int>> behind_;
};
