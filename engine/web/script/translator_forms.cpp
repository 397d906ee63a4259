// Translates the different kinds of expressions into JavaScript. For most kinds, forms.cpp has a pattern with
// placeholders for the operands. Others need C++ code of their own, and some have no translation.
#include "engine/web/script/forms.h"
#include "engine/web/script/script_text.h"
#include "engine/web/script/translator.h"
#include "platform/text/unicode.h"

#include <algorithm>

using namespace std::string_view_literals;

namespace {

using K = ExprKind;

// Returns true for columns, computed fields and factorials. Their translation is a JavaScript variable that is null if
// the value is null, so Combine() can use it as it is.
bool guardsItself(const VX_EXPR_NODE* node) {
    return node &&
           (formOf(node->kind) == ExprForm::column || formOf(node->kind) == ExprForm::field || node->kind == K::fact);
}

void appendNumbers(std::u16string& to, std::initializer_list<std::int64_t> numbers) {
    bool isFirst = true;
    for (const std::int64_t number : numbers) {
        if (!std::exchange(isFirst, false)) to += u", ";
        appendNumber(to, number);
    }
}

}  // namespace

// Kinds of expressions whose JavaScript is in forms.cpp

bool CvxJSExprTranslator::writeFormOf(const VX_EXPR_NODE& node, Script& to) {
    const ScriptForm* form = scriptFormOf(node.kind);
    if (!form) return false;
    if (form->need == ScriptForm::javaScript40 && !javaScript40_) failed_ = true;
    for (const std::u16string_view section : form->sections)
        if (!section.empty()) RequireSection(section);
    if (form->need != ScriptForm::variable) {
        writeForm(node, form->text, to);
        return true;
    }
    Script value;
    writeForm(node, form->text, value);
    keepInVariable(std::move(value), to);
    return true;
}

// Stores a value that may be null in a JavaScript variable. The translation can then test the variable for null before
// it uses the value.
void CvxJSExprTranslator::keepInVariable(Script value, Script& to) {
    const std::u16string name = NewTempName(u"temp");
    if (value.isNull) value = {.value = u"null"};
    line(u"var " + name + (value.nulls.empty() ? u" = " + value.value + u";" : u";"));
    if (!value.nulls.empty()) chooseValue(name, Default::null, value);
    to.value += name;
    to.addNull(name);
}

// Writes a number as text, without the inexact last digits of binary numbers. The text is null if the value is not a
// number.
void CvxJSExprTranslator::writeNumberAsText(Node number, Script& to) {
    Script text{.value = u"VX_NumberText("};
    TranslateNumber(number, text);
    text.value += u')';
    keepInVariable(std::move(text), to);
}

void CvxJSExprTranslator::writeForm(const VX_EXPR_NODE& node, std::u16string_view form, Script& to) {
    std::size_t operand = 0;
    while (!form.empty() && !failed_) {
        const std::size_t plain = std::min(form.find(u'%'), form.size());
        to.value += form.substr(0, plain);
        form.remove_prefix(std::min(plain + 1, form.size()));
        if (form.empty()) return;
        if (isDigit(form[0])) {
            operand = form[0] - u'0';
            form.remove_prefix(1);
        }
        const char16_t place = form[0];
        form.remove_prefix(1);
        switch (place) {
            case u'n':
                TranslateNumber(node.operand(operand++), to);
                break;
            case u'k':
                translateCompared(node.operand(operand++), to);
                break;
            case u's':
                TranslateString(node.operand(operand++), to);
                break;
            case u'd':
                TranslateDateTime(node.operand(operand++), to);
                break;
            case u'b':
                TranslateBoolean(node.operand(operand++), to);
                break;
            case u'[':
                if (!node.operand(operand)) form.remove_prefix(form.find(u"%]") + 2);
                break;
            case u']':
                break;
            default:
                to.value += place;
        }
    }
}

// Kinds of expressions that need code of their own

// Writes all operands within one pair of parentheses. With a pair for each of them, a long chain would have more nested
// parentheses than browsers allow.
void CvxJSExprTranslator::writeChain(const VX_EXPR_NODE& node, std::u16string_view sign, Translation operand,
                                     Script& to) {
    to.value += u'(';
    for (std::size_t i = 0; i < node.operands.size() && !failed_; ++i) {
        if (i > 0) to.value += sign;
        (this->*operand)(node.operand(i), to);
    }
    to.value += u')';
}

void CvxJSExprTranslator::writeColumn(const VX_EXPR_NODE& node, Script& to) {
    const std::u16string name = NewTempName(u"temp");
    std::u16string place;
    if (node.rowOffset == 0) {
        place = u"exprCtx.vx.rows[exprCtx.row]";
    } else {
        place = u"exprCtx.vx.rowAt(exprCtx.row";  // there may be no such row
        if (node.rowOffset > 0) place += u'+';
        appendNumber(place, node.rowOffset);
        place += u')';
    }
    place += node.original ? u"[0].original[" : u"[";
    appendNumber(place, node.column);
    line(u"var " + name + u" = " + place + u"];");
    to.value += name;
    to.addNull(name);
}

void CvxJSExprTranslator::writeField(const VX_EXPR_NODE& node, Script& to) {
    const std::u16string name = NewTempName(u"temp");
    if (node.text.empty()) return writeLiteral({}, to);
    fields_.push_back(node.text);
    line(u"var " + name + u" = exprCtx.vx.gobs" + scriptMember(node.text) + u".compute(exprCtx);");
    to.value += name;
    to.addNull(name);
}

void CvxJSExprTranslator::writeConditional(const VX_EXPR_NODE& node, Translation branch, Script& to) {
    const std::u16string name = NewTempName(u"cond_temp");
    Script condition, branches;
    TranslateBoolean(node.operand(0), condition);  // a null is false
    line(u"var " + name + u";");
    line(u"if (" + condition.value + u")");
    writeBranch(node.operand(1), branch, name, branches);
    line(u"else");
    writeBranch(node.operand(2), branch, name, branches);
    to.value += name;
    if (branches.isNull || !branches.nulls.empty()) to.addNull(name);
}

void CvxJSExprTranslator::writeBranch(Node node, Translation branch, std::u16string_view variable, Script& nulls) {
    ++indent_;
    line(u"{");
    Script value, safe;
    (this->*branch)(node, value);
    Combine(Default::null, guardsItself(node), value, safe);
    line(std::u16string(variable) + u" = " + safe.value + u";");
    line(u"}");
    --indent_;
    nulls.addNulls(safe);
}

void CvxJSExprTranslator::writeFactorial(const VX_EXPR_NODE& node, Script& to) {
    const std::u16string name = NewTempName(u"temp");
    Script operand, safe;
    TranslateNumber(node.operand(0), operand);
    Combine(Default::null, guardsItself(node.operand(0)), operand, safe);
    RequireSection(u"VX_Fact");
    line(u"var " + name + u" = VX_Fact(" + safe.value + u");");
    to.value += name;
    to.addNull(name);
}

void CvxJSExprTranslator::writeList(const VX_EXPR_NODE& node, Script& to) {
    const std::u16string_view compare = node.kind == K::inDates     ? u"VX_DatetimeCompare"sv
                                        : node.kind == K::inTimes   ? u"VX_TimeCompare"sv
                                        : node.kind == K::inNumbers ? u"VX_CompareAmounts"sv
                                                                    : u""sv;
    if (node.kind == K::inDates || node.kind == K::inTimes) {
        RequireSection(u"DatetimeManagement");
        RequireSection(compare);
    }
    const std::u16string_view function = compare.empty() ? u"VX_In"sv : u"VX_InByFunc"sv;
    RequireSection(function);
    (to.value += function) += u'(';
    const Translation operand =
        node.kind == K::inNumbers ? &CvxJSExprTranslator::translateCompared : &CvxJSExprTranslator::TranslateByType;
    (this->*operand)(node.operand(0), to);
    if (!compare.empty()) (to.value += u", ") += compare;
    for (std::size_t i = 1; i < node.operands.size(); ++i) {
        to.value += u',';
        Script item;
        (this->*operand)(node.operand(i), item);
        Combine(Default::null, guardsItself(node.operand(i)), item, to);
    }
    to.value += u')';
}

void CvxJSExprTranslator::writeNullTest(const VX_EXPR_NODE& node, Script& to) {
    Script operand;
    TranslateByType(node.operand(0), operand);
    if (operand.isNull)
        to.value += u"true";
    else if (operand.nulls.empty())
        to.value += u"false";
    else
        to.value += u'(' + operand.nulls + u')';
}

// Translates the function STRING. If there is a format, the JavaScript function also gets nulls, because the format
// decides how they are shown.
void CvxJSExprTranslator::writeFormatted(const VX_EXPR_NODE& node, Script& to) {
    const bool isNumber = node.kind == K::numberToText, isText = node.kind == K::textToText;
    const Node value = node.operand(0), format = node.operand(1);
    if (!isNumber && !isText) RequireSection(u"DatetimeManagement");
    if (!format) {
        if (isText) failed_ = true;
        if (isNumber) return writeNumberAsText(value, to);
        TranslateByType(value, to);
        to.value += u".toString()";
        return;
    }
    const std::u16string_view function = isNumber ? u"VX_FormatNumber" : isText ? u"VX_FormatString" : u"VX_FormatDate";
    RequireSection(function);
    Script formatted, safe;
    TranslateByType(value, formatted);
    Script text{.value = std::u16string(function) + u'('};
    TranslateString(format, text);
    text.value += u", ";
    Combine(Default::null, guardsItself(value), formatted, safe);
    text.value += isNumber ? u"VX_RealNumber(" + safe.value + u"))" : safe.value + u')';
    // VX_FormatDate() can return null, for example if there is no date. So its result needs a variable that can be
    // tested for null.
    if (!isNumber && !isText) return keepInVariable(std::move(text), to);
    to.value += text.value;
    to.addNulls(text);
}

void CvxJSExprTranslator::writeMoment(const VX_EXPR_NODE& node, Script& to) {
    RequireSection(u"DatetimeManagement");
    const VX_DATETIME& value = node.datetime;
    if (node.kind == K::dateLiteral) {
        to.value += u"(new VX_DateClass(";
        appendNumbers(to.value, {value.year, value.month, value.day});
    } else if (node.kind == K::timeLiteral) {
        to.value += u"(new VX_TimeClass(";
        appendNumbers(to.value, {value.hour, value.minute, value.second, value.microsecond});
    } else {
        to.value += u"(new VX_DatetimeClass(";
        appendNumbers(to.value,
                      {value.year, value.month, value.day, value.hour, value.minute, value.second, value.microsecond});
    }
    to.value += u"))";
}

void CvxJSExprTranslator::writeLiteral(const Text& text, Script& to) {
    if (text.given())
        to.value += u'"' + scriptText(text) + u'"';
    else
        to.value += u"null";
    to.isNull |= !text.given();
}
