/*
 * Lets a death test see the text of a fatal error: the exit hook installed here prints it to
 * standard error, where EXPECT_FAULT looks for it.
 */
#pragma once

#include <gmock/gmock.h>

#include <cstdio>
#include <cstdlib>

#include "common/errors/kterror.h"
#include "common/text/ktstring.h"

inline void SendFatalTextsToStandardError() {
    const ExitHook printAndExit = [](const char* text, int status) {
        std::fputs(text, stderr);
        // Ends the process at once, without running static destructors or exit handlers.
        std::_Exit(status);
    };
    InitialiseKTUtils("test", "1", 0, printAndExit, nullptr, nullptr, nullptr, nullptr);
}

/// The expression must end the program with status 1 and the message.
#define EXPECT_FAULT(expression, message)                                                          \
    EXPECT_EXIT((SendFatalTextsToStandardError(), (void)(expression)), testing::ExitedWithCode(1), \
                testing::HasSubstr(message))
