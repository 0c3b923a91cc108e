/*
 * Holds the dialogs for a general guide, one of its shapes, one hole of a fibre and the snap
 * spacings. The first two work on a clone of the guide, which is checked on OK and taken over only
 * if its written form differs from that at the start; a cancel thus leaves the original's
 * structure alone. The other two are connected directly to the values they are given. All of them
 * return true only for a confirmed dialog, and all but the hole dialog also require an actual
 * change.
 */
#include "wx/wglib/generalwindows/mwgdialogs.h"

#include <wx/sizer.h>

#include "common/errors/kterror.h"
#include "common/files/textblock.h"
#include "common/geometry/polygonshapes.h"
#include "common/geometry/simpleshapes.h"
#include "ui/dialogs/listeditorbase.h"
#include "ui/toolkit/placement.h"
#include "ui/toolkit/theme.h"
#include "ui/toolkit/wxtext.h"
#include "wx/wglib/generalwindows/mwgshapepanel.h"
#include "wx/wglib/modewindows/wgdialog.h"
#include "wx/wglib/panels/layereditor.h"
#include "wx/wglib/shapes/mwguide.h"

namespace {

/// The copy of a guide on which a dialog works.
class WorkingGuide {
public:
    explicit WorkingGuide(MWGuide& original)
        : original_(original), copy_(original.NewCloneWithoutModes(original.GetNameSpace())), textAtStart_(Text()) {}

    MWGuide& Get() const { return static_cast<MWGuide&>(*copy_); }
    /// Tells the user what keeps it from being taken.
    bool Check() const { return Get().CheckSizes() || !error.display(); }

    bool StoreIfChanged() {
        // Comparing the texts catches edits that cancel out: a width changed from 4 to 5 and back
        // counts as no change, and the original is not touched.
        if (Text() == textAtStart_) return false;
        original_.TakeStructureOf(Get());
        return true;
    }

private:
    KTString Text() const {
        TextBlock block;
        Get().WriteTB(block);
        return KTString(block.Text());
    }

    MWGuide& original_;
    wgRef<WGuide> copy_;
    // Must stay below copy_, since members are initialised in the order of declaration and Text()
    // writes out the copy.
    KTString textAtStart_;
};

class MWGEditDlg : public ListEditorDlg {
public:
    MWGEditDlg(wxWindow* parent, WorkingGuide& working, const KTString& materialFile);

    void SetupWindow() override;
    void GetData() override;
    void OnCommand(wxWindow& control, const wxString& name, wxCommandEvent& event) override;
    void CloseWindow(int code) override {
        // Only OK is held back by faulty sizes, so the user can always leave with cancel.
        if (code != kDialogOk || working_.Check()) ListEditorDlg::CloseWindow(code);
    }

    void OnGetSelectionString(KTString& text) override;
    bool OnDeleteElt(int index) override;
    void OnInsertNewElt(int index, const KTString& type) override;
    // The panel works on the shape in the list.
    void OnCopyListEltToSelection(int index) override { selection_ = guide_.shapes[index].get(); }
    void OnCopySelectionToListElt(int) override {}
    void OnCopyEltToClipboard(int index) override { clipboard_ = guide_.shapes[index]->Clone(GetNameSpace()); }
    // What is pasted is a fresh clone, so the clipboard keeps its own and the same shape can be
    // pasted again.
    void OnPasteElt(int index) override { guide_.shapes.insert(index, clipboard_->Clone(GetNameSpace())); }
    int OnGetNumElts() override { return guide_.shapes.size(); }

private:
    void Resize();

    WorkingGuide& working_;
    // Initialised from working_, and temperature_ below from guide_, so these three must keep
    // their order.
    MWGuide& guide_ = working_.Get();
    ktParameter<double> temperature_ = wgShownTemperature(guide_.temp, guide_.GetNameSpace());
    int newType_ = MWGShape::kRectangle;
    int newXAlign_ = MWGShape::kCentre, newYAlign_ = MWGShape::kCentre;
    MWGShape* selection_ = nullptr;
    MWGShapePanel* shapePanel_;
    std::unique_ptr<MWGShape> clipboard_;
};

MWGEditDlg::MWGEditDlg(wxWindow* parent, WorkingGuide& working, const KTString& materialFile)
    : ListEditorDlg(parent, "IDD_EDITMWG"), working_(working) {
    SetNameSpace(guide_.GetNameSpace());
    FindChild("IDC_DATALIST")->SetFont(ktFixedPitchFont());
    wgShowMaterialFile(*this, materialFile);
    DConnect(guide_.width, "IDC_WIDTH");
    DConnect(guide_.height, "IDC_HEIGHT");
    DConnectOptional(temperature_, "IDC_TSUB");
    DConnect(newType_, "IDC_NEWTYPE2");
    DConnect(newXAlign_, "IDC_NEWXALIGN", GetAlignmentTexts());
    DConnect(newYAlign_, "IDC_NEWYALIGN", GetAlignmentTexts());

    // The control in the dialog's layout only marks the place that the walls panel takes.
    wxWindow& wallsPlace = *FindChild("IDC_WALLS");
    auto* walls = new wgWallsPanel(wallsPlace.GetParent(), guide_, GetNameSpace());
    wgPlacePanel(*walls, wallsPlace);
    AddSlavePanel(walls);
    shapePanel_ = new MWGShapePanel(this, guide_, selection_);
    DConnectType(shapePanel_, "IDC_PANELPLACE1", "");
}

void MWGEditDlg::SetupWindow() {
    ListEditorDlg::SetupWindow();
    if (guide_.shapes.empty()) return;
    const auto selected = std::ranges::find_if(guide_.shapes, [](const auto& shape) { return shape->selected; });
    // List positions start at 1: if the third shape is the selected one, the distance is 2 and row
    // 3 is chosen. Without a selected shape it is row 1.
    SetListSelection(selected == guide_.shapes.end() ? 1 : std::distance(guide_.shapes.begin(), selected) + 1);
}

void MWGEditDlg::GetData() {
    ListEditorDlg::GetData();
    // The field edits a separate parameter in the form shown to the user, so the guide's own
    // temperature has to be converted back after the base class has read the controls.
    guide_.temp = wgStoredTemperature(temperature_);
}

void MWGEditDlg::OnCommand(wxWindow& control, const wxString& name, wxCommandEvent& event) {
    if (name == "IDC_RESIZE") return Resize();
    // A temperature that can be read is passed to the shape panel while the user is still typing,
    // before the base class handles the event.
    const std::optional<double> temperature = name == "IDC_TSUB" ? wgTypedTemperature(*this) : std::nullopt;
    if (temperature) shapePanel_->SetTemperature(*temperature);
    // Not of a holey fibre, which a half-typed lattice would cost its overrides.
    if (selection_ && selection_->GetShapeType() != MWGShape::kHoleyFibre) wgRenewEditedRow(*this, control);
    ListEditorDlg::OnCommand(control, name, event);
}

void MWGEditDlg::Resize() {
    // Static, so the choice of borders is offered again the next time a guide is resized.
    static int lastXBorder = MWGuide::kBothBorders, lastYBorder = MWGuide::kBothBorders;
    if (!CheckEntries()) return;
    // Takes in what was typed before the resize. Otherwise the size offered would be out of date,
    // and SetData at the end would overwrite the entries. Width and height are edited as local
    // copies, so a cancel changes neither.
    GetData();
    double width = guide_.width, height = guide_.height;
    WGDialog dialog(this, "IDD_MWGRESIZE", GetNameSpace());
    dialog.DConnect(width, "IDC_XSIZE", "%.7g");
    dialog.DConnect(height, "IDC_YSIZE", "%.7g");
    dialog.DConnect(lastXBorder, "IDC_XBORDERMOVE");
    dialog.DConnect(lastYBorder, "IDC_YBORDERMOVE");
    if (dialog.DoExecute() != kDialogOk) return;
    guide_.Resize(width, height, lastXBorder, lastYBorder);
    SetData();
}

void MWGEditDlg::OnGetSelectionString(KTString& text) {
    const MWGShape& shape = *selection_;
    // The row starts with the first letter of the type, such as R for a rectangle or H for a holey
    // fibre. Numbers are padded to seven places, which keeps the columns in line in the
    // fixed-pitch font set by the constructor.
    text =
        ktFormat("%c - x0=%-7.4g y0=%-7.4g ", *GetShapeTypeName(shape), shape.xposn.GetValue(), shape.yposn.GetValue());
    if (shape.GetShapeType() == MWGShape::kRectangle || shape.GetShapeType() == MWGShape::kEllipse) {
        double width, height;
        shape.GetSize(width, height);
        text += ktFormat("w=%-7.4g h=%-7.4g ", width, height);
    }
    text += wgMaterialColumns(shape);
}

bool MWGEditDlg::OnDeleteElt(int index) {
    // Cleared before the erase, which would leave the pointer on a deleted shape.
    selection_ = nullptr;
    guide_.shapes.erase(index);
    return true;
}

void MWGEditDlg::OnInsertNewElt(int index, const KTString&) {
    MWGSimpleShape shape;
    // Any type but ellipse and polygon keeps the outline the shape is constructed with. The local
    // shape is only a pattern; the list gets a clone made for the dialog's name space.
    if (newType_ == MWGShape::kEllipse) shape.SetOutline(KTEllipse());
    if (newType_ == MWGShape::kPolygon) shape.SetOutline(KTPolygon());
    shape.xalign = newXAlign_;
    shape.yalign = newYAlign_;
    guide_.shapes.insert(index, shape.Clone(GetNameSpace()));
}

class MWGShapeDlg : public WGDialog {
public:
    MWGShapeDlg(wxWindow* parent, WorkingGuide& working, int index)
        : WGDialog(parent, "IDD_MWGSHAPEEDIT", working.Get().GetNameSpace()),
          working_(working),
          shape_(working.Get().shapes[index].get()) {
        SetTitle(GetShapeTypeName(*shape_));
        auto* panel = new MWGShapePanel(this, working.Get(), shape_);
        wgPlacePanel(*panel, *FindChild("IDC_PANELPOSITION"));
        AddSlavePanel(panel);
    }

    bool CheckEntries() override {
        if (!WGDialog::CheckEntries()) return false;
        // The entries must be in the working copy before it is checked. If the check fails, only
        // the copy holds the faulty values.
        GetData();
        return working_.Check();
    }

private:
    WorkingGuide& working_;
    MWGShape* shape_;
};

}  // namespace

const char* GetShapeTypeName(const MWGShape& shape) {
    switch (shape.GetShapeType()) {
        case MWGShape::kRectangle: return "Rectangle";
        case MWGShape::kEllipse: return "Ellipse";
        case MWGShape::kPolygon: return "Polygon";
        default: return "Holey Fibre";
    }
}

bool EditGeneralGuide(wxWindow* parent, MWGuide& guide, const KTString& materialFile) {
    WorkingGuide working(guide);
    MWGEditDlg dialog(parent, working, materialFile);
    const bool changed = dialog.DoExecute() == kDialogOk && working.StoreIfChanged();
    // Runs after StoreIfChanged, which may have replaced the shapes, so the pointer is to one the
    // guide now holds. A list number without a shape, as in an empty guide, gives null and leaves
    // the selection as it was.
    if (const auto* shape = guide.shapes.get_ptr(dialog.GetListSelection()))
        guide.SetShapeSelected(shape->get(), true, true);
    return changed;
}

bool EditShape(wxWindow* parent, MWGuide& guide, int index) {
    WorkingGuide working(guide);
    // StoreIfChanged runs only after OK, so a cancelled edit never reaches the guide.
    return MWGShapeDlg(parent, working, index).DoExecute() == kDialogOk && working.StoreIfChanged();
}

bool EditSnapSpacings(wxWindow* parent, MWGuide& guide) {
    DDialog dialog(parent, "IDD_SNAPTOGRIDPARS");
    dialog.DConnect(guide.snapGridX, "IDC_XSNAP", "%.14g");
    dialog.DConnect(guide.snapGridY, "IDC_YSNAP", "%.14g");
    // An OK without any edit returns false, so the caller announces no change.
    return dialog.DoExecute() == kDialogOk && dialog.getDirty();
}

bool EditHoleOverride(wxWindow* parent, const wxPoint& screenPosition, MWGHoleOverride& change,
                      ktNameSpace* nameSpace) {
    WGDialog dialog(parent, "IDD_MWGHOLEYFIBREHOLE", nameSpace);
    dialog.DConnect(change.holeremoved, "IDC_HOLEREMOVED");
    const std::pair<ktParameter<double>&, const char*> fields[] = {{change.holeradius, "IDC_HOLERADIUS"},
                                                                   {change.holeoffsetx, "IDC_HOLEOFFSETX"},
                                                                   {change.holeoffsety, "IDC_HOLEOFFSETY"}};
    for (const auto& [value, control] : fields) {
        // A plain 0 means no override of that value, so it is cleared for the dialog, while an
        // expression that happens to give 0 is kept. The loop after the dialog turns undefined
        // values back into 0, also after a cancel, because the clearing has already altered the
        // caller's object.
        if (value.IsValue() && value == 0) value.SetExpression(nameSpace, "");
        dialog.DConnectOptional(value, control);
    }
    ktPlaceDialog(dialog, screenPosition);
    const bool confirmed = dialog.DoExecute() == kDialogOk;
    for (const auto& [value, control] : fields)
        if (value.IsUndefined()) value = 0.0;
    return confirmed;
}
