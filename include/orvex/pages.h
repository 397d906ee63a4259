/**
 * @file
 * Messages for pages of the library in a window of your program, such as those of orvex/criteria.h and
 * orvex/graph_dialogs.h.
 */
#ifndef ORVEX_PAGES_H
#define ORVEX_PAGES_H

/**
 * What your window sends to its pages: the message VX_PAGE_NOTICE, with one of these codes in `value`.
 *
 *     if (vxSend(page, VX_PAGE_NOTICE, 0, VX_PAGE_LEFT) != 0) return; // an entry is not valid, so the user has to stay
 */
enum {
    VX_PAGE_NOTICE = 78,
    VX_PAGE_SHOWN = -200,   /**< The page is shown now. */
    VX_PAGE_LEFT = -201,    /**< The user wants to go to another page. The page returns 1 if an entry is not valid. */
    VX_PAGE_APPLIED = -202, /**< The changes of the user take effect. The page returns 1 if an entry is not valid. */
    VX_PAGE_HELP = -205     /**< The user wants help about the page. */
};

#endif
