#include "structure/instruments/ktprofileexcitors.h"

#include "common/commands/valuelimits.h"
#include "editor/document/ktdevice.h"
#include "structure/instruments/instrumentrecords.h"

KT_IMPLEMENT_CLASS_NO_FACTORY(ktProfileExcitor, ktExcitor)
KT_IMPLEMENT_CLASS_NO_FACTORY(ktProfileExcitorZX, ktProfileExcitor)
KT_IMPLEMENT_CLASS(ktModeExcitorZX, ktProfileExcitorZX)
KT_IMPLEMENT_CLASS(ktPlaneExcitorZX, ktProfileExcitorZX)
KT_IMPLEMENT_CLASS(ktGaussianExcitorZX, ktProfileExcitorZX)
KT_IMPLEMENT_CLASS_NO_FACTORY(ktProfileExcitorY, ktProfileExcitor)
KT_IMPLEMENT_CLASS(ktBeamExcitorY, ktProfileExcitorY)

namespace {

constexpr ktRecordLine kPolarisation("polarisation", &ktProfileExcitorZX::polarisation);
constexpr ktRecordLine kSolver("modesolver", &ktModeSettings::solver);
constexpr ktRecordLine kMode("modeorder profilemethod", &ktModeSettings::order, &ktModeSettings::profileMethod);
constexpr ktRecordLine kUpward("upward", &ktProfileExcitorY::upward);

}  // namespace

ktExcitor::Form ktProfileExcitor::GetForm(int minor, int currentSince) {
    constexpr Form kForms[] = {
        {RecordForm::kCurrent, WaveForm::kCurrent},     {RecordForm::kCurrent, WaveForm::kSecond},
        {RecordForm::kTopAndBottom, WaveForm::kSecond}, {RecordForm::kTopAndBottom, WaveForm::kOldest},
        {RecordForm::kTopAndBottom, WaveForm::kAbsent}, {RecordForm::kLayerIndex, WaveForm::kAbsent},
    };
    return kForms[std::clamp<int>(currentSince - minor, 0, std::ssize(kForms) - 1)];
}

// ktProfileExcitorZX

void ktProfileExcitorZX::CopyFrom(const ktAppObject& source, ktCopyMap& map) {
    ktProfileExcitor::CopyFrom(source, map);
    CopyLines(*this, source, kPolarisation);
}

bool ktProfileExcitorZX::WriteContent(FBuff& out) {
    return ktProfileExcitor::WriteContent(out) && kPolarisation.Write(out, *this);
}

bool ktProfileExcitorZX::ReadProfile(TextBlock& in, Form form) {
    if (!ReadExcitor(in, form)) return false;
    ktFieldReader line(in, *this, "excitor");
    double obsolete = 0;
    const bool read = form.instrument == RecordForm::kCurrent ? line.Read("polarisation", polarisation)
                      : form.wave != WaveForm::kAbsent
                          ? line.Read("width polarisation", sizeX, polarisation)
                          : line.Read("width polarisation excitationlength", sizeX, polarisation, obsolete);
    if (read) ktLayerPolarisationField.Check(polarisation, in, "excitor");
    return read;
}

void ktProfileExcitorZX::OnPublish() {
    ktProfileExcitor::OnPublish();
    ktPublishChoice(*this, "polarisation", polarisation, ktLayerPolarisationField.codes, kLayerPolarisationHelp);
}

// ktModeExcitorZX

ktModeExcitorZX::ktModeExcitorZX() {
    GetUpperSpec().SetSpecType(ktYSpec::kTopOfDevice);
}

void ktModeExcitorZX::SetImportFile(const KTString& path) {
    const ktChange change(*this);
    mode.importFile = path;
}

bool ktModeExcitorZX::IsExpressionFree() const {
    return ktProfileExcitorZX::IsExpressionFree() && kMode.IsExpressionFree(mode);
}

void ktModeExcitorZX::CopyFrom(const ktAppObject& source, ktCopyMap& map) {
    ktProfileExcitorZX::CopyFrom(source, map);
    const ktModeSettings& other = static_cast<const ktModeExcitorZX&>(source).mode;
    mode.solver = other.solver;
    kMode.Copy(mode, other, GetNameSpace());
    mode.importFile = other.importFile;
}

KTString ktModeExcitorZX::GetDiffScript(ktAppObject& edited, const ktCopyMap& map) {
    return ktProfileExcitorZX::GetDiffScript(edited, map) +
           mode.GetDiffScript(GetPath(), static_cast<const ktModeExcitorZX&>(edited).mode);
}

bool ktModeExcitorZX::AcceptsVersion(int major, int minor) const {
    return (major == 1 && minor == 0) || ktProfileExcitorZX::AcceptsVersion(major, minor);
}

bool ktModeExcitorZX::WriteContent(FBuff& out) {
    return ktProfileExcitorZX::WriteContent(out) && WriteLines(out, mode, kSolver, kMode) && mode.WriteImportFile(out);
}

bool ktModeExcitorZX::ReadContent(TextBlock& in) {
    if (in.IsBeforeVersion(2, 2)) return ReadBeforeWaveLines(in);
    // Version 2.4 only added solver and file to 2.3.
    const bool hasSolver = in.VersionAtLeast(2, 4);
    if (!ReadProfile(in, GetForm(in.getMinorVer(), hasSolver ? 6 : 5))) return false;

    ktFieldReader line(in, *this, GetTypeName());
    if (hasSolver && !line.Read(kSolver.Comment(), mode.solver)) return false;
    ktModeSolverField.Check(mode.solver, in, GetTypeName());
    if (!line.Read(kMode.Comment(), mode.order, mode.profileMethod)) return false;
    ktProfileMethodField.Check(mode.profileMethod, in, GetTypeName());
    if (hasSolver) mode.importFile = ktReadQuotedLine(in);
    return true;
}

bool ktModeExcitorZX::ReadBeforeWaveLines(TextBlock& in) {
    if (!ReadInstrument(in, RecordForm::kTopAndBottom)) return false;
    ktFieldReader line(in, *this, GetTypeName());
    if (in.IsVersion(1, 0))
        SpanWholeDevice();
    else if (!line.Read("width", sizeX))
        return false;

    int steps = 0;
    const bool read = in.IsVersion(2, 1)
                          ? line.Read("modeorder profilemethod polarisation wavelength timeenvshape timeenvwidth",
                                      mode.order, mode.profileMethod, polarisation, wavelength, timeEnvShape, steps)
                          : line.Read("polarisation wavelength timeenvshape timeenvwidth", polarisation, wavelength,
                                      timeEnvShape, steps);
    if (!read) return false;
    ktProfileMethodField.Check(mode.profileMethod, in, GetTypeName());
    ktLayerPolarisationField.Check(polarisation, in, GetTypeName());
    SetWidthInTimeSteps(steps);
    return true;
}

void ktModeExcitorZX::SpanWholeDevice() {
    SetYRangeToLayer(nullptr);
    GetUpperSpec().SetSpecType(ktYSpec::kTopOfDevice);
    GetLowerSpec().SetSpecType(ktYSpec::kBottomOfDevice);
    const ktPlanRect device = GetDevice() ? GetDevice()->GetDeviceRect() : ktPlanRect();
    placement_.x = (device.bottom + device.top) / 2;
    placement_.angle = 0.0;
    sizeX = device.top - device.bottom;
    wlprintf("Converted mode excitor from Glimmerdyne 2.1 format\n");
}

void ktModeExcitorZX::OnPublish() {
    ktProfileExcitorZX::OnPublish();
    ktPublishChoice(*this, "modesolver", mode.solver, ktModeSolverField.codes, ktModeSettings::kSolverHelp);
    ktPublishInRange(
        *this, "modeorder", mode.order, ktNotNegative,
        "mode order (0 for fundamental mode) (ignored if mode solver is not set to effective index solver)");
    ktPublishChoice(
        *this, "profilemethod", mode.profileMethod, ktProfileMethodField.codes,
        "profile method (1 for uniform, 2 for section-variant) (ignored if mode solver is not set to effective "
        "index solver)");
    PublishCommand("setimportfile", &ktModeExcitorZX::SetImportFile, ktModeSettings::kImportFileHelp);
}

// Plane wave and Gaussian

bool ktPlaneExcitorZX::ReadContent(TextBlock& in) {
    if (in.VersionAtLeast(1, 1)) return ReadProfile(in, GetForm(in.getMinorVer(), 6));
    double obsolete = 0;
    if (!ReadInstrument(in, RecordForm::kLayerIndex) ||
        !ktFieldReader(in, *this, GetTypeName())
             .Read("width polarisation gaussianexponentdivisor", sizeX, polarisation, obsolete))
        return false;
    ktLayerPolarisationField.Check(polarisation, in, GetTypeName());
    return true;
}

bool ktGaussianExcitorZX::ReadContent(TextBlock& in) {
    return ReadProfile(in, GetForm(in.getMinorVer(), 5));
}

// ktProfileExcitorY

void ktProfileExcitorY::CopyFrom(const ktAppObject& source, ktCopyMap& map) {
    ktProfileExcitor::CopyFrom(source, map);
    CopyLines(*this, source, kUpward);
}

bool ktProfileExcitorY::WriteContent(FBuff& out) {
    return ktProfileExcitor::WriteContent(out) && kUpward.Write(out, *this);
}

bool ktProfileExcitorY::ReadProfile(TextBlock& in, Form form) {
    if (!ReadExcitor(in, form)) return false;
    if (form.instrument == RecordForm::kCurrent) return kUpward.Read(in, *this, "excitor");
    return ktFieldReader(in, *this, "excitor").Read("sizez sizex upward", sizeZ, sizeX, upward);
}

void ktProfileExcitorY::OnPublish() {
    ktProfileExcitor::OnPublish();
    PublishVar("upward", upward,
               "1 if the excitor propagates in the positive y-direction or 0 if it propagates in the negative "
               "y-direction");
}

// ktBeamExcitorY

ktBeamExcitorY::ktBeamExcitorY() {
    AdoptMember(beamParameters, MemberPath::kOwn);
}

bool ktBeamExcitorY::WriteContent(FBuff& out) {
    return ktProfileExcitorY::WriteContent(out) && beamParameters.WriteBlock(out);
}

bool ktBeamExcitorY::ReadContent(TextBlock& in) {
    if (!ReadProfile(in, GetForm(in.getMinorVer(), 2))) return false;
    TextBlock beam;
    if (!beam.LoadBlock(in) || !beam.IsType(beamParameters.getClassName()))
        return ktRefuseLine("Missing beam parameters: %s", beam.Loaded() ? beam.getHeader() : in.getLastLine());
    if (beamParameters.ReadBlock(beam)) return true;
    error.reset();
    return false;
}

void ktBeamExcitorY::OnPublish() {
    ktProfileExcitorY::OnPublish();
    PublishVar("beamparameters", beamParameters, "beam parameters");
}
