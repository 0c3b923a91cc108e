#pragma once

#include "circuit/elements/vqelement.h"
#include "circuit/joins/smatrix.h"

/// An element without length, which couples the fields at its ports through a scattering matrix.
class VqJoin : public VqElement {
    KT_DECLARE_CLASS(VqJoin)
public:
    const char* GetTypeName() const override { return "join"; }
    int GetNumModes() const override { return nummodes; }
    int GetModePol() const override { return modepol; }
    /// Of a join with two: that for TE-like modes.
    virtual const VqSMatrix& GetSMatrix() const = 0;
    /// Whether it is described by its matrices, in the classes that have coefficients too.
    virtual void SetGeneral(bool) {}

    bool ContainsLocal(const ktPlanPoint& point, double tolerance) const override;
    void CopyFrom(const ktAppObject& source, ktCopyMap& map) override;
    bool WriteContent(FBuff& out) override;
    bool ReadContent(TextBlock& in) override;

    int modepol = kTEModes;
    int nummodes = 1;  ///< of each port

protected:
    VqJoin(int numLhsPorts, int numRhsPorts) : VqElement(numLhsPorts, numRhsPorts) {}

    double GetDefaultSymbolLength() const override { return 0.5; }
    /// Older records know TE-like modes only.
    static bool HasPolarisations(const TextBlock& record) { return record.VersionAtLeast(1, 3); }
    /// The commands "setsmatelt" and "pastesmat", with that ending.
    void PublishMatrix(VqSMatrix& matrix, const char* ending, const char* pasteDescription);
    /// `title` is "", or names the polarisation.
    bool ReadMatrix(TextBlock& in, VqSMatrix& matrix, const char* title);

private:
    void SetElementCommand(VqSMatrix& matrix, KTCommandArgList& call);
};

/// A join whose matrix spans all modes of all its ports, port by port.
class VqGeneralJoin : public VqJoin {
    KT_DECLARE_CLASS(VqGeneralJoin)
public:
    VqGeneralJoin() : VqJoin(1, 1) {}

    const char* GetTypeName() const override { return "general join"; }
    const VqSMatrix& GetSMatrix() const override { return smatrix; }

    void CopyFrom(const ktAppObject& source, ktCopyMap& map) override;
    KTString GetDiffScript(ktAppObject& edited, const ktCopyMap& map) override;
    int GetVersionMinor() const override { return 3; }
    bool WriteContent(FBuff& out) override;
    bool ReadContent(TextBlock& in) override;

    VqSMatrix smatrix{2};  ///< does not follow the numbers of ports and modes

protected:
    void OnPublish() override;
    KTString GetNamePrefix() const override { return "GeneralJoin"; }
};

/// A join in which each mode couples only to the same mode of the other ports: by a few coefficients or, when it is
/// general, by one matrix over the ports for each polarisation.
class VqJoinMma : public VqJoin {
    KT_DECLARE_CLASS(VqJoinMma)
public:
    const VqSMatrix& GetSMatrix() const override { return matrixTE; }
    bool IsGeneral() const { return isgeneral; }
    void SetGeneral(bool general) override { isgeneral = general; }

    void CopyFrom(const ktAppObject& source, ktCopyMap& map) override;
    KTString GetDiffScript(ktAppObject& edited, const ktCopyMap& map) override;
    int GetVersionMinor() const override { return 4; }
    bool WriteContent(FBuff& out) override;
    bool ReadContent(TextBlock& in) override;

    bool isgeneral = false;
    VqSMatrix matrixTE, matrixTM;

protected:
    VqJoinMma(int numLhsPorts, int numRhsPorts);

    void OnPublish() override;
    bool HasFixedPorts() const override { return true; }
    bool CheckValues() const override;

    /// The coefficients that are shares of power.
    virtual std::vector<const ktParameter<double>*> GetPowerFractions() const = 0;
    /// Whether those that are constants lie in 0..1. An expression may leave that range and come back: the run tests
    /// it.
    bool AreFractionsInRange() const;
};
