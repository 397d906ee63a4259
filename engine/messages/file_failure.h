// Explains to the user why a file could not be written.
#pragma once

#include "platform/text/text.h"

#include <system_error>

// Returns the reason for an error from takeOutputFailure() (platform/files/output_file.h), or an empty text if there
// was none.
Text reasonOf(std::error_code failure);
