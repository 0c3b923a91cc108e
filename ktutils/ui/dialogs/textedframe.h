#pragma once

#include <wx/frame.h>
#include <wx/textctrl.h>

#include <vector>

class KTString;

/// A text control in a fixed-pitch font that does not wrap, with the undo that the toolkit's own lacks on this
/// platform.
class TextEdCtrl : public wxTextCtrl {
public:
    explicit TextEdCtrl(wxWindow* parent);

    /// Shows a text as not modified, with nothing to undo and the insertion point at its start.
    void Load(const wxString& text);

    /// Does not ask the clipboard: that is a round trip to another program at every update of the tools.
    bool CanPaste() const override { return IsEditable(); }
    bool CanUndo() const override { return !undoSteps_.empty(); }
    bool CanRedo() const override { return !redoSteps_.empty(); }
    void Undo() override;
    void Redo() override;

    // For wxID_CUT, wxID_COPY, wxID_PASTE, wxID_UNDO and wxID_REDO.
    bool CanDo(int commandId) const;
    void Do(int commandId);

private:
    /// At `position`, `inserted` has taken the place of `removed`.
    struct Edit {
        std::size_t position;
        wxString removed;
        wxString inserted;
    };
    using Step = std::vector<Edit>;

    static Edit Difference(const wxString& before, const wxString& after);
    static bool ContinuesWord(const Edit& last, const Edit& next);

    void RecordEdit();
    void Apply(std::size_t position, const wxString& present, const wxString& wanted);
    void OnKeyDown(wxKeyEvent& event);

    wxString recordedText_;
    std::vector<Step> undoSteps_;
    std::vector<Step> redoSteps_;
    bool stepIsOpen_ = false;
    bool recording_ = true;
};

/// A window that edits one text of some source, and stores it on request and when it is closed.
/// The text is first loaded at the first idle event, when the derived class is complete.
class ktTextEdFrame : public wxFrame {
public:
    /// A derived class may add tools to GetToolBar() and realise it again.
    ktTextEdFrame(wxWindow* parent, const char* title);

    /// False leaves the editor as it is.
    virtual bool OnLoadTextFromSrc(KTString& text);
    /// False refuses the text: the editor stays modified and open. Telling the user why is the source's task.
    virtual bool OnSaveTextToSrc(KTString& text);

    void ReloadFromSrc() { ReadFromSrc(); }

    TextEdCtrl& GetTextCtrl() const { return *text_; }

protected:
    void ReadFromSrc();
    /// False when the source refused the text.
    bool WriteToSrc();

    void OnApply(wxCommandEvent& event);
    void OnRevert(wxCommandEvent& event);
    void OnEditCommand(wxCommandEvent& event);
    void OnUpdateCommand(wxUpdateUIEvent& event);
    /// Stores the text, then skips the event, or vetoes it when the source refuses.
    void OnCloseWindow(wxCloseEvent& event);
    void OnIdle(wxIdleEvent& event);

private:
    void CreateTools();

    TextEdCtrl* text_;
    bool loaded_ = false;

    wxDECLARE_EVENT_TABLE();
};
