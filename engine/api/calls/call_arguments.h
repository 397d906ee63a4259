// Converts values of a script to the arguments of a C function, and returns to the script what the function has stored
// through its pointers.
#pragma once

#include "orvex/calls.h"
#include "orvex/graph_scripts.h"
#include "orvex/types.h"

#include <array>
#include <limits>
#include <memory>
#include <span>
#include <tuple>
#include <type_traits>
#include <utility>
#include <vector>

struct VX_METHODS;

// What a function gets for a parameter if it is called by its name.
enum class Passed {
    // The next argument that the script passes. A parameter such as const VX_DATETIME* gets the address of this
    // argument, or null.
    value,
    report,   // the report that vxCallByName() gets; only for the first handle among the parameters
    place,    // the address for a result, which can have an initial value from the script
    name,     // a buffer for a name
    buffer,   // a buffer for a text
    list,     // an array of all arguments that are not passed to other parameters
    count,    // the size of the list or buffer before it
    nothing,  // null, for a parameter of the type VX_METHODS*
};

template <class Type, class... Types>
inline constexpr bool isOneOf = (std::is_same_v<Type, Types> || ...);

// Whether a parameter that points to this type stands for values of the type, which the script passes or gets back.
// Pointers to characters do not, because they stand for a text.
template <class Type>
inline constexpr bool isItem = isOneOf<Type, VX_DATETIME, VX_DECIMAL, VX_CALL_VALUE, const char16_t*> ||
                               (std::is_arithmetic_v<Type> && !isOneOf<Type, char, char16_t>);

template <class Parameter>
constexpr Passed passedAs() {
    using Behind = std::remove_pointer_t<Parameter>;
    if (isOneOf<Parameter, VX_METHODS*>) return Passed::nothing;
    if (isOneOf<Parameter, VX_NAME*>) return Passed::name;
    if (isOneOf<Parameter, char16_t*, char16_t**>) return Passed::buffer;
    if (isOneOf<Parameter, VX_SCRIPT_CALL*>) return Passed::list;
    if (!std::is_pointer_v<Parameter>) return Passed::value;
    if (std::is_const_v<Behind>) return isItem<std::remove_const_t<Behind>> ? Passed::list : Passed::value;
    return isItem<Behind> || std::is_pointer_v<Behind> ? Passed::place : Passed::value;
}

template <class... Parameters>
constexpr auto passedTo() {
    std::array<Passed, sizeof...(Parameters)> all{passedAs<Parameters>()...};
    const std::array<bool, sizeof...(Parameters)> areHandles{std::is_same_v<Parameters, VX_HANDLE>...};
    const std::array<bool, sizeof...(Parameters)> areCounts{std::is_same_v<Parameters, int>...};
    bool hasReport = false;
    for (std::size_t i = 0; i < all.size(); ++i) {
        if (areHandles[i] && !std::exchange(hasReport, true)) all[i] = Passed::report;
        const bool isCounted = i + 1 < all.size() && areCounts[i + 1];
        if (isCounted && (all[i] == Passed::list || all[i] == Passed::buffer)) all[i + 1] = Passed::count;
        if (!isCounted && all[i] == Passed::list) all[i] = Passed::value;
    }
    return all;
}

VX_CALL_VALUE callResult(double number);
VX_CALL_VALUE callResult(VX_HANDLE handle);
VX_CALL_VALUE callResult(const char16_t* text);
VX_CALL_VALUE callResult(const VX_DATETIME& moment);
VX_CALL_VALUE callResult(const VX_DECIMAL& decimal);
VX_CALL_VALUE callResult(const void* address);
template <class Whole>
requires std::is_integral_v<Whole> VX_CALL_VALUE callResult(Whole number) {
    return callResult(static_cast<double>(number));
}

// Makes the arguments for a C function from values of a script, one after another. Owns the copies and buffers to which
// they point.
class CallArguments {
public:
    CallArguments(VX_HANDLE report, const VX_CALL_VALUE* values, int count)
        : report_(report), next_(values), end_(values + count) {}

    bool fit(std::span<const Passed> parameters);  // call this first; returns false if the number of values is wrong
    // Whether the number and the types of all values are right. Check this before you call the function.
    bool matched() const { return matched_; }
    // Passes the values of the output parameters to `answer`.
    void give(VX_CALL_ANSWER answer, void* context) const;

    template <class Parameter>
    Parameter take(Passed passed);
    const char16_t* keepText(const char* text);
    // Reports a value. If it is a text that has to be freed with vxStgFree(), it is freed afterwards.
    static void tell(const VX_CALL_VALUE& value, VX_CALL_ANSWER answer, void* context);

private:
    struct Kept {
        virtual ~Kept() = default;
        virtual void give(VX_CALL_ANSWER, void*) const {}
    };
    template <class Item>
    struct Items : Kept {
        std::vector<Item> items;
    };
    template <class Item>
    struct Place : Kept {
        void give(VX_CALL_ANSWER answer, void* context) const override { tell(callResult(item), answer, context); }
        Item item{};
    };
    struct Buffer;
    struct Utf8;
    struct ScriptCall;

    template <class Type>
    Type& keep() {
        auto kept = std::make_unique<Type>();
        Type& reference = *kept;
        kept_.push_back(std::move(kept));
        return reference;
    }
    const VX_CALL_VALUE& next(VX_CALL_KIND expected);                  // null is always accepted
    std::int64_t nextWhole(double least = -9e15, double most = 9e15);  // decimals are cut off
    VX_HANDLE nextHandle();
    const char* nextNarrowText();
    char16_t** buffer();
    VX_SCRIPT_CALL* scriptCall();
    template <class Item>
    Item nextItem();

    VX_HANDLE report_;
    const VX_CALL_VALUE* next_;
    const VX_CALL_VALUE* end_;
    bool matched_ = false, placesBegin_ = false;
    int listed_ = 0, counted_ = 0;
    std::vector<std::unique_ptr<Kept>> kept_;
};

template <class Item>
Item CallArguments::nextItem() {
    if constexpr (std::is_same_v<Item, VX_CALL_VALUE>)
        return *next_++;
    else if constexpr (std::is_same_v<Item, VX_HANDLE>)
        return nextHandle();
    else if constexpr (std::is_integral_v<Item>)
        // Unsigned parameters also accept negative numbers, because programs pass -1 for masks.
        return static_cast<Item>(nextWhole(static_cast<double>(std::numeric_limits<std::make_signed_t<Item>>::min()),
                                           static_cast<double>(std::numeric_limits<Item>::max())));
    else if constexpr (std::is_floating_point_v<Item>)
        return static_cast<Item>(next(VX_CALL_NUMBER).number);
    else if constexpr (std::is_same_v<Item, const char16_t*>)
        return next(VX_CALL_TEXT).text;
    else if constexpr (std::is_same_v<Item, const char*>)
        return nextNarrowText();
    else if constexpr (std::is_same_v<Item, VX_DATETIME>)
        return next(VX_CALL_DATETIME).datetime;
    else if constexpr (std::is_same_v<Item, VX_DECIMAL>)
        return next(VX_CALL_DECIMAL).decimal;
    else
        return reinterpret_cast<Item>(const_cast<void*>(next(VX_CALL_ADDRESS).address));
}

template <class Parameter>
Parameter CallArguments::take(Passed passed) {
    using Item = std::remove_const_t<std::remove_pointer_t<Parameter>>;
    constexpr Passed usually = passedAs<Parameter>();
    if constexpr (std::is_same_v<Parameter, VX_HANDLE>) {
        return passed == Passed::report ? report_ : nextHandle();
    } else if constexpr (std::is_same_v<Parameter, int>) {
        return passed == Passed::count ? counted_ : nextItem<int>();
    } else if constexpr (usually == Passed::nothing) {
        return nullptr;
    } else if constexpr (std::is_same_v<Parameter, VX_SCRIPT_CALL*>) {
        return scriptCall();
    } else if constexpr (std::is_same_v<Parameter, char16_t**>) {
        return buffer();
    } else if constexpr (usually == Passed::buffer || usually == Passed::name) {
        return reinterpret_cast<Parameter>(*buffer());
    } else if constexpr (usually == Passed::place) {
        auto& place = keep<Place<Item>>();
        if (placesBegin_) place.item = nextItem<Item>();
        return &place.item;
    } else if constexpr (usually == Passed::list) {
        const bool isArray = passed == Passed::list;
        if (!isArray && next_->kind == VX_CALL_NULL) return ++next_, nullptr;
        counted_ = isArray ? listed_ : 1;
        auto& items = keep<Items<Item>>().items;
        for (int i = 0; i < counted_; ++i) items.push_back(nextItem<Item>());
        return items.data();
    } else {
        return nextItem<Parameter>();
    }
}

template <class Result, class... Parameters, std::size_t... places>
VX_CALL_VALUE callWith(Result (*function)(Parameters...), CallArguments& arguments, std::index_sequence<places...>) {
    static constexpr auto passed = passedTo<Parameters...>();
    if (!arguments.fit(passed)) return {};
    // The braces make sure that the values are taken from left to right.
    std::tuple<Parameters...> values{arguments.take<Parameters>(passed[places])...};
    if (!arguments.matched()) return {};
    if constexpr (std::is_void_v<Result>)
        return std::apply(function, values), VX_CALL_VALUE{};
    else if constexpr (std::is_same_v<Result, const char*>)
        return callResult(arguments.keepText(std::apply(function, values)));
    else
        return callResult(std::apply(function, values));
}
template <class Result, class... Parameters>
VX_CALL_VALUE callByName(Result (*function)(Parameters...), CallArguments& arguments) {
    return callWith(function, arguments, std::index_sequence_for<Parameters...>());
}
