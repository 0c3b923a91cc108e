#pragma once

#include <memory>
#include <vector>

#include "editor/layers/ktmaterialspec.h"
#include "structure/fdtd/ktfdtdmodels.h"

/// How an FDTD calculation is to model one material of the document's database.
class ktFDTDMaterialParameters : public ktParameterSet {
    KT_DECLARE_CLASS(ktFDTDMaterialParameters)
public:
    /// The permittivity or the permeability. All models are kept, whichever is chosen.
    struct Side {
        bool nonlinear = false;
        ktParameter<double> tolerance;  ///< per cent; 0 for that of the FDTD parameters
        int model = 0;  ///< 1 automatic, 2 Debye, 3 Drude, 4 Lorentz, 5 static, 6 static gain, 7 dynamic gain
        ktFDTDDebyeParameters debye;
        ktFDTDDrudeParameters drude;
        ktFDTDLorentzParameters lorentz;
        ktFDTDStaticParameters constant;
    };

    ktFDTDMaterialParameters();

    const char* GetTypeName() const override { return "FDTD material parameters"; }
    bool HasSameMaterial(const ktFDTDMaterialParameters& other) const;
    /// The statements that make the entry at `path`, which is like this one, equal to `edited` but for the material.
    KTString GetStatements(const KTString& path, const ktFDTDMaterialParameters& edited) const;

    int GetVersionMinor() const override { return 5; }
    bool WriteContent(FBuff& out) override;
    bool ReadContent(TextBlock& in) override;

    ktMaterialRef material;
    Side eps;
    ktFDTDLorentzStaticGainParameters staticGain;
    ktFDTDLorentzDynamicGainParameters dynamicGain;
    Side mu;

protected:
    void OnPublish() override;

private:
    void DeclareModels(const KTString& prefix, Side& side);

    /// Those that have values, by their names, in the order of the record.
    std::vector<std::pair<const char*, ktFDTDModel*>> models_;
};

/// The materials whose models the user has set, in the user's order. Entries count from 1. Its commands appear among
/// those of the FDTD parameters.
class ktFDTDMaterialParamsDatabase : public ktParameterSet {
    KT_DECLARE_CLASS(ktFDTDMaterialParamsDatabase)
public:
    const char* GetTypeName() const override { return "FDTD material parameters database"; }

    int GetNumEntries() const { return static_cast<int>(entries_.size()); }
    /// Null out of range.
    ktFDTDMaterialParameters* GetEntry(int i) const { return ktElementAt(entries_, i); }
    /// -1 when it is absent.
    int IndexOfEntry(const ktAppObject* entry) const;
    /// In the place of all that are there.
    void SetEntries(std::vector<std::unique_ptr<ktFDTDMaterialParameters>> entries);
    /// Answers the number of entries.
    int AddEntry(std::unique_ptr<ktFDTDMaterialParameters> entry);
    void RemoveEntry(int i);

    KTString GetChildPath(const ktAppObject& child) const override;
    bool IsExpressionFree() const override;
    void CopyFrom(const ktAppObject& source, ktCopyMap& map) override;
    KTString GetDiffScript(ktAppObject& edited, const ktCopyMap& map) override;
    int GetVersionMinor() const override { return 1; }
    bool WriteContent(FBuff& out) override;
    bool ReadContent(TextBlock& in) override;

protected:
    void OnPublish() override;

private:
    void AddMaterialCommand(KTCommandArgList& call);

    std::vector<std::unique_ptr<ktFDTDMaterialParameters>> entries_;
};
