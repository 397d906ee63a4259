// Settings: sections and keys in plain INI files, and the environment.
//
// The settings of Orvex are in orvex/settings.ini in the user's configuration folder ($XDG_CONFIG_HOME or ~/.config),
// and for all users in /etc/orvex/settings.ini. If a key is in both files, that of the user counts. A changed file is
// noticed within a second.
//
// Upper and lower case are the same in sections and keys. If a file has the same key twice, the first one counts. Lines
// that begin with ";" or "#" are comments. A file has no effect if it can't be read, or is larger than a megabyte.
#pragma once

#include "platform/settings/ini_file.h"
#include "platform/text/text.h"

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

// The settings of Orvex. If a key is missing, setting() and settingNumber() return `fallback`. If a key is there
// without a value, setting() returns an empty text, and settingNumber() returns `fallback`.
Text setting(std::u16string_view section, std::u16string_view key, std::u16string_view fallback = {});
int settingNumber(std::u16string_view section, std::u16string_view key, int fallback);
bool settingIsOn(std::u16string_view section, std::u16string_view key);  // "yes", "true" or "1"

// These functions read a settings file of the program. The name of the file can come from a definition or a row. It is
// either an absolute path or a name without a folder. In the second case, the file can be in the settings folders of
// the user and of the system, or beside the program, but not in the current folder. profileText() returns at most 255
// characters.
Text profileText(std::u16string_view file, std::u16string_view section, std::u16string_view key,
                 std::u16string_view fallback);
// Reads the number at the beginning of a text, such as the value of a key. Returns 0 if there is none.
int wholeNumberIn(std::u16string_view text);
IniFiles profileNow(std::u16string_view file);  // reads the whole file as it is now
int profileNumber(std::u16string_view file, std::u16string_view section, std::u16string_view key, int fallback);

// Returns the user's folder for settings of Orvex, which may not exist yet. Empty if the environment names none.
std::string ownSettingsFolder();

std::optional<std::string> environmentVariable(const char* name);

// For tests. useSettings() replaces all settings of Orvex by this text, which is written like a settings file.
// useSettingsFiles() uses the files again, and reads them at once.
void useSettings(std::u16string_view contents);
void useSettingsFiles();

// Grows with each change of the settings. Code that caches something made from settings compares it with the previous
// value.
std::uint32_t settingsGeneration();
