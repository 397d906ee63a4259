#include "engine/web/script/translator.h"

#include "engine/web/script/forms.h"
#include "engine/web/script/script_text.h"
#include "platform/text/unicode.h"
#include "platform/values/date_time.h"

#include <algorithm>
#include <charconv>

using namespace std::string_view_literals;

using K = ExprKind;

void CvxJSExprTranslator::Script::addNulls(const Script& other) {
    if (!nulls.empty() && !other.nulls.empty()) nulls += u" || ";
    nulls += other.nulls;
    isNull |= other.isNull;
}

void CvxJSExprTranslator::Script::addNull(std::u16string_view name) {
    if (!nulls.empty()) nulls += u" || ";
    (nulls += name) += u" == null";
}

std::optional<std::u16string> CvxJSExprTranslator::Translate(ScriptResult result, const Attr& root,
                                                             std::u16string_view resultName,
                                                             VX_SECTION_LIST& sections) {
    sections_ = &sections;
    statements_ = u"    " + sourceComment(root);
    if (!root) return {};
    Script value;
    translateRoot(result, *root, value);
    if (failed_) return {};

    const std::u16string name(resultName);
    if (value.isNull)
        line(name + u" = null;");
    else if (value.nulls.empty())
        line(name + u" = " + value.value + u";");
    else
        chooseValue(name, Default::null, value);
    return std::move(statements_);
}

// Translates an attribute, which contains either an expression or a single literal.
void CvxJSExprTranslator::translateRoot(ScriptResult result, const VX_ATTR_EXPR& root, Script& to) {
    if (!root.tree) return translateLiteral(result, root, to);
    const Node tree = root.tree.get();
    switch (result) {
        case ScriptResult::boolean:
            return TranslateBoolean(tree, to);
        case ScriptResult::moment:
            return TranslateDateTime(tree, to);
        case ScriptResult::text:
        case ScriptResult::format:
            return TranslateString(tree, to);
        default:
            break;
    }
    if (result == ScriptResult::whole) to.value += u"Math.trunc(";
    if (root.root == Root::text) {
        RequireSection(u"NumberManagement");
        to.value += u"VX_FloatParse(";
        TranslateString(tree, to);
        to.value += u')';
    } else {
        TranslateNumber(tree, to);
    }
    if (result == ScriptResult::whole) to.value += u')';
}

void CvxJSExprTranslator::translateLiteral(ScriptResult result, const VX_ATTR_EXPR& root, Script& to) {
    const Text* text = std::get_if<Text>(&root.literal);
    const double* number = std::get_if<double>(&root.literal);
    switch (result) {
        case ScriptResult::boolean:
            to.value += u"false";
            return;
        case ScriptResult::text:
        case ScriptResult::format:
            return writeLiteral(text ? *text : Text(), to);
        case ScriptResult::number:
        case ScriptResult::whole:
            if (number) return appendScriptNumber(to.value, *number);
            if (!text || !text->given()) return writeLiteral({}, to);
            RequireSection(u"NumberManagement");
            to.value += u"VX_FloatParse(";
            writeLiteral(*text, to);
            to.value += u')';
            return;
        case ScriptResult::moment:
            failed_ = true;
    }
}

// The following functions translate an expression into JavaScript that returns a value of a certain type, such as a
// boolean or a number. TranslateByType() calls the one for the type of the expression.

void CvxJSExprTranslator::TranslateBoolean(Node node, Script& to) {
    if (!node) failed_ = true;
    if (failed_) return;
    switch (node->kind) {
        case K::logicalAnd:
            return writeChain(*node, u" && ", &CvxJSExprTranslator::TranslateBoolean, to);
        case K::logicalOr:
            return writeChain(*node, u" || ", &CvxJSExprTranslator::TranslateBoolean, to);
        case K::logicalNot:
            to.value += u"(!";
            TranslateBoolean(node->operand(0), to);
            to.value += u')';
            return;
        case K::isNullNumber:
        case K::isNullText:
        case K::isNullDate:
            return writeNullTest(*node, to);
        case K::inNumbers:
        case K::inTexts:
        case K::inDates:
        case K::inTimes:
            return writeList(*node, to);
        default:
            break;
    }
    Script condition;
    const bool isCondition = vxExprResultType(node) == ResultType::boolean;
    if (isCondition && isKnownToEngineOnly(node->kind)) {
        failed_ = true;
    } else if (isColumnUnlikeText(*node)) {
        RequireSection(u"VX_RightTrim");
        writeForm(*node, u"(VX_RightTrim(%s) != VX_RightTrim(%s))", condition);
    } else if (node->kind == K::numberField) {
        writeField(*node, condition);
    } else if (!isCondition || !writeFormOf(*node, condition)) {
        condition.value = u"false";
    }
    Combine(Default::no, false, condition, to);
}

void CvxJSExprTranslator::TranslateNumber(Node node, Script& to) {
    const bool isNumber = node && (node->result == ResultType::number || node->kind == K::numberField);
    if (!isNumber) failed_ = true;
    if (failed_) return;
    switch (node->kind) {
        case K::numberColumn:
            return writeColumn(*node, to);
        case K::numberField:
            return writeField(*node, to);
        case K::numberLiteral:
            return appendScriptNumber(to.value, node->number);
        case K::add:
            to.value += u"VX_Sum";
            return writeChain(*node, u", ", &CvxJSExprTranslator::TranslateNumber, to);
        case K::ifNumber:
            return writeConditional(*node, &CvxJSExprTranslator::TranslateNumber, to);
        case K::fact:
            return writeFactorial(*node, to);
        case K::getRow:
            to.value += u"(exprCtx.row + ";
            appendNumber(to.value, node->rowOffset + 1);
            to.value += u')';
            return;
        case K::profileInt:  // the settings are on the server, so the default value is used
            return TranslateNumber(node->operand(3), to);
        default:
            if (!writeFormOf(*node, to)) failed_ = true;
    }
}

// Translates a number that is compared. A long literal, such as a key, keeps all its digits.
void CvxJSExprTranslator::translateCompared(Node node, Script& to) {
    const bool isNegative = node && node->kind == K::negative;
    const Node literal = isNegative ? node->operand(0) : node;
    if (!literal || literal->kind != K::numberLiteral || !literal->text.given()) return TranslateNumber(node, to);
    to.value += u"new VX_LongDecimal(\"";
    if (isNegative) to.value += u'-';
    (to.value += scriptText(literal->text)) += u"\", true)";
}

void CvxJSExprTranslator::TranslateString(Node node, Script& to) {
    if (!node || isKnownToEngineOnly(node->kind)) failed_ = true;
    if (failed_) return;
    switch (node->kind) {
        case K::textColumn:
            return writeColumn(*node, to);
        case K::textField:
            return writeField(*node, to);
        case K::textLiteral:
            return writeLiteral(node->text, to);
        case K::concatenate:
            return writeChain(*node, u" + ", &CvxJSExprTranslator::translateAsText, to);
        case K::ifText:
            return writeConditional(*node, &CvxJSExprTranslator::TranslateString, to);
        case K::numberToText:
        case K::dateToText:
        case K::timeToText:
        case K::textToText:
            return writeFormatted(*node, to);
        case K::profileString:
            return TranslateString(node->operand(3), to);
        default:
            break;
    }
    const ResultType type = vxExprResultType(node);
    const bool isText = type == ResultType::text || type == ResultType::picture;
    if (!isText || !writeFormOf(*node, to)) writeLiteral({}, to);
}

void CvxJSExprTranslator::translateAsText(Node node, Script& to) {
    if (vxExprResultType(node) == ResultType::number)
        writeNumberAsText(node, to);
    else
        TranslateByType(node, to);
}

void CvxJSExprTranslator::TranslateDateTime(Node node, Script& to) {
    if (!node || isKnownToEngineOnly(node->kind)) failed_ = true;
    if (failed_) return;
    switch (node->kind) {
        case K::dateColumn:
        case K::timeColumn:
        case K::datetimeColumn:
            return writeColumn(*node, to);
        case K::dateField:
        case K::timeField:
            return writeField(*node, to);
        case K::dateLiteral:
        case K::timeLiteral:
        case K::datetimeLiteral:
            return writeMoment(*node, to);
        case K::ifDate:
        case K::ifTime:
            return writeConditional(*node, &CvxJSExprTranslator::TranslateDateTime, to);
        default:
            break;
    }
    const ResultType type = vxExprResultType(node);
    const bool isMoment = type == ResultType::date || type == ResultType::time;
    if (!isMoment || !writeFormOf(*node, to)) writeLiteral({}, to);
}

void CvxJSExprTranslator::TranslateByType(Node node, Script& to) {
    switch (vxExprResultType(node)) {
        case ResultType::text:
            return TranslateString(node, to);
        case ResultType::number:
            return TranslateNumber(node, to);
        case ResultType::boolean:
            return TranslateBoolean(node, to);
        case ResultType::time:
        case ResultType::date:
            return TranslateDateTime(node, to);
        default:
            writeLiteral({}, to);
    }
}

// Adds a value to an expression. A value that may be null is first stored in a variable. For a null, this variable
// contains false or null, depending on `otherwise`. With `guardsItself`, the value is such a variable already, and is
// used as it is.
void CvxJSExprTranslator::Combine(Default otherwise, bool guardsItself, const Script& from, Script& to) {
    if (failed_) return;
    if (guardsItself || (!from.isNull && from.nulls.empty())) {
        to.value += from.value;
        to.addNulls(from);
    } else if (from.isNull) {
        to.value += otherwise == Default::no ? u"false" : u"null";
        to.isNull |= otherwise == Default::null;
    } else {
        const std::u16string name = NewTempName(otherwise == Default::no ? u"bool_temp" : u"temp");
        line(u"var " + name + u";");
        chooseValue(name, otherwise, from);
        to.value += name;
        if (otherwise == Default::null) to.addNull(name);
    }
}

void CvxJSExprTranslator::chooseValue(std::u16string_view variable, Default otherwise, const Script& from) {
    const std::u16string name(variable);
    line(u"if (" + from.nulls + u")");
    ++indent_;
    line(name + (otherwise == Default::no ? u" = false;" : u" = null;"));
    --indent_;
    line(u"else");
    ++indent_;
    line(name + u" = " + from.value + u";");
    --indent_;
}

// Statements

std::u16string CvxJSExprTranslator::NewTempName(std::u16string_view prefix) {
    char digits[16];
    const char* const end = std::to_chars(digits, digits + sizeof digits, tempCounter_++, 16).ptr;
    std::u16string name(prefix);
    for (const char* c = digits; c != end; ++c) name += upperCase(static_cast<char16_t>(*c));
    return name;
}

void CvxJSExprTranslator::RequireSection(std::u16string_view name) { sections_->push_back(name); }

void CvxJSExprTranslator::line(std::u16string_view statement) {
    if (failed_) return;
    statements_.append(static_cast<std::size_t>(indent_) * 4, u' ');
    (statements_ += statement) += u"\r\n";
}
