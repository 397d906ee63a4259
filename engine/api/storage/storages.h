// Storages as hosts hold them.
#pragma once

#include "orvex/storage.h"
#include "platform/storages/storage.h"

#include <memory>
#include <string>

// With one reference, which the host gives back.
VX_STORAGE* handOutStorage(std::shared_ptr<Storage> storage, const std::string& path = {});

std::shared_ptr<Storage> storageBehind(VX_STORAGE* storage);  // null for null
