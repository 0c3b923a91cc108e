#pragma once

#include <array>
#include <functional>
#include <memory>
#include <optional>
#include <vector>

#include "common/objects/weakeventsource.h"
#include "editor/layers/ktlayerlist.h"
#include "editor/layers/ktmaterialspec.h"
#include "editor/placed/ktappplacedobject.h"

class Materbase;
class ktConstraint;
class ktConstraintManager;
class ktOpenBatches;

struct ktGridSettings {
    bool shown = true;
    bool linesshown = false;
    bool linesminorshown = false;
    double spacingz = 1;
    double spacingx = 1;
};

struct ktSnapSettings {
    bool enabled = false;
    double spacingz = 0.1;
    double spacingx = 0.1;
};

/// What an editor draws besides the object layers, in the order of the record.
enum class ktOverlay { kComputational, kInstrument, kConstraint, kSection, kStructure, kField, kCarrier };
inline constexpr int ktNumOverlays = 7;

/// Of which class a kind of document has sub-documents, and what records and statements call them.
struct ktSubDeviceKind {
    const ktClassInfo* documentClass;
    const char* recordTitle;
    const char* list;
    const char* addCommand;
    const char* removeCommand;
    const char* duplicateCommand;
};

/// The document that an editor shows: extents, settings, layers, placed objects and constraints. Indices count from 1.
///
/// A document whose parent is a document is a sub-document: for layers, materials, backgrounds, temperature and what is
/// visible it answers as its root does. A derived class calls CreateDefaultContents in its constructor, and
/// NotifyDeleting first in its destructor.
class ktDevice : public ktAppObject {
    KT_DECLARE_CLASS(ktDevice)
public:
    using Objects = std::vector<std::unique_ptr<ktAppPlacedObject>>;
    using ObjectList = std::vector<std::unique_ptr<ktAppObject>>;
    /// Of the block of a structure document.
    static constexpr int kFormatMinor = 13;

    ktDevice();
    ~ktDevice() override;

    const char* GetTypeName() const override { return "device"; }
    KTString GetName() const override { return name_; }
    void SetName(const KTString& name);
    /// Copies keep it.
    int GetSerialNumber() const { return serial_; }
    /// A hash of its record: another one when the document has been edited, the same when that is undone.
    std::size_t GetRevision();

    virtual bool HasPhysicalLayers() const { return false; }
    virtual bool HasObjectLayers() const { return true; }
    virtual bool HasInstruments() const { return false; }
    virtual bool HasConstraints() const { return false; }
    virtual bool HasStoredResults() const { return false; }
    virtual double GetBlochFrequency() const { return 0; }

    // Its place

    void SetParent(KTObject* parent) override;
    bool IsSubDevice() const { return dynamic_cast<const ktDevice*>(GetParent()) != nullptr; }
    ktDevice& GetRootDevice() const;
    /// Whether its root is the document of its project node. A copy is not, and changes nothing outside itself.
    bool IsNodeDevice() const;
    /// A root document follows the variables of its present name space, or no longer.
    void ListenToNameSpace(bool on);
    KTString GetChildPath(const ktAppObject& child) const override;
    /// Those of its root, and of all that lies below that.
    const std::shared_ptr<ktOpenBatches>& GetOpenBatches() const { return GetRootDevice().batches_; }

    // Objects

    const Objects& GetObjects() const { return objects_; }
    int GetNumObjects() const { return static_cast<int>(objects_.size()); }
    virtual ktAppPlacedObject* GetObjectAt(int i) const { return ktElementAt(objects_, i); }
    /// -1 when it is absent.
    int GetObjectIndex(const ktAppObject* object) const;
    std::vector<ktAppPlacedObject*> GetInstruments() const;
    int GetNumSensors() const;
    ktAppPlacedObject* AddObject(std::unique_ptr<ktAppPlacedObject> object);
    ktAppPlacedObject* InsertObjectAt(int i, std::unique_ptr<ktAppPlacedObject> object);
    /// Its constraints go with it.
    void RemoveObject(ktAppPlacedObject& object);
    void RemoveObjectAt(int i);
    /// Only with physical layers: the records of a circuit name earlier objects.
    void ChangeOrder(int from, int to);
    /// Puts a layer, a constraint, a placed object or a sub-document into its list. False leaves anything else with the
    /// caller.
    bool InsertChild(std::unique_ptr<ktAppObject>& object);
    /// Removes constraints, objects, sub-documents and layers.
    void ClearContents();

    // Constraints

    const std::vector<std::unique_ptr<ktConstraint>>& GetConstraints() const { return constraints_; }
    /// Null without support for constraints, and when the solver has refused this one.
    ktConstraint* AddConstraint(std::unique_ptr<ktConstraint> constraint);
    void RemoveConstraint(int i);
    ktConstraintManager& GetConstraintManager() { return *constraintManager_; }
    /// Names the constraints that are left out, here and in the sub-documents. For a document that has just been
    /// opened.
    void WarnOfContradictions() const;

    // Layers. A list is null where the document has none of that kind.

    ktPhysicalLayerList* GetPhysicalLayerList() const { return GetRootDevice().physicalLayers_.get(); }
    ktObjectLayerList* GetObjectLayerList() const { return GetRootDevice().objectLayers_.get(); }
    /// Null out of range.
    ktObjectLayer* GetObjectLayer(int i) const;
    double GetTotalThickness() const;
    bool AcceptsObjectLayer(const ktAppPlacedObject& object, int i) const;
    /// In this document or one below it.
    virtual bool UsesObjectLayer(const ktObjectLayer& layer) const;
    virtual bool UsesPhysicalLayer(const ktPhysicalLayer& layer) const;

    // Sub-documents, which references place

    /// Null for a document that can have none.
    virtual const ktSubDeviceKind* GetSubDeviceKind() const { return nullptr; }
    const std::vector<std::unique_ptr<ktDevice>>& GetSubDevices() const { return subDevices_; }
    bool HasSubDevices() const { return !subDevices_.empty(); }
    /// Null behind the last, and when they are not of that class.
    ktDevice* GetSubDevice(const ktClassInfo* documentClass, int i) const;
    /// -1 when it is absent.
    int GetSubDeviceIndex(const ktAppObject* object) const;
    /// Null when there is none; so is the next.
    ktDevice* FindSubDevice(int serial, std::size_t revision) const;
    ktDevice* FindSubDeviceBySerial(const ktDevice& document) const;
    template <class Document>
    Document* AddSubDevice(std::unique_ptr<Document> document) {
        Document* added = document.get();
        InsertSubDevice(std::move(document));
        return added;
    }
    /// Leaves one that a reference places.
    void RemoveSubDevice(int i);
    /// Null out of range.
    ktDevice* DuplicateSubDevice(int i);
    virtual bool IsSubDeviceReferenced(const ktDevice& document) const;

    // Extents and settings

    /// Each pair is taken only when its minimum lies below its maximum.
    void SetDimensions(const ktParameter<double>& zmin, const ktParameter<double>& zmax,
                       const ktParameter<double>& xmin, const ktParameter<double>& xmax);
    /// zmin, zmax, xmin and xmax, with their expressions.
    std::array<const ktParameter<double>*, 4> GetDimensions() const { return {&zmin_, &zmax_, &xmin_, &xmax_}; }
    ktPlanRect GetDeviceRect() const { return {zmin_, xmax_, zmax_, xmin_}; }
    double GetExtentZ() const { return zmax_.GetValue() - zmin_.GetValue(); }
    double GetExtentX() const { return xmax_.GetValue() - xmin_.GetValue(); }
    /// All 0 without objects.
    ktPlanRect GetObjectsBoundingRect() const;
    ktPlanRect GetObjectsBoundingRectAt(const KTPlacement& placement) const;

    const ktGridSettings& GetGridSettings() const { return grid_; }
    const ktSnapSettings& GetSnapSettings() const { return snap_; }
    /// Settings with a spacing that is not positive are ignored.
    void SetGridSettings(const ktGridSettings& grid);
    void SetSnapSettings(const ktSnapSettings& snap);
    void CopyGridSettingsFromParent();
    void CopySnapSettingsFromParent();

    bool IsLayerVisible(ktOverlay overlay) const { return GetRootDevice().visible_[static_cast<int>(overlay)]; }
    void SetLayerVisible(ktOverlay overlay, bool visible);

    /// The setters of these do nothing in a sub-document.
    double GetTemperature() const { return GetRootDevice().temperature_; }
    void SetTemperature(double celsius);
    bool GetGrowAll() const { return GetRootDevice().growAll_; }
    void SetGrowAll(bool growAll);
    ktAppPlacedObject* GetReferenceSensor() const { return GetRootDevice().referenceSensor_; }
    void SetReferenceSensor(ktAppPlacedObject* sensor);
    ktMaterialSpec& GetBackground2DSpec() { return GetRootDevice().background2D_; }
    ktMaterialSpec& GetBackground3DSpec() { return GetRootDevice().background3D_; }
    /// Null in a document without physical layers.
    ktAppObject* GetFDTDParameters() const { return GetRootDevice().calculationParameters_[0].get(); }
    ktAppObject* GetFDParameters() const { return GetRootDevice().calculationParameters_[1].get(); }

    /// A relative name counts from the folder of the project file.
    const KTString& GetMaterialsDatabaseName() const { return GetRootDevice().databaseName_; }
    void SetMaterialsDatabase(const KTString& name);
    /// A failure is in `error`.
    bool LoadMaterialsDatabase();
    /// As its file is now; null when that cannot be read, or without a name.
    Materbase* GetMaterialsDatabase();

    // Clipboard

    /// `reason` says why not.
    virtual bool CanPasteObject(const ktAppObject& object, KTString& reason) const;
    /// Pastes all objects or none.
    virtual void PasteFromClipboard(const ktPlanPoint& offset);
    virtual ktAppObject* InsertPastedObject(std::unique_ptr<ktAppPlacedObject> object);

    void PrepareForUse() override;
    bool IsExpressionFree() const override;
    void OnEvent(ktEvent& event, int datum) override;
    void CopyFrom(const ktAppObject& source, ktCopyMap& map) override;
    KTString GetDiffScript(ktAppObject& edited, const ktCopyMap& map) override;

    int mJoinReferenceCount = 0;

protected:
    void CreateDefaultContents();
    /// Raises KTEVT_OBJDELETING and empties the document, once.
    void NotifyDeleting();
    /// Each with the one layer that a new document has.
    virtual std::unique_ptr<ktPhysicalLayerList> NewPhysicalLayerList();
    virtual std::unique_ptr<ktObjectLayerList> NewObjectLayerList();

    // Records

    /// The content of a structure document's block. A circuit puts its own together from the pieces below.
    bool WriteDeviceContent(FBuff& out);
    bool ReadDeviceContent(TextBlock& in, int formatMinor);
    bool WriteExtents(FBuff& out) const;
    bool ReadExtents(TextBlock& in);
    bool WriteGridAndSnap(FBuff& out) const;
    bool ReadGridAndSnap(TextBlock& in);
    /// A sub-document writes and reads none.
    bool WriteLayers(FBuff& out);
    bool ReadLayers(TextBlock& in);
    bool WriteSubDevices(FBuff& out);
    bool ReadSubDevices(TextBlock& in);
    template <class T>
    static bool WriteObjectList(FBuff& out, const std::vector<std::unique_ptr<T>>& list, const char* title) {
        return WriteListBlock(out, title, [&](FBuff& block) {
            return std::ranges::all_of(list, [&](const auto& object) { return object->WriteBlock(block); });
        });
    }
    /// Reads the next block. Objects that InsertChild does not take are appended to `others`.
    bool ReadObjectList(TextBlock& in, ObjectList& others, const char* title);
    virtual bool ReadAppObjectList(TextBlock& in, ObjectList& others, const char* title) {
        return ReadObjectList(in, others, title);
    }
    /// Two steps of ReadObjectList: the class for a block, whose type it may change (null, after a message, fails the
    /// reading), and the object to keep for one that was read (null fails it too).
    virtual const ktClassInfo* FindClassOfBlock(TextBlock& block);
    virtual std::unique_ptr<ktAppObject> ObjectToKeep(std::unique_ptr<ktAppObject> read) { return read; }
    /// Puts the modern form in the place of each object that has one.
    virtual bool ConvertObsoleteObjects();
    /// What follows in the block belongs to the project node.
    bool ReadChildren(TextBlock&) override { return true; }

    void OnPublish() override;
    void OnWillChange() override;
    void OnChangeComplete() override;

private:
    struct Lines;
    struct DatabaseReleaser {
        void operator()(Materbase* database) const;
    };

    static bool WriteListBlock(FBuff& out, const char* title, const std::function<bool(FBuff&)>& writeObjects);
    bool ReadListedObject(TextBlock& block, ObjectList& others);
    bool ReadRootSettings(TextBlock& in, int formatMinor, int& referenceSensorIndex);
    bool ReadCalculationParameters(TextBlock& in);
    void CopyRootParts(const ktDevice& source, ktCopyMap& map);
    void MapLayersToOwn(const ktDevice& source, ktCopyMap& map) const;
    void InsertSubDevice(std::unique_ptr<ktDevice> document);
    /// For a copy that is to live beside its original; reaches its sub-documents too.
    void TakeNewSerialNumbers();
    void PassOn(ktEvent& variableEvent);
    KTString GetProjectFolder() const;

    void PublishVisibility();
    void PublishStructureMembers();
    void PublishConstraintCommands();
    void PublishSubDevices(const ktSubDeviceKind& kind);
    void SetDimensionsCommand(const KTString& zmin, const KTString& zmax, const KTString& xmin, const KTString& xmax);
    void CropCommand();
    void CopyObjectsCommand(KTCommandArgList& call);
    void PasteCommand(KTCommandArgList& call);
    ktAppObject* InsertObjectByClassCommand(const KTString& className);
    ktAppObject* AddTextCommand(int layer, double z, double x, double angle, const KTString& text, double height,
                                double aspectRatio, double lineWidth, int font);
    ktAppObject* AddStackingConstraintCommand(KTCommandArgList& call);

    KTString name_ = "unnamed";
    int serial_ = ktIdentity::Next();
    ktParameter<double> zmin_ = -1.0, zmax_ = 1.0, xmin_ = -1.0, xmax_ = 1.0;
    ktGridSettings grid_;
    ktSnapSettings snap_;

    // Only those of a root document count.
    std::shared_ptr<ktOpenBatches> batches_;
    std::unique_ptr<ktPhysicalLayerList> physicalLayers_;
    std::unique_ptr<ktObjectLayerList> objectLayers_;
    std::array<std::unique_ptr<ktAppObject>, 2> calculationParameters_;
    std::array<bool, ktNumOverlays> visible_{true, true, true, true, false, false, true};
    bool growAll_ = true;
    ktMaterialSpec background2D_{"background2d"};
    ktMaterialSpec background3D_{"background3d"};
    double temperature_ = 25;
    KTString databaseName_ = "";
    std::unique_ptr<Materbase, DatabaseReleaser> database_;
    ktAppPlacedObject* referenceSensor_ = nullptr;
    KTObject padeTransform_;

    Objects objects_;
    std::vector<std::unique_ptr<ktDevice>> subDevices_;
    std::vector<std::unique_ptr<ktConstraint>> constraints_;
    std::unique_ptr<ktConstraintManager> constraintManager_;

    ktWeakEventSource variables_;
    bool settingDimensions_ = false;
    bool deleting_ = false;
    mutable std::optional<std::pair<int, ktPlanRect>> objectsRect_;  ///< with the change count that it holds for
};
