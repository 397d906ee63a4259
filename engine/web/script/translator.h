// Expressions as JavaScript, so that a page computes, formats and checks values in the browser.
//
// One translator makes the body of one function: first statements that read columns and fields into variables, then
// `result = ...;`. The function is given `exprCtx`, the row and report it is computed for (resources/client_script),
// and the page has to carry the library sections that the body calls. An expression that uses something that only the
// engine knows (aggregates, functions of the host) has no translation. Whoever uses the body sees to it that the fields
// that it reads have one.
//
// A null ends a calculation as in the engine: the result is null, and a condition is false.
#pragma once

#include "engine/expr/node.h"

#include <optional>
#include <string>
#include <string_view>
#include <vector>

using VX_SECTION_LIST = std::vector<std::u16string_view>;  // in the order of need; one may stand there again

// What the function returns, by the codes of its callers.
enum class ScriptResult : std::uint8_t { boolean, text, number, format, whole, moment };

class CvxJSExprTranslator {
public:
    explicit CvxJSExprTranslator(bool javaScript40) : javaScript40_(javaScript40) {}

    // The statements, each a line of its own; nothing when there is no translation.
    std::optional<std::u16string> Translate(ScriptResult result, const Attr& root, std::u16string_view resultName,
                                            VX_SECTION_LIST& sections);
    const std::vector<Text>& fields() const { return fields_; }  // that the body computes, by their names

private:
    // A JavaScript expression, and when its value is null: `temp0 == null || temp1 == null`.
    struct Script {
        std::u16string value;
        std::u16string nulls;
        bool isNull = false;  // always

        void addNulls(const Script& other);
        void addNull(std::u16string_view name);  // of a variable
    };
    using Node = const VX_EXPR_NODE*;
    using Translation = void (CvxJSExprTranslator::*)(Node, Script&);
    enum class Default : std::uint8_t { no, null };  // what a null becomes

    void translateRoot(ScriptResult result, const VX_ATTR_EXPR& root, Script& to);
    void translateLiteral(ScriptResult result, const VX_ATTR_EXPR& root, Script& to);
    void TranslateBoolean(Node node, Script& to);
    void TranslateNumber(Node node, Script& to);
    void translateCompared(Node node, Script& to);  // a number
    void TranslateString(Node node, Script& to);
    void TranslateDateTime(Node node, Script& to);
    void TranslateByType(Node node, Script& to);
    void translateAsText(Node node, Script& to);  // of whatever type

    void Combine(Default otherwise, bool guardsItself, const Script& from, Script& to);
    void chooseValue(std::u16string_view variable, Default otherwise, const Script& from);

    // Forms of single kinds
    void keepInVariable(Script value, Script& to);
    void writeNumberAsText(Node number, Script& to);
    void writeForm(const VX_EXPR_NODE& node, std::u16string_view form, Script& to);
    bool writeFormOf(const VX_EXPR_NODE& node, Script& to);
    void writeChain(const VX_EXPR_NODE& node, std::u16string_view sign, Translation operand, Script& to);
    void writeColumn(const VX_EXPR_NODE& node, Script& to);
    void writeField(const VX_EXPR_NODE& node, Script& to);
    void writeConditional(const VX_EXPR_NODE& node, Translation branch, Script& to);
    void writeBranch(Node node, Translation branch, std::u16string_view variable, Script& nulls);
    void writeFactorial(const VX_EXPR_NODE& node, Script& to);
    void writeList(const VX_EXPR_NODE& node, Script& to);
    void writeNullTest(const VX_EXPR_NODE& node, Script& to);
    void writeFormatted(const VX_EXPR_NODE& node, Script& to);
    void writeMoment(const VX_EXPR_NODE& node, Script& to);
    void writeLiteral(const Text& text, Script& to);

    std::u16string NewTempName(std::u16string_view prefix);
    void RequireSection(std::u16string_view name);
    void line(std::u16string_view statement);

    const bool javaScript40_;
    std::u16string statements_;
    VX_SECTION_LIST* sections_ = nullptr;
    std::vector<Text> fields_;
    unsigned tempCounter_ = 0;
    int indent_ = 1;
    bool failed_ = false;
};
