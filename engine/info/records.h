// Fills records for design tools with the attributes of a report, by means of tables.
//
// Most members of a record have the name of their attribute, with "_" instead of the period. So a table only has to
// list them (see objects.cpp). Members without an attribute are set by functions beside the table, or stay 0.
#pragma once

#include "engine/compiler/attributes/schema.h"
#include "engine/info/info_arena.h"

#include <cstddef>
#include <span>
#include <string>
#include <string_view>
#include <type_traits>
#include <vector>

struct InfoMember {
    enum class Takes : std::uint8_t { text, number, characters, group };

    std::string_view name;  // of the attribute, or the prefix of a group; empty if the member is not copied
    std::size_t offset;
    Takes takes;
    std::size_t size;  // in bytes
    int when = -1;     // if not -1, the member is 1 for this value of the attribute, and 0 for all others
    std::span<const InfoMember> group{};
};

template <class Type>
constexpr InfoMember::Takes takenBy() {
    if constexpr (std::is_same_v<Type, const char16_t*>)
        return InfoMember::Takes::text;
    else if constexpr (std::is_array_v<Type>)
        return InfoMember::Takes::characters;
    else if constexpr (std::is_class_v<Type>)
        return InfoMember::Takes::group;
    else
        return InfoMember::Takes::number;
}

// Before you use these macros, define `Record` as the type of the record.
#define INFO_NAMED(member, attribute) \
    InfoMember { attribute, offsetof(Record, member), takenBy<decltype(Record::member)>(), sizeof(Record::member) }
#define INFO(member) INFO_NAMED(member, #member)
#define INFO_WHEN(member, attribute, value) \
    InfoMember { attribute, offsetof(Record, member), InfoMember::Takes::number, sizeof(Record::member), value }
#define INFO_GROUP(member, prefix, members) \
    InfoMember { prefix, offsetof(Record, member), InfoMember::Takes::group, sizeof(Record::member), -1, members }
#define INFO_OWN(member) INFO_NAMED(member, "")

class InfoRecord {
public:
    InfoRecord(const Schema& schema, std::span<const InfoMember> members, std::size_t size);

    void fill(void* record, Subject subject, InfoArena& arena) const;  // sets members without a value to 0
    void clear(void* record) const;

    // Returns the mistakes in the table: members without a suitable attribute, and the first gap between members that
    // is too large to be padding.
    std::vector<std::string> faults() const;

private:
    struct Place {
        const AttributeEntry* entry;
        const InfoMember* member;
        std::size_t offset;
    };
    void add(std::span<const InfoMember> members, std::size_t offset, const std::string& prefix);

    const Schema& schema_;
    const std::size_t size_;
    std::vector<Place> places_;
    std::vector<std::string> faults_;
    std::vector<bool> covered_;
};
