#include "engine/automation/given_value.h"

#include "platform/values/date_time.h"

namespace {

PathType typeOf(const VX_PATH_VALUE& given) {
    static constexpr PathType ofKind[] = {PathType::any,      PathType::number,  PathType::text,
                                          PathType::datetime, PathType::decimal, PathType::any};
    if (given.type != VX_PATH_NONE) return static_cast<PathType>(given.type);
    return given.value.kind <= VX_CALL_HANDLE ? ofKind[given.value.kind] : PathType::any;
}

// Throws PathMistake if the kind of a value does not fit the type that the program has declared for it. Null is valid
// for each type.
void checkKind(PathType type, VX_CALL_KIND kind) {
    const bool isMoment = type == PathType::date || type == PathType::time || type == PathType::datetime;
    const bool isNumber = kind == VX_CALL_NUMBER || kind == VX_CALL_DECIMAL;
    const bool isSo = type == PathType::text ? kind == VX_CALL_TEXT : isMoment ? kind == VX_CALL_DATETIME : isNumber;
    if (!isSo && type != PathType::any && kind != VX_CALL_NULL) throw PathMistake(PathMistake::wrongType);
}

}  // namespace

PathValue fromProgram(const VX_PATH_VALUE& given, int depth) {
    constexpr int deepest = 2;  // a list of rows, which are lists of values
    PathValue value{.type = typeOf(given), .isArray = given.isList != 0};
    if (value.isArray && depth == deepest) throw PathMistake(PathMistake::wrongCount);
    for (int i = 0; value.isArray && given.items && i < given.count; ++i)
        value.items.push_back(fromProgram(given.items[i], depth + 1));
    const VX_CALL_VALUE& plain = given.value;
    checkKind(value.type, plain.kind);
    if (plain.kind == VX_CALL_TEXT)
        value.value = Text(plain.text);
    else if (plain.kind == VX_CALL_NUMBER)
        value.value = value.type == PathType::boolean ? Value(plain.number != 0) : Value(plain.number);
    else if (plain.kind == VX_CALL_DECIMAL)
        value.value = plain.decimal;
    else if (plain.kind == VX_CALL_DATETIME) {
        if (!isValid(plain.datetime)) throw PathMistake(PathMistake::wrongType);  // such as 30 February
        value.value = plain.datetime;
    }
    return value;
}
