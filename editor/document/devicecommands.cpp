// What a layout document publishes.

#include <algorithm>
#include <set>

#include "common/commands/callchecks.h"
#include "common/geometry/rectangles.h"
#include "common/text/excerpt.h"
#include "editor/constraints/ktconstraints.h"
#include "editor/document/ktdevice.h"
#include "editor/document/layercheck.h"
#include "editor/document/overlaynames.h"
#include "editor/objects/ktclipboard.h"
#include "editor/placed/ktdeviceref.h"
#include "editor/placed/ktplacedshape.h"
#include "editor/placed/ktsection.h"
#include "editor/placed/kttext.h"

namespace {

// The caller owns the new section and hands it to AddObject; until then it belongs to no document.
template <class Section>
std::unique_ptr<Section> NewSection(double z, double x, double angle = 0) {
    auto section = std::make_unique<Section>();
    section->SetPosition(z, x, angle);
    return section;
}

/// The objects of these indices; refuses the call when one names none, or comes twice.
std::optional<std::vector<ktAppPlacedObject*>> DistinctObjects(const ktDevice& document,
                                                               const std::vector<int>& indices) {
    std::vector<ktAppPlacedObject*> objects;
    for (const int index : indices) {
        // A bad index ends the loop at once, as there is no object to fetch. A repeated one is
        // refused but lets the loop go on, and the test of error at the end rejects the list.
        if (!ktCheckIndex("object", index, document.GetNumObjects())) return std::nullopt;
        if (std::ranges::count(indices, index) > 1) ktRefuseCall(ktFormat("object %d is named twice", index));
        objects.push_back(document.GetObjectAt(index));
    }
    // This also catches errors raised before the call, such as an argument that IntegersFrom could
    // not convert. Callers rely on that and test just for an empty result.
    return error ? std::nullopt : std::optional(objects);
}

bool CheckPoint(const char* name, int alignment) {
    return ktCheckArgument(name, alignment, {1, 9});
}

bool CheckSpacings(double z, double x) {
    // Stops at the first bad spacing, so one call reports one of them.
    return ktCheckArgument("spacingz", z, ktPositive) && ktCheckArgument("spacingx", x, ktPositive);
}

/// Whether a new object of the class makes sense in a structure, and could be read again: not so what needs other
/// objects, the bases of shapes, which no window shows, nor the parts of circuits, which share no class record but the
/// beginning of their names.
bool CanStandAlone(const ktClassInfo& objectClass) {
    // The bases are compared by identity, so classes derived from them still pass, while IsKindOf
    // shuts out constraints and device references with everything derived from them.
    return &objectClass != ktAppPlacedShapeObject::getStaticClassInfo() &&
           &objectClass != ktEditablePolygon::getStaticClassInfo() &&
           &objectClass != ktAppPlacedObjectConcrete::getStaticClassInfo() && !objectClass.IsKindOf("ktConstraint") &&
           !objectClass.IsKindOf("ktDeviceRef") && !std::string_view(objectClass.name).starts_with("Vq");
}

// Arguments count from 1. The loop stops when a conversion fails and returns what it has so far,
// so the caller has to test error before using the list.
std::vector<int> IntegersFrom(const KTCommandArgList& call, int first) {
    std::vector<int> integers;
    for (int i = first; i <= call.nargs() && !error; ++i) integers.push_back(call[i]);
    return integers;
}

}  // namespace

void ktDevice::OnPublish() {
    ktAppObject::OnPublish();
    PublishVar("name", name_, "name of the device");
    // The extents are read-only because setdimensions checks them together: written one at a time,
    // zmin could pass zmax.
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
            // Both spacings must be positive before anything is set, so a refused call keeps the
            // old grid.
            if (CheckSpacings(z, x)) SetGridSettings({shown, lines, minorLines, z, x});
        },
        "( shown, linesshown, linesminorshown, spacingz, spacingx ): set the grid");
    PublishCommand(
        "setsnap",
        [this](bool enabled, double z, double x) {
            if (CheckSpacings(z, x)) SetSnapSettings({enabled, z, x});
        },
        "( enabled, spacingz, spacingx ): set the snapping");
    const auto removeObject = [this](int index) {
        if (ktCheckIndex("object", index, GetNumObjects())) RemoveObjectAt(index);
    };
    PublishCommand("removeobject", removeObject, "( index ): remove the specified object");
    // Commands with a varying number of arguments are published as functions that take the whole
    // argument list and check its count themselves; the others get typed parameters.
    PublishFunction("copyobjects", &ktDevice::CopyObjectsCommand,
                    "( index1, index2, ... ): copy the specified objects to the clipboard");
    PublishFunction("paste", &ktDevice::PasteCommand,
                    "() or ( z, x ): paste the objects of the clipboard, with the specified offset");
    PublishCommand("crop", &ktDevice::CropCommand, "(): make the device as large as its objects");
    PublishVar("padetransform", padeTransform_,
               "Pade transformation of the sensor data in Time Domain to Frequency Domain");

    // What follows depends on the kind of document: each group of members exists just where the
    // document supports it.
    if (HasPhysicalLayers()) PublishStructureMembers();
    if (HasConstraints()) PublishConstraintCommands();
    if (const ktSubDeviceKind* kind = GetSubDeviceKind()) PublishSubDevices(*kind);
}

void ktDevice::PublishVisibility() {
    for (int i = 0; i < ktNumOverlays; ++i) {
        const auto overlay = static_cast<ktOverlay>(i);
        // For an overlay named "x" this publishes the variable "xlayervisible" and the commands
        // "showxlayer" and "hidexlayer".
        const std::string kind = ktGetOverlayName(overlay), name = kind + "layer", words = kind + " layer";
        // The flags are those of the root device, so a sub-device reports the same visibility as
        // its root.
        PublishVar((name + "visible").c_str(), GetRootDevice().visible_[i], ("the " + words + " is visible").c_str(),
                   kReadOnly);
        // The overlay is captured by value, because the command runs long after this loop has
        // ended.
        PublishCommand(("show" + name).c_str(), [=, this] { SetLayerVisible(overlay, true); },
                       ("(): show the " + words).c_str());
        PublishCommand(("hide" + name).c_str(), [=, this] { SetLayerVisible(overlay, false); },
                       ("(): hide the " + words).c_str());
    }
}

void ktDevice::PublishStructureMembers() {
    // Layers, temperature and backgrounds are published from the root, so a sub-device shows the
    // same ones and has none of its own here.
    ktDevice& root = GetRootDevice();
    if (root.physicalLayers_) PublishVar("physicallayers", *root.physicalLayers_, "the physical layers of the device");
    // IsSubDevice() stands where other variables pass kReadOnly: the temperature is meant to be
    // changed on the root, while a sub-device shows it.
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

    const auto changeOrder = [this](int index, int newIndex) {
        if (ktCheckIndex("object", index, GetNumObjects())) ChangeOrder(index, newIndex);
    };
    const auto setReferenceSensor = [this](int index) {
        // Index 0 skips the check on purpose: the null object it stands for passes the test below
        // and clears the reference sensor.
        if (index != 0 && !ktCheckIndex("object", index, GetNumObjects())) return;
        ktAppPlacedObject* object = GetObjectAt(index);
        // Refused before anything is set, so the former reference sensor stays.
        if (object && !object->IsKindOf("ktSensor"))
            return ktRefuseCall(ktFormat("object %d (%s) is no sensor", index, object->GetTypeName()));
        SetReferenceSensor(object);
    };
    PublishCommand("changeorder", changeOrder, "( index, newindex ): move an object within the list");
    PublishCommand("setrefsensor", setReferenceSensor,
                   "( index ): make the specified object the reference sensor, 0 for none");
    PublishCommand("insertobjectbyclass", &ktDevice::InsertObjectByClassCommand,
                   "( class ): insert an object of the specified class");
    PublishCommand("addtext", &ktDevice::AddTextCommand,
                   "( masklayerindex, z, x, angle, text, height, aspectratio, linewidth, font ): add a text");
    // A side section runs along z over the whole device, so x alone places it and z is passed as
    // 0. For the end section below it is the other way round.
    PublishCommand(
        "addsidesection", [this](double x) { return AddObject(NewSection<ktSideSection>(0, x)); },
        "( x ): add a section along z");
    PublishCommand(
        "addendsection", [this](double z) { return AddObject(NewSection<ktEndSection>(z, 0)); },
        "( z ): add a section along x");
    const auto addGenericSection = [this](double z, double x, double angle, double width) {
        auto section = NewSection<ktGenericSection>(z, x, angle);
        // The width is set while the section is still owned here; the next line gives it away.
        section->SetSectionWidth(width);
        return AddObject(std::move(section));
    };
    PublishCommand("addgenericsection", addGenericSection,
                   "( z, x, angle, sectionwidth ): add a section in any direction");
}

void ktDevice::PublishConstraintCommands() {
    // The return type is spelled out because the lambda returns nullptr in one place and a pointer
    // in another, from which no common type can be deduced.
    const auto addLock = [this](int index, int alignment) -> ktAppObject* {
        // The index is checked first, so GetObjectAt below gets a valid one.
        if (!ktCheckIndex("object", index, GetNumObjects()) || !CheckPoint("alignment", alignment)) return nullptr;
        auto lock = std::make_unique<ktLockConstraint>();
        lock->SetObjects({GetObjectAt(index)});
        lock->SetAlignment(alignment);
        // Has to follow the two setters, since the point to hold depends on both the object and
        // its alignment.
        lock->UpdateLockPoint();
        return AddConstraint(std::move(lock));
    };
    const auto addCartesian = [this](bool horizontal, bool vertical, int sub, int subAlignment, int dom,
                                     int domAlignment) -> ktAppObject* {
        // The submissive object goes first and the dominant one second, the order by which the
        // view numbers its markers. An object cannot be tied to itself, as a repeated index is
        // refused.
        const auto objects = DistinctObjects(*this, {sub, dom});
        if (!horizontal && !vertical) ktRefuseCall("horizontal, vertical or both must be 1");
        if (!objects || !CheckPoint("subalignment", subAlignment) || !CheckPoint("domalignment", domAlignment))
            return nullptr;
        auto constraint = std::make_unique<ktCartesianConstraint>(horizontal, vertical);
        constraint->SetObjects(*objects);
        constraint->SetSubAlignment(subAlignment);
        constraint->SetDomAlignment(domAlignment);
        // The distance to keep comes from the present places of the two points, so objects and
        // alignments must be set before this.
        constraint->UpdateExtents();
        return AddConstraint(std::move(constraint));
    };
    const auto remove = [this](int index) {
        if (ktCheckIndex("constraint", index, static_cast<int>(constraints_.size()))) RemoveConstraint(index);
    };
    PublishList("constraints", constraints_, "the constraints of the device");
    PublishCommand("removeconstraint", remove, "( index ): remove the specified constraint");
    PublishCommand("addlockconstraint", addLock, "( object, alignment ): hold a point of an object where it is");
    PublishCommand(
        "addcartesianconstraint", addCartesian,
        "( horizontal, vertical, subobject, subalignment, domobject, domalignment ): keep the distance of two objects");
    PublishFunction("addstackingconstraint", &ktDevice::AddStackingConstraintCommand,
                    "( horizontal, alignment, object1, object2, ... ): keep objects side by side");
}

void ktDevice::PublishSubDevices(const ktSubDeviceKind& kind) {
    // The kind is captured by reference and used whenever the command runs, so it has to live as
    // long as this device.
    const auto add = [this, &kind](double zmin, double zmax, double xmin, double xmax) {
        auto document = ktDowncast<ktDevice>(kind.documentClass->CreateObject());
        // The parent comes first because the grid and snap settings are copied from it. The
        // sub-device is complete before AddSubDevice takes it over.
        document->SetParent(this);
        document->SetDimensions(zmin, zmax, xmin, xmax);
        document->CopyGridSettingsFromParent();
        document->CopySnapSettingsFromParent();
        return AddSubDevice(std::move(document));
    };
    // Reports a bad index by itself, so callers just stop on false.
    const auto has = [this](int index) {
        return ktCheckIndex("sub-device", index, static_cast<int>(subDevices_.size()));
    };
    const auto remove = [=, this](int index) {
        // A sub-device stays as long as an object shows it; otherwise the reference would be left
        // without its document. Indices count from 1, so sub-device 2 is compared with
        // subDevices_[1].
        if (!has(index)) return;
        for (int i = 1; i <= GetNumObjects(); ++i)
            if (const auto* reference = dynamic_cast<const ktDeviceRef*>(GetObjectAt(i));
                reference && reference->GetSubDevice() == subDevices_[index - 1].get())
                return ktRefuseCall(ktFormat("sub-device %d is in use: object %d shows it", index, i));
        RemoveSubDevice(index);
    };
    // With a bad index the command returns null, and has() has already reported the error.
    const auto duplicate = [=, this](int index) { return has(index) ? DuplicateSubDevice(index) : nullptr; };
    PublishList(kind.list, subDevices_, "list of sub-devices");
    PublishCommand(kind.addCommand, add, "( minz, maxz, minx, maxx ): add a sub-device");
    PublishCommand(kind.removeCommand, remove, "( index ): remove the specified sub-device");
    PublishCommand(kind.duplicateCommand, duplicate, "( index ): duplicate the specified sub-device");
}

void ktDevice::SetDimensionsCommand(const KTString& zmin, const KTString& zmax, const KTString& xmin,
                                    const KTString& xmax) {
    // The extents arrive as text so that each may be a number or an expression, which the
    // parameter keeps.
    std::array<ktParameter<double>, 4> extents;
    auto extent = extents.begin();
    for (const KTString& text : {zmin, zmax, xmin, xmax}) {
        extent->SetValueOrExpression(GetNameSpace(), text);
        // Evaluates each extent in turn and moves on to the next. The first failure returns before
        // the device has changed.
        if (!extent++->CheckEvaluates("extent", name_)) return;
    }
    const auto present = GetDimensions();
    // The size check needs real numbers, so an extent that is ktUnchanged, with either sign,
    // counts as the present one. With z from 0 to 100 and a call that gives just a zmax of 50, the
    // check compares 0 with 50.
    const auto wanted = [&](int i) {
        return std::abs(extents[i].GetValue()) == ktUnchanged ? present[i]->GetValue() : extents[i].GetValue();
    };
    // Written as a negated "less than" so that a NaN, which fails every comparison, is refused
    // along with empty and reversed ranges.
    if (!(wanted(0) < wanted(1) && wanted(2) < wanted(3)))
        return ktRefuseCall(ktFormat("the device would have no size, from z = %g to %g and from x = %g to %g",
                                     wanted(0), wanted(1), wanted(2), wanted(3)));
    // Passes on the parameters and not the checked numbers, so expressions and ktUnchanged marks
    // reach SetDimensions as they were given.
    SetDimensions(extents[0], extents[1], extents[2], extents[3]);
}

void ktDevice::CropCommand() {
    const auto isSide = [](const auto& object) { return dynamic_cast<const ktSideSection*>(object.get()) != nullptr; };
    const auto isEnd = [](const auto& object) { return dynamic_cast<const ktEndSection*>(object.get()) != nullptr; };
    // Stays empty until a first object is found, so the origin does not count as part of the
    // content.
    std::optional<ktPlanRect> all;
    for (const auto& object : objects_) {
        // Sections are left out of the first pass because their length follows the device:
        // counting it would keep the device from shrinking.
        if (isSide(object) || isEnd(object)) continue;
        // The copies of an array count too, not just the object that is repeated.
        const ktPlanRect rect = object->WithArrayCopies(object->GetOutlineRectAt(object->GetPlacement()));
        ktAccumulateRectBasic(all ? *all : all.emplace(rect), rect);
    }
    // An empty document, or one with nothing but sections, keeps its size.
    if (!all) return;
    // These are always as long as the device: only the side on which they lie counts.
    for (const auto& object : objects_) {
        // The point takes its other coordinate from the rectangle's own edge, so it widens one
        // direction only. With content from x = 5 to 20 and a side section at x = 30, the device
        // reaches to x = 30 and its z range stays.
        if (isSide(object)) ktAccumulatePoint(*all, {all->left, object->GetPosition().y});
        if (isEnd(object)) ktAccumulatePoint(*all, {object->GetPosition().x, all->bottom});
    }
    // In the plan the horizontal axis is z and the vertical one is x, hence left and right for z,
    // bottom and top for x.
    SetDimensions(all->left, all->right, all->bottom, all->top);
}

void ktDevice::CopyObjectsCommand(KTCommandArgList& call) {
    // In the order of the document, so that what is attached to an element follows it.
    const std::vector<int> given = IntegersFrom(call, 1);
    // The set sorts the indices and drops repeats: "3, 1, 3" copies objects 1 and 3, and
    // DistinctObjects finds no duplicate to refuse.
    const std::set sorted(given.begin(), given.end());
    // There is no return here: the refusal sets error, and DistinctObjects then gives an empty
    // result although its loop has nothing to check.
    if (sorted.empty()) ktRefuseCall("no object is named");
    const auto objects = DistinctObjects(*this, {sorted.begin(), sorted.end()});
    if (!objects) return;
    // Kept so that a copy that yields nothing can give the user the former clipboard back.
    const std::shared_ptr<ktClipboardContent> before = ktGetClipboard().GetContent();
    ktGetClipboard().BeginCopy();
    for (ktAppPlacedObject* object : *objects) object->CopyToClipboard();
    ktGetClipboard().EndCopy();
    // One copied object is enough for success; the refusal below is for the case in which none of
    // them could be copied.
    if (!ktGetClipboard().IsEmpty()) return;

    ktGetClipboard().SetContent(before);
    KTString names = "";
    // Lists each object with its index and type, such as "object 2 (...), object 5 (...)", as the
    // start of the message.
    for (const ktAppPlacedObject* object : *objects)
        names += ktFormat("%sobject %d (%s)", names.Empty() ? "" : ", ", GetObjectIndex(object), object->GetTypeName());
    ktRefuseCall(names + " can only be copied together with what it is connected to");
}

void ktDevice::PasteCommand(KTCommandArgList& call) {
    // Either no arguments or exactly two; a single coordinate is refused.
    if (call.nargs() > 0 && !ktCheckCount(call, 2)) return;
    const ktPlanPoint offset = call.nargs() > 0 ? ktPlanPoint(call[1], call[2]) : ktPlanPoint();
    // Reading the two coordinates may itself have failed, so error is tested before anything is
    // pasted.
    if (!error) PasteFromClipboard(offset);
}

ktAppObject* ktDevice::InsertObjectByClassCommand(const KTString& className) {
    const auto refuse = [&](const char* reason) {
        // The comma operator makes the lambda return null after the refusal, so callers can refuse
        // and return in one statement.
        return ktRefuseCall(ktFormat("\"%s\" %s", Excerpt(className).Chars(), reason)), nullptr;
    };
    const ktClassInfo* objectClass = FindClass(className);
    if (!objectClass || !objectClass->IsKindOf(ktAppPlacedObject::getStaticClassInfo()))
        return refuse("is no class of objects, such as \"FsRectangle\" is");
    if (IsSubDevice() && objectClass->IsKindOf("ktInstrument")) return refuse("cannot stand in a sub-device");
    auto object = ktDowncast<ktAppPlacedObject>(objectClass->CreateObject());
    // A class that cannot be instantiated gives no object here, though its name is known.
    if (!object) return refuse("is only the base of other classes");
    object->SetParent(this);
    if (auto modern = object->CreateReplacement()) object = std::move(modern);  // an obsolete class is only ever read
    // Looks at the class of the object at hand, which after a replacement differs from the class
    // that was asked for.
    if (!CanStandAlone(*object->getClassInfo())) return refuse("cannot stand alone");
    if (object->IsKindOf("FsShape") || object->IsKindOf(ktText::getStaticClassInfo())) {
        // Takes the first layer that accepts the object. The search ends either there or one past
        // the last layer, where GetObjectLayer gives null. With two unsuitable layers it stops at
        // 3, and the next test refuses the call.
        int layer = 1;
        while (GetObjectLayer(layer) && !AcceptsObjectLayer(*object, layer)) ++layer;
        if (!GetObjectLayer(layer)) return refuse("needs a layer of another kind than there is");
        object->SetObjectLayer(GetObjectLayer(layer), true);
    }
    return AddObject(std::move(object));
}

ktAppObject* ktDevice::AddTextCommand(int layer, double z, double x, double angle, const KTString& text, double height,
                                      double aspectRatio, double lineWidth, int font) {
    auto label = std::make_unique<ktText>();
    // The parent is set first so that the layer can be checked and looked up in this document.
    label->SetParent(this);
    // The first value out of range ends the call. The label is then deleted with its pointer and
    // the document is untouched.
    if (!ktCheckArgument("height", height, ktPositive) || !ktCheckArgument("aspectratio", aspectRatio, ktPositive) ||
        !ktCheckArgument("linewidth", lineWidth, ktNotNegative) ||
        !ktCheckArgument("font", font, {0, ktText::kLastFont}))
        return nullptr;
    // Whether a layer suits depends on the object as well as on the index, so the label is passed
    // along.
    if (!ktCheckObjectLayer(this, *label, layer)) return nullptr;
    label->SetObjectLayerIndex(layer);
    label->SetPosition(z, x, angle);
    label->text = text;
    label->height = height;
    label->aspectRatio = aspectRatio;
    label->lineWidth = lineWidth;
    label->font = font;
    // The text enters the document with all its properties set, so it is not seen half finished.
    return AddObject(std::move(label));
}

ktAppObject* ktDevice::AddStackingConstraintCommand(KTCommandArgList& call) {
    // Four arguments are the least: the direction, the alignment and two objects, since a single
    // object makes no stack.
    if (!ktCheckCount(call, 4, kAnyCount)) return nullptr;
    const bool horizontal = call[1];
    const int alignment = call[2];
    // The object indices start at the third argument and keep the order of the call. A failed
    // conversion of the flag or the alignment above also ends here, as DistinctObjects tests
    // error.
    const auto objects = DistinctObjects(*this, IntegersFrom(call, 3));
    if (!objects ||
        !ktCheckArgument("alignment", alignment, {ktStackingConstraint::kFree, ktStackingConstraint::kHighEdge}))
        return nullptr;
    auto stack = std::make_unique<ktStackingConstraint>(horizontal, alignment);
    // The order of the objects is passed on as given, which is how the order of the user's clicks
    // gets from the placement tool into the stack.
    stack->SetObjects(*objects);
    return AddConstraint(std::move(stack));
}
