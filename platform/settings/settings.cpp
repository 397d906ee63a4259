/*
 * Looks up values in INI files and rereads these when they change. setting() uses one shared
 * ProductSettings, whose refresh() checks the files at most once a second and raises `generation`
 * after a change, so that other code knows when its caches are old. Profiles are kept apart, in a
 * small map with its own lock and a Watch for each. The functions for numbers and switches are
 * built on the ones for text.
 */
#include "platform/settings/settings.h"

#include "platform/settings/ini_file.h"
#include "platform/text/unicode.h"

#include <time.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <cstdlib>
#include <map>
#include <mutex>
#include <vector>

std::string ownSettingsFolder() {
    // A relative path in XDG_CONFIG_HOME is ignored, and HOME is tried instead.
    if (const auto folder = environmentVariable("XDG_CONFIG_HOME"); folder && folder->starts_with('/'))
        return *folder + "/orvex";
    if (const auto home = environmentVariable("HOME"); home && home->starts_with('/')) return *home + "/.config/orvex";
    return {};
}

namespace {

constexpr std::size_t longestProfileText = 255;
// How many profiles are kept in memory. A profile contains all settings files of one name.
constexpr std::size_t maxProfiles = 16;

std::string programFolder() {
    char path[4096];
    const ssize_t length = ::readlink("/proc/self/exe", path, sizeof path);
    // readlink() adds no terminating zero and returns -1 on failure, which becomes length 0. Then
    // rfind() finds nothing, npos + 1 is 0, and the folder is empty. Otherwise the result keeps
    // its slash: /opt/bin/app gives /opt/bin/.
    const std::string program(path, std::max<ssize_t>(length, 0));
    return program.substr(0, program.rfind('/') + 1);
}

// Returns the paths of a settings file: first that of the user, then that for all users.
std::vector<std::string> settingsFiles(const std::string& name) {
    std::vector<std::string> paths;
    if (const std::string folder = ownSettingsFolder(); !folder.empty()) paths.push_back(folder + "/" + name);
    paths.push_back("/etc/orvex/" + name);
    return paths;
}

std::vector<std::string> profileFiles(const std::string& name) {
    if (name.starts_with('/')) return {name};
    // A name that could lead to another folder gets no files at all, so lookups in it yield the
    // fallback.
    if (name.empty() || name.find_first_of("/\\") != name.npos || name == "." || name == "..") return {};
    std::vector<std::string> paths = settingsFiles(name);
    if (const std::string folder = programFolder(); !folder.empty()) paths.push_back(folder + name);
    return paths;
}

// Says when to check settings files for changes. Some settings are read very often, for example for each date that is
// converted from text, and checking the files each time would be slow. So isDue() returns true at most once in each
// second of the clock.
class Watch {
public:
    bool isDue() {
        timespec now;
        ::clock_gettime(CLOCK_MONOTONIC_COARSE, &now);
        // The first test avoids a write while the second is still the same. If several threads
        // pass it together, exchange() shows the old value to just one of them.
        return lookedAt_ != now.tv_sec && lookedAt_.exchange(now.tv_sec) != now.tv_sec;
    }

private:
    std::atomic<std::int64_t> lookedAt_ = -1;
};

struct ProductSettings {
    std::mutex lock;
    std::optional<IniFiles> files;
    bool isSetByTest = false;
    Watch watch;
    std::atomic<std::uint32_t> generation = 1;

    void refresh() {
        // Tested before locking, so calls within the same second don't touch the mutex here.
        if (!watch.isDue()) return;
        const std::lock_guard guard(lock);
        if (isSetByTest) return;
        if (!files) files.emplace(settingsFiles("settings.ini"));
        if (files->refresh()) ++generation;
    }
};

ProductSettings& product() {
    static ProductSettings settings;
    return settings;
}

struct Profile {
    IniFiles files;
    Watch watch;

    explicit Profile(const std::string& name) : files(profileFiles(name)) {}
};

Text textIn(const IniFiles& files, std::u16string_view section, std::u16string_view key, std::u16string_view fallback) {
    const std::u16string* found = files.find(section, key);
    return found ? Text(*found) : Text(fallback);
}

}  // namespace

Text setting(std::u16string_view section, std::u16string_view key, std::u16string_view fallback) {
    ProductSettings& settings = product();
    settings.refresh();
    const std::lock_guard guard(settings.lock);
    return settings.files ? textIn(*settings.files, section, key, fallback) : Text(fallback);
}

int settingNumber(std::u16string_view section, std::u16string_view key, int fallback) {
    const Text text = setting(section, key);
    return text.empty() ? fallback : wholeNumberIn(text);
}

bool settingIsOn(std::u16string_view section, std::u16string_view key) {
    const Text text = setting(section, key);
    return isWord(text, "yes") || isWord(text, "true") || text == u"1";
}

Text profileText(std::u16string_view file, std::u16string_view section, std::u16string_view key,
                 std::u16string_view fallback) {
    static std::mutex lock;
    static std::map<std::string, Profile> profiles;
    const std::string name = toUtf8(file);
    const std::lock_guard guard(lock);
    // A 17th name empties the whole map instead of finding the oldest profile. Names in use are
    // then read from disk again.
    if (profiles.size() >= maxProfiles && !profiles.contains(name)) profiles.clear();
    // Builds the profile inside the map, since the atomic in Watch can't be copied or moved.
    Profile& profile = profiles.try_emplace(name, name).first->second;
    if (profile.watch.isDue()) profile.files.refresh();
    const Text text = textIn(profile.files, section, key, fallback);
    return text.size() <= longestProfileText ? text : Text(text.view().substr(0, longestProfileText));
}

// Reads spaces, a minus sign and digits. Ignores the rest of the text.
int wholeNumberIn(std::u16string_view text) {
    std::size_t at = std::min(text.find_first_not_of(u' '), text.size());
    const bool isNegative = at < text.size() && text[at] == u'-';
    std::int64_t number = 0;
    // Stops as soon as the number exceeds INT32_MAX, so that number * 10 can't overflow 64 bits
    // however many digits follow. 99999999999 stops at 9999999999 and is clamped to 2147483647;
    // -12 cm gives -12.
    for (at += isNegative; at < text.size() && isDigit(text[at]) && number <= INT32_MAX; ++at)
        number = number * 10 + (text[at] - u'0');
    return static_cast<int>(std::clamp<std::int64_t>(isNegative ? -number : number, INT32_MIN, INT32_MAX));
}

IniFiles profileNow(std::u16string_view file) { return IniFiles(profileFiles(toUtf8(file))); }

int profileNumber(std::u16string_view file, std::u16string_view section, std::u16string_view key, int fallback) {
    const Text text = profileText(file, section, key, {});
    return text.empty() ? fallback : wholeNumberIn(text);
}

std::optional<std::string> environmentVariable(const char* name) {
    const char* value = std::getenv(name);
    return value ? std::optional<std::string>(value) : std::nullopt;
}

void useSettings(std::u16string_view contents) {
    ProductSettings& settings = product();
    const std::lock_guard guard(settings.lock);
    settings.isSetByTest = true;
    // Without paths there is nothing on disk that could replace the text, and isSetByTest keeps
    // refresh() away from it.
    settings.files.emplace(std::vector<std::string>());
    settings.files->add(contents);
    ++settings.generation;
}

void useSettingsFiles() {
    ProductSettings& settings = product();
    const std::lock_guard guard(settings.lock);
    settings.isSetByTest = false;
    settings.files.emplace(settingsFiles("settings.ini"));
    ++settings.generation;
}

std::uint32_t settingsGeneration() {
    // Checks the files first, so that code that asks only for the number notices a change too.
    product().refresh();
    return product().generation;
}
