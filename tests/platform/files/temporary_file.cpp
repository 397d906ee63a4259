/*
 * Checks in which folder temporary files are created by looking for their open descriptors in
 * /proc, and restores TMPDIR afterwards.
 */
#include "platform/files/temporary_file.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>

// /tmp is often in memory. So temporary files are in /var/tmp, unless TMPDIR names a folder.
TEST(TemporaryFile, isOnTheDisk) {
    const auto folderOfNew = [](const std::string& chosen) {
        chosen.empty() ? unsetenv("TMPDIR") : setenv("TMPDIR", chosen.c_str(), 1);
        const TemporaryFile file;
        EXPECT_TRUE(file.isOpen());
        // The file has no name any more, so it is found by the mark " (deleted)" that Linux adds
        // to the link of its open descriptor.
        for (const auto& opened : std::filesystem::directory_iterator("/proc/self/fd")) {
            std::error_code failed;
            const std::filesystem::path place = std::filesystem::read_symlink(opened, failed);
            if (place.string().ends_with(" (deleted)")) return place.parent_path().string();
        }
        return std::string();
    };
    const char* const before = std::getenv("TMPDIR");
    // Canonical, because the links in /proc show resolved paths.
    const std::string chosen = before ? before : "", own = std::filesystem::canonical(testing::TempDir()).string();
    EXPECT_EQ(folderOfNew(""), "/var/tmp");
    EXPECT_EQ(folderOfNew(own), own);
    EXPECT_EQ(folderOfNew("/dev/null"), "/var/tmp");
    chosen.empty() ? unsetenv("TMPDIR") : setenv("TMPDIR", chosen.c_str(), 1);
}
