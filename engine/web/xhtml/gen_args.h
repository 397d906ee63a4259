// What steers a page of elements, and where its files go.
#pragma once

#include "engine/web/gen_args.h"
#include "engine/web/xhtml/published_files.h"

#include <string>

enum class ClientTransform : std::uint8_t { mozilla, msxml25, msxml40 };

struct CvxXHTMLGenArgs : CvxWebGenArgs {
    enum class Purpose : std::uint8_t { page, xmlWeb, buildTemplate };
    CvxXHTMLGenArgs(VX_INSTANCE& instance, Purpose purpose);
    // Of a report within a page, which shows one for each of its rows
    CvxXHTMLGenArgs(VX_INSTANCE& child, const CvxXHTMLGenArgs& parent, std::u16string_view object, int number);

    std::u16string idPrefix;      // of the names of elements
    int firstRow = -1, end = -1;  // -1: as the page says
    int nestedNumber = 0;         // of all reports in the page
    bool inlineXml = false;       // data and rows lie in the page itself
    bool legacyXsl = false;
    ClientTransform transform = ClientTransform::msxml40;

    PublishOptions publishOptions(VX_INSTANCE& instance) const;

private:
    void detectBrowser(VX_INSTANCE& instance);
    void setPrefix();
};
