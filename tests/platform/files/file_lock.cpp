/*
 * Checks that a lock excludes a second one until its object is destroyed, and that a missing file
 * can't be locked.
 */
#include "platform/files/file_lock.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

TEST(FileLock, onlyOneProgramAtATimeCanChangeAFile) {
    const std::string path = testing::TempDir() + "locked", other = path + ".new";
    EXPECT_FALSE(FileLock::take(testing::TempDir() + "nothing"));
    std::ofstream(path) << "old";
    {
        const auto first = FileLock::take(path);
        EXPECT_TRUE(first);
        EXPECT_FALSE(FileLock::take(path)) << "the second one hears of it";
        std::ofstream(other) << "new";
        // The first lock stays on the old file, which has lost its name.
        std::filesystem::rename(other, path);
        EXPECT_TRUE(FileLock::take(path)) << "what replaced it is another file";
    }
    EXPECT_TRUE(FileLock::take(path));
}
