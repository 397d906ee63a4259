// Where the value of an attribute is stored: a path of members, such as at<&VX_GOB_TEXT::color>.
//
// Some parts of objects are optional, such as links, ink and settings for web pages. If the part that contains the
// value does not exist, the `Purpose` decides what happens. `look` is for reading the value. It creates no part, and
// the result can be null. `compile` is for the values in a definition, and gives the new part the defaults of the
// definition language. `change` is for all other assignments, such as those by Modify, and creates the part empty. A
// missing VX_TABLE is never created.
//
// The edit style of a column is such a part, too. If `change` is used for an attribute of another edit style, the
// column gets that style instead.
#pragma once

#include "engine/compiler/attributes/schema.h"
#include "engine/model/column_object.h"
#include "engine/model/object.h"
#include "engine/model/room_state.h"

#include <algorithm>
#include <concepts>
#include <memory>
#include <type_traits>

namespace place_detail {

template <class Member>
struct MemberOf;
template <class Class, class Type>
struct MemberOf<Type Class::*> {
    using Owner = Class;
    using Value = Type;
};

// Objects are passed as VX_GOB, everything else as its own type.
template <class Class>
Class* ownerAs(void* owner) {
    if constexpr (std::derived_from<Class, VX_GOB>)
        return static_cast<Class*>(static_cast<VX_GOB*>(owner));
    else
        return static_cast<Class*>(owner);
}

template <class Type>
Type* open(Type& part, Purpose) {
    return &part;
}
template <class Type>
Type* open(Block<Type>& part, Purpose purpose) {
    if (!part && purpose == Purpose::compile) {
        if constexpr (requires { Type::assumed(); }) part.make() = Type::assumed();
    }
    return purpose == Purpose::look ? part.get() : &part.make();
}
template <class Type>
Type* open(std::unique_ptr<Type>& part, Purpose) {
    return part.get();
}
template <class Type>
Type* open(RoomState<Type>& part, Purpose purpose) {
    if (!part && purpose != Purpose::look) part.make();
    return part.get();
}

template <auto first, auto... rest>
void* reach(void* owner, Purpose purpose) {
    using Owner = typename MemberOf<decltype(first)>::Owner;
    auto& member = ownerAs<Owner>(owner)->*first;
    if constexpr (sizeof...(rest) == 0) {
        return &member;
    } else {
        auto* part = open(member, purpose);
        return part ? reach<rest...>(part, purpose) : nullptr;
    }
}

// Returns the part of `owner` that has the values of a group of attributes, such as the link of an object. A missing
// part is created if `purpose` allows that.
template <auto first, auto... rest>
void* enter(void* owner, Purpose purpose) {
    using Owner = typename MemberOf<decltype(first)>::Owner;
    auto* part = open(ownerAs<Owner>(owner)->*first, purpose);
    if constexpr (sizeof...(rest) == 0)
        return part;
    else
        return part ? enter<rest...>(part, purpose) : nullptr;
}

template <auto first, auto... rest>
consteval Holds holds() {
    if constexpr (sizeof...(rest) > 0) {
        return holds<rest...>();
    } else {
        using Value = typename MemberOf<decltype(first)>::Value;
        if constexpr (std::is_same_v<Value, Attr>)
            return Holds::attr;
        else if constexpr (std::is_same_v<Value, bool>)
            return Holds::flag;
        else if constexpr (std::is_same_v<Value, int> || std::is_same_v<Value, std::uint32_t>)
            return Holds::number;
        else if constexpr (std::is_same_v<Value, Text>)
            return Holds::text;
        else if constexpr (std::is_enum_v<Value> && sizeof(Value) == 1)
            return Holds::code;
        else
            return Holds::other;
    }
}

template <class Style>
void* enterStyle(void* owner, Purpose purpose) {
    auto* column = ownerAs<VX_GOB_COLUMN>(owner);
    if (purpose == Purpose::compile) return &column->drafts.make().template draft<Style>();
    if (Style* style = as<Style>(column->edit); style || purpose == Purpose::look) return style;
    const EditStyle kept = commonOf(column->edit);
    Style& style = column->edit.emplace<Style>();
    static_cast<EditStyle&>(style) = kept;
    if constexpr (std::is_same_v<Style, RadioButtons>) style.limit = std::max(style.limit, 1);
    return &style;
}

}  // namespace place_detail

template <auto... members>
inline constexpr AttributePlace at{&place_detail::reach<members...>, place_detail::holds<members...>()};
template <auto... members>
inline constexpr AttributePlace in{&place_detail::enter<members...>, Holds::other};
template <class Style>
inline constexpr AttributePlace inStyle{&place_detail::enterStyle<Style>, Holds::other};
inline constexpr AttributePlace itself{[](void* owner, Purpose) { return owner; }, Holds::other};
// For groups of attributes whose values are not in the object (AttributeGroup::borrowed).
inline constexpr AttributePlace elsewhere{[](void*, Purpose) -> void* { return nullptr; }, Holds::other};
