#include "wx/tdtw/gratings/gratingset.h"

#include "common/commands/ktcommand.h"
#include "common/commands/valuelimits.h"
#include "common/records/recordline.h"
#include "wx/tdtw/models/couplingparms.h"
#include "wx/tdtw/models/modelblocks.h"

namespace {

constexpr TBlockSig kSignature = {"clgratingset", 1, 1};
constexpr ktRecordLine kOrder("grating order", &GratingSet::gOrder);
constexpr ktRecordLine kPeriod("period [um]", Formatted(&GratingSet::gPeriod, "%-20.7g"));
constexpr ktRecordLine kChirp("chirpFunc", &GratingSet::chirpFunc);
constexpr ktRecordLine kApodisation("apodFunc", &GratingSet::apodFunc);
constexpr ktRecordLine kSamePeriod("allSamePeriod", &GratingSet::allSamePeriod);

bool ReadFunctions(TextBlock& block, GratingSet& set) {
    if (block.VersionAtLeast(1, 1)) return kChirp.Read(block, set) && kApodisation.Read(block, set);
    double deltaPeriod = 0, power = 0;
    if (block.scanline("%lf", &deltaPeriod) != 1 || block.scanline("%lf", &power) != 1) return false;
    set.chirpFunc = ChirpOfOldRecord(set.GetNameSpace(), deltaPeriod, power);
    return true;
}

}  // namespace

ktNamedVariable* AddZVariable(ktNameSpace& nameSpace) {
    auto* z = new ktNamedVariable(&nameSpace, ktNamedVariable::kNotProperty);
    z->SetName("Z");
    return z;
}

GratingSet::GratingSet() : z_(AddZVariable(scope_)) {}

void GratingSet::OnPublish() {
    ktPublishInRange(*this, "gorder", gOrder, {1}, "grating order");
    PublishVar("gperiod", gPeriod, "[um] grating period");
    PublishVar("chirpFunc", chirpFunc, "- chirp function");
    PublishVar("apodFunc", apodFunc, "- apodisation function");
    ktPublishInRange(*this, "allsameperiod", allSamePeriod, ktSwitch, "");
    if (IsAskedFor("profiles"))
        for (int i = 1; i <= profiles.size(); ++i) GetProfile(i)->onChange = onChange;
    PublishList("profiles", profiles, "Grating Profile");
}

GratingDef* GratingSet::GetProfile(int index) {
    GratingDef* profile = profiles.get_ptr(index);
    if (!profile) return nullptr;
    profile->gOrder = gOrder;
    profile->gPeriod = gPeriod;
    profile->chirpFunc = chirpFunc;
    profile->apodFunc = apodFunc;
    if (getFolder) profile->folder = getFolder();
    return profile;
}

bool GratingSet::ReadTB(TextBlock& block) {
    block.StartRead(kSignature, false);
    if (error) return false;
    const ktOlderRecord age(!block.IsVersion(kSignature));
    if (!kOrder.Read(block, *this) || !kPeriod.Read(block, *this) || !ReadFunctions(block, *this) ||
        !kSamePeriod.Read(block, *this))
        return RefuseShortBlock(block);

    profiles.unalloc();
    while (!block.EOB()) {
        TextBlock profileBlock;
        if (!profileBlock.LoadBlock(block)) return RefuseShortBlock(block);
        profiles.append(GratingDef());
        GetProfile(profiles.size())->ReadTB(profileBlock);
    }
    return !error;
}

bool GratingSet::WriteTB(TextBlock& block, const char* name) const {
    block.StartWrite(kSignature, name);
    WriteLines(block, *this, kOrder, kPeriod, kChirp, kApodisation, kSamePeriod);
    for (const GratingDef& profile : profiles) AppendModelBlock(block, profile, "");
    block.EndWrite();
    return !error;
}
