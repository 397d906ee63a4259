#include "engine/messages/file_failure.h"

#include "engine/messages/messages.h"
#include "platform/text/unicode.h"

#include <cerrno>

Text reasonOf(std::error_code failure) {
    if (failure == std::errc::no_space_on_device || failure.value() == EDQUOT)
        return vxFormatMessage(MessageName::diskIsFull);
    const bool mayNot = failure == std::errc::permission_denied || failure == std::errc::read_only_file_system ||
                        failure == std::errc::operation_not_permitted;
    if (mayNot) return vxFormatMessage(MessageName::mayNotWrite);
    // For all other errors, such as a missing folder, the system has a text.
    return failure ? fromUtf8(failure.message()) : Text();
}
