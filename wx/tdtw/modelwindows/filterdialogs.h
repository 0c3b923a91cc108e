#pragma once

// The modal dialogs in which the settings of a FIR filter are tried out. Both change the bench, and answer whether the
// user has accepted its settings.

class DispModel;
class wxWindow;
struct FmFilterTest;

bool InspectFIRFilter(wxWindow* parent, FmFilterTest& test);
/// The model is a copy that is bound to the section; plotting brings it up to date for the length that was typed.
bool InspectDispersionFilter(wxWindow* parent, FmFilterTest& test, DispModel& model);
