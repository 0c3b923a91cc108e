// What a layout document publishes.

#include <set>

#include "common/commands/callchecks.h"
#include "common/geometry/rectangles.h"
#include "editor/constraints/ktconstraints.h"
#include "editor/document/ktdevice.h"
#include "editor/document/overlaynames.h"
#include "editor/objects/ktclipboard.h"
#include "editor/placed/ktplacedshape.h"
#include "editor/placed/ktsection.h"
#include "editor/placed/kttext.h"

namespace {

template <class Section>
std::unique_ptr<Section> NewSection(double z, double x, double angle = 0) {
    auto section = std::make_unique<Section>();
    section->SetPosition(z, x, angle);
    return section;
}

/// The objects of these indices; nothing when one names none, or comes twice.
std::optional<std::vector<ktAppPlacedObject*>> DistinctObjects(const ktDevice& document,
                                                               const std::vector<int>& indices) {
    std::vector<ktAppPlacedObject*> objects;
    for (const int index : indices) objects.push_back(document.GetObjectAt(index));
    const std::set distinct(objects.begin(), objects.end());
    return error || distinct.contains(nullptr) || distinct.size() != objects.size() ? std::nullopt
                                                                                    : std::optional(objects);
}

/// Whether a new object of the class makes sense in a structure, and could be read again: not so what needs other
/// objects, the bases of shapes, which no window shows, nor the parts of circuits, which share no class record but the
/// beginning of their names.
bool CanStandAlone(const ktClassInfo& objectClass) {
    return &objectClass != ktAppPlacedShapeObject::getStaticClassInfo() &&
           &objectClass != ktEditablePolygon::getStaticClassInfo() &&
           &objectClass != ktAppPlacedObjectConcrete::getStaticClassInfo() && !objectClass.IsKindOf("ktConstraint") &&
           !objectClass.IsKindOf("ktDeviceRef") && !std::string_view(objectClass.name).starts_with("Vq");
}

std::vector<int> IntegersFrom(const KTCommandArgList& call, int first) {
    std::vector<int> integers;
    for (int i = first; i <= call.nargs() && !error; ++i) integers.push_back(call[i]);
    return integers;
}

}  // namespace

void ktDevice::OnPublish() {
    ktAppObject::OnPublish();
    PublishVar("name", name_, "name of the device");
    PublishVar("zmin", zmin_, "minimum z of the device (set by setdimensions)", kReadOnly);
    PublishVar("zmax", zmax_, "maximum z of the device (set by setdimensions)", kReadOnly);
    PublishVar("xmin", xmin_, "minimum x of the device (set by setdimensions)", kReadOnly);
    PublishVar("xmax", xmax_, "maximum x of the device (set by setdimensions)", kReadOnly);
    PublishList("objects", objects_, "the objects of the device");
    if (GetObjectLayerList()) PublishVar("objectlayers", *GetObjectLayerList(), "the object layers of the device");
    PublishVisibility();

    PublishCommand("setdimensions", &ktDevice::SetDimensionsCommand,
                   "( zmin, zmax, xmin, xmax ): set the extents of the device");
    PublishCommand(
        "setgrid",
        [this](bool shown, bool lines, bool minorLines, double z, double x) {
            SetGridSettings({shown, lines, minorLines, z, x});
        },
        "( shown, linesshown, linesminorshown, spacingz, spacingx ): set the grid");
    PublishCommand(
        "setsnap",
        [this](bool enabled, double z, double x) {
            SetSnapSettings({enabled, z, x});
        },
        "( enabled, spacingz, spacingx ): set the snapping");
    PublishCommand("removeobject", &ktDevice::RemoveObjectAt, "( index ): remove the specified object");
    PublishFunction("copyobjects", &ktDevice::CopyObjectsCommand,
                    "( index1, index2, ... ): copy the specified objects to the clipboard");
    PublishFunction("paste", &ktDevice::PasteCommand,
                    "() or ( z, x ): paste the objects of the clipboard, with the specified offset");
    PublishCommand("crop", &ktDevice::CropCommand, "(): make the device as large as its objects");
    PublishVar("padetransform", padeTransform_,
               "Pade transformation of the sensor data in Time Domain to Frequency Domain");

    if (HasPhysicalLayers()) PublishStructureMembers();
    if (HasConstraints()) PublishConstraintCommands();
    if (const ktSubDeviceKind* kind = GetSubDeviceKind()) PublishSubDevices(*kind);
}

void ktDevice::PublishVisibility() {
    for (int i = 0; i < ktNumOverlays; ++i) {
        const auto overlay = static_cast<ktOverlay>(i);
        const std::string kind = ktGetOverlayName(overlay), name = kind + "layer", words = kind + " layer";
        PublishVar((name + "visible").c_str(), GetRootDevice().visible_[i], ("the " + words + " is visible").c_str(),
                   kReadOnly);
        PublishCommand(("show" + name).c_str(), [=, this] { SetLayerVisible(overlay, true); },
                       ("(): show the " + words).c_str());
        PublishCommand(("hide" + name).c_str(), [=, this] { SetLayerVisible(overlay, false); },
                       ("(): hide the " + words).c_str());
    }
}

void ktDevice::PublishStructureMembers() {
    ktDevice& root = GetRootDevice();
    if (root.physicalLayers_) PublishVar("physicallayers", *root.physicalLayers_, "the physical layers of the device");
    PublishVar("temperature", root.temperature_, "temperature of the device in Celsius", IsSubDevice());
    PublishCommand("setmaterialsdatabase", &ktDevice::SetMaterialsDatabase, "( filename ): set the materials database");
    PublishCommand("setgrowall", &ktDevice::SetGrowAll,
                   "( flag ): grow all physical layers before the masks are applied");
    PublishVar("", root.background2D_, "");
    PublishVar("", root.background3D_, "");
    if (GetFDTDParameters())
        PublishVar("fdtdparameters", *GetFDTDParameters(), "parameters for Finite Difference Time Domain calculations");
    if (GetFDParameters())
        PublishVar("fdparameters", *GetFDParameters(), "parameters for Frequency Domain calculations");

    PublishCommand("changeorder", &ktDevice::ChangeOrder, "( index, newindex ): move an object within the list");
    const auto setReferenceSensor = [this](int index) {
        ktAppPlacedObject* object = GetObjectAt(index);
        if (index == 0 || (object && object->IsKindOf("ktSensor"))) SetReferenceSensor(object);
    };
    PublishCommand("setrefsensor", setReferenceSensor,
                   "( index ): make the specified object the reference sensor, 0 for none");
    PublishCommand("insertobjectbyclass", &ktDevice::InsertObjectByClassCommand,
                   "( class ): insert an object of the specified class");
    PublishCommand("addtext", &ktDevice::AddTextCommand,
                   "( masklayerindex, z, x, angle, text, height, aspectratio, linewidth, font ): add a text");
    PublishCommand(
        "addsidesection", [this](double x) { return AddObject(NewSection<ktSideSection>(0, x)); },
        "( x ): add a section along z");
    PublishCommand(
        "addendsection", [this](double z) { return AddObject(NewSection<ktEndSection>(z, 0)); },
        "( z ): add a section along x");
    const auto addGenericSection = [this](double z, double x, double angle, double width) {
        auto section = NewSection<ktGenericSection>(z, x, angle);
        section->SetSectionWidth(width);
        return AddObject(std::move(section));
    };
    PublishCommand("addgenericsection", addGenericSection,
                   "( z, x, angle, sectionwidth ): add a section in any direction");
}

void ktDevice::PublishConstraintCommands() {
    const auto addLock = [this](int index, int alignment) -> ktAppObject* {
        if (!GetObjectAt(index) || !ktIsAlignmentPoint(alignment)) return nullptr;
        auto lock = std::make_unique<ktLockConstraint>();
        lock->SetObjects({GetObjectAt(index)});
        lock->SetAlignment(alignment);
        lock->UpdateLockPoint();
        return AddConstraint(std::move(lock));
    };
    const auto addCartesian = [this](bool horizontal, bool vertical, int sub, int subAlignment, int dom,
                                     int domAlignment) -> ktAppObject* {
        const auto objects = DistinctObjects(*this, {sub, dom});
        if (!objects || !(horizontal || vertical) || !ktIsAlignmentPoint(subAlignment) ||
            !ktIsAlignmentPoint(domAlignment))
            return nullptr;
        auto constraint = std::make_unique<ktCartesianConstraint>(horizontal, vertical);
        constraint->SetObjects(*objects);
        constraint->SetSubAlignment(subAlignment);
        constraint->SetDomAlignment(domAlignment);
        constraint->UpdateExtents();
        return AddConstraint(std::move(constraint));
    };
    PublishList("constraints", constraints_, "the constraints of the device");
    PublishCommand("removeconstraint", &ktDevice::RemoveConstraint, "( index ): remove the specified constraint");
    PublishCommand("addlockconstraint", addLock, "( object, alignment ): hold a point of an object where it is");
    PublishCommand(
        "addcartesianconstraint", addCartesian,
        "( horizontal, vertical, subobject, subalignment, domobject, domalignment ): keep the distance of two objects");
    PublishFunction("addstackingconstraint", &ktDevice::AddStackingConstraintCommand,
                    "( horizontal, alignment, object1, object2, ... ): keep objects side by side");
}

void ktDevice::PublishSubDevices(const ktSubDeviceKind& kind) {
    const auto add = [this, &kind](double zmin, double zmax, double xmin, double xmax) {
        auto document = ktDowncast<ktDevice>(kind.documentClass->CreateObject());
        document->SetParent(this);
        document->SetDimensions(zmin, zmax, xmin, xmax);
        document->CopyGridSettingsFromParent();
        document->CopySnapSettingsFromParent();
        return AddSubDevice(std::move(document));
    };
    PublishList(kind.list, subDevices_, "list of sub-devices");
    PublishCommand(kind.addCommand, add, "( minz, maxz, minx, maxx ): add a sub-device");
    PublishCommand(kind.removeCommand, &ktDevice::RemoveSubDevice, "( index ): remove the specified sub-device");
    PublishCommand(kind.duplicateCommand, &ktDevice::DuplicateSubDevice,
                   "( index ): duplicate the specified sub-device");
}

void ktDevice::SetDimensionsCommand(const KTString& zmin, const KTString& zmax, const KTString& xmin,
                                    const KTString& xmax) {
    std::array<ktParameter<double>, 4> extents;
    auto extent = extents.begin();
    for (const KTString& text : {zmin, zmax, xmin, xmax}) {
        extent->SetValueOrExpression(GetNameSpace(), text);
        if (!extent++->CheckEvaluates("extent", name_)) return;
    }
    const auto present = GetDimensions();
    const auto wanted = [&](int i) {
        return std::abs(extents[i].GetValue()) == ktUnchanged ? present[i]->GetValue() : extents[i].GetValue();
    };
    if (!(wanted(0) < wanted(1) && wanted(2) < wanted(3))) return ktRefuseCall("the device would have no size");
    SetDimensions(extents[0], extents[1], extents[2], extents[3]);
}

void ktDevice::CropCommand() {
    const auto isSide = [](const auto& object) { return dynamic_cast<const ktSideSection*>(object.get()) != nullptr; };
    const auto isEnd = [](const auto& object) { return dynamic_cast<const ktEndSection*>(object.get()) != nullptr; };
    std::optional<ktPlanRect> all;
    for (const auto& object : objects_) {
        if (isSide(object) || isEnd(object)) continue;
        const ktPlanRect rect = object->WithArrayCopies(object->GetOutlineRectAt(object->GetPlacement()));
        ktAccumulateRectBasic(all ? *all : all.emplace(rect), rect);
    }
    if (!all) return;
    // These are always as long as the device: only the side on which they lie counts.
    for (const auto& object : objects_) {
        if (isSide(object)) ktAccumulatePoint(*all, {all->left, object->GetPosition().y});
        if (isEnd(object)) ktAccumulatePoint(*all, {object->GetPosition().x, all->bottom});
    }
    SetDimensions(all->left, all->right, all->bottom, all->top);
}

void ktDevice::CopyObjectsCommand(KTCommandArgList& call) {
    // In the order of the document, so that what is attached to an element follows it.
    const std::vector<int> given = IntegersFrom(call, 1);
    const std::set sorted(given.begin(), given.end());
    const auto objects = DistinctObjects(*this, {sorted.begin(), sorted.end()});
    if (!objects || objects->empty()) return ktRefuseCall("these are no objects to copy");
    ktGetClipboard().BeginCopy();
    for (ktAppPlacedObject* object : *objects) object->CopyToClipboard();
    ktGetClipboard().EndCopy();
}

void ktDevice::PasteCommand(KTCommandArgList& call) {
    if (call.nargs() > 0 && !ktCheckCount(call, 2)) return;
    const ktPlanPoint offset = call.nargs() > 0 ? ktPlanPoint(call[1], call[2]) : ktPlanPoint();
    if (!error) PasteFromClipboard(offset);
}

ktAppObject* ktDevice::InsertObjectByClassCommand(const KTString& className) {
    const ktClassInfo* objectClass = FindClass(className);
    if (!objectClass || !objectClass->IsKindOf(ktAppPlacedObject::getStaticClassInfo()) ||
        (IsSubDevice() && objectClass->IsKindOf("ktInstrument")))
        return nullptr;
    auto object = ktDowncast<ktAppPlacedObject>(objectClass->CreateObject());
    if (!object) return nullptr;
    object->SetParent(this);
    if (auto modern = object->CreateReplacement()) object = std::move(modern);  // an obsolete class is only ever read
    if (!CanStandAlone(*object->getClassInfo())) return ktRefuseCall("such an object cannot stand alone"), nullptr;
    if (object->IsKindOf("FsShape") || object->IsKindOf(ktText::getStaticClassInfo())) {
        int layer = 1;
        while (GetObjectLayer(layer) && !AcceptsObjectLayer(*object, layer)) ++layer;
        if (!GetObjectLayer(layer)) return nullptr;  // its record could not be read again
        object->SetObjectLayer(GetObjectLayer(layer), true);
    }
    return AddObject(std::move(object));
}

ktAppObject* ktDevice::AddTextCommand(int layer, double z, double x, double angle, const KTString& text, double height,
                                      double aspectRatio, double lineWidth, int font) {
    auto label = std::make_unique<ktText>();
    label->SetParent(this);
    if (!label->SetObjectLayerIndex(layer) || !(height > 0 && aspectRatio > 0 && lineWidth >= 0) || font < 0 ||
        font > ktText::kLastFont)
        return ktRefuseCall("the layer, a size or the font is invalid"), nullptr;
    label->SetPosition(z, x, angle);
    label->text = text;
    label->height = height;
    label->aspectRatio = aspectRatio;
    label->lineWidth = lineWidth;
    label->font = font;
    return AddObject(std::move(label));
}

ktAppObject* ktDevice::AddStackingConstraintCommand(KTCommandArgList& call) {
    if (!ktCheckCount(call, 4, kAnyCount)) return nullptr;
    const bool horizontal = call[1];
    const int alignment = call[2];
    const auto objects = DistinctObjects(*this, IntegersFrom(call, 3));
    if (!objects || !ktStackingConstraint::IsAlignment(alignment)) {
        ktRefuseCall("the objects or their alignment are invalid");
        return nullptr;
    }
    auto stack = std::make_unique<ktStackingConstraint>(horizontal, alignment);
    stack->SetObjects(*objects);
    return AddConstraint(std::move(stack));
}
