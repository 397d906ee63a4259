/* What a sheet tells the pages in it, by message VX_PAGE_NOTICE with one of these in `value`. */
#ifndef ORVEX_PAGES_H
#define ORVEX_PAGES_H

enum {
    VX_PAGE_NOTICE = 78,
    VX_PAGE_SHOWN = -200,
    VX_PAGE_LEFT = -201,
    VX_PAGE_APPLIED = -202,
    VX_PAGE_HELP = -205
};

#endif
