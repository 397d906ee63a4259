// Makes XHTML pages from reports.
//
//     gen_args.h          the settings of the report, and what the browser can do
//     renderer.h          the page and its objects
//     element_writer.h    the elements; style_rules.h has their styles
//     template_parser.h   what designers have changed in a template of the page
//     xslt_builder.h      data and a style sheet from which browsers make the page
//     published_files.h   the files in which all of this is published
#pragma once

#include "engine/web/xhtml/renderer.h"

#include <memory>
#include <optional>
#include <string>

// Return the page, and write its files. The text is empty if XHTML pages can't show this kind of report, or if no
// object has a name. If a file can't be written, the last message of the report (`messageText`) says so.
std::u16string describeDataXHTML(VX_INSTANCE& instance);
std::u16string describeDataXMLWeb(VX_INSTANCE& instance);

// A template for designers: the page of one row with names and expressions instead of values, and its style sheet as an
// XML document.
struct XhtmlTemplate {
    std::u16string page, styleSheet;
};
std::optional<XhtmlTemplate> makeTemplate(VX_INSTANCE& instance);

// The page of a nested report, for one row of its parent
struct NestedPage {
    std::unique_ptr<CvxXML> document;  // null if the page can't show this kind of report, or if no object has a name
    int height = 0;                    // in the unit of length of the nested report's page
};
NestedPage vxGenerateNestedXHTML(VX_INSTANCE& child, CvxXHTMLGenArgs& args, SharedPage& parts);
