// The files of a page: where they are written, how the page calls them, and when they go.
//
// Every request of a browser has a page of its own, and the pages of one browser make a session. Data and rows of a
// page lie in numbered files, which go when the next page is there. Style sheets may serve a whole session, or all of
// them. Browsers read the files while others are written, so each takes its place whole, and all of a page or none.
//
//     PublishedFiles files(wish);
//     page.link(files.url(PageFile::styleSheet));
//     if (files.isWanted(PageFile::styleSheet)) files.put(PageFile::styleSheet, css);
//     files.publish();
#pragma once

#include "platform/text/text.h"

#include <array>
#include <cstdint>
#include <optional>
#include <string>

enum class PageFile : std::uint8_t { styleSheet, secondStyleSheet, data, transform, controlScript, rowScript };
inline constexpr std::size_t pageFileCount = 6;

// Which of its style sheets a page needs for itself
struct PageOfRows {
    int rows = 0, rowsPerDetail = 1;  // of the report
    int pageSize = 0, firstRow = 0;   // lines of rows, and a row from 0
    bool xmlWeb = false, hasSummary = false;
    bool dependsOnRows = false;  // there are groups, or looks and addresses that differ between rows
};
struct StyleFiles {
    bool rewritten = false, numbered = false;
    bool operator==(const StyleFiles&) const = default;
};
StyleFiles styleFilesFor(const PageOfRows& page);

struct PublishPlace {
    Text resourceBase, publishPath;  // how browsers call the folder, and the folder or a file in it
};
struct PageOfSession {
    int session = 0, page = 0;
    std::uint32_t generation = 0;  // 0: not known
};

struct PublishWish {
    std::u16string prefix;  // of all names
    PublishPlace styleSheets, data, transforms, scripts;
    PageOfSession posted;  // the page that the browser had
    std::uint32_t generation = 0;
    StyleFiles style;
    bool hasRows = false, sessionSpecific = false, legacyXsl = false;
};

class PublishedFiles {
public:
    explicit PublishedFiles(const PublishWish& wish);

    int session() const { return session_; }
    int page() const { return page_; }
    const std::u16string& url(PageFile file) const { return at(file).url; }
    bool isFirst() const { return isFirst_; }  // the browser has no page yet
    // Somebody may have removed those of an earlier page.
    bool needsControlScript() const { return isFirst_ || !hasFile(PageFile::controlScript); }
    bool needsStyleFiles(PageFile file) const { return style_.rewritten || !hasSheets_ || !hasFile(file); }
    bool hasOwnSheets() const { return style_.numbered; }  // which fit no other page
    bool hasFile(PageFile file) const;                     // also from an earlier page
    bool missesPlace() const { return missesPlace_; }      // somebody has to say where the files go

    void put(PageFile file, std::string content) { at(file).content = std::move(content), at(file).isWritten = true; }
    void drop(PageFile file) { at(file).isDropped = true; }  // the page has none
    std::optional<PageFile> publish();                       // the one that cannot be written; then none is

private:
    struct Location {
        std::u16string url;
        std::string path, content;  // an empty path: there is no such folder
        bool isWritten = false, isDropped = false;
    };
    Location& at(PageFile file) { return files_[static_cast<std::size_t>(file)]; }
    const Location& at(PageFile file) const { return files_[static_cast<std::size_t>(file)]; }
    Location MakeFileLocation(PageFile file, int number);
    bool isOfPage(PageFile file) const;  // the others serve a session, or all of them
    std::u16string nameOf(PageFile file, int number) const;
    void removeEarlier();

    const PublishWish wish_;
    const StyleFiles style_;
    std::array<Location, pageFileCount> files_;
    int session_ = 0, page_ = 0;
    bool isFirst_ = true, missesPlace_ = false;
    bool hasSheets_ = false;  // that an earlier page of the session wrote for others, too
};
