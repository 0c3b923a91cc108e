#pragma once

class wxTextCtrl;

/// Keeps the user from changing the text before `end` of a multi-line control, be it by typing, cutting, pasting or
/// dragging. The program may still change it.
void ktLockTextBefore(wxTextCtrl& control, long end);
