#include "wx/tdtw/calculator/tdsettings.h"

#include <algorithm>
#include <array>

#include "common/errors/kterror.h"
#include "common/files/textblock.h"
#include "common/records/blocktypes.h"
#include "editor/options/circuitsettings.h"
#include "wx/tdtw/signals/instructions.h"

namespace {

constexpr TBlockSig kSettingsBlock{"td_calc", 1, 0};
constexpr TBlockSig kSmallSignalBlock{"ss_calc", 1, 0};
constexpr std::array<double, 5> kCarrierAccelFactors{1, 2, 4, 10, 20};

constexpr ktRecordLine kStateName("inistate name ", &SSist::iniStateName);
constexpr ktRecordLine kFrequencies("[MHz] fStart fEnd nfStep", Formatted(&SSist::fStart, "%-12.7g"),
                                    Formatted(&SSist::fEnd, "%-12.7g"), &SSist::nfStep);
constexpr ktRecordLine kStepping("logarithmicStep", &SSist::logarithmicStep);
constexpr ktRecordLine kModulation("modulatedSignal nsponMode (0=consistent;1=vjunc;2=mater)", &SSist::modulatedSignal,
                                   &SSist::nsponMode);
constexpr ktRecordLine kSettling("", Formatted(&SSist::fdFac, "%-9.4g"), Formatted(&SSist::settleTime, "%-9.4g"),
                                 Formatted(&SSist::settleTol, "%-9.4g"));

/// Takes what it can. False unless the line holds exactly these values.
bool TakeExactly(const KTString& arguments, auto&... values) {
    constexpr int kCount = sizeof...(values);
    return TakeValues(arguments, values...) == kCount && CountInstructionWords(arguments) == kCount;
}

/// The complaint about the line; null when it is good.
const char* ReadInstruction(const Instruction& line, TDSettings& settings) {
    const KTString& text = line.arguments;
    bool good = true;
    switch (FindTDKeyword(line.keyword)) {
        case TDKeyword::tstepout: good = TakeExactly(text, settings.graphstep); break;
        case TDKeyword::zstepcalc: good = TakeValues(text, settings.zstep, settings.zstepsectionname) == 2; break;
        case TDKeyword::rellambda: settings.rellambda = 1; break;
        case TDKeyword::lambda0: good = TakeExactly(text, settings.lambdacentre); break;
        case TDKeyword::randseed: TakeValues(text, settings.randseed); break;
        case TDKeyword::ttot: good = TakeExactly(text, settings.totaltime); break;
        case TDKeyword::inistate:
            good = TakeExactly(text, settings.inistatetype, settings.nxtransparency, settings.inistatefile);
            break;
        case TDKeyword::noise:
            good = TakeExactly(text, settings.enoptonoise, settings.ennenoise, settings.enelecnoise);
            break;
        case TDKeyword::carrierAccelFactor: good = TakeExactly(text, settings.carrieraccelfactor); break;
        case TDKeyword::attemptMergeActLayers: good = TakeExactly(text, settings.attemptMergeActLayers); break;
        default: return "unrecognised instruction";
    }
    return good ? nullptr : "bad syntax";
}

}  // namespace

// SSist

void SSist::Write(TextBlock& block, const char* name) const {
    block.StartWrite(kSmallSignalBlock, name);
    WriteLines(block, *this, kStateName, kFrequencies, kStepping, kModulation, kSettling);
    block.EndWrite();
}

bool SSist::Read(TextBlock& block) {
    if (!block.CheckStartRead(kSmallSignalBlock)) return false;
    SetDefaults();
    const auto read = [&](const auto&... lines) {
        return ((!block.EOB() && lines.Read(block, *this, "small-signal")) && ...);
    };
    return read(kStateName, kFrequencies, kStepping, kModulation, kSettling) &&
           ktCheckAllRead(block, kSmallSignalBlock.type);
}

// TDist

TDSettings::TDSettings() : lambdacentre(CircuitSettings.defaultLambda) {}

void TDist::SetDefaults() {
    static_cast<TDSettings&>(*this) = {};
    device = nullptr;
    signals.clear();
    optoSignals.clear();
}

void TDist::Write(TextBlock& block, const char* name) const {
    const auto write = [&](const KTString& line) { block.Append(line + "\n"); };
    const auto quoted = [](const KTString& text) { return ktRecordField::Text(text); };

    block.StartWrite(kSettingsBlock, name);
    if (randseed != 0) write(ktFormat("randseed %d  // randseed ", randseed));
    write("tstepout " + NumbersText("%.5g", {graphstep}) + " // outdt ");
    write("ttot " + NumbersText("%.5g", {totaltime}) + " // tTot [ns] ");
    write("lambda0 " + NumbersText("%.7g", {lambdacentre}) + " // [um] startpt wavelength");
    write(ktFormat("inistate %d ", inistatetype) + NumbersText("%.3g", {nxtransparency}) + " " + quoted(inistatefile));
    if (rellambda) write("rellambda  // enable rellambda mode ");
    if (enoptonoise != 1 || ennenoise != 1 || enelecnoise != 1)
        write(ktFormat("noise %d %d %d       // optoNoise NeNoise ElecNoise", enoptonoise, ennenoise, enelecnoise));
    if (carrieraccelfactor != 0) write(ktFormat("carrierAccelFactor %d   // carrierAccelFactor", carrieraccelfactor));
    if (attemptMergeActLayers != 0)
        write(ktFormat("attemptMergeActLayers %d  // attemptMergeActLayers", attemptMergeActLayers));
    write("zstepcalc " + NumbersText("%.5g", {zstep}) + " " + quoted(zstepsectionname) +
          " // zstep[um] zStepRefSectionName");

    TextBlock nested;
    smallSignal.Write(nested, "");
    block.Append(nested);
    block.EndWrite();
}

bool TDist::Read(TextBlock& block) {
    block.StartRead(kSettingsBlock);
    if (!block.IsType(kSettingsBlock) || !block.IsVersion(kSettingsBlock)) return false;
    SetDefaults();

    bool clean = true;
    while (!block.EOB()) {
        const unsigned lineStart = block.getPosn();
        if (TextBlock nested; nested.LoadBlock(block)) {
            if (!(nested.IsType(kSmallSignalBlock) ? smallSignal.Read(nested)
                                                   : ktCheckBlockType(nested, kSettingsBlock.type)))
                clean = false;
            continue;
        }
        block.setPosn(lineStart);
        const Instruction line = SplitInstruction(block.gets());
        if (line.keyword.Empty()) continue;
        if (const char* complaint = ReadInstruction(line, *this)) {
            ReportBadInstruction(complaint, block.getLastLine());
            clean = false;
        }
    }
    block.EndRead();
    return clean;
}

void TDist::Validate(RunRandom& runRandom) {
    const auto require = [](bool holds, const char* warning) {
        if (holds) return;
        wlprintf("%s", warning);
        error.set("%s", warning);
        error.code = kErrorSyntax;
    };
    require(device != nullptr, "Device is not ready for calculation.\n");
    require(!signals.empty() || !optoSignals.empty(), "NO signals - nothing to do\nAdd a source or a drive.\n");
    for (TDsignal* signal : signals) signal->prepare(runRandom, totaltime);
    for (OptoSignal* signal : optoSignals) signal->prepare(runRandom, totaltime);
    require(lambdacentre > 0, "lambda0 was <=0\n");
    require(zstep > 0, "zstepIN was <=0\n");
    require(lambdacentre > 0, "lambda0 was <=0 in TD instructions\n");
    require(carrieraccelfactor >= 0 && carrieraccelfactor < std::ssize(kCarrierAccelFactors),
            "carrierAccelFactor out of range\n");
}

double TDist::GetCarrierAccelFactor() const {
    return kCarrierAccelFactors[std::clamp<std::ptrdiff_t>(carrieraccelfactor, 0,
                                                           std::ssize(kCarrierAccelFactors) - 1)];
}

int TDist::FindSignalByNode(int driveNode) const {
    const auto found = std::ranges::find(signals, driveNode, &TDsignal::driveNode);
    return found == signals.end() ? 0 : static_cast<int>(found - signals.begin()) + 1;
}
