#pragma once

#include <memory>
#include <vector>

#include "circuit/passives/vqsection.h"
#include "common/containers/list.h"
#include "common/records/blocktypes.h"
#include "ui/projects/nodelink.h"
#include "wx/tdtw/instruments/instrumentlist.h"
#include "wx/tdtw/models/couplingparms.h"
#include "wx/tdtw/models/sectionkind.h"

class EAModelA;
class WGuide;
class WGuideNode;
struct VqActiveRegion;

/// A straight passive guide, and the base of every section with a cross-section. That is given by a waveguide node of
/// the project, or by effective values.
class VqWGSection : public VqSection, public VqEffectiveValues {
    KT_DECLARE_CLASS(VqWGSection)

public:
    /// The codes of `wgdef`. Every other one means the second.
    enum CrossSection : int { kByWaveguide = 0, kByEffectiveValues = 1 };

    VqWGSection() : VqWGSection(1, 1) {}
    ~VqWGSection() override;

    const char* GetTypeName() const override { return "passive waveguide section"; }
    virtual SectionKind GetSectionKind() const { return kPassiveSection; }
    bool IsDefinedByWaveguide() const { return wgdef == kByWaveguide; }
    int GetNumModes() const override { return GetNumTEModes() + GetNumTMModes(); }
    int GetNumTEModes() const override;
    int GetNumTMModes() const override;

    /// From the circuit's node.
    const KTString& GetWGRefName() const { return wgnodepath; }
    void SetWGNodePath(ktProjectNode& node);
    /// Null when there is none. Inside a building block it is a copy for the values of the block's variables.
    WGuide* FindWaveguide() const { return FindWaveguideAt(wgnodepath); }
    /// The same, but a taper gives that of its left end.
    virtual WGuide* FindLhsWaveguide() const { return FindWaveguide(); }
    /// The node from which its waveguides and their grating sets are looked up; inside a building block it lies in the
    /// library. May be null.
    ktProjectNode* GetLookupNode() const;
    // Its paths follow the nodes that they lead to. The circuit's node calls these.

    /// Before a node is renamed or deleted.
    void FindNamedNodes() { FindNamedNodes(GetLookupNode()); }
    /// After one was renamed or pasted, or when this is an older copy.
    void RenewNodePaths();
    /// Empties the paths to waveguides that are deleted, or a later one of that name would take their place.
    void ForgetNode(const ktProjectNode& deleted);

    /// Has the section raise KTEVT_CHANGED when a waveguide that a run uses for it is deleted.
    void WatchWaveguide(WGuide& guide);

    /// Whether it has couplings, or its waveguide names a grating profile.
    virtual bool HasGrating() const;
    /// "Z", which the functions of its couplings read. Its name space is the one for those functions.
    ktNamedVariable& GetZVariable();
    /// Null for a section without one.
    virtual EAModelA* GetEAModel() { return nullptr; }
    const EAModelA* GetEAModel() const { return const_cast<VqWGSection*>(this)->GetEAModel(); }
    /// Passes over the modes of the cross-section that it does not use.
    bool CheckFormulas() override;

    /// A passive section of an old file may have contacts. They go, and what sits on them too, with a warning.
    void DropUnusedContacts();

    void SetParent(KTObject* parent) override;
    void OnEvent(ktEvent& event, int datum) override;
    void CollectRunMembers(VqRunMembers& members) override;
    void CopyFrom(const ktAppObject& source, ktCopyMap& map) override;
    int GetVersionMinor() const override { return 6; }
    bool WriteContent(FBuff& out) override;
    bool ReadContent(TextBlock& in) override;

private:
    std::unique_ptr<ktNameSpace> gratingScope_;  // made at its first use; it must outlive the couplings

public:
    int wgdef = kByEffectiveValues;
    ktParameter<double> length = 10.0;  ///< um
    ktParameter<double> tsub = 25.0;    ///< of the substrate, degrees Celsius
    // The modes that it takes from a waveguide
    ktParameter<int> nummodeste = 1;
    ktParameter<int> nummodestm = 0;
    KTString wgnodepath = "";
    ktParameter<double> gratphaseshift;  ///< degrees
    /// The user's, which are saved, or those that the last run has computed.
    List<CouplingParms> couplingParms;
    InstrumentList instrumentlist;

protected:
    VqWGSection(int numLhsPorts, int numRhsPorts);

    KTString GetNamePrefix() const override { return "WGSection"; }
    void OnPublish() override;
    /// A help text: the text, " of the " and the type's name.
    KTString OfThis(const char* text) const;
    void PublishModesAndLength();
    void PublishWGRef();
    void PublishRivexOptions();
    void PublishGrating();
    /// The contacts and the instruments.
    void PublishElectrodes();
    void PublishActiveRegion(VqActiveRegion& region);
    /// Publishes a sub-model, whose changes by statements become changes of the section.
    void PublishModel(const char* name, auto& model, const char* description) {
        model.SetNameSpace(GetNameSpace());
        if constexpr (requires { model.onChange; }) model.onChange = [this] { const ktChange change(*this); };
        PublishVar(name, model, description);
    }

    /// Where it names waveguide nodes.
    virtual std::vector<KTString*> GetNodePaths() { return {&wgnodepath}; }
    void FindNamedNodes(ktProjectNode* start);
    WGuide* FindWaveguideAt(const KTString& path, bool rectangularOnly = false) const;
    /// Stores the node's path. `operation` names the caller in the fault that a section without a circuit reports.
    void StorePathOf(ktProjectNode& node, KTString& path, const char* operation);
    /// The node whose path is on the clipboard; null, with an error, unless it is of that class.
    static ktProjectNode* GetNodeFromClipboard(const ktClassInfo& kind);
    /// A new node with a copy of the guide; null for null.
    static std::unique_ptr<WGuideNode> NewNodeWithCopyOf(const WGuide* guide);

    // Pieces of records. The readers report what is wrong.
    bool ReadLine(TextBlock& in, const auto& line, auto& object, const char* subject) {
        return line.Read(in, object, GetNameSpace()) || RefuseLastLine(in, subject);
    }
    bool WriteCouplings(FBuff& out) const;
    /// All blocks that come next, of which it passes over those of other types.
    bool ReadCouplings(TextBlock& in);
    /// Appends it, unless it is of another type.
    bool ReadCoupling(TextBlock& block);
    bool WriteInstruments(FBuff& out) const;
    bool ReadInstruments(TextBlock& in);
    /// Its line, the instruments, the contacts, and its two models.
    bool WriteActiveRegion(FBuff& out, const VqActiveRegion& region);
    bool ReadActiveRegion(TextBlock& in, VqActiveRegion& region);
    /// Reads the next block into the model, unless it is of another type. The names are for the two messages.
    template <class Model>
    bool ReadModel(TextBlock& in, Model& model, const char* blockName, const char* modelName) {
        TextBlock block;
        if (!block.LoadBlock(in)) return RefuseMissingBlock(blockName);
        return ReadIfOfType(block, model, modelName);
    }
    template <class Model>
    bool ReadIfOfType(TextBlock& block, Model& model, const char* modelName) {
        model.SetNameSpace(GetNameSpace());
        if (!block.IsType(Model::kBlockType)) return ktCheckBlockType(block, getClassName());
        return model.ReadTB(block) || RefuseModel(modelName);
    }

private:
    ktNameSpace* GetGratingScope();
    void PrepareForStatements(CouplingParms& coupling);
    CouplingParms* InsertCouplingCommand(int position);
    void EraseCouplingCommand(int position);
    static bool RefuseMissingBlock(const char* blockName);
    bool RefuseModel(const char* modelName) const;

    struct NamedNode {
        NamedNode() = default;
        NamedNode(ktProjectNode& node, const ktProjectNode* start);
        /// Nodes of other projects also go when these are closed, and come back.
        bool WasDeleted() const { return isOfOwnProject && link.WasSet() && !link.get(); }

        ktNodeLink link;
        bool isOfOwnProject = false;
    };

    std::vector<NamedNode> namedNodes_;  // in the order of GetNodePaths
    ktNodeLink pathsStart_;              // the GetLookupNode for which they were found
};
