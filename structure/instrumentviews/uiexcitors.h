/*
 * Sets how the excitors and the electrical source look in the plan and which property sheet opens
 * for them. The drawing sequence stays in uiInstrument::Draw, which calls these overrides for the
 * colour, the end ticks, the direction marks and the y direction. The Gaussian excitor replaces
 * just the step that draws the line, while the dipole replaces Draw itself. Colours and marks pass
 * down the inheritance chain, so a change in uiExcitor or uiProfileExcitorZX reaches the classes
 * below that do not override it.
 */
#pragma once

#include "structure/instrumentviews/uiinstrument.h"

/// Yellow.
class uiExcitor : public uiInstrument {
    KT_DECLARE_CLASS(uiExcitor)
public:
    wxColour GetColour() const override;
    wxColour GetOutlineColour() const override;
};

class uiProfileExcitorZX : public uiExcitor {
    KT_DECLARE_CLASS(uiProfileExcitorZX)
public:
    bool ShowsDirection() const override { return true; }
};

/// Darker when its mode comes from a file.
class uiModeExcitorZX : public uiProfileExcitorZX {
    KT_DECLARE_CLASS(uiModeExcitorZX)
public:
    wxColour GetColour() const override;
    // uiInstrument::Draw asks for this when the shape is a line along x; a line along z gets no
    // ticks.
    bool HasEndTicks() const override { return true; }
    std::unique_ptr<ktPropertyEditor> CreatePropertyEditor(wxWindow*, const wxPoint&, ktAppObject& copy) override;
};

class uiPlaneExcitorZX : public uiProfileExcitorZX {
    KT_DECLARE_CLASS(uiPlaneExcitorZX)
public:
    std::unique_ptr<ktPropertyEditor> CreatePropertyEditor(wxWindow*, const wxPoint&, ktAppObject& copy) override;
};

/// Its line brightens towards the middle.
class uiGaussianExcitorZX : public uiProfileExcitorZX {
    KT_DECLARE_CLASS(uiGaussianExcitorZX)
public:
    // uiInstrument::Draw comes here for a line along x, with the line pen already selected, and
    // draws the direction mark afterwards. A line along z goes straight to UCS_DrawLine and so
    // stays plain.
    void DrawInstrumentLine(uiDrawOptions& options, const Point& from, const Point& to) const override;
    std::unique_ptr<ktPropertyEditor> CreatePropertyEditor(wxWindow*, const wxPoint&, ktAppObject& copy) override;
};

class uiProfileExcitorY : public uiExcitor {
    KT_DECLARE_CLASS(uiProfileExcitorY)
public:
    bool ShowsDirection() const override { return true; }
    // For an area, nonzero draws the depth mark with a dot and 0 draws it with a cross.
    int GetYDirection() const override;
};

class uiBeamExcitorY : public uiProfileExcitorY {
    KT_DECLARE_CLASS(uiBeamExcitorY)
public:
    std::unique_ptr<ktPropertyEditor> CreatePropertyEditor(wxWindow*, const wxPoint&, ktAppObject& copy) override;
};

/// Plus and minus poles show its polarisation; along y only the plus pole is seen.
class uiDipoleExcitor : public uiExcitor {
    KT_DECLARE_CLASS(uiDipoleExcitor)
public:
    // Takes the place of the whole base sequence, including its early branch for sections.
    void Draw(uiDrawOptions& options) override;
    // The base would allow turning when the shape is a line along x.
    bool CanRotate() const override { return false; }
    std::unique_ptr<ktPropertyEditor> CreatePropertyEditor(wxWindow*, const wxPoint&, ktAppObject& copy) override;

protected:
    // In pixels, in place of the base's {6, 6}. Contains and DrawSelection both use it, so the
    // area that reacts to the mouse and the selection frame keep the same size.
    Point GetPointReach() const override;

private:
    int GetPolarisation() const;
};

/// Green.
class uiElectricalSource : public uiInstrument {
    KT_DECLARE_CLASS(uiElectricalSource)
public:
    wxColour GetColour() const override;
    wxColour GetOutlineColour() const override;
    bool CanRotate() const override { return false; }
    std::unique_ptr<ktPropertyEditor> CreatePropertyEditor(wxWindow*, const wxPoint&, ktAppObject& copy) override;
};
