#include "ui/toolkit/modalwatch.h"

#include <wx/defs.h>
#include <wx/modalhook.h>

#include <list>

#include "common/process/ktprocess.h"

namespace {

/// The first hook to be registered is the last to be asked, so it sees only the dialogs that are really shown.
class ModalWatch : private wxModalDialogHook {
public:
    ModalWatch() { Register(); }

    std::list<FPFlagsKeeper> openDialogs;

private:
    int Enter(wxDialog*) override {
        openDialogs.emplace_back();
        return wxID_NONE;
    }
    void Exit(wxDialog*) override {
        if (!openDialogs.empty()) openDialogs.pop_back();
    }
};

ModalWatch watch;

}  // namespace

bool ktIsModalDialogOpen() {
    return !watch.openDialogs.empty();
}
