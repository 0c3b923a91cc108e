// The chart defaults in the user's settings.

#include <wx/confbase.h>

#include <charconv>

#include "ui/charts/engine/vzlibrary.h"
#include "ui/charts/engine/vztypes.h"
#include "ui/toolkit/wxtext.h"

namespace {

/// Reads or writes options below one key, so that both ways use one list of them.
class OptionTransfer {
public:
    enum Way { kRead, kWrite };

    // The path ends in a slash so that names can be added to it directly.
    OptionTransfer(wxConfigBase& config, const wxString& key, Way way) : config_(config), path_(key + '/'), way_(way) {}

    template <std::integral T>
    void operator()(const wxString& name, T& field) {
        // Whole numbers pass through long, the type that wxConfig stores, and bool fields take
        // this way too. If the entry is missing, Read returns false and the field keeps its value.
        if (way_ == kWrite)
            config_.Write(path_ + name, static_cast<long>(field));
        else if (long value; config_.Read(path_ + name, &value))
            field = static_cast<T>(value);
    }

    template <std::floating_point T>
    void operator()(const wxString& name, T& field) {
        if (way_ == kWrite) {
            // to_chars ignores the locale and gives the shortest text that reads back as the same
            // value, so a float of 0.1 is stored as 0.1 and not as 0.100000001. The array starts
            // zeroed and its last byte is held back, so the text always ends in a null.
            char text[32] = {};
            std::to_chars(text, std::end(text) - 1, field);
            config_.Write(path_ + name, ToWx(text));
        } else if (double value; config_.Read(path_ + name, &value) && std::abs(value) < 1e38) {
            // Magnitudes that reach this line are below 1e38 and so fit even a float. Infinity and
            // NaN fail the comparison and leave the field alone.
            field = static_cast<T>(value);
        }
    }

    void operator()(const wxString& name, vzColour& colour) {
        // A colour becomes a group of four entries below its name.
        OptionTransfer part = Below(name);
        part("red", colour.red);
        part("green", colour.green);
        part("blue", colour.blue);
        part("transparent", colour.transparent);
    }

    template <class T, std::size_t Size>
    void operator()(const wxString& name, std::array<T, Size>& fields) {
        // Calls the overload for the element's own type, so an array of numbers becomes entries
        // name[0], name[1] and so on, while an array of colours becomes one group for each index.
        for (std::size_t i = 0; i < Size; ++i) (*this)(wxString::Format("%s[%zu]", name, i), fields[i]);
    }

    void operator()(const wxString& name, vzMapScheme& scheme) {
        OptionTransfer part = Below(name);
        if (way_ == kWrite)
            config_.Write(part.path_ + "name", ToWx(scheme.name));
        else if (wxString text; config_.Read(part.path_ + "name", &text))
            scheme.SetName(FromWx(text).c_str());
        part("npoints", scheme.count);
        // A stored count of 0 becomes 2, and one above kMaxPoints becomes kMaxPoints. Writing
        // leaves the count as it is. The two arrays below are transferred in full, whatever the
        // count.
        if (way_ == kRead) scheme.count = std::clamp(scheme.count, 2, vzMapScheme::kMaxPoints);
        part("distortion", scheme.distortion);
        part("fVal", scheme.positions);
        part("colourVal", scheme.colours);
    }

    /// For a value without which nothing can be drawn.
    template <class T>
    void Positive(const wxString& name, T& field) {
        // Works on a copy. When reading, an entry of 0 or -5 ends up in the copy only, and the
        // field keeps its default. When writing, the copy equals the field, so assigning it back
        // changes nothing.
        T value = field;
        (*this)(name, value);
        if (value > 0) field = value;
    }

private:
    // With the key "charts", the name "componentColour[0]" leads to the path
    // "charts/componentColour[0]/", under which "red" and the others lie. The direction is passed
    // on unchanged.
    OptionTransfer Below(const wxString& name) const { return {config_, path_ + name, way_}; }

    wxConfigBase& config_;
    wxString path_;
    Way way_;
};

// The quoted names are the keys in the user's settings. Renaming one leaves values stored under
// the old name unread. A new option needs one line here for both reading and writing.
void TransferGeneral(OptionTransfer& option, vzDefaults& d) {
    option.Positive("fontsize", d.fontsize);
    option.Positive("markerSize", d.markerSize);
    option.Positive("aspect", d.aspect);
    option("outticks", d.outticks);
    option("nowinframe", d.nowinframe);
    option("fontnum", d.fontnum);
    option.Positive("winx", d.winx);
    option.Positive("winy", d.winy);
    option.Positive("nxano", d.nxano);
    option.Positive("nyano", d.nyano);
    option.Positive("nzano", d.nzano);
    option.Positive("numspace", d.numspace);
    // These three may be 0 or negative, so they bypass Positive. The sides after them give the 3D
    // box its extent and must stay above 0.
    option("vpt.thetax", d.vpt.thetax);
    option("vpt.thetay", d.vpt.thetay);
    option("vpt.thetaz", d.vpt.thetaz);
    option.Positive("vpt.xside3d", d.vpt.xside3d);
    option.Positive("vpt.yside3d", d.vpt.yside3d);
    option.Positive("vpt.zside3d", d.vpt.zside3d);
    option("maxx", d.maxx);
    option("miny", d.miny);
    option("maxy", d.maxy);
    option.Positive("contourlabelsize", d.contourlabelsize);
    // cursoripen, markstyle and linestyle are indexed by axis pair, and the vzPlotraneW
    // constructor starts its pairs with them.
    option("cursoripen", d.cursoripen);
    option("markstyle", d.markstyle);
    option("linestyle", d.linestyle);
    option("axisipen", d.axisipen);
    // Stored as one group for each colour, for example componentColour[1]/red.
    option("componentColour", d.componentColour);
}

// wxConfig splits paths at slashes, not at dots, so these names all lie flat below the key. Only
// the colours open a group, as in meshProp.meshColour/red.
void TransferSurfaceViews(OptionTransfer& option, vzDefaults& d) {
    option("meshProp.meshColour", d.meshProp.meshColour);
    option("meshProp.topColour", d.meshProp.topColour);
    option("meshProp.bottomColour", d.meshProp.bottomColour);
    option("meshProp.widgetColour", d.meshProp.widgetColour);
    option("meshProp.axisPlanesColour", d.meshProp.axisPlanesColour);
    option("meshProp.wallColour", d.meshProp.wallColour);
    option("meshProp.isTransparent", d.meshProp.isTransparent);
    option("meshProp.areWallsTransparent", d.meshProp.areWallsTransparent);
    option("gorProp.lightDirX", d.gorProp.lightDirX);
    option("gorProp.lightDirY", d.gorProp.lightDirY);
    option("gorProp.lightDirZ", d.gorProp.lightDirZ);
    option("gorProp.fillSchemeIdx", d.gorProp.fillSchemeIdx);
    option("gorProp.widgetColour", d.gorProp.widgetColour);
    option("gorProp.wallColour", d.gorProp.wallColour);
    option("gorProp.axisPlanesColour", d.gorProp.axisPlanesColour);
    option("gorProp.wallsAreTransparent", d.gorProp.wallsAreTransparent);
    option("gorProp.widgetIsTransparent", d.gorProp.widgetIsTransparent);
    option("isContourShown", d.isContourShown);
    option("isColourMapShown", d.isColourMapShown);
    option("contourPosition", d.contourPosition);
    option("colourMapPosition", d.colourMapPosition);
    option("type3d", d.type3d);
}

// Nothing here goes through Positive, so entries of 0 or below are taken over as they stand.
void TransferFlatViews(OptionTransfer& option, vzDefaults& d) {
    option("conProp.widgetColour", d.conProp.widgetColour);
    option("conProp.graphColour", d.conProp.graphColour);
    option("conProp.interval", d.conProp.interval);
    option("conProp.penColour", d.conProp.penColour);
    option("conProp.contourlabelspace", d.conProp.contourlabelspace);
    option("conProp.contourLabels", d.conProp.contourLabels);
    option("conProp.axisColour", d.conProp.axisColour);
    option("conProp.widgetIsTransparent", d.conProp.widgetIsTransparent);
    option("conProp.graphIsTransparent", d.conProp.graphIsTransparent);
    option("colMapProp.fillSchemeIdx", d.colMapProp.fillSchemeIdx);
    option("colMapProp.widgetColour", d.colMapProp.widgetColour);
    option("colMapProp.graphColour", d.colMapProp.graphColour);
    option("colMapProp.nlevels", d.colMapProp.nlevels);
    option("colMapProp.axisColour", d.colMapProp.axisColour);
    option("colMapProp.widgetIsTransparent", d.colMapProp.widgetIsTransparent);
    option("colMapProp.graphIsTransparent", d.colMapProp.graphIsTransparent);
    option("vecProp.widgetColour", d.vecProp.widgetColour);
    option("vecProp.graphColour", d.vecProp.graphColour);
    option("vecProp.noOfThicknesses", d.vecProp.noOfThicknesses);
    option("vecProp.axisColour", d.vecProp.axisColour);
    option("vecProp.penColour", d.vecProp.penColour);
    option("vecProp.fillSchemeIdx", d.vecProp.fillSchemeIdx);
    option("vecProp.penSchemeIdx", d.vecProp.penSchemeIdx);
    option("vecProp.hasColourMap", d.vecProp.hasColourMap);
    option("vecProp.noOfColLevels", d.vecProp.noOfColLevels);
    option("vecProp.usePenScheme", d.vecProp.usePenScheme);
    option("sliceProp.widgetColour", d.sliceProp.widgetColour);
    option("sliceProp.graphColour", d.sliceProp.graphColour);
    option("sliceProp.sliceColour", d.sliceProp.sliceColour);
    option("sliceProp.penColour", d.sliceProp.penColour);
    option("sliceProp.axisColour", d.sliceProp.axisColour);
    option("sliceProp.theta", d.sliceProp.theta);
    option("sliceProp.dispmt", d.sliceProp.dispmt);
    option("sliceProp.doRows", d.sliceProp.doRows);
    option("sliceProp.widgetIsTransparent", d.sliceProp.widgetIsTransparent);
    option("sliceProp.graphIsTransparent", d.sliceProp.graphIsTransparent);
}

// Works directly on the shared defaults, so what is read is in force at once, with no separate
// step to apply it.
void TransferOptions(OptionTransfer option) {
    TransferGeneral(option, vzp());
    TransferSurfaceViews(option, vzp());
    TransferFlatViews(option, vzp());
    // These two map schemes live outside vzDefaults and need lines of their own. A read changes
    // the shared schemes in place.
    option("vzUSER1MAPSCHEME", vzGetMapScheme(kvzUser1MapScheme));
    option("vzUSER2MAPSCHEME", vzGetMapScheme(kvzUser2MapScheme));
}

}  // namespace

// Needs no initialised library: the vzInitialise that takes a config calls this first.
void vzReadOptions(wxConfigBase& config, const char* key) {
    TransferOptions({config, ToWx(key), OptionTransfer::kRead});
}

void vzWriteOptions(wxConfigBase& config, const char* key) {
    TransferOptions({config, ToWx(key), OptionTransfer::kWrite});
    // Makes the config write its changes out now, not just when it is destroyed.
    config.Flush();
}
