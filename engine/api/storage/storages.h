// The objects by which programs use storages, which are trees of streams (orvex/storage.h).
#pragma once

#include "orvex/storage.h"
#include "platform/storages/storage.h"

#include <memory>
#include <string>

// Makes an object with one reference, which the program has to release.
VX_STORAGE* handOutStorage(std::shared_ptr<Storage> storage, const std::string& path = {});

std::shared_ptr<Storage> storageBehind(VX_STORAGE* storage);  // null if `storage` is null
