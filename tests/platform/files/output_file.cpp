// Files that take the place of others
#include "platform/files/output_file.h"

#include <gtest/gtest.h>
#include <sys/stat.h>

#include <filesystem>
#include <fstream>
#include <iterator>

namespace {

bool write(const std::string& path, std::string_view text) {
    const auto file = OutputFile::replace(path);
    return file && file->write(std::as_bytes(std::span(text))) && file->finish();
}
std::string contentOf(const std::string& path) {
    std::ifstream file(path);
    return {std::istreambuf_iterator<char>(file), {}};
}
unsigned modeOf(const std::string& path) {
    struct stat status = {};
    return stat(path.c_str(), &status) == 0 ? status.st_mode & 0777 : 0;
}

}  // namespace

TEST(OutputFile, changesWhatIsThereAndNothingElse) {
    const std::string folder = testing::TempDir() + "output_file/", file = folder + "secret", link = folder + "link";
    std::filesystem::remove_all(folder);
    std::filesystem::create_directories(folder);
    ASSERT_TRUE(write(file, "old"));
    std::filesystem::permissions(file, std::filesystem::perms{0600});
    ASSERT_TRUE(write(file, "new"));
    EXPECT_EQ(modeOf(file), 0600u) << "only its owner may read it";

    std::filesystem::create_symlink("secret", link);
    ASSERT_TRUE(write(link, "through the link"));
    EXPECT_TRUE(std::filesystem::is_symlink(link));
    EXPECT_EQ(contentOf(file), "through the link");

    const std::string longest = folder + std::string(255, 'n');
    EXPECT_TRUE(write(longest, "x")) << "names may be as long as the disk allows";
    EXPECT_FALSE(write(folder + std::string(256, 'n'), "x"));
    {
        const auto half = OutputFile::replace(file);
        half->write(std::as_bytes(std::span(std::string_view("half"))));
    }
    EXPECT_EQ(contentOf(file), "through the link");
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder), {}), 3) << "nothing is left beside them";
}
