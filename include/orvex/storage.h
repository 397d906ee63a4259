/* Stored reports: the definition, the rows and everything within, as a file, as a storage, or as a block of bytes.
 *
 * A stored report is a compound file or a portable one; both are read wherever a file is named. Functions that answer a
 * code give 0, -5 for a missing name or report, and -8 when something could not be read or written. A file then stays as
 * it was. A report that was to get rows keeps its own when there is no such file, or no rows are in it; of damaged rows it
 * has those before the damage.
 *
 * A stored report is a program, as its definition was: open only those of people whom you trust. */
#ifndef ORVEX_STORAGE_H
#define ORVEX_STORAGE_H

#include "orvex/export.h"
#include "orvex/types.h"

typedef struct VX_STORAGE VX_STORAGE;

/* Definitions. The text and the report that was compiled from it go into a new file; 1, or 0 when that failed. */
ORVEX_API int vxSaveFile(const char16_t *fileName, const char16_t *definition, VX_HANDLE report);
ORVEX_API int vxSaveStorage(VX_STORAGE *storage, const char16_t *definition, VX_HANDLE report);
/* The drop-down and nested reports of a report, and the content of its OLE objects, into a file that is there. */
ORVEX_API int vxSaveObjects(const char16_t *fileName, VX_HANDLE report);
ORVEX_API int vxSaveOle(const char16_t *fileName, VX_HANDLE report);

/* A new report from a file, a storage, or those that were stored with a parent; 0 when there is none. It gets its rows
 * from vxLoadData. The context goes along with each event. */
ORVEX_API VX_HANDLE vxLoadFile(const char16_t *fileName, void *context);
ORVEX_API VX_HANDLE vxLoadStorage(VX_STORAGE *storage, void *context);
ORVEX_API VX_HANDLE vxLoadVX(VX_HANDLE parent, const char16_t *name);

/* Libraries are folders: an entry is a compiled report, NAME.vxo, or a definition, NAME.orvex. The content of its OLE
 * objects stands beside it, NAME.bin. 1, or 0 when it could not be written. From memory comes a compiled report too; the
 * handle of a report gives this one. */
ORVEX_API int vxSaveLibrary(VX_HANDLE report, const char16_t *library, const char16_t *entry);
ORVEX_API VX_HANDLE vxLoadLibrary(const char16_t *const *libraries, int count, const char16_t *entry, void *context);
ORVEX_API VX_HANDLE vxLoadMemory(const void *entry, int length);

/* Rows, as they are stored: what a person is typing is not among them until vxOpAcceptText has taken it over, and neither
 * are the bytes of a blob column that no object shows. The file must be there. Without a report, what is saved is that there
 * are none. From file to file only the rows are copied, from storage to storage also the reports within and what OLE objects
 * hold. */
ORVEX_API int vxSaveData(const char16_t *fileName, VX_HANDLE report);
ORVEX_API int vxSaveDataStorage(VX_STORAGE *storage, VX_HANDLE report);
ORVEX_API int vxSaveDataCopy(const char16_t *to, const char16_t *from);
ORVEX_API int vxSaveDataCopyStorage(VX_STORAGE *to, VX_STORAGE *from);
ORVEX_API int vxLoadData(const char16_t *fileName, VX_HANDLE report);
ORVEX_API int vxLoadDataProg(const char16_t *fileName, VX_HANDLE report);
/* Rows that were deleted do not come back with vxLoadData, so nothing deletes them in a database long after. Those of the
 * reports within stay with the rows around them until either is read again; what the file does not have is read from the
 * database, where the report has one. With their state they come back as they were, also what waits for an update: from a
 * block that held the full state. */
ORVEX_API int vxLoadDataStorage(VX_STORAGE *storage, VX_HANDLE report, int withState);
ORVEX_API void vxLoadDataOle(const char16_t *fileName, VX_HANDLE report);
/* The version of the rows in a file, 100 now; -1 when there are none. */
ORVEX_API int vxGetVxrDataVersion(const char16_t *fileName);

/* The full state as a block of bytes, from which another process can go on. Here too vxOpAcceptText comes first. The
 * answer is its length, or -1, or -5 without a report; the block goes back with vxFreeBlob. */
ORVEX_API int vxGetFullState(VX_HANDLE report, void **blob, int *rowCount);
/* Makes a new report from such a block. The storage holds its rows, for vxLoadDataStorage. 1: it can take the place of the
 * old report; 2: its columns or its kind differ; 3: there is no old one; -1: the block is none. */
ORVEX_API int vxSetFullState(VX_HANDLE oldReport, const void *blob, void *context, int length, VX_STORAGE **storage,
                             VX_HANDLE *newReport);
ORVEX_API int vxFreeBlob(VX_HANDLE report, void *blob);

/* What a report shows as one picture, all rows of it, for other programs to place: a block to give back with vxFreeBlob,
 * or null when a side would be longer than 32767 pixels. Width and height are pixels; it has its own size unless both are
 * given. */
typedef struct VX_METAFILE_PICTURE {
    int32_t mappingMode;   /* 8: it may be stretched in each direction */
    int32_t width, height; /* hundredths of a millimetre */
    int32_t length;        /* of the metafile, which follows */
} VX_METAFILE_PICTURE;
ORVEX_API VX_METAFILE_PICTURE *vxMetaFile(VX_HANDLE report, int width, int height);

/* Storages themselves. One that was created reaches its file with Commit. Without a name it is a temporary file. 0, or one
 * of the codes below. */
ORVEX_API uint32_t KRStgCreateDocfile(const char16_t *name, uint32_t mode, uint32_t reserved, VX_STORAGE **storage);
ORVEX_API uint32_t KRStgOpenStorage(const char16_t *name, VX_STORAGE *priority, uint32_t mode, void *exclusions,
                                    uint32_t reserved, VX_STORAGE **storage);

/* The same without a file. The bytes are copied when they are read; they come as a block of a report, which goes back with
 * vxFreeBlob, and null when the storage lies within another one. */
ORVEX_API int vxStgCreateInMemory(const char16_t *name, uint32_t mode, uint32_t reserved, VX_STORAGE **storage);
ORVEX_API int vxStgOpenFromMemory(const void *bytes, int length, VX_STORAGE *priority, uint32_t mode, void *exclusions,
                                  uint32_t reserved, VX_STORAGE **storage);
ORVEX_API void *vxStgSaveToMemory(VX_STORAGE *storage, VX_HANDLE report, int *length);

#define VX_STG_NOT_IMPLEMENTED 0x80004001u
#define VX_STG_FAILED 0x80004005u
#define VX_STG_INVALID_FUNCTION 0x80030001u
#define VX_STG_NOT_FOUND 0x80030002u
#define VX_STG_INVALID_POINTER 0x80030009u
#define VX_STG_INVALID_PARAMETER 0x80030057u
#define VX_STG_INVALID_NAME 0x800300FCu

typedef struct VX_GUID {
    uint8_t bytes[16];
} VX_GUID;

typedef struct VX_STORAGE_INFO {
    const char16_t *name; /* as long as the storage or stream is held; null when it was not asked for */
    uint32_t type;        /* 1 storage, 2 stream, 3 a storage that has no file */
    uint64_t size;
    VX_GUID classId;
} VX_STORAGE_INFO;

/* Streams are read and written from their beginning to their end. */
typedef struct VX_STREAM VX_STREAM;
typedef struct VX_STREAM_TABLE {
    uint32_t (*QueryInterface)(VX_STREAM *stream, const VX_GUID *id, void **object);
    uint32_t (*AddRef)(VX_STREAM *stream);
    uint32_t (*Release)(VX_STREAM *stream);
    uint32_t (*Read)(VX_STREAM *stream, void *to, uint32_t size, uint32_t *read);
    uint32_t (*Write)(VX_STREAM *stream, const void *from, uint32_t size, uint32_t *written);
    uint32_t (*Seek)(VX_STREAM *stream, int64_t move, uint32_t origin, uint64_t *place);
    uint32_t (*SetSize)(VX_STREAM *stream, uint64_t size);
    uint32_t (*CopyTo)(VX_STREAM *stream, VX_STREAM *to, uint64_t size, uint64_t *read, uint64_t *written);
    uint32_t (*Commit)(VX_STREAM *stream, uint32_t flags);
    uint32_t (*Revert)(VX_STREAM *stream);
    uint32_t (*LockRegion)(VX_STREAM *stream, uint64_t place, uint64_t size, uint32_t type);
    uint32_t (*UnlockRegion)(VX_STREAM *stream, uint64_t place, uint64_t size, uint32_t type);
    uint32_t (*Stat)(VX_STREAM *stream, VX_STORAGE_INFO *info, uint32_t withoutName);
    uint32_t (*Clone)(VX_STREAM *stream, VX_STREAM **clone);
} VX_STREAM_TABLE;
struct VX_STREAM {
    const VX_STREAM_TABLE *table;
};

typedef struct VX_STORAGE_TABLE {
    uint32_t (*QueryInterface)(VX_STORAGE *storage, const VX_GUID *id, void **object);
    uint32_t (*AddRef)(VX_STORAGE *storage);
    uint32_t (*Release)(VX_STORAGE *storage);
    uint32_t (*CreateStream)(VX_STORAGE *storage, const char16_t *name, uint32_t mode, uint32_t reserved1,
                             uint32_t reserved2, VX_STREAM **stream);
    uint32_t (*OpenStream)(VX_STORAGE *storage, const char16_t *name, void *reserved1, uint32_t mode, uint32_t reserved2,
                           VX_STREAM **stream);
    uint32_t (*CreateStorage)(VX_STORAGE *storage, const char16_t *name, uint32_t mode, uint32_t reserved1,
                              uint32_t reserved2, VX_STORAGE **within);
    uint32_t (*OpenStorage)(VX_STORAGE *storage, const char16_t *name, VX_STORAGE *priority, uint32_t mode,
                            void *exclusions, uint32_t reserved, VX_STORAGE **within);
    uint32_t (*CopyTo)(VX_STORAGE *storage, uint32_t exclusionCount, const VX_GUID *excluded, void *exclusions,
                       VX_STORAGE *to);
    uint32_t (*MoveElementTo)(VX_STORAGE *storage, const char16_t *name, VX_STORAGE *to, const char16_t *newName,
                              uint32_t flags);
    uint32_t (*Commit)(VX_STORAGE *storage, uint32_t flags);
    uint32_t (*Revert)(VX_STORAGE *storage);
    uint32_t (*EnumElements)(VX_STORAGE *storage, uint32_t reserved1, void *reserved2, uint32_t reserved3, void **elements);
    uint32_t (*DestroyElement)(VX_STORAGE *storage, const char16_t *name);
    uint32_t (*RenameElement)(VX_STORAGE *storage, const char16_t *name, const char16_t *newName);
    uint32_t (*SetElementTimes)(VX_STORAGE *storage, const char16_t *name, const void *made, const void *read,
                                const void *changed);
    uint32_t (*SetClass)(VX_STORAGE *storage, const VX_GUID *id);
    uint32_t (*SetStateBits)(VX_STORAGE *storage, uint32_t bits, uint32_t mask);
    uint32_t (*Stat)(VX_STORAGE *storage, VX_STORAGE_INFO *info, uint32_t withoutName);
} VX_STORAGE_TABLE;
struct VX_STORAGE {
    const VX_STORAGE_TABLE *table;
};

#endif
