// The files of a page: where they are written, their addresses, and when they are deleted.
//
// Each request of a browser gets a page of its own. If the browser has sent back an earlier page, the new one belongs
// to the same session. The data and the rows of a page are in numbered files, which are deleted when the next page of
// the session is complete. Their names also contain letters that nobody can guess. Style sheets and scripts are shared
// if they fit other pages, too. If there is already a shared file with the same name but another content, the new file
// gets another name. Browsers read files while others are being written. So no file is replaced before all new ones are
// complete.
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

// What decides whether a page needs style sheets of its own, or can share them with other pages
struct PageOfRows {
    int rows = 0, rowsPerDetail = 1;  // of the report
    int pageSize = 0, firstRow = 0;   // of the page; rows that are side by side count as one in `pageSize`
    bool hasSummary = false;
    bool dependsOnRows = false;  // whether other rows need other style sheets, for example because there are groups
};
bool hasOwnSheets(const PageOfRows& page);

struct PublishPlace {
    // Where files are published: the address at which browsers find the folder, and the path of this folder or of a
    // file in it.
    Text resourceBase, publishPath;
};
struct PageOfSession {
    int session = 0, page = 0;
    std::uint32_t generation = 0;  // 0 if not known
};

struct PublishOptions {
    std::u16string prefix;  // the usual beginning of file names
    PublishPlace styleSheets, data, transforms, scripts;
    PageOfSession posted;  // the page that the browser sent back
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
    // Returns the file extension of the first kind of files whose folder or address is missing in the settings. Empty
    // if none is missing.
    std::u16string_view missingPlace() const { return missingPlace_; }

    // Adds a file to the page, and returns its address. The file is written by publish().
    const std::u16string& put(PageFile file, std::string content);
    // Writes all files, except shared ones that are there already. Returns the first one that can't be written, or
    // std::nullopt if there is none.
    std::optional<PageFile> publish();

private:
    struct Location {
        std::u16string url;
        std::string path;  // empty if the folder can't be created
        // The folder and the prefix of the file name. Other published files begin with the same prefix, so
        // removeEarlier() can find old ones by it.
        std::string start;
        std::string content;
        bool isWritten = false;
        bool isTaken = false;  // we have created the file to reserve its name, and it is still empty
    };
    Location& at(PageFile file) { return files_[static_cast<std::size_t>(file)]; }
    const PublishPlace& placeOf(PageFile file) const;
    Location locate(PageFile file, std::u16string_view number) const;
    // Whether only this page uses the file. All others are shared by the pages of a session, or by all pages.
    bool isOfPage(PageFile file) const;
    void share(PageFile file);
    void removeEarlier() const;

    const PublishOptions options_;
    std::array<Location, pageFileCount> files_;
    int session_ = 0, page_ = 0;
    std::u16string_view missingPlace_;
};
