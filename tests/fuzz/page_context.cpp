// Fuzz test: any state that a browser sends back is read completely or refused. A valid one is:
//
//     (htmlvx 0)(7)((ModifyRow 2 ((1 0 '3')) ()))
#include "engine/web/posted/context.h"
#include "platform/text/unicode.h"

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    parseContext(fromUtf8({reinterpret_cast<const char*>(data), size}));
    return 0;
}
