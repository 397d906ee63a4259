/**
 * @file
 * Stored reports: a report with its rows, and the reports within it, as a file or as a block of bytes.
 *
 *     vxOpSaveAs(report, u"orders.vxr", VX_SAVE_REPORT, 0); // orvex/save.h
 *     ...
 *     VX_HANDLE report = vxLoadFile(u"orders.vxr", 0);
 *     vxInstanceInit(report); // orvex/report.h; or vxCreateWindow() of orvex/control.h, to show it in a window
 *     vxLoadData(u"orders.vxr", report);
 *
 * The file contains everything that the report needs, so it can be opened without the database, and without the
 * definitions of its drop-down lists and nested reports. To retrieve its rows again, or to save changes, call
 * vxSetTrans() (orvex/transaction.h) first.
 *
 * ## Unsaved changes
 *
 * Rows come back as if they had just been retrieved: changed values are there, but the next vxOpUpdate() does not send
 * them to the database, and deleted rows are gone. New rows count as rows of the database, too: if the user then
 * changes one, vxOpUpdate() fails, because the database does not have it. To go on with unsaved changes, store the full
 * state of the report as a block of bytes:
 *
 *     void *state;
 *     int rowCount, length = vxGetFullState(report, &state, &rowCount);
 *     ... // copy the bytes to a file or to another program, then free them with vxFreeBlob(report, state)
 *
 *     VX_STORAGE *storage;
 *     if (vxSetFullState(0, bytes, 0, length, &storage, &report) > 0) {
 *         vxInstanceInit(report);
 *         vxLoadDataStorage(storage, report, 1);
 *         storage->table->Release(storage);
 *     }
 *
 * ## What is left out
 *
 * - What the user is typing. To accept it first, call vxOpAcceptText() (orvex/current_item.h). vxOpSaveAs() does so
 *   itself.
 * - The bytes of a blob column, unless an object of the report shows them.
 *
 * ## Security
 *
 * A stored report is a program, just like a definition. Open only those that you trust.
 */
#ifndef ORVEX_STORAGE_H
#define ORVEX_STORAGE_H

#include "orvex/export.h"
#include "orvex/types.h"

/** A tree of named streams of bytes, like a folder with files. Its functions are in VX_STORAGE_TABLE. */
typedef struct VX_STORAGE VX_STORAGE;

/**
 * Stores the definition of a report in a new file. A file of this name is replaced, with the rows in it.
 *
 *     const char16_t *definition = vxDescribe(report, u"orvex.syntax"); // orvex/properties.h
 *     vxSaveFile(u"orders.vxr", definition, report);
 *
 * To store rows, drop-down lists and nested reports as well, vxOpSaveAs() (orvex/save.h) is enough. Or add them one by
 * one, with vxSaveObjects(), vxSaveOle() and vxSaveData().
 *
 * @param definition  the definition as a text. It is only read if another version of Orvex opens the file and cannot
 *                    use the compiled report in it.
 *
 * @retval 1  success
 * @retval 0  the file cannot be written, there is no such report, or a text is NULL
 */
ORVEX_API int vxSaveFile(const char16_t *fileName, const char16_t *definition, VX_HANDLE report);

/**
 * Stores the definition of a report in a storage; see vxSaveFile().
 *
 * vxLoadStorage() reads only this definition. To open the report again, your program also needs the definitions of its
 * drop-down lists and nested reports (see vxSetLibrary() in orvex/library.h). vxGetFullState() includes them.
 */
ORVEX_API int vxSaveStorage(VX_STORAGE *storage, const char16_t *definition, VX_HANDLE report);

/**
 * Adds the definitions of drop-down lists and nested reports to a file that vxSaveFile() has written.
 *
 * @retval  0  success
 * @retval -5  there is no such report, or the file name is NULL
 * @retval -8  The file does not exist, is not a stored report, or cannot be written. Or another program is writing it.
 *
 * If the report shows the rows of another one (vxShareData() in orvex/rows.h), call vxOpSaveAs() (orvex/save.h)
 * instead. Otherwise the file gets the lists and nested reports of that other report.
 */
ORVEX_API int vxSaveObjects(const char16_t *fileName, VX_HANDLE report);

/** Adds the documents in the OLE objects of a definition; see vxSaveObjects(). */
ORVEX_API int vxSaveOle(const char16_t *fileName, VX_HANDLE report);

/**
 * Makes a report from a file that vxOpSaveAs() (orvex/save.h) or vxSaveFile() has written.
 *
 * The report has the rows of its definition. To get the stored rows, call vxLoadData().
 *
 * @param context  any pointer; it is passed to the function that receives the events (VX_NOTIFY_FUNC in orvex/events.h)
 *
 * @return the report, as from vxCompile() (orvex/report.h); 0 if the file does not exist or is not a stored report
 */
ORVEX_API VX_HANDLE vxLoadFile(const char16_t *fileName, void *context);

/** Makes a report from a storage that vxSaveStorage() has filled; see vxLoadFile(). */
ORVEX_API VX_HANDLE vxLoadStorage(VX_STORAGE *storage, void *context);

/**
 * Makes a report from a definition that was stored with another report: that of a drop-down list or nested report.
 *
 * @param parent  the other report, from vxLoadFile() or vxSetFullState()
 * @param name    the name of the definition, as the other report has it in ddvx.name= or dataobject=
 *
 * @return the report, without stored rows; 0 if there is no such definition
 */
ORVEX_API VX_HANDLE vxLoadVX(VX_HANDLE parent, const char16_t *name);

/**
 * Compiles a report, and stores it in a library. A library is a folder with definitions, NAME.orvex, and compiled
 * reports, NAME.vxo.
 *
 * @param library  the folder; it must exist
 * @param entry    the name, without a folder. The file gets this name in small letters. If the definition has OLE
 *                 objects, their documents are in NAME.bin beside it.
 *
 * @retval 1  success
 * @retval 0  the file cannot be written, the name is not allowed, or there is no such report
 */
ORVEX_API int vxSaveLibrary(VX_HANDLE report, const char16_t *library, const char16_t *entry);

/**
 * Makes a report from an entry of a library; see vxSaveLibrary(). Its drop-down lists and nested reports are searched
 * in the same libraries.
 *
 * @param libraries  the folders. The first one that has the entry is used. If it has both NAME.orvex and NAME.vxo, the
 *                   definition is used.
 * @param count      the number of folders
 * @param entry      the name, in capital or small letters
 * @param context    see vxLoadFile()
 *
 * @return the report; 0 if there is no such entry, or if it is not valid
 */
ORVEX_API VX_HANDLE vxLoadLibrary(const char16_t *const *libraries, int count, const char16_t *entry, void *context);

/**
 * Makes a report from the bytes of a compiled report, NAME.vxo; see vxSaveLibrary().
 *
 * @param entry  the bytes. If it is the handle of a report, this report is returned.
 *
 * @return the report, or 0 if the bytes are not a compiled report
 */
ORVEX_API VX_HANDLE vxLoadMemory(const void *entry, int length);

/**
 * Stores the rows of a report in a file that vxSaveFile() has written, with those of its drop-down lists and nested
 * reports.
 *
 * @param report  the report; 0 stores that there are no rows
 *
 * @retval  0  success
 * @retval -1  Some rows of the report or of a nested report could not be retrieved, or a nested report was not found.
 *             The file stays as it was.
 * @retval -5  there is no such report, or the file name is NULL
 * @retval -8  The file does not exist, is not a stored report, or cannot be written. Or another program is writing it,
 *             or the report is a crosstab that has not been retrieved.
 */
ORVEX_API int vxSaveData(const char16_t *fileName, VX_HANDLE report);

/** Stores the rows of a report in a storage, without those that a filter hides. See vxSaveData(). */
ORVEX_API int vxSaveDataStorage(VX_STORAGE *storage, VX_HANDLE report);

/**
 * Copies the rows of one stored report into the file of another one, without those that a filter hides. The columns of
 * both reports must have the same types.
 *
 * @retval  0  success
 * @retval -5  a file name is NULL
 * @retval -8  `from` has no rows, one of the files is not a stored report, or `to` cannot be written
 */
ORVEX_API int vxSaveDataCopy(const char16_t *to, const char16_t *from);

/**
 * Copies the rows of one storage into another one, and also the definitions of drop-down lists and nested reports and
 * the documents of OLE objects. See vxSaveDataCopy(). If this fails, `to` has no rows.
 */
ORVEX_API int vxSaveDataCopyStorage(VX_STORAGE *to, VX_STORAGE *from);

/**
 * Replaces the rows of a report by those of a stored report. Its unsaved changes are lost.
 *
 * @retval  0  success
 * @retval -5  there is no such report, or the file name is NULL
 * @retval -8  The file does not exist, is not a stored report, or has no rows: the report keeps its own. Or the rows
 *             are damaged, or have other columns: the report has those before the damage, or none. Or the file has
 *             no rows for a drop-down list that you have added since: everything else has been loaded.
 *
 * Nested reports show their stored rows until the rows around them are retrieved again. If the file has no rows for one
 * of them, they are retrieved from the database, if the report has one.
 */
ORVEX_API int vxLoadData(const char16_t *fileName, VX_HANDLE report);

/** Does the same as vxLoadData(). */
ORVEX_API int vxLoadDataProg(const char16_t *fileName, VX_HANDLE report);

/**
 * Replaces the rows of a report by those of a storage; see vxLoadData().
 *
 * @param withState  1 if the rows are from vxGetFullState(): unsaved changes and deleted rows come back, too. 0 if they
 *                   are from vxSaveDataStorage(), vxSaveData() or vxOpSaveAs(). With the wrong value the call fails,
 *                   and the report is empty.
 */
ORVEX_API int vxLoadDataStorage(VX_STORAGE *storage, VX_HANDLE report, int withState);

/** Loads the documents that vxSaveOle() has stored into the OLE objects of a report. vxLoadFile() does so itself. */
ORVEX_API void vxLoadDataOle(const char16_t *fileName, VX_HANDLE report);

/** Returns the version of the rows in a file: 100, or less if the file is old; -1 if there are no rows. */
ORVEX_API int vxGetVxrDataVersion(const char16_t *fileName);

/**
 * Stores everything about a report in a block of bytes: its definition, drop-down lists and nested reports, and all
 * rows with their unsaved changes. The top of this file shows how to go on with it.
 *
 * @param blob      receives the bytes, to be freed with vxFreeBlob()
 * @param rowCount  receives the number of rows shown
 *
 * @return the length, or one of these codes:
 * @retval -1  some rows of the report or of a nested report could not be retrieved, or a nested report was not found
 * @retval -5  there is no such report, or a pointer is NULL
 *
 * If you write the bytes to a file, read them from there yourself. vxLoadData() cannot read these rows.
 */
ORVEX_API int vxGetFullState(VX_HANDLE report, void **blob, int *rowCount);

/**
 * Makes a report from the bytes of vxGetFullState(). To get its rows, call vxLoadDataStorage().
 *
 * @param oldReport  the report that the new one is to replace, or 0. The new one gets the libraries of the old one, and
 *                   if the result is 1, also the zoom, the preview, whether it is read-only, and the function that
 *                   receives events.
 * @param context    see vxLoadFile(). If it is NULL and the result is 1, the context of the old report is used.
 * @param storage    receives a storage with the rows. At the end, call storage->table->Release(storage).
 * @param newReport  receives the report
 *
 * @retval  1  success: the new report has the same kind and columns of the same types as the old one
 * @retval  2  success, but the new report has another kind or other columns
 * @retval  3  Success, but there is no old report. Or the columns are the same, but only the new report is a composite
 *             report (processing=5).
 * @retval -1  the bytes are not valid, or a pointer is NULL
 *
 * The old report stays as it is. End it with vxFree() (orvex/report.h) when you no longer need it.
 */
ORVEX_API int vxSetFullState(VX_HANDLE oldReport, const void *blob, void *context, int length, VX_STORAGE **storage,
                             VX_HANDLE *newReport);

/**
 * Frees a block of bytes that a function of this file has returned.
 *
 * @param report  any report
 *
 * @retval  0  success; also if there is no such block
 * @retval -5  there is no such report
 *
 * Do not use a block any more when its report has ended: it may be freed at any time.
 */
ORVEX_API int vxFreeBlob(VX_HANDLE report, void *blob);

/** A picture from vxMetaFile(). The bytes of a Windows metafile (WMF) follow it. */
typedef struct VX_METAFILE_PICTURE {
    int32_t mappingMode;   /**< 8: the picture may be stretched in each direction */
    int32_t width, height; /**< hundredths of a millimetre */
    int32_t length;        /**< of the metafile, in bytes */
} VX_METAFILE_PICTURE;

/**
 * Draws a report with all its rows as one picture, which other programs can place in their documents.
 *
 * @param width   the width in pixels
 * @param height  the height in pixels. The picture has these sizes only if both are given, otherwise it is as large as
 *                the report.
 *
 * @return the picture, to be freed with vxFreeBlob(). NULL if it would be wider or higher than 32767 pixels, or if
 * there is no such report.
 *
 * For some reports, the sizes that you pass are not used. A rich text report gives the page that is in view. The
 * picture of a report with OLE objects is as large as its window, or 800 by 600 pixels without one.
 *
 * If the whole report is a chart (processing=3), pass both sizes. It has none of its own.
 */
ORVEX_API VX_METAFILE_PICTURE *vxMetaFile(VX_HANDLE report, int width, int height);

/**
 * Creates a storage for a file.
 *
 *     VX_STORAGE *storage;
 *     VX_STREAM *stream;
 *     if (KRStgCreateDocfile(u"notes.stg", 0, 0, &storage) != 0) return 1;
 *     if (storage->table->CreateStream(storage, u"first", 0, 0, 0, &stream) == 0) {
 *         stream->table->Write(stream, "Hello", 5, 0);
 *         stream->table->Release(stream);
 *     }
 *     storage->table->Commit(storage, 0); // writes the file
 *     storage->table->Release(storage);
 *
 * @param name      the file. If it is NULL, a temporary file is created, whose name Stat() returns. Your program has to
 *                  delete it.
 * @param mode      is not used
 * @param reserved  is not used
 * @param storage   receives the storage
 *
 * @retval 0                        success
 * @retval VX_STG_FAILED            the file does not exist, and cannot be created
 * @retval VX_STG_INVALID_POINTER   `storage` is NULL
 *
 * The storage is empty at first. An existing file keeps its content until you call Commit(), which replaces it, or
 * fails if it cannot be written.
 */
ORVEX_API uint32_t KRStgCreateDocfile(const char16_t *name, uint32_t mode, uint32_t reserved, VX_STORAGE **storage);

/**
 * Opens a file as a storage, such as a stored report. Changes are written when you call Commit().
 *
 * @param priority    NULL
 * @param mode        is not used
 * @param exclusions  NULL
 * @param reserved    0
 * @param storage     receives the storage
 *
 * @retval 0                         success
 * @retval VX_STG_FAILED             the file does not exist, or is not a storage
 * @retval VX_STG_INVALID_PARAMETER  the name is NULL, or one of the other parameters is not 0
 * @retval VX_STG_INVALID_POINTER    `storage` is NULL
 *
 * Large streams stay in the file until they are needed. If another program writes into the file meanwhile, they cannot
 * be read any more, and the functions of the storage return VX_STG_FAILED. Replacing the file does no harm.
 */
ORVEX_API uint32_t KRStgOpenStorage(const char16_t *name, VX_STORAGE *priority, uint32_t mode, void *exclusions,
                                    uint32_t reserved, VX_STORAGE **storage);

/**
 * Creates a storage in memory. vxStgSaveToMemory() returns its bytes.
 *
 * @param name      the name that Stat() returns; NULL for u"Temp"
 * @param mode      is not used
 * @param reserved  is not used
 * @param storage   receives the storage; it must not be NULL
 *
 * @return 0
 */
ORVEX_API int vxStgCreateInMemory(const char16_t *name, uint32_t mode, uint32_t reserved, VX_STORAGE **storage);

/**
 * Makes a storage of bytes from vxStgSaveToMemory(), or of the content of a file. The bytes are copied.
 *
 * @param storage  receives the storage
 *
 * @return 0, or a negative number if the bytes are not a storage
 *
 * The other parameters are not used.
 */
ORVEX_API int vxStgOpenFromMemory(const void *bytes, int length, VX_STORAGE *priority, uint32_t mode, void *exclusions,
                                  uint32_t reserved, VX_STORAGE **storage);

/**
 * Returns a storage as a block of bytes.
 *
 * @param report  any report; the block is valid until this report ends
 * @param length  receives the length
 *
 * @return the block, to be freed with vxFreeBlob(); NULL if the storage is within another one, or if there is no such
 * report
 */
ORVEX_API void *vxStgSaveToMemory(VX_STORAGE *storage, VX_HANDLE report, int *length);

/** The function does not exist, or not for a storage in memory. */
#define VX_STG_NOT_IMPLEMENTED 0x80004001u
/** The file cannot be read or written, or something else has failed. */
#define VX_STG_FAILED 0x80004005u
/** Parts of a stream cannot be locked. */
#define VX_STG_INVALID_FUNCTION 0x80030001u
/** There is no stream or storage of this name. */
#define VX_STG_NOT_FOUND 0x80030002u
/** A pointer is NULL. */
#define VX_STG_INVALID_POINTER 0x80030009u
/** A name or pointer is NULL, or a parameter that must be 0 is not. */
#define VX_STG_INVALID_PARAMETER 0x80030057u
/** The name is empty, or not possible in this kind of file. */
#define VX_STG_INVALID_NAME 0x800300FCu

/** A number that identifies a class or an interface. */
typedef struct VX_GUID {
    uint8_t bytes[16];
} VX_GUID;

/** What Stat() returns about a stream or storage. */
typedef struct VX_STORAGE_INFO {
    const char16_t *name; /**< valid until you release the stream or storage; NULL if you did not ask for it */
    uint32_t type;        /**< 1 storage, 2 stream, 3 storage in memory */
    uint64_t size;        /**< of a stream, in bytes; 0 for a storage */
    VX_GUID classId;      /**< of a storage: what SetClass() has set */
} VX_STORAGE_INFO;

/** A sequence of bytes in a storage. Its functions are in VX_STREAM_TABLE. */
typedef struct VX_STREAM VX_STREAM;

/**
 * The functions of a stream. They return 0 for success, or a VX_STG_ code. Those marked "not available" return
 * VX_STG_NOT_IMPLEMENTED.
 *
 * A stream is read from its beginning to its end, and everything that you write is added at the end. To read it from
 * the beginning again, copy it into a new stream with CopyTo(), or open the file again with KRStgOpenStorage().
 */
typedef struct VX_STREAM_TABLE {
    /** Returns the stream itself, with another reference, if it has the interface `id`. */
    uint32_t (*QueryInterface)(VX_STREAM *stream, const VX_GUID *id, void **object);
    /** Adds a reference, and returns how many there are. */
    uint32_t (*AddRef)(VX_STREAM *stream);
    /** Removes a reference, and returns how many are left. Without references, the stream can no longer be used. */
    uint32_t (*Release)(VX_STREAM *stream);
    /** Reads the next bytes. `read` receives their number, which is less than `size` at the end; it may be NULL. */
    uint32_t (*Read)(VX_STREAM *stream, void *to, uint32_t size, uint32_t *read);
    /** Adds bytes at the end. `written` receives their number; it may be NULL. */
    uint32_t (*Write)(VX_STREAM *stream, const void *from, uint32_t size, uint32_t *written);
    /** Not available. */
    uint32_t (*Seek)(VX_STREAM *stream, int64_t move, uint32_t origin, uint64_t *place);
    /** Reserves memory for a stream of this size. Its content and its size stay the same. */
    uint32_t (*SetSize)(VX_STREAM *stream, uint64_t size);
    /** Adds the first bytes of this stream to the end of another one. `read` and `written` may be NULL. */
    uint32_t (*CopyTo)(VX_STREAM *stream, VX_STREAM *to, uint64_t size, uint64_t *read, uint64_t *written);
    /** Not available. Commit the storage instead. */
    uint32_t (*Commit)(VX_STREAM *stream, uint32_t flags);
    /** Not available. */
    uint32_t (*Revert)(VX_STREAM *stream);
    /** Not available; returns VX_STG_INVALID_FUNCTION. */
    uint32_t (*LockRegion)(VX_STREAM *stream, uint64_t place, uint64_t size, uint32_t type);
    /** Not available; returns VX_STG_INVALID_FUNCTION. */
    uint32_t (*UnlockRegion)(VX_STREAM *stream, uint64_t place, uint64_t size, uint32_t type);
    /** Returns name, type and size. */
    uint32_t (*Stat)(VX_STREAM *stream, VX_STORAGE_INFO *info, uint32_t withoutName);
    /** Not available. */
    uint32_t (*Clone)(VX_STREAM *stream, VX_STREAM **clone);
} VX_STREAM_TABLE;

/** A stream begins with a pointer to its functions: stream->table->Read(stream, ...). */
struct VX_STREAM {
    const VX_STREAM_TABLE *table;
};

/**
 * The functions of a storage. They return 0 for success, or a VX_STG_ code. Those marked "not available" return
 * VX_STG_NOT_IMPLEMENTED.
 *
 * Names are the same if they differ only in capital and small letters. Parameters that are called reserved, priority,
 * excluded or exclusions must be 0; modes and flags are not used.
 */
typedef struct VX_STORAGE_TABLE {
    /** Returns the storage itself, with another reference, if it has the interface `id`. */
    uint32_t (*QueryInterface)(VX_STORAGE *storage, const VX_GUID *id, void **object);
    /** Adds a reference, and returns how many there are. */
    uint32_t (*AddRef)(VX_STORAGE *storage);
    /** Removes a reference, and returns how many are left. Without references, the storage can no longer be used. */
    uint32_t (*Release)(VX_STORAGE *storage);
    /** Creates a stream. It replaces a stream or storage of the same name. */
    uint32_t (*CreateStream)(VX_STORAGE *storage, const char16_t *name, uint32_t mode, uint32_t reserved1,
                             uint32_t reserved2, VX_STREAM **stream);
    /** Opens a stream. If it was opened before, reading goes on where it stopped. */
    uint32_t (*OpenStream)(VX_STORAGE *storage, const char16_t *name, void *reserved1, uint32_t mode, uint32_t reserved2,
                           VX_STREAM **stream);
    /** Creates a storage within this one. It replaces a stream or storage of the same name. */
    uint32_t (*CreateStorage)(VX_STORAGE *storage, const char16_t *name, uint32_t mode, uint32_t reserved1,
                              uint32_t reserved2, VX_STORAGE **within);
    /** Opens a storage within this one. */
    uint32_t (*OpenStorage)(VX_STORAGE *storage, const char16_t *name, VX_STORAGE *priority, uint32_t mode,
                            void *exclusions, uint32_t reserved, VX_STORAGE **within);
    /** Copies everything in this storage into another one. Streams and storages of the same names are replaced. */
    uint32_t (*CopyTo)(VX_STORAGE *storage, uint32_t exclusionCount, const VX_GUID *excluded, void *exclusions,
                       VX_STORAGE *to);
    /** Not available. */
    uint32_t (*MoveElementTo)(VX_STORAGE *storage, const char16_t *name, VX_STORAGE *to, const char16_t *newName,
                              uint32_t flags);
    /** Writes the file. Fails for a storage in memory (VX_STG_NOT_IMPLEMENTED) or within another (VX_STG_FAILED). */
    uint32_t (*Commit)(VX_STORAGE *storage, uint32_t flags);
    /** Not available. */
    uint32_t (*Revert)(VX_STORAGE *storage);
    /** Not available. */
    uint32_t (*EnumElements)(VX_STORAGE *storage, uint32_t reserved1, void *reserved2, uint32_t reserved3, void **elements);
    /** Not available. */
    uint32_t (*DestroyElement)(VX_STORAGE *storage, const char16_t *name);
    /** Not available. */
    uint32_t (*RenameElement)(VX_STORAGE *storage, const char16_t *name, const char16_t *newName);
    /** Not available. */
    uint32_t (*SetElementTimes)(VX_STORAGE *storage, const char16_t *name, const void *made, const void *read,
                                const void *changed);
    /** Stores a number that says which program the storage belongs to. */
    uint32_t (*SetClass)(VX_STORAGE *storage, const VX_GUID *id);
    /** Does nothing, and returns 0. */
    uint32_t (*SetStateBits)(VX_STORAGE *storage, uint32_t bits, uint32_t mask);
    /** Returns name, type and class. The name of a storage with a file is the path of the file. */
    uint32_t (*Stat)(VX_STORAGE *storage, VX_STORAGE_INFO *info, uint32_t withoutName);
} VX_STORAGE_TABLE;

/** A storage begins with a pointer to its functions: storage->table->Commit(storage, 0). */
struct VX_STORAGE {
    const VX_STORAGE_TABLE *table;
};

#endif
