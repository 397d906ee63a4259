// The settings for an XHTML page, and where its files are published.
#pragma once

#include "engine/web/gen_args.h"
#include "engine/web/xhtml/published_files.h"

#include <string>

enum class ClientTransform : std::uint8_t { mozilla, msxml25, msxml40 };

struct CvxXHTMLGenArgs : CvxWebGenArgs {
    enum class Purpose : std::uint8_t { page, xmlWeb, buildTemplate };
    CvxXHTMLGenArgs(VX_INSTANCE& instance, Purpose purpose);
    // For a nested report. The page may contain it once for each row, each time with another number.
    CvxXHTMLGenArgs(VX_INSTANCE& child, const CvxXHTMLGenArgs& parent, std::u16string_view object, int number);

    std::u16string idPrefix;      // for the names of elements
    int firstRow = -1, end = -1;  // rows, counted from 0, without `end`; -1 for no limit
    int nestedNumber = 0;         // number among all nested reports of the page
    bool inlineXml = false;       // the page itself contains the data and the scripts of its rows
    bool legacyXsl = false;
    ClientTransform transform = ClientTransform::msxml40;

    PublishOptions publishOptions(VX_INSTANCE& instance) const;

private:
    void detectBrowser(VX_INSTANCE& instance);
    void setPrefix();
};
