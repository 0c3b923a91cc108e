#pragma once

// Run control. Calculations run in the window's thread; they hold a RunSignal and call Spin often, which keeps the
// window alive. A request to stop arrives as a pending `error` with the code kErrorUserAbort.

#include <chrono>

#include "common/errors/kterror.h"

/// The number of calculations in progress, nested ones included. Commands that change documents wait for 0.
extern constinit int running;

/// What shows the user that a calculation runs. Without one, runs are not counted and Spin does nothing.
class RunDisplay {
public:
    /// Not owned; null removes it.
    static void Install(RunDisplay* display);
    static RunDisplay* Installed();

    /// The outermost run begins.
    virtual void OnRunStarted() = 0;
    /// The outermost run has ended; after a long one the user may have turned away.
    virtual void OnRunEnded(bool wasLong) = 0;
    /// A sign of life, at most five times a second.
    virtual void OnRunTick() = 0;
    virtual void OnRunProgress(int percent) = 0;

protected:
    ~RunDisplay() = default;
};

/// Held by a calculation for as long as it runs.
class RunSignal {
public:
    explicit RunSignal(bool start = true);
    ~RunSignal();
    RunSignal(const RunSignal&) = delete;
    RunSignal& operator=(const RunSignal&) = delete;

    /// Start and Stop nest. They leave alone a run that the constructor began.
    void Start();
    void Stop();
    /// From 0 to 1. The gauge follows the first run that reports, until that run ends.
    void Progress(double fraction);

    /// Lets the window system work, five times a second at most. Cheap enough for inner loops.
    static void Spin() {
        if (Clock::now() >= nextSpin_) [[unlikely]]
            SpinNow();
    }
    static void Step() { Spin(); }
    /// Tells the outermost run in progress from those before it; 0 outside of any.
    static unsigned CurrentRun();
    /// Whether the user has asked to stop. That is a pending error, so testing `error` covers it.
    static bool IsStopRequested() { return error.code == kErrorUserAbort; }

private:
    using Clock = std::chrono::steady_clock;

    static void SpinNow();
    void Count();
    void End();

    static constinit inline Clock::time_point nextSpin_{};

    int startCount_ = 0;
    int identity_ = 0;  ///< `running` as this run made it; 0 while it is not counted
    bool countedByStart_ = false;
};

/// Keeps the window alive between the steps of a long batch, such as a command file. To the window the batch looks
/// like a calculation, which the user can stop; to its own steps it does not, so they may do all that a typed line may.
class BatchSignal {
public:
    BatchSignal();
    ~BatchSignal();
    BatchSignal(const BatchSignal&) = delete;
    BatchSignal& operator=(const BatchSignal&) = delete;

    /// To be called between two steps.
    void Spin();

private:
    std::chrono::steady_clock::time_point nextSpin_;
    bool shown_ = false;
};

/// Switches the processing of window messages by Spin, Progress and ktPeekMessage.
void ktPeekEnable(bool enable);
/// Processes the pending window messages.
void ktPeekMessage();
/// Names the function that does so, and returns the one before. The library with windows installs the toolkit's.
using MessagePump = void (*)();
MessagePump ktSetMessagePump(MessagePump pump);
