#include "wx/wglib/generalwindows/mwgshapepanel.h"

#include <wx/notebook.h>

#include "common/errors/kterror.h"
#include "common/geometry/polygonshapes.h"
#include "common/geometry/simpleshapes.h"
#include "ui/dialogs/controls.h"
#include "ui/dialogs/listeditorbase.h"
#include "ui/toolkit/placement.h"
#include "ui/toolkit/theme.h"
#include "wx/wglib/generalwindows/rixprofilepanel.h"
#include "wx/wglib/shapes/mwguide.h"

namespace {

constexpr int kProfilePage = 2;
int lastPage = kProfilePage;

template <class Outline>
Outline* OutlineAs(const MWGShape& shape) {
    const auto* simple = dynamic_cast<const MWGSimpleShape*>(&shape);
    return simple ? dynamic_cast<Outline*>(&simple->GetShape()) : nullptr;
}

/// What numbers the holes.
auto LatticeOf(const MWGHoleyFibre& fibre) {
    return std::tuple(fibre.latticeperiod.GetValue(), fibre.numrings.GetValue(), fibre.boundarydistance.GetValue());
}

}  // namespace

/// The list of a polygon's vertices.
class PolygonPanel : public ListEditorPanel {
public:
    PolygonPanel(wxWindow* parent, ktNameSpace* nameSpace) : ListEditorPanel(parent, "IDP_MWGS_POLYGON") {
        SetNameSpace(nameSpace);
        FindChild("IDC_DATALIST")->SetFont(ktFixedPitchFont());
        DConnect(selection_.x, "IDC_X");
        DConnect(selection_.y, "IDC_Y");
    }

    void Load(const KTPolygon& polygon) {
        vertices_.clear();
        for (const CMDPoint& point : polygon.plist) vertices_.push_back({point.x, point.y});
        SetListSelection(1);
    }
    void Store(KTPolygon& polygon) const {
        polygon.plist.unalloc();
        for (const Vertex& vertex : vertices_) {
            polygon.plist.append(CMDPoint());
            polygon.plist.last_cpt().x = vertex.x;
            polygon.plist.last_cpt().y = vertex.y;
        }
    }

    void OnGetSelectionString(KTString& text) override {
        text = ktFormat("(%-9.14g %-9.14g)", selection_.x.GetValue(), selection_.y.GetValue());
    }
    bool OnDeleteElt(int index) override {
        if (vertices_.size() <= 3) return error.set("polygons must have at least three points\n"), false;
        vertices_.erase(At(index));
        return true;
    }
    void OnInsertNewElt(int index, const KTString&) override { vertices_.insert(At(index), Vertex()); }
    void OnCopyListEltToSelection(int index) override { selection_ = *At(index); }
    void OnCopySelectionToListElt(int index) override { *At(index) = selection_; }
    void OnCopyEltToClipboard(int index) override { clipboard_ = *At(index); }
    void OnPasteElt(int index) override { vertices_.insert(At(index), clipboard_); }
    int OnGetNumElts() override { return static_cast<int>(vertices_.size()); }

private:
    struct Vertex {
        ktParameter<double> x, y;
    };

    std::vector<Vertex>::iterator At(int index) { return vertices_.begin() + (index - 1); }

    std::vector<Vertex> vertices_;
    Vertex selection_, clipboard_;
};

std::vector<std::string> GetAlignmentTexts() {
    std::vector<std::string> texts;
    for (int alignment = MWGShape::kOrigin; alignment <= MWGShape::kUpperEdgeFromCentre; ++alignment)
        texts.emplace_back(MWGShape::GetAlignmentText(alignment));
    return texts;
}

MWGShapePanel::MWGShapePanel(wxWindow* parent, MWGuide& guide, MWGShape* const& shape)
    : WGPanel(parent, "IDP_MWGSHAPEEDIT", guide.GetNameSpace()),
      shape_(shape),
      pages_(static_cast<wxNotebook*>(FindChild("IDC_PARAMETERSET"))) {
    DConnect(copy_.xposn, "IDC_XPOSN");
    DConnect(copy_.yposn, "IDC_YPOSN");
    DConnect(copy_.xalign, "IDC_XALIGN", GetAlignmentTexts());
    DConnect(copy_.yalign, "IDC_YALIGN", GetAlignmentTexts());
    DConnect(copy_.placement.angle, "IDC_ROTATIONANGLE");
    DConnect(copy_.nxhint, "IDC_NXHINT");
    DConnect(copy_.nyhint, "IDC_NYHINT");

    wxWindow& geometry = *FindChild("IDC_GEOMETRY");
    sizePanel_ = new WGPanel(geometry.GetParent(), "IDP_MWGS_RECTANGLE", GetNameSpace());
    sizePanel_->DConnect(width_, "IDC_WIDTH");
    sizePanel_->DConnect(height_, "IDC_HEIGHT");
    polygonPanel_ = new PolygonPanel(geometry.GetParent(), GetNameSpace());
    fibrePanel_ = new WGPanel(geometry.GetParent(), "IDP_MWGS_HOLEYFIBRE", GetNameSpace());
    ConnectHoleyFibre();
    wgStackPanels({sizePanel_, polygonPanel_, fibrePanel_}, geometry);

    wxWindow& profile = *FindChild("IDC_PROFILE");
    profilePanel_ = new RixProfilePanel(profile.GetParent(), guide, copy_);
    profilePanel_->onProfileSize = [this](double width, double height) {
        if (shape_->GetShapeType() == MWGShape::kHoleyFibre) return;
        GetData();
        shape_->SetSize(width, height);
        SetData();
    };
    wgPlacePanel(*profilePanel_, profile);

    pages_->ChangeSelection(lastPage);
    pages_->Bind(wxEVT_NOTEBOOK_PAGE_CHANGED, [](wxBookCtrlEvent& event) { lastPage = event.GetSelection(); });
}

void MWGShapePanel::ConnectHoleyFibre() {
    fibrePanel_->DConnect(copy_.holeradius, "IDC_HOLE_RADIUS");
    fibrePanel_->DConnect(copy_.latticeperiod, "IDC_LATTICE_PERIOD");
    fibrePanel_->DConnect(copy_.numrings, "IDC_NUM_RINGS");
    fibrePanel_->DConnect(copy_.claddingradius, "IDC_CLADDING_RADIUS");
    fibrePanel_->DConnect(copy_.boundarydistance, "IDC_DISTANCE_TO_BOUNDARY");
    fibrePanel_->DConnect(copy_.holepolygonresolution, "IDC_HOLE_POLYGON_RESOLUTION");
    fibrePanel_->DConnect(copy_.cornerrounding, "IDC_CORNER_ROUNDING");
    fibrePanel_->DConnect(copy_.roundingresolution, "IDC_ROUNDING_RESOLUTION");
    fibrePanel_->DConnect(copy_.roundingdiameter, "IDC_ROUNDING_DIAMETER");
    fibrePanel_->DConnect(copy_.hollowcorewallthickness, "IDC_HOLLOW_CORE_WALL_THICKNESS");
    fibrePanel_->DConnect(copy_.hollowcoreroundingdiameter, "IDC_HOLLOW_CORE_ROUNDING_DIAMETER");
    fibrePanel_->DConnect(copy_.holerix, "IDC_HOLERIX");
    fibrePanel_->DConnect(copy_.holealpha, "IDC_HOLEALPHA");
}

DPanel& MWGShapePanel::GetGeometryPanel() const {
    if (shape_->GetShapeType() == MWGShape::kHoleyFibre) return *fibrePanel_;
    return shape_->GetShapeType() == MWGShape::kPolygon ? static_cast<DPanel&>(*polygonPanel_) : *sizePanel_;
}

void MWGShapePanel::SetupWindow() {
    for (DPanel* panel : std::initializer_list<DPanel*>{sizePanel_, polygonPanel_, fibrePanel_, profilePanel_})
        panel->SetupWindow();
    WGPanel::SetupWindow();
}

void MWGShapePanel::SetData() {
    if (!shape_) return;
    LoadGeometry();
    DPanel& geometry = GetGeometryPanel();
    for (DPanel* panel : std::initializer_list<DPanel*>{sizePanel_, polygonPanel_, fibrePanel_})
        panel->Show(panel == &geometry);
    geometry.SetData();
    profilePanel_->SetData();
    for (const char* control : {"IDC_ROTATIONLABEL", "IDC_ROTATIONANGLE"})
        FindChild(control)->Show(&geometry != fibrePanel_);
    WGPanel::SetData();
    ktGrowToFit(geometry);
}

void MWGShapePanel::LoadGeometry() {
    if (shape_->GetShapeType() == MWGShape::kHoleyFibre) return copy_.CopyFrom(*shape_, GetNameSpace());
    copy_.MWGShape::CopyFrom(*shape_, GetNameSpace());
    if (const auto* polygon = OutlineAs<KTPolygon>(*shape_)) polygonPanel_->Load(*polygon);
    if (const auto* centred = OutlineAs<KTCentredShape>(*shape_)) width_ = centred->width, height_ = centred->height;
}

void MWGShapePanel::GetData() {
    if (!shape_) return;
    WGPanel::GetData();
    GetGeometryPanel().GetData();
    profilePanel_->GetData();
    StoreGeometry();
    // An increment is not a material. The copy keeps its name, for the user may choose "opaque" again.
    if (shape_->IsGraded() && !shape_->UsesProfile()) shape_->material = "";
}

void MWGShapePanel::StoreGeometry() {
    if (const auto* fibre = dynamic_cast<MWGHoleyFibre*>(shape_)) {
        if (LatticeOf(*fibre) != LatticeOf(copy_)) copy_.holeoverrides.unalloc();
        return shape_->CopyFrom(copy_, GetNameSpace());
    }
    shape_->MWGShape::CopyFrom(copy_, GetNameSpace());
    if (auto* polygon = OutlineAs<KTPolygon>(*shape_)) polygonPanel_->Store(*polygon);
    if (auto* centred = OutlineAs<KTCentredShape>(*shape_)) centred->width = width_, centred->height = height_;
}

void MWGShapePanel::SetTemperature(double temperature) {
    profilePanel_->SetTemperature(temperature);
}

bool MWGShapePanel::CheckEntries() {
    return !shape_ || (WGPanel::CheckEntries() && GetGeometryPanel().CheckEntries() && profilePanel_->CheckEntries());
}
