// A report as an HTML table, for people to read: without forms, scripts and styles.
#pragma once

#include "engine/model/instance.h"

#include <string>

struct HtmlTable {
    std::u16string title, body;  // the element <title>, and the table
};
HtmlTable vxGenerateHTMLTable(VX_INSTANCE& instance);
