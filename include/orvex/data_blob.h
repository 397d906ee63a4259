/* Data blobs: values one behind the other as bytes, the highest byte of each number first, so that every machine reads
 * them alike.
 *
 * Ten bytes at the beginning say what it is. Values are put where the last one ended; a cursor reads them in the same
 * order. What a cursor reads stays as it was when the cursor was made, whatever is put into the blob later. */
#ifndef ORVEX_DATA_BLOB_H
#define ORVEX_DATA_BLOB_H

#include "orvex/export.h"
#include "orvex/storage.h"
#include "orvex/values.h"

#define VX_BLOB_E_END 0x80042801u      /* there is not so much left; the cursor stays where it is */
#define VX_BLOB_E_NOT_WIDE 0x80042802u /* texts in there have no 16 bits a character */
#define VX_BLOB_E_DAMAGED 0x80004005u  /* there is no such value */
#define VX_BLOB_E_NO_INTERFACE 0x80004002u

typedef struct VX_IMI_BLOB VX_IMI_BLOB;
typedef struct VX_IMI_BLOB_ITER VX_IMI_BLOB_ITER;

typedef struct VX_IMI_BLOB_TABLE {
    uint32_t (*QueryInterface)(VX_IMI_BLOB *blob, const VX_GUID *id, void **object);
    uint32_t (*AddRef)(VX_IMI_BLOB *blob);
    uint32_t (*Release)(VX_IMI_BLOB *blob);
    uint32_t (*Length)(VX_IMI_BLOB *blob);
    VX_IMI_BLOB_ITER *(*ReadAll)(VX_IMI_BLOB *blob); /* from the first byte on; give it back with Release */
    void (*Reset)(VX_IMI_BLOB *blob, uint32_t room); /* the next value is the first one; so many bytes will come */
    void (*Rewind)(VX_IMI_BLOB *blob);
    void (*SetRaw)(VX_IMI_BLOB *blob); /* to put in a whole blob that came from elsewhere, with its beginning */
    int (*IsRaw)(VX_IMI_BLOB *blob);
    void *(*Room)(VX_IMI_BLOB *blob, uint32_t size); /* for bytes behind the last value, until something else is put there */
    uint32_t (*Advance)(VX_IMI_BLOB *blob, uint32_t size); /* so many were written */
    VX_IMI_BLOB_ITER *(*ReadValues)(VX_IMI_BLOB *blob);
    int (*IsWide)(VX_IMI_BLOB *blob);
} VX_IMI_BLOB_TABLE;
struct VX_IMI_BLOB {
    const VX_IMI_BLOB_TABLE *table;
};

/* Texts and bytes that are read live as long as the cursor. */
typedef struct VX_IMI_BLOB_ITER_TABLE {
    uint32_t (*QueryInterface)(VX_IMI_BLOB_ITER *cursor, const VX_GUID *id, void **object);
    uint32_t (*AddRef)(VX_IMI_BLOB_ITER *cursor);
    uint32_t (*Release)(VX_IMI_BLOB_ITER *cursor);
    uint32_t (*Length)(VX_IMI_BLOB_ITER *cursor);
    uint32_t (*Rewind)(VX_IMI_BLOB_ITER *cursor); /* to the first value */
    const void *(*Place)(VX_IMI_BLOB_ITER *cursor);
    uint32_t (*Skip)(VX_IMI_BLOB_ITER *cursor, uint32_t size);
    uint32_t (*Seek)(VX_IMI_BLOB_ITER *cursor, uint32_t position);
    uint32_t (*Position)(VX_IMI_BLOB_ITER *cursor);
    uint32_t (*GetCharacter)(VX_IMI_BLOB_ITER *cursor, char16_t *value);
    uint32_t (*GetString)(VX_IMI_BLOB_ITER *cursor, const char16_t **value); /* null when none was put */
    uint32_t (*GetByte)(VX_IMI_BLOB_ITER *cursor, uint8_t *value);
    uint32_t (*GetBool)(VX_IMI_BLOB_ITER *cursor, int *value);
    uint32_t (*GetShort)(VX_IMI_BLOB_ITER *cursor, uint16_t *value);
    uint32_t (*GetLong)(VX_IMI_BLOB_ITER *cursor, uint32_t *value);
    uint32_t (*GetNumber)(VX_IMI_BLOB_ITER *cursor, double *value);
    uint32_t (*GetDecimal)(VX_IMI_BLOB_ITER *cursor, VX_DECIMAL *value);
    uint32_t (*GetBlock)(VX_IMI_BLOB_ITER *cursor, const void **bytes, uint32_t *size);
    uint32_t (*GetBytes)(VX_IMI_BLOB_ITER *cursor, const void **bytes, uint32_t size);
    uint32_t (*GetDateTime)(VX_IMI_BLOB_ITER *cursor, VX_DATETIME *value);
} VX_IMI_BLOB_ITER_TABLE;
struct VX_IMI_BLOB_ITER {
    const VX_IMI_BLOB_ITER_TABLE *table;
};

/* With one reference; null when there is no memory. */
ORVEX_API VX_IMI_BLOB *vxNewDataBlob(void);

/* Each answers where the next value goes; 0: this is no blob that vxNewDataBlob made. */
ORVEX_API uint32_t vxBlobPutByte(VX_IMI_BLOB *blob, uint8_t value);
ORVEX_API uint32_t vxBlobPutBool(VX_IMI_BLOB *blob, int value);
ORVEX_API uint32_t vxBlobPutShort(VX_IMI_BLOB *blob, uint16_t value);
ORVEX_API uint32_t vxBlobPutLong(VX_IMI_BLOB *blob, uint32_t value);
ORVEX_API uint32_t vxBlobPutNumber(VX_IMI_BLOB *blob, double value);
ORVEX_API uint32_t vxBlobPutString(VX_IMI_BLOB *blob, const char16_t *value); /* or null */
ORVEX_API uint32_t vxBlobPutDecimal(VX_IMI_BLOB *blob, const VX_DECIMAL *value);
ORVEX_API uint32_t vxBlobPutDateTime(VX_IMI_BLOB *blob, const VX_DATETIME *value);
ORVEX_API uint32_t vxBlobPutBlock(VX_IMI_BLOB *blob, const void *bytes, uint32_t size); /* which is put before them */
ORVEX_API uint32_t vxBlobPutBytes(VX_IMI_BLOB *blob, const void *bytes, uint32_t size);

#endif
