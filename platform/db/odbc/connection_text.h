// The connection string for ODBC drivers.
#pragma once

#include "platform/db/db.h"

#include <string>

std::u16string connectionText(const ConnectParameters& parameters);

// Removes passwords from an error message. A driver may repeat them, with or without the braces around them.
std::u16string withoutSecrets(std::u16string text, const std::u16string& connection);
