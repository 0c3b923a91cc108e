#pragma once

#include <vector>

#include "structure/fdtd/ktparameterset.h"

/// A statement to run after each calculation of a scan, and what is to become of its result.
struct ktScannerAction {
    bool operator==(const ktScannerAction&) const = default;

    KTString description = "";
    KTString command = "";
    KTString resultname = "";
    KTString resultlabel = "";
    KTString resultdescription = "";
    int plotcolour = 0;
    KTString exportfilename = "";
};

/// The settings of a scan over one variable. Its members appear among those of the parameters that hold it.
/// Actions count from 1; an index out of range is ignored.
class ktScannerParameters : public ktParameterSet {
    KT_DECLARE_CLASS(ktScannerParameters)
public:
    ktScannerParameters();

    const char* GetTypeName() const override { return "scanner parameters"; }

    const std::vector<ktScannerAction>& GetActions() const { return actions_; }
    int GetNumActions() const { return static_cast<int>(actions_.size()); }
    void SetActions(std::vector<ktScannerAction> actions);
    void AddAction(ktScannerAction action);
    void SetAction(int i, ktScannerAction action);
    void RemoveAction(int i);
    void RaiseAction(int i);
    void LowerAction(int i);

    void CopyFrom(const ktAppObject& source, ktCopyMap& map) override;
    KTString GetDiffScript(ktAppObject& edited, const ktCopyMap& map) override;
    bool WriteContent(FBuff& out) override;
    bool ReadContent(TextBlock& in) override;

    bool enabled = false;
    KTString variableName = "x";
    ktParameter<double> from = 0.0, to = 1.0, step = 0.1;

protected:
    void OnPublish() override;

private:
    bool HasAction(int i) const { return i >= 1 && i <= GetNumActions(); }
    bool ReadAction(TextBlock& in);

    std::vector<ktScannerAction> actions_;
};
