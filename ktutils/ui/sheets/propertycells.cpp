/*
 * Draws and edits those cells of a property grid that need a dialog. Registration ties each
 * handler to the type name that a record gives its cells; the handler then finds the record in the
 * cell's client data and, except for files, the object to show or change behind the cell's
 * pointer. EditValue runs the dialog and returns true exactly when it has also called setChanged
 * on the record. Complex numbers, shadings and pop-up editors change the variable during the edit,
 * whereas files and colours reach it only when the record's CellToProperty takes the cell.
 */
#include "ui/sheets/propertycells.h"

#include <gtk/gtk.h>
#include <wx/colordlg.h>
#include <wx/dc.h>
#include <wx/filedlg.h>
#include <wx/modalhook.h>

#include "common/files/ktpaths.h"
#include "ui/drawing/colourdialog.h"
#include "ui/drawing/shadingdialog.h"
#include "ui/grid/gridcolours.h"
#include "ui/grid/propertygrid.h"
#include "ui/sheets/complexeditor.h"
#include "ui/sheets/properties.h"
#include "ui/toolkit/placement.h"
#include "ui/toolkit/wxtext.h"

namespace {

// MakeCell stored a KTProperty pointer as void*, so the way back must go through KTProperty before
// the cast down to Record. Nothing checks that cast: the cell's type name has to guarantee the
// record's class.
template <class Record = KTProperty>
Record& RecordOf(const wxPropCellValue& value) {
    return static_cast<Record&>(*static_cast<KTProperty*>(value.GetClientData()));
}

// The result is null for a void row without an editor, which its handler has to test.
template <class T>
T* PointerIn(const wxPropCellValue& value) {
    return static_cast<T*>(value.GetVoidPtr());
}

// A parent that is not a property grid makes the cast throw std::bad_cast.
wxPropEditor& GridOf(wxWindow* parent) {
    return dynamic_cast<wxPropEditor&>(*parent);
}

wxString GetDialogTitle(wxWindow* parent) {
    const wxPropEditor& grid = GridOf(parent);
    return grid.GetRowName(grid.GetSelection());
}

// Puts the dialog just inside the selected row's top left corner: a row at (300, 200) on the
// screen gives (308, 208). Selection 0 means that no row is selected, so there is no rectangle to
// ask for.
wxPoint GetDialogPosition(wxWindow* parent) {
    const wxPoint offset(8, 8);
    wxPropEditor& grid = GridOf(parent);
    if (!grid.GetSelection()) return offset;
    return grid.ClientToScreen(grid.GetRowRect(grid.GetSelection()).GetTopLeft()) + offset;
}

/// The outline keeps white and "no shading" visible.
void DrawSwatch(wxDC& dc, const wxRect& rect, const wxBrush& brush) {
    // Both changers restore the old pen and brush at the end of the scope, so the next cell drawn
    // on this dc is not affected.
    const wxDCPenChanger pen(dc, ktGridColours().dimText);
    const wxDCBrushChanger fill(dc, brush);
    dc.DrawRectangle(rect.Deflate(0, 3));
}

void DrawSwatch(wxDC& dc, const wxRect& rect, const wxColour& colour) {
    // No usable brush can be made from an invalid colour; the transparent one leaves just the
    // outline.
    DrawSwatch(dc, rect, colour.IsOk() ? wxBrush(colour) : *wxTRANSPARENT_BRUSH);
}

// With both flags set the path stays as chosen. A relative path is taken from the current working
// directory, and if none comes back, the chosen path is stored.
KTString GetPathToStore(const KTString& chosen, int flags) {
    if (flags & KTPropFile::kWithoutDrive || !(flags & KTPropFile::kRelativePath)) return chosen;
    const KTString relative = sRelPath(chosen, sGetCWD());
    return relative.Empty() ? chosen : relative;
}

/// A file chooser has a field for paths, which only shows when it is asked for.
void OpenPathField(GtkWidget* widget, void* text) {
    // The chooser widget lies somewhere inside the dialog, so the search descends through all
    // containers. gtk_container_forall also visits internal children, which gtk_container_foreach
    // would leave out. The arguments fit the "map" signal, which makes the first call with the
    // dialog itself.
    if (GTK_IS_FILE_CHOOSER_WIDGET(widget))
        g_signal_emit_by_name(widget, "location-popup", text);
    else if (GTK_IS_CONTAINER(widget))
        gtk_container_forall(GTK_CONTAINER(widget), OpenPathField, text);
}

/// While it lives, the first dialog opens as if the user had begun to type the text there: into the field for paths of
/// a file dialog, else into the field that has the focus, where the next letters go.
class DialogTyper : private wxModalDialogHook {
public:
    explicit DialogTyper(const wxString& text) : text_(FromWx(text)) {
        // Without a typed text the hook is never registered, and dialogs open as usual.
        if (!text_.empty()) Register();
    }

private:
    int Enter(wxDialog* dialog) override {
        // Unregistering first limits the effect to one dialog: a message box or second dialog
        // opened from it gets no text.
        Unregister();
        if (dynamic_cast<wxFileDialog*>(dialog)) {
            // The path field can only be opened once the dialog is on the screen, so the work
            // waits for "map". The signal keeps a bare pointer into text_, so this object must
            // live until the dialog has been shown.
            g_signal_connect_after(dialog->GetHandle(), "map", G_CALLBACK(OpenPathField), text_.data());
        } else if (GtkWidget* focus = gtk_window_get_focus(GTK_WINDOW(dialog->GetHandle()));
                   GTK_IS_ENTRY(focus) && gtk_editable_get_editable(GTK_EDITABLE(focus))) {
            gtk_entry_set_text(GTK_ENTRY(focus), text_.data());
            // Position -1 is behind the last character. Further letters then continue the typed
            // text.
            gtk_editable_set_position(GTK_EDITABLE(focus), -1);
        }
        // wxID_NONE lets the dialog open normally; any other value would be returned from
        // ShowModal without showing it.
        return wxID_NONE;
    }

    std::string text_;
};

int GetRepresentation(const KTPropComplex& record) {
    switch (record.getDisplayMode()) {
        case KTPropComplex::kRealImaginary: return ktComplexEditor::kRealImaginary;
        case KTPropComplex::kNormPhase: return ktComplexEditor::kNormPhase;
        case KTPropComplex::kMagnitudePhase: return ktComplexEditor::kMagnitudePhase;
        // Mode numbers outside the enum end here, where the dialog itself picks the form it last
        // had.
        default: return ktComplexEditor::kAsLastUsed;
    }
}

}  // namespace

void ktRegisterPropertyCells(wxPropEditor& grid) {
    grid.RegisterDataType<ktComplexCellHandler>(KTPropComplex::kCellType);
    grid.RegisterDataType<ktFileCellHandler>(KTPropFile::kCellType);
    grid.RegisterDataType<ktColourCellHandler>(KTPropColour::kCellType);
    grid.RegisterDataType<ktCustomColourCellHandler>(KTPropCustomColour::kCellType);
    grid.RegisterDataType<ktShadingCellHandler>(KTPropShading::kCellType);
    grid.RegisterDataType<ktVoidCellHandler>(KTPropVoid::kCellType);
}

// Files

wxString ktFileCellHandler::GetValueText(const wxPropCellValue& value) {
    // The flag shortens only what is shown. The cell keeps the full path, which the dialog needs
    // to open in the right folder.
    if (RecordOf<KTPropFile>(value).getFlags() & KTPropFile::kShowNameOnly)
        return sFileNameOnly(FromWx(value.GetString()));
    return value.GetString();
}

void ktFileCellHandler::Draw(const wxPropCellValue& value, wxDC& dc, const wxRect& rect) {
    // Of a path that is too long, the end says more than the start.
    const wxString text =
        wxControl::Ellipsize(GetValueText(value), dc, wxELLIPSIZE_START, rect.width, wxELLIPSIZE_FLAGS_NONE);
    ktDrawCellText(text, dc, rect);
}

// Measures the text before Draw shortens it, so a column of this width shows the path uncut.
int ktFileCellHandler::GetWidth(const wxPropCellValue& value, wxDC& dc) {
    return dc.GetTextExtent(GetValueText(value)).x;
}

bool ktFileCellHandler::EditValue(wxPropCellValue& value, wxWindow* parent) {
    auto& record = RecordOf<KTPropFile>(value);
    const KTString stored = FromWx(value.GetString());
    const KTString path = sNativePath(stored);
    const wxString wildcard = record.getWildcard().empty() ? wxFileSelectorDefaultWildcardStr : record.getWildcard();
    // The typer has to exist before the selector opens its dialog and outlive it, hence a named
    // local and not a temporary.
    const DialogTyper typed(GetTypedText());
    const KTString chosen = FromWx(wxFileSelector(GetDialogTitle(parent), sPathOnly(path), sFileNameOnly(path),
                                                  record.getDefaultExtension(), wildcard, wxFD_OPEN, parent));
    // The selector returns an empty text on cancel. The comparison comes before the path is made
    // relative, so choosing the stored absolute path again does not turn it into a relative one.
    if (chosen.Empty() || chosen == stored) return false;
    const KTString toStore = GetPathToStore(chosen, record.getFlags());
    // The second comparison catches a stored relative path: the dialog returns it as an absolute
    // one, which differs at first but may become the same text again.
    if (toStore == stored) return false;

    value = ToWx(toStore);
    // The type name is set after the assignment has replaced the cell's content, so that this
    // handler stays in charge of the cell.
    value.SetName(KTPropFile::kCellType);
    record.setChanged();
    return true;
}

// Colours and shadings

void ktColourCellHandler::Draw(const wxPropCellValue& value, wxDC& dc, const wxRect& rect) {
    DrawSwatch(dc, rect, PointerIn<wxColourData>(value)->GetColour());
}

// The dialog starts from the record's colour data and, after OK, all of it is copied back,
// including the custom colours the user has defined. The variable itself is not touched here.
bool ktColourCellHandler::EditValue(wxPropCellValue& value, wxWindow* parent) {
    wxColourData* data = PointerIn<wxColourData>(value);
    wxColourDialog dialog(parent, data);
    dialog.SetTitle(GetDialogTitle(parent));
    if (dialog.ShowModal() != wxID_OK) return false;
    *data = dialog.GetColourData();
    RecordOf(value).setChanged();
    return true;
}

void ktCustomColourCellHandler::Draw(const wxPropCellValue& value, wxDC& dc, const wxRect& rect) {
    DrawSwatch(dc, rect, PointerIn<ktColourData>(value)->colour);
}

bool ktCustomColourCellHandler::EditValue(wxPropCellValue& value, wxWindow* parent) {
    ktColourData* data = PointerIn<ktColourData>(value);
    ktColourDialog dialog(parent, data->colour, data->defaultColour, GetDialogTitle(parent), GetDialogPosition(parent));
    if (dialog.ShowModal() != wxID_OK) return false;
    // Only the colour is taken over; the default colour in the record stays as it was given.
    data->colour = dialog.GetColour();
    RecordOf(value).setChanged();
    return true;
}

void ktShadingCellHandler::Draw(const wxPropCellValue& value, wxDC& dc, const wxRect& rect) {
    DrawSwatch(dc, rect, ktMakeShadingBrush(ktGridColours().text, *PointerIn<ktShading>(value)));
}

// The dialog works on its own shading until OK. The assignment then goes straight into the
// variable, as the cell points at it.
bool ktShadingCellHandler::EditValue(wxPropCellValue& value, wxWindow* parent) {
    ktShading* shading = PointerIn<ktShading>(value);
    ktShadingDialog dialog(parent, *shading, GetDialogTitle(parent), GetDialogPosition(parent));
    if (dialog.ShowModal() != wxID_OK) return false;
    *shading = dialog.GetShading();
    RecordOf(value).setChanged();
    return true;
}

// Pop-up editors

wxString ktVoidCellHandler::GetValueText(const wxPropCellValue& value) {
    PopEditor* editor = PointerIn<PopEditor>(value);
    return editor ? editor->GetValueString() : "Click To View";
}

void ktVoidCellHandler::Draw(const wxPropCellValue& value, wxDC& dc, const wxRect& rect) {
    ktDrawCellText(GetValueText(value), dc, rect);
}

int ktVoidCellHandler::GetWidth(const wxPropCellValue& value, wxDC& dc) {
    return dc.GetTextExtent(GetValueText(value)).x + wxPropCellCustomHandler::GetWidth(value, dc);
}

bool ktVoidCellHandler::EditValue(wxPropCellValue& value, wxWindow* parent) {
    PopEditor* editor = PointerIn<PopEditor>(value);
    if (!editor) return false;
    // An editor without a title of its own takes the row's name. That name then stays, since on
    // the next edit the title is neither empty nor the general one.
    if (editor->getTitle().empty() || editor->getTitle() == "Property Editor")
        editor->setTitle(FromWx(GetDialogTitle(parent)).c_str());
    const DialogTyper typed(GetTypedText());
    if (!editor->Execute(false)) return false;

    // The count goes up before the grid reports the change, so a listener that asks getChanged
    // already gets true.
    RecordOf(value).setChanged();
    GridOf(parent).NotifyChanged();  // last: whoever hears it may delete the record
    return true;
}

// Complex numbers

void ktComplexCellHandler::Draw(const wxPropCellValue& value, wxDC& dc, const wxRect& rect) {
    // The text comes from the record, which reads the variable and knows the display mode; the
    // cell's own pointer and format are not used for drawing.
    ktDrawCellText(RecordOf<KTPropComplex>(value).GetDisplayText(), dc, rect);
}

int ktComplexCellHandler::GetWidth(const wxPropCellValue& value, wxDC& dc) {
    return dc.GetTextExtent(RecordOf<KTPropComplex>(value).GetDisplayText()).x +
           wxPropCellCustomHandler::GetWidth(value, dc);
}

// The dialog gets the address of the variable and writes it itself. What ShowModal returns
// therefore does not matter: getChanged alone decides whether the record is marked and the edit
// reported.
bool ktComplexCellHandler::EditValue(wxPropCellValue& value, wxWindow* parent) {
    constexpr int kTextLength = 30;
    auto& record = RecordOf<KTPropComplex>(value);
    ktComplexEditor dialog(parent, PointerIn<std::complex<double>>(value), FromWx(GetDialogTitle(parent)).c_str(),
                           false, FromWx(value.GetFormat()).c_str(), kTextLength, GetRepresentation(record));
    // The hook acts when ShowModal begins, so it may be made after the dialog object but must be
    // there before that call.
    const DialogTyper typed(GetTypedText());
    ktPlaceDialog(dialog, GetDialogPosition(parent));
    dialog.ShowModal();
    if (dialog.getChanged()) record.setChanged();
    return dialog.getChanged();
}
