// Gives the calculations, which know nothing of the toolkit, their way to keep the windows alive.

#include <wx/app.h>

#include "common/process/ktrun.h"

namespace {

void PumpMessages() {
    if (wxTheApp) wxTheApp->Yield(true);
}

[[maybe_unused]] const bool kInstalled = (ktSetMessagePump(PumpMessages), true);

}  // namespace
