/*
 * Compares a file's metadata as found at construction with what a later look finds.
 */
#include "common/files/filewatch.h"

#include <sys/stat.h>

#include <chrono>

#include "common/files/ktpaths.h"

ktFileWatch::ktFileWatch(const KTString& path) : path_(sNativePath(path)), stamp_(Look()) {
    constexpr auto kClockTick = std::chrono::milliseconds(20);  // of file systems, with a margin
    const auto now = std::chrono::system_clock::now().time_since_epoch();
    // A file changed 5 ms ago could change again within the same clock tick and keep its time, so
    // such a watch stays unsettled.
    isSettled_ = std::chrono::abs(now - std::chrono::nanoseconds(stamp_.changed)) > kClockTick;
}

ktFileWatch::Stamp ktFileWatch::Look() const {
    constexpr std::int64_t kNanosecondsPerSecond = 1'000'000'000;
    struct stat status;
    if (stat(path_, &status) != 0) return {};
    return {status.st_dev, status.st_ino, status.st_size,
            status.st_ctim.tv_sec * kNanosecondsPerSecond + status.st_ctim.tv_nsec};
}
