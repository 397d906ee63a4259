// Changes that travel: what a report changed, as bytes that another report with the same columns takes over, and the
// other one's answer.
//
// A report on one machine is edited and sends its changes; the one beside the database takes them, updates, and sends
// back which of them are stored now. See exchange.h for who may send when.
#pragma once

#include "engine/model/instance.h"
#include "engine/model/status.h"

#include <cstddef>
#include <span>
#include <vector>

// Rows that were changed, inserted, deleted, or stored by an update since the last call.
struct Changes {
    std::vector<std::byte> blob;  // empty when there are none
    int rows = 0;
};
Changes changesToSend(VX_INSTANCE& instance);

// After a failure nothing has changed here: the bytes are damaged or of a report with other columns, or changes made
// here must be sent first.
Status takeChanges(VX_INSTANCE& instance, std::span<const std::byte> blob);
