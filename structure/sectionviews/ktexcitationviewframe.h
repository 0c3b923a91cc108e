#pragma once

#include <wx/frame.h>

#include <memory>
#include <optional>
#include <vector>

#include "common/containers/points.h"
#include "common/objects/ktevents.h"
#include "ui/canvas/classdata.h"

class ktDevice;
class ktGenericSection;
class ktProfileExcitor;
class uiCanvas;
class uiOverlay;
struct ktGriddedValues;

/// Shows the plane in which an excitor launches its field: for one in the zx-plane, with the materials that lie there.
/// It is a child of the plan's window, and closes when its excitor goes.
class ktExcitationViewFrame : public wxFrame, private ktEventListener {
public:
    static constexpr int kCmdToggleMaterials = 6000, kCmdPlotExcitation = 6001;

    /// Raises the excitor's window, or opens one.
    static void Open(wxFrame& plan, ktProfileExcitor& excitor);
    /// Those that are open.
    static std::vector<ktExcitationViewFrame*> GetAllOf(const wxWindow& plan);
    ~ktExcitationViewFrame() override;

    /// After an undo: finds the excitor again in the new document, or closes the window.
    void FollowInto(ktDevice& document);
    void UpdateTitle();
    /// Shows the launched field in place of an earlier one. Its grid is in the coordinates of the canvas.
    void SetExcitation(ktGriddedValues field);
    void ClearPlot();

private:
    ktExcitationViewFrame(wxFrame& plan, ktProfileExcitor& excitor);

    void OnEvent(ktEvent& event, int) override;
    void CreateCanvas();
    void SetExcitor(ktProfileExcitor* excitor);
    void FollowExcitor();
    RectT<double> GetPlaneRect() const;
    std::pair<const char*, const char*> GetAxisLabels() const;
    void ToggleMaterials();

    ktProfileExcitor* excitor_;  ///< null once the window is closed
    int excitorId_;
    uiCanvas* canvas_ = nullptr;
    UICClassData background_, excitationClass_;
    uiOverlay* excitation_ = nullptr;        ///< owned by the canvas
    std::unique_ptr<ktGenericSection> cut_;  ///< belongs to no document
    std::optional<RectT<double>> container_;
};
