#pragma once

#include "circuit/views/uivqelement.h"

class VqWGSection;

/// A dark blue box, with the course of its guides in yellow.
class uiVqSection : public uiVqElement {
    KT_DECLARE_CLASS(uiVqSection)
public:
    void AddContextMenuItems(wxMenu& menu) override;

protected:
    void DrawSymbol(VqSymbolPainter& painter) override;
    /// What is in the box, when that is large enough.
    virtual void DrawFigures(VqSymbolPainter&) {}
};

// Sections with a cross-section

class uiVqWGSection : public uiVqSection {
    VQ_DECLARE_VIEW(uiVqWGSection)
    void AddContextMenuItems(wxMenu& menu) override;
    /// Of a label or a contact there, else of the section.
    void OnEditPropertiesAtPosition(const PointT<double>& point) override;
    /// The sheet of that contact, from 1, with its wires.
    void OnEditContactProperties(int index);

protected:
    VqWGSection& GetWGSection() const;
    void DrawFigures(VqSymbolPainter& painter) override;
    virtual void DrawCore(VqSymbolPainter& painter);
    KTString GetMenuTitle() const override;
    /// The entries that paste and open its waveguides.
    virtual void AddWaveguideItems(wxMenu& menu);
    /// Those that show what a run has made of it.
    virtual void AddResultItems(wxMenu& menu);
    KTString FindRefusal(const ktAppObject& copy) const override;
    void OnCopyAccepted(ktAppObject& copy) override;

private:
    /// 0 when none lies at that point of the canvas.
    int GetContactIndexAt(const PointT<double>& point) const;
};

class uiVqDispWGSection : public uiVqWGSection {
    VQ_DECLARE_VIEW(uiVqDispWGSection)
protected:
    void DrawFigures(VqSymbolPainter& painter) override;
    void AddResultItems(wxMenu& menu) override;
};

class uiVqGainWGSection : public uiVqWGSection {
    VQ_DECLARE_VIEW(uiVqGainWGSection)
};

class uiVqEAModulator : public uiVqGainWGSection {
    VQ_DECLARE_VIEW(uiVqEAModulator)
protected:
    void DrawFigures(VqSymbolPainter& painter) override;
};

class uiVqSimpleModulator : public uiVqGainWGSection {
    VQ_DECLARE_VIEW(uiVqSimpleModulator)
protected:
    void DrawFigures(VqSymbolPainter& painter) override;
};

class uiVqTaperSection : public uiVqWGSection {
    VQ_DECLARE_VIEW(uiVqTaperSection)
protected:
    void DrawCore(VqSymbolPainter& painter) override;
    void AddWaveguideItems(wxMenu& menu) override;
};

class uiVqGainTaperSection : public uiVqTaperSection {
    VQ_DECLARE_VIEW(uiVqGainTaperSection)
};

class uiVqTaperEAModulator : public uiVqGainTaperSection {
    VQ_DECLARE_VIEW(uiVqTaperEAModulator)
protected:
    void DrawFigures(VqSymbolPainter& painter) override;
};

// The other sections

class uiVqYJunction : public uiVqSection {
    VQ_DECLARE_VIEW(uiVqYJunction)
protected:
    void DrawFigures(VqSymbolPainter& painter) override;
};

class uiVqDireCoupler : public uiVqSection {
    VQ_DECLARE_VIEW(uiVqDireCoupler)
protected:
    void DrawFigures(VqSymbolPainter& painter) override;
};

class uiVqWGCross : public uiVqSection {
    VQ_DECLARE_VIEW(uiVqWGCross)
    void AddContextMenuItems(wxMenu& menu) override;

protected:
    void DrawFigures(VqSymbolPainter& painter) override;
};

class uiVqFIRSection : public uiVqSection {
    VQ_DECLARE_VIEW(uiVqFIRSection)
    void AddContextMenuItems(wxMenu& menu) override;

protected:
    void DrawFigures(VqSymbolPainter& painter) override;
};

class uiVqMZI : public uiVqSection {
    VQ_DECLARE_VIEW(uiVqMZI)
protected:
    void DrawFigures(VqSymbolPainter& painter) override;
};
