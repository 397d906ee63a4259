// Translates expressions into JavaScript, so that browsers can compute, format and check values.
//
// Each translator makes the body of one function: statements that read columns and fields into variables, and then
// `result = ...;`. The function gets `exprCtx` with the row and the report (resources/client_script). The page must
// contain the sections of the client library that the body calls.
//
// Some expressions have no translation, for example those with aggregates or functions of the program. If an expression
// reads computed fields, the caller has to check that these have a translation, too.
//
// Nulls work as in the engine: a calculation with a null returns null, and a comparison with a null is false. But if
// one of the values that IN compares is null, the whole condition can be null.
#pragma once

#include "engine/expr/node.h"

#include <optional>
#include <string>
#include <string_view>
#include <vector>

// Sections of the client library, in the order in which they are needed. May contain duplicates.
using VX_SECTION_LIST = std::vector<std::u16string_view>;

// The type of the value that the JavaScript function has to return
enum class ScriptResult : std::uint8_t { boolean, text, number, format, whole, moment };

class CvxJSExprTranslator {
public:
    explicit CvxJSExprTranslator(bool javaScript40) : javaScript40_(javaScript40) {}

    // Returns the statements, each on its own line, or std::nullopt if there is no translation.
    std::optional<std::u16string> Translate(ScriptResult result, const Attr& root, std::u16string_view resultName,
                                            VX_SECTION_LIST& sections);
    // Returns the names of the computed fields that the translated function reads.
    const std::vector<Text>& fields() const { return fields_; }

private:
    // A JavaScript expression, and the condition under which it is null, such as `temp0 == null || temp1 == null`.
    struct Script {
        std::u16string value;
        std::u16string nulls;
        bool isNull = false;  // the value is always null

        void addNulls(const Script& other);
        void addNull(std::u16string_view name);  // the value is also null if this variable is
    };
    using Node = const VX_EXPR_NODE*;
    using Translation = void (CvxJSExprTranslator::*)(Node, Script&);
    enum class Default : std::uint8_t { no, null };  // what a null becomes

    void translateRoot(ScriptResult result, const VX_ATTR_EXPR& root, Script& to);
    void translateLiteral(ScriptResult result, const VX_ATTR_EXPR& root, Script& to);
    void TranslateBoolean(Node node, Script& to);
    void TranslateNumber(Node node, Script& to);
    void translateCompared(Node node, Script& to);  // keeps all digits of a long literal, such as a key
    void TranslateString(Node node, Script& to);
    void TranslateDateTime(Node node, Script& to);
    void TranslateByType(Node node, Script& to);
    void translateAsText(Node node, Script& to);  // translates an operand of any type for a concatenation of texts

    void Combine(Default otherwise, bool guardsItself, const Script& from, Script& to);
    void chooseValue(std::u16string_view variable, Default otherwise, const Script& from);

    // These functions write the JavaScript for particular kinds of expressions, or for parts that several kinds share.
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
