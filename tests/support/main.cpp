/*
 * Hooks the check for pending errors in before tests run.
 */
#include <gmock/gmock.h>

#include "support/errors.h"

int main(int argc, char** argv) {
    testing::InitGoogleMock(&argc, argv);
    FailTestsThatLeaveAnError();
    return RUN_ALL_TESTS();
}
