#pragma once

#include <gmock/gmock.h>
#include <wx/dialog.h>

#include <functional>

#include "support/userinput.h"
#include "support/windows.h"

/// Queues steps for when the dialog runs; it is closed by force if they leave it open.
inline void WhileShown(wxDialog& dialog, std::function<void()> steps) {
    dialog.CallAfter([&dialog, steps] {
        EXPECT_TRUE(WaitFor([&] { return dialog.IsActive(); }));
        steps();
        dialog.Close(true);
    });
}
