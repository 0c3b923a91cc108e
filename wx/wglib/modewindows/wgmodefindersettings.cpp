/*
 * Keeps one set of finder settings for the whole program and copies it for new windows.
 */
#include "wx/wglib/modewindows/wgmodefindersettings.h"

wgModeFinderSettings& wgModeFinderSettings::Defaults() {
    static wgModeFinderSettings defaults;
    return defaults;
}

wgModeFinderSettings wgModeFinderSettings::ForNewWindow() {
    wgModeFinderSettings settings = Defaults();
    settings.start = settings.end = 0;
    return settings;
}
