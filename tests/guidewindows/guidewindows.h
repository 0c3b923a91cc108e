#pragma once

#include <gmock/gmock.h>
#include <wx/listbox.h>
#include <wx/textctrl.h>

#include "support/dialoguser.h"
#include "support/formuser.h"
#include "support/runningprogram.h"
#include "ui/dialogs/controls.h"
#include "ui/dialogs/ddialog.h"
#include "ui/projects/ktproject.h"
#include "wx/wglib/frames/wgframes.h"

/// Also reaches hidden controls, labels, radio boxes and the rows of a list editor.
class Form : public FormUser {
public:
    explicit Form(wxWindow& dialog) : FormUser(dialog), dialog_(dialog) {}

    wxWindow& operator[](const char* name) const {
        wxWindow* control = dialog_.FindWindow(name);
        if (!control) throw std::runtime_error(std::string("no control ") + name);
        return *control;
    }
    wxWindow& Window() const { return dialog_; }

    std::string Text(const char* name) const {
        return GetEntryText((*this)[name]).value_or(FromWx((*this)[name].GetLabel()));
    }
    int Chosen(const char* name) const { return GetSelectedItem((*this)[name]); }
    /// The lines of the list, without the blank one and with single blanks between their columns.
    std::vector<std::string> Rows() const {
        std::vector<std::string> rows;
        for (wxString line : dynamic_cast<wxListBox&>((*this)["IDC_DATALIST"]).GetStrings()) {
            while (line.Replace("  ", " ")) {
            }
            if (!line.empty()) rows.push_back(FromWx(line.Trim()));
        }
        return rows;
    }

    /// In a choice, a list or a radio box; from 0.
    void Choose(const char* name, int item) const {
        SelectItem((*this)[name], item);
        SendCommand((*this)[name], wxEVT_CHOICE, item);
    }

private:
    wxWindow& dialog_;
};

/// Statements know the guide that was added last as `g`.
class GuideWindows : public testing::Test, public RunningProgram {
protected:
    /// Three slices of one slab, 2, 3 and 4 um wide; the outer two are etched.
    void AddRib() {
        Do("p.addsubnode(rwguideNode,Rib); Ref& g = p.findnode(Rib); g.evlist.svp.lambda=1.55; g.insertslice(1)");
        AddLayers("g.slices[1]", {{"3", "3.4"}, {"1", "3.44"}, {"1", "1"}});
        Do("g.copyslab(1); g.insertslice(2); g.pasteslabref(2); g.insertslice(3); g.pasteslabref(3)");
        Do("g.slices[1].width=2; g.slices[2].width=3; g.slices[3].width=4; g.slices[1].etch=1.5; g.slices[3].etch=1.5");
    }

    struct Layer {
        std::string size, index;
    };
    void AddLayers(const std::string& slab, const std::vector<Layer>& layers) {
        for (int n = 1; const auto& [size, index] : layers) {
            const std::string position = std::to_string(n++);
            Do(slab + ".insertlayer(" + position + "); Ref& l = " + slab + ".layers[" + position + "]");
            Do("l.size=" + size + "; l.nr11=" + index + "; l.nr22=" + index + "; l.nr33=" + index);
        }
    }

    /// Does the steps in the dialog that `open` opens, and cancels it unless they have confirmed it.
    static void InDialog(const std::function<void()>& open, const std::function<void(Form)>& steps) {
        const WhenShown<DDialog> user([&](DDialog& dialog) {
            steps(Form(dialog));
            if (!dialog.IsShown() || dialog.getCloseCode() == kDialogOk) return;
            dialog.Close();
        });
        open();
    }
    static void InDialog(wxFrame& frame, int command, const std::function<void(Form)>& steps) {
        InDialog([&] { frame.ProcessCommand(command); }, steps);
    }

    bool IsProjectModified() { return At<ktProject>("p").getDirty(); }

    MessageBoxes boxes;
};
