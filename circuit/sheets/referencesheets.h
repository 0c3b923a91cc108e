#pragma once

#include "circuit/sheets/sheetbases.h"

class VqBBRef;
class VqDeviceRef;

/// Any name is taken.
class VqDeviceRefPropEditor : public ktAppObjectPropEditor {
public:
    VqDeviceRefPropEditor(wxWindow* parent, const wxPoint& position, VqDeviceRef& reference);

    void GetData() override;

private:
    VqDeviceRef& reference_;
    KTString name_;
};

/// Has a row for each editable variable of the block.
class VqBBRefPropEditor : public VqElementPropEditor {
public:
    VqBBRefPropEditor(wxWindow* parent, const wxPoint& position, VqBBRef& reference);

private:
    KTString blockText_;
    KTString libraryText_;
};
