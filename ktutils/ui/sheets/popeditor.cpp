/*
 * Holds what pop-up editors share: an owner, a title and an opening place 40 pixels right of and
 * below the owner's top left corner, or at (40, 40) without an owner.
 */
#include "ui/sheets/popeditor.h"

#include <wx/window.h>

#include "common/text/ktstring.h"
#include "ui/toolkit/wxtext.h"

PopEditor::PopEditor(wxWindow* owner, const char* title) : owner_(owner), title_(ToWx(TextView(title))) {}

wxPoint PopEditor::GetEditorPosn() const {
    const wxPoint offset(40, 40);
    return owner_ ? owner_->GetScreenPosition() + offset : offset;
}

void PopEditor::setTitle(const char* title) {
    title_ = ToWx(TextView(title));
}
