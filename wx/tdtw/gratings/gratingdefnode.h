#pragma once

#include "ui/projects/ktprojnode.h"
#include "wx/tdtw/gratings/gratingset.h"

/// The project node of a grating set.
class GratingDefNode : public ktProjectNode {
    KT_DECLARE_CLASS(GratingDefNode)

public:
    GratingDefNode();

    void SetParam(KTCommandElt& element, const char* value, const char* path) override;
    bool CanEnShow() const override { return true; }
    void OnAncestryChanged() override;
    bool ReadTB(TextBlock& block) override;
    bool WriteTB(TextBlock& block) override;

    GratingSet gratingSet;
    // The waveguides that the grating calculator shows
    KTString rwgName;
    KTString swgName;

protected:
    void OnPublish() override;
};

/// The profile that a text such as "set:2" names, looked for from the node outwards. Null when there is none.
GratingDef* FindGratingProfile(TextView reference, const ktProjectNode* start);
