/*
 * Flattens a table of attributes and its nested groups into one sorted list of entries, and turns
 * the order for writing into texts that are ready to be put around the values. The constructor
 * adds the rows, sorts them, numbers them and only then arranges the order, because arranging
 * needs the binary search and stores the numbers. Lookups by name use the same sorted list, and an
 * entry found there follows its path of groups to the value in an object.
 */
#include "engine/compiler/attributes/schema.h"

#include "platform/text/unicode.h"

#include <algorithm>

void* AttributeEntry::reach(void* owner, Purpose purpose) const {
    // Each group moves the owner one part further in. Null means that the object lacks a part on
    // the way, so there is no value to point to.
    for (const AttributeGroup* group : path)
        if (!(owner = group->place.reach(owner, purpose))) return nullptr;
    return attribute->place.reach ? attribute->place.reach(owner, purpose) : owner;
}

// Entries point to the rows and groups of the table, so the table has to outlive the schema.
Schema::Schema(const AttributeTable& table) : table_(table) {
    add(table, {});
    std::ranges::sort(entries_, {}, &AttributeEntry::name);
    for (std::size_t i = 0; i < entries_.size(); ++i) entries_[i].index = static_cast<int>(i);
    arrange(table, "", Styles::all);
}

void Schema::arrange(const AttributeTable& table, const std::string& prefix, Styles styles) {
    const auto wide = [](std::string_view ascii) { return std::u16string(ascii.begin(), ascii.end()); };
    for (const WrittenItem& written : table.order) {
        const std::string_view item = written.item;
        if (item.ends_with('.')) {
            if (const AttributeGroup* group = groupCalled(table, item))
                arrange(group->table, prefix + std::string(group->prefix), styles & written.styles);
            continue;
        }
        // Searches the whole schema and not only this table, so the order of a shared table also
        // finds a row with which the object's own table replaced the shared one.
        const AttributeEntry* entry = find(std::string_view(prefix + nameIn(written)));
        if (!entry) continue;  // several kinds of objects share this order, and not all of them have each attribute
        // For " height.autosize=@", begin is 1 and sign is 17, so the text before the value is "
        // height.autosize=" and the text after it is empty. For "color", they are "color=" and a
        // space.
        const std::size_t begin = item.find_first_not_of(' '), sign = item.find('@');
        const bool isName = sign == item.npos;
        std::u16string before(begin, u' ');
        before += wide(prefix) + wide(item.substr(begin, sign - begin)) + (isName ? u"=" : u"");
        written_.push_back({entry->index, written.when, styles & written.styles, std::move(before),
                            isName ? u" " : wide(item.substr(sign + 1))});
    }
}

// `group` has what all rows of the table share, such as the prefix of their names and the path to their values.
void Schema::add(const AttributeTable& table, const AttributeEntry& group) {
    const auto begin = static_cast<std::ptrdiff_t>(entries_.size());
    for (const Attribute& row : table.rows) {
        AttributeEntry entry = group;
        entry.name += row.name;
        entry.attribute = &row;
        entry.refuse = row.more.refuse | group.refuse;
        entry.then = row.then | group.then;
        const auto same = std::ranges::find(entries_, entry.name, &AttributeEntry::name);
        // The first entry with a name stays. As rows are added before groups, a table overrides
        // its groups, and an earlier group overrides a later one. Only a name that this same table
        // has already added counts as doubled.
        if (same == entries_.end())
            entries_.push_back(std::move(entry));
        else if (same >= entries_.begin() + begin)
            doubled_.push_back(entry.name);
    }
    for (const AttributeGroup& inner : table.groups) {
        AttributeEntry rows = group;
        rows.name += inner.prefix;
        rows.path.push_back(&inner);
        rows.refuse = group.refuse | inner.refuse;
        rows.then = group.then | inner.then;
        rows.borrowed |= inner.borrowed;
        // The counter runs through the whole schema. Groups inside this one inherit its part
        // unless they are listed apart themselves.
        if (inner.listedApart) rows.part = ++parts_;
        add(inner.table, rows);
    }
}

const AttributeEntry* Schema::find(std::u16string_view name) const {
    // The sign is turned around because compareWord gets the wanted name first, while the search
    // needs to know whether the entry comes before it.
    const auto found = std::ranges::lower_bound(
        entries_, 0, [](int order, int zero) { return order < zero; },
        [&](const AttributeEntry& entry) { return -compareWord(name, entry.name); });
    return found != entries_.end() && isWord(name, found->name) ? &*found : nullptr;
}

const AttributeEntry* Schema::find(std::string_view name) const {
    const auto found = std::ranges::lower_bound(entries_, name, {}, &AttributeEntry::name);
    return found != entries_.end() && found->name == name ? &*found : nullptr;
}

const AttributeGroup* groupCalled(const AttributeTable& table, std::string_view name) {
    const auto withoutPeriod = [](std::string_view text) {
        return text.ends_with('.') ? text.substr(0, text.size() - 1) : text;
    };
    for (const AttributeGroup& group : table.groups) {
        // A group without a prefix goes by the statement of its table. Periods at the end don't
        // count, so "accessible." also finds the prefix "accessible".
        const std::string_view called = group.prefix.empty() ? group.table.statement : group.prefix;
        if (withoutPeriod(called) == withoutPeriod(name)) return &group;
    }
    return nullptr;
}

std::string nameIn(const WrittenItem& written) {
    std::string name;
    for (const char character : written.item.substr(0, written.item.find_first_of("=@")))
        if (character != ' ')
            name += character >= 'A' && character <= 'Z' ? static_cast<char>(character + 32) : character;
    return name;
}

std::vector<std::string> Schema::faults() const {
    std::vector<std::string> faults = doubled_;
    for (const WrittenItem& written : table_.order) {
        const bool isKnown = written.item.ends_with('.') ? groupCalled(table_, written.item) != nullptr
                                                         : find(std::string_view(nameIn(written))) != nullptr;
        if (!isKnown)
            faults.push_back(std::string(table_.statement) + ": nothing is called " + std::string(written.item));
    }
    return faults;
}
