// Writing files that can already exist, and that other users, processes and threads write, too.
#include "platform/files/output_file.h"

#include <gtest/gtest.h>
#include <sys/stat.h>
#include <unistd.h>

#include <atomic>
#include <chrono>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <thread>
#include <vector>

namespace {

// Succeeds only if every step does, and stops at the first failure. Without finish the old file
// would stay as it was.
bool write(const std::string& path, std::string_view text) {
    const auto file = OutputFile::replace(path);
    return file && file->write(std::as_bytes(std::span(text))) && file->finish();
}
std::string contentOf(const std::string& path) {
    std::ifstream file(path);
    return {std::istreambuf_iterator<char>(file), {}};
}
// Returns 0 if the file can't be examined. The mask drops the file type and the setgid and sticky
// bits, so results compare with plain rights such as 0600.
unsigned modeOf(const std::string& path) {
    struct stat status = {};
    return stat(path.c_str(), &status) == 0 ? status.st_mode & 0777 : 0;
}

}  // namespace

TEST(OutputFile, keepsRightsAndLinksOfTheOldFile) {
    const std::string folder = testing::TempDir() + "output_file/", file = folder + "secret", link = folder + "link";
    std::filesystem::remove_all(folder);
    std::filesystem::create_directories(folder);
    ASSERT_TRUE(write(file, "old"));
    std::filesystem::permissions(file, std::filesystem::perms{0600});
    ASSERT_TRUE(write(file, "new"));
    EXPECT_EQ(modeOf(file), 0600u) << "only its owner may read it";

    // The target is relative, so it is resolved from the folder of the link and not from the
    // current one.
    std::filesystem::create_symlink("secret", link);
    ASSERT_TRUE(write(link, "through the link"));
    EXPECT_TRUE(std::filesystem::is_symlink(link));
    EXPECT_EQ(contentOf(file), "through the link");

    std::filesystem::create_symlink("new", folder + "to_nothing");
    ASSERT_TRUE(write(folder + "to_nothing", "there now"));
    EXPECT_TRUE(std::filesystem::is_symlink(folder + "to_nothing"));
    EXPECT_EQ(contentOf(folder + "new"), "there now");

    const std::string longest = folder + std::string(255, 'n');
    EXPECT_TRUE(write(longest, "x")) << "names may be as long as the disk allows";
    EXPECT_FALSE(write(folder + std::string(256, 'n'), "x"));
    {
        const auto half = OutputFile::replace(file);
        half->write(std::as_bytes(std::span(std::string_view("half"))));
    }
    EXPECT_EQ(contentOf(file), "through the link");
    // The five entries are secret, link, to_nothing, new and the name of 255 letters. A temporary
    // file left by the refused or the unfinished write would be a sixth.
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder), {}), 5) << "nothing is left beside them";
}

// Two threads print into a folder that already has thousands of numbered files. Each new file gets the next free
// number.
TEST(OutputFile, findsTheNextNumberAmongThousands) {
    const std::string folder = testing::TempDir() + "output_file_counted/";
    std::filesystem::remove_all(folder);
    std::filesystem::create_directories(folder);
    constexpr int before = 10'000, atOnce = 20;
    for (int i = 2; i <= before; ++i) std::ofstream(folder + "invoice " + std::to_string(i) + ".pdf");
    const auto print = [&] {
        const auto file = OutputFile::create(folder + "invoice", ".pdf");
        return file && file->finish();
    };
    // invoice.pdf is still free, so the first print gets it without a number. The 40 prints after
    // it get 10001 to 10040, and the last of these would be missing if two threads had shared a
    // number.
    EXPECT_TRUE(print());
    EXPECT_TRUE(std::filesystem::exists(folder + "invoice.pdf"));
    std::atomic<int> printed = 0;
    const auto printMany = [&] {
        for (int i = 0; i < atOnce; ++i) printed += print();
    };
    std::thread beside(printMany);
    printMany();
    beside.join();
    EXPECT_EQ(printed, 2 * atOnce);
    EXPECT_TRUE(std::filesystem::exists(folder + "invoice " + std::to_string(before + 2 * atOnce) + ".pdf"));
    std::filesystem::remove_all(folder);
}

// Acts as another user until the end of the scope, because root can write to every file.
class Somebody {
public:
    // The group changes first, because setegid would be refused once root's user id is given up.
    // Only the effective ids change, so the destructor can take root back.
    Somebody(uid_t user, gid_t group) {
        if (self_ == 0 && (setegid(group) != 0 || seteuid(user) != 0)) ADD_FAILURE();
    }
    // The order is reversed here: root's user id must be back before the group can be restored.
    ~Somebody() {
        if (self_ == 0 && (seteuid(0) != 0 || setegid(ownGroup_) != 0)) ADD_FAILURE();
    }

private:
    const uid_t self_ = geteuid();
    const gid_t ownGroup_ = getegid();
};

// Two members of a team replace each other's file in a common folder.
TEST(OutputFile, staysWritableForTheTeam) {
    if (geteuid() != 0) GTEST_SKIP() << "only root can be several people";
    constexpr uid_t ann = 65531, bob = 65532;
    constexpr gid_t team = 65533;
    const std::string folder = testing::TempDir() + "output_file_of_a_team/", file = folder + "figures.csv";
    std::filesystem::remove_all(folder);
    std::filesystem::create_directories(folder);
    ASSERT_EQ(chown(folder.c_str(), 0, team), 0);
    // The setgid bit gives new files the team's group, and that group may write in the folder, so
    // both users can replace files here.
    std::filesystem::permissions(folder, std::filesystem::perms{02775});
    // Adds only the right to pass through the parent folder, which both users need to reach this
    // one.
    std::filesystem::permissions(testing::TempDir(), std::filesystem::perms{0011}, std::filesystem::perm_options::add);
    {
        const Somebody first(ann, team);
        ASSERT_TRUE(write(file, "Ann's"));
        // Set explicitly, because the umask may have taken the group's right to write.
        std::filesystem::permissions(file, std::filesystem::perms{0664});
    }
    {
        const Somebody second(bob, team);
        EXPECT_TRUE(write(file, "Bob's"));
    }
    // The file may belong to Bob by now, so Ann's next write depends on the group's right to write
    // having been kept.
    EXPECT_EQ(modeOf(file), 0664u);
    const Somebody first(ann, team);
    EXPECT_TRUE(write(file, "Ann's again"));
    EXPECT_EQ(contentOf(file), "Ann's again");
}

TEST(OutputFile, removesFilesOfKilledProcesses) {
    const std::string folder = testing::TempDir() + "output_file_leftovers/";
    std::filesystem::remove_all(folder);
    std::filesystem::create_directories(folder);
    const auto hoursAgo = [](int hours) {
        return std::filesystem::file_time_type::clock::now() - std::chrono::hours(hours);
    };
    // Linux gives out no process id as high as 4194305, so that process can't be running, while
    // process 1 always is.
    const std::string killed = folder + ".orvex-4194305-1", ofOtherMachine = folder + ".orvex-4194305-2",
                      ofSomebodyBusy = folder + ".orvex-1-1";
    for (const std::string& path : {killed, ofOtherMachine, ofSomebodyBusy}) std::ofstream(path) << "half";
    // The file ofOtherMachine keeps its fresh time. Its process isn't running here either, so only
    // its age tells it from the killed one, and it must stay.
    std::filesystem::last_write_time(killed, hoursAgo(2));
    std::filesystem::last_write_time(ofSomebodyBusy, hoursAgo(2));
    EXPECT_TRUE(write(folder + "new", "x"));
    EXPECT_FALSE(std::filesystem::exists(killed));
    EXPECT_TRUE(std::filesystem::exists(ofOtherMachine));
    EXPECT_TRUE(std::filesystem::exists(ofSomebodyBusy));
}

TEST(OutputFile, failsIfTheSystemRefusesToWrite) {
    const std::string folder = testing::TempDir() + "output_file_of_others/", file = folder + "protected";
    std::filesystem::remove_all(folder);
    std::filesystem::create_directories(folder);
    ASSERT_TRUE(write(file, "old"));
    std::filesystem::permissions(file, std::filesystem::perms{0444});
    // Everybody may create files here, but the sticky bit keeps other users from replacing them.
    // So the new file below succeeds where the protected one fails.
    std::filesystem::permissions(folder, std::filesystem::perms{01777});
    std::filesystem::permissions(testing::TempDir(), std::filesystem::perms{0011}, std::filesystem::perm_options::add);
    {
        const Somebody somebody(65534, getegid());
        EXPECT_FALSE(write(file, "new")) << "a write-protected file";
        EXPECT_TRUE(write(folder + "own", "x"));
    }
    EXPECT_EQ(contentOf(file), "old");
}

TEST(OutputFile, severalThreadsCanWriteIntoOneFolder) {
    const std::string folder = testing::TempDir() + "output_file_threads/";
    std::filesystem::create_directories(folder);
    std::atomic<int> failures = 0;
    std::vector<std::jthread> threads;
    for (int thread = 0; thread < 4; ++thread)
        threads.emplace_back([&, thread] {
            // Each thread replaces its own file 100 times. What they share is the folder, where
            // their unfinished files must not collide.
            for (int i = 0; i < 100; ++i) failures += !write(folder + std::to_string(thread), "x");
        });
    // Destroying a jthread joins it, so failures is final when it is compared.
    threads.clear();
    EXPECT_EQ(failures, 0);
}
