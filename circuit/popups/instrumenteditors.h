#pragma once

#include "circuit/popups/vqpopeditor.h"
#include "common/text/ktstring.h"

class Instrument;
class VqMonitor;
class VqWGSection;

/// For an instrument that a contact, a source or a drive always has: switches it on or off, and edits it.
class VqInstEnableEditor : public VqPopEditor<Instrument> {
public:
    /// The help texts call it the instrument of `quantity`; that of its name puts `owner` before.
    VqInstEnableEditor(wxWindow* sheet, bool& enabled, const char* quantity, const char* owner = "");
    bool Execute(bool readOnly) override;

private:
    bool& enabled_;
    KTString quantity_;
    KTString owner_;
};

/// These two add, edit and delete the instruments of a list.
class VqSectionInstPropEditor : public VqPopEditor<VqWGSection> {
public:
    using VqPopEditor::VqPopEditor;
    bool Execute(bool readOnly) override;
};

class VqMonitorInstPropEditor : public VqPopEditor<VqMonitor> {
public:
    using VqPopEditor::VqPopEditor;
    bool Execute(bool readOnly) override;
};
