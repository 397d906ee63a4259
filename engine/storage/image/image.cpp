// Until images can be written, every stored report is compiled from its text.
#include "engine/storage/image/image.h"

#include "engine/model/instance.h"

std::vector<std::byte> vxSerialWriteInstance(const VX_INSTANCE&) { return {}; }

std::unique_ptr<VX_INSTANCE> vxLoaderReadImage(std::span<const std::byte>) { return nullptr; }
