// Attributes of bands, and of groups, which have bands of their own.
#include "engine/compiler/attributes/place.h"
#include "engine/compiler/attributes/tables.h"
#include "engine/compiler/context.h"
#include "engine/compiler/write.h"
#include "engine/expr/symbols.h"
#include "platform/text/scanner.h"
#include "platform/text/unicode.h"

#include <algorithm>

using enum Form;
using enum Then;

namespace {

constexpr Range atLeastNone = from(0);

// The empty compileRange stands for all 32-bit numbers. Without it, the compiler would take over
// the range for Modify, which starts at 0. So a height of -5 is in range in a definition, but not
// in Modify.
constexpr Attribute bandRows[] = {
    {"height", at<&VX_BAND::height>, number, relayoutNow, {.range = atLeastNone, .compileRange = {}}},
    {"color", at<&VX_BAND::color>, whole, invalidate},
    {"pointer", at<&VX_BAND::pointer>, pointer, watchPointer | refreshCursor},
};
// A height of 0 is written too, while color and pointer are left out if they have no value.
constexpr WrittenItem bandOrder[] = {{"height", When::always}, "color", "pointer"};
constexpr Attribute detailRows[] = {
    {"height.autosize", at<&VX_BAND::heightAutosize>, yesNo, relayoutRows},
};
// With an empty prefix and the band itself as the place, the shared rows keep their names and
// their owner.
constexpr AttributeGroup detailGroups[] = {{"", itself, bandTable}};
// The last item contains "@", so it is written with a space before the name and none after the
// value.
constexpr WrittenItem detailOrder[] = {{"height", When::always}, "color", "pointer", " height.autosize=@"};
// Replaces the height of bandTable, because a table's own rows are added before those of its
// groups. No compileRange is given, so 0 is the least height for the compiler as well. A value
// that is out of range is ignored by Modify instead of making it fail.
constexpr Attribute summaryRows[] = {
    {"height", at<&VX_BAND::height>, number, relayoutNow, {.lenient = true, .range = atLeastNone}},
};
constexpr AttributeGroup summaryGroups[] = {{"", itself, bandTable}};

constexpr Attribute groupBandRows[] = {
    {"height", at<&VX_BAND::height>, number, relayoutNow},  // any number, even a negative one
};
// Only the height differs from other bands; color and pointer still come from bandTable.
constexpr AttributeGroup groupBandGroups[] = {{"", itself, bandTable}};

// Groups

VX_GROUP& groupOf(Subject subject) { return *static_cast<VX_GROUP*>(subject.owner); }

// Fails if there is no number or if the number is 0.
bool readLevel(CompileContext& context, Subject subject, const AttributeEntry&) {
    const auto level = readLong(context.scanner);
    if (level) groupOf(subject).level = *level;
    return level && *level != 0;
}
// The levels in a definition can have gaps, but they are written without gaps.
void writeLevel(std::u16string& out, Subject subject, const AttributeEntry&) {
    // The level is the position in the list of groups, counted from 1. The group at index 2 is
    // written as level=3, whatever level it was read with.
    const auto& groups = subject.instance.groups;
    const auto own = std::ranges::find(groups, &groupOf(subject), &std::unique_ptr<VX_GROUP>::get);
    out += u"level=";
    appendNumber(out, own - groups.begin() + 1);
    out += u' ';
}

// Reads the keys of a group. Each key is the number of a column, or an expression. The commas between keys are
// optional.
bool readKeys(CompileContext& context, Subject subject, const AttributeEntry&) {
    Scanner& scanner = context.scanner;
    if (!scanner.accept(TokenKind::open)) return false;
    while (!scanner.accept(TokenKind::close)) {
        Attr key;
        // The token is only peeked at, because readValue has to read the string itself.
        if (scanner.peek().kind == TokenKind::string) {
            key = readValue(context, Root::any, Written::expression);
        } else {
            const auto column = readLong(scanner);
            if (!column || !context.instance.table->hasColumn(*column)) return false;
            // A column number becomes a compiled key like any expression, so the rest of the code
            // need not tell the two apart.
            key = vxCompileColumnKey(symbolsOf(context.instance), *column);
        }
        if (!key) return false;
        groupOf(subject).keys.push_back(key);
        scanner.accept(u',');
    }
    // An empty pair of parentheses is an error, because a group needs at least one key.
    return !groupOf(subject).keys.empty();
}
// Each key is written as the quoted text of its source, even if the definition had a column
// number. Only spaces separate the keys, which is enough for readKeys.
void writeKeys(std::u16string& out, Subject subject, const AttributeEntry&) {
    out += u"by=(";
    for (const Attr& key : groupOf(subject).keys) (out += quotedText(key->source)) += u' ';
    out += u" ) ";
}

bool readSort(CompileContext& context, Subject subject, const AttributeEntry&) {
    const auto text = readQuoted(context.scanner);
    // Definitions are written with spaces around the text.
    if (text) groupOf(subject).sort.source = Text(trimmed(*text));
    // An empty text is accepted. It leaves the source empty, and writeSort then writes nothing,
    // not even the name.
    return text.has_value();
}
void writeSort(std::u16string& out, Subject subject, const AttributeEntry&) {
    const VX_SORT_KEYS& sort = groupOf(subject).sort;
    // The spaces inside the quotes are those that readSort trims, so they don't pile up when a
    // definition is read and written repeatedly.
    if (!sort.source.empty()) out += u" sort=" + quotedText(u" " + sortText(sort) + u" ");
}

// The first two rows have the group itself as their place, because their functions work on the
// whole VX_GROUP. The functions in "sort" take the place of those for its form.
constexpr Attribute groupRows[] = {
    {"level", itself, own, nothing, {.required = true, .compile = readLevel, .write = writeLevel}},
    {"by", itself, own, nothing, {.required = true, .compile = readKeys, .write = writeKeys}},
    {"sort", at<&VX_GROUP::sort, &VX_SORT_KEYS::source>, quoted, nothing, {.compile = readSort, .write = writeSort}},
    {"newpage", at<&VX_GROUP::newPage>, yesNo},
    {"resetpagecount", at<&VX_GROUP::resetPageCount>, yesNo},
};
constexpr AttributeGroup groupGroups[] = {
    {"header.", in<&VX_GROUP::header>, bandTable},
    {"trailer.", in<&VX_GROUP::trailer>, bandTable},
};
// The attributes of the two bands are named one by one, because "header." as an item would write
// them all together. Here both heights come before the keys, and the colors and pointers after
// them. An item counts as a group only if the period is at its end.
constexpr WrittenItem groupOrder[] = {
    "level",
    {"header.height", When::always},
    {"trailer.height", When::always},
    "by",
    "header.color",
    "header.pointer",
    "trailer.color",
    "trailer.pointer",
    "sort",
    "newpage",
    "resetpagecount",
};

}  // namespace

// The groups above refer to this table before it is defined. That works because they hold only a
// reference to it.
const AttributeTable bandTable{"band", bandRows, {}, bandOrder};
const AttributeTable detailTable{"detail", detailRows, detailGroups, detailOrder};
// Has no order, so the written list of its schema is empty. The same is true of groupBandTable.
const AttributeTable summaryTable{"summary", summaryRows, summaryGroups};
const AttributeTable groupBandTable{"groupband", groupBandRows, groupBandGroups};
const AttributeTable groupTable{"group", groupRows, groupGroups, groupOrder};
