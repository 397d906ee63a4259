// Finds out whether applications of the desktop have opened documents. This takes some time, and openDocument() does
// not wait for it. So after opening a document, call these functions from time to time until areDocumentsOpening()
// returns false.
#pragma once

#include "engine/model/instance.h"

#include <chrono>

bool areDocumentsOpening(VX_INSTANCE& instance);

// Tells the user about documents for which there is no application. Returns true if there were any. Waits up to
// `longest` for documents that have just been opened.
bool tellUnopenedDocuments(VX_INSTANCE& instance, std::chrono::milliseconds longest = {});
