// Hides the values of password fields in messages about their row, both in the statement that failed and in what the
// database says about it.
#pragma once

#include "engine/data/database/state.h"
#include "platform/db/db.h"

#include <string>
#include <vector>

class HiddenValues {
public:
    HiddenValues(const VX_INSTANCE& owner, BufferRow place);

    Text without(const Text& statement) const;  // has "***" in place of the hidden values
    DatabaseError without(const DatabaseError& error) const;

private:
    std::vector<std::u16string> literals_, values_;  // the values as statements and messages of the database have them
};
