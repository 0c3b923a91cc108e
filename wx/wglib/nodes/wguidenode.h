#pragma once

#include "wx/wglib/guides/wguide.h"
#include "wx/wglib/nodes/wgproject.h"

class KTCommandArgList;

/// The node of a waveguide with its modes.
class WGuideNode : public wgProject {
    KT_DECLARE_CLASS(WGuideNode)
public:
    /// Is offered every block first, and answers true for an old one that it has read.
    static inline bool (*legacyReaderFn)(WGuideNode& node, TextBlock& block) = nullptr;

    /// A node of the guide's kind that holds it; null for any other object. The guide must come from `new`.
    static std::unique_ptr<WGuideNode> CreateForGuide(ktNodeObject* guide);

    ~WGuideNode() override;

    /// Never null.
    WGuide* GetGuide() const { return guide_.get(); }
    /// An empty name unsets the database. A failure is in `error` and changes nothing.
    void SetMaterbaseFile(const KTString& fileName);

    bool CanEnShow() const override { return true; }
    bool CanEnSave() const override { return IsRootProject() && wgProject::CanEnSave(); }
    bool CanEnSaveAs() const override { return IsRootProject(); }
    bool CanEnClose() const override { return IsRootProject(); }

    bool ReadTB(TextBlock& block) override;
    bool WriteTB(TextBlock& block) override;
    void Prepare() override;
    bool Copy() override;
    void OnPaste() override;
    void OnEvent(ktEvent& event, int datum) override;
    void ExtractSFiles(FILE* sideFile) override;
    void StoreSFiles(FILE* sideFile) override;

    /// The database's file name as it was given; Prepare loads it.
    KTString matFile;

protected:
    WGuideNode(WGuide* guide, const char* blockType);
    void OnPublish() override;

private:
    std::unique_ptr<WGuideNode> GenerateRWGCommand(KTCommandArgList& call);

    wgRef<WGuide> guide_;
    TBlockSig signature_;
};

// A guide that is given must come from `new`.

class RWGuide;
class RWGuideNode : public WGuideNode {
    KT_DECLARE_CLASS(RWGuideNode)
public:
    explicit RWGuideNode(RWGuide* guide = nullptr);
    RWGuide* GetGuide() const;
    bool Copy() override;
};

class FWGuide;
class FWGuideNode : public WGuideNode {
    KT_DECLARE_CLASS(FWGuideNode)
public:
    /// A new fibre has a core and a cladding.
    explicit FWGuideNode(FWGuide* guide = nullptr);
    FWGuide* GetGuide() const;
};

class MWGuide;
class MWGuideNode : public WGuideNode {
    KT_DECLARE_CLASS(MWGuideNode)
public:
    explicit MWGuideNode(MWGuide* guide = nullptr);
    MWGuide* GetGuide() const;
};
