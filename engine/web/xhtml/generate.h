// Web pages of elements from reports.
//
//     gen_args.h          what the report and the browser want
//     renderer.h          the page and its objects
//     element_writer.h    its elements, and their looks in style_rules.h
//     template_parser.h   what people changed about them
//     xslt_builder.h      the page as a style sheet and data, from which browsers make it
//     published_files.h   where all of that goes
#pragma once

#include "engine/web/xhtml/renderer.h"

#include <memory>
#include <optional>
#include <string>

// The page, with its files written. One that cannot be made is empty; what went wrong with the files is told as the
// report's last message.
std::u16string describeDataXHTML(VX_INSTANCE& instance);
std::u16string describeDataXMLWeb(VX_INSTANCE& instance);

// The page of one row as it is designed, for people who restyle it, and its style sheet as a document.
struct XhtmlTemplate {
    std::u16string page, styleSheet;
};
std::optional<XhtmlTemplate> makeTemplate(VX_INSTANCE& instance);

// A report that is entered for a row of its parent
struct NestedPage {
    std::unique_ptr<CvxXML> document;  // none: it has no objects to place
    int height = 0;                    // positions of its own
};
NestedPage vxGenerateNestedXHTML(VX_INSTANCE& child, CvxXHTMLGenArgs& args, SharedPage& parts);
