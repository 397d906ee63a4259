// What a report shows as dots when somebody types it does not stand in a message about its row either, neither in the
// statement that failed nor in what the database says of it.
#pragma once

#include "engine/data/database/state.h"
#include "platform/db/db.h"

#include <string>
#include <vector>

class HiddenValues {
public:
    HiddenValues(const VX_INSTANCE& owner, BufferRow place);

    Text without(const Text& statement) const;  // with "***" in their place
    DatabaseError without(const DatabaseError& error) const;

private:
    std::vector<std::u16string> literals_, values_;  // as they stand in statements, and as people read them
};
