#include "engine/web/xhtml/published_files.h"

#include "engine/web/posted/context.h"
#include "platform/files/output_file.h"
#include "platform/settings/settings.h"
#include "platform/text/unicode.h"
#include "platform/values/encryption.h"
#include "platform/values/number_text.h"

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <map>
#include <memory>
#include <mutex>
#include <random>
#include <span>

namespace {

std::chrono::hours timeKept() {
    return std::chrono::hours(settingNumber(u"VureDirud Behavior", u"XMLSessionHours", 24));
}

// Returns a number for a new session. It has at most nine digits, because parseContext() can't tell numbers above
// 1,000,000,000 apart when a page comes back.
int newSession() {
    static thread_local std::random_device random;
    return std::uniform_int_distribution(1, 999'000'000)(random);
}

// Whether to look for old files whose paths begin with this text. This is done only once an hour.
bool shallLookThrough(const std::string& files) {
    using Clock = std::chrono::steady_clock;
    static std::mutex lock;
    static std::map<std::string, Clock::time_point> lookedThrough;
    const std::lock_guard guard(lock);
    const auto [last, isNew] = lookedThrough.try_emplace(files, Clock::now());
    if (!isNew && Clock::now() - last->second < std::chrono::hours(1)) return false;
    last->second = Clock::now();
    return true;
}

// The names of files that belong to one page or session end in a signature that only we can make, as in
// "webVX_rows573126493_0f1e2d3c4b5a6978.js". If the user goes back in the browser and then does something else, there
// are two pages with the same number. Their signatures differ. Otherwise the browser would use the files of the first
// page for the second one.
constexpr std::size_t lettersOfName = 16;
std::u16string lettersOf(std::u16string_view text) { return signatureOf(contextKey(), text).substr(0, lettersOfName); }

std::u16string numbered(int number, std::uint32_t generation) {
    const std::u16string digits = decimalText(number);
    return digits + u'_' + lettersOf(digits + u' ' + std::u16string(decimalText(generation)));
}

bool isOurs(std::string_view name) {
    const std::size_t ending = name.rfind('.'), letters = name.rfind('_', ending);
    if (ending == name.npos || letters == name.npos || ending - letters != lettersOfName + 1) return false;
    constexpr std::string_view endings[] = {".css", ".xml", ".xsl", ".js"};
    return name.substr(letters + 1, lettersOfName).find_first_not_of("0123456789abcdef") == name.npos &&
           std::ranges::find(endings, name.substr(ending)) != std::end(endings);
}

namespace fs = std::filesystem;

void removeFile(const std::string& path) {
    std::error_code ignored;  // another process may have deleted it
    fs::remove(path, ignored);
}

// Deletes old files, even those of a program that has ended. A shared file that new pages still use is not old, because
// each of them touches it. Other programs may keep files in the same folder whose names have a similar ending, so the
// beginning must match, too.
void removeOldBeginningWith(const fs::path& start) {
    const fs::path folder = start.parent_path();
    const std::string begin = start.filename().string();
    std::error_code failure;
    const fs::file_time_type oldest = fs::file_time_type::clock::now() - timeKept();
    for (fs::directory_iterator file(folder, failure), end; !failure && file != end; file.increment(failure)) {
        std::error_code isGone;
        const std::string name = file->path().filename().string();
        if (name.starts_with(begin) && isOurs(name) && file->last_write_time(isGone) < oldest && !isGone)
            removeFile(file->path());
    }
}

std::optional<std::string> contentOf(const std::string& path) {
    std::ifstream file(path, std::ios::binary);
    if (!file) return {};
    return std::string(std::istreambuf_iterator<char>(file), {});
}

void touch(const std::string& path) {
    std::error_code ignored;
    fs::last_write_time(path, fs::file_time_type::clock::now(), ignored);
}

std::filesystem::path pathOf(std::u16string_view name) {
    std::u16string local(name);
    std::ranges::replace(local, u'\\', u'/');
    return toUtf8(local);
}

// Whether the folder exists. If `create` is set, it is created, but not the folders above it.
bool vxCheckFolder(std::u16string_view folder, bool create) {
    std::error_code failure;
    const std::filesystem::path path = pathOf(folder);
    if (create) std::filesystem::create_directory(path, failure);
    return std::filesystem::is_directory(path, failure);
}

std::u16string addressOfFolder(std::u16string_view folder) {
    std::error_code failure;
    const bool isOfAnotherSystem = folder.find(u'\\') != folder.npos;
    std::u16string path =
        isOfAnotherSystem ? std::u16string(folder) : fs::absolute(pathOf(folder), failure).generic_u16string();
    std::ranges::replace(path, u'\\', u'/');
    std::ranges::replace(path, u':', u'|');
    return u"file:///" + path.substr(std::min(path.find_first_not_of(u'/'), path.size()));
}

}  // namespace

bool hasOwnSheets(const PageOfRows& page) {
    const std::int64_t onPage = std::int64_t{page.pageSize} * page.rowsPerDetail, lastPage = page.rows - onPage;
    return page.pageSize == 0 || page.dependsOnRows || page.rows < onPage || page.firstRow > lastPage ||
           (page.firstRow >= lastPage && page.hasSummary);
}

PublishedFiles::PublishedFiles(const PublishOptions& options) : options_(options) {
    const bool isFirst = options.posted.session <= 0 || options.posted.page < 0;
    session_ = isFirst ? newSession() : options.posted.session;
    page_ = isFirst ? 0 : options.posted.page + 1;
    const struct {
        PageFile file;
        bool isNeeded;
        std::u16string_view ending;
    } kinds[] = {{PageFile::styleSheet, true, u".css"},
                 {PageFile::data, options.hasData, u".xml"},
                 {PageFile::transform, options.hasTransform, u".xsl"},
                 {PageFile::controlScript, options.hasScripts, u".js"}};
    for (const auto& [file, isNeeded, ending] : kinds)
        if (isNeeded && missingPlace_.empty() &&
            (placeOf(file).resourceBase.empty() || placeOf(file).publishPath.empty()))
            missingPlace_ = ending;
}

PublishedFiles::~PublishedFiles() {
    for (const Location& file : files_)
        if (file.isTaken) removeFile(file.path);
}

bool PublishedFiles::isOfPage(PageFile file) const {
    return file == PageFile::data || file == PageFile::rowScript ||
           (options_.hasOwnSheets && file != PageFile::controlScript);
}

const PublishPlace& PublishedFiles::placeOf(PageFile file) const {
    return file == PageFile::data               ? options_.data
           : file == PageFile::transform        ? options_.transforms
           : file <= PageFile::secondStyleSheet ? options_.styleSheets
                                                : options_.scripts;
}

// Returns where a file is written, and its address. If the path in the settings is that of a file, not of a folder, the
// names of the published files begin with the name of that file, without its ending.
PublishedFiles::Location PublishedFiles::locate(PageFile file, std::u16string_view number) const {
    struct Name {
        std::u16string_view start, ending;
    };
    const Name names[pageFileCount] = {{u"", u".css"},        {u"2", u".css"},
                                       {u"", u".xml"},        {options_.legacyXsl ? u"2" : u"", u".xsl"},
                                       {u"_control", u".js"}, {u"_rows", u".js"}};
    const PublishPlace& place = placeOf(file);
    std::u16string_view folder = place.publishPath;
    std::u16string base(place.resourceBase), name = options_.prefix;
    if (!folder.empty() && !vxCheckFolder(folder, false)) {
        const std::size_t end = folder.find_last_of(u"/\\");
        const std::u16string_view last = end == folder.npos ? folder : folder.substr(end + 1);
        if (const std::size_t ending = last.rfind(u'.'); ending != last.npos) {
            name = last.substr(0, ending);
            folder = end == folder.npos ? u"" : folder.substr(0, end + 1);
        }
    }
    if (!place.resourceBase.given() && !folder.empty()) base = addressOfFolder(folder);
    if (!folder.empty() && !vxCheckFolder(folder, true)) return {};
    const auto& [start, ending] = names[static_cast<std::size_t>(file)];
    const fs::path common = pathOf(folder) / toUtf8(name);
    ((name += start) += number) += ending;
    if (!base.empty() && !base.ends_with(u'/')) base += u'/';
    return {base + name, folder.empty() ? toUtf8(name) : (pathOf(folder) / toUtf8(name)).string(), common.string()};
}

const std::u16string& PublishedFiles::put(PageFile file, std::string content) {
    Location& location = at(file);
    location = locate(file, isOfPage(file)             ? numbered(session_ + page_, options_.generation)
                            : options_.sessionSpecific ? numbered(session_, 0)
                                                       : std::u16string());
    location.content = std::move(content);
    location.isWritten = true;
    if (isOfPage(file)) return location.url;
    // Browsers may keep a copy of a file for days. If the file is deleted in the meantime, another one can get its
    // name. So the address contains a hash of the content.
    const std::u16string sign = decimalText(static_cast<std::uint32_t>(std::hash<std::string>()(location.content)));
    share(file);
    return (location.url += location.url.find(u'?') == location.url.npos ? u'?' : u'&') += sign;
}

// Chooses the name of a file that several pages can share. If there is no file with the usual name yet, reserves this
// name with an empty file. If there is one with the same content, the page uses it. If its content is different, for
// example because another report has published its styles there, the file of this page gets another name, which depends
// on its content.
void PublishedFiles::share(PageFile file) {
    Location& location = at(file);
    if (std::FILE* const taken = std::fopen(location.path.c_str(), "wx")) {
        std::fclose(taken);
        location.isTaken = true;
        return;
    }
    const auto there = contentOf(location.path);
    if (!there) return;  // the file can't be created; publish() reports that
    if (*there != location.content) {
        Location own = locate(file, u'_' + lettersOf(fromUtf8(location.content)));
        own.content = std::move(location.content);
        own.isWritten = !fs::exists(own.path);
        location = std::move(own);
    } else {
        location.isWritten = false;
    }
    if (!location.isWritten) touch(location.path);
}

std::optional<PageFile> PublishedFiles::publish() {
    std::vector<std::pair<PageFile, std::unique_ptr<OutputFile>>> written;
    for (std::size_t number = 0; number < pageFileCount; ++number) {
        const Location& file = files_[number];
        if (!file.isWritten) continue;
        const auto kind = static_cast<PageFile>(number);
        auto output = file.path.empty() ? nullptr : OutputFile::replace(file.path, OutputFile::Kept::whileItRuns);
        if (!output || !output->write(std::as_bytes(std::span(file.content)))) return kind;
        written.emplace_back(kind, std::move(output));
    }
    for (const auto& [kind, output] : written) {
        if (!output->finish()) return kind;
        at(kind).isTaken = false;
    }
    removeEarlier();
    return {};
}

// Deletes the files of the previous page, and old files that other sessions have left.
void PublishedFiles::removeEarlier() const {
    const PageOfSession& posted = options_.posted;
    for (std::size_t file = 0; page_ > 0 && file < pageFileCount; ++file)
        removeFile(locate(static_cast<PageFile>(file), numbered(session_ + posted.page, posted.generation)).path);
    for (const Location& file : files_)
        if (fs::path(file.start).has_parent_path() && shallLookThrough(file.start)) removeOldBeginningWith(file.start);
}
