#pragma once

#include <vector>

#include "editor/palettes/ktpalette.h"
#include "editor/palettes/layerrows.h"

class ktLayerList;
class ktLayerPaletteWindow;

/// Lists the layers of one kind, the highest first. Rows behind them cannot be selected.
class ktLayerPalette : public ktPalette {
public:
    /// Those of the layers and those behind them.
    int GetItemCount() const override { return GetNumLayers() + GetBackgroundRowsBelow(); }
    int GetCurrentItem() const override;
    void SelectItem(int row) override;
    void EditItemProperties(int row) override;

protected:
    /// What the editor window does for this kind of layer; those with an argument take the layer's index.
    struct Operations {
        int (ktEditorFrame::*getCurrent)();
        void (ktEditorFrame::*setCurrent)(int);
        void (ktEditorFrame::*remove)(int);
        void (ktEditorFrame::*duplicate)(int);
        void (ktEditorFrame::*raise)(int);
        void (ktEditorFrame::*lower)(int);
    };

    ktLayerPalette(ktEditorFrame& frame, const wxString& title, const wxPoint& position, const Operations& operations);
    /// Last in the constructor of a derived class.
    void CreateControls(wxWindow* note = nullptr);

    void RebuildRows() override;

    /// Null when the document has none of this kind.
    virtual ktLayerList* GetLayers(ktDevice& device) const = 0;
    virtual int GetBackgroundRowsBelow() const { return 0; }
    virtual std::vector<ktLayerRow> ListRows(ktDevice& device) const = 0;
    virtual void AddLayer() = 0;
    /// Without a layer: the background.
    virtual void EditProperties(ktLayer* layer, const wxPoint& position) = 0;

private:
    int GetNumLayers() const;
    /// The row of a layer's index, and the index of a row's layer.
    int Reversed(int number) const { return GetNumLayers() + 1 - number; }

    const char* GetItemTypeName() const override { return "layer"; }
    void ShowSelection(int row) override;
    int GetRowForKey(int keyCode) const override;
    bool IsCommandEnabled(Command command) const override;
    void DoCommand(Command command) override;

    const Operations operations_;
    ktLayerPaletteWindow* window_;
};
