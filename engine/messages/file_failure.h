// Why a file could not be written, for people.
#pragma once

#include "platform/text/text.h"

#include <system_error>

// Of takeOutputFailure() in platform/files/output_file.h; empty when nothing failed there.
Text reasonOf(std::error_code failure);
