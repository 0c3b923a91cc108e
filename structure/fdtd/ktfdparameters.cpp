#include "structure/fdtd/ktfdparameters.h"

#include <algorithm>

#include "common/records/recordline.h"

KT_IMPLEMENT_CLASS(ktFDParameters, ktAppObject)

namespace {

/// The minor versions of the record, by what each brought.
enum Version : int { kDiscretisation = 1, kPriorityAndTemperature = 2, kNoTemperature = 3, kScanner = 4 };

constexpr char kEngine[] = "FEFD";
constexpr char kMeshLine[] = "discretisation resolution priority wavelength";
constexpr char kBoundaryLine[] =
    "boundaryconditionsleft boundaryconditionsright boundaryconditionsbottom boundaryconditionstop";
constexpr char kPmlLine[] = "pmlthicknessleft pmlthicknessright pmlthicknessbottom pmlthicknesstop";

constexpr struct {
    const char* name;
    const char* place;
} kSides[] = {{"left", "to the left"}, {"right", "to the right"}, {"bottom", "at the bottom"}, {"top", "at the top"}};

bool IsOneOrTwo(int choice) {
    return choice == 1 || choice == 2;
}

}  // namespace

ktFDParameters::ktFDParameters() {
    AdoptMember(scanner);
    DeclareChoice("discretisation", &discretisation, {1, 2},
                  "1 for optimised discretisation or 2 for regular discretisation");
    Declare("resolution", &resolution, "resolution in " + ktMicronsString, ktPositive);
    Declare("priority", &priority,
            "0 to prioritise uniform triangle size through 1 to prioritise large angles when generating mesh",
            ktLimits{0, 1});
    Declare("wavelength", &wavelength, "wavelength in " + ktMicronsString, ktPositive);
    for (std::size_t i = 0; i < sides.size(); ++i)
        DeclareChoice(
            KTString("boundaryconditions") + kSides[i].name, &sides[i].boundaryCondition, {1, 2},
            ktFormat("1 for electric or 2 for magnetic boundary conditions %s of the device", kSides[i].place));
    for (std::size_t i = 0; i < sides.size(); ++i)
        Declare(KTString("pmlthickness") + kSides[i].name, &sides[i].pmlThickness,
                ktFormat("thickness of Perfect Matched Layer %s of the device in ", kSides[i].place) + ktMicronsString,
                ktNotNegative);
    Declare("", &scanner, "scanner parameters");
}

bool ktFDParameters::WriteContent(FBuff& out) {
    return WriteLine(out, kMeshLine) && WriteLine(out, kBoundaryLine) && WriteLine(out, kPmlLine) &&
           scanner.WriteBlock(out);
}

bool ktFDParameters::ReadContent(TextBlock& in) {
    SetDefaults();
    return ReadMesh(in) && ReadBoundaryConditions(in) && ReadLine(in, kPmlLine, kEngine) &&
           (in.getMinorVer() < kScanner || ReadMemberBlock(in, scanner, "scanner parameters"));
}

bool ktFDParameters::ReadMesh(TextBlock& in) {
    const int version = in.getMinorVer();
    if (version == kPriorityAndTemperature) {
        KTString line = in.gets();
        if (!Take(line, kMeshLine)) return RefuseLine(in, KTString(kMeshLine) + " temperature", kEngine);
        if (double temperature = 0; ktRecordField::Take(temperature, line))
            HandTemperatureToDevice(temperature, kEngine);
    } else {
        const char* names = version >= kNoTemperature    ? kMeshLine
                            : version == kDiscretisation ? "discretisation resolution wavelength"
                                                         : "resolution wavelength";
        if (!ReadLine(in, names, kEngine)) return false;
    }
    if (!IsOneOrTwo(discretisation))
        wlprintf(
            "Invalid discretisation: %d\n   in FEFD parameters: %s   discretisation must be 1 for optimised "
            "discretisation or 2 for regular discretisation\n   setting to default\n",
            std::exchange(discretisation, 1), in.getLastLine());
    return true;
}

bool ktFDParameters::ReadBoundaryConditions(TextBlock& in) {
    if (!ReadLine(in, kBoundaryLine, kEngine)) return false;
    if (!std::ranges::all_of(sides, IsOneOrTwo, &Side::boundaryCondition))
        wlprintf(
            "Invalid boundary conditions in FEFD parameters: %s   boundary conditions must be 1 for electric or 2 for "
            "magnetic\n   defaulting to electric\n",
            in.getLastLine());
    for (Side& side : sides)
        if (!IsOneOrTwo(side.boundaryCondition)) side.boundaryCondition = 1;
    return true;
}
