// The display options of array charts and of vector charts.

#include <wx/notebook.h>
#include <wx/radiobox.h>
#include <wx/sizer.h>

#include <algorithm>
#include <cmath>
#include <numbers>

#include "ui/charts/maps/colourpatches.h"
#include "ui/charts/maps/maplevels.h"
#include "ui/charts/maps/vzarrayw.h"
#include "ui/charts/maps/vzvectorw.h"
#include "ui/dialogs/controls.h"

namespace {

// Stands in for a number of colour levels that is too small to use, where no earlier setting is
// restored.
constexpr int kUsualLevels = 80;

/// A page that edits one record and can make it the default.
class Page : public DPaintPanel {
public:
    // The button first checks the entries and then reads them, so SetAsDefault finds the record up
    // to date. The handler runs after construction, when GetData and SetAsDefault reach the
    // derived page's versions.
    Page(wxWindow* parent, const char* name, const char* defaultButton = "IDC_SETDEF") : DPaintPanel(parent, name) {
        OnChange(defaultButton, [this] {
            if (!CheckEntries()) return;
            GetData();
            SetAsDefault();
        });
    }

    void SetData() override {
        DPaintPanel::SetData();
        // Comes after the controls are filled, because some pages decide by the state of a check
        // box.
        EnableControls();
    }

protected:
    virtual void SetAsDefault() = 0;
    virtual void EnableControls() {}

    // Adds an action to a control, which may also be bound to a variable by another DConnect. The
    // action is copied into the handler, so a lambda passed here may be a temporary, but what it
    // captures must live on.
    void OnChange(const char* control, std::function<void()> action) {
        DConnect([action](const char*, DDialogB*, void*) { action(); }, control);
    }
    void EnableAll(std::initializer_list<const char*> controls, bool on) {
        for (const char* control : controls) FindChild(control)->Enable(on);
    }
    /// What the three flat views have in common.
    void ConnectGrounds(auto& record, const char* windowPatch, const char* windowButton) {
        // The records are unrelated types that merely share these field names, hence the `auto`
        // parameter. The window's controls are passed in because the slice page names them
        // differently.
        ConnectColour(record.widgetColour, windowPatch, windowButton);
        ConnectColour(record.graphColour, "IDC_GRAPHCOLOUR", "IDC_EDITGRAPHCOLOUR");
        ConnectNamedColour(record.axisColour, "IDC_AXISCOLOUR", "IDC_EDITAXISCOLOUR");
        DConnect(record.widgetIsTransparent, "IDC_WIDGETISTRANSPARENT");
        DConnect(record.graphIsTransparent, "IDC_GRAPHISTRANSPARENT");
    }
    /// And the two 3D views.
    void ConnectBox(auto& record) {
        ConnectColour(record.widgetColour, "IDC_WINCOLOUR", "IDC_EDITWINCOLOUR");
        ConnectColour(record.wallColour, "IDC_WALLCOLOUR", "IDC_EDITWALLCOLOUR");
        ConnectNamedColour(record.axisPlanesColour, "IDC_AXISPLANECOLOUR", "IDC_EDITAXISPLANECOLOUR");
    }
};

// Splits the single 3D type of the configuration into a view and a shading, which are separate
// controls, and joins them again in GetData. The two layer positions are likewise kept as numbers
// for their controls.
class ModesPage : public Page {
public:
    // Any type other than flat or slices counts as a box. Shading is set just for the Gouraud
    // type, so a chart that opens flat or as slices becomes a mesh when the user switches to the
    // box without touching the shading.
    ModesPage(wxWindow* parent, vzArrayCfg& cfg)
        : Page(parent, "IDD_DISPLAYMODES"),
          cfg_(cfg),
          view_(cfg.type3d == kvzFlatView    ? kFlat
                : cfg.type3d == kvzSliceView ? kSlices
                                             : kBox),
          shaded_(cfg.type3d == kvzGouraudView),
          contoursOnTop_(cfg.contourPosition == kvzLayerOnTop),
          mapOnTop_(cfg.colourMapPosition == kvzLayerOnTop) {
        DConnect(view_, "IDC_VIEWTYPE");
        DConnect(shaded_, "IDC_THREEDMODES");
        DConnect(cfg.isContourShown, "IDC_CONTOUR");
        DConnect(cfg.isColourMapShown, "IDC_COLOURMAP");
        DConnect(contoursOnTop_, "IDC_CONTOURPOSITION");
        DConnect(mapOnTop_, "IDC_COLOURMAPPOSITION");
        // The action depends on what was changed: switching off the contours brings in the colour
        // map, and switching off the map brings in the contours. Going to the flat view with
        // neither shown turns on the contours.
        OnChange("IDC_VIEWTYPE", [this] { KeepOneLayer(cfg_.isContourShown); });
        OnChange("IDC_CONTOUR", [this] { KeepOneLayer(cfg_.isColourMapShown); });
        OnChange("IDC_COLOURMAP", [this] { KeepOneLayer(cfg_.isContourShown); });
    }

    void GetData() override {
        Page::GetData();
        // Needs the values that the base class has just read. The shading matters in the box view
        // alone: box with shading 1 gives the Gouraud type, with 0 the mesh, while flat and slices
        // ignore it.
        cfg_.type3d = view_ == kFlat     ? kvzFlatView
                      : view_ == kSlices ? kvzSliceView
                      : shaded_          ? kvzGouraudView
                                         : kvzMeshView;
        cfg_.contourPosition = contoursOnTop_ ? kvzLayerOnTop : kvzLayerAtBottom;
        cfg_.colourMapPosition = mapOnTop_ ? kvzLayerOnTop : kvzLayerAtBottom;
    }

private:
    // These numbers are exchanged with IDC_VIEWTYPE, so changing their order changes which of its
    // choices means which view.
    enum View : int { kBox, kFlat, kSlices };

    /// A flat view without any layer would be empty.
    void KeepOneLayer(bool& fallback) {
        // Reads the controls first, since the test needs their new state. SetData afterwards shows
        // the layer that was turned on and enables the controls that suit the view.
        GetData();
        if (view_ == kFlat && !cfg_.isContourShown && !cfg_.isColourMapShown) fallback = true;
        SetData();
    }

    void EnableControls() override {
        // Goes by view_, not by the control, so view_ must be current; KeepOneLayer sees to that
        // by calling GetData before SetData. Shading and layer positions apply to the box, while
        // the layers themselves can be chosen in the flat view too.
        EnableAll(
            {"IDC_THREEDMODES", "IDC_CONTOURPOSITION", "IDC_COLOURMAPPOSITION", "IDC_CONTOURTEXT", "IDC_COLOURMAPTEXT"},
            view_ == kBox);
        EnableAll({"IDC_TWODOPT", "IDC_CONTOUR", "IDC_COLOURMAP"}, view_ != kSlices);
        constexpr int kHiddenLineItem = 2;
        // Items count from 0, so this is the third one. It is switched off after the whole box has
        // been handled above, and stays off in every view.
        DDTrapClass<wxRadioBox>(*FindChild("IDC_THREEDMODES")).Enable(kHiddenLineItem, false);
    }

    void SetAsDefault() override {
        // Copies just the fields that this page edits, so that the defaults of the other pages are
        // left as they are.
        vzp().type3d = cfg_.type3d;
        vzp().isContourShown = cfg_.isContourShown;
        vzp().isColourMapShown = cfg_.isColourMapShown;
        vzp().contourPosition = cfg_.contourPosition;
        vzp().colourMapPosition = cfg_.colourMapPosition;
    }

    vzArrayCfg& cfg_;
    int view_, shaded_, contoursOnTop_, mapOnTop_;
};

// Edits the record directly through its bindings, with no values of its own to convert, so the
// inherited GetData is enough.
class MeshPage : public Page {
public:
    MeshPage(wxWindow* parent, vzMeshProperties& mesh) : Page(parent, "IDD_MESH"), mesh_(mesh) {
        ConnectBox(mesh);
        ConnectColour(mesh.topColour, "IDC_TOPCOLOUR", "IDC_EDITTOPCOLOUR");
        ConnectColour(mesh.bottomColour, "IDC_BOTTOMCOLOUR", "IDC_EDITBOTTOMCOLOUR");
        ConnectColour(mesh.meshColour, "IDC_PENCOLOUR", "IDC_EDITPENCOLOUR");
        DConnect(mesh.isTransparent, "IDC_ISTRANSPARENT");
        DConnect(mesh.areWallsTransparent, "IDC_ISWALLTRANSPARENT");
    }

private:
    void SetAsDefault() override { vzp().meshProp = mesh_; }

    vzMeshProperties& mesh_;
};

// Turns the light direction into two angles for sliders and back. The angle from the z axis and
// the angle round it each cover -50 to 50, in steps of pi/100 and pi/50.
class GouraudPage : public Page {
public:
    GouraudPage(wxWindow* parent, vzGouraudProperties& shading) : Page(parent, "IDD_GOURAUD"), shading_(shading) {
        const double x = shading.lightDirX, y = shading.lightDirY, z = shading.lightDirZ;
        // A zero direction has no angles, so both sliders then stay in the middle at 0.
        if (x != 0 || y != 0 || z != 0) {
            // The angle from z runs from 0 to pi, or 0 to 100 steps, and is shifted to start at
            // -50. Light along z gives -50, light along x gives 0. The slack is added before the
            // cast cuts off the fraction, so that 49.99999 counts as 50.
            theta_ = static_cast<int>(std::atan2(std::hypot(x, y), z) / kThetaStep + kSlack) - kSliderEnd;
            // This angle can be negative and the cast cuts towards zero, so the slack must enlarge
            // the magnitude instead of being added: 25 becomes 25.0025 and -25 becomes -25.0025,
            // and both keep their position.
            phi_ = static_cast<int>(std::atan2(y, x) / kPhiStep * (1 + kSlack));
        }
        ConnectBox(shading);
        ConnectScheme(shading.fillSchemeIdx, "IDC_SHADESCHEME", "IDC_EDITSHADESCHEME");
        DConnect(theta_, "IDC_LIGHTTHETA");
        DConnect(phi_, "IDC_LIGHTPHI");
        DConnect(shading.widgetIsTransparent, "IDC_WIDGETISTRANSPARENT");
        DConnect(shading.wallsAreTransparent, "IDC_WALLSARETRANSPARENT");
    }

    /// The sliders are coarser than the direction, which therefore stays until one is moved.
    void GetData() override {
        // Remembered before the base class overwrites the positions. Without the comparison,
        // merely accepting the dialog would round the direction to the nearest slider steps below
        // it.
        const PointT before(theta_, phi_);
        Page::GetData();
        if (before == PointT(theta_, phi_)) return;
        // The inverse of the constructor's conversion, giving a vector of length 1. Sliders at 0
        // and 0 mean angles of pi/2 and 0, which is light along x.
        const double theta = (theta_ + kSliderEnd) * kThetaStep, phi = phi_ * kPhiStep;
        shading_.lightDirX = static_cast<float>(std::sin(theta) * std::cos(phi));
        shading_.lightDirY = static_cast<float>(std::sin(theta) * std::sin(phi));
        shading_.lightDirZ = static_cast<float>(std::cos(theta));
    }

private:
    static constexpr int kSliderEnd = 50;
    static constexpr double kThetaStep = std::numbers::pi / (2 * kSliderEnd), kPhiStep = 2 * kThetaStep;
    /// Lets a direction that came from the sliders find their positions again.
    static constexpr double kSlack = 1e-4;

    void SetAsDefault() override {
        // The reference is to the stored default, so the scaling below leaves the page's own
        // record alone.
        vzGouraudProperties& stored = vzp().gorProp = shading_;
        const vzGouraudProperties usual;
        // Taken before the components are overwritten, so all three are divided by the same
        // length: (0, 3, 4) becomes (0, 0.6, 0.8). A zero vector is replaced by the direction of a
        // newly made record.
        const float length = std::hypot(stored.lightDirX, stored.lightDirY, stored.lightDirZ);
        stored.lightDirX = length > 0 ? stored.lightDirX / length : usual.lightDirX;
        stored.lightDirY = length > 0 ? stored.lightDirY / length : usual.lightDirY;
        stored.lightDirZ = length > 0 ? stored.lightDirZ / length : usual.lightDirZ;
    }

    vzGouraudProperties& shading_;
    int theta_ = 0, phi_ = 0;
};

class ContourPage : public Page {
public:
    // The control shows how many labels fall on a hundred points, while the record holds the space
    // between them. A space of 30 shows as 3; a space of 3 would give 33 and is cut to 20.
    ContourPage(wxWindow* parent, vzContourProperties& contours)
        : Page(parent, "IDD_CONTOUR"),
          contours_(contours),
          density_(std::min(Inverse(contours.contourlabelspace), kMostLabels)) {
        ConnectGrounds(contours, "IDC_WINCOLOUR", "IDC_EDITWINCOLOUR");
        ConnectColour(contours.penColour, "IDC_PENCOLOUR", "IDC_EDITPENCOLOUR");
        DConnect(contours.interval, "IDC_INTERVAL", "%.5g");
        DConnect(contours.contourLabels, "IDC_CONTOURLABELS");
        DConnect(density_, "IDC_LABELSPACE");
        OnChange("IDC_CONTOURLABELS", [this] { EnableControls(); });
    }

    void GetData() override {
        const int before = density_;
        Page::GetData();
        // Written just on a change, because the division does not reverse exactly: a space of 30
        // shows as 3, and 3 would come back as 33.
        if (density_ != before) contours_.contourlabelspace = Inverse(density_);
    }

private:
    static constexpr int kMostLabels = 20;

    /// Between the points from one label to the next and the labels on a hundred points.
    static int Inverse(int number) { return number > 0 ? 100 / number : 0; }

    void EnableControls() override {
        // Asks the check box itself, so that a click takes effect before the record has been read
        // from the controls.
        EnableAll({"IDC_LABELSPACE", "IDC_NOOFLABELSTEXT"}, IsDlgButtonChecked("IDC_CONTOURLABELS"));
    }
    void SetAsDefault() override { vzp().conProp = contours_; }

    vzContourProperties& contours_;
    int density_;
};

class ColourMapPage : public Page {
public:
    ColourMapPage(wxWindow* parent, vzColourMapProperties& map) : Page(parent, "IDD_COLMAP"), map_(map) {
        ConnectGrounds(map, "IDC_WINCOLOUR", "IDC_EDITWINCOLOUR");
        ConnectScheme(map.fillSchemeIdx, "IDC_CURRSCHEME", "IDC_EDITMAPSCHEMEBUTTON");
        DConnect(map.nlevels, "IDC_NLEVELS");
    }

private:
    void SetAsDefault() override {
        vzp().colMapProp = map_;
        // Corrects the level count in the default alone; the edited record keeps what was typed.
        // CmDisplOpt makes its own correction when the dialog is accepted.
        vzp().colMapProp.nlevels = map_.nlevels > 0 ? vzUsableLevels(map_.nlevels) : kUsualLevels;
    }

    vzColourMapProperties& map_;
};

class SlicePage : public Page {
public:
    SlicePage(wxWindow* parent, vzSlicePlotProperties& slices) : Page(parent, "IDD_SLICEPLOT"), slices_(slices) {
        ConnectGrounds(slices, "IDC_WIDGETCOLOUR", "IDC_EDITWIDGETCOLOUR");
        ConnectColour(slices.penColour, "IDC_PENCOLOUR", "IDC_EDITPENCOLOUR");
        ConnectColour(slices.sliceColour, "IDC_SLICECOLOUR", "IDC_EDITSLICECOLOUR");
        DConnect(slices.dispmt, "IDC_DISPLACEMENT");
        DConnect(slices.theta, "IDC_THETA", "%.5g");
        DConnect(slices.doRows, "IDC_DOROWS");
    }

private:
    void SetAsDefault() override { vzp().sliceProp = slices_; }

    vzSlicePlotProperties& slices_;
};

class DisplayOptionsDialog : public DDialog {
public:
    // All pages refer to parts of the same configuration, which must outlive the dialog. Being a
    // copy made by the caller, it can be changed freely while the dialog is open.
    DisplayOptionsDialog(wxWindow* parent, vzArrayCfg& cfg) : DDialog(parent, "IDD_VZADISPLOPT") {
        constexpr int kNotebookId = 1000;
        wxNotebook* const book = &DDTrapClass<wxNotebook>(*FindChild(kNotebookId));
        const auto add = [&](Page* page, const char* title) {
            // The notebook is the page's parent and destroys it, so there is no delete. The page
            // is also made a slave panel, which brings it into the dialog's own handling of data.
            book->AddPage(page, title);
            AddSlavePanel(page);
        };
        add(new ModesPage(book, cfg), "Display Modes");
        add(new MeshPage(book, cfg.meshProp), "Mesh Plot");
        add(new GouraudPage(book, cfg.gorProp), "Gouraud Plot");
        add(new ContourPage(book, cfg.conProp), "Contour Plot");
        add(new ColourMapPage(book, cfg.colMapProp), "Colour Map");
        add(new SlicePage(book, cfg.sliceProp), "Slice Plot");

        // The toolkit's best size leaves out the tabs, and would hide some of them.
        int tabs = 0;
        // Adds up the width of each title and a margin scaled to the display. A height of -1 sets
        // no minimum in that direction.
        for (std::size_t page = 0; page < book->GetPageCount(); ++page)
            tabs += GetTextExtent(book->GetPageText(page)).x + FromDIP(kTabMargins);
        book->SetMinSize({tabs, -1});
    }

private:
    static constexpr int kTabMargins = 46;
};

class VectorPage : public Page {
public:
    // Its button for the default has another name than on the array pages, so the name is passed
    // to the base class.
    VectorPage(wxWindow* parent, vzVectorPlotProperties& vectors)
        : Page(parent, "IDD_VECTOR", "IDC_SETASDEFAULT"), vectors_(vectors) {
        ConnectColour(vectors.widgetColour, "IDC_WIDGETCOLOUR", "IDC_EDITWIDGETCOLOUR");
        ConnectColour(vectors.graphColour, "IDC_GRAPHCOLOUR", "IDC_EDITGRAPHCOLOUR");
        ConnectColour(vectors.penColour, "IDC_PENCOLOUR", "IDC_EDITPENCOLOUR");
        ConnectNamedColour(vectors.axisColour, "IDC_AXESCOLOUR", "IDC_EDITAXESCOLOUR");
        ConnectScheme(vectors.fillSchemeIdx, "IDC_FILLSCHEMEIDX", "IDC_EDITMAPSCHEME");
        ConnectScheme(vectors.penSchemeIdx, "IDC_PENSCHEMEIDX", "IDC_EDITCOLOURSCHEME");
        DConnect(vectors.noOfThicknesses, "IDC_THICKNESSES");
        DConnect(vectors.hasColourMap, "IDC_USECOLOURMAP");
        DConnect(vectors.noOfColLevels, "IDC_COLOURLEVELS");
        DConnect(vectors.usePenScheme, "IDC_USEPENSCHEME");
        OnChange("IDC_USEPENSCHEME", [this] { EnableControls(); });
    }

    void GetData() override {
        constexpr int kThickest = 40;
        Page::GetData();
        // A number outside 1 to 40 is replaced by 1, not brought to the nearer end: 41 becomes 1.
        if (vectors_.noOfThicknesses < 1 || vectors_.noOfThicknesses > kThickest) vectors_.noOfThicknesses = 1;
        // Corrected here, so the accepted record and the default both get a usable count. Entering
        // 1 gives 80 levels.
        vectors_.noOfColLevels = vectors_.noOfColLevels < 2 ? kUsualLevels : vzUsableLevels(vectors_.noOfColLevels);
    }

private:
    void EnableControls() override {
        // The pen takes its colour either from a scheme or from one fixed colour, so exactly one
        // of the two groups is enabled.
        const bool byScheme = IsDlgButtonChecked("IDC_USEPENSCHEME");
        EnableAll({"IDC_ACSTEXT", "IDC_PENSCHEMEIDX", "IDC_EDITCOLOURSCHEME"}, byScheme);
        EnableAll({"IDC_ACTEXT", "IDC_EDITPENCOLOUR"}, !byScheme);
    }
    void SetAsDefault() override { vzp().vecProp = vectors_; }

    vzVectorPlotProperties& vectors_;
};

}  // namespace

void vzArrayW::CmDisplOpt() {
    // The pages write to this copy while the dialog is open, so cancelling leaves the chart as it
    // was.
    vzArrayCfg edited = *cfg_;
    if (DisplayOptionsDialog(DialogParent(), edited).DoExecute() != kDialogOk) return;
    int& levels = edited.colMapProp.nlevels;
    // A count of 0 or less brings back the chart's former one. This has to come before the
    // assignment below, which overwrites it.
    levels = levels > 0 ? vzUsableLevels(levels) : cfg_->colMapProp.nlevels;
    *cfg_ = edited;
    Replot();
}

int EditVectorPlotProps(wxWindow* parent, vzVectorPlotProperties& props) {
    // Declared first and therefore destroyed last, after the dialog and its page. The edited copy
    // also outlives the page that refers to it.
    const vzLibraryUser library;
    vzVectorPlotProperties edited = props;
    DDialog dialog(parent, "IDD_VZVDISPLOPT");
    auto* page = new VectorPage(&dialog, edited);
    // The page is created after the dialog's other controls, so it is moved to the front of the
    // tab order to match its place at the top of the sizer.
    page->MoveBeforeInTabOrder(dialog.GetChildren().front());
    dialog.GetSizer()->Prepend(page, wxSizerFlags(1).Expand());
    dialog.AddSlavePanel(page);
    if (dialog.DoExecute() != kDialogOk) return kDialogCancel;
    props = edited;
    return kDialogOk;
}
