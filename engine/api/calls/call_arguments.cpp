#include "engine/api/calls/call_arguments.h"

#include "engine/api/host_memory.h"
#include "platform/text/unicode.h"

#include <algorithm>
#include <cmath>
#include <string>

namespace {

constexpr int roomForText = 65536;

}  // namespace

// Decides how the arguments of a call in a script are distributed among the parameters of a function. Returns false if
// their number does not fit. Each parameter of the kind `value` gets one argument. If the function has a parameter for
// a list, the list contains the remaining arguments. Otherwise the remaining arguments are initial values for the
// output parameters of the function, and there must be one for each output parameter except buffers, or none at all.
bool CallArguments::fit(std::span<const Passed> parameters) {
    const auto countOf = [&](Passed passed) { return static_cast<int>(std::ranges::count(parameters, passed)); };
    const int given = static_cast<int>(end_ - next_), places = countOf(Passed::place);
    const int left = given - countOf(Passed::value);
    listed_ = countOf(Passed::list) ? left : 0;
    placesBegin_ = !countOf(Passed::list) && places != 0 && left == places;
    matched_ = countOf(Passed::list) ? left >= 0 : left == 0 || placesBegin_;
    return matched_;
}

const VX_CALL_VALUE& CallArguments::next(VX_CALL_KIND expected) {
    static constexpr VX_CALL_VALUE none{};
    const VX_CALL_VALUE& value = *next_++;
    if (value.kind == expected) return value;
    if (value.kind != VX_CALL_NULL) matched_ = false;
    return none;
}

std::int64_t CallArguments::nextWhole(double least, double most) {
    constexpr double exact = 9e15;  // a double can hold all whole numbers up to this one
    const double number = std::trunc(next(VX_CALL_NUMBER).number);
    const bool isWithin = number >= std::max(least, -exact) && number <= std::min(most, exact);  // false for NaN
    if (!isWithin) matched_ = false;
    return isWithin ? static_cast<std::int64_t>(number) : 0;
}

// Returns the next value as a handle. Also accepts a number, because the parameters of window messages have the same
// type as handles.
VX_HANDLE CallArguments::nextHandle() {
    return next_->kind == VX_CALL_NUMBER ? static_cast<VX_HANDLE>(nextWhole()) : next(VX_CALL_HANDLE).handle;
}

// Memory for results and converted texts

struct CallArguments::Buffer : Kept {
    void give(VX_CALL_ANSWER answer, void* context) const override { tell(callResult(begin), answer, context); }
    std::u16string text = std::u16string(roomForText, u'\0');
    char16_t* begin = text.data();
};
struct CallArguments::Utf8 : Kept {
    std::string narrow;
    Text wide;
};

char16_t** CallArguments::buffer() {
    counted_ = roomForText;
    return &keep<Buffer>().begin;
}

const char* CallArguments::nextNarrowText() {
    const char16_t* const text = next(VX_CALL_TEXT).text;
    return text ? (keep<Utf8>().narrow = toUtf8(text)).c_str() : nullptr;
}
const char16_t* CallArguments::keepText(const char* text) {
    return text ? (keep<Utf8>().wide = fromUtf8(text)).c_str() : nullptr;
}

struct CallArguments::ScriptCall : Kept {
    void give(VX_CALL_ANSWER answer, void* context) const override {
        tell(call.result, answer, context);
        for (const VX_SCRIPT_VALUE& value : values)
            if (value.isSet) tell(value.value, answer, context);
    }
    VX_SCRIPT_CALL call{};
    std::vector<VX_SCRIPT_VALUE> values;
};

VX_SCRIPT_CALL* CallArguments::scriptCall() {
    if (listed_ == 2 && next_->kind == VX_CALL_ADDRESS) {
        auto* const call = nextItem<VX_SCRIPT_CALL*>();
        counted_ = nextItem<int>();
        return call;
    }
    static constexpr int types[] = {VX_SCRIPT_ANY, VX_SCRIPT_NUMBER, VX_SCRIPT_TEXT, VX_SCRIPT_DATETIME};
    auto& script = keep<ScriptCall>();
    for (counted_ = 0; counted_ < listed_; ++counted_) {
        const auto value = nextItem<VX_CALL_VALUE>();
        script.values.push_back({value.kind < std::size(types) ? types[value.kind] : VX_SCRIPT_ANY, value, 0});
    }
    script.call.object = report_;
    script.call.values = script.values.data();
    return &script.call;
}

// Results

void CallArguments::tell(const VX_CALL_VALUE& value, VX_CALL_ANSWER answer, void* context) {
    if (answer) answer(context, &value);
    if (value.kind == VX_CALL_TEXT) freeForHost(value.text);
}

void CallArguments::give(VX_CALL_ANSWER answer, void* context) const {
    for (const auto& kept : kept_) kept->give(answer, context);
}

VX_CALL_VALUE callResult(double number) { return {.kind = VX_CALL_NUMBER, .number = number}; }
VX_CALL_VALUE callResult(VX_HANDLE handle) { return {.kind = VX_CALL_HANDLE, .handle = handle}; }
VX_CALL_VALUE callResult(const char16_t* text) { return {.kind = text ? VX_CALL_TEXT : VX_CALL_NULL, .text = text}; }
VX_CALL_VALUE callResult(const VX_DATETIME& moment) { return {.kind = VX_CALL_DATETIME, .datetime = moment}; }
VX_CALL_VALUE callResult(const VX_DECIMAL& decimal) { return {.kind = VX_CALL_DECIMAL, .decimal = decimal}; }
VX_CALL_VALUE callResult(const void* address) {
    return {.kind = address ? VX_CALL_ADDRESS : VX_CALL_NULL, .address = address};
}
