// The exported functions for paths in scripts, such as report.price.width.
#include "orvex/automation.h"

#include "engine/api/entry.h"
#include "engine/automation/given_value.h"
#include "engine/automation/path.h"
#include "platform/values/date_time.h"

#include <deque>
#include <map>

// What a program holds between the steps of a path: the place found so far. vxCreateObjectStorage
// makes the first one and `read` makes another for each step that leads to an object. The program
// ends each with vxDestroyObjectStorage.
struct VX_OBJECT_STORAGE {
    PathPlace place;
};

namespace {

constexpr int handled = 1;

// Values for programs

VX_CALL_VALUE plainValue(const PathValue& given) {
    VX_CALL_VALUE plain{};
    if (const Text* text = std::get_if<Text>(&given.value)) {
        plain.kind = VX_CALL_TEXT;
        // Points into `given`, which must therefore live as long as the program may read the
        // result.
        plain.text = text->c_str();
    } else if (const VX_DATETIME* moment = std::get_if<VX_DATETIME>(&given.value)) {
        plain.kind = VX_CALL_DATETIME;
        plain.datetime = *moment;
    } else if (const VX_DECIMAL* decimal = std::get_if<VX_DECIMAL>(&given.value)) {
        plain.kind = VX_CALL_DECIMAL;
        plain.decimal = *decimal;
    } else if (!isNull(given.value)) {
        // Only a bool or a number can be left here, and true becomes 1. Any further type in the
        // variant needs its own branch above, because std::get<double> would throw for it. A null
        // value leaves `plain` as it was initialised.
        const bool* const yes = std::get_if<bool>(&given.value);
        plain.kind = VX_CALL_NUMBER;
        plain.number = yes ? *yes : std::get<double>(given.value);
    }
    return plain;
}

// The result of the last step of a path. The program can read it until the next step is taken.
struct Answer {
    PathValue value;
    // Holds the arrays that `items` points to. Adding at the end of a deque does not move the
    // lists already in it.
    std::deque<std::vector<VX_PATH_VALUE>> lists;

    // Works from the inside out: for ((1, 2), (3)) the list of 1 and 2 is stored first, then the
    // list of 3, then the outer list with a count of 2. `given` must be part of this Answer, since
    // texts are not copied.
    VX_PATH_VALUE forProgram(const PathValue& given) {
        VX_PATH_VALUE result{.type = static_cast<int>(given.type), .value = plainValue(given), .isList = given.isArray};
        if (!given.isArray) return result;
        std::vector<VX_PATH_VALUE> items;
        for (const PathValue& item : given.items) items.push_back(forProgram(item));
        result.count = static_cast<int>(items.size());
        result.items = lists.emplace_back(std::move(items)).data();
        return result;
    }
};

// Each thread keeps one answer, and the next one replaces it together with its texts and lists.
// This happens even when the program passes no place for the result.
void give(PathValue value, VX_PATH_VALUE* result) {
    thread_local std::unique_ptr<Answer> last;
    last = std::make_unique<Answer>(std::move(value));
    // Converted from the stored value, because the pointers in the result must lead to what stays
    // alive.
    if (result) *result = last->forProgram(last->value);
}

// Errors

struct ErrorFunction {
    VX_PATH_ERROR_FUNCTION run = nullptr;
    void* context = nullptr;
};
// `raise` looks up the function of the program here by report, and vxCreateObjectStorage fills the
// map.
std::map<InstanceHandle, ErrorFunction>& errorFunctions() {
    static thread_local std::map<InstanceHandle, ErrorFunction> all;  // each thread has its own reports
    return all;
}

// The order counts: errorNumber uses these values to choose a row of its table.
enum Access { get, getItem, set, setItem };
constexpr int otherFailure = 20539;
// The access chooses the row and the reason the column, so the columns must follow the order of
// PathMistake::Reason. For example, getItem with badRow gives 20560, and setItem with wrongType
// gives 20537.
int errorNumber(Access access, PathMistake::Reason reason) {
    static constexpr int numbers[][7] = {
        // unknownName, wrongCount, wrongType, failed, badColumn, badRow, unreadable
        {20536, 20539, 20539, 20539, 20539, 20539, 20539},
        {20536, 20538, 20539, 20539, 20559, 20560, 20506},
        {20536, 20538, 20537, 20539, 20559, 20560, 20506},
        {20536, 20538, 20537, 20539, 20559, 20560, 20506},
    };
    return numbers[access][reason];
}

// Without a message the text is just the step. With one, the step width and the message `bad` give
// width, a line break, (bad) and another line break. Only the message is shortened, not the step.
Text errorText(std::u16string_view step, const Text& message) {
    constexpr std::size_t longest = 1000;
    if (!message.given()) return Text(step);
    std::u16string text(step);
    (text += u"\n(") += message.view().substr(0, longest);
    return Text(text + u")\n");
}

// Reports an error to the program, which can decide that the script goes on. The program can also destroy the report.
int raise(InstanceHandle report, int number, const Text& text, bool takesValue, VX_PATH_VALUE* result) {
    const auto known = errorFunctions().find(report);
    if (known == errorFunctions().end() || !known->second.run) return number;
    // A copy, because the program can call vxCreateObjectStorage from within its function, which
    // changes or erases entries of the map.
    const ErrorFunction function = known->second;
    VX_PATH_ERROR error{.number = number, .text = text.c_str()};
    function.run(function.context, report, &error);
    constexpr int goOn = 1, goOnWithValue = 3;
    // The script goes on without a value of the program's own. A step that reads still gets an
    // empty one, so that its result is defined.
    if (error.action == goOn) {
        if (takesValue) give({}, result);
        return handled;
    }
    // A value from the program makes sense only for a step that reads. When an attribute is being
    // set, this action counts as a refusal and the error number is returned.
    if (error.action != goOnWithValue || !takesValue) return number;
    give(fromProgram(error.value), result);
    return handled;
}

// Runs the work for one step of a path, such as `width` in report.price.width. `object` is what the previous steps have
// found. Returns `handled` after success, and if the program lets the script go on after an error. Otherwise returns
// the number of the error.
template <class Work>
int takeFrom(const char* function, const VX_OBJECT_STORAGE* object, const char16_t* step, Access access,
             VX_PATH_VALUE* result, Work work) {
    // Cleared before anything can fail, so that a program never reads what an earlier step left
    // there.
    if (result) *result = {};
    if (!object || !step) return otherFailure;
    const PathPlace place = object->place;  // a copy, because the program can destroy the object in an event
    return answerHost<int>(function, place.report, otherFailure, [&](VX_INSTANCE& instance) {
        const bool takesValue = access == get || access == getItem;
        try {
            work(instance, place);
            return handled;
        } catch (const PathMistake& mistake) {
            // Only a PathMistake is put to the program. The other failures below return the
            // general number without asking it.
            return raise(place.report, errorNumber(access, mistake.reason), errorText(step, mistake.message),
                         takesValue, result);
        } catch (const InstanceGone&) { return otherFailure; } catch (const std::exception& reason) {
            logFailure(function, reason);
            return otherFailure;
        }
    });
}

int read(const char* function, const VX_OBJECT_STORAGE* object, Access access, const char16_t* word,
         std::optional<PathIndexes> indexes, int wantsValue, VX_PATH_VALUE* result) {
    return takeFrom(function, object, word, access, result, [&](VX_INSTANCE& instance, const PathPlace& place) {
        // A step ends either in a value, which stays with this thread until the next answer, or in
        // a further place. The place becomes a new object that the program owns. Without a result
        // none is made, as nobody could free it.
        auto found = takeStep(instance, place, {word, indexes, wantsValue != 0});
        if (auto* value = std::get_if<PathValue>(&found))
            give(std::move(*value), result);
        else if (result)
            result->object = new VX_OBJECT_STORAGE{std::get<PathPlace>(std::move(found))};
    });
}

int assign(const char* function, const VX_OBJECT_STORAGE* object, Access access, const char16_t* word,
           std::optional<PathIndexes> indexes, const VX_PATH_VALUE* value) {
    return takeFrom(function, object, word, access, nullptr, [&](VX_INSTANCE& instance, const PathPlace& place) {
        // Thrown rather than returned, so that the program is asked about a missing value too. Its
        // number is 20539.
        if (!value) throw PathMistake(PathMistake::failed);
        assignStep(instance, place, {word, indexes}, fromProgram(*value));
    });
}

// Null or a count below 1 gives an empty list of indexes. That is not the same as the missing list
// that vxGetProperty passes on.
PathIndexes indexesFrom(const std::uint32_t* indexes, int count) {
    return indexes && count > 0 ? PathIndexes(indexes, static_cast<std::size_t>(count)) : PathIndexes();
}

}  // namespace

VX_OBJECT_STORAGE* vxCreateObjectStorage(VX_HANDLE report, VX_PATH_ERROR_FUNCTION onError, void* context) {
    VX_INSTANCE* const instance = instanceBehind(report);
    if (!instance) return nullptr;
    // Forgets the functions of reports that no longer exist, since nothing else removes them from
    // the map.
    std::erase_if(errorFunctions(), [](const auto& each) { return !findInstance(each.first); });
    // There is one function for each report: a second call for the same report replaces it for the
    // objects made earlier as well.
    errorFunctions()[instance->handle] = {onError, context};
    return new VX_OBJECT_STORAGE{{.report = instance->handle}};
}

int vxDestroyObjectStorage(VX_OBJECT_STORAGE* object) {
    delete object;
    return handled;
}

int vxGetProperty(VX_OBJECT_STORAGE* object, const char16_t* step, int wantsValue, VX_PATH_VALUE* result) {
    return read("vxGetProperty", object, get, step, {}, wantsValue, result);
}
int vxGetPropertyItem(VX_OBJECT_STORAGE* object, const char16_t* step, const std::uint32_t* indexes, int count,
                      int wantsValue, VX_PATH_VALUE* result) {
    return read("vxGetPropertyItem", object, getItem, step, indexesFrom(indexes, count), wantsValue, result);
}
int vxSetProperty(VX_OBJECT_STORAGE* object, const char16_t* step, const VX_PATH_VALUE* value) {
    return assign("vxSetProperty", object, set, step, {}, value);
}
int vxSetPropertyItem(VX_OBJECT_STORAGE* object, const char16_t* step, const std::uint32_t* indexes, int count,
                      const VX_PATH_VALUE* value) {
    return assign("vxSetPropertyItem", object, setItem, step, indexesFrom(indexes, count), value);
}
int vxInvokeMethod(VX_OBJECT_STORAGE* object, const char16_t* method, const VX_PATH_VALUE* arguments, int count,
                   VX_PATH_VALUE* result) {
    // Methods use the access `get`, so they can return a value and take their error numbers from
    // the first row of the table. A wrong count of arguments is therefore 20539 here, not 20538.
    return takeFrom("vxInvokeMethod", object, method, get, result, [&](VX_INSTANCE& instance, const PathPlace& place) {
        // Null or a count below 1 means no arguments, so the pointer is not read then.
        const std::span given(arguments, arguments && count > 0 ? static_cast<std::size_t>(count) : 0);
        give(callMethod(instance, place, method, given), result);
    });
}
