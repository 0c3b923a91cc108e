#include "ui/toolkit/pictures.h"

#include <wx/aui/auibar.h>
#include <wx/image.h>
#include <wx/log.h>
#include <wx/settings.h>
#include <wx/toolbar.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>

#include "ui/toolkit/wxtext.h"

namespace {

/// The text of a picture; empty, with a warning, when the module lacks it.
std::string_view FindPicture(std::string_view name, ktModuleHandle module) {
    if (const ktResourceFile* file = ktFindResource(ktResourceKind::kPicture, name, module)) return file->text;
    wxLogWarning("There is no picture named \"%s\".", ToWx(name));
    return {};
}

/// The value of an attribute of the <svg> element; empty when it has none of that name.
std::string RootAttribute(std::string_view svg, const std::string& name) {
    const std::size_t rootStart = std::min(svg.find("<svg"), svg.size());
    const std::string_view root = svg.substr(rootStart, svg.find('>', rootStart) - rootStart);
    const std::string opening = " " + name + "=\"";
    const std::size_t found = root.find(opening);
    if (found == std::string_view::npos) return {};
    const std::string_view rest = root.substr(found + opening.size());
    return std::string(rest.substr(0, rest.find('"')));
}

wxSize StatedSize(std::string_view svg) {
    const wxSize size(std::atoi(RootAttribute(svg, "width").c_str()), std::atoi(RootAttribute(svg, "height").c_str()));
    return size.x > 0 && size.y > 0 ? size : wxSize(ktSmallIconSize, ktSmallIconSize);
}

/// Some versions of the toolkit multiply a drawing's colours by their opacity twice, which makes tints muddy.
bool ToolkitDarkensTints() {
    constexpr char kProbe[] =
        R"(<svg width="1" height="1"><path d="M0 0h1v1H0z" fill="#fff" fill-opacity=".5"/></svg>)";
    static const bool darkens =
        wxBitmapBundle::FromSVG(kProbe, {1, 1}).GetBitmap({1, 1}).ConvertToImage().GetRed(0, 0) < 200;
    return darkens;
}

class DrawingWithTrueTints : public wxBitmapBundleImpl {
public:
    explicit DrawingWithTrueTints(const wxBitmapBundle& drawing) : drawing_(drawing) {}

    wxSize GetDefaultSize() const override { return drawing_.GetDefaultSize(); }
    wxSize GetPreferredBitmapSizeAtScale(double scale) const override { return GetDefaultSize() * scale; }

    wxBitmap GetBitmap(const wxSize& size) override {
        if (last_.IsOk() && last_.GetSize() == size) return last_;
        wxImage image = drawing_.GetBitmap(size).ConvertToImage();
        unsigned char* channel = image.GetData();
        for (const int alpha : std::span(image.GetAlpha(), image.GetWidth() * image.GetHeight()))
            for (int i = 0; i < 3; ++i, ++channel)
                if (alpha > 0) *channel = std::min(*channel * wxALPHA_OPAQUE / alpha, int{wxALPHA_OPAQUE});
        return last_ = image;
    }

private:
    wxBitmapBundle drawing_;
    wxBitmap last_;
};

wxBitmapBundle MakeBundle(std::string_view svg, const wxSize& size) {
    if (svg.empty()) return {};
    wxString themed = ToWx(svg);
    themed.Replace("currentColor", wxSystemSettings::GetColour(wxSYS_COLOUR_BTNTEXT)
                                       .GetAsString(wxC2S_HTML_SYNTAX)
                                       .Left(std::string_view("#rrggbb").size()));
    const wxBitmapBundle drawing = wxBitmapBundle::FromSVG(FromWx(themed).c_str(), size);
    return drawing.IsOk() && ToolkitDarkensTints() ? wxBitmapBundle::FromImpl(new DrawingWithTrueTints(drawing))
                                                   : drawing;
}

wxBitmap Render(std::string_view svg, const wxSize& size) {
    return MakeBundle(svg, size).GetBitmap(size);
}

}  // namespace

wxBitmapBundle ktGetBitmapBundle(std::string_view name, ktModuleHandle module) {
    const std::string_view svg = FindPicture(name, module);
    return MakeBundle(svg, StatedSize(svg));
}

wxBitmap ktGetBitmap(std::string_view name, ktModuleHandle module) {
    const std::string_view svg = FindPicture(name, module);
    return Render(svg, StatedSize(svg));
}

wxBitmap ktGetMaskedBitmap(std::string_view name, const wxColour* maskColour, ktModuleHandle module) {
    const wxBitmap bitmap = ktGetBitmap(name, module);
    if (!bitmap.IsOk()) return bitmap;

    wxImage image = bitmap.ConvertToImage();
    if (!image.HasAlpha()) image.InitAlpha();
    const unsigned char* rgb = image.GetData();
    for (unsigned char& alpha : std::span(image.GetAlpha(), image.GetWidth() * image.GetHeight())) {
        if (rgb[0] == maskColour->Red() && rgb[1] == maskColour->Green() && rgb[2] == maskColour->Blue())
            alpha = wxALPHA_TRANSPARENT;
        rgb += 3;
    }
    return image;
}

wxBitmap ktGetMaskedBitmap(std::string_view name, ktModuleHandle module) {
    return ktGetMaskedBitmap(name, wxRED, module);
}

wxIcon ktGetIcon(std::string_view name, ktModuleHandle module, int size) {
    wxIcon icon;
    const wxBitmap bitmap = Render(FindPicture(name, module), wxSize(size, size));
    if (bitmap.IsOk()) icon.CopyFromBitmap(bitmap);
    return icon;
}

wxCursor ktGetCursor(std::string_view name, ktModuleHandle module) {
    const std::string_view svg = FindPicture(name, module);
    const wxBitmap bitmap = Render(svg, StatedSize(svg));
    if (!bitmap.IsOk()) return {};

    wxPoint hotSpot;
    std::sscanf(RootAttribute(svg, "data-hotspot").c_str(), "%d %d", &hotSpot.x, &hotSpot.y);
    wxImage image = bitmap.ConvertToImage();
    image.SetOption(wxIMAGE_OPTION_CUR_HOTSPOT_X, hotSpot.x);
    image.SetOption(wxIMAGE_OPTION_CUR_HOTSPOT_Y, hotSpot.y);
    return image;
}

void ktAddTool(wxToolBar* toolBar, int id, std::string_view bitmapName, const wxString& help, ktModuleHandle module) {
    toolBar->AddTool(id, {}, ktGetBitmapBundle(bitmapName, module), {}, wxITEM_NORMAL, help, help);
}

void ktAddTool(wxToolBar* toolBar, int id, std::string_view bitmapName, const wxColour* maskColour,
               const wxString& help, ktModuleHandle module) {
    toolBar->AddTool(id, {}, ktGetMaskedBitmap(bitmapName, maskColour, module), {}, wxITEM_NORMAL, help, help);
}

void ktAddTool(wxAuiToolBar* toolBar, int id, std::string_view bitmapName, const wxString& help,
               ktModuleHandle module) {
    toolBar->AddTool(id, {}, ktGetBitmapBundle(bitmapName, module), {}, wxITEM_NORMAL, help, help, nullptr);
}
