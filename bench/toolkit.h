#pragma once

#include <wx/app.h>
#include <wx/evtloop.h>
#include <wx/init.h>

#include <cstdlib>

/// For benchmarks with windows; ends the program when there is no display. Only the first call does anything.
inline void StartToolkit() {
    if (wxTheApp) return;
    wxApp::SetInstance(new wxApp);
    int count = 0;
    if (!wxEntryStart(count, static_cast<char**>(nullptr))) std::exit(EXIT_FAILURE);
    wxTheApp->SetExitOnFrameDelete(false);
    wxEventLoopBase::SetActive(new wxEventLoop);
}
