// Makes web pages from reports.
//
//     gen_args.h      the settings of the report, and what the browser can do
//     layouts.h       where objects are placed on the page
//     page.h          what surrounds the objects
//     renderer.h      the objects, for pages of any kind
//     page_writer.h   the interface for writing elements; tag_writer.h writes them as tags
//     context.h       what the user did on a page (engine/web/posted)
#pragma once

#include "engine/layout/text_renderer.h"
#include "engine/model/instance.h"

#include <optional>
#include <string>

class LongText;  // platform/files

struct PageParts {
    // The title is the complete element <title> with a line end. It is empty for a web report, unless `plainPage` is
    // set. The body is what belongs between <body> and </body>.
    std::u16string title, body;
};
struct PageOptions {
    bool noInputForm = false;  // the page is only for reading
    bool plainPage = false;    // without the scripts of a web report
    bool allRows = false;      // ignores the page size, because a file has no next page
    // If set, the contents of the page are collected in this text, which saves memory if there are many rows. Write it
    // after the returned body. The contents of a composite report are all in the body.
    LongText* rows = nullptr;
};
PageParts vxGenerateHTMLTable(VX_INSTANCE& instance, PageOptions options = {});

// A form that the browser sends to an address. vxGenerateHTMLForm() (orvex/web.h) explains the members.
struct FormOptions {
    Text actionUrl;
    int firstRow = 0, lastRow = 0, firstColumn = 0, lastColumn = 0;
};
// Makes the form. Returns std::nullopt if placesObjects() returns false.
std::optional<std::u16string> makeHTMLForm(VX_INSTANCE& instance, const FormOptions& options);

// Whether the report has objects to place on a page, band by band. At least one object must have a name. Returns false
// for composite, rich text and OLE reports. A report that is a chart counts only if `withGraph` is set.
bool placesObjects(const VX_INSTANCE& instance, bool withGraph);
// Writes a page with a renderer, which decides what rows the page has. `pageSize` only affects expressions such as
// pageCount(). It is the number of rows on a page, or 0 if all rows are on one page. Rows that are side by side count
// as one.
std::u16string renderPage(CvxTextRenderer& renderer, VX_INSTANCE& instance, int pageSize);
