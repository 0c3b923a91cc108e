#include "structure/instruments/ktsensors.h"

#include "common/commands/valuelimits.h"
#include "common/numbers/ktnumeric.h"
#include "editor/document/ktdevice.h"
#include "structure/instruments/instrumentrecords.h"

KT_IMPLEMENT_CLASS_NO_FACTORY(ktSensor, ktInstrument)
KT_IMPLEMENT_CLASS(ktSensorZX, ktSensor)
KT_IMPLEMENT_CLASS(ktModeSensorZX, ktSensorZX)
KT_IMPLEMENT_CLASS(ktSensorY, ktSensor)
KT_IMPLEMENT_CLASS(ktBoxSensor, ktSensor)

namespace {

constexpr auto kSolver = [](auto& sensor) -> auto& {
    return sensor.mode.solver;
};
constexpr auto kOrder = [](auto& sensor) -> auto& {
    return sensor.mode.order;
};
constexpr auto kProfileMethod = [](auto& sensor) -> auto& {
    return sensor.mode.profileMethod;
};

constexpr ktRecordLine kName("name", &ktSensor::name);
constexpr ktRecordLine kTransform("transformtype", &ktSensor::transformType);
constexpr ktRecordLine kWave("wavelength modesolver", &ktModeSensorZX::wavelength, kSolver);
constexpr ktRecordLine kModes("polarisation modeorder nummodes profilemethod", &ktModeSensorZX::polarisation, kOrder,
                              &ktModeSensorZX::numModes, kProfileMethod);
constexpr ktRecordLine kUpward("upward", &ktSensorY::upward);
constexpr ktRecordLine kVolume("volenable voltimerange volrunavgwgt", &ktBoxSensor::volEnable,
                               &ktBoxSensor::volTimeRange, &ktBoxSensor::volRunAvgWgt);

}  // namespace

// ktSensor

void ktSensor::SetName(const KTString& newName) {
    const ktChange change(*this);
    name = newName;
}

bool ktSensor::IsReferenceSensor() const {
    return GetDevice() && GetDevice()->GetReferenceSensor() == this;
}

void ktSensor::CopyFrom(const ktAppObject& source, ktCopyMap& map) {
    ktInstrument::CopyFrom(source, map);
    CopyLines(*this, source, kName, kTransform);
}

void ktSensor::OnPaste(ktDevice& document) {
    constexpr const char* kPrefix = "Copy of ";
    ktInstrument::OnPaste(document);
    if (!name.Empty() && !name.View().starts_with(kPrefix)) SetName(kPrefix + name);
}

bool ktSensor::WriteContent(FBuff& out) {
    return ktInstrument::WriteContent(out) && WriteLines(out, *this, kName, kTransform);
}

bool ktSensor::ReadSensorHeader(TextBlock& in, RecordForm form, bool transformPresent) {
    if (!ReadInstrument(in, form)) return false;
    name = ktReadQuotedLine(in);
    transformType = kDiscreteFourier;
    return !transformPresent || kTransform.Read(in, *this, "sensor");
}

void ktSensor::OnPublish() {
    ktInstrument::OnPublish();
    PublishVar("name", name, "name of the sensor");
    ktPublishInRange(*this, "transformtype", transformType, {1, 2},
                     "type of the transform: 1 for Discrete Fourier Transform, 2 for Running Transform");
}

// ktSensorZX

bool ktSensorZX::ReadContent(TextBlock& in) {
    if (in.VersionAtLeast(1, 2)) return ReadSensorHeader(in, RecordForm::kCurrent, in.VersionAtLeast(1, 3));
    return ReadSensorHeader(in, RecordForm::kTopAndBottom, false) &&
           ktFieldReader(in, *this, "sensor").Read("width", sizeX);
}

// ktModeSensorZX

ktModeSensorZX::ktModeSensorZX() {
    GetUpperSpec().SetSpecType(ktYSpec::kTopOfDevice);
}

void ktModeSensorZX::SetImportFile(const KTString& path) {
    const ktChange change(*this);
    mode.importFile = path;
}

bool ktModeSensorZX::IsGeometryValid() const {
    return ktSensorZX::IsGeometryValid() && DoublesAreEqual(ktLimitAngle(placement_.angle.GetValue() + 90, 180), 90);
}

bool ktModeSensorZX::IsExpressionFree() const {
    return ktSensorZX::IsExpressionFree() && AreExpressionFree(*this, kWave, kModes);
}

void ktModeSensorZX::CopyFrom(const ktAppObject& source, ktCopyMap& map) {
    ktSensorZX::CopyFrom(source, map);
    CopyLines(*this, source, kWave, kModes);
    mode.importFile = static_cast<const ktModeSensorZX&>(source).mode.importFile;
}

KTString ktModeSensorZX::GetDiffScript(ktAppObject& edited, const ktCopyMap& map) {
    return ktSensorZX::GetDiffScript(edited, map) +
           mode.GetDiffScript(GetPath(), static_cast<const ktModeSensorZX&>(edited).mode);
}

bool ktModeSensorZX::WriteContent(FBuff& out) {
    return ktSensorZX::WriteContent(out) && WriteLines(out, *this, kWave, kModes) && mode.WriteImportFile(out);
}

bool ktModeSensorZX::ReadContent(TextBlock& in) {
    if (!ktSensorZX::ReadContent(in) || !ReadModeLines(in)) return false;
    CheckWavelengthRead();
    ktLayerPolarisationField.Check(polarisation, in, GetTypeName());
    ktProfileMethodField.Check(mode.profileMethod, in, GetTypeName());
    if (in.VersionAtLeast(1, 1)) mode.importFile = ktReadQuotedLine(in);
    if (!IsGeometryValid()) wlprintf("Invalid mode sensor geometry: %s", in.getLastLine());
    return true;
}

bool ktModeSensorZX::ReadModeLines(TextBlock& in) {
    if (in.IsVersion(1, 0))
        return ktFieldReader(in, *this, GetTypeName())
            .Read("modeorder nummodes profilemethod polarisation wavelength", mode.order, numModes, mode.profileMethod,
                  polarisation, wavelength);
    if (!kWave.Read(in, *this, GetTypeName())) return false;
    ktModeSolverField.Check(mode.solver, in, GetTypeName());
    return kModes.Read(in, *this, GetTypeName());
}

void ktModeSensorZX::OnPublish() {
    ktSensorZX::OnPublish();
    ktPublishInRange(*this, "wavelength", wavelength, ktPositive, "nominal wavelength in " + ktMicronsString);
    ktPublishChoice(*this, "modesolver", mode.solver, ktModeSolverField.codes, ktModeSettings::kSolverHelp);
    ktPublishChoice(*this, "polarisation", polarisation, ktLayerPolarisationField.codes, kLayerPolarisationHelp);
    ktPublishInRange(*this, "modeorder", mode.order, ktNotNegative, "mode order (0 for fundamental mode)");
    ktPublishInRange(*this, "nummodes", numModes, {1}, "number of modes");
    ktPublishChoice(*this, "profilemethod", mode.profileMethod, ktProfileMethodField.codes,
                    "profile method (1 for uniform, 2 for section-variant)");
    PublishCommand("setimportfile", &ktModeSensorZX::SetImportFile, ktModeSettings::kImportFileHelp);
}

// ktSensorY

ktSensorY::ktSensorY() : ktSensor(Footprint::kRectangle, Height::kSingle) {
    GetUpperSpec().SetSpecType(ktYSpec::kTopOfDevice);
}

void ktSensorY::CopyFrom(const ktAppObject& source, ktCopyMap& map) {
    ktSensor::CopyFrom(source, map);
    CopyLines(*this, source, kUpward);
}

bool ktSensorY::WriteContent(FBuff& out) {
    return ktSensor::WriteContent(out) && kUpward.Write(out, *this);
}

bool ktSensorY::ReadContent(TextBlock& in) {
    if (in.VersionAtLeast(1, 2))
        return ReadSensorHeader(in, RecordForm::kCurrent, in.VersionAtLeast(1, 3)) && kUpward.Read(in, *this, "sensor");
    return ReadSensorHeader(in, RecordForm::kTopAndBottom, false) &&
           ktFieldReader(in, *this, "sensor").Read("sizez sizex upward", sizeZ, sizeX, upward);
}

void ktSensorY::OnPublish() {
    ktSensor::OnPublish();
    PublishVar("upward", upward,
               "1 if the sensor is in the positive y-direction or 0 if it is in the negative y-direction");
}

// ktBoxSensor

void ktBoxSensor::CopyFrom(const ktAppObject& source, ktCopyMap& map) {
    ktSensor::CopyFrom(source, map);
    CopyLines(*this, source, kVolume);
}

bool ktBoxSensor::WriteContent(FBuff& out) {
    using ktRecordField::Text;
    if (!ktSensor::WriteContent(out)) return false;
    // The format has no blank before this comment.
    out.Append(ktFormat("%d %s %s// volenable voltimerange volrunavgwgt\n", volEnable, Text(volTimeRange, "%g").Chars(),
                        Text(volRunAvgWgt, "%g").Chars()));
    return true;
}

bool ktBoxSensor::ReadContent(TextBlock& in) {
    return ReadSensorHeader(in, RecordForm::kCurrent, in.VersionAtLeast(1, 1)) &&
           (in.IsBeforeVersion(1, 2) || kVolume.Read(in, *this, "sensor"));
}

void ktBoxSensor::OnPublish() {
    ktSensor::OnPublish();
    PublishVar("volenable", volEnable, "1 to enable, 0 to disable mode volume data gathering");
    ktPublishInRange(*this, "voltimerange", volTimeRange, {0, 100},
                     "portion of the last runtime in percent over which mode volume data should be gathered");
    ktPublishInRange(
        *this, "volrunavgwgt", volRunAvgWgt, {0, 1},
        "weight between 0 and 1 for the exponential running average of mode energy, maximum mode energy density");
}
