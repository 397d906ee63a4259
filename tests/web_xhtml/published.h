// Reports whose web pages are written into a folder.
#pragma once

#include "orvex/properties.h"
#include "tests/paint/report.h"
#include "tests/web_xhtml/same_page.h"

#include <cerrno>

// Changes and reads the properties of reports, and gives the files that they publish a folder of
// their own. A `Published` object creates the folder empty and deletes it at the end, so it must
// live as long as its files are needed. After `steer` has directed a report there, tests find the
// files by their names. Texts received from the report functions are copied before `vxStgFree`
// releases them, and a rejected change is reported as a test failure without stopping the test.
inline void change(VX_HANDLE report, const std::u16string& text) {
    const char16_t* const mistake = vxModify(report, text.c_str());
    EXPECT_EQ(toUtf8(mistake ? mistake : u""), "");
    vxStgFree(report, mistake);
}

class Published {
public:
    explicit Published(const std::string& name)
        : folder_(std::filesystem::path(testing::TempDir()) / (program_invocation_short_name + ("_pages_" + name))) {
        std::filesystem::remove_all(folder_);
        std::filesystem::create_directories(folder_);
    }
    ~Published() { std::filesystem::remove_all(folder_); }
    const std::filesystem::path& folder() const { return folder_; }

    void steer(VX_HANDLE report) const {
        // This name hides the function `change`, hence the `::` in the call below. All eight
        // settings go into one text, so each pair ends with a space.
        std::u16string change;
        for (const char16_t* part : {u"cssgen", u"xmlgen", u"xsltgen", u"jsgen"})
            change += std::u16string(u"orvex.") + part + u".publishpath='" + folder_.u16string() + u"' orvex." + part +
                      u".resourcebase='/files' ";
        ::change(report, change);
    }
    // Returns the path of a file with this ending, or an empty text if there is none.
    std::string file(const std::string& ending, const std::string& part = "") const {
        // The order of a directory is unspecified, so `part` should be distinctive if several
        // files share an ending. An empty `part` matches every name.
        for (const auto& each : std::filesystem::directory_iterator(folder_)) {
            const std::string name = each.path().filename();
            if (name.ends_with(ending) && name.find(part) != name.npos) return each.path();
        }
        return {};
    }
    std::string content(const std::string& ending, const std::string& part = "") const {
        return CompiledFromText::contentOf(file(ending, part));
    }
    // Keeps the folder itself, so a report that has been steered to it can publish again.
    void clear() const {
        for (const auto& each : std::filesystem::directory_iterator(folder_)) std::filesystem::remove(each.path());
    }

private:
    const std::filesystem::path folder_;
};

inline std::string describe(VX_HANDLE report, const char16_t* request) {
    const char16_t* const answer = vxDescribe(report, request);
    // A missing answer becomes `gone`, which keeps it apart from an empty one.
    const std::string text = toUtf8(answer ? answer : u"gone");
    vxStgFree(report, answer);
    return text;
}
