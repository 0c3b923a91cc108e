/*
 * Checks that text sent to a C++ stream goes to a printf-like function while a ktStreambuf is
 * attached. Text is gathered until a flush and then handed over in one piece.
 */
#include "common/files/ktstreambuf.h"

#include <gtest/gtest.h>

#include <sstream>

#include "support/errors.h"

namespace {

// Leaves its mark in the global `error`, so a test can tell whether it was called at all.
void RecordTheCall(const char*, ...) {
    error.set("called");
}

// The "%s" in the text must come out unchanged, so the text must not be used as the format.
// Nothing arrives before the first flush.
TEST(StreamRedirection, TextIsPrintedAsItStandsAtEachFlush) {
    const CapturedLines lines;
    std::ostringstream stream;
    ktStreambuf redirector(&stream);
    redirector.Open(lprintf);
    stream << "100%s " << 5;
    EXPECT_EQ(lines.messages, "");
    stream << std::endl << 'x' << std::endl;
    EXPECT_EQ(lines.messages, "100%s 5\nx\n");
}

TEST(StreamRedirection, AFlushWithoutTextPrintsNothing) {
    std::ostringstream stream;
    ktStreambuf redirector(&stream);
    redirector.Open(RecordTheCall);
    stream.flush();
    EXPECT_FALSE(error);
    stream << 'x' << std::flush;
    EXPECT_EQ(TakeError(), "called");
}

TEST(StreamRedirection, TheStreamGetsItsOwnBufferBack) {
    const CapturedLines lines;
    std::ostringstream stream;
    {
        ktStreambuf redirector(&stream);
        redirector.Open(lprintf);
        // Opened without a function, the redirector discards the text. Its destructor returns the
        // stream's own buffer, so "own" arrives there and "swallowed" appears nowhere.
        redirector.Open();
        stream << "swallowed" << std::endl;
    }
    stream << "own";
    EXPECT_EQ(stream.str(), "own");
    EXPECT_EQ(lines.messages, "");
}

}  // namespace
