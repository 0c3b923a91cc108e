#pragma once

#include <memory>
#include <vector>

#include "editor/document/ktdevice.h"

class IntWGList;
class TDCalculator;
class TdtwLorentzModelDBase;
class VqAttachment;
class VqBBDevice;
class VqBBLibraryList;
class VqDeviceLabelsList;
class VqDeviceNode;
class VqElement;
class VqNameRegister;
class VqObject;
class VqSection;

/// A circuit: elements, and the links, wires, sources, drives and monitors that sit on them. Indices count from 1.
class VqDevice : public ktDevice {
    KT_DECLARE_CLASS(VqDevice)
public:
    VqDevice();
    ~VqDevice() override;

    // What belongs to the project node above it, and is not undone. Each is null, with an internal fault, outside a
    // circuit's node.

    TDCalculator* GetTDCalculator() const;
    TdtwLorentzModelDBase* GetLorentzModelDBase() const;
    IntWGList* GetIntWGList() const;
    /// Null, with nothing reported, when there is none.
    VqDeviceNode* GetCircuitNode() const;

    /// Fill the calculator's lists anew. They do nothing unless this very circuit is the document of its node.
    void UpdateSigList();
    void UpdateInstList();
    /// Sets the variable "lam0" [um] of all building blocks in it.
    virtual void SetLam0(double wavelength);

    // Objects

    /// Those of that class, in the order of the list.
    template <class T>
    std::vector<T*> GetAll() const {
        std::vector<T*> found;
        for (const auto& object : GetObjects())
            if (auto* each = dynamic_cast<T*>(object.get())) found.push_back(each);
        return found;
    }
    /// Null out of range, and for an object that is none.
    VqElement* GetElementAt(int i) const;
    /// -1 when it is absent.
    int GetObjectIndex(const ktAppObject* object) const;
    /// The first object, or contact of a section, of exactly that name; null for none.
    ktAppPlacedObject* FindObjectByName(const KTString& name) const;
    /// By its number in the engine.
    VqSection* FindSectionBySecIndex(int elementNumber) const;
    /// The circuit inside the building-block reference here that is the one, or a copy of the one, which holds `other`;
    /// null for none.
    VqBBDevice* FindBBRefDevice(const VqBBDevice& other) const;

    VqDeviceLabelsList& GetLabelsList() const { return *labels_; }
    VqBBLibraryList& GetBBLibraryList() const { return *libraries_; }

    const ktSubDeviceKind* GetSubDeviceKind() const override;
    bool IsSubDeviceReferenced(const ktDevice& circuit) const override;
    bool UsesObjectLayer(const ktObjectLayer& layer) const override;
    KTString GetChildPath(const ktAppObject& child) const override;
    bool CanPasteObject(const ktAppObject& object, KTString& reason) const override;
    void OnEvent(ktEvent& event, int datum) override;
    void CopyFrom(const ktAppObject& source, ktCopyMap& map) override;

    int GetVersionMinor() const override { return 10; }
    bool WriteContent(FBuff& out) override;
    bool ReadContent(TextBlock& in) override;

protected:
    void OnPublish() override;
    std::unique_ptr<ktObjectLayerList> NewObjectLayerList() override;
    /// False, with the reason in `error`, for the circuit of a building block.
    bool CheckTakesBlocks() const;

    // Pieces of the record, beside those of ktDevice

    bool WriteObjects(FBuff& out) { return WriteObjectList(out, GetObjects(), "Objects"); }
    bool ReadObjects(TextBlock& in);
    bool WriteCalculator(FBuff& out);
    bool ReadCalculator(TextBlock& in);
    bool WriteGainModels(FBuff& out);
    /// The block may be missing.
    bool ReadGainModels(TextBlock& in);
    const ktClassInfo* FindClassOfBlock(TextBlock& block) override;
    std::unique_ptr<ktAppObject> ObjectToKeep(std::unique_ptr<ktAppObject> read) override;

private:
    friend class VqObject;

    TDCalculator* GetOwnCalculator() const;
    /// Enters the object into `hosts_`, or takes it out.
    void SetIsHost(VqObject& object, bool isHost);
    void ListSignalsOf(const std::vector<VqObject*>& objects);
    void ListInstrumentsOf(const std::vector<VqObject*>& objects);
    VqDeviceNode* ExpectCircuitNode(const char* caller) const;
    bool ReadLibraries(TextBlock& in);

    template <class Attachment>
    void PublishAddAttachment(const char* command, const char* description);
    /// Gives the object its parent and its layer; false when that is no symbol layer.
    bool PrepareNew(VqObject& object, int layer);
    ktAppObject* AddElement(std::unique_ptr<VqElement> element, int layer, double z, double x);
    ktAppObject* AddAttachment(std::unique_ptr<VqAttachment> attachment, KTCommandArgList& call);
    ktAppObject* AddBBRefCommand(int layer, double z, double x, int block);

    std::unique_ptr<VqNameRegister> names_;
    std::vector<VqObject*> hosts_;  ///< the objects with signals or instruments, in the order of the list
    std::unique_ptr<VqBBLibraryList> libraries_;
    std::unique_ptr<VqDeviceLabelsList> labels_;
};
