#pragma once

// The views of what sits on one port or contact: a head on a stem.

#include "circuit/views/uivqobject.h"

class VqSymbolPainter;

/// A sun in a square.
class uiVqOptoSource : public uiVqAttachment {
    VQ_DECLARE_VIEW(uiVqOptoSource)
    void Draw(uiDrawOptions& options) override;
};

/// A yellow dial with a letter, which stands upright however the section is turned.
class uiVqElecDrive : public uiVqAttachment {
    KT_DECLARE_CLASS(uiVqElecDrive)
public:
    void Draw(uiDrawOptions& options) override;

protected:
    /// Round the middle of the dial, with its radius as the unit.
    virtual void DrawLetter(VqSymbolPainter& painter) = 0;
};

class uiVqCurrDrive : public uiVqElecDrive {
    VQ_DECLARE_VIEW(uiVqCurrDrive)
protected:
    void DrawLetter(VqSymbolPainter& painter) override;
};

class uiVqVoltDrive : public uiVqElecDrive {
    VQ_DECLARE_VIEW(uiVqVoltDrive)
protected:
    void DrawLetter(VqSymbolPainter& painter) override;
};

/// A lens. Its menu leads to the results of the last run.
class uiVqMonitor : public uiVqAttachment {
    VQ_DECLARE_VIEW(uiVqMonitor)
    void Draw(uiDrawOptions& options) override;
    void AddContextMenuItems(wxMenu& menu) override;
};
