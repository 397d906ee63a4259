// The files of a page: where they are written, how the page calls them, and when they go.
//
// Every request of a browser has a page of its own, and the pages of one browser make a session. Data and rows of a
// page lie in numbered files, which go when the next page is there; letters behind the number keep others from guessing
// it. Style sheets and scripts that fit other pages, too, are shared: whoever finds another content under their name
// takes a name of his own. Browsers read the files while others are written, so each takes its place whole, and all of
// a page or none.
//
//     PublishedFiles files(wish);
//     page.link(files.put(PageFile::styleSheet, css));
//     files.publish();
#pragma once

#include "platform/text/text.h"

#include <array>
#include <cstdint>
#include <optional>
#include <string>

enum class PageFile : std::uint8_t { styleSheet, secondStyleSheet, data, transform, controlScript, rowScript };
inline constexpr std::size_t pageFileCount = 6;

// Whether other pages can have the style sheets of one
struct PageOfRows {
    int rows = 0, rowsPerDetail = 1;  // of the report
    int pageSize = 0, firstRow = 0;   // lines of rows, and a row from 0
    bool hasSummary = false;
    bool dependsOnRows = false;  // there are groups, or looks and addresses that differ between rows
};
bool hasOwnSheets(const PageOfRows& page);

struct PublishPlace {
    Text resourceBase, publishPath;  // how browsers call the folder, and the folder or a file in it
};
struct PageOfSession {
    int session = 0, page = 0;
    std::uint32_t generation = 0;  // 0: not known
};

struct PublishOptions {
    std::u16string prefix;  // of all names
    PublishPlace styleSheets, data, transforms, scripts;
    PageOfSession posted;  // the page that the browser had
    std::uint32_t generation = 0;
    bool hasOwnSheets = false, sessionSpecific = false, legacyXsl = false;
    bool hasScripts = true, hasTransform = false, hasData = false;
};

class PublishedFiles {
public:
    explicit PublishedFiles(const PublishOptions& options);
    ~PublishedFiles();
    PublishedFiles(const PublishedFiles&) = delete;
    PublishedFiles& operator=(const PublishedFiles&) = delete;

    int session() const { return session_; }
    int page() const { return page_; }
    std::u16string_view missingPlace() const { return missingPlace_; }  // of which files nobody says where they go

    const std::u16string& put(PageFile file, std::string content);  // its address
    std::optional<PageFile> publish();                              // the one that cannot be written; then none is

private:
    struct Location {
        std::u16string url;
        std::string path;   // empty: there is no such folder
        std::string start;  // of the paths of all files of these pages
        std::string content;
        bool isWritten = false;
        bool isTaken = false;  // the name is ours, and the file still empty
    };
    Location& at(PageFile file) { return files_[static_cast<std::size_t>(file)]; }
    const PublishPlace& placeOf(PageFile file) const;
    Location locate(PageFile file, std::u16string_view number) const;
    bool isOfPage(PageFile file) const;  // the others serve a session, or all of them
    void share(PageFile file);
    void removeEarlier() const;

    const PublishOptions options_;
    std::array<Location, pageFileCount> files_;
    int session_ = 0, page_ = 0;
    std::u16string_view missingPlace_;
};
