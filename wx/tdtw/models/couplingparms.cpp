#include "wx/tdtw/models/couplingparms.h"

#include "common/commands/ktcommand.h"
#include "common/commands/valuelimits.h"
#include "common/records/blocktypes.h"
#include "common/records/plainvalues.h"
#include "common/text/numbertext.h"
#include "wx/tdtw/models/modelblocks.h"

KT_IMPLEMENT_CLASS(CouplingParms, KTObject)

namespace {

constexpr TBlockSig kSignature = {CouplingParms::kBlockType, 1, 2};
constexpr int kMaxModes = 10000;

constexpr ktRecordLine kPeriod("gPeriod", Formatted(&CouplingParms::gPeriod, "%-20.7g"));
constexpr ktRecordLine kPhase("gPhase", Formatted(&CouplingParms::gPhase, "%-20.7g"));
constexpr ktRecordLine kChirp("chripFunc", &CouplingParms::chirpFunc);
constexpr ktRecordLine kApodisation("apodFunc", &CouplingParms::apodFunc);
constexpr ktRecordLine kRealKappa("realKappa", Formatted(&ModeKappas::realKappa, "%-9.7g"));
constexpr ktRecordLine kLossKappa("lossKapp", Formatted(&ModeKappas::lossKappa, "%-9.7g"));
constexpr ktRecordLine kGainKappa("gainKappa", Formatted(&ModeKappas::gainKappa, "%-9.7g"));
constexpr ktRecordLine kGainLayer("alGainKappa gainVolFrac", &CouplingParms::alGainKappa,
                                  Formatted(&CouplingParms::gainVolFrac, "%-15.7g"));

/// Expressions allow no sign directly behind an operator.
KTString Operand(double value) {
    return value < 0 ? "(" + numtoA(value) + ")" : numtoA(value);
}

}  // namespace

double GetChirpFuncValue(const ktParameter<double>& chirpFunc) {
    const double value = chirpFunc.GetValue();
    if (value >= 0) return value;
    error.set("chirpFunc has gone -ve, must be >= 0\n");
    return 0;
}

ktParameter<double> ChirpOfOldRecord(ktNameSpace* nameSpace, double deltaPeriod, double power) {
    ktParameter<double> chirp = 1.0;
    if (deltaPeriod != 0 || power != 0)
        chirp.SetExpression(nameSpace, "1+" + Operand(deltaPeriod) + "*Z**" + Operand(power));
    return chirp;
}

void CouplingParms::OnPublish() {
    KTObject::OnPublish();
    publishedNumModes_ = GetNumModes();
    ktPublishInRange(*this, "gorder", gOrder, {1}, "");
    ktPublishInRange(*this, "nmodes", publishedNumModes_, {1, kMaxModes}, "");
    PublishVar("gphase", gPhase, "[deg]");
    PublishVar("gperiod", gPeriod, "[um]");
    PublishVar("chirpFunc", chirpFunc, "[-]");
    PublishVar("apodFunc", apodFunc, "[-]");
    PublishVar("realkappa", Kappas().realKappa, "(Kr) [1/um]");
    PublishVar("gainkappa", Kappas().gainKappa, "(Kg) [-]");
    PublishVar("losskappa", Kappas().lossKappa, "(Kl) [1/um]; above half of the section's loss the grating amplifies");
    ktPublishInRange(*this, "algainkappa", alGainKappa, ktNotNegative, "[-]");
    PublishVar("gainvolfrac", gainVolFrac, "[-]");
    PublishVar("userDefined", userDefined, "");
}

void CouplingParms::SetParam(KTCommandElt& element, const char* value, const char* path) {
    Announcing::SetParam(element, value, path);
    if (element.getScalarPtr() == &publishedNumModes_) modes_.resize(publishedNumModes_);
}

void CouplingParms::CopyFrom(ktNameSpace* newNameSpace, const CouplingParms& other) {
    const CouplingParms source = other;
    *this = source;
    nameSpace = newNameSpace;
    CopyLines(*this, source, kChirp, kApodisation);
}

bool CouplingParms::EqualsTo(const KTObject& other) const {
    const auto values = [](const CouplingParms& p) {
        return std::tie(p.gOrder, p.gPhase, p.gPeriod, p.chirpFunc, p.apodFunc, p.modes_, p.alGainKappa, p.gainVolFrac,
                        p.userDefined);
    };
    const auto* parms = dynamic_cast<const CouplingParms*>(&other);
    return parms && values(*this) == values(*parms);
}

bool CouplingParms::WriteTB(TextBlock& block) const {
    block.StartWrite(kSignature, "");
    block.Append(ktFormat("%-20d %-20d // gOrder numModes\n", gOrder, GetNumModes()));
    WriteLines(block, *this, kPeriod, kPhase, kChirp, kApodisation);
    for (const ModeKappas& mode : modes_) WriteLines(block, mode, kRealKappa, kLossKappa, kGainKappa);
    kGainLayer.Write(block, *this);
    block.EndWrite();
    return !error;
}

bool CouplingParms::ReadTB(TextBlock& block, ktNameSpace* newNameSpace) {
    if (!block.CheckStartRead(kSignature, false)) return false;
    const ktOlderRecord age(!block.IsVersion(kSignature));
    nameSpace = newNameSpace;
    return ReadLines(block) ? ktCheckAllRead(block, kSignature.type) : RefuseShortBlock(block);
}

bool CouplingParms::ReadLines(TextBlock& block) {
    int numModes = 1;
    const bool hasOrder =
        block.VersionAtLeast(1, 1) ? ktReadPlainValues(block, gOrder, numModes) : ktReadPlainValues(block, gOrder);
    if (!hasOrder || numModes < 1 || numModes > kMaxModes) return false;
    if (!kPeriod.Read(block, *this) || !kPhase.Read(block, *this)) return false;

    if (block.VersionAtLeast(1, 2)) {
        if (!kChirp.Read(block, *this) || !kApodisation.Read(block, *this)) return false;
    } else {
        double deltaPeriod = 0, power = 0;
        const bool hasDelta = block.scanline("%lf", &deltaPeriod) == 1;
        const bool hasPower = block.scanline("%lf", &power) == 1;
        if (!hasDelta && !hasPower) return false;
        chirpFunc = ChirpOfOldRecord(nameSpace, deltaPeriod, power);
    }

    modes_.resize(numModes);
    for (ModeKappas& mode : modes_)
        if (!kRealKappa.Read(block, mode) || !kLossKappa.Read(block, mode) || !kGainKappa.Read(block, mode))
            return false;
    return kGainLayer.Read(block, *this);
}
