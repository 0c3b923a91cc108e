#pragma once

// The property sheets of a circuit's objects edit a copy that has the original's parent. Each is used for one Execute;
// when that returns, the copy holds all that was entered.

#include "editor/sheets/ktobjectsheets.h"
#include "editor/sheets/rowrules.h"

class VqElement;
class VqJoin;
class VqObject;
class VqSection;

/// What they all share: the check of the name, rules for locked rows, and rows with a pop-up editor.
class VqObjectPropEditor : public ktAppObjectPropEditor {
public:
    static constexpr int kValueColumnWidth = 200;

protected:
    VqObjectPropEditor(wxWindow* parent, const wxPoint& position, VqObject& object);

    /// Without a help text: "name of the" and the object's type.
    void AddNameRow(const char* name, const char* help = nullptr);
    /// The editor is made of this sheet and the further arguments.
    template <class Editor>
    Row* AddPopUp(const char* name, const char* help, typename Editor::Edited& edited, auto&&... arguments) {
        return AddProp(name, help, &edited, std::make_unique<Editor>(this, arguments...));
    }
    /// A share of the power, which may be typed in dB. The title is that of its dialog.
    Row* AddFraction(const char* name, const char* help, ktParameter<double>& fraction, const char* title);

    ktRowRules rules_{*this};

private:
    /// An empty name becomes the default one. One with a blank, or that of another object, is refused.
    void ApplyRows() override;

    VqObject& object_;
    const KTString oldName_;
    KTString name_;
};

class VqElementPropEditor : public VqObjectPropEditor {
public:
    VqElementPropEditor(wxWindow* parent, const wxPoint& position, VqElement& element);
};

/// Joins have no name row.
class VqJoinPropEditor : public VqElementPropEditor {
public:
    VqJoinPropEditor(wxWindow* parent, const wxPoint& position, VqJoin& join);
};

/// Its first row is the name.
class VqSectionPropEditor : public VqElementPropEditor {
public:
    VqSectionPropEditor(wxWindow* parent, const wxPoint& position, VqSection& section);

private:
    friend class VqSectionRows;
};
