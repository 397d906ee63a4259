// A compound file with one stream: what office programs expect around a document.
#pragma once

#include "platform/files/output_file.h"

#include <string_view>

bool writeCompoundFile(OutputFile& file, const char* streamName, std::string_view stream);
