/*
 * Edits a grating set and its profiles in modal property sheets. The sheet of the set is bound to
 * the set itself and opens a list editor for the profiles. Wherever a profile is edited, the rows
 * work on a spare GratingDef, and TakeShapeOf then carries the result into the profile of the set.
 */
#include "wx/tdtw/modelwindows/gratingsheets.h"

#include "ui/sheets/limitedrow.h"
#include "ui/sheets/listeditordialog.h"
#include "ui/sheets/propertysheet.h"
#include "wx/tdtw/gratings/gratingset.h"

namespace {

// With no table of values, the position in the list of choices is the value: for type, 0 is the
// sinusoid, 1 the trapezoid and 2 the user file, the order in which the frame's list names the
// shapes.
constexpr const int* kByPosition = nullptr;
constexpr char kFormat[] = "%.7g";

wxPoint SheetPosition(const wxWindow& frame) {
    return frame.GetPosition() + wxPoint(20, 20);
}

// Serves both the list dialog and the single sheet. The rows refer to members of the profile
// passed in, so it must live as long as they do. A field added here must also be one that
// TakeShapeOf carries over, or its edits stay in the spare object.
void AddProfileRows(ktPropertyRows& rows, GratingDef& profile) {
    rows.AddProp("type", "shape of one period", profile.type, "sinusoid;trapezoid;userfile", kByPosition);
    rows.AddProp("phaseShift", "shift of the profile along z", profile.phaseShift, "degrees", kFormat);
    rows.AddProp("interfacePosn", "side of the grating layer on which the corrugated interface lies",
                 profile.interfacePosn, "above;below", kByPosition);
    rows.AddProp("minHeight", "lowest point of the interface in the layer", profile.minHeight, "frac height", kFormat);
    rows.AddProp("maxHeight", "highest point of the interface in the layer", profile.maxHeight, "frac height", kFormat);
    rows.AddFileProp("userfile", "user-defined grating file", profile.userFile, "*", "");
    rows.AddProp("zg1", "trapezoid: end of the rising edge", profile.zg1, "frac period", kFormat);
    rows.AddProp("zg2", "trapezoid: start of the falling edge", profile.zg2, "frac period", kFormat);
    rows.AddProp("zg3", "trapezoid: end of the falling edge", profile.zg3, "frac period", kFormat);
}

class ProfileListDialog : public ktHomoListEditorDlg<GratingDef> {
public:
    ProfileListDialog(wxWindow* parent, List<GratingDef>& profiles, const wxPoint& position)
        : ktHomoListEditorDlg(parent, &profiles, "Grating Profiles", position, {530, 250}) {
        // The rows are bound once, to the working item; SelectElement changes the contents of that
        // item and leaves the rows alone.
        AddProfileRows(*this, GetWorkingItem());
    }

    void SelectElement(int index) override {
        // The entry being left is stored before the next is loaded, as loading overwrites the
        // working item. Either entry may be null, and that half is then skipped.
        if (GratingDef* current = GetItem(getCurrentIndex())) current->TakeShapeOf(GetWorkingItem());
        // Displayed before the next entry is loaded, so the message still belongs to the values on
        // screen.
        error.display();
        if (const GratingDef* next = GetItem(index)) GetWorkingItem() = *next;
    }
};

class GratingListEditor : public PopEditor {
public:
    GratingListEditor(wxWindow* owner, List<GratingDef>& profiles)
        : PopEditor(owner, "Grating Profile"), profiles_(profiles) {}

    // The dialog works on the set's own list, not on a copy.
    bool Execute(bool) override { return ProfileListDialog(getParent(), profiles_, GetEditorPosn()).Execute(); }

private:
    List<GratingDef>& profiles_;
};

}  // namespace

bool EditGratingSet(wxWindow& frame, GratingSet& set) {
    ktPropertyEditor sheet(&frame, "Grating Set", SheetPosition(frame));
    // The order has a limit because Bragg orders count from 1.
    sheet.AddProp(std::make_unique<ktLimitedRow<KTPropInt>>(ktLimits{1}, "gOrder", "order of the Bragg reflection", "",
                                                            false, &set.gOrder));
    sheet.AddProp("gPeriod", "period of all profiles", set.gPeriod, "µm", kFormat);
    // Both functions are read in the name space of the set. With a gPeriod of 0.24 and a chirpFunc
    // of 1.01 at some Z, the period there is 0.2424 µm.
    sheet.AddProp(
        "chirpFunc",
        "chirp function(Z), where Z=z/L - defines chirping of period: grating period(Z) = gPeriod*chirpFunc(Z)",
        set.chirpFunc, "-", set.GetNameSpace());
    sheet.AddProp("apodFunc",
                  "apodisation function(Z), where Z=z/L - defines Z-dependence of grating strength: Kr, Kg, Kl "
                  "multiplied by apodFunc(Z)",
                  set.apodFunc, "-", set.GetNameSpace());
    sheet.AddProp("allSamePeriod", "no profile has a period of its own", set.allSamePeriod, "false;true", kByPosition,
                  true);
    sheet.AddProp("profiles", "the list of profiles", &set.profiles,
                  std::make_unique<GratingListEditor>(&sheet, set.profiles));
    return sheet.Execute();
}

bool EditGratingProfile(wxWindow& frame, GratingDef& profile) {
    // Declared before the sheet, so that it outlives the rows that refer to it. Cancelling leaves
    // the profile as it was.
    GratingDef edited = profile;
    ktPropertyEditor sheet(&frame, "Grating Profile", SheetPosition(frame));
    AddProfileRows(sheet, edited);
    // TakeShapeOf runs only if the sheet was accepted, and its answer decides whether
    // EditSelectedProfile announces a change.
    return sheet.Execute() && profile.TakeShapeOf(edited);
}
