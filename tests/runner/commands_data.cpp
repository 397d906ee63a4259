// Commands that retrieve the rows of a report and save them.
#include "orvex/database.h"
#include "orvex/transaction.h"
#include "tests/runner/call_values.h"

namespace {

// The result points into `value`, which must therefore live, and stay where it is, until the call
// that uses the result is over.
VX_ARG_VALUE argumentOf(const VX_CALL_VALUE& value) {
    constexpr uint8_t null = 0, text = 1, number = 2, datetime = 3, date = 4, time = 5;
    constexpr int16_t single = -1;
    switch (value.kind) {
        case VX_CALL_NUMBER:
            return {number, single, &value.number};
        case VX_CALL_TEXT:
            return {text, single, value.text};
        case VX_CALL_DATETIME:
            // The marks that readDateTime() leaves for a missing part decide the type: 2003-01-31
            // has no hour and is a date, 10:20:30 has no year and is a time.
            return {value.datetime.hour == ORVEX_NO_TIME   ? date
                    : value.datetime.year == ORVEX_NO_DATE ? time
                                                           : datetime,
                    single, &value.datetime};
        default:
            return {null, single, nullptr};
    }
}

Answer retrieve(Session& session, const Command& command) {
    CallValues values;
    for (const std::string& word : command.words) values.add(session, word);
    std::vector<VX_ARG_VALUE> given;
    // `values` is complete before this loop, as adding another value could move the elements that
    // `given` points to.
    for (const VX_CALL_VALUE& value : values.values) given.push_back(argumentOf(value));
    const VX_ARG_VALUES arguments = {static_cast<uint16_t>(given.size()), given.data()};
    return {std::to_string(vxRetrieve(session.current(), given.empty() ? nullptr : &arguments, 1))};
}

// Saves the rows as a program would: commits the transaction if the update succeeds, and rolls it back otherwise.
Answer update(Session& session, const Command&) {
    const int result = vxOpUpdate(session.current(), 0, 0);
    const auto connection = session.connections.find(session.currentName);
    // A report without a connection of its own in the session gets neither a commit nor a
    // rollback.
    if (connection != session.connections.end())
        (result == 0 ? vxTransCommit : vxTransRollback)(connection->second.transaction);
    return {std::to_string(result)};
}

const CommandRow rows[] = {{"retrieve", retrieve}, {"update", update}};

}  // namespace
