// Writes a file with the JavaScript that all web pages share.
#include "orvex/web_script.h"

#include "engine/api/entry.h"
#include "engine/web/script/library.h"
#include "platform/files/output_file.h"
#include "platform/text/unicode.h"

#include <span>

namespace {

// The script is written for pages with an input form, whatever the options say; the other page
// settings come from the host.
int32_t writeLibrary(const char16_t* fileName, const VX_JS_FILE_OPTIONS& options) {
    const CvxWebGenArgs page = {.javaScript40 = options.javascript40 != 0,
                                .inputForm = true,
                                .clientEvents = options.clientEvents != 0,
                                .clientScriptable = options.clientScriptable != 0};
    // A group is included only for the value 1, while the flags above accept anything but 0: a 2
    // switches clientEvents on but leaves includeCommon off.
    const ScriptGroups groups = {options.includeCommon == 1, options.includeDatetime == 1, options.includeNumber == 1,
                                 options.includeString == 1};
    const std::string text = toUtf8(clientLibraryText(page, groups));
    const auto file = OutputFile::replace(toUtf8(fileName));
    // The file is finished only after the whole text was written; a failure at any step gives
    // VX_JS_FILE_UNWRITABLE.
    const bool isWritten = file && file->write(std::as_bytes(std::span(text))) && file->finish();
    return isWritten ? 0 : VX_JS_FILE_UNWRITABLE;
}

}  // namespace

int32_t vxGenJSFile(const char16_t* fileName, const VX_JS_FILE_OPTIONS* options) {
    if (!fileName || !*fileName || !options) return VX_JS_FILE_FAILED;
    return guarded<int32_t>("vxGenJSFile", [&] { return writeLibrary(fileName, *options); });
}
