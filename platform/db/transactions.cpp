// The connections that programs open through include/orvex/database.h, and their handles.
#include "orvex/database.h"

#include "platform/db/db.h"

#include <algorithm>
#include <mutex>
#include <unordered_map>

namespace {

// The open connections, by their handles. Threads work with connections of their own, but share this list.
struct Registry {
    std::mutex lock;
    VX_HANDLE last = 0;
    std::unordered_map<VX_HANDLE, std::shared_ptr<Database>> open;
};

Registry& registry() {
    // Never destroyed, because the program may still close connections while it ends.
    static Registry* const only = new Registry;
    return *only;
}

// Handles of transactions are far above those of windows and reports, so that no function can mistake one for the
// other.
constexpr VX_HANDLE handleBase = VX_HANDLE{1} << 44;
constexpr int refused = -1, noTransaction = -5;

using Failure = std::optional<DatabaseError>;  // std::nullopt means success

thread_local Failure connectFailure;

template <class Action>
Failure attempt(Action action) {
    try {
        action();
        return {};
    } catch (const DatabaseError& error) { return error; } catch (const std::exception&) {
        return DatabaseError(foundHere, u"There is not enough memory.");
    }
}

template <class Action>
int endWork(VX_HANDLE handle, Action action) {
    const std::shared_ptr<Database> database = findDatabase(handle);
    if (!database) return noTransaction;
    database->noteFailure(attempt([&] { action(*database); }));
    return database->lastFailure() ? refused : 0;
}

}  // namespace

std::shared_ptr<Database> findDatabase(VX_HANDLE transaction) {
    Registry& all = registry();
    const std::lock_guard guard(all.lock);
    const auto found = all.open.find(transaction);
    return found == all.open.end() ? nullptr : found->second;
}

VX_HANDLE vxTransConnect(const char16_t* vendor, const char16_t* loginId, const char16_t* loginPassword,
                         const char16_t* server, const char16_t* database, const char16_t* userId,
                         const char16_t* databasePassword, const char16_t* driverParameters) {
    std::shared_ptr<Database> connected;
    connectFailure = attempt([&] {
        connected = Database::connect(
            {vendor, loginId, loginPassword, server, database, userId, databasePassword, driverParameters});
    });
    if (!connected) return 0;
    Registry& all = registry();
    const std::lock_guard guard(all.lock);
    const VX_HANDLE handle = handleBase + ++all.last;
    all.open.emplace(handle, std::move(connected));
    return handle;
}

int vxTransCommit(VX_HANDLE transaction) {
    return endWork(transaction, [](Database& database) { database.commit(); });
}

int vxTransRollback(VX_HANDLE transaction) {
    return endWork(transaction, [](Database& database) { database.rollBack(); });
}

int vxTransDisconnect(VX_HANDLE transaction) {
    const int result = endWork(transaction, [](Database& database) { database.disconnect(); });
    Registry& all = registry();
    const std::lock_guard guard(all.lock);
    all.open.erase(transaction);
    return result;
}

int vxTransError(VX_HANDLE transaction, char16_t* buffer, int size) {
    const std::shared_ptr<Database> database = findDatabase(transaction);
    const Failure failure = database ? database->lastFailure() : transaction ? std::nullopt : connectFailure;
    if (buffer && size > 0) {
        const Text text = failure ? failure->text() : Text();
        const std::size_t length = std::min(text.size(), static_cast<std::size_t>(size - 1));
        *std::copy_n(text.c_str(), length, buffer) = u'\0';
    }
    if (transaction && !database) return noTransaction;
    return failure ? failure->code() : 0;
}
