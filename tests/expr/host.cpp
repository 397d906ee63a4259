// Functions of the program in expressions: which arguments they get, and when they are not called. Also tests when the
// user sees messages about mistakes in expressions.
#include "engine/expr/eval.h"
#include "engine/rows/rows.h"
#include "platform/values/date_time.h"
#include "tests/expr/report.h"

#include <gtest/gtest.h>

namespace {

// The program's function echo(), which returns its arguments as a text.
struct Echo : ExprHostDelegate {
    Signature find(std::u16string_view name, std::span<const ResultType>) override {
        return name == u"echo" ? Signature{Found::yes, ResultType::text} : Signature{};
    }
    Value call(VX_INSTANCE&, std::u16string_view, std::span<const Value> arguments) override {
        std::u16string all;
        for (const Value& argument : arguments) {
            if (!all.empty()) all += u", ";
            if (isNull(argument)) all += u"null";
            if (const double* number = std::get_if<double>(&argument)) all += plainText(*number);
            if (const Text* text = std::get_if<Text>(&argument)) all += *text;
            if (const bool* truth = std::get_if<bool>(&argument)) all += *truth ? u"true" : u"false";
            if (const VX_DATETIME* moment = std::get_if<VX_DATETIME>(&argument))
                all += plainText(*moment, hasDate(*moment) ? DateTimeMode::datetime : DateTimeMode::time);
        }
        return Text(all);
    }
};

struct Host : testing::Test, ExprPropsDelegate {
    TestReport report;
    Echo echo;

    Host() {
        exprState(report.instance).hostFunctions = &echo;
        exprState(report.instance).describe = this;
    }
    Text describe(VX_INSTANCE&, std::u16string_view request) override { return value(Text(request)); }
    Text value(const Text& expression) {
        VX_EVAL_CONTEXT context(report.instance);
        return vxEvalString(report.compile(toUtf8(expression).c_str()).value, context);
    }
};

}  // namespace

TEST_F(Host, functionsGetTheirArguments) {
    const struct {
        const char16_t *expression, *given;
    } cases[] = {
        {u"echo()", u""},
        {u"echo(1.5, 'a', 1 = 1)", u"1.5, a, true"},
        {u"echo(x, name, start)", u"null, null, null"},
        {u"echo(10:20:30, 2007-01-31 10:20:30)", u"10:20:30:000000, 2007-01-31 10:20:30:000000"},
        {u"echo(2007-01-31)", u"null"},  // a date without a time is passed as null
        {u"echo(echo(1), 2)", u"1, 2"},
    };
    for (const auto& [expression, given] : cases) EXPECT_EQ(value(expression), Text(given)) << toUtf8(expression);
}

// DESCRIBE can evaluate a text from a row. A user could have typed this text to run functions of the program, so these
// functions are not called.
TEST_F(Host, functionsAreNotCalledByDescribe) {
    EXPECT_EQ(value(u"describe('upper(~'a~')')"), u"A");
    EXPECT_FALSE(value(u"describe('echo(1)')").given());
    EXPECT_EQ(value(u"echo(1)"), u"1");
}

TEST_F(Host, removedFunctionsReturnNull) {
    const Attr call = report.compile("echo(1)").value;
    exprState(report.instance).hostFunctions = nullptr;
    VX_EVAL_CONTEXT context(report.instance);
    EXPECT_FALSE(vxEvalString(call, context).given());
    EXPECT_EQ(dump(report.compile("echo(1)")), "[Expression is not valid.]");
}

// Mistakes are shown in a message box, unless the report or the program suppresses messages, or DESCRIBE evaluates the
// expression.
TEST(Mistakes, areShownUnlessMessagesAreSuppressed) {
    struct : ExprEditDelegate {
        std::string told;
        void showMistake(VX_INSTANCE&, const Text& message) override { told = toUtf8(message); }
    } window;
    TestReport report;
    ExprState& state = exprState(report.instance);
    state.edit = &window;
    const struct {
        bool noUserPrompt, hostWantsNoMessages, alwaysTell;
        int requestDepth;  // above 0 while DESCRIBE evaluates an expression
        bool isTold;
    } cases[] = {
        {false, false, false, 0, true}, {true, false, false, 0, false}, {true, false, true, 0, true},
        {false, true, true, 0, false},  {false, false, true, 1, false},
    };
    for (const auto& [noUserPrompt, hostWantsNoMessages, alwaysTell, requestDepth, isTold] : cases) {
        report.instance.noUserPrompt = noUserPrompt;
        report.instance.hostWantsNoMessages = hostWantsNoMessages;
        state.requestDepth = requestDepth;
        window.told.clear();
        EXPECT_FALSE(vxCompileExprForInstance(report.instance, u"1 +", Root::any, alwaysTell));
        EXPECT_EQ(window.told, isTold ? "Expression is not valid." : "");
    }
}
