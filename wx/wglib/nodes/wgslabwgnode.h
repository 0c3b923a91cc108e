#pragma once

#include "wx/wglib/guides/wgslabwg.h"
#include "wx/wglib/nodes/wgproject.h"

/// The node of a slab, which the slices of rectangular guides can share.
class wgSlabWGNode : public wgProjectNode {
    KT_DECLARE_CLASS(wgSlabWGNode)
public:
    wgSlabWGNode();
    ~wgSlabWGNode() override;

    /// Never null.
    wgSlabWG* GetSlab() const { return slab_.get(); }
    /// An empty name unsets the database. A failure is in `error` and changes nothing.
    void SetMaterbaseFile(const KTString& fileName);

    bool CanEnShow() const override { return true; }
    bool ReadTB(TextBlock& block) override;
    bool WriteTB(TextBlock& block) override;
    void Prepare() override;
    bool Copy() override;
    void OnPaste() override;
    void OnEvent(ktEvent& event, int datum) override;
    void SetParam(KTCommandElt& element, const char* value, const char* path) override;

    /// The database's file name as it was given; Prepare loads it.
    KTString matFile;

protected:
    void OnPublish() override;

private:
    wgSlabRef slab_;
};

/// The slab of the node at that path from `node`; null when there is none.
wgSlabWG* wgFindProjectSlab(TextView path, const ktProjectNode* node);
