// Exported functions that save reports as files.
#include "orvex/save.h"

#include "engine/api/functions.h"
#include "engine/api/host_memory.h"
#include "engine/data/target.h"
#include "engine/export/save_ascii.h"
#include "engine/export/xml/context.h"
#include "engine/messages/file_failure.h"
#include "platform/files/output_file.h"
#include "platform/text/unicode.h"

namespace {

// The functions passed in must work on the report that they receive from onData, as saveAs and
// saveEncoded do with `target`.
template <class Save>
Expected<int> save(VX_INSTANCE& instance, Save save) {
    return onData(instance, Target::Rows::own, Status::failed, save);
}

Expected<int> saveAs(VX_INSTANCE& instance, const char16_t* fileName, int format, int encoding) {
    return save(instance, [&](VX_INSTANCE& target) { return vxSaveAsInstance(target, {fileName, format, encoding}); });
}

// Returns 1 on success, otherwise the status of the export. After a failure, the message text of
// the target gives the reason, if one is known.
Expected<int> saveEncoded(VX_INSTANCE& instance, const char16_t* fileName, const char16_t* separator,
                          const char16_t* quote, const char16_t* lineEnd, int keepsLineBreaks, int encoding) {
    return save(instance, [&](VX_INSTANCE& target) {
        const SaveTask task = {.path = toUtf8(Text(fileName)), .encoding = encodingCalled(encoding)};
        // The old message and, on the next line, the old file failure are cleared before saving.
        // Otherwise a failure without a message of its own would be explained by the reason for an
        // earlier one.
        target.messageText = Text();
        takeOutputFailure();  // forgets why an earlier file could not be written
        const Status saved = vxSaveAsAsciiInstance(target, task, {separator, quote, lineEnd, keepsLineBreaks != 0});
        if (saved == Status::ok) return Expected(1);
        // A message set during the export is kept, since it came from the step that failed; the
        // file failure only fills the gap.
        if (target.messageText.empty()) target.messageText = reasonOf(takeOutputFailure());
        return Expected<int>(saved);
    });
}
// The same export with the encoding fixed to the code page, for hosts that do not choose one.
Expected<int> saveAscii(VX_INSTANCE& instance, const char16_t* fileName, const char16_t* separator,
                        const char16_t* quote, const char16_t* lineEnd, int keepsLineBreaks) {
    return saveEncoded(instance, fileName, separator, quote, lineEnd, keepsLineBreaks, VX_ENCODING_CODE_PAGE);
}

// A message that was not given becomes an empty text before it is copied, so the host sees "no
// message" and "empty message" alike. Reading does not clear it; the next saveEncoded on that
// report does.
const char16_t* messageText(VX_INSTANCE& instance) {
    return copyForHost(instance, instance.messageText.given() ? instance.messageText : Text(u""));
}

}  // namespace

ORVEX_FUNCTION(int, vxOpSaveAs, -5, saveAs, (const char16_t* fileName, int format, int encoding),
               (fileName, format, encoding))
ORVEX_FUNCTION(int, vxSaveAsAscii, -1, saveAscii,
               (const char16_t* fileName, const char16_t* separator, const char16_t* quote, const char16_t* lineEnd,
                int keepsLineBreaks),
               (fileName, separator, quote, lineEnd, keepsLineBreaks))
ORVEX_FUNCTION(int, vxSaveAsAsciiEncoded, -1, saveEncoded,
               (const char16_t* fileName, const char16_t* separator, const char16_t* quote, const char16_t* lineEnd,
                int keepsLineBreaks, int encoding),
               (fileName, separator, quote, lineEnd, keepsLineBreaks, encoding))
ORVEX_FUNCTION(const char16_t*, vxGetMessageText, nullptr, messageText, (), ())

const char16_t* vxXMLGetDefaultEncoding() { return defaultXmlEncoding.data(); }
