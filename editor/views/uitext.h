#pragma once

#include "editor/sheets/ktobjectsheets.h"
#include "editor/views/uiappplacedobject.h"

class ktObjectLayer;
class ktText;

/// Draws the strokes of a text in the colours of its mask layer, and keeps itself in that layer's canvas layer.
class uiText : public uiAppPlacedObject {
    KT_DECLARE_CLASS(uiText)
public:
    void setPrjObject(KTObject* object) override;
    void OnEvent(ktEvent& event, int datum) override;

    void Draw(uiDrawOptions& options) override;
    bool Contains(const PointT<double>& point) const override;
    bool ContainsInLayer(const PointT<double>& point, int layer) const override;
    RectT<double> getLocalInvalidateRect() const override;
    bool DrawsWithinBounds() const override { return false; }
    bool CanResize() const override { return true; }
    bool CanRotate() const override { return true; }

    std::unique_ptr<ktPropertyEditor> CreatePropertyEditor(wxWindow* parent, const wxPoint& position,
                                                           ktAppObject& copy) override;

private:
    ktText& GetText() const;
    void FollowObjectLayer();

    const ktObjectLayer* shownLayer_ = nullptr;
};

class uiTextPropEditor : public ktAppPlacedObjectPropEditor {
public:
    uiTextPropEditor(wxWindow* parent, const wxPoint& position, ktText& text);

private:
    void ApplyRows() override;

    ktText& text_;
    std::vector<int> maskLayers_;
    int layer_;
};
