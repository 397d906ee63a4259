#include "engine/web/xhtml/published_files.h"

#include "platform/files/output_file.h"
#include "platform/settings/settings.h"
#include "platform/text/unicode.h"

#include <algorithm>
#include <chrono>
#include <filesystem>
#include <map>
#include <memory>
#include <mutex>
#include <random>
#include <set>
#include <span>

namespace {

using Clock = std::chrono::steady_clock;
constexpr int pagesOfSession = 4096;  // their numbers follow that of the session

struct Session {
    int page = 0;
    std::uint32_t generation = 0;
    bool hasSheets = false;  // for all of its pages
    std::set<std::string> files;
    Clock::time_point lastUse = Clock::now();
};

// Of this program. Those of an earlier one are only known by what browsers post.
struct Sessions {
    std::mutex lock;
    std::map<int, Session> live;

    // Rows of a database lie under these numbers, so nobody can guess the next one. A context holds up to nine digits.
    int newNumber() {
        static std::random_device random;
        std::uniform_int_distribution<int> numbers(pagesOfSession, 999'000'000);
        while (true) {
            const int number = numbers(random);
            const auto next = live.lower_bound(number - pagesOfSession);
            if (next == live.end() || next->first > number + pagesOfSession) return number;
        }
    }

    void forgetOld() {
        const std::chrono::hours kept(settingNumber(u"VureDirud Behavior", u"XMLSessionHours", 24));
        std::erase_if(live, [&](const auto& each) {
            if (Clock::now() - each.second.lastUse < kept) return false;
            for (const std::string& file : each.second.files) removeFile(file);
            return true;
        });
    }

    static void removeFile(const std::string& path) {
        std::error_code ignored;  // somebody else may have removed it
        std::filesystem::remove(path, ignored);
    }
};
Sessions& sessions() {
    static Sessions all;
    return all;
}

std::filesystem::path pathOf(std::u16string_view name) {
    std::u16string local(name);
    std::ranges::replace(local, u'\\', u'/');
    return toUtf8(local);
}

// One level is made where it is missing.
bool vxCheckFolder(std::u16string_view folder, bool create) {
    std::error_code failure;
    const std::filesystem::path path = pathOf(folder);
    if (create) std::filesystem::create_directory(path, failure);
    return std::filesystem::is_directory(path, failure);
}

std::u16string addressOfFolder(std::u16string_view folder) {
    std::u16string address = u"file:///" + std::u16string(folder);
    std::ranges::replace(address, u'\\', u'/');
    std::replace(address.begin() + 8, address.end(), u':', u'|');
    return address;
}

}  // namespace

StyleFiles styleFilesFor(const PageOfRows& page) {
    const std::int64_t onPage = std::int64_t{page.pageSize} * page.rowsPerDetail, lastPage = page.rows - onPage;
    if (page.pageSize == 0 || page.dependsOnRows) return {true, true};
    return {page.rows <= onPage || (page.firstRow >= lastPage && (!page.xmlWeb || page.hasSummary)),
            page.rows < onPage || (page.firstRow > lastPage && !page.xmlWeb) ||
                (page.firstRow >= lastPage && page.hasSummary)};
}

PublishedFiles::PublishedFiles(const PublishWish& wish) : wish_(wish), style_(wish.style) {
    const PageOfSession& posted = wish.posted;
    {
        Sessions& all = sessions();
        const std::lock_guard guard(all.lock);
        const auto live = all.live.find(posted.session);
        // A page that somebody changed must not name files of others.
        const bool isOther = live != all.live.end() &&
                             (live->second.page != posted.page || live->second.generation != posted.generation);
        isFirst_ = posted.session <= 0 || posted.page < 0 || isOther || posted.page + 1 >= pagesOfSession;
        hasSheets_ = !isFirst_ && live != all.live.end() && live->second.hasSheets;
        session_ = !isFirst_ ? posted.session : wish.hasRows ? all.newNumber() : 0;
        page_ = isFirst_ ? 0 : posted.page + 1;
    }
    for (std::size_t file = 0; file < pageFileCount; ++file)
        files_[file] = MakeFileLocation(static_cast<PageFile>(file), session_ + page_);
}

bool PublishedFiles::isOfPage(PageFile file) const {
    return file == PageFile::data || file == PageFile::rowScript ||
           (style_.numbered && file != PageFile::controlScript);
}

std::u16string PublishedFiles::nameOf(PageFile file, int number) const {
    std::u16string digits;
    if (isOfPage(file) || wish_.sessionSpecific) appendNumber(digits, isOfPage(file) ? number : session_);
    switch (file) {
        case PageFile::styleSheet:
            return digits + u".css";
        case PageFile::secondStyleSheet:
            return u'2' + digits + u".css";
        case PageFile::data:
            return digits + u".xml";
        case PageFile::transform:
            return (wish_.legacyXsl ? u"2" : u"") + digits + u".xsl";
        case PageFile::controlScript:
            return u"_control" + digits + u".js";
        default:
            return u"_rows" + digits + u".js";
    }
}

PublishedFiles::Location PublishedFiles::MakeFileLocation(PageFile file, int number) {
    const PublishPlace& place = file == PageFile::data               ? wish_.data
                                : file == PageFile::transform        ? wish_.transforms
                                : file <= PageFile::secondStyleSheet ? wish_.styleSheets
                                                                     : wish_.scripts;
    std::u16string_view folder = place.publishPath;
    std::u16string base(place.resourceBase), prefix(wish_.prefix);
    missesPlace_ |= base.empty() || folder.empty();
    if (!place.resourceBase.given() && folder.find(u'\\') != folder.npos) base = addressOfFolder(folder);
    if (!folder.empty() && !vxCheckFolder(folder, false)) {
        const std::size_t end = folder.find_last_of(u"/\\");
        const std::u16string_view last = end == folder.npos ? folder : folder.substr(end + 1);
        if (const std::size_t ending = last.rfind(u'.'); ending != last.npos) {
            prefix = last.substr(0, ending);
            folder = end == folder.npos ? u"" : folder.substr(0, end + 1);
        }
    }
    if (!folder.empty() && !vxCheckFolder(folder, true)) return {};
    const std::u16string name = prefix + nameOf(file, number);
    if (!base.empty() && !base.ends_with(u'/')) base += u'/';
    return {base + name, folder.empty() ? toUtf8(name) : (pathOf(folder) / toUtf8(name)).string()};
}

bool PublishedFiles::hasFile(PageFile file) const {
    std::error_code failure;
    return at(file).isWritten || (!at(file).isDropped && std::filesystem::exists(at(file).path, failure));
}

std::optional<PageFile> PublishedFiles::publish() {
    std::vector<std::pair<PageFile, std::unique_ptr<OutputFile>>> written;
    for (std::size_t number = 0; number < pageFileCount; ++number) {
        const Location& file = files_[number];
        if (!file.isWritten) continue;
        const auto kind = static_cast<PageFile>(number);
        auto output = file.path.empty() ? nullptr : OutputFile::replace(file.path);
        if (!output || !output->write(std::as_bytes(std::span(file.content)))) return kind;
        written.emplace_back(kind, std::move(output));
    }
    for (const auto& [kind, output] : written)
        if (!output->finish()) return kind;
    for (const Location& file : files_)
        if (file.isDropped) Sessions::removeFile(file.path);
    removeEarlier();
    return {};
}

// The files of the page before this one, which nobody reads any more.
void PublishedFiles::removeEarlier() {
    Sessions& all = sessions();
    const std::lock_guard guard(all.lock);
    if (session_ == 0) return;
    Session& session = all.live[session_];
    for (std::size_t number = 0; number < pageFileCount; ++number) {
        const auto file = static_cast<PageFile>(number);
        if (at(file).isWritten && (isOfPage(file) || wish_.sessionSpecific)) session.files.insert(at(file).path);
        const bool isScriptOrData = file == PageFile::data || file == PageFile::rowScript;
        const bool isOfSession = page_ == 1 && wish_.sessionSpecific;  // whose number is that of its first page
        if (isFirst_ || !isOfPage(file) || (isOfSession && !isScriptOrData)) continue;
        const std::string earlier = MakeFileLocation(file, session_ + page_ - 1).path;
        Sessions::removeFile(earlier);
        session.files.erase(earlier);
    }
    session.hasSheets |= !style_.numbered && at(PageFile::styleSheet).isWritten;
    session.page = page_;
    session.generation = wish_.generation;
    session.lastUse = Clock::now();
    all.forgetOld();
}
