#include "wx/tdtw/gain/lorentzmodeldbase.h"

#include <algorithm>

#include "common/errors/kterror.h"
#include "common/materials/materbase.h"
#include "common/records/recordline.h"
#include "wx/tdtw/gain/binaryitems.h"
#include "wx/tdtw/materials/mater.h"

KT_IMPLEMENT_CLASS(TdtwLorentzModelDBase, Updatable)

namespace {

constexpr int kFileVersion = 1;
constexpr ktRecordLine kAutoRun("autoRun", &TdtwLorentzModelDBase::autoRun);

bool IsQuietlyValid(TdtwLorentzModel& model) {
    const ErrorSetAside pendingError;
    const bool valid = model.IsValid();
    error.reset();
    return valid;
}

}  // namespace

const Mater* GainModelCircuit::FindActiveMaterial(const KTString& name) {
    const std::vector<const Materbase*> databases = GetActiveDatabases();
    for (const Materbase* database : databases)
        if (const auto* material = dynamic_cast<const Mater*>(database->MaterHandle(name, false))) return material;
    for (const Materbase* database : databases)
        if (!error && !database->GetFault().Empty()) error.set("%s", database->GetFault().Chars());
    if (!error) error.set("Could not find material: %s\n", name.Chars());
    return nullptr;
}

TdtwLorentzModelDBase::TdtwLorentzModelDBase() {
    stateVersion = kFileVersion;
    setSFHandle(stateFiles, "LorentzModelDBase");
}

TdtwLorentzModelDBase::~TdtwLorentzModelDBase() {
    DeleteSFHandle();
}

TdtwLorentzModel* TdtwLorentzModelDBase::FindModel(TextView name, int polarisation) const {
    if (polarisation != kGainTE && polarisation != kGainTM)
        CodeError("TdtwLorentzModelDBase::FindModel", __FILE__, __LINE__);
    for (const auto& model : models_)
        if (model->GetMatName().View() == name && model->GetPolarisation() == polarisation) return model.get();
    return nullptr;
}

void TdtwLorentzModelDBase::RemoveModel(TextView name, int polarisation) {
    std::erase_if(models_, [found = FindModel(name, polarisation)](const auto& model) { return model.get() == found; });
}

void TdtwLorentzModelDBase::Put(std::unique_ptr<TdtwLorentzModel> model) {
    RemoveModel(model->GetMatName(), model->GetPolarisation());
    models_.push_back(std::move(model));
}

void TdtwLorentzModelDBase::MergeFrom(const TdtwLorentzModelDBase& other) {
    for (const auto& model : other.models_)
        if (!FindModel(model->GetMatName(), model->GetPolarisation()))
            *models_.emplace_back(std::make_unique<TdtwLorentzModel>(this)) = *model;
}

TdtwLorentzModel* TdtwLorentzModelDBase::NewPendingModel(const KTString& name, int polarisation) {
    pending_ = std::make_unique<TdtwLorentzModel>(this);
    pending_->SetMatName(name);
    if (!pending_->SetPolarisation(polarisation) || !circuit_ || !circuit_->FindActiveMaterial(name) || error)
        pending_.reset();
    return pending_.get();
}

void TdtwLorentzModelDBase::AcceptPendingModel() {
    if (!pending_) return;
    Put(std::move(pending_));
    SaveState();
    circuit_->OnGainModelsChanged(false);
}

// Keeping up to date

void TdtwLorentzModelDBase::OnDeclareChildren() {
    for (const auto& model : models_) {
        // One whose material is missing keeps its fit and its checksum: the guide or file may come back.
        model->hasMaterial = IsQuietlyValid(*model);
        if (!model->hasMaterial) {
            if (CheckSum* inputs = getEvtCsum()) inputs->Append(model->GetMatName());
            continue;
        }
        const CheckSum fittedFor = model->GetCheckSum();
        DeclareChild(*model);
        if (error) return model->SetCheckSum(fittedFor);
    }
}

void TdtwLorentzModelDBase::OnEvaluate() {
    if (circuit_ && !models_.empty()) circuit_->OnGainModelsChanged(true);
}

// Records

bool TdtwLorentzModelDBase::WriteTB(TextBlock& block) {
    block.StartWrite(kSignature, "");
    kAutoRun.Write(block, *this);
    // Also those whose material cannot be found just now: its file may come back.
    for (const auto& model : models_) {
        TextBlock nested;
        model->WriteTB(nested);
        block.Append(nested);
    }
    block.EndWrite();
    return true;
}

bool TdtwLorentzModelDBase::ReadTB(TextBlock& block) {
    if (!block.CheckStartRead(kSignature)) return false;
    if (!kAutoRun.Read(block, *this))
        return ktRefuseLine("Invalid %s parameter in line:\n%s\n", kSignature.type, block.getLastLine());
    while (!block.EOB()) {
        auto model = std::make_unique<TdtwLorentzModel>(this);
        if (TextBlock nested; !nested.LoadBlock(block) || !model->ReadTB(nested)) return false;
        Put(std::move(model));
    }
    return true;
}

void TdtwLorentzModelDBase::StoreState() {
    const auto isPrepared = [](const auto& model) { return model->IsPrepared(); };
    if (std::ranges::any_of(models_, isPrepared))
        SaveState();
    else
        stateFiles.DeleteSFHandle(sfHandle.c_str());
}

void TdtwLorentzModelDBase::OnSaveState(FILE* file) {
    BinaryItemWriter{file}(static_cast<int>(std::ranges::count_if(models_, &TdtwLorentzModel::IsPrepared)));
    for (const auto& model : models_)
        if (model->IsPrepared()) model->WriteBin(file);
}

bool TdtwLorentzModelDBase::OnLoadState(FILE* file, int version) {
    if (version != kFileVersion) {
        error.set("Incorrect fileVersion");
        return false;
    }
    int count = 0;
    if (!BinaryItemReader{file}(count)) return false;
    for (int i = 0; i < count; ++i) {
        auto stored = std::make_unique<TdtwLorentzModel>(this);
        if (!stored->ReadBin(file)) {
            lprintf("Error loading LorentzModelDBase for \"%s\". Invalid file format.\n",
                    circuit_ ? circuit_->GetName().Chars() : "");
            error.set("State file error: please see Messages\n");
            return false;
        }
        TakeTableOf(std::move(stored));
    }
    return true;
}

/// A listed model keeps its name and its settings, which may hold expressions.
void TdtwLorentzModelDBase::TakeTableOf(std::unique_ptr<TdtwLorentzModel> stored) {
    const auto listed = std::ranges::find_if(models_, [&](const auto& model) {
        return model->GetMatName().View().substr(0, TdtwLorentzModel::kStoredNameLength) ==
                   stored->GetMatName().View() &&
               model->GetPolarisation() == stored->GetPolarisation();
    });
    if (listed == models_.end()) return models_.push_back(std::move(stored));
    TdtwGainFitSettings settings = (*listed)->GetFitSettings();
    settings.tStep = stored->GetFitSettings().tStep;
    settings.lambdaCentre = stored->GetFitSettings().lambdaCentre;
    stored->SetFitSettings(settings);
    stored->SetMatName((*listed)->GetMatName());
    **listed = *stored;
}
