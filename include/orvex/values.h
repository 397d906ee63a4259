/* Dates, times and decimals as they pass between a program and the engine. */
#ifndef ORVEX_VALUES_H
#define ORVEX_VALUES_H

#include <stdint.h>

/* A date, a time of day, or both. Without a date `year` is ORVEX_NO_DATE, without a time `hour` is ORVEX_NO_TIME. */
typedef struct VX_DATETIME {
    uint32_t microsecond;
    int16_t year;    /* counted from 1900 */
    uint8_t month;   /* 0 to 11 */
    uint8_t day;     /* 1 to 31 */
    uint8_t hour;    /* 0 to 23 */
    uint8_t minute;
    uint8_t second;
    uint8_t reserved;
} VX_DATETIME;

#define ORVEX_NO_DATE ((int16_t)0x8001)
#define ORVEX_NO_TIME ((uint8_t)0xFF)

/* An exact number of up to 31 digits, 18 of them behind the point: digits * 10^-scale. Made and read by the functions
   of the engine only.

   word[0] to word[5] and the low byte of word[6] hold the digits as one whole number, lowest word first. The high byte
   of word[6] holds the scale, and 0x80 for a number below zero. word[7] is always 0. */
typedef struct VX_DECIMAL {
    uint16_t word[8];
} VX_DECIMAL;

#endif
