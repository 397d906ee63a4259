/* Documents and drawings: what lies in the columns that tableblob and inkpic objects show.
 *
 * An item holds the document's own bytes, as its program writes the file. They come with the row and go back with it.
 * Rows, columns and buffers are named as in orvex/items.h; so are the answers. */
#ifndef ORVEX_DOCUMENTS_H
#define ORVEX_DOCUMENTS_H

#include "orvex/export.h"
#include "orvex/types.h"

/* The bytes of an item. At most `size` are written; the answer is how many there are. -6 when there is no document. */
ORVEX_API int vxGetItemBytes(VX_HANDLE report, int row, int column, void* bytes, int size, int buffer);
/* Another document in a row that is shown; a null pointer takes it away. */
ORVEX_API int vxSetItemBytes(VX_HANDLE report, int row, int column, const void* bytes, int size);

#endif
