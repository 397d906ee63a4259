/*
 * Checks how settings are found by section and key, how the formats of numbers, dates and
 * currencies follow from them or from the locale, and how processes come to share one secret key.
 * useSettings() replaces the current settings by a text, and useSettingsFiles() by what the user's
 * folder contains; lookups after either call see the new state. That state outlives a test, so the
 * tests reset it at their end. Tests that need files use SettingsFolder, which points
 * XDG_CONFIG_HOME to a fresh folder before anything is read.
 */
#include "platform/settings/settings.h"
#include "platform/values/display_format.h"

#include "platform/settings/regional.h"
#include "platform/settings/user_secret.h"

#include <gtest/gtest.h>
#include <stdlib.h>
#include <sys/stat.h>

#include <filesystem>
#include <fstream>
#include <thread>
#include <vector>

namespace {

// Cuts each UTF-16 unit to one char, which is enough for the ASCII keys and file names in the
// failure messages.
std::string ascii(std::u16string_view text) { return {text.begin(), text.end()}; }

// Replaces the folder of the user's settings by an empty one.
class SettingsFolder : public testing::Test {
protected:
    SettingsFolder() {
        // mkdtemp() writes the final name over the six X, so it needs a string that can be
        // changed.
        std::string pattern = testing::TempDir() + "settingsXXXXXX";
        folder_ = ::mkdtemp(pattern.data());
        std::filesystem::create_directory(folder_ / "orvex");
        ::setenv("XDG_CONFIG_HOME", folder_.c_str(), 1);
    }
    ~SettingsFolder() override {
        ::unsetenv("XDG_CONFIG_HOME");
        std::filesystem::remove_all(folder_);
        // Drops what was read from the removed files, which would otherwise reach the next test.
        useSettings(u"");
    }
    // Replaces a file of the same name. The stream is closed at the end of the statement, so the
    // contents can be read right after the call.
    void write(const std::string& name, std::string_view contents) {
        std::ofstream(folder_ / "orvex" / name, std::ios::binary) << contents;
    }

    std::filesystem::path folder_;
};

}  // namespace

TEST(Settings, areReadBySectionAndKey) {
    // Keys before the first section belong to the section with the empty name. The line with the
    // semicolon is a comment and opens no section, so [intl] stays unknown. Spaces around a value
    // are dropped unless it is quoted, and the first of two equal keys counts, whatever the case
    // of its letters.
    useSettings(
        u"before = any section\r\n"
        u"; [intl]\n"
        u"[Graph]\n  FontName = Liberation Sans  \n"
        u"empty=\nquoted=\" a \"\nsize=12 points\nbelow=-7\nhuge=99999999999\n"
        u"fontname=second\n"
        u"[VureDirud Behavior]\nHTMLThinBorder=Yes\nHTMLClipText=off");
    const struct {
        const char16_t *section, *key, *value;
    } cases[] = {
        {u"graph", u"FONTNAME", u"Liberation Sans"},
        {u"Graph", u"empty", u""},
        {u"Graph", u"quoted", u" a "},
        {u"Graph", u"before", u"none"},
        {u"", u"before", u"any section"},
        {u"intl", u"fontname", u"none"},
    };
    for (const auto& [section, key, value] : cases) EXPECT_EQ(setting(section, key, u"none"), value) << ascii(key);
    // A number ends at the first character that does not fit, so "12 points" is 12. Values that
    // are too large become the largest 32-bit number, and an empty value gives the default,
    // although setting() returns it as empty text.
    EXPECT_EQ(settingNumber(u"Graph", u"size", 1), 12);
    EXPECT_EQ(settingNumber(u"Graph", u"below", 1), -7);
    EXPECT_EQ(settingNumber(u"Graph", u"huge", 1), INT32_MAX);
    EXPECT_EQ(settingNumber(u"Graph", u"empty", 1), 1);
    EXPECT_TRUE(settingIsOn(u"VureDirud Behavior", u"HTMLThinBorder"));
    EXPECT_FALSE(settingIsOn(u"VureDirud Behavior", u"HTMLClipText"));
    EXPECT_FALSE(settingIsOn(u"VureDirud Behavior", u"HTMLEnhancedGrid"));
    useSettings(u"");
}

TEST_F(SettingsFolder, isReadAgainAfterAChange) {
    useSettingsFiles();
    EXPECT_EQ(setting(u"Graph", u"FontName", u"none"), u"none");
    // Without removal of the byte order mark, the first line would not be recognised as a section.
    // The last letter is an escape because a plain "e" would be read as a digit of \x9F.
    write("settings.ini", "\xEF\xBB\xBF[Graph]\nFontName=Gr\xC3\xBC\xC3\x9F\x65");
    useSettingsFiles();
    EXPECT_EQ(setting(u"Graph", u"FontName", u"none"), u"Grüße");
    // The new file takes the place of the old settings instead of being merged with them, so
    // FontName is gone.
    write("settings.ini", "[intl]\nsDecimal=,");
    useSettingsFiles();
    EXPECT_EQ(setting(u"Graph", u"FontName", u"none"), u"none");
    EXPECT_EQ(regionalSettings().decimal, u',');
}

TEST_F(SettingsFolder, filesOutsideOfItAreNotRead) {
    // A text from such a file is cut to 255 characters, here from 300.
    write("orders.ini", "[Ship]\nCity=Oslo\nDays=3\nLong=" + std::string(300, 'x'));
    EXPECT_EQ(profileText(u"orders.ini", u"Ship", u"City", u"none"), u"Oslo");
    EXPECT_EQ(profileNumber(u"orders.ini", u"Ship", u"Days", 1), 3);
    EXPECT_EQ(profileNumber(u"orders.ini", u"Ship", u"Weeks", 1), 1);
    EXPECT_EQ(profileText(u"orders.ini", u"Ship", u"Long", u"none").size(), 255u);

    const std::string whole = (folder_ / "orvex/orders.ini").string();
    EXPECT_EQ(profileText(std::u16string(whole.begin(), whole.end()), u"Ship", u"City", u"none"), u"Oslo");

    // Files in the working directory, paths that lead out of the folder, and anything that is not a normal file are
    // refused.
    const auto before = std::filesystem::current_path();
    // The refused names must fail for the right reason, so the files exist: local.ini is in the
    // working directory, and ../orders.ini leads from there to a real file. The subfolder is
    // refused too, even though it lies inside the folder. Opening the pipe for reading would wait
    // for a writer and hang the test.
    std::filesystem::current_path(folder_ / "orvex");
    write("local.ini", "[Ship]\nCity=Rome");
    std::filesystem::create_directory(folder_ / "orvex/sub");
    ::mkfifo((folder_ / "orvex/pipe.ini").c_str(), 0600);
    std::filesystem::rename(folder_ / "orvex/local.ini", folder_ / "orvex/sub/local.ini");
    std::filesystem::current_path(folder_ / "orvex/sub");
    for (const char16_t* name : {u"local.ini", u"./local.ini", u"sub/local.ini", u"..\\orders.ini", u"../orders.ini",
                                 u"pipe.ini", u"sub", u"", u"/dev/zero"})
        EXPECT_EQ(profileText(name, u"Ship", u"City", u"none"), u"none") << ascii(name);
    // The fixture is about to delete the folder that is still the working directory.
    std::filesystem::current_path(before);
}

TEST(RegionalSettings, replaceInvalidValuesByDefaults) {
    useSettings(u"");
    const RegionalSettings& plain = regionalSettings();
    EXPECT_EQ(plain, RegionalSettings());
    EXPECT_EQ(positiveCurrencyFormat(plain), u"$#,##0.00");
    EXPECT_EQ(negativeCurrencyFormat(plain), u"($#,##0.00)");

    useSettings(
        u"[intl]\nsShortDate=dd.MM.yyyy\nsDecimal=,\nsThousand=.\nsCurrency=Fr.\niCurrency=3\niNegCurr=5\n"
        u"iCurrDigits=0\niMeasure=0\nsLocale=de_CH");
    const RegionalSettings& swiss = regionalSettings();
    EXPECT_EQ(swiss.dateOrder, DateOrder::dayMonthYear);
    // Currency format 3 puts a space before the symbol, and negative format 5 puts none. The dot
    // of "Fr." is escaped since it would mean the decimal point in a format. The format keeps ","
    // for thousands whatever sThousand says, and no digits follow the point because iCurrDigits is
    // 0.
    EXPECT_EQ(positiveCurrencyFormat(swiss), u"#,##0 Fr\\.");
    EXPECT_EQ(negativeCurrencyFormat(swiss), u"-#,##0Fr\\.");
    EXPECT_TRUE(swiss.metric);
    EXPECT_EQ(plain.decimal, u'.');  // an existing reference still has the former settings

    useSettings(
        u"[intl]\nsDecimal=5\nsThousand=.\niCurrency=-1\niNegCurr=8\niCurrDigits=99\niDate=7\nsShortDate=\nsTime=");
    // A digit can't be the decimal mark, so that falls back to a dot. The dot asked for as
    // thousands mark would then mean both, so a comma takes its place.
    RegionalSettings odd;
    odd.thousands = u',';
    EXPECT_EQ(regionalSettings(), odd);
    useSettings(u"");
}

// If the settings do not specify the formats of numbers and dates, the program uses the formats of the desktop.
TEST(RegionalSettings, followTheDesktop) {
    const std::string before = environmentVariable("LC_ALL").value_or("");
    const struct {
        const char* locale;
        std::u16string_view shortDate, longDate, numbers, currency;
        int positive, negative;
        bool metric;
    } cases[] = {
        {"C.UTF-8", u"m/d/yy", u"mmmm d, yyyy", u".,", u"$", 0, 0, false},
        {"en_US.UTF-8", u"m/d/yy", u"mmmm d, yyyy", u".,", u"$", 0, 0, false},
        {"de_DE.UTF-8", u"dd.mm.yy", u"d. mmmm yyyy", u",.", u"€", 3, 5, true},
        {"en_GB.UTF-8", u"dd/mm/yyyy", u"d mmmm yyyy", u".,", u"£", 0, 1, true},
        {"es_ES", u"d/m/yy", u"d \\d\\e mmmm \\d\\e yyyy", u",.", u"€", 3, 5, true},
        {"nonsense!", u"m/d/yy", u"mmmm d, yyyy", u".,", u"$", 0, 0, false},
    };
    for (const auto& wanted : cases) {
        // The locale is looked at when settings are replaced, so the variable has to be set first.
        setenv("LC_ALL", wanted.locale, 1);
        useSettings(u"");
        const RegionalSettings& region = regionalSettings();
        EXPECT_EQ(region.shortDate, wanted.shortDate) << wanted.locale;
        EXPECT_EQ(region.longDate, wanted.longDate) << wanted.locale;
        EXPECT_EQ((std::u16string{region.decimal, region.thousands}), wanted.numbers) << wanted.locale;
        EXPECT_EQ(region.currency, wanted.currency) << wanted.locale;
        EXPECT_EQ(region.positiveCurrency, wanted.positive) << wanted.locale;
        EXPECT_EQ(region.negativeCurrency, wanted.negative) << wanted.locale;
        EXPECT_EQ(region.metric, wanted.metric) << wanted.locale;
        // Letters that are not part of the date must be escaped, as in the Spanish "\d\e", or the
        // format could not be prepared.
        EXPECT_TRUE(DisplayFormat::prepare(region.longDate, FormatKind::date)) << wanted.locale;
    }
    useSettings(u"[intl]\nsDecimal=!");
    EXPECT_EQ(regionalSettings().decimal, u'!');
    // An empty LC_ALL counts as not set, so this also restores an environment that had none.
    setenv("LC_ALL", before.c_str(), 1);
    useSettingsFiles();
}

// Several processes that generate the same web pages can start at the same time. Here, threads stand for them.
TEST_F(SettingsFolder, hasTheSameSecretKeyForAllProcesses) {
    std::vector<std::optional<std::u16string>> keys(8);
    {
        std::vector<std::jthread> programs;
        // Each thread writes its own element, and the vector does not grow meanwhile, so no lock
        // is needed. The threads are joined at the end of the block, before the keys are compared.
        for (auto& key : keys) programs.emplace_back([&key] { key = userSecret(); });
    }
    ASSERT_TRUE(keys[0]);
    for (const auto& key : keys) EXPECT_TRUE(key == keys[0]);
    const std::filesystem::path file = folder_ / "orvex" / "web.key";
    EXPECT_EQ(std::filesystem::status(file).permissions(), std::filesystem::perms{0600});
    // The key is the sole entry, so no temporary file of a thread that came second is left behind.
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder_ / "orvex"), {}), 1);
    std::filesystem::permissions(file, std::filesystem::perms{0644});
    EXPECT_FALSE(userSecret()) << "others may have read it";
}
