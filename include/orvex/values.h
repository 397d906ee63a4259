/**
 * @file
 * Dates, times and decimals, as your program exchanges them with the library.
 */
#ifndef ORVEX_VALUES_H
#define ORVEX_VALUES_H

#include <stdint.h>

/**
 * A date, a time of day, or both. Years count from 1900, and months from 0.
 *
 *     VX_DATETIME date = {.year = 125, .month = 1, .day = 28, .hour = ORVEX_NO_TIME}; // February 28th, 2025
 *     VX_DATETIME time = {.year = ORVEX_NO_DATE, .hour = 13, .minute = 5};            // five past one
 */
typedef struct VX_DATETIME {
    uint32_t microsecond; /**< 0 to 999999 */
    int16_t year;         /**< counted from 1900; ORVEX_NO_DATE if there is no date */
    uint8_t month;        /**< 0 to 11 */
    uint8_t day;          /**< 1 to 31 */
    uint8_t hour;         /**< 0 to 23; ORVEX_NO_TIME if there is no time */
    uint8_t minute;       /**< 0 to 59 */
    uint8_t second;       /**< 0 to 59 */
    uint8_t reserved;
} VX_DATETIME;

/** The year of a VX_DATETIME that has no date. */
#define ORVEX_NO_DATE ((int16_t)0x8001)
/** The hour of a VX_DATETIME that has no time. */
#define ORVEX_NO_TIME ((uint8_t)0xFF)

/**
 * An exact number with up to 31 digits, up to 18 of them after the decimal point.
 *
 * To convert it, use `TextToDecimal` and `DecimalToText` of orvex/services.h:
 *
 *     VX_SERVICES *services = CreateExternalFunctions();
 *     VX_DECIMAL price;
 *     services->table->TextToDecimal(services, u"4.35", &price, 0);
 *     vxSetItemDecimal(report, row, column, &price); // orvex/items.h
 *     services->table->Release(services);
 */
typedef struct VX_DECIMAL {
    /**
     * word[0] to word[5] and the low byte of word[6] contain all digits as one whole number, beginning with the lowest
     * bits. The high byte of word[6] is the number of digits after the decimal point, plus 0x80 if the number is
     * negative. word[7] is 0.
     */
    uint16_t word[8];
} VX_DECIMAL;

#endif
