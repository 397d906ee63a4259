/* Query mode: people type conditions into the cells of a report, and the next retrieve brings the rows that meet them.
 *
 * orvex.querymode=yes and =no of vxModify enter and leave it; orvex.querysort and orvex.queryclear belong to it. Until it is
 * left, buttons for new rows add conditions, and the one that saves does nothing. A program leaves it at
 * VX_EVENT_BUTTON_CLICKING, or its people lose what they type. */
#ifndef ORVEX_CRITERIA_H
#define ORVEX_CRITERIA_H

#include "orvex/export.h"
#include "orvex/pages.h"
#include "orvex/types.h"

/* 1 when the select of a report takes conditions, 0 when not, -5 without a report. */
ORVEX_API int vxCanChangeQryMode(VX_HANDLE report);

/* Asks a person for conditions in a grid. The answer is the select with them; with `wantsCriteria` it is the conditions
 * themselves, as columns with TABs and rows with line ends between them, and the grid begins with `criteria` and shows all
 * columns, not only those that the definition marks. Null when he cancelled or cannot be asked. To be given back with
 * vxStgFree. */
ORVEX_API const char16_t *vxQryDialog(VX_HANDLE report, const char16_t *select, int wantsCriteria, const char16_t *criteria);

/* The conditions that were typed last in such a grid; null for none. To be given back with vxStgFree. */
ORVEX_API const char16_t *vxInvokeCriteriaUpdate(VX_HANDLE report);

/* The same grid as a page of a program's own window. */
typedef struct VX_CRITERIA_PAGE {
    VX_HANDLE report; /* whose conditions are asked for */
    /* What may stand behind a colon, as in "= :customer"; null behind the last name. With names the page shows all columns and
     * begins with `criteria`, unless that is null. */
    const char16_t *const *names;
    const char16_t *criteria;
    void (*apply)(struct VX_CRITERIA_PAGE *page); /* called when the page is applied with changes; may be null */
    int startsAgain;                              /* makes the grid again when the page is shown next */
    int onlyWhenChanged;                          /* a page without changes is left unread */
    int isChanged;                                /* set and cleared by the page */
} VX_CRITERIA_PAGE;

/* Messages for the page, beside those that its window gets: the first one, with the page in `value`, which lives as long as
 * the window, and what happens to the page, by its code in `value`. */
enum { VX_PAGE_BEGINS = 272, VX_PAGE_TELLS = VX_PAGE_NOTICE };

/* The procedure of the page's window hands all its messages to this one. The answer is 1 to VX_PAGE_LEFT and VX_PAGE_APPLIED
 * when something has to be mended before, which the person was told; vxInvokeCriteriaUpdate has the conditions after them.
 * Enter sends VX_COMMAND 1 to the window around the page, or to the page's own. */
ORVEX_API intptr_t VX_RQXcritDlgProc(VX_HANDLE page, unsigned message, uintptr_t word, intptr_t value);

/* What the open dialog answers to a message; 0 for any other window. */
ORVEX_API intptr_t vxQryDlgProc(VX_HANDLE dialog, unsigned message, uintptr_t word, intptr_t value);

#endif
