#include <gmock/gmock.h>
#include <wx/app.h>
#include <wx/evtloop.h>
#include <wx/log.h>
#include <wx/toplevel.h>

#include <clocale>
#include <set>

#include "support/errors.h"
#include "ui/toolkit/wxtext.h"

#ifdef __SANITIZE_ADDRESS__
#include <sanitizer/lsan_interface.h>

// What the libraries allocate while they load is not checked for leaks: GLib abandons its first table of names once
// enough kinds of widgets have been used.
[[gnu::used, gnu::section(".preinit_array")]] static void (*const suspendLeakCheck)() = [] { __lsan_disable(); };
[[gnu::constructor(101)]] static void ResumeLeakCheck() {
    __lsan_enable();
}
#endif

namespace {

/// The toolkit's own log would open a modal box and hang the test.
class LogFailsTest : public wxLog {
    void DoLogRecord(wxLogLevel level, const wxString& message, const wxLogRecordInfo&) override {
        if (level <= wxLOG_Warning) ADD_FAILURE() << FromWx(message);
    }
};

void AssertionFailsTest(const wxString& file, int line, const wxString& function, const wxString& condition,
                        const wxString& message) {
    ADD_FAILURE_AT(FromWx(file).c_str(), line) << FromWx(function + ": " + condition + " " + message);
}

/// Destroys the windows that a test opened and left.
class CloseLeftovers : public testing::EmptyTestEventListener {
    void OnTestStart(const testing::TestInfo&) override {
        before_ = {wxTopLevelWindows.begin(), wxTopLevelWindows.end()};
    }

    void OnTestEnd(const testing::TestInfo&) override {
        while (wxWindow* window = FindLeftover()) {
            window->Destroy();
            wxTheApp->Yield();
        }
    }

    wxWindow* FindLeftover() const {
        for (wxWindow* window : wxTopLevelWindows)
            if (!before_.contains(window)) return window;
        return nullptr;
    }

    std::set<wxWindow*> before_;
};

int RunTestsInEventLoop() {
    wxEventLoop loop;
    wxEventLoopActivator active(&loop);
    return RUN_ALL_TESTS();
}

}  // namespace

int main(int argc, char** argv) {
    std::setlocale(LC_CTYPE, "C.UTF-8");
    testing::InitGoogleMock(&argc, argv);
    if (GTEST_FLAG_GET(list_tests)) return RUN_ALL_TESTS();

    if (!wxEntryStart(argc, argv)) return 2;
    wxSetAssertHandler(AssertionFailsTest);
    delete wxLog::SetActiveTarget(new LogFailsTest);
    if (!wxTheApp->CallOnInit()) return 2;
    FailTestsThatLeaveAnError();
    testing::UnitTest::GetInstance()->listeners().Append(new CloseLeftovers);

    const int result = RunTestsInEventLoop();
    wxTheApp->OnExit();
    wxEntryCleanup();
    return result;
}
