#pragma once

#include <gmock/gmock.h>
#include <wx/timer.h>

#include <functional>

#include "support/windows.h"

/// Works in a modal dialog, which is really shown:
///
///     WhenShown<ktPropertyEditor> user([](auto& sheet) { ...; sheet.Close(); });
///     frame.ProcessCommand(kIdProperties);
///
/// The steps run once, when a dialog of the class is active, and must close it. The test fails when none comes.
template <class Dialog>
class WhenShown : private wxTimer {
public:
    explicit WhenShown(std::function<void(Dialog&)> steps)
        : steps_(std::move(steps)), openBefore_(FindShown<Dialog>()) {
        Start(kPollMs);
    }
    ~WhenShown() override { EXPECT_TRUE(done_ || std::uncaught_exceptions()) << "the dialog did not open"; }

    bool IsDone() const { return done_; }

private:
    static constexpr int kPollMs = 10;

    void Notify() override {
        Dialog* dialog = FindShown<Dialog>();
        if (!dialog || dialog == openBefore_ || !dialog->IsActive()) return;
        Stop();
        try {
            steps_(*dialog);
        } catch (const std::exception& failure) {
            ADD_FAILURE() << failure.what();
            dialog->Close();
        }
        done_ = true;
    }

    std::function<void(Dialog&)> steps_;
    const Dialog* openBefore_;
    bool done_ = false;
};
