#pragma once

class UserDefFunction;
class wxWindow;

/// Edits a polynomial or a spline in a modal dialog. True when that ended with OK; only then is the function written.
bool EditUserDefFunction(wxWindow* parent, UserDefFunction& function);
