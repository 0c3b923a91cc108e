/*
 * Holds the state of the chart library in one function-local object: whether it is initialised,
 * its folder, its error object and the waiting error messages. vzError raises the flag and queues
 * the message, and ShowQueuedErrors opens the boxes later, one at a time, from the event loop.
 * vzTakeQueuedErrors can empty the queue before that.
 */
#include "ui/charts/engine/vzlibrary.h"

#include <wx/app.h>
#include <wx/msgdlg.h>
#include <wx/weakref.h>

#include <deque>

#include "common/errors/kterror.h"
#include "ui/toolkit/layouts.h"
#include "ui/toolkit/wxtext.h"

namespace {

struct QueuedError {
    std::string message;
    // Turns null if the window is destroyed while the message waits.
    wxWeakRef<wxWindow> parent;
};

struct Library {
    bool initialised = false;
    std::string folder;
    Error* givenError = nullptr;
    Error ownError;

    bool errorFlag = false;
    std::deque<QueuedError> queue;
    // The text whose box is open. It holds back a second box and a repeat of the same message.
    std::optional<std::string> showing;
};

Library& TheLibrary() {
    static Library library;
    return library;
}

void ShowQueuedErrors() {
    Library& library = TheLibrary();
    // A message box runs an event loop of its own, so this function can be entered again while one
    // is open. The inner call then ends at once, and the outer loop shows what was queued
    // meanwhile.
    while (!library.showing && !library.queue.empty()) {
        // Parent and text are taken out before pop_front destroys the entry.
        wxWindow* const parent = library.queue.front().parent;
        library.showing = std::move(library.queue.front().message);
        library.queue.pop_front();
        wxMessageBox(ToWx(*library.showing), "Plotrane Error", wxOK | wxICON_EXCLAMATION, parent);
        library.showing.reset();
    }
}

}  // namespace

void vzInitialise(const char* folder, Error* errorObject) {
    Library& library = TheLibrary();
    library.folder = folder ? folder : "";
    library.givenError = errorObject;
    // A repeated call still replaces the folder and the error object.
    if (library.initialised) return;

    // Without an application object the layouts are skipped, yet the library counts as
    // initialised, so later calls do not load them unless vzCloseDown comes between.
    if (std::string chapter; wxTheApp && !ktLoadLayouts(ktCoreDLLInstanceHandle, &chapter))
        exitfn(1, "Resource parse error in chapter %s", chapter.c_str());
    library.initialised = true;
}

void vzInitialise(wxConfigBase& config, const char* key, const char* folder, Error* errorObject) {
    vzReadOptions(config, key);
    vzInitialise(folder, errorObject);
}

bool vzIsInitialised() {
    return TheLibrary().initialised;
}

void vzCleanUp() {
    TheLibrary().ownError.reset();
    TheLibrary().queue.clear();
}

void vzCloseDown() {
    TheLibrary().initialised = false;
    vzCleanUp();
}

const std::string& vzLibraryFolder() {
    return TheLibrary().folder;
}

Error& vzErrorObject() {
    Library& library = TheLibrary();
    return library.givenError ? *library.givenError : library.ownError;
}

int vzCheckVersion(char* message, int expected) {
    constexpr int kVersion = 104;
    if (expected == kVersion) return 0;
    std::sprintf(message, "The file %s is version %d, expected %d\n", "VZW32.DLL", kVersion, expected);
    return 1;
}

void vzError(const char* message, wxWindow* parent) {
    Library& library = TheLibrary();
    // Raised before the test for duplicates, so a repeated error counts too.
    library.errorFlag = true;
    if (library.showing == message || std::ranges::count(library.queue, message, &QueuedError::message)) return;
    library.queue.push_back({message, parent});
    // Without an application object the message stays queued for vzTakeQueuedErrors.
    if (wxTheApp) wxTheApp->CallAfter([] { ShowQueuedErrors(); });
}

bool vzErrorFlag() {
    return TheLibrary().errorFlag;
}

void vzClearErrorFlag() {
    TheLibrary().errorFlag = false;
}

std::vector<std::string> vzTakeQueuedErrors() {
    std::vector<std::string> messages;
    for (QueuedError& queued : TheLibrary().queue) messages.push_back(std::move(queued.message));
    TheLibrary().queue.clear();
    return messages;
}
