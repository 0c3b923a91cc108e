// The quantities themselves are computed in the folder "profiles".

#include "wx/wglib/modes/wgmodedata.h"

#include "common/commands/ktcommand.h"
#include "wx/wglib/modes/wgeval.h"

KT_IMPLEMENT_CLASS_NO_FACTORY(wgModeData, KTObject)
KT_IMPLEMENT_CLASS_NO_FACTORY(wgEVsynthBeta, Updatable)

void wgModeData::OnPublish() {
    KTObject::OnPublish();
    PublishVar("alpha", alpha, "[1/um] mode attenuation");
    PublishVar("tefrac", tefrac, "TE frac (-99 if not calculated)");
    PublishVar("gammaE", gammaE, "confinement factor");
    PublishVar("gammaEy", gammaEy, "confinement factor, Ey only");
    PublishVar("fillFac", fillFac, "filling factor");
    PublishVar("sideploss", sideploss, "[1/um] side power loss");
    PublishVar("dispersion", dispersion, "[s/km2] mode dispersion");
    PublishVar("a_eff", a_eff, "effective core area");
    PublishVar("neffg", neffg, "group index");
    PublishFunction("update", &wgModeData::UpdateCommand, "(what) build mode data (what: 0=overlaps,1=all)");
}

void wgEVsynthBeta::OnDeclareChildren() {
    if (!owner) return CodeError("wgEVsynthBeta::OnDeclareChildren", __FILE__, __LINE__);
    if (CheckSum* inputs = getEvtCsum()) {
        inputs->Append(inputSum);
        inputs->Append(owner->profile.nx);
        inputs->Append(owner->profile.ny);
    }
    DeclareChild(*owner);
}
