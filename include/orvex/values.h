/* Dates, times and decimals as they pass between a program and the engine. */
#ifndef ORVEX_VALUES_H
#define ORVEX_VALUES_H

#include <stdint.h>

/* A date, a time of day, or both. Without a date `year` is ORVEX_NO_DATE, without a time `hour` is ORVEX_NO_TIME. */
typedef struct VX_DATETIME {
    uint32_t microsecond;
    int16_t year;  /* counted from 1900 */
    uint8_t month; /* 0 to 11 */
    uint8_t day;   /* 1 to 31 */
    uint8_t hour;  /* 0 to 23 */
    uint8_t minute;
    uint8_t second;
    uint8_t reserved;
} VX_DATETIME;

#define ORVEX_NO_DATE ((int16_t)0x8001)
#define ORVEX_NO_TIME ((uint8_t)0xFF)

/* An exact number: digits * 10^-scale. Made and read by the functions of the engine only. */
typedef struct VX_DECIMAL {
    uint16_t word[8]; /* the last one is always 0 */
} VX_DECIMAL;

#endif
