#include "engine/model/value.h"

#include "platform/values/decimal.h"

double numberIn(const Value& value) {
    if (const double* number = std::get_if<double>(&value)) return *number;
    if (const VX_DECIMAL* decimal = std::get_if<VX_DECIMAL>(&value)) return toDouble(*decimal);
    return nullNumber;
}

Text textIn(const Value& value) {
    const Text* text = std::get_if<Text>(&value);
    return text ? *text : Text();
}

VX_DATETIME dateTimeIn(const Value& value) {
    const VX_DATETIME* datetime = std::get_if<VX_DATETIME>(&value);
    return datetime ? *datetime : nullDateTime;
}
