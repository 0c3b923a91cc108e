#pragma once

#include <utility>

/// While one lives, no function is called but queries that have a result: for looking along a path without changing
/// anything.
class ktQueriesOnly {
public:
    ktQueriesOnly() : outer_(std::exchange(isActive_, true)) {}
    ~ktQueriesOnly() { isActive_ = outer_; }
    ktQueriesOnly(const ktQueriesOnly&) = delete;
    ktQueriesOnly& operator=(const ktQueriesOnly&) = delete;

    static bool IsActive() { return isActive_; }

private:
    static bool isActive_;
    bool outer_;
};
