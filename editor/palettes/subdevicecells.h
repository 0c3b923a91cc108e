#pragma once

// The two windows that show an item of a sub-device palette. `row` is the item's number.

#include <memory>

#include "ui/canvas/classdata.h"
#include "ui/canvas/uicanvas.h"

class ktAppPlacedObject;
class ktDevice;
class ktPalette;

/// The picture, drawn by the same views as the editor's canvas. A double click opens the item.
class ktSubDevicePaletteThumbnail : public uiCanvas {
public:
    static wxSize GetPictureSize() { return {160, 80}; }

    ktSubDevicePaletteThumbnail(wxWindow& parent, ktPalette& palette, int row);
    ~ktSubDevicePaletteThumbnail() override;

    /// Without a reference to the item the picture is empty.
    void ShowItem(const ktDevice& item, std::unique_ptr<ktAppPlacedObject> reference);
    void ShowSelected(bool selected);

    void OnKeyDown(wxKeyEvent& event) override;
    void OnMouseEvent(wxMouseEvent& event, PointT<double>& point) override;

private:
    /// Answers the layer of the reference.
    int SetupLayers(const ktDevice& item);
    void FitToItem();

    ktPalette& palette_;
    const int row_;
    UICClassData ground_;
    std::unique_ptr<ktAppPlacedObject> reference_;
};

/// The name under it, cut to fit. A double click opens the item's properties.
class ktPaletteName : public wxWindow {
public:
    ktPaletteName(wxWindow& parent, ktPalette& palette, int row, int width);

    void ShowName(const KTString& name);
    void ShowSelected(bool selected);
    bool AcceptsFocus() const override { return false; }

private:
    void OnPaint(wxPaintEvent& event);

    wxString text_;
    bool selected_ = false;
};
