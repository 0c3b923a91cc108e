/*
 * Holds a layout document together: its placed objects, constraints, layers, settings and the
 * sub-documents nested in it. A root document owns the layer lists, calculation parameters,
 * overlay flags and materials database, while a sub-document goes to its root for the layers, the
 * flags and the database. Changes are made inside a ktChange scope; OnWillChange lets the
 * constraint manager keep its state and OnChangeComplete makes it solve. Reading, copying and
 * clearing put that manager to rest first, because they pass through states in which objects and
 * constraints do not yet fit. Most indices count from 1.
 */
#include "editor/document/ktdevice.h"

#include <algorithm>

#include "common/commands/statement.h"
#include "common/files/ktpaths.h"
#include "common/geometry/rectangles.h"
#include "common/materials/materbase.h"
#include "common/parameters/ktnamespace.h"
#include "common/text/numbertext.h"
#include "editor/constraints/ktconstraintmanager.h"
#include "editor/constraints/ktconstraints.h"
#include "editor/layers/ktmasklayer.h"
#include "editor/objects/diffscript.h"
#include "editor/objects/ktclipboard.h"
#include "editor/objects/ktcopymap.h"
#include "editor/objects/ktdeviceowner.h"
#include "editor/objects/openbatches.h"
#include "editor/placed/ktdeviceref.h"
#include "editor/placed/kttext.h"
#include "ui/projects/ktprojnode.h"

KT_IMPLEMENT_CLASS_NO_FACTORY(ktDevice, ktAppObject)

namespace {

/// Whether the test holds for an object of the list, or one below it.
bool AnyPlaced(const ktAppObject& object, const auto& test) {
    // Tests the object itself before its children and goes down through all levels, stopping at
    // the first hit.
    if (const auto* placed = dynamic_cast<const ktAppPlacedObject*>(&object); placed && test(*placed)) return true;
    for (int i = 1; i <= object.GetNumChildren(); ++i)
        if (AnyPlaced(*object.GetChild(i), test)) return true;
    return false;
}

// Takes the object only if it is of the kind asked for; otherwise the caller's pointer is left as
// it was. InsertChild relies on this to try one kind after another.
template <class T>
std::unique_ptr<T> TakeIfKind(std::unique_ptr<ktAppObject>& object) {
    return dynamic_cast<T*>(object.get()) ? ktDowncast<T>(std::move(object)) : nullptr;
}

}  // namespace

// Life

ktDevice::ktDevice()
    : batches_(std::make_shared<ktOpenBatches>()), constraintManager_(std::make_unique<ktConstraintManager>(*this)) {
    AdoptMember(background2D_);
    AdoptMember(background3D_);
}

ktDevice::~ktDevice() {
    NotifyDeleting();
}

void ktDevice::NotifyDeleting() {
    // Makes a second call do nothing, so the destructor can call this even if the deletion was
    // announced earlier.
    if (std::exchange(deleting_, true)) return;
    ListenToNameSpace(false);
    // Raised while the contents are still there, so that listeners can look at them a last time.
    // The silence starts only afterwards, or it would cover this event too.
    GetEventNode().RaiseEvent(KTEVT_OBJDELETING, this);
    const Silence silence(*this);
    ClearContents();
}

void ktDevice::CreateDefaultContents() {
    // A sub-document has no layers or calculation parameters of its own, so these members stay
    // null in it.
    if (IsSubDevice()) return;
    if (HasPhysicalLayers()) {
        Adopt(*(physicalLayers_ = NewPhysicalLayerList()));
        // By name: these classes stand above this library.
        calculationParameters_ = {ktDowncast<ktAppObject>(ktCreateDynamicObject("ktFDTDParameters")),
                                  ktDowncast<ktAppObject>(ktCreateDynamicObject("ktFDParameters"))};
        for (const auto& parameters : calculationParameters_)
            if (parameters) Adopt(*parameters);
    }
    if (HasObjectLayers()) Adopt(*(objectLayers_ = NewObjectLayerList()));
}

std::unique_ptr<ktPhysicalLayerList> ktDevice::NewPhysicalLayerList() {
    auto list = std::make_unique<ktPhysicalLayerList>();
    list->AddLayer(std::make_unique<ktPhysicalLayer>());
    return list;
}

std::unique_ptr<ktObjectLayerList> ktDevice::NewObjectLayerList() {
    // A colour that the first physical layers do not have
    auto mask = std::make_unique<ktMaskLayer>();
    mask->SetColour(ktLayerList::GetDefaultColour(4));
    auto list = std::make_unique<ktObjectLayerList>();
    list->AddLayer(std::move(mask));
    return list;
}

void ktDevice::SetName(const KTString& name) {
    const ktChange change(*this);
    name_ = name;
}

// Its place

void ktDevice::SetParent(KTObject* parent) {
    const bool wasRoot = !IsSubDevice();
    ktAppObject::SetParent(parent);
    // True just when the role has changed: a former root (true) is now a sub-document (true), or a
    // former sub-document (false) is now a root (false).
    if (wasRoot == IsSubDevice()) {
        // The lists change, so the objects go to the layers of the same index in the new ones.
        const std::unique_ptr<ktObjectLayerList> ownLayers = std::move(objectLayers_);
        physicalLayers_.reset();
        calculationParameters_ = {};
        // Builds new lists for a document that has become a root, and returns at once for a
        // sub-document, which then uses those of its root.
        CreateDefaultContents();
        const int numLayers = GetObjectLayerList() ? GetObjectLayerList()->GetNumLayers() : 0;
        for (const auto& object : objects_) {
            const ktObjectLayer* layer = object->GetObjectLayer();
            const auto* list = layer ? dynamic_cast<const ktLayerList*>(layer->GetParent()) : nullptr;
            // With three layers in the new list, an object from layer 2 stays on 2 and one from
            // layer 5 goes to 3.
            if (list) object->SetObjectLayer(GetObjectLayer(std::min(list->GetLayerIndex(layer), numLayers)));
        }
    }
    // Done after each change of parent, even when the role stays the same, since a new parent can
    // bring another name space.
    ListenToNameSpace(true);
}

ktDevice& ktDevice::GetRootDevice() const {
    // A document whose direct parent is not a document counts as its own root, so the recursion
    // ends there.
    const auto* above = dynamic_cast<const ktDevice*>(GetParent());
    return above ? above->GetRootDevice() : const_cast<ktDevice&>(*this);
}

bool ktDevice::IsNodeDevice() const {
    const auto* owner = dynamic_cast<const ktDeviceOwner*>(GetProjectNode());
    // Being below a project node is not enough: the root must be the very document that the node
    // owns. A copy below the same node gives false.
    return owner && owner->GetDevice() == &GetRootDevice();
}

void ktDevice::ListenToNameSpace(bool on) {
    // The old source has to be removed before variables_ lets go of it.
    GetEventNode().RemoveSource(variables_.get());
    // Only a root listens. Sub-documents get the events from it through PassOn and would otherwise
    // handle each of them twice.
    ktNameSpace* scope = on && !IsSubDevice() ? GetNameSpace() : nullptr;
    variables_.reset(scope ? &scope->GetEventSource() : nullptr);
    GetEventNode().ListenTo(variables_.get(), KTEVT_NAME_SPACE_VARIABLE_WILL_CHANGE);
    GetEventNode().ListenTo(variables_.get(), KTEVT_NAME_SPACE_VARIABLE_CHANGED);
}

// The path is the one that scripts use to address the child: the second object of a document with
// the path d is d.objects[2]. The result is empty for anything that is not a direct child, or if
// the document itself has no path.
KTString ktDevice::GetChildPath(const ktAppObject& child) const {
    const KTString path = GetPath();
    if (path.Empty()) return "";
    if (const int i = ktIndexIn(objects_, &child)) return path + ".objects[" + numtoA(i) + "]";
    if (const int i = ktIndexIn(constraints_, &child)) return path + ".constraints[" + numtoA(i) + "]";
    if (const int i = ktIndexIn(subDevices_, &child))
        return path + "." + GetSubDeviceKind()->list + "[" + numtoA(i) + "]";
    if (&child == physicalLayers_.get()) return path + ".physicallayers";
    if (&child == objectLayers_.get()) return path + ".objectlayers";
    if (&child == calculationParameters_[0].get()) return path + ".fdtdparameters";
    if (&child == calculationParameters_[1].get()) return path + ".fdparameters";
    return "";
}

// Objects

int ktDevice::GetObjectIndex(const ktAppObject* object) const {
    const int index = ktIndexIn(objects_, object);
    // ktIndexIn gives 0 for an object that is not in the list; callers of this method get -1
    // instead.
    return index > 0 ? index : -1;
}

std::vector<ktAppPlacedObject*> ktDevice::GetInstruments() const {
    std::vector<ktAppPlacedObject*> instruments;
    for (const auto& object : objects_)
        if (object->IsKindOf("ktInstrument")) instruments.push_back(object.get());
    return instruments;
}

int ktDevice::GetNumSensors() const {
    return static_cast<int>(
        std::ranges::count_if(objects_, [](const auto& object) { return object->IsKindOf("ktSensor"); }));
}

ktAppPlacedObject* ktDevice::AddObject(std::unique_ptr<ktAppPlacedObject> object) {
    return InsertObjectAt(GetNumObjects() + 1, std::move(object));
}

// An index outside the list is brought to its nearest end: with three objects, 0 inserts at the
// front and 9 after the last.
ktAppPlacedObject* ktDevice::InsertObjectAt(int i, std::unique_ptr<ktAppPlacedObject> object) {
    const ktChange change(*this);
    ktAppPlacedObject& inserted =
        **objects_.insert(objects_.begin() + std::clamp(i - 1, 0, GetNumObjects()), std::move(object));
    Adopt(inserted);
    NotifyChildInserted(inserted);
    return &inserted;
}

void ktDevice::RemoveObject(ktAppPlacedObject& object) {
    const ktChange change(*this);
    // The constraints have to let go of the object, and the sensor pointer has to be cleared,
    // while the object is still in the list. Neither of them owns it.
    constraintManager_->Release(object);
    if (referenceSensor_ == &object) referenceSensor_ = nullptr;
    ktRemoveFrom(objects_, object);
}

void ktDevice::RemoveObjectAt(int i) {
    if (ktAppPlacedObject* object = ktElementAt(objects_, i)) RemoveObject(*object);
}

void ktDevice::ChangeOrder(int from, int to) {
    if (!HasPhysicalLayers() || !ktElementAt(objects_, from)) return;
    const ktChange change(*this);
    std::unique_ptr<ktAppPlacedObject> moved = std::move(objects_[from - 1]);
    objects_.erase(objects_.begin() + from - 1);
    // The target counts in the list without the moved object, which makes it the final position:
    // moving 1 to 3 in A B C D gives B C A D. The upper bound is therefore taken after the
    // erasure.
    objects_.insert(objects_.begin() + std::clamp(to - 1, 0, GetNumObjects()), std::move(moved));
    GetEventNode().RaiseEvent(KTEVT_MOVED_UP, this);  // in either direction: the views are drawn in this order
}

// Takes the object and empties the caller's pointer if the document has a place for it. Otherwise
// the caller keeps the object and gets false.
bool ktDevice::InsertChild(std::unique_ptr<ktAppObject>& object) {
    const ktSubDeviceKind* below = GetSubDeviceKind();
    // Has to come before the test for placed objects: a constraint is one as well and would end up
    // among the objects.
    if (object->IsKindOf(ktConstraint::getStaticClassInfo())) {
        if (HasConstraints()) AddConstraint(TakeIfKind<ktConstraint>(object));
    } else if (below && object->IsKindOf(below->documentClass)) {
        AddSubDevice(TakeIfKind<ktDevice>(object));
    } else if (auto placed = TakeIfKind<ktAppPlacedObject>(object)) {
        AddObject(std::move(placed));
    } else if (auto physical = physicalLayers_ ? TakeIfKind<ktPhysicalLayer>(object) : nullptr) {
        physicalLayers_->AddLayer(std::move(physical));
    } else if (auto layer = objectLayers_ ? TakeIfKind<ktObjectLayer>(object) : nullptr) {
        objectLayers_->AddLayer(std::move(layer));
    }
    return object == nullptr;
}

// Constraints go before the objects they hold, and each list is emptied from its end. The layer
// lists themselves remain, without layers, so whoever calls this must fill them again.
void ktDevice::ClearContents() {
    const ktConstraintManager::Rest rest(*constraintManager_);
    const ktChange change(*this);
    while (!constraints_.empty()) RemoveConstraint(static_cast<int>(constraints_.size()));
    while (!objects_.empty()) RemoveObject(*objects_.back());
    while (!subDevices_.empty()) ktRemoveFrom(subDevices_, *subDevices_.back());
    // The layers go last: the objects of the sub-documents lie on them too.
    if (objectLayers_) objectLayers_->RemoveAllLayers();
    if (physicalLayers_) physicalLayers_->RemoveAllLayers();
}

// Constraints

ktConstraint* ktDevice::AddConstraint(std::unique_ptr<ktConstraint> constraint) {
    if (!HasConstraints()) return nullptr;
    // Remembered because the list takes over the ownership below.
    ktConstraint* added = constraint.get();
    {
        // The inner scope ends the change before the return, so the constraints have been solved
        // by then.
        const ktChange change(*this);
        Adopt(*constraints_.emplace_back(std::move(constraint)));
        added->FollowObjects();
        NotifyChildInserted(*added);
    }
    // Ending the change may have removed the new constraint again. The pointer is therefore only
    // compared, and the caller gets null if the constraint is no longer last.
    return !constraints_.empty() && constraints_.back().get() == added ? added : nullptr;
}

void ktDevice::RemoveConstraint(int i) {
    ktConstraint* constraint = ktElementAt(constraints_, i);
    if (!constraint) return;
    const ktChange change(*this);
    // The manager must drop its knowledge of the constraint before the constraint leaves the list.
    constraintManager_->Forget(*constraint);
    ktRemoveFrom(constraints_, *constraint);
}

void ktDevice::WarnOfContradictions() const {
    constraintManager_->WarnOfContradictions();
    for (const auto& each : subDevices_) each->WarnOfContradictions();
}

// Pairs with OnChangeComplete: the state has to be kept before anything is altered, as it can no
// longer be had when the solving starts.
void ktDevice::OnWillChange() {
    constraintManager_->KeepState();
}

void ktDevice::OnChangeComplete() {
    constraintManager_->Solve();
    constraintManager_->WarnOfOverwritings();
}

// Layers

ktObjectLayer* ktDevice::GetObjectLayer(int i) const {
    return GetObjectLayerList() ? GetObjectLayerList()->GetLayer(i) : nullptr;
}

double ktDevice::GetTotalThickness() const {
    return GetPhysicalLayerList() ? GetPhysicalLayerList()->GetTotalThickness() : 0;
}

bool ktDevice::AcceptsObjectLayer(const ktAppPlacedObject& object, int i) const {
    const ktObjectLayer* layer = GetObjectLayer(i);
    // An index without a layer gives a null pointer, for which each of these casts is null, so the
    // answer is false.
    if (object.Is3D()) return dynamic_cast<const ktObject3DLayer*>(layer);
    // A mask layer takes any flat object. A symbol layer takes only one that already lies on a
    // symbol layer.
    return dynamic_cast<const ktMaskLayer*>(layer) || (dynamic_cast<const ktPICSymbolLayer*>(layer) &&
                                                       dynamic_cast<const ktPICSymbolLayer*>(object.GetObjectLayer()));
}

bool ktDevice::UsesObjectLayer(const ktObjectLayer& layer) const {
    const auto liesOnIt = [&](const ktAppPlacedObject& object) { return object.GetObjectLayer() == &layer; };
    // The sub-documents are searched too, because their objects lie on the layers of the root.
    return std::ranges::any_of(objects_, [&](const auto& object) { return AnyPlaced(*object, liesOnIt); }) ||
           std::ranges::any_of(subDevices_, [&](const auto& below) { return below->UsesObjectLayer(layer); });
}

bool ktDevice::UsesPhysicalLayer(const ktPhysicalLayer& layer) const {
    // A mask layer that refers to the physical layer counts as use even if no object lies on the
    // mask. The loop ends at the first index without a layer.
    for (int i = 1; const ktObjectLayer* each = GetObjectLayer(i); ++i)
        if (const auto* mask = dynamic_cast<const ktMaskLayer*>(each); mask && mask->UsesPhysicalLayer(layer))
            return true;
    const auto usesIt = [&](const ktAppPlacedObject& object) { return object.UsesPhysicalLayer(layer); };
    return std::ranges::any_of(objects_, [&](const auto& object) { return AnyPlaced(*object, usesIt); }) ||
           std::ranges::any_of(subDevices_, [&](const auto& below) { return below->UsesPhysicalLayer(layer); });
}

// Sub-documents

ktDevice* ktDevice::GetSubDevice(const ktClassInfo* documentClass, int i) const {
    const ktSubDeviceKind* kind = GetSubDeviceKind();
    // Gives null when the class asked for is not the kind of sub-document that this document
    // holds, even if the index is valid.
    return kind && documentClass && documentClass->IsKindOf(kind->documentClass) ? ktElementAt(subDevices_, i)
                                                                                 : nullptr;
}

int ktDevice::GetSubDeviceIndex(const ktAppObject* object) const {
    const int index = ktIndexIn(subDevices_, object);
    return index > 0 ? index : -1;
}

// Hashes the whole written record, so any difference that reaches the record shows. The standard
// promises equal hashes only within one run of the program, which makes the number unfit for
// storing.
std::size_t ktDevice::GetRevision() {
    FBuff record;
    WriteBlock(record);
    return std::hash<std::string_view>()(record.Text());
}

ktDevice* ktDevice::FindSubDevice(int serial, std::size_t revision) const {
    // What an undo pastes again was pasted before. Since then a waveguide in the record may have got another name.
    const bool isReplay = !IsNodeDevice();
    // A sub-document edited since it was copied keeps its serial but has another revision, and so
    // does not match in the node's own document. In a replay the serial decides alone and no
    // record is written.
    for (const auto& each : subDevices_)
        if (each->serial_ == serial && (isReplay || each->GetRevision() == revision)) return each.get();
    return nullptr;
}

ktDevice* ktDevice::FindSubDeviceBySerial(const ktDevice& document) const {
    for (const auto& each : subDevices_)
        if (each->serial_ == document.serial_) return each.get();
    return nullptr;
}

void ktDevice::InsertSubDevice(std::unique_ptr<ktDevice> document) {
    const ktChange change(*this);
    ktDevice& inserted = *subDevices_.emplace_back(std::move(document));
    Adopt(inserted);
    NotifyChildInserted(inserted);
}

void ktDevice::RemoveSubDevice(int i) {
    ktDevice* document = ktElementAt(subDevices_, i);
    // A sub-document that is still referenced stays, without a message, since the references would
    // otherwise point to a document that is gone.
    if (!document || IsSubDeviceReferenced(*document)) return;
    const ktChange change(*this);
    ktRemoveFrom(subDevices_, *document);
}

ktDevice* ktDevice::DuplicateSubDevice(int i) {
    const ktDevice* original = ktElementAt(subDevices_, i);
    if (!original) return nullptr;
    ktCopyMap map;
    std::unique_ptr<ktDevice> duplicate = ktCopyOf(*original, map, this);
    // CopyFrom hands on the serial of the original. Without new ones, here and at all levels
    // below, a search by serial could not tell the duplicate from the original.
    duplicate->TakeNewSerialNumbers();
    if (!original->name_.Empty()) duplicate->SetName("Copy of " + original->name_);
    return AddSubDevice(std::move(duplicate));
}

void ktDevice::TakeNewSerialNumbers() {
    serial_ = ktIdentity::Next();
    for (const auto& below : subDevices_) below->TakeNewSerialNumbers();
}

bool ktDevice::IsSubDeviceReferenced(const ktDevice& document) const {
    return std::ranges::any_of(objects_, [&](const auto& object) {
        const auto* reference = dynamic_cast<const ktDeviceRef*>(object.get());
        return reference && reference->GetSubDevice() == &document;
    });
}

// Extents and settings

void ktDevice::SetDimensions(const ktParameter<double>& zmin, const ktParameter<double>& zmax,
                             const ktParameter<double>& xmin, const ktParameter<double>& xmax) {
    // Returns from a nested call, such as one set off by the change below. The flag falls only
    // after the inner scope, so it also covers the end of the change.
    if (std::exchange(settingDimensions_, true)) return;
    const auto take = [this](auto& ownMin, auto& ownMax, const auto& min, const auto& max) {
        // A bound of the size ktUnchanged, with either sign, stands for the present one. With
        // extents 0 to 10, an unchanged minimum and a maximum of 5 give 0 to 5.
        const auto& low = std::abs(min.GetValue()) == ktUnchanged ? ownMin : min;
        const auto& high = std::abs(max.GetValue()) == ktUnchanged ? ownMax : max;
        // An empty or reversed range leaves both bounds as they were, and so does one that is not
        // a number. The two directions are judged apart, so a bad x range does not stop a good z
        // range.
        if (!(low.GetValue() < high.GetValue())) return;
        ownMin.CopyFrom(GetNameSpace(), low);
        ownMax.CopyFrom(GetNameSpace(), high);
    };
    {
        const ktChange change(*this);
        take(zmin_, zmax_, zmin, zmax);
        take(xmin_, xmax_, xmin, xmax);
    }
    settingDimensions_ = false;
}

ktPlanRect ktDevice::GetObjectsBoundingRect() const {
    // The rectangle is kept with the change count at which it was computed and serves until that
    // count moves.
    if (!objectsRect_ || objectsRect_->first != GetChangeCount()) {
        // Starting from the first object keeps the default rectangle out of the union, where it
        // could stretch the result beyond the objects.
        ktPlanRect rect = objects_.empty() ? ktPlanRect() : objects_.front()->GetPlacedBoundingRect();
        for (const auto& object : objects_) ktAccumulateRectBasic(rect, object->GetPlacedBoundingRect());
        objectsRect_ = {GetChangeCount(), rect};
    }
    return objectsRect_->second;
}

ktPlanRect ktDevice::GetObjectsBoundingRectAt(const KTPlacement& placement) const {
    return ktGetPlacedRect(GetObjectsBoundingRect(), placement);
}

void ktDevice::SetGridSettings(const ktGridSettings& grid) {
    // Written as a negation so that a spacing that is not a number is refused along with zero and
    // negative ones. The old settings then stay.
    if (!(grid.spacingz > 0 && grid.spacingx > 0)) return;
    const ktChange change(*this);
    grid_ = grid;
}

void ktDevice::SetSnapSettings(const ktSnapSettings& snap) {
    if (!(snap.spacingz > 0 && snap.spacingx > 0)) return;
    const ktChange change(*this);
    snap_ = snap;
}

void ktDevice::CopyGridSettingsFromParent() {
    // Goes through the setter, so the copy is checked and announced like any other change of the
    // grid.
    if (GetDevice()) SetGridSettings(GetDevice()->grid_);
}

void ktDevice::CopySnapSettingsFromParent() {
    if (GetDevice()) SetSnapSettings(GetDevice()->snap_);
}

void ktDevice::SetLayerVisible(ktOverlay overlay, bool visible) {
    // The flags of the root hold for the whole tree, so a call on a sub-document changes the root,
    // and the change has to be opened there.
    const ktChange change(GetRootDevice());
    GetRootDevice().visible_[static_cast<int>(overlay)] = visible;
}

void ktDevice::SetTemperature(double celsius) {
    // Unlike the overlay flags, this is not forwarded: a call on a sub-document has no effect.
    if (IsSubDevice()) return;
    const ktChange change(*this);
    temperature_ = celsius;
}

void ktDevice::SetGrowAll(bool growAll) {
    if (IsSubDevice()) return;
    const ktChange change(*this);
    growAll_ = growAll;
}

void ktDevice::SetReferenceSensor(ktAppPlacedObject* sensor) {
    if (IsSubDevice()) return;
    const ktChange change(*this);
    // The old and the new sensor each take part in the change, since the status of both is
    // altered. Either may be null, hence the optionals.
    std::optional<ktChange> ofOld, ofNew;
    if (referenceSensor_) ofOld.emplace(*referenceSensor_);
    if (sensor) ofNew.emplace(*sensor);
    referenceSensor_ = sensor;
}

// Materials

void ktDevice::DatabaseReleaser::operator()(Materbase* database) const {
    // The database counts its references, so the owning pointer gives up its own instead of
    // deleting the object.
    database->UnRef();
}

KTString ktDevice::GetProjectFolder() const {
    return sPathOnly(GetProjectFileName());
}

// Only notes the name. The database is opened when GetMaterialsDatabase next needs it, so a wrong
// name shows up there.
void ktDevice::SetMaterialsDatabase(const KTString& name) {
    if (IsSubDevice()) return;
    const ktChange change(*this);
    databaseName_ = name;
    database_.reset();
}

bool ktDevice::LoadMaterialsDatabase() {
    if (IsSubDevice()) return GetRootDevice().LoadMaterialsDatabase();
    // Lets a relative database name be resolved from the folder of the project while the file is
    // opened.
    const WorkingFolderScope inProjectFolder(GetProjectFolder());
    database_.reset(databaseName_.Empty() ? nullptr : OpenMaterbase(databaseName_));
    // Reads the shared error, so an error left over from before also counts as failure. An empty
    // name opens nothing and is a success.
    return !error;
}

Materbase* ktDevice::GetMaterialsDatabase() {
    if (IsSubDevice()) return GetRootDevice().GetMaterialsDatabase();
    // Sets the caller's error aside, so that it neither makes the loading look failed nor gets
    // lost. A failure in here is only printed.
    const ErrorSetAside pendingError;
    if (database_)
        database_->Refresh();
    else if (!LoadMaterialsDatabase())
        wlprintf("%s\n", error.chars(true));
    // A database that was opened but reports a fault is withheld, so callers have to be ready for
    // null.
    return database_ && database_->GetFault().Empty() ? database_.get() : nullptr;
}

// An object that fails does not keep the others from their files.
void ktDevice::PrepareForUse() {
    const WorkingFolderScope inProjectFolder(GetProjectFolder());
    // An error already pending on entry takes precedence. Otherwise, if the second and the fifth
    // part fail, the error of the second is what remains at the end.
    Error first = error;
    const auto prepare = [&](const auto& part) {
        error.reset();
        part->PrepareForUse();
        if (error && !first) first = error;
    };
    // Sub-documents are prepared before the objects, among which are the references to them.
    std::ranges::for_each(subDevices_, prepare);
    std::ranges::for_each(objects_, prepare);
    error = first;
}

// Variables

bool ktDevice::IsExpressionFree() const {
    return ktAppObject::IsExpressionFree() && zmin_.IsValue() && zmax_.IsValue() && xmin_.IsValue() && xmax_.IsValue();
}

void ktDevice::OnEvent(ktEvent& event, int datum) {
    if (event.id == KTEVT_NAME_SPACE_VARIABLE_WILL_CHANGE) {
        // The document's own handling comes first and the parts follow, before and after the
        // variable changes alike.
        ktAppObject::OnEvent(event, datum);
        PassOn(event);
    } else if (event.id == KTEVT_NAME_SPACE_VARIABLE_CHANGED) {
        // However many objects follow the variable, the document changes once, and its constraints are solved once.
        const int changesBefore = GetChangeCount();
        {
            // Must end before the comparison below, or the single notice for all the parts would
            // be silenced too.
            const Silence silence(*this);
            ktAppObject::OnEvent(event, datum);
            PassOn(event);
        }
        // If nothing here depends on the variable, the count has not moved and no change is
        // announced.
        if (GetChangeCount() != changesBefore) NotifyChanged();
    } else {
        return ktAppObject::OnEvent(event, datum);
    }
    // Only the two variable events get here. They are raised again so that listeners of the
    // document hear of them after its parts have been told.
    GetEventNode().RaiseEvent(event.id, event.data1, event.data2);
}

void ktDevice::PassOn(ktEvent& variableEvent) {
    const auto tell = [&](const auto& part) {
        // Parts that a document does not have, such as the layer lists of a sub-document, are null
        // and skipped. A sub-document passes the event on to its own parts in turn.
        if (part) part->OnEvent(variableEvent, 0);
    };
    std::ranges::for_each(calculationParameters_, tell);
    tell(physicalLayers_);
    tell(objectLayers_);
    std::ranges::for_each(constraints_, tell);
    std::ranges::for_each(objects_, tell);
    std::ranges::for_each(subDevices_, tell);
}

// Copies

void ktDevice::CopyFrom(const ktAppObject& object, ktCopyMap& map) {
    // Unchecked, so the caller must hand in a document.
    const auto& source = static_cast<const ktDevice&>(object);
    const ktConstraintManager::Rest rest(*constraintManager_);
    const ktChange change(*this);
    ktAppObject::CopyFrom(source, map);
    ClearContents();
    name_ = source.name_;
    for (const auto extent : {&ktDevice::zmin_, &ktDevice::zmax_, &ktDevice::xmin_, &ktDevice::xmax_})
        (this->*extent).CopyFrom(GetNameSpace(), source.*extent);
    grid_ = source.grid_;
    snap_ = source.snap_;
    mJoinReferenceCount = source.mJoinReferenceCount;
    // The layers have to be in the map before the objects are copied, so that each copy finds the
    // layer that replaces its old one.
    if (IsSubDevice())
        MapLayersToOwn(source, map);
    else
        CopyRootParts(source.GetRootDevice(), map);

    // The order follows the references: objects may refer to sub-documents, and constraints hold
    // objects.
    for (const auto& each : source.subDevices_) AddSubDevice(ktCopyOf(*each, map, this));
    for (const auto& each : source.objects_) AddObject(ktCopyOf(*each, map, this));
    for (const auto& each : source.constraints_) AddConstraint(ktCopyOf(*each, map, this));
    // Possible only once the objects are copied, since the map then knows the copy of the sensor.
    referenceSensor_ = map.Map(source.referenceSensor_);
    // The copy keeps the identity of its source, by which FindSubDevice recognises it.
    // DuplicateSubDevice has to replace it.
    serial_ = source.serial_;
}

// The source is the root above the copied document, so a sub-document copied out to stand alone
// brings the layers and settings it was using.
void ktDevice::CopyRootParts(const ktDevice& source, ktCopyMap& map) {
    visible_ = source.visible_;
    growAll_ = source.growAll_;
    temperature_ = source.temperature_;
    SetMaterialsDatabase(source.databaseName_);
    const auto copy = [&](const auto& own, const auto& other) {
        if (!own || !other) return;
        // The pair is entered before the contents are copied, so that anything inside that refers
        // back to the list can already be mapped.
        map.Add(*other, *own);
        own->CopyFrom(*other, map);
    };
    copy(physicalLayers_, source.physicalLayers_);
    copy(objectLayers_, source.objectLayers_);
    for (std::size_t i = 0; i < calculationParameters_.size(); ++i)
        copy(calculationParameters_[i], source.calculationParameters_[i]);
}

/// The layers of a sub-document are its root's: each of the source stands for the one of its index, or the last.
void ktDevice::MapLayersToOwn(const ktDevice& source, ktCopyMap& map) const {
    const auto enter = [&](const ktLayerList* own, const ktLayerList* other) {
        // With three layers here and five in the source, 1 to 3 map to their equals and 4 and 5 to
        // the third. If there are no layers here, nothing is entered.
        for (int i = 1; own && other && own->GetNumLayers() > 0 && i <= other->GetNumLayers(); ++i)
            map.Add(*other->GetLayer(i), *own->GetLayer(std::min(i, own->GetNumLayers())));
    };
    enter(GetPhysicalLayerList(), source.GetPhysicalLayerList());
    enter(GetObjectLayerList(), source.GetObjectLayerList());
}

KTString ktDevice::GetDiffScript(ktAppObject& edited, const ktCopyMap& map) {
    const auto& wanted = static_cast<const ktDevice&>(edited).constraints_;
    // The changes of the constraints follow those that the base class finds and use the present
    // indices, so they must run before any removal.
    KTString script = ktAppObject::GetDiffScript(edited, map);
    KTString removals = "";
    for (int i = 1; ktConstraint* constraint = ktElementAt(constraints_, i); ++i) {
        // The copy of a removed constraint is gone: its address may only be compared.
        if (ktConstraint* copy = ktElementAt(wanted, ktIndexIn(wanted, map.Map<ktAppObject>(constraint))))
            script += constraint->GetChangeScript(*copy, map);
        else
            removals.Prepend(ktScriptLine(Call(GetPath(), "removeconstraint", i)));
    }
    return script + removals;
}

// Clipboard

bool ktDevice::CanPasteObject(const ktAppObject& object, KTString& reason) const {
    if (const auto* text = dynamic_cast<const ktText*>(&object)) {
        const ktObjectLayer* layer = GetObjectLayer(text->GetObjectLayerIndex());
        // The reason is filled in before the outcome is known, so it has a meaning only when the
        // result is false.
        reason = layer ? "the relevant object layer is not a mask layer"
                       : "the relevant mask layer does not exist in this device";
        return dynamic_cast<const ktMaskLayer*>(layer);
    }
    reason = "it is not the right kind of object";
    if (object.IsKindOf(ktConstraint::getStaticClassInfo())) return HasConstraints();
    return object.IsKindOf("ktInstrument") && HasInstruments() && !IsSubDevice();
}

void ktDevice::PasteFromClipboard(const ktPlanPoint& offset) {
    const std::shared_ptr<ktClipboardContent> content = ktGetClipboard().GetContent();
    if (!content || content->GetObjects().empty()) return error.set("there is nothing to paste\n");
    // All objects are tested before anything changes, so a single unfit one stops the paste and
    // leaves the document untouched.
    for (const auto& object : content->GetObjects())
        if (KTString reason; !CanPasteObject(*object, reason)) return error.set("%s\n", reason.Chars());

    const ktChange change(*this);
    // One map serves all the copies, so that those which refer to each other can be linked to the
    // copies instead of the originals.
    ktCopyMap map;
    Objects copies;
    for (const auto& object : content->GetObjects())
        if (auto copy = ktDowncast<ktAppPlacedObject>(object->Copy(map, this))) copies.push_back(std::move(copy));
    // Inserting starts only when all copies exist; each is moved by the offset before it enters
    // the document.
    for (auto& copy : copies) {
        copy->Displace(offset);
        InsertPastedObject(std::move(copy));
    }
}

ktAppObject* ktDevice::InsertPastedObject(std::unique_ptr<ktAppPlacedObject> object) {
    object->SetParent(this);
    object->OnPaste(*this);
    if (auto* constraint = dynamic_cast<ktConstraint*>(object.get())) {
        // A constraint is kept only if all the objects it holds are already in this document.
        // Otherwise it is dropped and the result is null, so objects have to be inserted before
        // their constraints.
        const auto isHere = [this](const ktAppPlacedObject* held) { return GetObjectIndex(held) > 0; };
        return std::ranges::all_of(constraint->GetObjects(), isHere)
                   ? AddConstraint(ktDowncast<ktConstraint>(std::move(object)))
                   : nullptr;
    }
    // An object that comes without a layer gets the first one if that is a symbol layer.
    if (!object->GetObjectLayer() && dynamic_cast<ktPICSymbolLayer*>(GetObjectLayer(1)))
        object->SetObjectLayer(GetObjectLayer(1));
    // Switches the overlay on, so that a pasted instrument does not arrive unseen.
    if (object->IsKindOf("ktInstrument")) SetLayerVisible(ktOverlay::kInstrument, true);
    return AddObject(std::move(object));
}
