/*
 * Checks the display and control of a running calculation: the count of nested runs, the gear, the
 * gauge, stopping by a click, message pumping and the process priority. A RunSignal marks a run
 * for as long as it lives. Queued events reach the application only when the calculation lets them
 * through, so the tests repeat a step with Calculate until its effect shows.
 */
#include <wx/frame.h>
#include <wx/gauge.h>
#include <wx/listbox.h>

#include <gmock/gmock.h>
#include <sched.h>

#include <thread>

#include "application/testapp.h"
#include "support/errors.h"
#include "support/windows.h"
#include "ui/application/runcontrol.h"

namespace {

/// A calculation that repeats its step until it is done or half a minute has passed.
bool Calculate(const std::function<void()>& step, const std::function<bool()>& done) {
    for (int i = 0; i < 30000 && !done(); ++i) {
        step();
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    // Asked once more, so that the effect of the very last step still counts.
    return done();
}

class RunControl : public testing::Test {
protected:
    TestApp& app = TestApp::Get();
    ktRunCtrl& gear = *app.getRunCtrl();
    wxGauge& gauge = *app.getProgressGauge();
};

TEST_F(RunControl, OnlyTheOutermostRunStartsAndEndsTheDisplay) {
    wlprintf("of the last run\n");
    {
        const RunSignal outer;
        EXPECT_TRUE(app.getWarningsListBox()->IsEmpty());
        wlprintf("of this run\n");
        {
            // A nested run raises the count but leaves the warnings alone; only the outer one
            // cleared those of the last run.
            const RunSignal inner;
            EXPECT_EQ(running, 2);
        }
        EXPECT_EQ(running, 1);
        EXPECT_EQ(app.getWarningsListBox()->GetCount(), 1u);
        EXPECT_TRUE(gear.GetRunGadget().IsRunning() && gauge.IsShown());
    }
    EXPECT_EQ(running, 0);
    EXPECT_FALSE(gear.GetRunGadget().IsRunning() || gauge.IsShown());
}

TEST_F(RunControl, StartAndStopCountARunOnce) {
    for (const bool countedAtOnce : {false, true}) {
        RunSignal run(countedAtOnce);
        run.Start();
        run.Start();
        run.Stop();
        EXPECT_EQ(running, 1);
        // One of these two is a stop too many and must do no harm. A run counted by its
        // constructor stays counted until it is destroyed, hence 1 here and 0 after the loop.
        run.Stop();
        run.Stop();
        EXPECT_EQ(running, countedAtOnce ? 1 : 0);
    }
    EXPECT_EQ(running, 0);
}

TEST_F(RunControl, TheGaugeFollowsTheFirstReporterUntilItEnds) {
    ASSERT_TRUE(ShowAndActivate(*app.getMainFrame()));
    RunSignal outer;
    {
        RunSignal inner;
        // The percentage is cut off, not rounded: 0.999 gives 99.
        EXPECT_TRUE(Calculate([&] { inner.Progress(0.999); }, [&] { return gauge.GetValue() == 99; }));
        bool pumped = false;
        // Serves as proof that events were processed while the outer run reported. Without it, the
        // gauge could stand at 99 merely because nothing had been pumped.
        app.CallAfter([&] { pumped = true; });
        EXPECT_TRUE(Calculate([&] { outer.Progress(0.1); }, [&] { return pumped; }));
        EXPECT_EQ(gauge.GetValue(), 99);
    }
    // With the inner run gone, the outer one gets the gauge, and 0.5 shows as 50.
    EXPECT_TRUE(Calculate([&] { outer.Progress(0.5); }, [&] { return gauge.GetValue() == 50; }));
    wlprintf("a warning\n");
    KeepScreenshot(*app.getMainFrame(), "running");
}

TEST_F(RunControl, AClickOnTheGearStopsACalculationAndNothingElse) {
    ClickSignal(gear);
    EXPECT_FALSE(error);

    const RunSignal run;
    // Queued rather than done at once, so that the click arrives in the middle of the calculation,
    // when Spin processes events.
    app.CallAfter([this] { ClickSignal(gear); });
    EXPECT_TRUE(Calculate(RunSignal::Spin, [] { return error != 0; }));
    EXPECT_EQ(error.code, kErrorUserAbort);
    EXPECT_EQ(TakeError(), "Kill pressed");
}

TEST_F(RunControl, NoMessageIsProcessedWhilePumpingIsOff) {
    bool pumped = false;
    app.CallAfter([&] { pumped = true; });
    // Holds messages back without losing them: the queued call runs once pumping is on again.
    ktPeekEnable(false);
    ktPeekMessage();
    EXPECT_FALSE(pumped);
    ktPeekEnable(true);
    EXPECT_TRUE(Calculate(ktPeekMessage, [&] { return pumped; }));
}

TEST_F(RunControl, ALowPriorityLastsOnlyAsLongAsTheRun) {
    // A value below the range is raised to 1.
    app.setCPUPriority(-7);
    EXPECT_EQ(app.getCPUPriority(), 1);
    {
        const RunSignal run;
        const sched_param none{};
        // Finds out whether the system knows the batch policy at all, and leaves it in force, so
        // that priority 3 has something to change.
        if (sched_getscheduler(0) != SCHED_BATCH && sched_setscheduler(0, SCHED_BATCH, &none) != 0)
            GTEST_SKIP() << "this system has one scheduling policy only";
        app.setCPUPriority(3);
        EXPECT_EQ(sched_getscheduler(0), SCHED_OTHER);
        app.setCPUPriority(2);
        EXPECT_EQ(sched_getscheduler(0), SCHED_BATCH);
    }
    // The priority is still 2, but the end of the run has restored the normal policy.
    EXPECT_EQ(sched_getscheduler(0), SCHED_OTHER);
}

}  // namespace
