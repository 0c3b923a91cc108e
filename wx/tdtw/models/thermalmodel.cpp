#include "wx/tdtw/models/thermalmodel.h"

#include "common/errors/kterror.h"
#include "common/files/textblock.h"
#include "common/records/blocktypes.h"
#include "common/records/recordline.h"

KT_IMPLEMENT_CLASS(ThermModelA, KTObject)

namespace {

constexpr TBlockSig kSignature = {ThermModelA::kBlockType, 1, 0};
constexpr ktRecordLine kValues("Rtherm Ctherm", &ThermModelA::Rtherm, &ThermModelA::Ctherm);

}  // namespace

void ThermModelA::OnPublish() {
    KTObject::OnPublish();
    PublishVar("rtherm", Rtherm,
               "[K.um/W] thermal resistivity between core and substrate (resistance = resistivity/z-length ");
    PublishVar("ctherm", Ctherm, "[nJ/K/um] thermal capacitance of core; per unit z-length");
}

void ThermModelA::CopyFrom(ktNameSpace* newNameSpace, const ThermModelA& other) {
    const ThermModelA source = other;
    nameSpace = newNameSpace;
    CopyLines(*this, source, kValues);
}

bool ThermModelA::EqualsTo(const KTObject& other) const {
    const auto* model = dynamic_cast<const ThermModelA*>(&other);
    return model && Rtherm == model->Rtherm && Ctherm == model->Ctherm;
}

bool ThermModelA::ReadTB(TextBlock& block) {
    if (!block.CheckStartRead(kSignature)) return false;
    if (!kValues.Read(block, *this))
        return ktRefuseLine("Invalid thermal model parameters: %s\nRequired format: Rtherm Ctherm\n",
                            block.getLastLine());
    return ktCheckAllRead(block, kSignature.type);
}

bool ThermModelA::WriteTB(TextBlock& block) const {
    block.StartWrite(kSignature, "");
    kValues.Write(block, *this);
    block.EndWrite();
    return !error;
}

bool ThermModelA::Check() const {
    if (!Rtherm.CheckEvaluates("rtherm", "ThermalModel") || !Ctherm.CheckEvaluates("ctherm", "ThermalModel"))
        return false;
    if (!(Rtherm.GetValue() >= 0)) error.set("Invalid ThermalModel parameter: mRtherm must be >= 0.\n");
    if (!(Ctherm.GetValue() > 0)) error.set("Invalid ThermalModel parameter: mCtherm must be > 0.\n");
    return !error;
}
