/*
 * Turns the attributes of a report into the blocks of an image and back, led by layouts that say
 * where and how each attribute is kept. While writing, fill stores what its record can hold and
 * collects the rest in behind_, which writeAppendix then puts into one closing block. While
 * reading, the constructor first indexes that block, so that read can prefer its values to those
 * in the record. Blocks refer to each other by number, and 0 means that there is none. Call
 * writeAppendix after everything else is written: it covers only what was collected so far, and
 * the reader looks for it only in the last block.
 */
#include "engine/storage/image/records.h"

#include "engine/compiler/write.h"
#include "engine/expr/node.h"
#include "platform/text/unicode.h"

namespace {

constexpr std::uint64_t appendixMark = 0x7869646E65707061;  // "appendix"
// The head is the mark (8 bytes) and the number of entries (4). An entry has three numbers of 4
// bytes: the block of the record, the block of the attribute's name, and the value.
constexpr int appendixHead = 12, appendixEntry = 12;        // bytes

// Keeps the bits that are already there, because several flags can share one number: 0x01 followed
// by 0x04 gives 0x05.
template <class Number>
void addBits(const OutBlock& block, int offset, std::uint32_t bits) {
    block.set(offset, static_cast<Number>(block.get<Number>(offset) | bits));
}

// Widens the stored number to 32 bits. A place of 8 bits is unsigned, while one of 16 bits is
// signed, so negative numbers keep their sign. Kinds without a case of their own are read as 32
// bits.
std::int32_t numberIn(const InBlock& block, const RecordLayout::Place& place) {
    switch (place.as) {
        case As::number8:
            return block.plain<std::uint8_t>(place.offset);
        case As::number16:
            return block.get<std::int16_t>(place.offset);
        case As::plain16:
            return block.plain<std::int16_t>(place.offset);
        case As::plain32:
            return block.plain<std::int32_t>(place.offset);
        default:
            return block.get<std::int32_t>(place.offset);
    }
}

// Whether a value has the type `asked`. Root::any stands for all types except the four below.
bool fits(const VX_ATTR_EXPR& value, Root asked) {
    if (asked != Root::any) return value.root == asked;
    return value.root != Root::whole && value.root != Root::format && value.root != Root::pointer &&
           value.root != Root::list;
}

}  // namespace

// Writing

void ReportWriter::fill(const OutBlock& block, const RecordLayout& layout, void* owner) {
    // A font is reached through place.font and not through place.entry, so it has to be handled
    // before the entry is used below.
    for (const RecordLayout::Place& place : layout.places()) {
        if (place.as == As::font) {
            block.set(place.offset,
                      copyFont(*static_cast<VX_FONT_ATTRS*>(place.font->place.reach(owner, Purpose::look))));
            continue;
        }
        void* found = place.entry->reach(owner, Purpose::look);
        // The owner may lack the part that holds this attribute. Purpose::look doesn't create it,
        // and the place in the record stays as it is.
        if (!found) continue;
        switch (place.as) {
            case As::value:
                block.set(place.offset, expressions.vxSerialCopyExprNode(*static_cast<Attr*>(found)));
                break;
            case As::text:
                block.set(place.offset, vxSerialCopyString(image, *static_cast<Text*>(found)));
                break;
            case As::letter:
                // Only the first UTF-16 unit is stored. An empty text leaves 0, which read takes
                // as "no letter".
                if (const Text& text = *static_cast<Text*>(found); !text.empty())
                    block.set(place.offset, static_cast<std::uint16_t>(text.view()[0]));
                break;
            case As::links:
                block.set(place.offset, copyLinks(*static_cast<VX_HTML_LINK*>(found)));
                break;
            case As::behind:
                leaveBehind(block, *place.entry, found);
                break;
            default:
                fillNumber(block, place, numberAt(*place.entry, found));
        }
    }
}

// Stores a plain number, or a flag if the place has bits. A flag is set only if the number equals
// place.when: with the bits 0x04 and `when` 1, the number 1 adds 0x04 and the number 0 changes
// nothing.
void ReportWriter::fillNumber(const OutBlock& block, const RecordLayout::Place& place, std::int32_t number) {
    const bool isFlag = place.bits != 0;
    if (isFlag && number != place.when) return;
    switch (place.as) {
        case As::number8:
            return isFlag ? addBits<std::uint8_t>(block, place.offset, place.bits)
                          : block.set(place.offset, static_cast<std::uint8_t>(number));
        case As::number16:
        case As::plain16:
            // A number that changes when it is cut to 16 bits also goes to the appendix. For
            // example, 40000 becomes -25536 in the record, and the appendix keeps 40000, which the
            // reader prefers.
            if (!isFlag && number != static_cast<std::int16_t>(number))
                behind_.push_back({block.id, place.entry, static_cast<std::uint32_t>(number)});
            return isFlag ? addBits<std::uint16_t>(block, place.offset, place.bits)
                          : block.set(place.offset, static_cast<std::int16_t>(number));
        default:
            return isFlag ? addBits<std::uint32_t>(block, place.offset, place.bits) : block.set(place.offset, number);
    }
}

OutBlock ReportWriter::newList(std::size_t count, std::size_t itemSize) {
    // The items start at offset 4, so three items of 8 bytes need 28 bytes. The callers fill in
    // the items themselves.
    const OutBlock list = newBlock(image, 4 + count * itemSize);
    list.set(0, storedCount(count));
    return list;
}

BlockId ReportWriter::copyTexts(std::span<const Text> texts) {
    if (texts.empty()) return 0;
    const OutBlock list = newList(texts.size(), 4);
    for (std::size_t i = 0; i < texts.size(); ++i)
        list.set(4 + static_cast<int>(i) * 4, vxSerialCopyString(image, texts[i]));
    return list.id;
}

// Makes a list even if there are no values, unlike copyTexts, which returns 0 for an empty span.
BlockId ReportWriter::copyValues(std::span<const Attr> values) {
    const OutBlock list = newList(values.size(), 4);
    for (std::size_t i = 0; i < values.size(); ++i)
        list.set(4 + static_cast<int>(i) * 4, expressions.vxSerialCopyExprNode(values[i]));
    return list.id;
}

// Writes sort keys. A text that could not be compiled into keys is stored as a pending expression.
BlockId ReportWriter::copySortKeys(const VX_SORT_KEYS& keys) {
    if (keys.source.empty()) return 0;
    if (keys.keys.empty()) {
        // The one item gets no order. That is enough, because readSortKeys stops at a pending key
        // before it looks at the order, and takes the source text from the key.
        kept_.push_back(vxNewAttrRecord(keys.source, Root::text, Written::expression).value);
        const OutBlock list = newList(1, 8);
        list.set(4, expressions.vxSerialCopyExprNode(kept_.back()));
        return list.id;
    }
    const OutBlock list = newList(keys.keys.size(), 8);
    int offset = 4;
    // An item takes 8 bytes: the block of the expression, one byte for the order, and 3 unused
    // bytes. The source text isn't stored here, since readSortKeys makes it again from the keys.
    for (const SortKey& key : keys.keys) {
        list.set(offset, expressions.vxSerialCopyExprNode(key.key));
        list.set(offset + 4, static_cast<std::uint8_t>(key.order));
        offset += 8;
    }
    return list.id;
}

BlockId ReportWriter::copyAggregates(int range) {
    const auto& aggregates = expressions.aggregates.of(range);
    if (aggregates.empty()) return 0;
    const OutBlock list = newList(aggregates.size(), 4);
    for (std::size_t i = 0; i < aggregates.size(); ++i)
        list.set(4 + static_cast<int>(i) * 4, expressions.copyAggregate(*aggregates[i]));
    return list.id;
}

// Takes its length from the same aggregates as copyAggregates, so both lists have the same number
// of items. The items themselves are left unset.
BlockId ReportWriter::copyRoomForResults(int range) {
    const auto& aggregates = expressions.aggregates.of(range);
    return aggregates.empty() ? 0 : newList(aggregates.size(), 4).id;
}

BlockId ReportWriter::copyFont(VX_FONT_ATTRS& font) {
    // The key of a font is the list of addresses of its attribute values. Fonts that share all
    // these values share one block, whereas equal values at different addresses lead to separate
    // blocks.
    std::vector<const void*> values;
    for (const RecordLayout::Place& place : fontLayout().places())
        values.push_back(static_cast<const Attr*>(place.entry->reach(&font, Purpose::look))->get());
    // The number is entered before the block exists and relies on newBlock giving out lastId + 1.
    // No other block may be made between this line and newBlock, or the map would name the wrong
    // block.
    const auto [known, isNew] = image.knownFonts.try_emplace(std::move(values), image.lastId + 1);
    const BlockId id = known->second;
    if (isNew) {
        const OutBlock block = newBlock(image, 60);
        block.set(54, std::uint16_t{1});  // a flag: several objects may share the font
        fill(block, fontLayout(), &font);
    }
    return id;
}

BlockId ReportWriter::copyLinks(const VX_HTML_LINK& link) {
    // The head takes 16 bytes and each argument 8, so a link with two arguments needs 32 bytes.
    // The count is at 12 within the head, so this isn't a list as newList makes it, and countOf
    // can't read it.
    const OutBlock block = newBlock(image, 16 + 8 * link.arguments.size());
    block.set(0, expressions.vxSerialCopyExprNode(link.link));
    block.set(4, expressions.vxSerialCopyExprNode(link.target));
    block.set(8, vxSerialCopyString(image, link.argumentText));
    block.set(12, storedCount(link.arguments.size()));
    int offset = 16;
    for (const LinkArgument& argument : link.arguments) {
        block.set(offset, vxSerialCopyString(image, argument.name));
        block.set(offset + 4, expressions.vxSerialCopyExprNode(argument.value));
        offset += 8;
    }
    return block.id;
}

void ReportWriter::leaveBehind(const OutBlock& block, const AttributeEntry& entry, void* found) {
    BlockId value = 0;
    // A text or an expression becomes a block of its own, and the appendix gets the number of that
    // block. Any other attribute is a number and goes into the entry directly, even if it is 0.
    switch (entry.attribute->place.holds) {
        case Holds::attr:
            value = expressions.vxSerialCopyExprNode(*static_cast<Attr*>(found));
            break;
        case Holds::text:
            value = vxSerialCopyString(image, *static_cast<Text*>(found));
            break;
        default:
            behind_.push_back({block.id, &entry, static_cast<BlockId>(numberAt(entry, found))});
            return;
    }
    // A missing text or expression needs no entry. The reader then finds nothing and leaves the
    // attribute alone.
    if (value != 0) behind_.push_back({block.id, &entry, value});
}

void ReportWriter::writeAppendix() {
    if (behind_.empty()) return;
    // The names must be written before the block of the appendix is made, as it has to be the last
    // one. An attribute left behind by several records has its name written once; 0 in the map
    // means that this is still to be done.
    std::map<const AttributeEntry*, BlockId> names;
    for (const Behind& each : behind_)
        if (BlockId& name = names[each.entry]; name == 0) name = copyCharacters(image, fromUtf8(each.entry->name));
    const OutBlock block = newBlock(image, appendixHead + appendixEntry * behind_.size());
    block.set(0, appendixMark);
    block.set(8, static_cast<std::uint32_t>(behind_.size()));
    int offset = appendixHead;
    for (const Behind& each : behind_) {
        block.set(offset, each.record);
        block.set(offset + 4, names[each.entry]);
        block.set(offset + 8, each.value);
        offset += appendixEntry;
    }
}

// Reading

ReportReader::ReportReader(VX_INSTANCE& ofInstance, VX_LOADER_CONTEXT& ofImage) : instance(ofInstance), image(ofImage) {
    // Block numbers start at 1, so the number of blocks is also the number of the last block.
    const InBlock last = vxLoaderResolveRef(image, static_cast<BlockId>(image.blocks.size()));
    // An image without an appendix is valid: behind_ stays empty and everything is read from the
    // records. The size is compared first, so that the mark is only read from a block that can
    // hold it.
    if (last.bytes.size() < appendixHead || last.get<std::uint64_t>(0) != appendixMark) return;
    appendix_ = last;
    const std::uint32_t count = last.get<std::uint32_t>(8);
    // Dividing avoids a product that could overflow with a huge count. A block of 40 bytes has
    // room for (40 - 12) / 12 = 2 entries.
    mustHold(count <= (last.bytes.size() - appendixHead) / appendixEntry);
    for (std::uint32_t i = 0; i < count; ++i) {
        const int offset = appendixHead + static_cast<int>(i) * appendixEntry;
        // Only the offset of the value is kept. Its kind is not known until read meets the
        // attribute with this name.
        behind_[last.get<BlockId>(offset)][toUtf8(last.text(offset + 4))] = offset + 8;
    }
}

void ReportReader::read(const InBlock& block, const RecordLayout& layout, void* owner) {
    const auto behind = behind_.find(block.id);
    for (const RecordLayout::Place& place : layout.places()) {
        // The appendix comes first because the record may hold only the cut number. Places without
        // an entry can't have a value there.
        if (behind != behind_.end() && place.entry)
            if (const auto found = behind->second.find(place.entry->name); found != behind->second.end()) {
                readBehind(found->second, *place.entry, owner);
                continue;
            }
        switch (place.as) {
            case As::font:
                readFont(block.block(place.offset, 60),
                         *static_cast<VX_FONT_ATTRS*>(place.font->place.reach(owner, Purpose::change)));
                break;
            case As::value:
                readValue(block, place.offset, *place.entry, owner);
                break;
            case As::text:
                if (const Text text = block.text(place.offset); text.given()) store(*place.entry, text, owner);
                break;
            case As::letter:
                if (const auto unit = block.get<char16_t>(place.offset))
                    store(*place.entry, Text(std::u16string_view(&unit, 1)), owner);
                break;
            case As::links:
                if (const InBlock link = block.block(place.offset, 16))
                    readLinks(link, *static_cast<VX_HTML_LINK*>(place.entry->reach(owner, Purpose::change)));
                break;
            // The record has no position for this attribute. If there was a value, the appendix
            // has supplied it above.
            case As::behind:
                break;
            default:
                readNumber(block, place, owner);
        }
    }
}

void ReportReader::store(const AttributeEntry& entry, FormValue value, void* owner) {
    storeValue({owner, nullptr, instance}, entry, std::move(value), Purpose::change);
}

void ReportReader::readValue(const InBlock& block, int offset, const AttributeEntry& entry, void* owner) {
    const AttrForm& form = *attrFormOf(entry.attribute->form);
    const Attr value = expressions.vxLoaderFixExprNode(block, offset, form.written);
    // A missing expression is no error here; the attribute keeps what it has. valuesAt is stricter
    // and fails.
    if (!value) return;
    mustHold(fits(*value, form.root) || (form.takesBoolean && value->root == Root::boolean));
    store(entry, value, owner);
}

void ReportReader::readNumber(const InBlock& block, const RecordLayout::Place& place, void* owner) {
    const void* found = place.entry->reach(owner, Purpose::look);
    const std::int32_t before = found ? numberAt(*place.entry, found) : 0;
    std::int32_t number = numberIn(block, place);
    if (place.bits != 0) {
        // Widening a negative 16-bit number sets only the upper bits, so the test of the flag's
        // own bits stays correct.
        const bool isSet = (static_cast<std::uint32_t>(number) & place.bits) != 0;
        // A clear flag only says that the number is not place.when. If that is already true, the
        // present number stays, for example 2 where `when` is 1. Otherwise the number becomes 0,
        // or 1 if `when` is 0.
        if (!isSet && before != place.when) return;
        number = isSet ? place.when : place.when == 0;
    }
    // Don't store an unchanged number. Storing would create the part of the report that holds the attribute, even in a
    // report that has no such part.
    if (number != before) storeNumber(number, *place.entry, owner);
}

void ReportReader::storeNumber(std::int32_t number, const AttributeEntry& entry, void* owner) {
    const AttributeOptions& more = entry.attribute->more;
    // With a range of 1 to 9 and no use of compileRange, 5 is stored, 0 is skipped as an empty
    // place, and 10 fails.
    const bool isAllowed = more.range.holds(number) || more.compileRange.holds(number);
    if (!isAllowed && number == 0) return;  // not given
    mustHold(isAllowed);
    store(entry, number, owner);
}

// The counterpart of leaveBehind: both choose by place.holds, so a change to one needs the same
// change in the other.
void ReportReader::readBehind(int offset, const AttributeEntry& entry, void* owner) {
    switch (entry.attribute->place.holds) {
        case Holds::attr:
            return readValue(appendix_, offset, entry, owner);
        case Holds::text:
            return store(entry, appendix_.text(offset), owner);
        default:
            return storeNumber(appendix_.get<std::int32_t>(offset), entry, owner);
    }
}

int ReportReader::countOf(const InBlock& list, std::size_t itemSize) {
    if (!list) return 0;
    const std::uint16_t count = list.get<std::uint16_t>(0);
    // The callers index the items without a check of their own, so the whole list must fit: three
    // items of 8 bytes need 28 bytes.
    mustHold(4 + count * itemSize <= list.bytes.size());
    image.countParts(count);
    return count;
}

std::vector<Text> ReportReader::textsAt(const InBlock& record, int offset) {
    const InBlock list = record.block(offset);
    std::vector<Text> texts(countOf(list, 4));
    for (std::size_t i = 0; i < texts.size(); ++i) texts[i] = list.text(4 + static_cast<int>(i) * 4);
    return texts;
}

std::vector<Attr> ReportReader::valuesAt(const InBlock& record, int offset, int count) {
    std::vector<Attr> values;
    for (int i = 0; i < count; ++i) {
        values.push_back(expressions.vxLoaderFixExprNode(record, offset + i * 4, Written::expression));
        mustHold(values.back() && fits(*values.back(), Root::any));
    }
    return values;
}

void ReportReader::readSortKeys(const InBlock& record, int offset, VX_SORT_KEYS& keys) {
    const InBlock list = record.block(offset);
    const int count = countOf(list, 8);
    for (int i = 0; i < count; ++i) {
        const int at = 4 + i * 8;
        const Attr key = valuesAt(list, at, 1)[0];
        // A pending key stands for the whole sort text. The assignment also drops any keys that
        // were collected before it.
        if (key->pending) {
            keys = {key->source, {}};
            return;
        }
        const int order = list.plain<std::uint8_t>(at + 4);
        mustHold(order <= static_cast<int>(SortOrder::descendingByCode));
        keys.keys.push_back({key, static_cast<SortOrder>(order)});
    }
    if (count > 0) keys.source = Text(sortText(keys));
}

void ReportReader::readFont(const InBlock& block, VX_FONT_ATTRS& font) {
    if (block) read(block, fontLayout(), &font);
}

void ReportReader::readLinks(const InBlock& block, VX_HTML_LINK& link) {
    const auto text = [&](int offset) { return expressions.vxLoaderFixExprNode(block, offset, Written::value); };
    link.link = text(0);
    link.target = text(4);
    // Both may be missing, but if they are given they must be texts. The value of an argument, in
    // contrast, is required, since valuesAt fails without it.
    for (const Attr& each : {link.link, link.target}) mustHold(!each || each->root == Root::text);
    link.argumentText = block.text(8);
    const int count = block.get<std::uint16_t>(12);
    image.countParts(static_cast<std::size_t>(count));
    for (int i = 0; i < count; ++i) {
        const int offset = 16 + i * 8;
        link.arguments.push_back({block.text(offset), valuesAt(block, offset + 4, 1)[0]});
    }
}
