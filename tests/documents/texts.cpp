// Texts that the user can edit in the report, and those that need a word processor
#include "engine/documents/text_document.h"

#include <gtest/gtest.h>

namespace {

TEST(TextDocument, canBeEditedInTheReportOnlyIfNothingWouldBeLost) {
    const struct {
        std::string text;
        // Expected to be true for plain text and for fonts, colours and bold, but false for a
        // style sheet, page sizes, a field, a footnote or a table row.
        bool isWhole;
    } cases[] = {
        {"Dear Ann", true},
        {"{\\rtf1\\ansi{\\fonttbl{\\f0 Arial;}}{\\colortbl;\\red255\\green0\\blue0;}\\f0 Dear \\b\\cf1 Ann\\par}",
         true},
        {"{\\rtf1\\ansi{\\stylesheet{\\s0 Normal;}}\\paperw11906\\margl1134 Dear Ann\\par}", false},
        {"{\\rtf1\\ansi Dear {\\field{\\*\\fldinst HYPERLINK \"ann\"}{\\fldrslt Ann}}\\par}", false},
        {"{\\rtf1\\ansi Dear Ann{\\footnote and Bob}\\par}", false},
        {"{\\rtf1\\ansi\\trowd\\cellx1000 Dear\\cell Ann\\cell\\row}", false},
        {"Dear J\xF6rg", false},  // in another encoding
    };
    for (const auto& [text, isWhole] : cases) {
        // The span ends before the terminating null, and the bytes go in undecoded, so F6 arrives
        // as a lone byte, which is not valid UTF-8.
        const auto document = textDocumentIn(LargeBytes(std::as_bytes(std::span(text))));
        // Even a text that is not whole must give a document. A failure ends the test here, before
        // the dereference below.
        ASSERT_TRUE(document) << text;
        EXPECT_EQ(document->isWhole, isWhole) << text;
    }
}

}  // namespace
