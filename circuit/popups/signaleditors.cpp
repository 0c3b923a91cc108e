/*
 * Edits optical and electrical signals through one template, EditSignal, which lets the dialog
 * work on a copy. The two editors differ just in the signal type and in the EdSignalDlg method
 * that sets the dialog up.
 */
#include "circuit/popups/signaleditors.h"

#include "ui/toolkit/placement.h"
#include "wx/tdtw/calculatorwindow/edsignaldlg.h"
#include "wx/tdtw/signals/optosignal.h"

namespace {

template <class Signal>
bool EditSignal(const PopEditor& editor, Signal& signal, void (EdSignalDlg::*makeEditor)(Signal&)) {
    // With the owner, the copy keeps the expressions and is named in messages.
    Signal copy;
    copy.SetOwner(*signal.GetOwner(), *signal.GetOwnerName());
    copy.CopyFrom(signal);

    // Declared after the copy, so that it is destroyed before it.
    EdSignalDlg dialog(editor.getParent());
    (dialog.*makeEditor)(copy);
    ktPlaceDialog(dialog, editor.GetEditorPosn());
    if (dialog.DoExecute() != kDialogOk) return false;
    signal.CopyFrom(copy);
    return true;
}

}  // namespace

bool VqOptoSigPropEditor::Execute(bool) {
    return EditSignal(*this, GetEdited(), &EdSignalDlg::MakeOptoEditor);
}

bool VqElecSigPropEditor::Execute(bool) {
    return EditSignal(*this, GetEdited(), &EdSignalDlg::MakeElecEditor);
}
