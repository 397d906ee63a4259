#include "engine/info/records.h"

#include "engine/compiler/attributes/forms.h"

#include <algorithm>
#include <cstring>

namespace {

// Whether a member is named after this attribute: "html_link" means html.link, and "print_columns_width" means
// print.columns.width.
bool isCalled(std::string_view attribute, std::string_view member) {
    return std::ranges::equal(attribute, member, [](char a, char b) { return a == b || (a == '.' && b == '_'); });
}

bool fits(const AttributeEntry& entry, InfoMember::Takes takes) {
    if (entry.attribute->form == Form::own) return false;  // a function determines its value, so it can't be copied
    const Holds holds = entry.attribute->place.holds;
    const bool isNumber = holds == Holds::flag || holds == Holds::number || holds == Holds::code;
    return isNumber == (takes == InfoMember::Takes::number);
}

const char16_t* textAt(const AttributeEntry& entry, const void* place, InfoArena& arena) {
    if (attrFormOf(entry.attribute->form)) return arena.source(*static_cast<const Attr*>(place));
    if (entry.attribute->form == Form::links) return arena.text(static_cast<const VX_HTML_LINK*>(place)->argumentText);
    return arena.text(*static_cast<const Text*>(place));
}

void copyCharacters(const Text& text, std::byte* to, std::size_t size) {
    const std::size_t room = size / sizeof(char16_t) - 1;
    std::memcpy(to, text.c_str(), std::min(text.size(), room) * sizeof(char16_t));
}

}  // namespace

InfoRecord::InfoRecord(const Schema& schema, std::span<const InfoMember> members, std::size_t size)
    : schema_(schema), size_(size), covered_(size) {
    add(members, 0, "");
}

void InfoRecord::add(std::span<const InfoMember> members, std::size_t offset, const std::string& prefix) {
    for (const InfoMember& member : members) {
        const std::size_t at = offset + member.offset;
        const std::string name = prefix + std::string(member.name);
        if (!member.group.empty()) {
            add(member.group, at, name + "_");
            continue;
        }
        std::fill_n(covered_.begin() + static_cast<std::ptrdiff_t>(at), member.size, true);
        if (member.name.empty()) continue;
        const auto entries = schema_.entries();
        const auto entry =
            std::ranges::find_if(entries, [&](const AttributeEntry& each) { return isCalled(each.name, name); });
        if (entry == entries.end() || !fits(*entry, member.takes))
            faults_.push_back(name);
        else
            places_.push_back({&*entry, &member, at});
    }
}

void InfoRecord::clear(void* record) const { std::memset(record, 0, size_); }

void InfoRecord::fill(void* record, Subject subject, InfoArena& arena) const {
    clear(record);
    for (const Place& place : places_) {
        const void* const found = place.entry->reach(subject.owner, Purpose::look);
        if (!found) continue;
        std::byte* const to = static_cast<std::byte*>(record) + place.offset;
        if (place.member->takes == InfoMember::Takes::text) {
            const char16_t* const text = textAt(*place.entry, found, arena);
            std::memcpy(to, &text, sizeof text);
        } else if (place.member->takes == InfoMember::Takes::characters) {
            copyCharacters(*static_cast<const Text*>(found), to, place.member->size);
        } else {
            std::int32_t number = numberAt(*place.entry, found);
            if (place.member->when >= 0) number = number == place.member->when;
            std::memcpy(to, &number, sizeof number);
        }
    }
}

std::vector<std::string> InfoRecord::faults() const {
    std::vector<std::string> faults = faults_;
    // Look for gaps that are as large as a pointer. Smaller ones may be padding.
    const std::vector<bool> text(sizeof(const char16_t*));
    const auto nobody = std::ranges::search(covered_, text);
    if (!nobody.empty()) faults.push_back("nothing at " + std::to_string(nobody.begin() - covered_.begin()));
    return faults;
}
