#pragma once

#include <memory>
#include <vector>

#include "common/files/sfhandler.h"
#include "common/files/textblock.h"
#include "common/objects/ktevents.h"
#include "wx/tdtw/gain/gainfitter.h"
#include "wx/tdtw/gain/lorentzmodel.h"

class Materbase;

/// What the gain models need of their circuit.
class GainModelCircuit {
public:
    virtual ktNameSpace* GetNameSpace() = 0;
    /// That of the circuit's node.
    virtual KTString GetName() = 0;
    /// In ns; a failure is in `error`.
    virtual double GetTimeStep() = 0;
    /// In um.
    virtual double GetLambdaCentre() = 0;
    /// Of the active sections' waveguides; a failure is in `error`.
    virtual std::vector<const Materbase*> GetActiveDatabases() = 0;
    virtual void OnGainModelsChanged(bool keepResults) = 0;

    /// From the first of those databases that has it. Null with an error when there is none.
    const Mater* FindActiveMaterial(const KTString& name);

    virtual ~GainModelCircuit() = default;
};

class VqDevice;

/// The multiple-Lorentzian gain models of a circuit, one for each material and polarisation. Update fits those that
/// are out of date, or without autoRun fails for them.
class TdtwLorentzModelDBase : public Updatable {
    KT_DECLARE_CLASS(TdtwLorentzModelDBase)
public:
    static constexpr TBlockSig kSignature{"LorentzGainModelDBase", 1, 0};

    TdtwLorentzModelDBase();
    ~TdtwLorentzModelDBase() override;

    /// Not owned; null for none. To be called whenever the node's circuit is replaced.
    void SetDevice(VqDevice* circuit);
    void SetCircuit(std::unique_ptr<GainModelCircuit> circuit) { circuit_ = std::move(circuit); }
    GainModelCircuit* GetCircuit() const { return circuit_.get(); }
    ktNameSpace* GetNameSpace() override { return circuit_ ? circuit_->GetNameSpace() : nullptr; }

    /// Null when there is none.
    TdtwLorentzModel* FindModel(TextView name, int polarisation) const;
    void RemoveModel(TextView name, int polarisation);
    /// Takes copies of the models that this one lacks.
    void MergeFrom(const TdtwLorentzModelDBase& other);

    /// A model to be fitted before it enters the list. Null with an error when the circuit has no such material.
    TdtwLorentzModel* NewPendingModel(const KTString& name, int polarisation);
    void AcceptPendingModel();

    /// Writes the state file for the project's side file; without tables there is none.
    void StoreState();

    /// The block holds the models' settings; their tables go into the state file.
    bool WriteTB(TextBlock& block);
    bool ReadTB(TextBlock& block);

    bool autoRun = false;           ///< a model that is out of date is fitted anew
    bool fitterDialogOpen = false;  ///< the fitter is the dialog's, which has set it up
    TdtwGainFitter fitter;
    /// Keeps the state file; the node registers it as a child of its own handler, or stores it.
    SFHandler stateFiles;
    /// Tells the fitter's dialog when the database goes.
    ktEventSource lifetime;

protected:
    void OnDeclareChildren() override;
    void OnEvaluate() override;
    void OnSaveState(FILE* file) override;
    bool OnLoadState(FILE* file, int version) override;

private:
    void Put(std::unique_ptr<TdtwLorentzModel> model);
    void TakeTableOf(std::unique_ptr<TdtwLorentzModel> stored);

    std::unique_ptr<GainModelCircuit> circuit_;
    std::vector<std::unique_ptr<TdtwLorentzModel>> models_;
    std::unique_ptr<TdtwLorentzModel> pending_;
};
