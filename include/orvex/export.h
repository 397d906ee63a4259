/**
 * @file
 * ORVEX_API, which begins the declaration of each exported function.
 */
#ifndef ORVEX_EXPORT_H
#define ORVEX_EXPORT_H

#ifdef __cplusplus
#define ORVEX_API extern "C" __attribute__((visibility("default")))
#else
#define ORVEX_API extern
#endif

#endif
