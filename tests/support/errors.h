#pragma once

#include <string>

#include "common/errors/kterror.h"

/// The text of the pending error, which is cleared. A test that leaves an error pending fails.
std::string TakeError();

/// Collects what goes to the message and warnings windows while it lives.
class CapturedLines {
public:
    CapturedLines();
    ~CapturedLines();
    CapturedLines(const CapturedLines&) = delete;
    CapturedLines& operator=(const CapturedLines&) = delete;

    std::string messages;
    std::string warnings;

private:
    CapturedLines* outer_;
    PrintHook outerHook_;
};

/// For the main function of a test program.
void FailTestsThatLeaveAnError();
