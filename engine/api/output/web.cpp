// Exported functions for web pages, and for what users do on them.
#include "orvex/web.h"

#include "engine/api/functions.h"
#include "engine/api/host_memory.h"
#include "engine/data/database/retrieve.h"
#include "engine/data/target.h"
#include "engine/web/gen_args.h"
#include "engine/web/html/generate.h"
#include "engine/web/posted/actions.h"
#include "engine/web/xhtml/generate.h"
#include "platform/draw/bitmap.h"

namespace {

Expected<int> applyAction(VX_INSTANCE& instance, const char16_t* action, const char16_t* context) {
    return vxApplyHTMLAction(instance, Text(action), Text(context));
}

// Charts

int publishBy(VX_INSTANCE& instance, VX_WEB_RENDER_FUNC function) {
    pageOf(instance);  // creates `instance.web` if there is none
    // The reference is valid only because pageOf has run; `instance.web` may be empty before that.
    auto& publish = instance.web->publishPicture;
    // Reset first, so that a null function switches publishing off.
    publish = nullptr;
    if (function)
        publish = [function](VX_INSTANCE& report, const Bitmap& picture, const Text& object, int row) {
            constexpr int longestAddress = 1024;
            std::u16string address(longestAddress, u'\0');
            // The host gets the pixels of the picture itself, not a copy, together with the object
            // and row it belongs to. An answer of 0 gives an empty address.
            const bool isThere = function(report.handle, picture.pixels.data(), picture.width, picture.height,
                                          object.c_str(), row, address.data(), longestAddress) != 0;
            // The host may fill all 1024 characters, so a terminating zero is added as the 1025th.
            // Without it, an address of full length would have no zero among its own characters.
            address.push_back(u'\0');
            return isThere ? Text(address.c_str()) : Text();
        };
    return 0;
}

}  // namespace

// The last parameter is not used.
int vxGenerateHTMLForm(VX_HANDLE report, const char16_t** markup, const char16_t** extra, const char16_t* actionUrl,
                       int firstRow, int lastRow, int firstColumn, int lastColumn, int) {
    // Both results are cleared before anything can fail, so the host never reads an old pointer
    // after an error. Either pointer may be null if the host does not want that result.
    if (markup) *markup = nullptr;
    if (extra) *extra = nullptr;
    return answerHost<int>("vxGenerateHTMLForm", report, Status::badArgument, [&](VX_INSTANCE& instance) {
        // Rows still to be retrieved are loaded before the page is made, because firstRow and
        // lastRow can refer to them.
        if (!retrieveRest(instance)) return Status::failed;
        const auto page =
            onRows(instance, Target::Rows::own, std::optional<std::u16string>(), [&](VX_INSTANCE& target) {
                return makeHTMLForm(target, {actionUrl, firstRow, lastRow, firstColumn, lastColumn});
            });
        // An empty optional means that no page was made; a page without text would still count as
        // one.
        if (!page) return Status::badArgument;
        if (markup) *markup = copyForHost(instance, Text(*page));
        // On success this is the same two spaces for any report.
        if (extra) *extra = copyForHost(instance, Text(u"  "));
        return Status::ok;
    });
}

// Like vxGenerateHTMLForm, clears the results first and fills only those the host asks for. The
// page and its style sheet come from one makeTemplate call, so they belong together.
int vxBuildXHTMLTemplate(VX_HANDLE report, const char16_t** page, const char16_t** styleSheet) {
    if (page) *page = nullptr;
    if (styleSheet) *styleSheet = nullptr;
    return answerHost<int>("vxBuildXHTMLTemplate", report, Status::badArgument, [&](VX_INSTANCE& instance) {
        const auto built = makeTemplate(instance);
        if (!built) return Status::badArgument;
        if (page) *page = copyForHost(instance, Text(built->page));
        if (styleSheet) *styleSheet = copyForHost(instance, Text(built->styleSheet));
        return Status::ok;
    });
}

int vxSetWebRenderCallback(VX_HANDLE report, VX_WEB_RENDER_FUNC function) {
    return answerHost<int>("vxSetWebRenderCallback", report, Status::badArgument,
                           [&](VX_INSTANCE& instance) { return publishBy(instance, function); });
}
ORVEX_FUNCTION(int, vxSetHTMLAction, -5, applyAction, (const char16_t* action, const char16_t* context),
               (action, context))
