/*
 * Takes a snapshot of a report's bands when a walk begins, then hands out records of bands,
 * objects and table columns step by step. beginInfo has to come first, because the steps that take
 * a context use the lists it puts there; endInfo frees them with their arena. nextRegion moves
 * through the snapshot, and the object steps look up the band it read last in the live report.
 * Columns have a position of their own, independent of the bands.
 */
#include "engine/info/context.h"

#include "engine/compiler/attributes/tables.h"
#include "engine/info/records.h"
#include "engine/model/column_types.h"
#include "engine/props/delegates.h"
#include "engine/storage/data_stream.h"

#include <algorithm>

namespace {

// These values go into VX_INFO_REGION::kind unchanged, so renumbering them changes what a tool
// reads. They do not give the order of the list, which starts with the background, 7.
enum RegionKind {
    header = 1,
    detail = 2,
    summary = 3,
    footer = 4,
    groupHeader = 5,
    groupTrailer = 6,
    background = 7,
    foreground = 8,
};

struct Region {
    VX_INFO_REGION record;
    // Serves only to recognise the band later by its address, since the band may be gone by then.
    const VX_BAND* band;
};

}  // namespace

// Belongs to the context from beginInfo to endInfo. The records point into the arena, so both have
// to live equally long.
struct VX_INFO_LISTS {
    InfoArena arena;
    std::vector<Region> regions;
    std::size_t next = 0;  // the region after the current one; 0 before the first

    const VX_BAND* band() const { return next > 0 ? regions[next - 1].band : nullptr; }
};

namespace {

// Makes a list of the bands, in the order of the report.
class RegionList {
public:
    RegionList(VX_INSTANCE& instance, VX_INFO_LISTS& lists) : instance_(instance), lists_(lists) {}

    void build() {
        const int groupCount = static_cast<int>(instance_.groups.size());
        if (instance_.background) add(background, *instance_.background);
        add(header, instance_.header);
        for (const auto& band : instance_.furtherHeaders) add(header, *band).number = band->level;
        for (int i = 0; i < groupCount; ++i) addGroupHeader(*instance_.groups[i], i + 1);
        add(detail, instance_.detail);
        // Trailers run from the last group back to the first, and their numbers count in that
        // direction. With three groups, i is 2, 1, 0 and the numbers are 1, 2, 3, whereas the
        // headers give groups 0, 1, 2 the numbers 1, 2, 3.
        for (int i = groupCount; i-- > 0;) {
            const VX_GROUP& group = *instance_.groups[i];
            addOfGroup(groupTrailer, group.trailer, group).number = groupCount - i;
        }
        add(summary, instance_.summary);
        add(footer, instance_.footer);
        if (instance_.foreground) add(foreground, *instance_.foreground);
    }

private:
    // The returned reference points into the vector and holds only until the next add, which may
    // move the records. So callers set the remaining members at once; those that a kind does not
    // use stay zero or null.
    VX_INFO_REGION& add(RegionKind kind, const VX_BAND& band) {
        VX_INFO_REGION record{};
        record.object = band.objects.empty() ? nullptr : band.objects.front().get();
        record.height = band.height;
        record.kind = kind;
        record.pointer = lists_.arena.source(band.pointer);
        record.color = lists_.arena.source(band.color);
        record.height_autosize = band.heightAutosize;
        return lists_.regions.emplace_back(record, &band).record;
    }
    VX_INFO_REGION& addOfGroup(RegionKind kind, const VX_BAND& band, const VX_GROUP& group) {
        VX_INFO_REGION& record = add(kind, band);
        record.by = lists_.arena.texts(group.keys);
        return record;
    }
    void addGroupHeader(const VX_GROUP& group, int number) {
        VX_INFO_REGION& record = addOfGroup(groupHeader, group.header, group);
        record.number = number;
        record.sort = infoOf(group.sort, lists_.arena);
        record.newpage = group.newPage;
        record.resetpagecount = group.resetPageCount;
    }

    VX_INSTANCE& instance_;
    VX_INFO_LISTS& lists_;
};

// Returns the band whose record the design tool has read last. Returns null if it has not read any yet, or if the band
// no longer exists.
const VX_BAND* currentBand(VX_INSTANCE& instance, const VX_INFO_CONTEXT& context) {
    const VX_BAND* found = nullptr;
    // Compares addresses without following the stored pointer, so a removed band is simply not
    // found. Only bands of the report that beginInfo described can match.
    forEachBand(instance, [&](const VX_BAND& band) {
        if (&band == context.lists->band()) found = &band;
    });
    return found;
}

using Record = VX_INFO_COLUMNDEF;
constexpr InfoMember columnMembers[] = {
    INFO(name),        INFO(dbname),  INFO(validation), INFO(validationmsg),   INFO(values),
    INFO(compute),     INFO(initial), INFO_OWN(length), INFO_OWN(id),          INFO_OWN(type),
    INFO(key),         INFO(update),  INFO(identity),   INFO(criteria_dialog), INFO(updatewhereclause),
    INFO_OWN(decimals)};

}  // namespace

const InfoRecord& infoOfTableColumn() {
    static const InfoRecord record(schemaOf(tableColumnTable), columnMembers, sizeof(Record));
    return record;
}

void beginInfo(VX_INSTANCE& instance, VX_INFO_CONTEXT& context) {
    VX_INSTANCE& described = designOf(instance);
    auto lists = std::make_unique<VX_INFO_LISTS>();
    RegionList(described, *lists).build();
    // The context now owns the lists. Earlier lists in it are not freed here, so a context in use
    // has to go through endInfo first.
    context = {.report = described.handle, .lists = lists.release(), .object = nullptr, .column = 0};
}

void endInfo(VX_INFO_CONTEXT& context) {
    delete context.lists;
    context = {};
}

InfoArena& arenaIn(VX_INFO_CONTEXT& context) { return context.lists->arena; }

bool nextRegion(VX_INFO_CONTEXT& context, VX_INFO_REGION& region) {
    VX_INFO_LISTS& lists = *context.lists;
    // At the end, the context stays as it is, so the last band remains the current one for the
    // object steps.
    if (lists.next == lists.regions.size()) return false;
    region = lists.regions[lists.next++].record;
    context.object = region.object;
    return true;
}

bool firstRegion(VX_INFO_CONTEXT& context, VX_INFO_REGION& region) {
    context.lists->next = 0;
    return nextRegion(context, region);
}

VX_GOB* firstObject(VX_INSTANCE& instance, VX_INFO_CONTEXT& context) {
    const VX_BAND* const band = currentBand(instance, context);
    return context.object = band && !band->objects.empty() ? band->objects.front().get() : nullptr;
}

VX_GOB* nextObject(VX_INSTANCE& instance, VX_INFO_CONTEXT& context) {
    const VX_BAND* const band = currentBand(instance, context);
    if (!band) return context.object = nullptr;
    // An object that has left the band is not found, which gives null, as does the end of the
    // band. The walk then stays at null until firstObject or a region step sets an object again.
    auto next = std::ranges::find(band->objects, context.object, &std::unique_ptr<VX_GOB>::get);
    if (next != band->objects.end()) ++next;
    return context.object = next == band->objects.end() ? nullptr : next->get();
}

VX_GOB* objectIn(VX_INSTANCE& instance, const VX_GOB* object) {
    VX_GOB* found = nullptr;
    forEachObject(instance, [&](VX_GOB& each) {
        if (&each == object) found = &each;
    });
    return found;
}

bool nextColumn(VX_INSTANCE& instance, VX_INFO_CONTEXT& context, VX_INFO_COLUMNDEF& record) {
    VX_TABLE& table = *instance.table;
    while (table.hasColumn(context.column) && table.column(context.column).isDestroyed) ++context.column;
    if (!table.hasColumn(context.column)) return false;
    VX_COLUMN_DESC& column = table.column(context.column);
    if (isLargeObject(column.type)) return false;
    infoOfTableColumn().fill(&record, subjectOf(instance, &column, tableColumnTable), arenaIn(context));
    record.length = column.type == ColumnType::text ? column.length : static_cast<int>(storedLength(column));
    // The id is the index in the table, and removed columns count: if column 1 is destroyed, the
    // ids run 0, 2.
    record.id = context.column++;
    record.type = static_cast<int>(column.type);
    record.decimals = column.decimalPlaces;
    return true;
}

const VX_INFO_SORT* infoOf(const VX_SORT_KEYS& sort, InfoArena& arena) {
    if (sort.keys.empty()) return nullptr;
    const auto keys = arena.list<VX_INFO_SORT_KEY>(sort.keys.size());
    std::ranges::transform(sort.keys, keys, [&](const SortKey& key) {
        return VX_INFO_SORT_KEY{arena.source(key.key), key.order == SortOrder::ascending ? 'a' : 'd'};
    });
    return arena.one(VX_INFO_SORT{static_cast<std::int32_t>(sort.keys.size()), keys});
}
