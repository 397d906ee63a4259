// The kinds of nodes in an expression. Stored definitions contain the numbers.
//
// KIND(number, name, form, result): the form determines which members of the node are used, and how the node is stored.
// The result is the type of the value, or `none` if the type follows from the operands. The value of a numberField can
// also be boolean.
#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>

// clang-format off
#define ORVEX_EXPR_KINDS(KIND) \
    KIND(0, numberLess, two, boolean)                  KIND(1, numberLessEqual, two, boolean) \
    KIND(2, numberNotEqual, two, boolean)              KIND(3, numberEqual, two, boolean) \
    KIND(4, numberGreater, two, boolean)               KIND(5, numberGreaterEqual, two, boolean) \
    KIND(6, textLess, two, boolean)                    KIND(7, textLessEqual, two, boolean) \
    KIND(8, textNotEqual, two, boolean)                KIND(9, textEqual, two, boolean) \
    KIND(10, textGreater, two, boolean)                KIND(11, textGreaterEqual, two, boolean) \
    KIND(12, timeLess, two, boolean)                   KIND(13, timeLessEqual, two, boolean) \
    KIND(14, timeNotEqual, two, boolean)               KIND(15, timeEqual, two, boolean) \
    KIND(16, timeGreater, two, boolean)                KIND(17, timeGreaterEqual, two, boolean) \
    KIND(18, dateLess, two, boolean)                   KIND(19, dateLessEqual, two, boolean) \
    KIND(20, dateNotEqual, two, boolean)               KIND(21, dateEqual, two, boolean) \
    KIND(22, dateGreater, two, boolean)                KIND(23, dateGreaterEqual, two, boolean) \
    KIND(271, columnIsText, two, boolean)              /* text column = literal; see equalButForBlanks() */ \
    \
    KIND(24, numberColumn, column, number)             KIND(25, textColumn, column, text) \
    KIND(26, dateColumn, column, date)                 KIND(27, timeColumn, column, time) \
    KIND(28, datetimeColumn, column, date) \
    KIND(29, numberLiteral, number, number)            KIND(30, textLiteral, text, text) \
    KIND(31, dateLiteral, datetime, date)              KIND(32, timeLiteral, datetime, time) \
    KIND(33, datetimeLiteral, datetime, date) \
    KIND(204, numberField, field, number)              KIND(205, textField, field, text) \
    KIND(206, dateField, field, date)                  KIND(207, timeField, field, time) \
    KIND(239, numberArgument, argument, number)        KIND(240, textArgument, argument, text) \
    KIND(241, dateArgument, argument, date)            KIND(242, timeArgument, argument, time) \
    \
    KIND(44, logicalAnd, chain, boolean)               KIND(45, logicalOr, chain, boolean) \
    KIND(46, logicalNot, one, boolean) \
    KIND(47, negative, one, number)                    KIND(48, multiply, two, number) \
    KIND(49, add, chain, number)                       KIND(50, subtract, two, number) \
    KIND(51, divide, two, number)                      KIND(159, power, two, number) \
    KIND(94, concatenate, chain, text) \
    KIND(248, like, three, boolean)                    /* text, pattern, [escape] */ \
    KIND(249, inNumbers, in, boolean)                  KIND(251, inTexts, in, boolean) \
    KIND(252, inDates, in, boolean)                    KIND(253, inTimes, in, boolean) \
    KIND(254, betweenNumbers, three, boolean)          KIND(255, betweenTexts, three, boolean) \
    KIND(256, betweenDates, three, boolean)            KIND(257, betweenTimes, three, boolean) \
    \
    KIND(258, caseNumber, choice, number)              KIND(259, caseText, choice, text) \
    KIND(260, caseDate, choice, date)                  KIND(261, caseTime, choice, time) \
    KIND(250, whenItems, items, none)                  KIND(262, whenRange, two, none) \
    KIND(263, whenEqual, one, none)                    KIND(264, whenGreaterEqual, one, none) \
    KIND(265, whenGreater, one, none)                  KIND(266, whenLessEqual, one, none) \
    KIND(267, whenLess, one, none)                     KIND(268, whenNotEqual, one, none) \
    KIND(143, ifNumber, three, number)                 KIND(144, ifText, three, text) \
    KIND(145, ifPicture, three, picture)               KIND(202, ifDate, three, date) \
    KIND(203, ifTime, three, time) \
    \
    KIND(53, sum, aggregate, number)                   KIND(54, average, aggregate, number) \
    KIND(55, countNumbers, aggregate, number)          KIND(56, countTexts, aggregate, number) \
    KIND(57, countDates, aggregate, number)            KIND(58, countTimes, aggregate, number) \
    KIND(59, cumulativeSum, aggregate, number) \
    KIND(71, firstNumber, aggregate, number)           KIND(72, firstText, aggregate, text) \
    KIND(73, firstDate, aggregate, date)               KIND(74, firstTime, aggregate, time) \
    KIND(75, lastNumber, aggregate, number)            KIND(76, lastText, aggregate, text) \
    KIND(77, lastDate, aggregate, date)                KIND(78, lastTime, aggregate, time) \
    KIND(83, maxNumber, aggregate, number)             KIND(84, maxText, aggregate, text) \
    KIND(85, maxDate, aggregate, date)                 KIND(86, maxTime, aggregate, time) \
    KIND(87, minNumber, aggregate, number)             KIND(88, minText, aggregate, text) \
    KIND(89, minDate, aggregate, date)                 KIND(90, minTime, aggregate, time) \
    KIND(171, stdev, aggregate, number)                KIND(172, stdevp, aggregate, number) \
    KIND(173, var, aggregate, number)                  KIND(174, varp, aggregate, number) \
    KIND(217, median, aggregate, number)               KIND(218, mode, aggregate, number) \
    KIND(209, largeNumber, ordered, number)            KIND(210, largeText, ordered, text) \
    KIND(211, largeDate, ordered, date)                KIND(212, largeTime, ordered, time) \
    KIND(213, smallNumber, ordered, number)            KIND(214, smallText, ordered, text) \
    KIND(215, smallDate, ordered, date)                KIND(216, smallTime, ordered, time) \
    KIND(191, crosstabSum, crosstab, number)           KIND(228, crosstabSumOfKey, crosstabOfKey, number) \
    KIND(192, crosstabAvg, crosstab, number)           KIND(229, crosstabAvgOfKey, crosstabOfKey, number) \
    KIND(193, crosstabCount, crosstab, number)         KIND(230, crosstabCountOfKey, crosstabOfKey, number) \
    KIND(194, crosstabMin, crosstab, number)           KIND(231, crosstabMinOfKey, crosstabOfKey, number) \
    KIND(198, crosstabMax, crosstab, number)           KIND(235, crosstabMaxOfKey, crosstabOfKey, number) \
    \
    KIND(138, abs, one, number)                        KIND(108, ceiling, one, number) \
    KIND(112, floor, one, number)                      KIND(119, sign, one, number) \
    KIND(121, sqrt, one, number)                       KIND(110, exp, one, number) \
    KIND(113, log, one, number)                        KIND(114, logTen, one, number) \
    KIND(109, cos, one, number)                        KIND(120, sin, one, number) \
    KIND(122, tan, one, number)                        KIND(273, atan, one, number) \
    KIND(274, asin, one, number)                       KIND(275, acos, one, number) \
    KIND(116, pi, one, number)                         KIND(111, fact, one, number) \
    KIND(117, rand, one, number)                       KIND(115, mod, two, number) \
    KIND(118, round, two, number)                      KIND(123, truncate, two, number) \
    KIND(269, rgb, three, number) \
    \
    KIND(92, asc, one, number)                         KIND(298, ascA, one, number) \
    KIND(97, len, one, number)                         KIND(277, lenA, one, number) \
    KIND(101, pos, three, number)                      KIND(282, posA, three, number) \
    KIND(272, lastPos, three, number) \
    KIND(142, toNumber, one, number)                   KIND(164, toReal, one, number) \
    KIND(163, toLong, one, number)                     KIND(165, toInteger, one, number) \
    KIND(107, upper, one, text)                        KIND(98, lower, one, text) \
    KIND(188, wordCap, one, text)                      KIND(106, trim, one, text) \
    KIND(99, leftTrim, one, text)                      KIND(104, rightTrim, one, text) \
    KIND(96, left, two, text)                          KIND(279, leftA, two, text) \
    KIND(103, right, two, text)                        KIND(280, rightA, two, text) \
    KIND(100, mid, three, text)                        KIND(281, midA, three, text) \
    KIND(102, replace, four, text)                     KIND(283, replaceA, four, text) \
    KIND(95, fill, two, text)                          KIND(278, fillA, two, text) \
    KIND(93, character, one, text)                     KIND(297, characterA, one, text) \
    KIND(105, space, one, text)                        KIND(166, bitmap, one, picture) \
    KIND(139, numberToText, two, text)                 KIND(180, textToText, two, text) \
    KIND(140, dateToText, two, text)                   KIND(141, timeToText, two, text) \
    \
    KIND(130, today, none, date)                       KIND(134, now, none, time) \
    KIND(131, year, one, number)                       KIND(128, month, one, number) \
    KIND(124, day, one, number)                        KIND(125, dayNumber, one, number) \
    KIND(127, dayName, one, text)                      KIND(126, daysAfter, two, number) \
    KIND(132, hour, one, number)                       KIND(133, minute, one, number) \
    KIND(136, second, one, number)                     KIND(137, secondsAfter, two, number) \
    KIND(129, relativeDate, two, date)                 KIND(135, relativeTime, two, time) \
    KIND(160, textToDate, one, date)                   KIND(161, textToDatetime, one, date) \
    KIND(162, textToTime, one, time) \
    KIND(176, datePart, one, date)                     KIND(178, timePart, one, time) \
    KIND(177, makeDate, three, date)                   KIND(179, makeDatetime, two, date) \
    \
    KIND(146, match, two, boolean)                     KIND(149, isNumber, one, boolean) \
    KIND(154, isDate, one, boolean)                    KIND(150, isTime, one, boolean) \
    KIND(151, isNullNumber, one, boolean)              KIND(152, isNullText, one, boolean) \
    KIND(153, isNullDate, one, boolean) \
    KIND(156, isSelected, one, boolean)                KIND(245, isRowModified, one, boolean) \
    KIND(246, isRowNew, one, boolean) \
    \
    KIND(148, getRow, rowNumber, number)               KIND(270, currentRow, none, number) \
    KIND(190, rowCount, none, number)                  KIND(208, rowHeight, none, number) \
    KIND(168, page, none, number)                      KIND(276, pageAbs, none, number) \
    KIND(169, pageCount, none, number)                 KIND(243, pageAcross, none, number) \
    KIND(244, pageCountAcross, none, number) \
    KIND(147, getText, none, text)                     KIND(181, describe, one, text) \
    KIND(189, lookupDisplay, one, text)                KIND(157, profileString, four, text) \
    KIND(158, profileInt, four, number) \
    KIND(183, callText, call, text)                    KIND(184, callDate, call, date) \
    KIND(185, callNumber, call, number)                KIND(186, callBoolean, call, boolean) \
    KIND(187, callTime, call, time)
// clang-format on

enum class ExprKind : std::int16_t {
#define ORVEX_KIND(number, name, form, result) name = number,
    ORVEX_EXPR_KINDS(ORVEX_KIND)
#undef ORVEX_KIND
};

// The size of a table with an element for each kind. Some numbers are not used, so some elements stay empty.
#define ORVEX_KIND(number, name, form, result) std::size_t{number},
constexpr std::size_t exprKindCount = 1 + std::max({ORVEX_EXPR_KINDS(ORVEX_KIND)});
#undef ORVEX_KIND
