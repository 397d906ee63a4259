// Exchanges changes between reports. One report writes its changes as bytes. Another report, which has the same columns
// and shows the same large objects, takes them over and returns its answer in the same way.
//
// A report on one machine is edited and sends its changes. A report on the machine with the database takes them over,
// updates the database, and sends back which changes are stored now. exchange.h explains when a report has to send its
// own changes before it can take others.
#pragma once

#include "engine/model/instance.h"
#include "engine/model/status.h"

#include <cstddef>
#include <span>
#include <vector>

// The result of changesToSend(): the rows with changes that are not in the database, and rows of which the other report
// has to be notified, for example because an update has stored or deleted them.
struct Changes {
    std::vector<std::byte> blob;  // empty if there are none
    int rows = 0;
};
Changes changesToSend(VX_INSTANCE& instance);

// Takes over the changes of another report. If that fails, nothing has changed here. It fails, for example, if the
// bytes are damaged or come from a report with other columns, or if this report has to send its own changes first.
Status takeChanges(VX_INSTANCE& instance, std::span<const std::byte> blob);
