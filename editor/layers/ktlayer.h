#pragma once

#include <optional>

#include "editor/objects/ktappobject.h"

class wxBrush;
class wxPen;

/// From 0 to 255.
struct ktLayerColour {
    bool operator==(const ktLayerColour&) const = default;

    int red = 0;
    int green = 0;
    int blue = 0;
};

/// What all layers have: a name, and the look of what lies on them.
class ktLayer : public ktAppObject {
    KT_DECLARE_CLASS(ktLayer)
public:
    KTString GetName() const override { return name_; }
    void SetName(const KTString& name);
    /// The label in lists of choices.
    KTString GetDescription() const { return name_; }
    bool IsVisible() const { return visible_; }
    void SetVisible(bool visible);
    /// A layer gets one when it enters its list, if it has none by then.
    bool HasColour() const { return colour_.red >= 0; }
    const ktLayerColour& GetColour() const { return colour_; }
    void SetColour(const ktLayerColour& colour);
    /// A ktShading; one that is not valid is ignored.
    int GetShading() const { return shading_; }
    void SetShading(int shading);

    /// These two come with the windows.
    wxPen GetPen() const;
    wxBrush GetBrush() const;

    void CopyFrom(const ktAppObject& source, ktCopyMap& map) override;
    KTString GetDiffScript(ktAppObject& edited, const ktCopyMap& map) override;
    bool WriteContent(FBuff& out) override;
    bool ReadContent(TextBlock& in) override { return ReadLook(in, false); }

protected:
    void OnPublish() override;
    bool ReadLook(TextBlock& in, bool skipsBadLines);

private:
    struct Lines;

    KTString name_ = "";
    bool visible_ = true;
    ktLayerColour colour_{-1};
    int shading_ = 1;
};

/// A layer that objects lie on.
class ktObjectLayer : public ktLayer {
    KT_DECLARE_CLASS(ktObjectLayer)
};

/// The layer of a circuit's symbols. No circuit fails to load for a drawing attribute, so it reads anything.
class ktPICSymbolLayer : public ktObjectLayer {
    KT_DECLARE_CLASS(ktPICSymbolLayer)
public:
    const char* GetTypeName() const override { return "symbol layer"; }
    bool AcceptsVersion(int, int) const override { return true; }
    bool ReadContent(TextBlock& in) override { return ReadLook(in, true); }

protected:
    bool ReadChildren(TextBlock&) override { return true; }
};
