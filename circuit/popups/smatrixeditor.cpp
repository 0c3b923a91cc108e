/*
 * Shows a scattering matrix or a FIR section's spectrum as text in a frame of its own and reads
 * the edited text back into the element. VqSMatEditor opens the frame or raises the one already
 * shown. The frame picks the data by the element's class and, for a join, by the chosen matrix.
 */
#include "circuit/popups/smatrixeditor.h"

#include "circuit/joins/vqjoin.h"
#include "circuit/passives/vqfirsection.h"
#include "circuit/popups/blocktextframe.h"
#include "ui/sheets/propertysheet.h"

namespace {

class VqSMatFrame : public VqBlockTextFrame {
public:
    VqSMatFrame(ktPropertyEditor& sheet, const wxString& title, const wxPoint& position, VqElement& element,
                VqSMatEditor::Matrix which)
        : VqBlockTextFrame(&sheet, title, position), sheet_(sheet), element_(element), which_(which) {}

private:
    // Null for any other element, which is then treated as a join.
    VqFIRSection* GetSection() const { return dynamic_cast<VqFIRSection*>(&element_); }

    /// Of a join.
    VqSMatrix& GetMatrix() const {
        // These casts throw std::bad_cast on a mismatch: kOnly must come with a VqGeneralJoin, kTE
        // and kTM with a VqJoinMma.
        if (which_ == VqSMatEditor::kOnly) return dynamic_cast<VqGeneralJoin&>(element_).smatrix;
        auto& join = dynamic_cast<VqJoinMma&>(element_);
        return which_ == VqSMatEditor::kTE ? join.matrixTE : join.matrixTM;
    }

    void WriteBlock(TextBlock& block) const override {
        if (const VqFIRSection* section = GetSection())
            section->WriteSMatrixSpectrum(block);
        else
            WriteSMatrixBlock(block, GetMatrix());
    }

    void ReadBlock(TextBlock& block) override {
        if (!block.Loaded()) return error.set("Unable to load scattering matrix text block!\n");
        VqFIRSection* section = GetSection();
        if (section ? !ReadSpectrum(*section, block) : !ReadSMatrixBlock(block, GetMatrix(), element_.getClassName()))
            error.set("Unable to load scattering matrix!\n");
    }

    /// A row of the sheet shows a part of the spectrum. Its other rows must not lose what was entered.
    bool ReadSpectrum(VqFIRSection& section, TextBlock& block) {
        // An open cell is closed first, so that GetData picks up its text as well. Without these
        // two steps the SetData below would overwrite entries not yet taken over. When reading
        // fails, the rows are left as they are.
        sheet_.GetPanel().CloseCell();
        sheet_.GetData();
        if (!section.ReadSMatrixSpectrum(block)) return false;
        sheet_.SetData();
        return true;
    }

    ktPropertyEditor& sheet_;
    VqElement& element_;
    VqSMatEditor::Matrix which_;
};

}  // namespace

VqSMatEditor::VqSMatEditor(ktPropertyEditor* sheet, Matrix matrix, const char* title)
    : VqPopEditor(sheet, title), sheet_(*sheet), matrix_(matrix) {}

bool VqSMatEditor::Execute(bool) {
    if (!frame_ || !frame_->IsShown()) {
        // Both may be open at once.
        const wxString title = getTitle() + (matrix_ == kTE ? " - TE" : matrix_ == kTM ? " - TM" : "");
        // The weak reference turns null when the frame is destroyed, so a closed frame is replaced
        // by a new one. The frame keeps references to the sheet and the element and must not
        // outlive them.
        frame_ = new VqSMatFrame(sheet_, title, GetEditorPosn(), GetEdited(), matrix_);
    }
    frame_->Show();
    frame_->Raise();
    return true;
}
