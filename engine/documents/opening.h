// The desktop looks for the program of a document while the report goes on. Whoever opened one asks again until nothing
// is on its way any more.
#pragma once

#include "engine/model/instance.h"

#include <chrono>

bool areDocumentsOpening(VX_INSTANCE& instance);

// Where there is no program the person is told, and the answer is true. It waits so long for those that have just been
// opened.
bool tellUnopenedDocuments(VX_INSTANCE& instance, std::chrono::milliseconds longest = {});
