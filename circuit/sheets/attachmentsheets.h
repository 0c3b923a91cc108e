#pragma once

#include "circuit/sheets/sheetbases.h"

class VqCurrDrive;
class VqElecDrive;
class VqLink;
class VqMonitor;
class VqOptoSource;
class VqVoltDrive;
class VqWire;

/// A link has nothing to edit: the sheet has no rows.
class VqLinkPropEditor : public VqObjectPropEditor {
public:
    VqLinkPropEditor(wxWindow* parent, const wxPoint& position, VqLink& link);
};

class VqWirePropEditor : public VqObjectPropEditor {
public:
    VqWirePropEditor(wxWindow* parent, const wxPoint& position, VqWire& wire);
};

class VqOptoSourcePropEditor : public VqObjectPropEditor {
public:
    VqOptoSourcePropEditor(wxWindow* parent, const wxPoint& position, VqOptoSource& source);
};

class VqElecDrivePropEditor : public VqObjectPropEditor {
public:
    VqElecDrivePropEditor(wxWindow* parent, const wxPoint& position, VqElecDrive& drive);
};

class VqCurrDrivePropEditor : public VqElecDrivePropEditor {
public:
    VqCurrDrivePropEditor(wxWindow* parent, const wxPoint& position, VqCurrDrive& drive);
};

class VqVoltDrivePropEditor : public VqElecDrivePropEditor {
public:
    VqVoltDrivePropEditor(wxWindow* parent, const wxPoint& position, VqVoltDrive& drive);
};

/// Adding a side-mode suppression instrument switches the measurement of the spectrum on, which it needs.
class VqMonitorPropEditor : public VqObjectPropEditor {
public:
    VqMonitorPropEditor(wxWindow* parent, const wxPoint& position, VqMonitor& monitor);
};
