#include "engine/props/questions.h"

namespace {

ReportView nowhere;
CrosstabView noCrosstab;

}  // namespace

PropertyState::PropertyState() : view(&nowhere), crosstab(&noCrosstab) {}

PropertyState& propertyState(VX_INSTANCE& instance) {
    return instance.properties ? *instance.properties : instance.properties.make();
}
