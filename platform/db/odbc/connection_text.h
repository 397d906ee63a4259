// What a driver is given to connect with.
#pragma once

#include "platform/db/db.h"

#include <string>

std::u16string connectionText(const ConnectParameters& parameters);

// A driver may repeat what it was given, as it is or as it was written for it.
std::u16string withoutSecrets(std::u16string text, const std::u16string& connection);
