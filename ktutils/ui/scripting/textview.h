#pragma once

// What the toolkit's multi-line text control cannot do by itself.

class wxTextCtrl;

/// Keeps the user from changing the text before `end`, be it by typing, cutting, pasting or dragging. The program may
/// still change it.
void ktLockTextBefore(wxTextCtrl& control, long end);

/// What is typed while the caret stands in locked text goes to the end of the text instead, through dead keys and input
/// methods too. So does Backspace.
void ktTypeBehindLock(wxTextCtrl& control);

/// Lets all text, present and future, follow the font and colours of the control. Also undoes the lock.
void ktRemoveTextStyles(wxTextCtrl& control);

/// Keeps the text clear of the control's edges.
void ktPadText(wxTextCtrl& control);

void ktScrollToLineStarts(wxTextCtrl& control);

/// Has every change and every scrolling draw all that is in sight. By itself, the control keeps a picture of its text,
/// which shows lines twice after text was replaced and scrolled in one go.
void ktDrawTextAfresh(wxTextCtrl& control);
