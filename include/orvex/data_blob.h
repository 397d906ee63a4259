/**
 * @file
 * Data blobs: numbers, dates and texts as a sequence of bytes that is the same on every machine.
 *
 * Write the values one after the other:
 *
 *     VX_IMI_BLOB *blob = vxNewDataBlob();
 *     vxBlobPutLong(blob, 7);
 *     vxBlobPutString(blob, u"Ann");
 *
 * Get the bytes, to store or send them:
 *
 *     VX_IMI_BLOB_ITER *whole = blob->table->ReadAll(blob);
 *     const void *bytes = whole->table->Place(whole);
 *     uint32_t size = whole->table->Length(whole);
 *     ...
 *     whole->table->Release(whole);
 *     blob->table->Release(blob);
 *
 * Make a blob of these bytes again, and read the values in the same order:
 *
 *     VX_IMI_BLOB *copy = vxNewDataBlob();
 *     copy->table->SetRaw(copy);
 *     vxBlobPutBytes(copy, bytes, size);
 *     VX_IMI_BLOB_ITER *values = copy->table->ReadValues(copy);
 *     uint32_t number;
 *     const char16_t *name;
 *     values->table->GetLong(values, &number);
 *     values->table->GetString(values, &name); // valid until you release `values`
 *
 * The first ten bytes identify the format, so the first value is at position 10. The highest byte of each number comes
 * first.
 */
#ifndef ORVEX_DATA_BLOB_H
#define ORVEX_DATA_BLOB_H

#include "orvex/export.h"
#include "orvex/storage.h"
#include "orvex/values.h"

/** There are not enough bytes left. The cursor stays where it is. */
#define VX_BLOB_E_END 0x80042801u
/** The texts of this blob are not UTF-16, so they cannot be read. */
#define VX_BLOB_E_NOT_WIDE 0x80042802u
/** The bytes are not a value of this type. */
#define VX_BLOB_E_DAMAGED 0x80004005u
/** QueryInterface() always returns this. */
#define VX_BLOB_E_NO_INTERFACE 0x80004002u

/** A sequence of values. Its functions are in VX_IMI_BLOB_TABLE. */
typedef struct VX_IMI_BLOB VX_IMI_BLOB;
/** A cursor that reads the values of a blob. Its functions are in VX_IMI_BLOB_ITER_TABLE. */
typedef struct VX_IMI_BLOB_ITER VX_IMI_BLOB_ITER;

/** The functions of a blob. */
typedef struct VX_IMI_BLOB_TABLE {
    /** Not available; returns VX_BLOB_E_NO_INTERFACE. */
    uint32_t (*QueryInterface)(VX_IMI_BLOB *blob, const VX_GUID *id, void **object);
    /** Adds a reference, and returns how many there are. */
    uint32_t (*AddRef)(VX_IMI_BLOB *blob);
    /** Removes a reference. Without references, the blob can no longer be used. */
    uint32_t (*Release)(VX_IMI_BLOB *blob);
    /** Returns the number of bytes. */
    uint32_t (*Length)(VX_IMI_BLOB *blob);
    /** Returns a cursor at the first byte. Release it at the end. It does not see what you write later. */
    VX_IMI_BLOB_ITER *(*ReadAll)(VX_IMI_BLOB *blob);
    /**
     * Continues writing at the first value, and makes the blob long enough for values of `room` bytes. It never becomes
     * shorter, so use a new blob for fewer values.
     */
    void (*Reset)(VX_IMI_BLOB *blob, uint32_t room);
    /** Continues writing at the first value. The blob keeps its length. */
    void (*Rewind)(VX_IMI_BLOB *blob);
    /** Continues writing at the first byte, so that you can write a whole blob with vxBlobPutBytes(). */
    void (*SetRaw)(VX_IMI_BLOB *blob);
    /** Returns whether SetRaw() has been called: 1 or 0. */
    int (*IsRaw)(VX_IMI_BLOB *blob);
    /** Returns memory for `size` bytes after the last value. Write there, and call Advance() before any other function. */
    void *(*Room)(VX_IMI_BLOB *blob, uint32_t size);
    /** Says how many bytes you have written to Room(). Returns 0. */
    uint32_t (*Advance)(VX_IMI_BLOB *blob, uint32_t size);
    /** Returns a cursor at the first value. Release it at the end. It does not see what you write later. */
    VX_IMI_BLOB_ITER *(*ReadValues)(VX_IMI_BLOB *blob);
    /** Returns whether the texts are UTF-16: 1, or 0 for a blob from an old program. */
    int (*IsWide)(VX_IMI_BLOB *blob);
} VX_IMI_BLOB_TABLE;

/** A blob begins with a pointer to its functions: blob->table->Length(blob). */
struct VX_IMI_BLOB {
    const VX_IMI_BLOB_TABLE *table;
};

/**
 * The functions of a cursor.
 *
 * Those that read a value return 0 for success, one of the VX_BLOB_E_ codes, or VX_STG_INVALID_POINTER if a pointer is
 * NULL. Texts and bytes are valid until you release the cursor.
 */
typedef struct VX_IMI_BLOB_ITER_TABLE {
    /** Not available; returns VX_BLOB_E_NO_INTERFACE. */
    uint32_t (*QueryInterface)(VX_IMI_BLOB_ITER *cursor, const VX_GUID *id, void **object);
    /** Adds a reference, and returns how many there are. */
    uint32_t (*AddRef)(VX_IMI_BLOB_ITER *cursor);
    /** Removes a reference. Without references, the cursor can no longer be used. */
    uint32_t (*Release)(VX_IMI_BLOB_ITER *cursor);
    /** Returns the number of bytes in the whole blob. */
    uint32_t (*Length)(VX_IMI_BLOB_ITER *cursor);
    /** Goes to the first value. Returns VX_BLOB_E_END if there are no values. */
    uint32_t (*Rewind)(VX_IMI_BLOB_ITER *cursor);
    /** Returns a pointer to the next byte. */
    const void *(*Place)(VX_IMI_BLOB_ITER *cursor);
    /** Skips bytes. At least one has to be left, otherwise it returns VX_BLOB_E_END. */
    uint32_t (*Skip)(VX_IMI_BLOB_ITER *cursor, uint32_t size);
    /** Goes to a position, counted from 0. Returns VX_BLOB_E_END if there is no byte. */
    uint32_t (*Seek)(VX_IMI_BLOB_ITER *cursor, uint32_t position);
    /** Returns the position of the next byte, counted from 0. */
    uint32_t (*Position)(VX_IMI_BLOB_ITER *cursor);
    /** Reads one character of UTF-16. */
    uint32_t (*GetCharacter)(VX_IMI_BLOB_ITER *cursor, char16_t *value);
    /** Reads a text of vxBlobPutString(). `value` receives NULL if that was written. */
    uint32_t (*GetString)(VX_IMI_BLOB_ITER *cursor, const char16_t **value);
    /** Reads a value of vxBlobPutByte(). */
    uint32_t (*GetByte)(VX_IMI_BLOB_ITER *cursor, uint8_t *value);
    /** Reads a value of vxBlobPutBool(). */
    uint32_t (*GetBool)(VX_IMI_BLOB_ITER *cursor, int *value);
    /** Reads a value of vxBlobPutShort(). */
    uint32_t (*GetShort)(VX_IMI_BLOB_ITER *cursor, uint16_t *value);
    /** Reads a value of vxBlobPutLong(). */
    uint32_t (*GetLong)(VX_IMI_BLOB_ITER *cursor, uint32_t *value);
    /** Reads a value of vxBlobPutNumber(). */
    uint32_t (*GetNumber)(VX_IMI_BLOB_ITER *cursor, double *value);
    /** Reads a value of vxBlobPutDecimal(). */
    uint32_t (*GetDecimal)(VX_IMI_BLOB_ITER *cursor, VX_DECIMAL *value);
    /** Reads the bytes of vxBlobPutBlock(), and how many there are. */
    uint32_t (*GetBlock)(VX_IMI_BLOB_ITER *cursor, const void **bytes, uint32_t *size);
    /** Reads as many bytes as you say, such as those of vxBlobPutBytes(). */
    uint32_t (*GetBytes)(VX_IMI_BLOB_ITER *cursor, const void **bytes, uint32_t size);
    /** Reads a value of vxBlobPutDateTime(). */
    uint32_t (*GetDateTime)(VX_IMI_BLOB_ITER *cursor, VX_DATETIME *value);
} VX_IMI_BLOB_ITER_TABLE;

/** A cursor begins with a pointer to its functions: cursor->table->Rewind(cursor). */
struct VX_IMI_BLOB_ITER {
    const VX_IMI_BLOB_ITER_TABLE *table;
};

/** Creates a blob without values. Release it at the end: blob->table->Release(blob). Returns NULL without memory. */
ORVEX_API VX_IMI_BLOB *vxNewDataBlob(void);

/**
 * Writes a number from 0 to 255 after the last value.
 *
 * @return the position of the next value; 0 if `blob` is not from vxNewDataBlob()
 *
 * The functions below do the same for values of other types.
 */
ORVEX_API uint32_t vxBlobPutByte(VX_IMI_BLOB *blob, uint8_t value);
/** Writes 0 or 1; see vxBlobPutByte(). Any value except 0 is written as 1. */
ORVEX_API uint32_t vxBlobPutBool(VX_IMI_BLOB *blob, int value);
/** Writes a number of 16 bits; see vxBlobPutByte(). */
ORVEX_API uint32_t vxBlobPutShort(VX_IMI_BLOB *blob, uint16_t value);
/** Writes a number of 32 bits; see vxBlobPutByte(). */
ORVEX_API uint32_t vxBlobPutLong(VX_IMI_BLOB *blob, uint32_t value);
/** Writes a number with a fraction; see vxBlobPutByte(). */
ORVEX_API uint32_t vxBlobPutNumber(VX_IMI_BLOB *blob, double value);
/** Writes a text, which may be NULL; see vxBlobPutByte(). */
ORVEX_API uint32_t vxBlobPutString(VX_IMI_BLOB *blob, const char16_t *value);
/** Writes a decimal; see vxBlobPutByte(). NULL writes nothing. */
ORVEX_API uint32_t vxBlobPutDecimal(VX_IMI_BLOB *blob, const VX_DECIMAL *value);
/** Writes a date, a time, or both; see vxBlobPutByte(). NULL writes nothing. */
ORVEX_API uint32_t vxBlobPutDateTime(VX_IMI_BLOB *blob, const VX_DATETIME *value);
/** Writes bytes, and before them how many there are; see vxBlobPutByte(). */
ORVEX_API uint32_t vxBlobPutBlock(VX_IMI_BLOB *blob, const void *bytes, uint32_t size);
/** Writes only the bytes; see vxBlobPutByte(). To read them, you have to know how many there are. */
ORVEX_API uint32_t vxBlobPutBytes(VX_IMI_BLOB *blob, const void *bytes, uint32_t size);

#endif
