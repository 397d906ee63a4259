// Web pages from reports.
//
//     gen_args.h      what the report and the browser want
//     layouts.h       where objects stand on the page
//     page.h          the page around them
//     renderer.h      the objects, for pages of any kind
//     page_writer.h   what a page is made of; tag_writer.h writes it as tags
//     context.h       what people did on a page
#pragma once

#include "engine/layout/text_renderer.h"
#include "engine/model/instance.h"

#include <optional>
#include <string>

class LongText;  // platform/files

struct PageParts {
    std::u16string title, body;  // the element <title> with its line end, and what stands between <body> and </body>
};
struct PageOptions {
    bool noInputForm = false;  // texts only
    bool plainPage = false;    // without the scripts of a web report
    bool allRows = false;      // whatever the size of its pages: a file has no next one
    LongText* rows = nullptr;  // of many rows: what stands behind the body that is answered
};
PageParts vxGenerateHTMLTable(VX_INSTANCE& instance, PageOptions options = {});

// A form that is sent to an address. Rows and columns count from 1; less than that is no limit.
struct FormOptions {
    Text actionUrl;
    int firstRow = 0, lastRow = 0, firstColumn = 0, lastColumn = 0;
};
std::optional<std::u16string> makeHTMLForm(VX_INSTANCE& instance, const FormOptions& options);  // nothing: it cannot be

// Nested reports, rich texts and foreign objects have no bands of objects to render.
bool placesObjects(const VX_INSTANCE& instance, bool withGraph);
std::u16string renderPage(CvxTextRenderer& renderer, VX_INSTANCE& instance, int pageSize);  // lines of rows; 0: all
