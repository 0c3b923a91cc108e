#pragma once

/// While one exists, a run that begins leaves the list of warnings alone: to read or write a file, or to draw
/// something, is no calculation.
class ktWarningsKept {
public:
    ktWarningsKept() { ++count_; }
    ~ktWarningsKept() { --count_; }
    ktWarningsKept(const ktWarningsKept&) = delete;
    ktWarningsKept& operator=(const ktWarningsKept&) = delete;

    static bool IsAny() { return count_ > 0; }

private:
    static inline int count_ = 0;
};
