#pragma once

#include <wx/bitmap.h>

#include <map>
#include <memory>
#include <string>
#include <vector>

#include "common/objects/ktevents.h"
#include "common/text/ktstring.h"

class VqDevice;
class VqSection;
class uiCanvas;

/// What the views of one circuit on one canvas share, so that a repaint works each thing out once and not for each
/// element. It also has the canvas repainted when a label changes.
class VqCircuitWatch : private ktEventListener {
public:
    /// It lives as long as a view holds it.
    static std::shared_ptr<VqCircuitWatch> Get(VqDevice& circuit, uiCanvas& canvas);

    VqCircuitWatch(VqDevice& circuit, uiCanvas& canvas);
    ~VqCircuitWatch() override;

    /// The section that sets the time step of a run, to compare with; null when there is none.
    const VqSection* GetZStepSection();
    /// In pixels, in the canvas's font.
    wxSize GetTextSize(const KTString& text);
    /// The picture of a block, brought to that size and then turned.
    const wxBitmap& GetPicture(const wxBitmap& source, const wxSize& size, double degrees);

private:
    struct ZStep {
        const VqDevice* circuit = nullptr;
        int changeCount = 0;
        KTString name = "";
        const VqSection* section = nullptr;
    };
    struct Picture {
        wxBitmap source;
        double degrees;
        wxSize size{};
        wxBitmap fitted{};
    };

    void OnEvent(ktEvent& event, int datum) override;

    VqDevice& circuit_;
    uiCanvas& canvas_;
    ZStep zStep_;
    std::map<std::string, wxSize, std::less<>> textSizes_;
    std::vector<Picture> pictures_;
};
