/*
 * Holds the settings of an FDTD calculation, from duration and grid to sensors and Fourier
 * transform, and moves them between scripts and versioned records. The constructor adopts the
 * member objects and declares the script names group by group, and the line constants use those
 * names to write and read the record. Writing knows one layout, the current one, while reading
 * picks its layout by the record's minor version. ReadContent sets the defaults and then calls one
 * helper per section. These take their lines from the same stream, so they must run in the order
 * in which WriteContent puts the sections.
 */
#include "structure/fdtd/ktfdtdparams.h"

#include "common/records/blocktypes.h"
#include "common/records/recordline.h"

KT_IMPLEMENT_CLASS(ktActiveFdtdParameters, ktAppObject)
KT_IMPLEMENT_CLASS(ktFDTDParameters, ktAppObject)

namespace {

/// The minor versions of the record, by what each brought or dropped.
enum Version : int {
    // A name with "No" marks the first version without the field, so `version < kNoHarmonics`
    // means that the line still has it. The others mark the first version that has theirs.
    kNoHarmonics = 2,
    kSensors = 2,
    kNoAlgorithm = 3,
    kBoundaries = 4,
    kMaterials = 5,
    kDatabase = 6,
    kFourierSteps = 7,
    kDurationSpec = 8,
    kFourierSpec = 9,
    kGrading = 10,
    kPmlStructure = 11,
    kNoTemperature = 12,
    kScanner = 13,
    kGradedPermeability = 14,
    // Applies to this one version, so ReadLastBlocks tests it for equality and not as a lower
    // bound.
    kOnlyWithCluster = 15,
    kSensorSpectrum = 17,
};

// These lines fix the order of the values in the record. Most of them serve writing, reading and
// the message for a bad line alike, so changing one changes the format and needs a new version.
constexpr char kDurationLine[] = "numdimensions durationspec duration centralwavelength";
constexpr char kGridLine[] = "gridtype gridspacing";
constexpr char kPmlLine[] = "pmlthickness pmlstructure pmlfactor pmlexponent";
constexpr char kMaterialsLine[] = "minwavelength maxwavelength mixingtolerance epsilontolerance";
constexpr char kGradingLine[] =
    "gradingrixtolerance gradingalphatolerance gradingpermeabilitytolerance gradingparamtolerance";
constexpr char kSensorLine[] =
    "sensorminwavelength sensortimeundersample sensorintegrateflux sensorspectrumrange sensorspectrumstepsfac";
constexpr char kFourierLine[] = "fourierspec fourierstart fourierlength fourierwindow";

constexpr char kBoundaryHelp[] = "boundary condition (1 for electric, 2 for magnetic or 3 for periodic)";
constexpr char kBoundaryAdvice[] =
    "   boundary condition must be 1 for electric, 2 for magnetic or 3 for periodic\n   setting to default\n";

/// How scripts, records and messages call side i.
struct SideNames {
    // The index holds the axis in i / 2 and the sign in i % 2, so 0 is "xneg", 1 is "xpos" and 5
    // is "zpos". PairPeriodicSides relies on the two sides of an axis being neighbours.
    explicit SideNames(std::size_t i)
        : suffix(ktFormat("%c%s", "xyz"[i / 2], i % 2 ? "pos" : "neg")),
          direction(ktFormat("the %s %c-direction", i % 2 ? "positive" : "negative", "xyz"[i / 2])) {}

    // Must stay the first member: members are initialised in the order of declaration, and those
    // below are built from it. For side 3 they are "overrideypos", "pmlthicknessypos" and
    // "boundaryconditionypos", and `values` joins the last two.
    KTString suffix;
    KTString direction;
    KTString flag = "override" + suffix;
    KTString thickness = "pmlthickness" + suffix;
    KTString condition = "boundarycondition" + suffix;
    KTString values = thickness + " " + condition;
};

// Choices count from 1, so 0 is refused along with negative numbers.
bool IsChoice(int value, int last) {
    return value >= 1 && value <= last;
}

}  // namespace

// The carrier solver

ktActiveFdtdParameters::ktActiveFdtdParameters() {
    Declare("carrieraccelfactor", &carrierAccelFactor, "Carrier Acceleration Factor");
    Declare("carrierspatialresolution", &carrierSpatialResolution, "Carrier grid resolution in grid cells");
    Declare("initialcarrierdensity", &initialCarrierDensity, "Initial carrier density");
}

bool ktActiveFdtdParameters::WriteContent(FBuff& out) {
    return WriteLine(out, "carrieraccelfactor") && WriteLine(out, "carrierspatialresolution") &&
           WriteLine(out, "initialcarrierdensity");
}

bool ktActiveFdtdParameters::ReadContent(TextBlock& in) {
    // Reads one value on a line of its own, or leaves it alone when the record is older than
    // `since`. The line must hold nothing after the value.
    const auto read = [&](int since, const char* name, const char* subject) {
        if (in.getMinorVer() < since) return true;
        KTString line = ktNextRecordLine(in);
        return (Take(line, name) && ktIsEndOfLine(line)) ||
               ktRefuseLine("Invalid Carrier %s: %s   required format: %s\n", subject, in.getLastLine(), name);
    };
    // Comes before the reading, so that a value the record is too old to have ends up with its
    // default and not with what the object held before.
    SetDefaults();
    // Version 0 has no line for the resolution, and its records get 5 instead of the present
    // default.
    if (in.getMinorVer() == 0) carrierSpatialResolution = 5;
    return read(1, "carrieraccelfactor", "Solver Parameter") &&
           read(1, "carrierspatialresolution", "Spatial Resolution") &&
           read(2, "initialcarrierdensity", "Solver Parameter");
}

// The members

ktFDTDParameters::ktFDTDParameters() {
    // The database and the scanner share the path of this object, while the carrier parameters
    // have one of their own. GetChildPath has to keep to the same division.
    AdoptMember(database);
    AdoptMember(scanner);
    AdoptMember(active, MemberPath::kOwn);
    DeclareGrid();
    DeclareBoundaries();
    DeclareMaterials();
    DeclareSensors();
    // The empty name gives the scanner no name of its own in a script, which fits its sharing this
    // object's path.
    Declare("", &scanner, "scanner parameters");
}

void ktFDTDParameters::DeclareGrid() {
    DeclareChoice("numdimensions", &numDimensions, {2, 3}, "2 for 2D calculation or 3 for 3D calculation");
    DeclareChoice(
        "durationspec", &durationSpec, {1, 3},
        "how the duration of the calculation is specified (1 for t /time steps, 2 for t /femtoseconds, 3 for c.t "
        "/microns)");
    Declare("duration", &duration,
            "duration of the calculation (t /time steps if durationspec is 1, t /femtoseconds if durationspec is 2, "
            "c.t /microns if durationspec is 3)");
    // Zero has a meaning of its own here, so the limit lets it through. The grid spacing below
    // must be greater than zero.
    Declare("centralwavelength", &centralWavelength,
            "wavelength used for material calculations and sensor corrections in " + ktMicronsString +
                ", or zero to use the excitor wavelength",
            ktNotNegative);
    DeclareChoice("gridtype", &gridType, {1, 2},
                  "1 to match a lattice in the device or 2 to use a square grid regardless");
    Declare("gridspacing", &gridSpacing, "grid spacing in " + ktMicronsString, ktPositive);
}

void ktFDTDParameters::DeclareBoundaries() {
    const KTString thicknessHelp = "thickness of Perfect Matched Layer in grid cells";
    Declare("pmlthickness", &pmlThickness, thicknessHelp, ktNotNegative);
    DeclareChoice(
        "pmlstructure", &pmlStructure, {1, 2},
        "1 to match the structure of the PML to the edges of the device or 2 to extend the structure of the device "
        "into the PML");
    Declare("pmlfactor", &pmlFactor, "Perfect Matched Layer factor", ktLimits{1});
    Declare("pmlexponent", &pmlExponent, "Perfect Matched Layer exponent");
    DeclareChoice("boundarycondition", &boundaryCondition, {kElectric, kPeriodic}, kBoundaryHelp);
    // Each side gets a flag, a thickness and a condition. The last two count only while the flag
    // is set; otherwise the general values declared above hold for the side.
    for (std::size_t i = 0; i < sides.size(); ++i) {
        const SideNames names(i);
        const KTString where = " in " + names.direction + " (valid iff " + names.flag + " is 1)";
        Declare(names.flag, &sides[i].overridden,
                "1 to override the PML thickness and boundary condition in " + names.direction +
                    " or 0 to use the defaults");
        Declare(names.thickness, &sides[i].pmlThickness, thicknessHelp + where, ktNotNegative);
        DeclareChoice(names.condition, &sides[i].boundaryCondition, {kElectric, kPeriodic}, kBoundaryHelp + where);
    }
}

void ktFDTDParameters::DeclareMaterials() {
    // The two help texts share this middle part. By their factors, zero stands for 1.4 and 1.8
    // when the central wavelength is 1.6.
    const KTString limit = " wavelength for which epsilon is modelled in dispersive materials in " + ktMicronsString;
    Declare("minwavelength", &minWavelength, "minimum" + limit + ", or zero to use 0.875 times the central wavelength",
            ktNotNegative);
    Declare("maxwavelength", &maxWavelength, "maximum" + limit + ", or zero to use 1.125 times the central wavelength",
            ktNotNegative);
    Declare("mixingtolerance", &mixingTolerance,
            "percentage tolerance with which different materials in the same grid cell are mixed");
    Declare("epsilontolerance", &epsilonTolerance,
            "default percentage tolerance with which epsilon is modelled in dispersive materials");
    Declare("gradingrixtolerance", &gradingRixTolerance, "tolerance with which refractive indices are graded");
    Declare("gradingalphatolerance", &gradingAlphaTolerance, "tolerance with which losses are graded in 1/cm");
    Declare("gradingpermeabilitytolerance", &gradingPermeabilityTolerance,
            "tolerance with which relative permeabilities are graded");
    Declare("gradingparamtolerance", &gradingParamTolerance, "tolerance with which material parameters are graded");
    // Declared without a name, like the scanner, so its entries are reached as "materials[1]"
    // directly under this object's path.
    Declare("", &database, "database of material parameters for Finite Difference Time Domain calculations");
}

void ktFDTDParameters::DeclareSensors() {
    Declare("sensorminwavelength", &sensorMinWavelength,
            "minimum wavelength for plotting sensor fields and fluxes, or zero for no minimum", ktNotNegative);
    Declare("sensortimeundersample", &sensorTimeUndersample,
            "number of time steps between successive samples of field in sensors", ktPositive);
    Declare("sensorintegrateflux", &sensorIntegrateFlux,
            "1 to integrate flux through sensors over the FDTD calculation or 0 otherwise");
    Declare("sensorspectrumrange", &sensorSpectrumRange,
            "defines the range [SensorMinWavelength, SensorMinWavelength +  SensorSpectrumRange] over which the "
            "RunningTransfom is to be performed");
    Declare("sensorspectrumstepsfac", &sensorSpectrumStepsFac,
            "relates the omega interval for the Running Transform with the interval for the Fourier Transform: "
            "dOmegaRT = dOmegaFT / sensorspectrumstepsfac");
    DeclareChoice(
        "fourierspec", &fourierSpec, {1, 3},
        "how fourierstart and fourierlength are specified (1 for t /time steps, 2 for t /femtoseconds, 3 for c.t "
        "/microns)");
    // Both numbers are in the unit that fourierspec selects, so they mean nothing without it.
    // ReadFourier resets all three together for that reason.
    Declare("fourierstart", &fourierStart, "start of sensor data to be Fourier transformed");
    Declare("fourierlength", &fourierLength,
            "length of sensor data to be Fourier transformed, or zero to match length of calculation");
    DeclareChoice(
        "fourierwindow", &fourierWindow, {1, 4},
        "window to be applied to sensor data prior to Fourier transform (1 for square, 2 for Bartlett, 3 for Hann, "
        "4 for Welch)");
}

// An object that is none of the three members gets an empty path. So does the carrier member while
// this object has no path, since ".activefdtdparams" alone would lead nowhere.
KTString ktFDTDParameters::GetChildPath(const ktAppObject& child) const {
    const KTString path = GetPath();
    if (&child == &database || &child == &scanner) return path;
    return &child == &active && !path.Empty() ? path + ".activefdtdparams" : "";
}

// Writing

bool ktFDTDParameters::WriteContent(FBuff& out) {
    // This sequence is the record format. A new section needs its place here, the same place in
    // ReadContent and a version that guards its reading. The first part that fails stops the
    // writing.
    return WriteLine(out, kDurationLine) && WriteLine(out, kGridLine) && WriteLine(out, kPmlLine) &&
           WriteLine(out, "boundarycondition") && WriteSides(out) && WriteLine(out, kMaterialsLine) &&
           WriteLine(out, kGradingLine) && database.WriteBlock(out) && WriteLine(out, kSensorLine) &&
           WriteLine(out, kFourierLine) && scanner.WriteBlock(out) && WriteActiveBlock(out);
}

bool ktFDTDParameters::WriteSides(FBuff& out) const {
    for (std::size_t i = 0; i < sides.size(); ++i) {
        const SideNames names(i);
        // A side without an override writes its flag alone, and ReadSide expects just that. The
        // joined string is a temporary, which lives until WriteLine has returned, so the view of
        // it holds for the call.
        WriteLine(out, (sides[i].overridden ? names.flag + " " + names.values : names.flag).View());
    }
    return true;
}

bool ktFDTDParameters::WriteActiveBlock(FBuff& out) {
    TextBlock block;
    // The block type is what ReadLastBlocks recognises these parameters by, and the minor version
    // is what ktActiveFdtdParameters::ReadContent tests.
    block.StartWrite({active.kBlockType, active.GetVersionMajor(), active.GetVersionMinor()}, "");
    // The content goes into a block of its own first, so a failure leaves no piece of it in `out`.
    if (!active.WriteContent(block)) return false;
    block.EndWrite();
    out.Append(block);
    return true;
}

// Reading. What an older record lacks keeps its default; a choice out of range is reported and replaced.

bool ktFDTDParameters::ReadContent(TextBlock& in) {
    SetDefaults();
    return ReadDuration(in) && ReadGrid(in) && ReadPml(in) && ReadBoundaries(in) && ReadMaterials(in) &&
           ReadSensors(in) && ReadFourier(in) && ReadLastBlocks(in);
}

// Reads the first line in one of two layouts. From version 8 it has a specification and a
// duration; before that it has a number of time steps, among fields that are no longer used.
bool ktFDTDParameters::ReadDuration(TextBlock& in) {
    const int version = in.getMinorVer();
    KTString line = ktNextRecordLine(in);
    if (version >= kDurationSpec) {
        const bool hasDuration = Take(line, "numdimensions durationspec duration");
        // The wavelength may be missing only while an older record is being read. It is then 0,
        // which stands for the excitor wavelength.
        const bool hasWavelength = hasDuration && Take(line, "centralwavelength");
        if (!hasWavelength) centralWavelength = 0.0;
        if (!hasDuration || !(hasWavelength || ktOlderRecord::IsBeingRead()) || !ktIsEndOfLine(line))
            return RefuseLine(in, kDurationLine, "FDTD");
    } else {
        // The unused fields still have to be taken, or the next number would be read in their
        // place. In version 1, "3 1 2000 5" gives 3 dimensions and 2000 steps and drops the 1 and
        // the 5. Version 2 has no last field, and versions 3 to 7 have just the dimensions and the
        // steps.
        const bool hasAlgorithm = version < kNoAlgorithm, hasHarmonics = version < kNoHarmonics;
        int numSteps = 0, dropped = 0;
        if (!Take(line, "numdimensions") || (hasAlgorithm && !ktRecordField::Take(dropped, line)) ||
            !ktRecordField::Take(numSteps, line) || (hasHarmonics && !ktRecordField::Take(dropped, line)))
            return RefuseLine(in,
                              hasHarmonics   ? "numdimensions algorithm numtimesteps numharmonics"
                              : hasAlgorithm ? "numdimensions algorithm numtimesteps"
                                             : "numdimensions numtimesteps",
                              "FDTD");
        // The old number counts time steps. durationSpec keeps its default, which is 1 for time
        // steps, so the number needs no conversion.
        duration = static_cast<double>(numSteps);
    }

    // std::exchange hands the bad value to the message and stores the new one in the same step.
    // The member must therefore not be used a second time among the arguments, whose order of
    // evaluation is not fixed.
    if (numDimensions != 2 && numDimensions != 3)
        wlprintf(
            "Invalid number of dimensions: %d\n   in FDTD parameters: %s   number of dimensions must be 2 or 3\n"
            "   setting to 3 dimensions\n",
            std::exchange(numDimensions, 3), in.getLastLine());
    if (!IsChoice(durationSpec, 3)) {
        wlprintf(
            "Invalid duration specification: %d\n   in FDTD parameters: %s   duration specification must be 1, 2 or 3 "
            "for t /time steps, t /femtoseconds or c.t /microns respectively\n"
            "   reverting to default duration specification and duration\n",
            std::exchange(durationSpec, 1), in.getLastLine());
        // The unit of the duration was unknown, so the number is dropped with it. Keeping it would
        // turn, say, 500 femtoseconds into 500 time steps.
        duration = kDefaultDuration;
    }
    return true;
}

bool ktFDTDParameters::ReadGrid(TextBlock& in) {
    if (!ReadLine(in, kGridLine, "FDTD")) return false;
    if (!IsChoice(gridType, 2))
        wlprintf(
            "Invalid grid type: %d\n   in FDTD parameters: %s   grid type must be 1 to match a lattice in the device "
            "or 2 to use a square grid regardless\n   setting to match the lattice\n",
            std::exchange(gridType, 1), in.getLastLine());
    return true;
}

bool ktFDTDParameters::ReadPml(TextBlock& in) {
    // Records before version 11 have three values here. pmlStructure then keeps its default and
    // passes the check below.
    if (!ReadLine(in, in.getMinorVer() >= kPmlStructure ? kPmlLine : "pmlthickness pmlfactor pmlexponent", "PML"))
        return false;
    if (!IsChoice(pmlStructure, 2))
        wlprintf(
            "Invalid PML structure: %d\n   in PML parameters: %s   PML structure must be 1 or 2\n"
            "   setting to default\n",
            std::exchange(pmlStructure, 1), in.getLastLine());
    return true;
}

bool ktFDTDParameters::ReadBoundaries(TextBlock& in) {
    // Such a record has neither the general condition nor the lines of the sides, so there is
    // nothing to take from the stream.
    if (in.getMinorVer() < kBoundaries) return true;
    if (!ReadLine(in, "boundarycondition", "boundary condition")) return false;
    if (!IsChoice(boundaryCondition, kPeriodic))
        wlprintf("Invalid boundary condition: %d\n   in boundary condition parameters: %s%s",
                 std::exchange(boundaryCondition, kElectric), in.getLastLine(), kBoundaryAdvice);
    for (std::size_t i = 0; i < sides.size(); ++i)
        if (!ReadSide(in, i)) return false;
    // Has to wait for the last side, because each is compared with its opposite and with the
    // general condition.
    PairPeriodicSides();
    return true;
}

// Reads a flag that is followed by two values only if it is 1. The line "0" leaves the general
// values in force, while "1 8 3" gives the side a thickness of 8 and a periodic condition.
bool ktFDTDParameters::ReadSide(TextBlock& in, std::size_t i) {
    const SideNames names(i);
    KTString line = ktNextRecordLine(in);
    int flag = 0;
    if (!ktRecordField::Take(flag, line) || (flag == 1 && !(Take(line, names.values.View()) && ktIsEndOfLine(line))))
        return ktRefuseLine("Invalid override parameters in %s: %s   required format: %s [%s]\n",
                            names.direction.Chars(), in.getLastLine(), names.flag.Chars(), names.values.Chars());
    Side& side = sides[i];
    // Any flag other than 1 counts as no override, and the rest of such a line is not looked at.
    side.overridden = flag == 1;
    if (!IsChoice(side.boundaryCondition, kPeriodic))
        wlprintf("Invalid boundary condition in %s: %d\n   in override parameters: %s%s", names.direction.Chars(),
                 std::exchange(side.boundaryCondition, kElectric), in.getLastLine(), kBoundaryAdvice);
    return true;
}

// A side that is periodic by its own override makes the opposite side periodic too, because a
// periodic boundary joins the two ends of an axis.
void ktFDTDParameters::PairPeriodicSides() {
    // Answers for the condition in force: the side's own if it is overridden, otherwise the
    // general one.
    const auto isPeriodic = [this](const Side& side) {
        return (side.overridden ? side.boundaryCondition : boundaryCondition) == kPeriodic;
    };
    for (std::size_t i = 0; i < sides.size(); ++i) {
        // Swaps the two sides of an axis: 2 gives 3, and 3 gives 2.
        const std::size_t opposite = i % 2 ? i - 1 : i + 1;
        // Once a pair has been set, both its sides are periodic, so the second one is passed over
        // here and the message appears once.
        if (!sides[i].overridden || !isPeriodic(sides[i]) || isPeriodic(sides[opposite])) continue;
        wlprintf("Periodic boundary condition in %s but not %s\n   setting both to periodic\n",
                 SideNames(i).direction.Chars(), SideNames(opposite).direction.Chars());
        const ktChange change(*this);
        // Must come before the flag is set. Until now the general thickness was in force on that
        // side, and the override would replace it with the side's own. With a general thickness of
        // 10, the side keeps 10 and changes only its condition.
        if (!sides[opposite].overridden) sides[opposite].pmlThickness = pmlThickness;
        sides[opposite].overridden = true;
        sides[opposite].boundaryCondition = kPeriodic;
    }
}

// Reads up to three parts, each from its own version on: the line of wavelengths and tolerances
// from 5, the database from 6 and the grading line from 10. A version 8 record has the first line,
// with a temperature in front, and then the database block straight after it.
bool ktFDTDParameters::ReadMaterials(TextBlock& in) {
    constexpr char kSubject[] = "FDTD materials";
    const int version = in.getMinorVer();
    if (version >= kNoTemperature) {
        if (!ReadLine(in, kMaterialsLine, kSubject)) return false;
    } else if (version >= kMaterials) {
        KTString line = in.gets();
        double temperature = 0;
        if (!ktRecordField::Take(temperature, line) || !Take(line, kMaterialsLine))
            return RefuseLine(in, KTString("temperature ") + kMaterialsLine, kSubject);
        // The temperature has no place in the present record, so it is handed on and not kept
        // here.
        HandTemperatureToDevice(temperature, "FDTD");
    }
    // Versions 10 to 13 grade without a permeability tolerance, which then keeps its default.
    const char* grading = version >= kGradedPermeability
                              ? kGradingLine
                              : "gradingrixtolerance gradingalphatolerance gradingparamtolerance";
    // Each test lets an older record pass without touching the stream. The grading line comes
    // before the database block, so the two cannot change places.
    return (version < kGrading || ReadLine(in, grading, kSubject)) &&
           (version < kDatabase || ReadMemberBlock(in, database, "FDTD material parameters database"));
}

bool ktFDTDParameters::ReadSensors(TextBlock& in) {
    if (in.getMinorVer() < kSensors) return true;
    const auto refuse = [&](const char* more) {
        return RefuseLine(in, KTString("sensorminwavelength sensortimeundersample sensorintegrateflux ") + more,
                          "FDTD sensor");
    };
    KTString line = ktNextRecordLine(in);
    // Only this first value is required in every version that has the line.
    if (!Take(line, "sensorminwavelength")) return refuse("");
    // An older line may end after the first value, and then a sample is taken every 4 steps. If
    // only the flux flag is missing, it keeps its default, so the result of that Take is not
    // tested.
    if (Take(line, "sensortimeundersample"))
        Take(line, "sensorintegrateflux");
    else
        sensorTimeUndersample = 4;
    // Versions 2 to 16 are done here. From 17 on, the same line must go on with the two spectrum
    // values and then end.
    if (in.getMinorVer() < kSensorSpectrum) return true;
    if (!Take(line, "sensorspectrumrange")) return refuse("sensorspectrumrange sensorspectrumsteps");
    return (Take(line, "sensorspectrumstepsfac") && ktIsEndOfLine(line)) ||
           refuse("sensorspectrumrange sensorspectrumstepsfact");
}

bool ktFDTDParameters::ReadFourier(TextBlock& in) {
    constexpr char kSubject[] = "FDTD Fourier transform";
    if (in.getMinorVer() < kFourierSteps) return true;
    // Versions 7 and 8 have a single number of time steps. It becomes the length, while the start,
    // the specification and the window keep their defaults.
    if (in.getMinorVer() < kFourierSpec) {
        int numSteps = 0;
        if (!ktRecordLine("fouriertimesteps", std::identity()).Read(in, numSteps, kSubject)) return false;
        fourierLength = static_cast<double>(numSteps);
        return true;
    }

    if (!ReadLine(in, kFourierLine, kSubject)) return false;
    if (!IsChoice(fourierSpec, 3)) {
        wlprintf(
            "Invalid Fourier transform specification: %d\n   in FDTD parameters: %s   Fourier transform specification "
            "must be 1, 2 or 3 for t /time steps, t /femtoseconds or c.t /microns respectively\n"
            "   reverting to default Fourier transform specification, start and length\n",
            std::exchange(fourierSpec, 1), in.getLastLine());
        // Start and length cannot be read without a known unit, so they go back to their defaults
        // too. A length of 0 matches the length of the calculation.
        fourierStart = 1.0;
        fourierLength = 0.0;
    }
    // The window does not depend on the unit, so it is checked separately and a bad specification
    // does not reset it.
    if (!IsChoice(fourierWindow, 4))
        wlprintf(
            "Invalid Fourier window: %d\n   in FDTD parameters: %s   Fourier window must be 1, 2, 3 or 4 for square, "
            "Bartlett, Hann or Welch respectively\n   reverting to default Fourier transform window\n",
            std::exchange(fourierWindow, 1), in.getLastLine());
    return true;
}

// Reads the blocks after the last line: the scanner at a fixed place, then whatever else the
// record holds.
bool ktFDTDParameters::ReadLastBlocks(TextBlock& in) {
    if (in.getMinorVer() >= kScanner && !ReadMemberBlock(in, scanner, "scanner parameters")) return false;
    // The block of cluster parameters is loaded into a temporary and dropped. This moves the
    // stream past it, so that the loop below does not meet it.
    if (in.getMinorVer() == kOnlyWithCluster && !TextBlock().LoadBlock(in))
        return ktRefuseLine("Missing cluster parameters: %s", in.getLastLine());
    for (TextBlock block; !in.EOB() && !error;) {
        if (!block.LoadBlock(in)) continue;
        // The carrier parameters are found by their type and not by their place, so a record
        // without them reads as well. A block of another type goes to ktCheckBlockType, whose
        // answer decides whether reading goes on.
        if (!(block.IsType(active.kBlockType) ? active.ReadBlock(block) : ktCheckBlockType(block, getClassName())))
            return false;
    }
    return true;
}
