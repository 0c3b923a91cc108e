#pragma once

// The cell handlers of the properties that are edited in a dialog. Each finds its record as the cell's client data.

#include "ui/grid/customcell.h"

class ktFileCellHandler : public wxPropCellCustomHandler {
public:
    void Draw(const wxPropCellValue& value, wxDC& dc, const wxRect& rect) override;
    int GetWidth(const wxPropCellValue& value, wxDC& dc) override;
    bool EditValue(wxPropCellValue& value, wxWindow* parent) override;

    static wxString GetValueText(const wxPropCellValue& value);
};

class ktColourCellHandler : public wxPropCellCustomHandler {
public:
    void Draw(const wxPropCellValue& value, wxDC& dc, const wxRect& rect) override;
    int GetWidth(const wxPropCellValue&, wxDC&) override { return 0; }
    bool EditValue(wxPropCellValue& value, wxWindow* parent) override;
};

class ktCustomColourCellHandler : public wxPropCellCustomHandler {
public:
    void Draw(const wxPropCellValue& value, wxDC& dc, const wxRect& rect) override;
    int GetWidth(const wxPropCellValue&, wxDC&) override { return 0; }
    bool EditValue(wxPropCellValue& value, wxWindow* parent) override;
};

class ktShadingCellHandler : public wxPropCellCustomHandler {
public:
    void Draw(const wxPropCellValue& value, wxDC& dc, const wxRect& rect) override;
    int GetWidth(const wxPropCellValue&, wxDC&) override { return 0; }
    bool EditValue(wxPropCellValue& value, wxWindow* parent) override;
};

/// Opens a PopEditor. One without a title of its own gets the row's name.
class ktVoidCellHandler : public wxPropCellCustomHandler {
public:
    void Draw(const wxPropCellValue& value, wxDC& dc, const wxRect& rect) override;
    int GetWidth(const wxPropCellValue& value, wxDC& dc) override;
    bool EditValue(wxPropCellValue& value, wxWindow* parent) override;

    static wxString GetValueText(const wxPropCellValue& value);
};

class ktComplexCellHandler : public wxPropCellCustomHandler {
public:
    void Draw(const wxPropCellValue& value, wxDC& dc, const wxRect& rect) override;
    int GetWidth(const wxPropCellValue& value, wxDC& dc) override;
    bool EditValue(wxPropCellValue& value, wxWindow* parent) override;
};

/// Registers all of the above.
void ktRegisterPropertyCells(wxPropEditor& grid);
