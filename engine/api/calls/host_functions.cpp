// Functions that the program provides for expressions.
#include "orvex/functions.h"

#include "engine/api/entry.h"
#include "engine/data/data.h"
#include "engine/data/pinned_rows.h"
#include "engine/expr/symbols.h"
#include "platform/text/unicode.h"
#include "platform/values/date_time.h"

#include <algorithm>
#include <iterator>
#include <mutex>
#include <optional>
#include <string_view>
#include <unordered_map>
#include <vector>

namespace {

constexpr struct {
    char letter;
    ResultType type;
} letters[] = {{'n', ResultType::number},
               {'t', ResultType::text},
               {'b', ResultType::boolean},
               {'d', ResultType::date},
               {'h', ResultType::time}};

VX_CALL_VALUE forHost(const Value& value) {
    VX_CALL_VALUE given{};
    if (isNull(value)) return given;
    if (const Text* text = std::get_if<Text>(&value)) {
        given.kind = VX_CALL_TEXT;
        given.text = text->c_str();
    } else if (const VX_DATETIME* moment = std::get_if<VX_DATETIME>(&value)) {
        given.kind = VX_CALL_DATETIME;
        given.datetime = *moment;
    } else {
        const bool* yes = std::get_if<bool>(&value);
        given.kind = VX_CALL_NUMBER;
        given.number = yes ? *yes : numberIn(value);
    }
    return given;
}

// Converts the result of a function of the program. Returns null if it has another type than declared.
Value fromHost(const VX_CALL_VALUE& result, ResultType type) {
    if (type == ResultType::text && result.kind == VX_CALL_TEXT && result.text) return Text(result.text);
    if (type == ResultType::number && result.kind == VX_CALL_NUMBER) return result.number;
    if (type == ResultType::boolean && result.kind == VX_CALL_NUMBER) return result.number != 0;
    const bool isMoment = type == ResultType::date || type == ResultType::time;
    if (isMoment && result.kind == VX_CALL_DATETIME && isValid(result.datetime)) return result.datetime;
    return {};
}

// Prevents endless recursion. A function of the program can change something so that the expression that calls the
// function is evaluated again. If 50 calls are already running within each other, a further call returns null, and so
// do all others until the outermost call is finished. It is not enough to refuse only calls that are nested too deeply:
// each level can evaluate its expression for many rows, so the number of calls would grow with every level.
class CallWithin {
public:
    CallWithin() { ++calls; }
    ~CallWithin() {
        if (--calls == 0) isEndless = false;
    }
    CallWithin(const CallWithin&) = delete;
    CallWithin& operator=(const CallWithin&) = delete;

    static bool isAllowed() {
        constexpr int most = 50;
        isEndless |= calls >= most;
        return !isEndless;
    }

private:
    static thread_local int calls;
    static thread_local bool isEndless;
};
thread_local int CallWithin::calls = 0;
thread_local bool CallWithin::isEndless = false;

class RegisteredFunctions final : public ExprHostDelegate {
public:
    RegisteredFunctions() { useHostFunctions(this); }

    Signature find(std::u16string_view name, std::span<const ResultType> arguments) override {
        const auto function = functionCalled<Function>(name);
        if (!function) return {};
        const bool fits = std::ranges::equal(function->arguments, arguments);
        return {fits ? Found::yes : Found::otherArguments, function->result};
    }

    Value call(VX_INSTANCE& instance, std::u16string_view name, std::span<const Value> arguments) override {
        const auto function = functionCalled<Callable>(name);
        if (!function || !CallWithin::isAllowed()) return {};
        const CallWithin call;
        std::vector<VX_CALL_VALUE> values;
        values.reserve(arguments.size());
        std::ranges::transform(arguments, std::back_inserter(values), forHost);
        Operation operation(instance);
        pinOwnersOfRows(operation);
        VX_CALL_VALUE result{};
        {
            const PinnedRows kept;
            function->run(function->context, instance.handle, values.data(), static_cast<int>(values.size()), &result);
        }
        checkPinned();
        return fromHost(result, function->result);
    }

    Status add(std::u16string_view name, std::string_view types, VX_FUNCTION run, void* context) {
        Function function{{run, context, {}}, {}};
        for (const char letter : types) {
            const auto type = std::ranges::find_if(letters, [&](const auto& row) { return row.letter == letter; });
            if (type == std::end(letters)) return Status::badArgument;
            function.arguments.push_back(type->type);
        }
        if (name.empty() || types.empty()) return Status::badArgument;
        function.result = function.arguments.front();
        function.arguments.erase(function.arguments.begin());

        const std::lock_guard guard(lock_);
        const Text key = lowerCase(Text(name));
        if (run)
            functions_.insert_or_assign(key, std::move(function));
        else
            functions_.erase(key);
        return Status::ok;
    }

private:
    struct Callable {
        VX_FUNCTION run;
        void* context;
        ResultType result;
    };
    struct Function : Callable {
        std::vector<ResultType> arguments;
    };

    // Finds a registered function. `Part` is the type of the result: a Function, or a Callable, which has no list of
    // arguments. An expression that is evaluated for a million rows should not copy this list each time.
    template <class Part>
    std::optional<Part> functionCalled(std::u16string_view name) {
        const std::lock_guard guard(lock_);
        const auto found = functions_.find(lowerCase(Text(name)));
        return found == functions_.end() ? std::nullopt : std::optional<Part>(found->second);
    }

    std::mutex lock_;  // needed because threads can work with different reports at the same time
    std::unordered_map<Text, Function> functions_;
};

RegisteredFunctions& functions() {
    static RegisteredFunctions* const all = new RegisteredFunctions;
    return *all;
}

}  // namespace

int vxRegisterFunction(const char16_t* name, const char* types, VX_FUNCTION function, void* context) {
    return codeOf(name && types ? functions().add(name, types, function, context) : Status::badArgument);
}
