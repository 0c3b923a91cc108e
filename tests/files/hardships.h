#pragma once

// Conditions under which files cannot be written, each for as long as its object lives.

#include <gtest/gtest.h>
#include <signal.h>
#include <sys/resource.h>
#include <unistd.h>

/// No file can grow beyond `room` bytes.
class FullDisk {
public:
    explicit FullDisk(rlim_t room) : handler_(signal(SIGXFSZ, SIG_IGN)) {
        getrlimit(RLIMIT_FSIZE, &before_);
        const rlimit limit{room, before_.rlim_max};
        setrlimit(RLIMIT_FSIZE, &limit);
    }
    ~FullDisk() {
        setrlimit(RLIMIT_FSIZE, &before_);
        signal(SIGXFSZ, handler_);
    }

private:
    sighandler_t handler_;
    rlimit before_;
};

/// Makes permissions count when the tests run as root.
class OrdinaryUser {
public:
    OrdinaryUser() { EXPECT_TRUE(before_ != 0 || seteuid(kNobody) == 0); }
    ~OrdinaryUser() { EXPECT_EQ(seteuid(before_), 0); }

private:
    static constexpr uid_t kNobody = 65534;
    uid_t before_ = geteuid();
};
