#pragma once

#include <gtest/gtest.h>
#include <unistd.h>

/// Makes permissions count when the tests run as root.
class OrdinaryUser {
public:
    OrdinaryUser() { EXPECT_TRUE(before_ != 0 || seteuid(kNobody) == 0); }
    ~OrdinaryUser() { EXPECT_EQ(seteuid(before_), 0); }

private:
    static constexpr uid_t kNobody = 65534;
    uid_t before_ = geteuid();
};
