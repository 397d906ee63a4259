// Finds the instance that a call of the program works with: the report itself, or the owner of its rows. A nested
// report has different rows in each row of its parent, so it has to be entered for one row of the parent (see
// engine/data/nest.h). If it is not entered yet, it is entered for the first row of the parent. The same is done for
// the reports around it.
#pragma once

#include "engine/data/data.h"
#include "engine/data/nest.h"
#include "engine/data/query/query_mode.h"
#include "engine/model/life.h"

#include <type_traits>
#include <utility>

class Target {
public:
    enum class Rows { own, ofOwner };

    explicit Target(VX_INSTANCE& addressed, Rows rows = Rows::own) {
        VX_INSTANCE& instance = rows == Rows::ofOwner ? ownerOfRows(addressed) : addressed;
        if (&instance != &addressed) operation_.pin(instance);  // the call has already pinned `addressed`
        const bool isElsewhere = isNestedChild(instance) && instance.nest->enterCount == 0;
        if (!isElsewhere || entered_.enter(instance, 0)) instance_ = &instance;
    }

    explicit operator bool() const { return instance_ != nullptr; }
    VX_INSTANCE& operator*() const { return *instance_; }

private:
    Operation operation_;
    EnteredReports entered_;
    VX_INSTANCE* instance_ = nullptr;
};

inline bool isBuffer(int code) { return code >= 0 && code <= 2; }  // a RowBuffer

// Calls `work` with the instance that Target finds. Returns `missing` if this is a nested report that cannot be
// entered, for example because its parent has no rows.
template <class Missing, class Work>
auto onRows(VX_INSTANCE& addressed, Target::Rows rows, Missing missing, Work&& work)
    -> std::invoke_result_t<Work, VX_INSTANCE&> {
    const Target target(addressed, rows);
    if (!target) return missing;
    return std::forward<Work>(work)(*target);
}

// Calls `work` with the owner of the rows that the report `addressed` shows. If `addressed` is the owner itself and is
// in query mode, the rows are its criteria. Otherwise they are data, even if the owner is in query mode.
template <class Missing, class Work>
auto onShownRows(VX_INSTANCE& addressed, Missing missing, Work&& work) -> std::invoke_result_t<Work, VX_INSTANCE&> {
    return onRows(addressed, Target::Rows::ofOwner, missing, [&](VX_INSTANCE& target) {
        const DataRows data(target, addressed);
        return std::forward<Work>(work)(target);
    });
}

// Calls `work` with the target. Even in query mode, the rows are the data and not the criteria.
template <class Missing, class Work>
auto onData(VX_INSTANCE& addressed, Target::Rows rows, Missing missing, Work&& work)
    -> std::invoke_result_t<Work, VX_INSTANCE&> {
    return onRows(addressed, rows, missing, [&](VX_INSTANCE& target) {
        const DataRows data(target);
        return std::forward<Work>(work)(target);
    });
}
