/*
 * Declares the property sheets for the kinds of section, each tied to its kind by the reference
 * that its constructor takes. They derive from VqSectionPropEditor, some through another sheet,
 * and C++ runs the base constructors first, so the name row is in place before a sheet's own
 * constructor body starts. The check and the taking over of the name are inherited too, from
 * VqObjectPropEditor::ApplyRows.
 */
#pragma once

#include "circuit/sheets/sheetbases.h"

/* Declarations are enough while the constructors take references. A source file that hands its
   section on to a base constructor needs the full class, since only that shows the conversion to
   the base type. */
class VqDireCoupler;
class VqDispWGSection;
class VqEAModulator;
class VqFIRSection;
class VqGainTaperSection;
class VqGainWGSection;
class VqMZI;
class VqSimpleModulator;
class VqTaperEAModulator;
class VqTaperSection;
class VqWGCross;
class VqWGSection;
class VqYJunction;

class VqWGSectionPropEditor : public VqSectionPropEditor {
public:
    VqWGSectionPropEditor(wxWindow* parent, const wxPoint& position, VqWGSection& section);
};

class VqDispWGSectionPropEditor : public VqSectionPropEditor {
public:
    VqDispWGSectionPropEditor(wxWindow* parent, const wxPoint& position, VqDispWGSection& section);
};

class VqGainWGSectionPropEditor : public VqSectionPropEditor {
public:
    VqGainWGSectionPropEditor(wxWindow* parent, const wxPoint& position, VqGainWGSection& section);
};

/* The base constructor wants a VqGainWGSection, so a modulator can be handed on to it only while
   it is one. */
class VqEAModulatorPropEditor : public VqGainWGSectionPropEditor {
public:
    VqEAModulatorPropEditor(wxWindow* parent, const wxPoint& position, VqEAModulator& section);
};

class VqSimpleModulatorPropEditor : public VqSectionPropEditor {
public:
    VqSimpleModulatorPropEditor(wxWindow* parent, const wxPoint& position, VqSimpleModulator& section);
};

class VqTaperSectionPropEditor : public VqSectionPropEditor {
public:
    VqTaperSectionPropEditor(wxWindow* parent, const wxPoint& position, VqTaperSection& section);
};

class VqGainTaperSectionPropEditor : public VqTaperSectionPropEditor {
public:
    VqGainTaperSectionPropEditor(wxWindow* parent, const wxPoint& position, VqGainTaperSection& section);
};

class VqTaperEAModulatorPropEditor : public VqGainTaperSectionPropEditor {
public:
    /* Two sheets stand between this one and VqSectionPropEditor: their constructors run in the
       order taper, gain taper, then this one, so a change to either shows here as well. */
    VqTaperEAModulatorPropEditor(wxWindow* parent, const wxPoint& position, VqTaperEAModulator& section);
};

class VqFIRSectionPropEditor : public VqSectionPropEditor {
public:
    VqFIRSectionPropEditor(wxWindow* parent, const wxPoint& position, VqFIRSection& section);
};

class VqYJunctionPropEditor : public VqSectionPropEditor {
public:
    VqYJunctionPropEditor(wxWindow* parent, const wxPoint& position, VqYJunction& section);
};

class VqDireCouplerPropEditor : public VqSectionPropEditor {
public:
    VqDireCouplerPropEditor(wxWindow* parent, const wxPoint& position, VqDireCoupler& section);
};

class VqWGCrossPropEditor : public VqSectionPropEditor {
public:
    VqWGCrossPropEditor(wxWindow* parent, const wxPoint& position, VqWGCross& section);
};

class VqMZIPropEditor : public VqSectionPropEditor {
public:
    VqMZIPropEditor(wxWindow* parent, const wxPoint& position, VqMZI& section);
};
