#include "engine/web/script/forms.h"

#include "engine/expr/node.h"

#include <algorithm>
#include <iterator>

namespace {

using K = ExprKind;
using Sections = std::array<std::u16string_view, 3>;

constexpr Sections dates = {u"DatetimeManagement"};
constexpr Sections numbers = {u"NumberManagement"};
constexpr Sections compareTimes = {u"DatetimeManagement", u"VX_TimeCompare"};
constexpr Sections compareDates = {u"DatetimeManagement", u"VX_DatetimeCompare"};

constexpr ScriptForm forms[] = {
    // Comparisons
    {K::numberLess, u"(VX_CompareAmounts(%k,%k,0) < 0)"},
    {K::numberLessEqual, u"(VX_CompareAmounts(%k,%k) <= 0)"},
    {K::numberNotEqual, u"(VX_CompareAmounts(%k,%k,0) != 0)"},
    {K::numberEqual, u"(VX_CompareAmounts(%k,%k) == 0)"},
    {K::numberGreater, u"(VX_CompareAmounts(%k,%k,0) > 0)"},
    {K::numberGreaterEqual, u"(VX_CompareAmounts(%k,%k) >= 0)"},
    {K::textLess, u"(VX_TextCompare(%s,%s) < 0)", {u"VX_RightTrim"}},
    {K::textLessEqual, u"(VX_TextCompare(%s,%s) <= 0)", {u"VX_RightTrim"}},
    {K::textNotEqual, u"(VX_TextCompare(%s,%s) != 0)", {u"VX_RightTrim"}},
    {K::textEqual, u"(VX_TextCompare(%s,%s) == 0)", {u"VX_RightTrim"}},
    {K::textGreater, u"(VX_TextCompare(%s,%s) > 0)", {u"VX_RightTrim"}},
    {K::textGreaterEqual, u"(VX_TextCompare(%s,%s) >= 0)", {u"VX_RightTrim"}},
    {K::timeLess, u"(VX_TimeCompare(%d,%d) < 0)", compareTimes},
    {K::timeLessEqual, u"(VX_TimeCompare(%d,%d) <= 0)", compareTimes},
    {K::timeNotEqual, u"(VX_TimeCompare(%d,%d) != 0)", compareTimes},
    {K::timeEqual, u"(VX_TimeCompare(%d,%d) == 0)", compareTimes},
    {K::timeGreater, u"(VX_TimeCompare(%d,%d) > 0)", compareTimes},
    {K::timeGreaterEqual, u"(VX_TimeCompare(%d,%d) >= 0)", compareTimes},
    {K::dateLess, u"(VX_DatetimeCompare(%d,%d) < 0)", compareDates},
    {K::dateLessEqual, u"(VX_DatetimeCompare(%d,%d) <= 0)", compareDates},
    {K::dateNotEqual, u"(VX_DatetimeCompare(%d,%d) != 0)", compareDates},
    {K::dateEqual, u"(VX_DatetimeCompare(%d,%d) == 0)", compareDates},
    {K::dateGreater, u"(VX_DatetimeCompare(%d,%d) > 0)", compareDates},
    {K::dateGreaterEqual, u"(VX_DatetimeCompare(%d,%d) >= 0)", compareDates},
    // Values from the database may be padded with spaces.
    {K::columnIsText, u"(VX_RightTrim(%s) == VX_RightTrim(%s))", {u"VX_RightTrim"}},
    {K::betweenNumbers, u"VX_BetweenByFunc(%k,%k,%k, VX_CompareAmounts)", {u"VX_BetweenByFunc"}},
    {K::betweenTexts, u"VX_Between(%s,%s,%s)", {u"VX_Between"}},
    {K::betweenDates,
     u"VX_BetweenByFunc(%d,%d,%d, VX_DatetimeCompare)",
     {u"DatetimeManagement", u"VX_BetweenByFunc", u"VX_DatetimeCompare"}},
    {K::betweenTimes,
     u"VX_BetweenByFunc(%d,%d,%d, VX_TimeCompare)",
     {u"DatetimeManagement", u"VX_BetweenByFunc", u"VX_TimeCompare"}},
    {K::like, u"VX_ConvertLike(%1s%[,%s%]).test(%0s)", {u"VX_ConvertLike"}, ScriptForm::javaScript40},
    {K::match, u"(new RegExp(VX_MatchPattern(%1s))).test(%0s)", {}, ScriptForm::javaScript40},

    // Tests
    {K::isNumber, u"VX_IsNumber(%s)"},
    {K::isTime, u"VX_IsTime(%s)", dates},
    {K::isDate, u"VX_IsDate(%s)", dates},
    {K::isSelected, u"false"},
    {K::isRowModified, u"exprCtx.vx.isRowModified(exprCtx%[, %n%])"},
    {K::isRowNew, u"exprCtx.vx.isRowNew(exprCtx%[, %n%])"},

    // Numbers
    {K::negative, u"(-%n)"},
    {K::multiply, u"(%n * %n)"},
    {K::subtract, u"VX_Sum(%n, 0 - %n)"},
    {K::divide, u"VX_RealNumber(%n / %n)", {}, ScriptForm::variable},
    {K::power, u"VX_Power(%n, %n)", {u"VX_Power"}, ScriptForm::variable},
    {K::mod, u"VX_Mod(%n, %n)"},
    {K::abs, u"Math.abs(%n)"},
    {K::ceiling, u"VX_Ceiling(%n)"},
    {K::floor, u"VX_Floor(%n)"},
    {K::cos, u"Math.cos(%n)"},
    {K::sin, u"Math.sin(%n)"},
    {K::tan, u"Math.tan(%n)"},
    {K::acos, u"Math.acos(%n)"},
    {K::asin, u"Math.asin(%n)"},
    {K::atan, u"Math.atan(%n)"},
    {K::exp, u"Math.exp(%n)"},
    {K::log, u"Math.log(%n)"},
    {K::sqrt, u"VX_RealNumber(Math.sqrt(%n))", {}, ScriptForm::variable},
    {K::logTen, u"VX_LogTen(%n)", {u"VX_LogTen"}},
    {K::pi, u"(Math.PI * %n)"},
    {K::rand, u"(Math.floor(Math.random() * %n) + 1)"},
    {K::round, u"VX_Round( %n, %n)"},
    {K::sign, u"VX_Sign(%n)", {u"VX_Sign"}},
    {K::truncate, u"VX_Truncate(%n, %n)"},
    {K::rgb, u"(%n+(256*%n)+(65536*%n))"},

    // Texts
    {K::asc, u"(%s.charCodeAt(0) || 0)", {}, ScriptForm::javaScript40},
    {K::ascA, u"(%s.charCodeAt(0) || 0)", {}, ScriptForm::javaScript40},
    {K::len, u"%s.length"},
    {K::lenA, u"%s.length"},
    {K::pos, u"VX_Pos(%s, %s%[, %n%])", {u"VX_Pos"}},
    {K::posA, u"VX_Pos(%s, %s%[, %n%])", {u"VX_Pos"}},
    {K::lastPos, u"VX_LastPos(%s, %s%[, %n%])", {u"VX_LastPos"}},
    // As in the engine, a text that does not begin with a number is 0.
    {K::toNumber, u"VX_LeadingNumber(%s)", numbers},
    {K::toReal, u"(VX_FloatParse(%s) || 0)", numbers},
    {K::toLong, u"VX_WholeNumber(%s, 2147483648)", numbers, ScriptForm::variable},
    {K::toInteger, u"VX_WholeNumber(%s, 32768)", numbers, ScriptForm::variable},
    {K::lower, u"VX_LettersOf(%s, 2)"},
    {K::upper, u"VX_LettersOf(%s, 1)"},
    {K::trim, u"VX_Trim( %s)"},
    {K::leftTrim, u"VX_LeftTrim(%s)", {u"VX_LeftTrim"}},
    {K::rightTrim, u"VX_RightTrim(%s)", {u"VX_RightTrim"}},
    {K::left, u"VX_WithoutHalves(%s.substring(0,%n))"},
    {K::leftA, u"VX_WithoutHalves(%s.substring(0,%n))"},
    {K::right, u"VX_Right(%s, %n)", {u"VX_Right"}},
    {K::rightA, u"VX_Right(%s, %n)", {u"VX_Right"}},
    {K::mid, u"VX_Mid(%s, %n%[, %n%])", {u"VX_Mid"}},
    {K::midA, u"VX_Mid(%s, %n%[, %n%])", {u"VX_Mid"}},
    {K::replace, u"VX_Replace(%s, %n, %n, %s)", {u"VX_Replace"}},
    {K::replaceA, u"VX_Replace(%s, %n, %n, %s)", {u"VX_Replace"}},
    {K::fill, u"VX_Fill(%s, %n)", {u"VX_Fill"}, ScriptForm::variable},
    {K::fillA, u"VX_Fill(%s, %n)", {u"VX_Fill"}, ScriptForm::variable},
    {K::space, u"VX_Space(%n)", {u"VX_Space"}, ScriptForm::variable},
    {K::wordCap, u"VX_WordCap(%s)", {u"VX_WordCap"}},
    {K::character, u"VX_Char(%n)", {}, ScriptForm::javaScript40},
    {K::characterA, u"VX_Char(%n & 255)", {}, ScriptForm::javaScript40},
    {K::bitmap, u"%s"},

    // Dates and times. The client library counts years from 1900 and months from 0.
    {K::day, u"%d.day", dates},
    {K::month, u"(%d.month + 1)", dates},
    {K::year, u"(%d.year + 1900)", dates},
    {K::hour, u"%d.hour", dates, ScriptForm::variable},
    {K::minute, u"%d.min", dates, ScriptForm::variable},
    {K::second, u"%d.sec", dates, ScriptForm::variable},
    {K::dayNumber, u"VX_DayNumber(%d)", {u"DatetimeManagement", u"VX_DayNumber"}},
    {K::dayName, u"VX_DayName(%d)", {u"DatetimeManagement", u"VX_DayName"}},
    {K::daysAfter, u"VX_DaysAfter(%d, %d)", {u"DatetimeManagement", u"VX_DaysAfter"}},
    {K::secondsAfter, u"VX_SecondsAfter(%d, %d)", {u"DatetimeManagement", u"VX_SecondsAfter"}},
    {K::textToDate, u"VX_DateParse(%s)", dates, ScriptForm::variable},
    {K::textToDatetime, u"VX_DatetimeParse(%s)", dates, ScriptForm::variable},
    {K::textToTime, u"VX_TimeParse(%s)", dates, ScriptForm::variable},
    {K::datePart, u"VX_DatetimeToDate(%d)", {u"DatetimeManagement", u"VX_DatetimeToDate"}},
    {K::timePart, u"VX_DatetimeToTime(%d)", {u"DatetimeManagement", u"VX_DatetimeToTime"}},
    {K::makeDate, u"VX_RealDate(new VX_DateClass(%n - 1900, %n - 1, %n))", dates, ScriptForm::variable},
    {K::makeDatetime, u"(new VX_DatetimeClass2(%d%[,%d%]))", dates},
    {K::today, u"VX_Today()", dates},
    {K::now, u"VX_Now()", dates},
    {K::relativeDate, u"VX_RelativeDate(%d, %n)", {u"DatetimeManagement", u"VX_RelativeDate"}, ScriptForm::variable},
    {K::relativeTime, u"VX_RelativeTime(%d, %n)", {u"DatetimeManagement", u"VX_RelativeTime"}, ScriptForm::variable},

    // The report
    {K::currentRow, u"(exprCtx.row + 1)"},
    {K::rowCount, u"exprCtx.vx.rowCount"},
    {K::rowHeight, u"exprCtx.vx.rowHeight"},
    {K::page, u"exprCtx.vx.currPage"},
    {K::pageCount, u"exprCtx.vx.pageCount"},
    {K::pageAcross, u"1"},
    {K::pageCountAcross, u"1"},
    {K::getText, u"exprCtx.currentText"},
};

constexpr auto byKind = [] {
    std::array<const ScriptForm*, exprKindCount> found{};
    for (const ScriptForm& form : forms) found[static_cast<std::size_t>(form.kind)] = &form;
    return found;
}();

}  // namespace

const ScriptForm* scriptFormOf(ExprKind kind) { return byKind[static_cast<std::size_t>(kind)]; }

bool isKnownToEngineOnly(ExprKind kind) {
    constexpr ExprForm engineForms[] = {ExprForm::aggregate, ExprForm::ordered, ExprForm::argument, ExprForm::call,
                                        ExprForm::choice};
    return std::ranges::find(engineForms, formOf(kind)) != std::end(engineForms) || kind == K::describe ||
           kind == K::lookupDisplay;
}
