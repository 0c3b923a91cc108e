#pragma once

#include "circuit/views/uivqelement.h"

/// A light blue box. The lines in it show which ports the light passes between.
class uiVqJoin : public uiVqElement {
    KT_DECLARE_CLASS(uiVqJoin)
public:
    void AddContextMenuItems(wxMenu& menu) override;

protected:
    void DrawSymbol(VqSymbolPainter& painter) override;
    /// With the line set, when the box is large enough for it.
    virtual void DrawPaths(VqSymbolPainter&) {}
};

class uiVqGeneralJoin : public uiVqJoin {
    VQ_DECLARE_VIEW(uiVqGeneralJoin)
protected:
    KTString FindRefusal(const ktAppObject& copy) const override;
};

class uiVqFacet : public uiVqJoin {
    VQ_DECLARE_VIEW(uiVqFacet)
protected:
    void DrawPaths(VqSymbolPainter& painter) override;
};

class uiVqPowerSplitter : public uiVqJoin {
    VQ_DECLARE_VIEW(uiVqPowerSplitter)
protected:
    void DrawPaths(VqSymbolPainter& painter) override;
    KTString FindRefusal(const ktAppObject& copy) const override;
};

class uiVqPowerCoupler : public uiVqJoin {
    VQ_DECLARE_VIEW(uiVqPowerCoupler)
protected:
    void DrawPaths(VqSymbolPainter& painter) override;
};
