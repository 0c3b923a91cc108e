#pragma once

// Sections as the plan shows them.

#include "editor/views/uiappplacedobject.h"

/// The line of the cut, closed by a bracket at each end.
class uiSection : public uiAppPlacedObject {
    KT_DECLARE_CLASS(uiSection)
public:
    void Draw(uiDrawOptions& options) override;
    void DrawLayer(uiDrawOptions& options, int layer) override;
    void DrawSelection(uiDrawOptions& options) override;
    bool Contains(const PointT<double>& point) const override;
    RectT<double> getInvalidateRect() const override;
    bool DrawsWithinBounds() const override { return false; }

protected:
    /// Start and end.
    std::array<PointT<double>, 2> GetEnds() const;
};

class uiSideSection : public uiSection {
    KT_DECLARE_CLASS(uiSideSection)
public:
    std::unique_ptr<ktPropertyEditor> CreatePropertyEditor(wxWindow* parent, const wxPoint& position,
                                                           ktAppObject& copy) override;
};

class uiEndSection : public uiSection {
    KT_DECLARE_CLASS(uiEndSection)
public:
    std::unique_ptr<ktPropertyEditor> CreatePropertyEditor(wxWindow* parent, const wxPoint& position,
                                                           ktAppObject& copy) override;
};

/// Has a handle at each end, which moves along the cut.
class uiGenericSection : public uiSection {
    KT_DECLARE_CLASS(uiGenericSection)
public:
    std::vector<PointT<double>> GetEditHandles() const override;
    void MoveEditHandle(int handle, const PointT<double>& point, bool ctrl, bool alt) override;
    void GenerateEditHandleCommand(int handle) override;
    std::unique_ptr<ktPropertyEditor> CreatePropertyEditor(wxWindow* parent, const wxPoint& position,
                                                           ktAppObject& copy) override;
};
