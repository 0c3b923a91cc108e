#include "common/process/ktrun.h"

#include <algorithm>
#include <utility>

#include "common/process/ktprocess.h"

using namespace std::chrono_literals;

constinit int running = 0;

namespace {

constexpr auto kUpdateInterval = 200ms;
constexpr auto kLongRun = 2s;

constinit RunDisplay* display = nullptr;
constinit MessagePump messagePump = nullptr;
constinit bool pumping = true;
constinit unsigned numOutermostRuns = 0;
constinit int gaugeOwner = 0;
constinit std::chrono::steady_clock::time_point runStart{};
constinit std::chrono::steady_clock::time_point nextProgress{};

int EnterRun() {
    if (running == 0) ++numOutermostRuns;
    return ++running;
}

}  // namespace

void RunDisplay::Install(RunDisplay* newDisplay) {
    display = newDisplay;
}

RunDisplay* RunDisplay::Installed() {
    return display;
}

RunSignal::RunSignal(bool start) {
    if (start) Count();
}

RunSignal::~RunSignal() {
    End();
}

unsigned RunSignal::CurrentRun() {
    return running > 0 ? numOutermostRuns : 0;
}

void RunSignal::Start() {
    if (startCount_++ > 0 || identity_ != 0) return;
    Count();
    countedByStart_ = true;
}

void RunSignal::Stop() {
    if (startCount_ == 0 || --startCount_ > 0 || !countedByStart_) return;
    countedByStart_ = false;
    End();
}

void RunSignal::Count() {
    setFPUcontrol();
    if (!display) return;
    if (running == 0) {
        const FPFlagsKeeper calculationsFlags;
        display->OnRunStarted();
        runStart = Clock::now();
    }
    identity_ = EnterRun();
}

void RunSignal::End() {
    if (identity_ == 0) return;
    setFPUcontrol();
    if (gaugeOwner == identity_) gaugeOwner = 0;
    identity_ = 0;
    running = std::max(running - 1, 0);
    if (running > 0) return;

    gaugeOwner = 0;
    const FPFlagsKeeper calculationsFlags;
    if (display) display->OnRunEnded(Clock::now() - runStart > kLongRun);
}

void RunSignal::Progress(double fraction) {
    if (identity_ == 0 || Clock::now() < nextProgress) return;
    if (gaugeOwner != 0 && gaugeOwner != identity_) return Spin();

    SpinNow();
    if (running == 0 || !display) return;
    gaugeOwner = identity_;
    const FPFlagsKeeper calculationsFlags;
    display->OnRunProgress(fraction > 0 ? static_cast<int>(std::min(fraction, 1.0) * 100) : 0);
    nextProgress = Clock::now() + kUpdateInterval;
}

void RunSignal::SpinNow() {
    nextSpin_ = Clock::now() + kUpdateInterval;
    if (!display) return;
    const FPFlagsKeeper calculationsFlags;
    ktPeekMessage();
    if (running > 0 && display) display->OnRunTick();
    // Counted from here, so that slow repaints cannot starve the calculation.
    nextSpin_ = Clock::now() + kUpdateInterval;
}

BatchSignal::BatchSignal() : nextSpin_(std::chrono::steady_clock::now() + kUpdateInterval) {}

BatchSignal::~BatchSignal() {
    if (shown_ && running == 0 && display) display->OnRunEnded(false);
}

void BatchSignal::Spin() {
    if (!display || std::chrono::steady_clock::now() < nextSpin_) return;
    shown_ = true;
    EnterRun();
    display->OnRunTick();
    ktPeekMessage();
    --running;
    nextSpin_ = std::chrono::steady_clock::now() + kUpdateInterval;
}

void ktPeekEnable(bool enable) {
    pumping = enable;
}

void ktPeekMessage() {
    if (!pumping || !messagePump) return;
    const FPFlagsKeeper calculationsFlags;
    messagePump();
    setFPUcontrol();
}

MessagePump ktSetMessagePump(MessagePump pump) {
    return std::exchange(messagePump, pump);
}
