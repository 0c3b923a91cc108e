#pragma once

#include <wx/string.h>

#include <complex>
#include <concepts>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "common/objects/weakeventsource.h"

class DDparm;
class DStensor;
class ktNameSpace;
class KTString;
class wxColour;
class wxCommandEvent;
class wxWindow;
template <class T>
class ktParameter;

/// What DoExecute answers for the standard buttons. Only kDialogOk reads the controls back.
enum DDialogResult : int { kDialogOk = 1, kDialogCancel = 2, kDialogYes = 6, kDialogNo = 7 };

/// A control, given by its name in the layout or by its window id.
struct DControlRef {
    DControlRef(const std::convertible_to<const char*> auto& controlName)
        : name(static_cast<const char*>(controlName)) {}
    DControlRef(std::string controlName) : name(std::move(controlName)) {}
    DControlRef(int controlId) : id(controlId) {}

    std::string name;
    int id = 0;
};

/// Searches down through boxes and plain containers, nearest first, but not into a DPanel or another top-level window.
wxWindow* FindChild(wxWindow* parent, const DControlRef& control);

/// Moves values between variables and the controls of a window. Variables are bound before SetupWindow and must live as
/// long as they are transferred. A control that is missing or of the wrong class is a fatal fault.
class DDialogB {
public:
    using Callback = std::function<void(const char* controlName, DDialogB* dialog, void* data)>;

    DDialogB();
    DDialogB(const DDialogB&) = delete;
    DDialogB& operator=(const DDialogB&) = delete;
    virtual ~DDialogB();

    /// Controls to variables. A field whose text was not changed leaves its variable exactly as it is. So does a wrong
    /// entry, which is marked; a wrong expression also leaves its message in `error`.
    virtual void GetData();
    /// Variables to controls. An entry that GetData has marked as wrong stays until its variable changes.
    virtual void SetData();
    /// Finds and checks the bound controls, clears the dirty flag and calls SetData.
    virtual void SetupWindow();
    /// Calls GetData when the close code is kDialogOk.
    virtual void CleanupWindow();
    /// Calls CleanupWindow and closes; with kDialogOk the window stays open while CheckEntries fails.
    virtual void CloseWindow(int code);
    /// Tells the user about the first wrong entry, gives it the focus and answers false. Changes no variable.
    virtual bool CheckEntries();

    /// A check box.
    void DConnect(bool& variable, DControlRef control);
    /// A radio box, the first of a group of radio buttons, a choice, check box, text field, static text or slider.
    void DConnect(int& variable, DControlRef control);
    void DConnect(short& variable, DControlRef control);
    /// The index into `labels`, which fill a choice or name the items of a radio box at SetupWindow.
    void DConnect(int& index, DControlRef control, int count, const char* const* labels);
    void DConnect(int& index, DControlRef control, std::vector<std::string> labels);

    void DConnect(double& variable, DControlRef control, const char* format = "%g");
    void DConnect(float& variable, DControlRef control, const char* format = "%g");
    /// The imaginary part goes to the control named like the real part's without its first character.
    void DConnect(std::complex<double>& variable, const char* name, const char* format = "%g");

    /// Fields that take a number or an expression in the name space. They are not shown through `format`.
    void DConnect(ktParameter<int>& variable, DControlRef control);
    void DConnect(ktParameter<double>& variable, DControlRef control, const char* format = nullptr);
    void DConnect(ktParameter<float>& variable, DControlRef control, const char* format = nullptr);
    /// Such a field that may be left blank: the parameter is undefined then.
    void DConnectOptional(ktParameter<double>& variable, DControlRef control);
    /// Shows the xx component; a changed text goes into all three.
    void DConnect(DStensor& variable, DControlRef control, const char* format = nullptr);

    void DConnect(KTString& variable, DControlRef control);
    /// `findFault` says in a sentence why a typed text cannot be read; for a right one it answers nothing.
    void DConnect(KTString& variable, DControlRef control, std::function<std::string(const std::string&)> findFault);
    /// A text that holds a number, or is blank for an automatic one.
    void DConnectLimit(KTString& limit, DControlRef control);
    /// The buffer holds `length` + 1 bytes.
    void DConnect(char* buffer, DControlRef control, int length);
    template <std::size_t Size>
    void DConnect(char (&buffer)[Size], DControlRef control) {
        DConnect(buffer, std::move(control), static_cast<int>(Size) - 1);
    }
    /// A text that is only shown. It is not copied: each SetData reads it again.
    void DConnect(const char* text, DControlRef control);

    /// Called for each command of the control.
    void DConnect(Callback callback, const char* name, void* data = nullptr);

    template <class Variable, class... Rest>
    void DConnectID(Variable&& variable, int id, Rest... rest) {
        DConnect(std::forward<Variable>(variable), DControlRef(id), rest...);
    }

    /// SetData enables the control while the flag is set.
    void DConnectEnable(int& flag, DControlRef control);
    void DConnectEnable(bool& flag, DControlRef control);

    wxWindow* FindChild(const DControlRef& control) const;

    // These answer false, 0 or -1 for a control that is missing.
    bool GetDlgItemText(const DControlRef& control, wxString& text) const;
    bool SetDlgItemText(const DControlRef& control, const char* text);
    int GetDlgItemInt(const DControlRef& control) const;
    void SetDlgItemInt(const DControlRef& control, int value);
    bool IsDlgButtonChecked(const DControlRef& control) const;
    bool CheckDlgButton(const DControlRef& control, int check);
    int GetRadioButtonSel(const DControlRef& control) const;
    bool CheckRadioButton(const DControlRef& control, int item);

    bool getDirty() const { return dirty_; }
    /// True also raises the property-changed events on the event source.
    void setDirty(bool dirty);
    /// The source may be null, and is forgotten when it is deleted.
    void setEventSource(ktEventSource* source);

    ktNameSpace* GetNameSpace() const { return nameSpace_; }
    void SetNameSpace(ktNameSpace* nameSpace) { nameSpace_ = nameSpace; }

    wxWindow* getWindow() const { return window_; }
    int getCloseCode() const { return closeCode_; }

    /// Whether SetupWindow greys the bound text fields that cannot be edited; at first it does.
    void setGreyReadOnly(bool grey) { greyReadOnly_ = grey; }

protected:
    void setWindow(wxWindow* window) { window_ = window; }

    /// Takes the window away at the end of CloseWindow.
    virtual void DismissWindow();

    void AddDDparm(std::unique_ptr<DDparm> binding);

    /// Closes the window for a standard button, else calls the control's callback, else skips the event.
    void DDCommand(wxWindow& control, wxCommandEvent& event);

    /// The first binding whose control holds what cannot be stored and is within the user's reach; else null.
    DDparm* FindWrongEntry() const;
    void UnmarkEntry(wxWindow& control);

    /// True while this object writes into controls: their events are then not the user's.
    bool IsSettingControls() const { return settingControls_; }

private:
    struct NamedCallback {
        std::string name;
        Callback callback;
        void* data;
    };

    /// Newest first.
    void ForEachBinding(const std::function<void(DDparm&, wxWindow&)>& visit) const;
    /// Not valid for a field that keeps the theme's colour.
    wxColour FieldColour(const DDparm& binding, const wxWindow& control) const;
    void Mark(DDparm& binding, wxWindow& control, bool wrong) const;

    wxWindow* window_ = nullptr;
    int closeCode_ = kDialogCancel;
    bool greyReadOnly_ = true;
    bool settingControls_ = false;
    bool dirty_ = false;
    ktNameSpace* nameSpace_ = nullptr;
    std::vector<std::unique_ptr<DDparm>> bindings_;
    std::vector<NamedCallback> callbacks_;
    ktWeakEventSource eventSource_;
};
