#pragma once

#include <wx/scrolwin.h>

#include <memory>
#include <vector>

#include "editor/palettes/ktpalette.h"

class ktAppPlacedObject;
class ktDevice;
class ktPaletteName;
class ktSubDevicePaletteThumbnail;
class wxGridSizer;

/// Shows the sub-documents of a document as small live pictures, three to a row. Item i is sub-document i.
class ktSubDevicePalette : public ktPalette {
public:
    int GetItemCount() const override;
    void SelectItem(int row) override;
    void EditItemProperties(int row) override;
    void EditCurrentItem() override;

protected:
    ktSubDevicePalette(ktEditorFrame& frame, const wxString& title, const wxPoint& position);
    /// Last in the constructor of a derived class.
    void CreateControls();

    /// Null out of range.
    ktDevice* GetItem(int i) const;
    virtual void SetCurrentIndex(int i) = 0;
    /// A reference at the origin, which is part of no document; its view draws the picture.
    virtual std::unique_ptr<ktAppPlacedObject> CreateItemReference(ktDevice& item) = 0;
    virtual void OpenItem(ktDevice& item) = 0;

private:
    struct Cell {
        ktSubDevicePaletteThumbnail* thumbnail;
        ktPaletteName* name;
    };

    const char* GetItemTypeName() const override { return "sub-device"; }
    void RebuildRows() override;
    void AddItemRow();
    void ShowSelection(int row) override;
    int GetRowForKey(int keyCode) const override;

    wxScrolledWindow* itemWindow_;
    wxGridSizer* grid_;
    std::vector<Cell> cells_;
};
