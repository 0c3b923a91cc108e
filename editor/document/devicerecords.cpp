// How a layout document is written and read.

#include "common/records/blocktypes.h"
#include "common/records/recordline.h"
#include "editor/constraints/ktconstraintmanager.h"
#include "editor/constraints/ktconstraints.h"
#include "editor/document/ktdevice.h"

namespace {

// WriteListBlock starts each list with this signature and ReadObjectList refuses a block that does
// not match it, so both sides have to go on sharing it.
constexpr TBlockSig kListSignature{"ktObjectList", 1, 0};

/// The first format that has each of these.
enum Format : int {
    // These numbers are compared with the minor format of the block being read. They describe
    // documents that are already saved, so renumbering one would make the reader expect lines that
    // are not there, or miss lines that are.
    kSubDevices = 1,
    kExtents = 4,
    kDatabase = 9,
    kTemperature = 11,
    kVisibility = 12,
    kBackgrounds = 13
};

// Holds what documents below kExtents have in place of the extents: two lengths without a
// position.
struct OldSize {
    ktParameter<double> z, x;
};

// Gives entry i of an array the form of an accessor, so that a record line can list array entries
// the way it lists member pointers.
template <std::size_t i>
constexpr auto kElement = [](auto& array) -> auto& {
    return array[i];
};

constexpr ktRecordLine kOldSize("sizez sizex", &OldSize::z, &OldSize::x);
constexpr ktRecordLine kGrid("grid... shown linesshown linesminorshown spacingz spacingx", &ktGridSettings::shown,
                             &ktGridSettings::linesshown, &ktGridSettings::linesminorshown, &ktGridSettings::spacingz,
                             &ktGridSettings::spacingx);
constexpr ktRecordLine kSnap("snap... enabled spacingz spacingx", &ktSnapSettings::enabled, &ktSnapSettings::spacingz,
                             &ktSnapSettings::spacingx);
// The words stand for entries 0 to 6 of visible_, which SetLayerVisible indexes by the value of
// ktOverlay. Renumbering the overlays would hand the flags of saved documents to the wrong ones.
constexpr ktRecordLine kVisible("visible... computational instrument constraint section structure field carrier",
                                kElement<0>, kElement<1>, kElement<2>, kElement<3>, kElement<4>, kElement<5>,
                                kElement<6>);
constexpr ktRecordLine kReferenceSensor("refsensorindex", std::identity());

/// The parameter times a factor; an expression stays one.
ktParameter<double> Times(const ktParameter<double>& parameter, double factor) {
    // With the factor -0.5 and the expression a+b, the result carries -0.5*(a+b); the parentheses
    // keep the factor on the whole sum.
    ktParameter<double> product = parameter.GetValue() * factor;
    if (!parameter.IsValue())
        product.SetExpression(parameter.GetNameSpace(), ktFormat("%g*(%s)", factor, parameter.GetExpression().Chars()));
    return product;
}

/// Nodes follow in the block of a whole document, but nothing in that of one inside another.
bool IsAtEnd(const TextBlock& block, const ktDevice& inner) {
    // A named local, so that it lasts through the check on the next line.
    const ktOlderRecord age(!block.IsVersion(inner.GetBlockSignature()));
    return ktCheckAllRead(block, inner.getClassName());
}

}  // namespace

// Being nested gives these descriptions the access rights of ktDevice, which the lines in the
// anonymous namespace do not have.
struct ktDevice::Lines {
    static constexpr ktRecordLine kName{"name", &ktDevice::name_};
    static constexpr ktRecordLine kExtents{"zmin zmax xmin xmax", &ktDevice::zmin_, &ktDevice::zmax_, &ktDevice::xmin_,
                                           &ktDevice::xmax_};
    static constexpr ktRecordLine kDatabase{"materialsdatabase", &ktDevice::databaseName_};
    static constexpr ktRecordLine kTemperature{"temperature", &ktDevice::temperature_};
    static constexpr ktRecordLine kGrowAll{"growall", &ktDevice::growAll_};
};

// The block of a structure document

bool ktDevice::WriteDeviceContent(FBuff& out) {
    if (IsSubDevice()) Lines::kName.Write(out, *this);
    WriteExtents(out);
    WriteGridAndSnap(out);
    if (!IsSubDevice()) {
        // Written as a position counted from 1, because a pointer means nothing in a file.
        // ReadDeviceContent turns it back into a pointer once the objects exist.
        const int referenceSensorIndex = ktIndexIn(objects_, referenceSensor_);
        WriteLines(out, *this, Lines::kDatabase, Lines::kTemperature);
        kVisible.Write(out, visible_);
        Lines::kGrowAll.Write(out, *this);
        WriteMembers(out);
        kReferenceSensor.Write(out, referenceSensorIndex);
    }
    // The order of the lists is part of the format, as the reader goes by position. The chain
    // stops at the first list that fails.
    return WriteLayers(out) && WriteSubDevices(out) && WriteObjectList(out, objects_, "Objects") &&
           WriteObjectList(out, constraints_, "Constraints") &&
           std::ranges::all_of(calculationParameters_,
                               [&](const auto& each) { return !each || each->WriteBlock(out); });
}

// Replaces the contents by those of the record, in the order in which WriteDeviceContent puts them
// out. The old contents go first, so a failure leaves the document with whatever was read up to
// that point.
bool ktDevice::ReadDeviceContent(TextBlock& in, int formatMinor) {
    // Declared before the change and thus destroyed after it: the change ends while the constraint
    // manager is still at rest.
    const ktConstraintManager::Rest rest(*constraintManager_);
    const ktChange change(*this);
    ClearContents();
    if (IsSubDevice() && !Lines::kName.Read(in, *this, "device")) return false;
    if (formatMinor >= kExtents) {
        if (!ReadExtents(in)) return false;
    } else if (OldSize size; kOldSize.Parse(in.gets(), size, GetNameSpace())) {
        // The old lengths become extents that start at zero in z and are centred in x: sizez 4 and
        // sizex 10 give z from 0 to 4 and x from -5 to 5.
        SetDimensions(0.0, size.z, Times(size.x, -0.5), Times(size.x, 0.5));
    } else {
        return ktRefuseLine("Invalid device parameters: %s   required format: %s\n", in.getLastLine(),
                            kOldSize.Comment());
    }

    int referenceSensorIndex = 0;
    // Collects the objects that InsertChild does not take. They live until the end of the reading
    // and are then destroyed.
    ObjectList strays;
    // Obsolete objects are replaced between the two lists, so that the constraints are read when
    // the final objects are already in place.
    const bool read = ReadGridAndSnap(in) &&
                      (IsSubDevice() || ReadRootSettings(in, formatMinor, referenceSensorIndex)) && ReadLayers(in) &&
                      (formatMinor < kSubDevices || ReadSubDevices(in)) && ReadAppObjectList(in, strays, "Objects") &&
                      ConvertObsoleteObjects() && ReadObjectList(in, strays, "Constraints") &&
                      ReadCalculationParameters(in);
    // Looked up only now, since a pointer taken before the conversion could be to an object that
    // has since been replaced.
    referenceSensor_ = ktElementAt(objects_, referenceSensorIndex);
    return read;
}

bool ktDevice::ReadRootSettings(TextBlock& in, int formatMinor, int& referenceSensorIndex) {
    // An open database belongs to the previous name; dropping it makes GetMaterialsDatabase open
    // the one named in the record.
    database_.reset();
    // Each part is read only from the format that introduced it, and otherwise keeps its current
    // value. A document of format 11 has the database and temperature lines, but neither the
    // visibility line nor anything after it.
    return (formatMinor < kDatabase || Lines::kDatabase.Read(in, *this, "device")) &&
           (formatMinor < kTemperature || Lines::kTemperature.Read(in, *this, "device")) &&
           (formatMinor < kVisibility || kVisible.Read(in, visible_, "device")) &&
           (formatMinor < kBackgrounds || (Lines::kGrowAll.Read(in, *this, "device") && ReadMembers(in) &&
                                           kReferenceSensor.Read(in, referenceSensorIndex, "device")));
}

bool ktDevice::ReadCalculationParameters(TextBlock& in) {
    const auto read = [&](ktAppObject* parameters, const char* kind) {
        // Without such parameters, as in a sub-document, nothing is expected in the record and the
        // reading goes on.
        if (!parameters) return true;
        TextBlock block;
        if (in.EOB() || !block.LoadBlock(in) || !block.IsType(parameters->getClassName()))
            return ktRefuseLine("Missing %s parameters: %s", kind,
                                block.Loaded() ? block.getHeader() : in.getLastLine());
        // The comma expression clears the pending error and yields false, so this failure is
        // reported by the return value alone.
        return parameters->ReadBlock(block) || (error.reset(), false);
    };
    return read(calculationParameters_[0].get(), "FDTD") && read(calculationParameters_[1].get(), "FEFD");
}

bool ktDevice::ConvertObsoleteObjects() {
    for (int i = 1; i <= GetNumObjects(); ++i) {
        // Removing and inserting at the same index keeps the number and order of the objects, so
        // the loop needs no adjustment and a saved sensor index stays valid.
        if (std::unique_ptr<ktAppPlacedObject> modern = objects_[i - 1]->CreateReplacement()) {
            RemoveObjectAt(i);
            InsertObjectAt(i, std::move(modern));
        }
    }
    return true;
}

// The pieces

bool ktDevice::WriteExtents(FBuff& out) const {
    return Lines::kExtents.Write(out, *this);
}

bool ktDevice::ReadExtents(TextBlock& in) {
    return Lines::kExtents.Read(in, *this, "device dimension");
}

bool ktDevice::WriteGridAndSnap(FBuff& out) const {
    return kGrid.Write(out, grid_) && kSnap.Write(out, snap_);
}

bool ktDevice::ReadGridAndSnap(TextBlock& in) {
    return kGrid.Read(in, grid_, "grid") && kSnap.Read(in, snap_, "snap");
}

bool ktDevice::WriteLayers(FBuff& out) {
    return (!physicalLayers_ || WriteObjectList(out, physicalLayers_->GetLayers(), "PhysicalLayers")) &&
           (!objectLayers_ || WriteObjectList(out, objectLayers_->GetLayers(), "ObjectLayers"));
}

bool ktDevice::ReadLayers(TextBlock& in) {
    const auto read = [&](ktLayerList* list, const char* title, auto newList) {
        if (!list) return true;
        // ReadObjectList adds to the list through InsertChild, so the old layers have to be gone
        // first.
        list->RemoveAllLayers();
        ObjectList strays;
        const bool complete = ReadObjectList(in, strays, title);
        // A list that ends up empty, even after a failed reading, gets the default layers. They
        // are copied because the new list is a temporary that dies with this statement.
        if (list->GetNumLayers() == 0) list->DeepCopyFrom(*(this->*newList)());
        return complete;
    };
    return read(physicalLayers_.get(), "PhysicalLayers", &ktDevice::NewPhysicalLayerList) &&
           read(objectLayers_.get(), "ObjectLayers", &ktDevice::NewObjectLayerList);
}

bool ktDevice::WriteSubDevices(FBuff& out) {
    const ktSubDeviceKind* kind = GetSubDeviceKind();
    return !kind || WriteObjectList(out, subDevices_, kind->recordTitle);
}

bool ktDevice::ReadSubDevices(TextBlock& in) {
    const ktSubDeviceKind* kind = GetSubDeviceKind();
    ObjectList strays;
    return !kind || ReadObjectList(in, strays, kind->recordTitle);
}

// Lists of objects

bool ktDevice::WriteListBlock(FBuff& out, const char* title, const std::function<bool(FBuff&)>& writeObjects) {
    // The list is built in a block of its own and appended only when complete, so a failure adds
    // nothing to the output.
    TextBlock block;
    block.StartWrite(kListSignature, title);
    if (!writeObjects(block)) return false;
    block.EndWrite();
    out.Append(block);
    return true;
}

// The title is not compared with the one in the block: a list is recognised by its position alone.
bool ktDevice::ReadObjectList(TextBlock& in, ObjectList& others, const char*) {
    TextBlock list;
    if (in.EOB() || !list.LoadBlock(in)) return ktRefuseLine("Failed to load object list text block\n");
    if (!list.CheckStartRead(kListSignature)) return false;
    while (!list.EOB()) {
        TextBlock block;
        if (!block.LoadBlock(list))
            return ktRefuseLine("Invalid item in %s text block: %s", getClassName(), list.getLastLine());
        if (!ReadListedObject(block, others)) return false;
    }
    return true;
}

const ktClassInfo* ktDevice::FindClassOfBlock(TextBlock& block) {
    // The old type names are replaced in the block itself, so whatever looks at the block
    // afterwards sees the current one.
    if (block.IsType("FsShape")) block.setType("FsAppPlacedShapeObject");
    if (block.IsType("QbRectangle")) block.setType("FsRectangle");
    const ktClassInfo* found = FindClass(block.getType());
    if (!found) ktRefuseLine("Unknown item in %s text block: %s", getClassName(), block.getHeader());
    return found;
}

bool ktDevice::ReadListedObject(TextBlock& block, ObjectList& others) {
    const ktClassInfo* objectClass = FindClassOfBlock(block);
    if (!objectClass) return false;
    auto object = objectClass->IsKindOf(ktAppObject::getStaticClassInfo())
                      ? ktDowncast<ktAppObject>(objectClass->CreateObject())
                      : nullptr;
    if (!object) return ktRefuseLine("Invalid item in %s text block: %s", getClassName(), block.getHeader());
    // Skipping counts as success, so that the rest of the list is still read.
    if (IsSubDevice() && object->IsKindOf("ktInstrument")) {
        wlprintf("Instrument in sub-%s ignored: %s", GetTypeName(), block.getHeader());
        return true;
    }

    // The parent comes before the reading because it decides what is read: a document that becomes
    // a sub-document here drops its own layer lists, and ReadLayers then skips them.
    object->SetParent(this);
    const auto* inner = dynamic_cast<const ktDevice*>(object.get());
    const bool isRead = object->ReadBlock(block) && (!inner || IsAtEnd(block, *inner));
    object = isRead ? ObjectToKeep(std::move(object)) : nullptr;
    if (!object) return ktRefuseLine("Failed to load %s\n", objectClass->name);
    // InsertChild empties the pointer when it takes the object; otherwise the object is still here
    // and goes to the strays.
    if (!InsertChild(object)) others.push_back(std::move(object));
    return true;
}
