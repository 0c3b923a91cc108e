// Gives the calculations, which know nothing of the toolkit, their way to keep the windows alive.

#include "ui/toolkit/messagepump.h"

#include <wx/app.h>
#include <wx/scopeguard.h>

#include "common/process/ktrun.h"

namespace {

constinit int pumpDepth = 0;

void PumpMessages() {
    if (!wxTheApp) return;
    ++pumpDepth;
    wxON_BLOCK_EXIT0([] { --pumpDepth; });
    wxTheApp->Yield(true);
}

[[maybe_unused]] const bool kInstalled = (ktSetMessagePump(PumpMessages), true);

}  // namespace

int ktGetMessagePumpDepth() {
    return pumpDepth;
}
