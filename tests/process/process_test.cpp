#include <gmock/gmock.h>
#include <sys/mman.h>

#include <cfenv>
#include <csignal>
#include <cstring>

#include "common/process/ktprocess.h"
#include "support/errors.h"

namespace {

void Divide(double numerator, double denominator) {
    const volatile double divisor = denominator;
    [[maybe_unused]] const volatile double quotient = numerator / divisor;
}

TEST(FloatingPointFaults, AreRecordedOnce) {
    const std::pair<double, const char*> cases[] = {{0, "Divide by zero\n"}, {1e-300, "Numeric overflow\n"}};
    for (const auto& [denominator, message] : cases) {
        const CapturedLines lines;
        Divide(1e300, denominator);
        ktCheckFPFault();
        EXPECT_EQ(error.code, kErrorArithmetic);
        EXPECT_EQ(TakeError(), message);
        ktCheckFPFault();
        EXPECT_EQ(lines.warnings, message);
    }
}

TEST(FloatingPointFaults, AreDroppedWhenDisabledOrBehindAnotherError) {
    disableFPErrorChecking = true;
    Divide(1, 0);
    ktCheckFPFault();
    disableFPErrorChecking = false;
    ktCheckFPFault();
    EXPECT_FALSE(error);

    error.set("first");
    Divide(1, 0);
    ktCheckFPFault();
    EXPECT_EQ(TakeError(), "first");
}

TEST(FloatingPointFaults, KeeperHidesThoseOfItsScopeOnly) {
    const CapturedLines lines;
    Divide(1e300, 1e-300);
    {
        const FPFlagsKeeper keeper;
        Divide(1, 0);
    }
    setFPUcontrol();
    ktCheckFPFault();
    EXPECT_EQ(TakeError(), "Numeric overflow\n");
}

TEST(FloatingPointUnit, RoundingIsRestored) {
    std::fesetround(FE_UPWARD);
    setFPUcontrol();
    EXPECT_EQ(std::fegetround(), FE_TONEAREST);
}

TEST(Signals, AFaultIsNamedAndEndsTheProcess) {
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    const auto fault = [] {
        ktInstallSignals();
        *static_cast<volatile char*>(mmap(nullptr, 1, PROT_NONE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0)) = 1;
    };
    EXPECT_EXIT(fault(), testing::KilledBySignal(SIGSEGV), "An illegal instruction has occurrred!");
}

TEST(Memory, LargeBlocksCountWhileTheyLive) {
    constexpr std::size_t kBytes = 32 << 20;
    const double before = ktGetTotalMemoryAllocated();
    char* block = static_cast<char*>(ktAllocLarge(kBytes));
    ktFreeLarge(block + 4096);  // not a block, so ignored
    std::memset(block, 1, kBytes);
    const double during = ktGetTotalMemoryAllocated();
    ktFreeLarge(block);
    EXPECT_GT(during, before + kBytes / 2);
    EXPECT_LT(ktGetTotalMemoryAllocated(), during - kBytes / 2);
    EXPECT_GT(ktGetPhysicalMemoryInstalled(), during);
}

TEST(Memory, ThereIsOneReservation) {
    const double free = ktGetFreeAddressSpace();
    const std::size_t reserved = ktReserveLarge(1 << 20);
    EXPECT_GT(reserved, 0u);
    EXPECT_LT(ktGetFreeAddressSpace(), free - reserved / 2) << "though none of it is in memory";
    EXPECT_EQ(ktReserveLarge(0), reserved);
    ktReleaseLarge();
    EXPECT_EQ(ktReserveLarge(std::size_t{4} << 30), 0u);
}

}  // namespace
