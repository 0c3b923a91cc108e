/*
 * Gives shapes their common behaviour: the object layer, snapshots and copies, the project record,
 * the script from one state to another, and the published commands. Constructors of derived
 * classes register their geometry through AdoptDimensions and AdoptFlag; snapshots and copies then
 * match the registered members by index, so both sides must have registered the same ones in the
 * same order. The writer and the reader must agree on the order of lines, and the reader stops
 * early for older minor versions. The commands that change the grading file go through
 * ChangeGradingFile, which prepares the shape at once and looks at the shared `error` to learn
 * whether that failed.
 */
#include "structure/shapes/fsshape.h"

#include "common/commands/callchecks.h"
#include "common/commands/statement.h"
#include "common/records/recordline.h"
#include "editor/document/ktdevice.h"
#include "editor/document/layercheck.h"
#include "editor/objects/choice.h"
#include "editor/objects/diffscript.h"
#include "editor/objects/ktcopymap.h"
#include "editor/placed/ktplacedshape.h"
#include "structure/document/ktsubgridregion.h"
#include "structure/grading/fsprofile.h"
#include "structure/shapes/gradingfunction.h"

KT_IMPLEMENT_CLASS_NO_FACTORY(FsShape, ktAppPlacedObject)

namespace {

// The squared distance from the origin: 0 at the origin itself, and 0.36 + 0.64 = 1 at x = 0.6, y
// = 0.8, z = 0.
constexpr const char* kDefaultFunction = "x*x + y*y + z*z";

// The index is asked of the shape rather than kept in a field of it, so this line works on a bare
// int.
constexpr ktRecordLine kLayer("objectlayerindex", std::identity());
constexpr ktRecordLine kNegative("negative", &FsShape::negative);
constexpr ktChoice kGradings{FsShape::kNoGrading, FsShape::kGradingFile};
constexpr ktRecordLine kGrading("grading", &FsShape::grading);  // since 1.1, as is the next
constexpr ktRecordLine kFunction("gradinggenericfunction", &FsShape::gradingGenericFunction);
constexpr ktRecordLine kFile("gradingfilepath", &FsShape::gradingFilePath);  // since 1.2, as is the next
constexpr ktRecordLine kResize("resizetogradingfile", &FsShape::resizeToGradingFile);

// The values carry no names: entry i belongs to dimensions_[i]. The flag stays false for a shape
// that has adopted none.
struct DimensionsSnapshot : ktPlacedSnapshot {
    std::vector<ktParameter<double>> dimensions;
    bool flag = false;
};

/// Any text but "0" and "1" leaves the flag as it is.
bool FlagFrom(const KTString& text, bool present) {
    return text == "1" || (present && text != "0");
}

/// A file that cannot be loaded leaves the shape with what it had.
void ChangeGradingFile(FsShape& shape, auto change) {
    const ktChange ofShape(shape);
    // SetGradingFilePath chooses kGradingFile as well, so the grading has to be saved along with
    // the path and the flag.
    const auto before = std::tuple(shape.grading, shape.gradingFilePath, shape.resizeToGradingFile);
    change();
    shape.PrepareForUse();
    if (!error) return;
    std::tie(shape.grading, shape.gradingFilePath, shape.resizeToGradingFile) = before;
    const ErrorSetAside failure;
    // The failed load has left the shape without a profile, so the former settings are prepared
    // anew. Whatever error this second run raises is cleared by the reset below.
    shape.PrepareForUse();
    error.reset();
}

}  // namespace

FsShape::FsShape() : gradingGenericFunction(kDefaultFunction) {}

// Defined here because deleting the unique_ptr members needs the complete types, which the header
// only declares.
FsShape::~FsShape() = default;

// Layer

void FsShape::SetObjectLayerIndex(int index) {
    const ktDevice* document = GetDevice();
    if (document && document->AcceptsObjectLayer(*this, index)) SetObjectLayer(document->GetObjectLayer(index), true);
}

void FsShape::OnPaste(ktDevice& document) {
    // The shape still refers to its former layer here. Only the number carries over: layer 3
    // becomes layer 3 of the new document, or no layer at all when that one is missing or of the
    // wrong kind.
    const int index = GetObjectLayerIndex();
    SetObjectLayer(document.AcceptsObjectLayer(*this, index) ? document.GetObjectLayer(index) : nullptr, true);
}

// Snapshots and copies

/// Those of a derived class go in front: they depend on their base's, and are named first in warnings.
void FsShape::AdoptDimensions(std::initializer_list<Dimension> dimensions) {
    // Base constructors run first, so a later call comes from a more derived class. If the base
    // adopted SizeY, SizeZ, SizeX and a derived class then adopts T, the list reads T, SizeY,
    // SizeZ, SizeX.
    dimensions_.insert(dimensions_.begin(), dimensions);
}

bool FsShape::IsExpressionFree() const {
    return ktAppPlacedObject::IsExpressionFree() &&
           std::ranges::all_of(dimensions_, [](const Dimension& each) { return each.parameter->IsValue(); });
}

std::unique_ptr<ktPlacementSnapshot> FsShape::SavePlacementSnapshot() {
    auto snapshot = std::make_unique<DimensionsSnapshot>();
    FillSnapshot(*snapshot);
    snapshot->dimensions.resize(dimensions_.size());
    for (std::size_t i = 0; i < dimensions_.size(); ++i)
        SaveParameter(snapshot->dimensions[i], *dimensions_[i].parameter);
    snapshot->flag = flag_ && *flag_;
    return snapshot;
}

void FsShape::RestorePlacementSnapshot(const ktPlacementSnapshot& snapshot) {
    // The cast and the indexing below are unchecked: the snapshot must come from
    // SavePlacementSnapshot of a shape with the same list of dimensions.
    const auto& saved = static_cast<const DimensionsSnapshot&>(snapshot);
    const ktChange change(*this);
    if (flag_) *flag_ = saved.flag;
    for (std::size_t i = 0; i < dimensions_.size(); ++i)
        RestoreParameter(*dimensions_[i].parameter, saved.dimensions[i], dimensions_[i].name);
    ktAppPlacedObject::RestorePlacementSnapshot(snapshot);
}

void FsShape::CopyFrom(const ktAppObject& source, ktCopyMap& map) {
    ktAppPlacedObject::CopyFrom(source, map);
    const auto& shape = static_cast<const FsShape&>(source);
    CopyLines(*this, shape, kNegative, kGrading, kFunction, kFile, kResize);
    // The copy gets a profile of its own, so neither shape depends on the lifetime of the other. A
    // profile left over while another grading is chosen is not taken along.
    profile_ = shape.HasGradingProfile() ? std::make_unique<FsProfile>(*shape.profile_) : nullptr;
    ktNameSpace* scope = GetNameSpace();
    // The source must be of the same class: its list is read at the same indices, and its flag_ is
    // dereferenced whenever this shape has one. The pointers themselves are not copied, since they
    // point into their own shape.
    for (std::size_t i = 0; i < dimensions_.size(); ++i)
        dimensions_[i].parameter->CopyFrom(scope, *shape.dimensions_[i].parameter);
    if (flag_) *flag_ = *shape.flag_;
}

void FsShape::ConvertFromObsolete(ktAppPlacedShapeObject& obsolete) {
    ktCopyMap map;
    // The base version is called by name because FsShape::CopyFrom would cast the source to an
    // FsShape and read grading, profile and dimensions from it.
    ktAppPlacedObject::CopyFrom(obsolete, map);
    SetObjectLayer(obsolete.GetObjectLayer(), true);
    negative = obsolete.IsNegative();
    grading = kNoGrading;
}

KTString FsShape::GetDiffScript(ktAppObject& edited, const ktCopyMap& map) {
    const auto& shape = static_cast<const FsShape&>(edited);
    KTString script = ktAppPlacedObject::GetDiffScript(edited, map);
    if (const int index = shape.GetObjectLayerIndex(); index != GetObjectLayerIndex())
        script += ktScriptLine(Call(GetPath(), "setobjectlayerindex", index));
    return script + GetGradingFileScript(shape);
}

// This shape is the state before and `edited` the state after; the lines returned lead from the
// one to the other. The result is empty when path, flag and use of the file are unchanged.
KTString FsShape::GetGradingFileScript(const FsShape& edited) const {
    const bool usesFile = edited.grading == kGradingFile;
    // Grading by the file is newly chosen. Even with an unchanged path the command is then needed,
    // because assigning the grading alone would not load the file.
    const bool takesUpFile = usesFile && grading != kGradingFile && !edited.gradingFilePath.Empty();
    KTString script = "";
    // Follows the value that the flag will have once the lines written so far have run.
    bool resize = resizeToGradingFile;
    if (edited.gradingFilePath != gradingFilePath || takesUpFile) {
        // The command grades by the file whatever was chosen: then it must not resize, and the choice follows again.
        resize = usesFile && edited.resizeToGradingFile;
        // Say the path changes while the grading is 1 and the flag is true on both sides. The
        // command is then given false, the grading is set back to 1, and setresizetogradingfile
        // restores true at the end.
        script += ktScriptLine(resize == resizeToGradingFile
                                   ? Call(GetPath(), "prepareforuse", edited.gradingFilePath)
                                   : Call(GetPath(), "prepareforuse", edited.gradingFilePath, resize));
        if (!usesFile) script += ktScriptLine(Assign(GetPath(), "grading", edited.grading));
    }
    if (edited.resizeToGradingFile != resizeToGradingFile || edited.resizeToGradingFile != resize)
        script += ktScriptLine(Call(GetPath(), "setresizetogradingfile", edited.resizeToGradingFile));
    return script;
}

// Record

bool FsShape::WriteContent(FBuff& out) {
    if (!ktAppPlacedObject::WriteContent(out)) return false;
    kLayer.Write(out, GetObjectLayerIndex());
    return WriteLines(out, *this, kNegative, kGrading, kFunction, kFile, kResize);
}

bool FsShape::ReadContent(TextBlock& in) {
    return ktAppPlacedObject::ReadContent(in) && ReadObjectLayer(in) && kNegative.Read(in, *this, "shape") &&
           ReadGrading(in);
}

bool FsShape::ReadObjectLayer(TextBlock& in) {
    int index = 0;
    if (!kLayer.Read(in, index, "shape")) return false;
    const ktDevice* document = GetDevice();
    // A missing layer and a layer of the wrong kind are told apart only for the message; either
    // one refuses the whole record, whereas a bad grading further down is merely reset.
    if (!document || !document->GetObjectLayer(index))
        return ktRefuseLine("Invalid object layer index: %d\n   in shape parameters: %s", index, in.getLastLine());
    if (!document->AcceptsObjectLayer(*this, index))
        return ktRefuseLine(
            "Invalid object layer index: %d\n   in shape parameters: %s   specified object layer is not a %s layer\n",
            index, in.getLastLine(), Is3D() ? "3D object" : "mask");
    SetObjectLayerIndex(index);
    return true;
}

bool FsShape::ReadGrading(TextBlock& in) {
    // Defaults come first, because older records end early: minor version 0 has none of these
    // lines, version 1 has the grading and the function, and version 2 adds the path and the flag.
    // The file is not loaded here; that is left to PrepareForUse.
    grading = kNoGrading;
    gradingGenericFunction = kDefaultFunction;
    gradingFilePath = "";
    resizeToGradingFile = false;
    profile_ = nullptr;
    if (in.getMinorVer() < 1) return true;

    if (!kGrading.Read(in, *this, "shape")) return false;
    // Both bounds are valid, so 1 and 9 pass while 0 and 10 become kNoGrading. Reading goes on
    // afterwards, as the remaining lines still have to be consumed.
    if (grading < kGradings.first || grading > kGradings.last) {
        wlprintf(  // a statement can assign any number, and that must not cost the project
            "Invalid grading: %d\n   grading must be between 1 and 9 inclusive for no grading, grading in the "
            "positive/negative x/y/z-direction, or generic grading\n   grading set to none\n",
            grading);
        grading = kNoGrading;
    }
    if (!ktReadQuotedLine(in, gradingGenericFunction, "shape", kFunction.Comment())) return false;
    return in.getMinorVer() < 2 ||
           (ktReadQuotedLine(in, gradingFilePath, "shape", kFile.Comment()) && kResize.Read(in, *this, "shape"));
}

bool FsShape::WarnOfInvalidGeometry(const char* subject, const TextBlock& in) const {
    if (!IsGeometryValid()) wlprintf("Invalid %s geometry: %s", subject, in.getLastLine());
    return true;
}

// Commands

void FsShape::PrepareForUseCommand(KTCommandArgList& call) {
    if (!ktCheckCount(call, 1, 2)) return;
    ChangeGradingFile(*this, [&] {
        SetGradingFilePath(call[1].Text());
        // Without a second argument the flag keeps its value. Both settings are made before the
        // shape is prepared, so the file is loaded just once with the final choice.
        if (call.nargs() == 2) SetResizeToGradingFile(FlagFrom(call[2].Text(), resizeToGradingFile));
    });
}

void FsShape::OnPublish() {
    ktAppPlacedObject::OnPublish();
    PublishVar("negative", negative,
               "1 for a negative shape, i.e. to subtract from other shapes in the same object layer, or 0 for a "
               "positive shape");
    ktPublishChoice(
        *this, "grading", grading, kGradings,
        "1 for no grading, 2/3 for grading in the positive/negative x-direction, 4/5 for grading in the "
        "positive/negative y-direction, 6/7 for grading in the positive/negative z-direction, 8 for generic "
        "grading (applies only if the shape is positive and in a graded mask layer)");
    PublishVar("gradinggenericfunction", gradingGenericFunction,
               "0.0 for the ungraded material through 1.0 for the graded material as a function of x, y and z (applies "
               "only if the shape is positive and in a graded mask layer and grading is generic)");

    PublishCommand("getobjectlayerindex", &FsShape::GetObjectLayerIndex,
                   "(): get the index of the object layer of the shape");
    const auto setLayer = [this](int index) {
        // SetObjectLayerIndex ignores an unsuitable index silently, so the command checks it
        // beforehand.
        if (ktCheckObjectLayer(GetDevice(), *this, index)) SetObjectLayerIndex(index);
    };
    PublishCommand("setobjectlayerindex", setLayer, "( index ): set the index of the object layer of the shape");
    PublishFunction("prepareforuse", &FsShape::PrepareForUseCommand,
                    "( filepath[, resizetogradingfile] ): file should contain numbers between 0 and 1 only, Mask2DRIX "
                    "and Mask2DGradedRix define the range "
                    "(applies only if the shape is positive and in a graded mask layer)");
    PublishCommand(
        "setresizetogradingfile",
        [this](const KTString& flag) {
            // Takes effect at once, since the shape is prepared again; if that fails, the flag
            // returns to its former value.
            ChangeGradingFile(*this, [&] { SetResizeToGradingFile(FlagFrom(flag, resizeToGradingFile)); });
        },
        "( flag ): true to resize the shape to fit dimensions from the grading file");
    PublishCommand(
        "setsubgridregion",
        [this](const KTString& factor, const KTString& z, const KTString& x, const KTString& y) {
            SetShapeSubGridRegion(*this, factor, z, x, y);
        },
        "( factor, borderz, borderx, bordery ): give the shape a sub-gridding region, or change it");
    PublishCommand(
        "removesubgridregion", [this] { RemoveShapeSubGridRegion(*this); },
        "(): remove the sub-gridding region of the shape");
}
