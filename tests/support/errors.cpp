/*
 * Ties the global error and the print hook to the tests: a listener fails a test that ends with an
 * error pending, and nested captures form a chain whose innermost one gets the lines.
 */
#include "support/errors.h"

#include <gmock/gmock.h>

#include <utility>

#include "common/process/ktprocess.h"

namespace {

CapturedLines* innermostCapture = nullptr;

void CaptureLine(int channel, const char* line) {
    (channel == kMessageChannel ? innermostCapture->messages : innermostCapture->warnings) += line;
}

class PendingErrorFailsTest : public testing::EmptyTestEventListener {
    void OnTestStart(const testing::TestInfo&) override {
        ResetSyntaxErrFlag();
        ktFPReset();
    }

    void OnTestEnd(const testing::TestInfo&) override {
        if (error) ADD_FAILURE() << "The test left error " << error.code << " pending: " << error.chars();
        error.reset();
    }
};

}  // namespace

std::string TakeError() {
    return error.chars(true);
}

// The pointer is set before the hook, as CaptureLine uses it unchecked.
CapturedLines::CapturedLines() : outer_(std::exchange(innermostCapture, this)), outerHook_(SetPrintHook(CaptureLine)) {}

CapturedLines::~CapturedLines() {
    // The hook goes back first, for the same reason.
    SetPrintHook(outerHook_);
    innermostCapture = outer_;
}

void FailTestsThatLeaveAnError() {
    testing::UnitTest::GetInstance()->listeners().Append(new PendingErrorFailsTest);
}
