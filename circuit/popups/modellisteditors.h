#pragma once

#include "circuit/popups/vqpopeditor.h"
#include "common/containers/list.h"

class CSModelConnection;
class CouplingParms;
class ktNameSpace;

/// The resistivities between the contacts and each active layer.
class CSModelConEditor : public VqPopEditor<List<CSModelConnection>> {
public:
    explicit CSModelConEditor(wxWindow* sheet) : VqPopEditor(sheet, "Active Layer Connections") {}
    bool Execute(bool readOnly) override;
};

/// The gratings of a section. When the first was computed by a run, all are only shown.
class GratParmEditor : public VqPopEditor<List<CouplingParms>> {
public:
    /// The name space is the one that knows Z.
    GratParmEditor(wxWindow* sheet, ktNameSpace* nameSpace)
        : VqPopEditor(sheet, "CouplingParms"), nameSpace_(nameSpace) {}
    bool Execute(bool readOnly) override;

private:
    ktNameSpace* nameSpace_;
};
