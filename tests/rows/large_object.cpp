#include "engine/rows/large_object.h"

#include <gtest/gtest.h>

#include <sys/wait.h>
#include <unistd.h>

namespace {

constexpr std::size_t longSize = 30000;  // large enough to be stored in a file

std::vector<std::byte> filledWith(char letter) { return std::vector<std::byte>(longSize, std::byte(letter)); }

std::vector<LargeBytes> manyOf(std::string_view letters) {
    std::vector<LargeBytes> all;
    for (const char letter : letters) all.emplace_back(filledWith(letter));
    return all;
}
bool hold(const std::vector<LargeBytes>& all, std::string_view letters) {
    for (std::size_t i = 0; i < all.size(); ++i)
        if (!all[i].holds(filledWith(letters[i]))) return false;
    return all.size() == letters.size();
}

}  // namespace

// A server may fork after it has read objects. Each process can then change and delete its objects independently.
TEST(LargeObjects, areIndependentAfterFork) {
    std::vector<LargeBytes> objects = manyOf("abcde");
    int mayGoOn[2];
    ASSERT_EQ(pipe(mayGoOn), 0);
    std::vector<pid_t> children;
    for (const char own : {'1', '2', '3'})
        if (const pid_t child = fork()) {
            children.push_back(child);
        } else {
            char told;
            objects.erase(objects.begin(), objects.begin() + 2);
            const std::vector<LargeBytes> added = manyOf(std::string(20, own));
            close(mayGoOn[1]);
            (void)!read(mayGoOn[0], &told, 1);  // returns when all processes have changed their objects
            _exit(hold(objects, "cde") && hold(added, std::string(20, own)) ? 0 : 1);
        }
    objects.erase(objects.begin() + 2, objects.end());
    const std::vector<LargeBytes> added = manyOf("ABCDE");
    close(mayGoOn[1]);
    for (const pid_t child : children) {
        int result = -1;
        waitpid(child, &result, 0);
        EXPECT_EQ(result, 0);
    }
    close(mayGoOn[0]);
    EXPECT_TRUE(hold(objects, "ab"));
    EXPECT_TRUE(hold(added, "ABCDE"));
}
