#pragma once

class wxDialog;

/// Whether any modal dialog is open: ours, the toolkit's, or a message box or file chooser of the desktop.
/// The floating-point flags that are raised meanwhile never reach the calculation or statement that opened it.
bool ktIsModalDialogOpen();

/// The modal dialog that was opened last and is still open, or null.
wxDialog* ktGetInnermostDialog();
