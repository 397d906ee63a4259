// A report on its way into an image and out of it: what the records of all its parts have in common.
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
    std::unordered_map<const VX_GOB*, AggregateRun> aggregateRuns;  // in the list of those that belong to objects

    // The attributes of a record. Empty ones stay 0.
    void fill(const OutBlock& block, const RecordLayout& layout, void* owner);

    // Lists: their length in 16 bits, then what they name
    BlockId copyTexts(std::span<const Text> texts);
    BlockId copyValues(std::span<const Attr> values);
    BlockId copySortKeys(const VX_SORT_KEYS& keys);
    BlockId copyAggregates(int range);
    BlockId copyRoomForResults(int range);  // as many places as the list of aggregates
    BlockId copyFont(VX_FONT_ATTRS& font);
    BlockId copyLinks(const VX_HTML_LINK& link);
    OutBlock newList(std::size_t count, std::size_t itemSize);

    // What a record has no room for, and numbers too large for theirs, stand in the last block, which nobody names.
    // Other readers pass over it.
    void writeAppendix();

private:
    struct Behind {
        BlockId record;
        const AttributeEntry* entry;
        std::uint32_t value;  // a number itself, or the block of a text or an expression
    };
    std::vector<Behind> behind_;
    std::vector<Attr> kept_;  // an address must not be used twice while the image is written
    void fillNumber(const OutBlock& block, const RecordLayout::Place& place, std::int32_t number);
    void leaveBehind(const OutBlock& block, const AttributeEntry& entry, void* found);
};

struct ReportReader {
    ReportReader(VX_INSTANCE& ofInstance, VX_LOADER_CONTEXT& ofImage);

    VX_INSTANCE& instance;
    VX_LOADER_CONTEXT& image;
    ExpressionReader expressions{image, instance};
    CompileContext context{instance, {}};          // takes objects into the report
    std::unordered_map<BlockId, VX_GOB*> objects;  // that were read

    void read(const InBlock& block, const RecordLayout& layout, void* owner);

    std::vector<Text> textsAt(const InBlock& record, int offset);
    std::vector<Attr> valuesAt(const InBlock& record, int offset, int count);  // expressions, all given
    void readSortKeys(const InBlock& record, int offset, VX_SORT_KEYS& keys);
    void readFont(const InBlock& block, VX_FONT_ATTRS& font);
    void readLinks(const InBlock& block, VX_HTML_LINK& link);
    int countOf(const InBlock& list, std::size_t itemSize);  // 0 for no list

private:
    void readNumber(const InBlock& block, const RecordLayout::Place& place, void* owner);
    void readBehind(int offset, const AttributeEntry& entry, void* owner);
    void readValue(const InBlock& block, int offset, const AttributeEntry& entry, void* owner);
    void storeNumber(std::int32_t number, const AttributeEntry& entry, void* owner);
    void store(const AttributeEntry& entry, FormValue value, void* owner);

    InBlock appendix_;
    std::unordered_map<BlockId, std::map<std::string, int>> behind_;  // by record and attribute, where it stands there
};
