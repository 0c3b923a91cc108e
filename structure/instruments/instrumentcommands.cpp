// The commands by which a structure document gets its instruments.

#include "common/commands/callchecks.h"
#include "structure/document/fsdevice.h"
#include "structure/instruments/ktdipoleexcitor.h"
#include "structure/instruments/ktelectricalsource.h"
#include "structure/instruments/ktprofileexcitors.h"
#include "structure/instruments/ktsensors.h"

namespace {

struct Place {
    double z, x;
    double angle = 0;
    double sizeZ = 0, sizeX = 0;
    int layer = 0;  ///< a physical layer, from 1; less leaves the instrument at the height that its class gives it
};

/// Null, and nothing is added, when the layer does not exist or the geometry would be invalid.
ktAppObject* Add(ktDevice& document, std::unique_ptr<ktInstrument> instrument, const Place& place) {
    ktPhysicalLayer* layer = document.GetPhysicalLayerList()->GetLayer(place.layer);
    if (place.layer >= 1 &&
        !ktCheckIndex("physical layer", place.layer, document.GetPhysicalLayerList()->GetNumLayers()))
        return nullptr;
    instrument->SetParent(&document);
    instrument->SetPosition(place.z, place.x, place.angle);
    instrument->SetSize2D(place.sizeZ, place.sizeX);
    if (layer) instrument->SetYRangeToLayer(layer);
    if (!ktCheckArgument("sizez", place.sizeZ, ktNotNegative) || !ktCheckArgument("sizex", place.sizeX, ktNotNegative))
        return nullptr;
    if (!instrument->IsGeometryValid()) {
        ktRefuseCall(ktFormat("no %s can have the angle %g", instrument->GetTypeName(), place.angle));
        return nullptr;
    }

    const ktChange change(document);
    const bool isFirstSensor = dynamic_cast<ktSensor*>(instrument.get()) && document.GetNumSensors() == 0;
    ktAppPlacedObject* added = document.AddObject(std::move(instrument));
    if (isFirstSensor) document.SetReferenceSensor(added);
    return added;
}

// One for each list of arguments

template <class T>
auto AddLine(ktDevice& document) {
    return [&document](double z, double x, double angle, double sizeX) {
        return Add(document, std::make_unique<T>(), {.z = z, .x = x, .angle = angle, .sizeX = sizeX});
    };
}

template <class T>
auto AddLineInLayer(ktDevice& document) {
    return [&document](double z, double x, double angle, int layer, double sizeX) {
        return Add(document, std::make_unique<T>(), {.z = z, .x = x, .angle = angle, .sizeX = sizeX, .layer = layer});
    };
}

template <class T>
auto AddRectangle(ktDevice& document) {
    return [&document](double z, double x, double sizeZ, double sizeX) {
        return Add(document, std::make_unique<T>(), {.z = z, .x = x, .sizeZ = sizeZ, .sizeX = sizeX});
    };
}

template <class T>
auto AddBox(ktDevice& document) {
    return [&document](double z, double x, double sizeZ, double sizeX, int layer) {
        return Add(document, std::make_unique<T>(), {.z = z, .x = x, .sizeZ = sizeZ, .sizeX = sizeX, .layer = layer});
    };
}

auto AddDipole(ktDevice& document) {
    return [&document](double z, double x, double sizeZ, double sizeX, int layer, int polarisation) {
        auto dipole = std::make_unique<ktDipoleExcitor>();
        dipole->SetPolarisation(polarisation);
        return Add(document, std::move(dipole), {.z = z, .x = x, .sizeZ = sizeZ, .sizeX = sizeX, .layer = layer});
    };
}

}  // namespace

void FsDevice::PublishInstrumentCommands() {
    if (IsSubDevice()) return;
    PublishCommand("addmodesensorzx", AddLine<ktModeSensorZX>(*this),
                   "( z, x, angle, sizex ): add a mode sensor in the zx-plane; the angle is 0 or 180");
    PublishCommand("addsensorzx", AddLineInLayer<ktSensorZX>(*this),
                   "( z, x, angle, physicallayerindex, sizex ): add a sensor in the zx-plane");
    PublishCommand("addsensory", AddRectangle<ktSensorY>(*this),
                   "( z, x, sizez, sizex ): add a sensor in the y-direction");
    PublishCommand("addboxsensor", AddBox<ktBoxSensor>(*this),
                   "( z, x, sizez, sizex, physicallayerindex ): add a box sensor");
    PublishCommand("addmodeexcitorzx", AddLine<ktModeExcitorZX>(*this),
                   "( z, x, angle, sizex ): add a mode excitor in the zx-plane");
    PublishCommand("addplaneexcitorzx", AddLineInLayer<ktPlaneExcitorZX>(*this),
                   "( z, x, angle, physicallayerindex, sizex ): add a plane wave excitor in the zx-plane");
    PublishCommand("addgaussianexcitorzx", AddLineInLayer<ktGaussianExcitorZX>(*this),
                   "( z, x, angle, physicallayerindex, sizex ): add a gaussian excitor in the zx-plane");
    PublishCommand("addbeamexcitory", AddRectangle<ktBeamExcitorY>(*this),
                   "( z, x, sizez, sizex ): add a beam excitor in the y-direction");
    PublishCommand("adddipoleexcitor", AddDipole(*this),
                   "( z, x, sizez, sizex, physicallayerindex, polarisation ): add a dipole excitor, polarised along x "
                   "(1), y (2) or z (3)");
    PublishCommand("addelectricalsource", AddBox<ktElectricalSource>(*this),
                   "( z, x, sizez, sizex, physicallayerindex ): add an electrical source");
}
