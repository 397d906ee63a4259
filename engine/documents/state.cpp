#include "engine/documents/state.h"

DocumentsState& documentsState(VX_INSTANCE& instance) {
    return instance.documents ? *instance.documents : instance.documents.make();
}
