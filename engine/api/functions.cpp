#include "engine/api/functions.h"

#include "engine/api/handed_texts.h"
#include "engine/model/value.h"

#include <cmath>
#include <cstring>
#include <iterator>
#include <limits>

namespace {

const FunctionRow*& firstRow() {
    static const FunctionRow* first = nullptr;
    return first;
}

template <class Whole>
Whole wholeNumber(const VX_CALL_VALUE& value) {
    if (value.kind != VX_CALL_NUMBER || !(std::abs(value.number) < 9e15)) return 0;
    return static_cast<Whole>(static_cast<std::int64_t>(value.number));
}

}  // namespace

FunctionRow::FunctionRow(std::string_view ofName, VX_CALL_VALUE (*withCall)(CallArguments&))
    : name(ofName), call(withCall), next(std::exchange(firstRow(), this)) {}

const FunctionRow* FunctionRow::find(std::string_view name) {
    const FunctionRow* row = firstRow();
    while (row && row->name != name) row = row->next;
    return row;
}

CallArguments::Place& CallArguments::place() { return *places_.emplace_back(std::make_unique<Place>()); }

const VX_CALL_VALUE& CallArguments::nextValue() {
    static constexpr VX_CALL_VALUE none{};
    if (next_ != end_) return *next_++;
    failed_ = true;
    return none;
}

template <>
VX_HANDLE CallArguments::take<VX_HANDLE>() {
    if (!std::exchange(reportGiven_, true)) return report_;
    return nextValue().handle;
}

template <>
int CallArguments::take<int>() {
    if (std::exchange(sizeWanted_, false)) return textSize;
    if (countWanted_) return *std::exchange(countWanted_, std::nullopt);
    return wholeNumber<int>(nextValue());
}

template <>
std::uint32_t CallArguments::take<std::uint32_t>() {
    return wholeNumber<std::uint32_t>(nextValue());
}

template <>
double CallArguments::take<double>() {
    return nextValue().number;
}

template <>
const char16_t* CallArguments::take<const char16_t*>() {
    return nextValue().text;
}

template <>
const double* CallArguments::take<const double*>() {
    const VX_CALL_VALUE& value = nextValue();
    return value.kind == VX_CALL_NUMBER ? &value.number : nullptr;
}

template <>
const std::int32_t* CallArguments::take<const std::int32_t*>() {
    const VX_CALL_VALUE& value = nextValue();
    Place& kept = place();
    kept.whole = wholeNumber<int>(value);
    return value.kind == VX_CALL_NUMBER ? &kept.whole : nullptr;
}

template <>
const std::uint32_t* CallArguments::take<const std::uint32_t*>() {
    const VX_CALL_VALUE& value = nextValue();
    Place& kept = place();
    kept.whole32 = wholeNumber<std::uint32_t>(value);
    return value.kind == VX_CALL_NUMBER ? &kept.whole32 : nullptr;
}

template <>
const float* CallArguments::take<const float*>() {
    const VX_CALL_VALUE& value = nextValue();
    Place& kept = place();
    kept.real = static_cast<float>(value.number);
    return value.kind == VX_CALL_NUMBER ? &kept.real : nullptr;
}

template <>
const VX_DATETIME* CallArguments::take<const VX_DATETIME*>() {
    const VX_CALL_VALUE& value = nextValue();
    return value.kind == VX_CALL_DATETIME ? &value.datetime : nullptr;
}

template <>
const VX_DECIMAL* CallArguments::take<const VX_DECIMAL*>() {
    const VX_CALL_VALUE& value = nextValue();
    return value.kind == VX_CALL_DECIMAL ? &value.decimal : nullptr;
}

template <>
const VX_CALL_VALUE* CallArguments::take<const VX_CALL_VALUE*>() {
    countWanted_ = static_cast<int>(end_ - next_);
    const VX_CALL_VALUE* const first = std::exchange(next_, end_);
    return first == end_ ? nullptr : first;
}

template <>
double* CallArguments::take<double*>() {
    Place& answer = place();
    answer.isAnswer = true;
    answer.value.kind = VX_CALL_NUMBER;
    return &answer.value.number;
}

template <>
int* CallArguments::take<int*>() {
    Place& answer = place();
    answer.isAnswer = true;
    return &answer.whole;
}

template <>
std::uint32_t* CallArguments::take<std::uint32_t*>() {
    Place& answer = place();
    answer.isAnswer = true;
    return &answer.whole32;
}

template <>
VX_DATETIME* CallArguments::take<VX_DATETIME*>() {
    Place& answer = place();
    answer.isAnswer = true;
    answer.value.kind = VX_CALL_DATETIME;
    return &answer.value.datetime;
}

template <>
VX_DECIMAL* CallArguments::take<VX_DECIMAL*>() {
    Place& answer = place();
    answer.isAnswer = true;
    answer.value.kind = VX_CALL_DECIMAL;
    return &answer.value.decimal;
}

template <>
char16_t* CallArguments::take<char16_t*>() {
    Place& answer = place();
    answer.isAnswer = true;
    answer.value.kind = VX_CALL_TEXT;
    answer.text.resize(textSize);
    sizeWanted_ = true;
    return answer.text.data();
}

template <>
const char16_t** CallArguments::take<const char16_t**>() {
    Place& answer = place();
    answer.isAnswer = true;
    answer.value.kind = VX_CALL_TEXT;
    return &answer.handedOut;
}

template <>
VX_NAME* CallArguments::take<VX_NAME*>() {
    Place& answer = place();
    answer.isAnswer = true;
    answer.value.kind = VX_CALL_TEXT;
    answer.text.resize(std::size(VX_NAME{}));
    return reinterpret_cast<VX_NAME*>(answer.text.data());
}

void CallArguments::give(VX_CALL_ANSWER answer, void* context) const {
    for (const auto& place : places_) {
        if (!place->isAnswer) continue;
        VX_CALL_VALUE value = place->value;
        if (value.kind == VX_CALL_NULL)
            value = callResult(static_cast<std::intptr_t>(place->whole) + static_cast<std::intptr_t>(place->whole32));
        if (value.kind == VX_CALL_TEXT)
            value = callResult(place->text.empty() ? place->handedOut : place->text.c_str());
        answer(context, &value);
        if (place->handedOut) takeBack(place->handedOut);
    }
}

VX_CALL_VALUE callResult(std::intptr_t number) {
    return {.kind = VX_CALL_NUMBER, .number = static_cast<double>(number)};
}
VX_CALL_VALUE callResult(double number) { return {.kind = VX_CALL_NUMBER, .number = number}; }
VX_CALL_VALUE callResult(VX_HANDLE handle) { return {.kind = VX_CALL_HANDLE, .handle = handle}; }
VX_CALL_VALUE callResult(const char16_t* text) { return {.kind = text ? VX_CALL_TEXT : VX_CALL_NULL, .text = text}; }

int vxCallByName(const char* function, VX_HANDLE report, const VX_CALL_VALUE* values, int count, VX_CALL_ANSWER answer,
                 void* context) {
    const FunctionRow* row = FunctionRow::find(function);
    if (!row) return 0;
    if (count < 0 || (count > 0 && !values)) return -1;
    CallArguments arguments(report, values, count);
    const VX_CALL_VALUE result = row->call(arguments);
    if (!arguments.matched()) return -1;
    if (!answer) return 1;
    answer(context, &result);
    arguments.give(answer, context);
    return 1;
}
