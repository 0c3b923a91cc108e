#pragma once

// The pop-up editors of a section's models. Each opens a sheet that edits the model in place.

#include "circuit/popups/vqpopeditor.h"

class CSModelA;
class EAModelA;
class SMModelA;
class ThermModelA;
class UserDefFunction;
class ktNameSpace;

class CSModelEditor : public VqPopEditor<CSModelA> {
public:
    using VqPopEditor::VqPopEditor;
    bool Execute(bool readOnly) override;
};

class ThermModelEditor : public VqPopEditor<ThermModelA> {
public:
    ThermModelEditor(wxWindow* sheet, ktNameSpace* nameSpace) : VqPopEditor(sheet), nameSpace_(nameSpace) {}
    bool Execute(bool readOnly) override;

private:
    ktNameSpace* nameSpace_;
};

class EAModelEditor : public VqPopEditor<EAModelA> {
public:
    using VqPopEditor::VqPopEditor;
    bool Execute(bool readOnly) override;
};

class SMModelEditor : public VqPopEditor<SMModelA> {
public:
    using VqPopEditor::VqPopEditor;
    bool Execute(bool readOnly) override;
};

/// For one function of a model: a polynomial or a spline.
class PolyFuncEditor : public VqPopEditor<UserDefFunction> {
public:
    using VqPopEditor::VqPopEditor;
    bool Execute(bool readOnly) override;
};
