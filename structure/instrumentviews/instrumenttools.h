#pragma once

#include <map>
#include <memory>

class FsEditorFrame;
class uiPlacementEditor;
class wxMenu;

/// The mouse tools of a structure's window that add instruments, with their commands.
class FsInstrumentTools {
public:
    enum Command : int {
        kMenu = 226,
        kExcitorMenu,
        kSensorMenu,
        kModeExcitorZX,
        kPlaneExcitorZX,
        kGaussianExcitorZX,
        kBeamExcitorY,
        kPointDipole,
        kPlaneDipole,
        kVolumeDipole,
        kModeSensorZX,
        kSensorZX,
        kSensorY,
        kBoxSensor,
        kElectricalSource,
    };

    /// The frame owns it.
    explicit FsInstrumentTools(FsEditorFrame& frame);
    ~FsInstrumentTools();

    static void BuildInstrumentMenu(wxMenu& menu);

private:
    void Activate(int id);

    FsEditorFrame& frame_;
    std::map<int, std::unique_ptr<uiPlacementEditor>> tools_;  ///< by command; made on first use
};
