// Settings: sections and keys in plain INI files, and the environment.
//
// The product's own settings stand in orvex/settings.ini below the user's configuration folder ($XDG_CONFIG_HOME or
// ~/.config), and for all users in /etc/orvex/settings.ini; the user's file wins key by key. A changed file is noticed
// within a second.
//
// Section and key are compared in any letter case, the first of two equal keys counts, and lines that begin with ";" or
// "#" are comments. A file that cannot be read, or has more than a megabyte, has no settings.
#pragma once

#include "platform/settings/ini_file.h"
#include "platform/text/text.h"

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

// The product's settings. A key without a value is an empty text, not the fallback.
Text setting(std::u16string_view section, std::u16string_view key, std::u16string_view fallback = {});
int settingNumber(std::u16string_view section, std::u16string_view key, int fallback);
bool settingIsOn(std::u16string_view section, std::u16string_view key);  // "yes", "true" or "1"

// The same for a settings file of the application that a definition or a row may name. So the name is either a whole
// path or stands alone, and then the file is looked for in the user's and the system's settings folder and beside the
// program; never in the working directory. The text has at most 255 characters.
Text profileText(std::u16string_view file, std::u16string_view section, std::u16string_view key,
                 std::u16string_view fallback);
int wholeNumberIn(std::u16string_view text);    // what such a file means by one: 0 for other texts
IniFiles profileNow(std::u16string_view file);  // all of it, as it is at this moment
int profileNumber(std::u16string_view file, std::u16string_view section, std::u16string_view key, int fallback);

std::string ownSettingsFolder();  // of the person; empty where there is none

// Nothing when the variable is not set.
std::optional<std::string> environmentVariable(const char* name);

// For tests: from here on the product has exactly these settings, written like a settings file. useSettingsFiles() ends
// that, and reads changed files at once.
void useSettings(std::u16string_view contents);
void useSettingsFiles();

// Goes up with every change, so that what was made of settings knows when to be made again.
std::uint32_t settingsGeneration();
