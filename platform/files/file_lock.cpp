/*
 * Holds an flock() on an open file for as long as the object lives; closing the file releases it.
 */
#include "platform/files/file_lock.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

namespace {

bool isStillThere(int file, const std::string& path) {
    struct stat held = {}, there = {};
    return fstat(file, &held) == 0 && stat(path.c_str(), &there) == 0 && held.st_ino == there.st_ino &&
           held.st_dev == there.st_dev;
}

}  // namespace

std::optional<FileLock> FileLock::take(const std::string& path) {
    for (;;) {
        const int file = open(path.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK);
        if (file < 0) return {};
        FileLock lock(file);
        if (flock(file, LOCK_EX | LOCK_NB) != 0) return {};
        // Between open() and flock(), another program may have replaced the file. Then the lock is
        // on the old one, so drop it and try again.
        if (isStillThere(file, path)) return lock;
        if (access(path.c_str(), F_OK) != 0) return {};
    }
}

FileLock::~FileLock() {
    if (file_ >= 0) close(file_);
}
