#include "wx/wglib/ribwindows/swgeditdlg.h"

#include "common/errors/kterror.h"
#include "wx/wglib/guides/wgclipboard.h"

namespace {

/// The top layer is the first row, as in the picture.
class SWGEditDlg : public wgLayerEditorDlg {
public:
    SWGEditDlg(wxWindow* parent, wgSlabWG& workingCopy, const wgMaterialContext& materials, int layer,
               ktNameSpace* nameSpace)
        : wgLayerEditorDlg(parent, {"IDD_EDITSWG", "IDC_LAYERDIM", RowOrder::kLastLayerFirst}, workingCopy.layers,
                           workingCopy.temp, materials, nameSpace),
          slab_(workingCopy),
          firstRow_(layer > 0 ? slab_.layers.size() - layer + 1 : 1) {
        ShowTotalSize();
    }

    void SetupWindow() override {
        wgLayerEditorDlg::SetupWindow();
        SetListSelection(firstRow_);
    }

    void OnInsertNewElt(int row, const KTString&) override { InsertLayer(row, wgLayer()); }

private:
    double GetTotalSize() const override { return slab_.GetThickness(); }

    wgSlabWG& slab_;
    int firstRow_;
};

}  // namespace

bool wgEditSlab(wxWindow* parent, wgSlabWG& slab, const wgMaterialContext& materials, int layer,
                ktNameSpace* nameSpace) {
    const wgWatchedObject original(&slab);
    const wgSlabRef copy = slab.NewCopy(nameSpace);
    SWGEditDlg dialog(parent, *copy, materials, layer, nameSpace);
    if (dialog.DoExecute() != kDialogOk || error || !original.get()) return false;

    slab.CopyFrom(*copy);
    wgAnnounceChange(slab);
    return true;
}
