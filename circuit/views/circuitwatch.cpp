/*
 * Keeps the measurements, scaled pictures and reference section that a repaint would otherwise
 * work out again for each element. Views obtain the watch through Get, which hands the same one to
 * all that ask for the same circuit and canvas. The registry refers to it weakly, so it goes with
 * its last holder and takes its entry along.
 */
#include "circuit/views/circuitwatch.h"

#include <algorithm>

#include "circuit/blocks/vqbbbitmaps.h"
#include "circuit/blocks/vqdevicelabels.h"
#include "circuit/document/vqdevice.h"
#include "circuit/document/vqdevicenode.h"
#include "ui/canvas/uicanvas.h"
#include "ui/toolkit/wxtext.h"
#include "wx/tdtw/calculator/tdcalculator.h"

namespace {

std::map<std::pair<const VqDevice*, const uiCanvas*>, std::weak_ptr<VqCircuitWatch>> watches;

}  // namespace

std::shared_ptr<VqCircuitWatch> VqCircuitWatch::Get(VqDevice& circuit, uiCanvas& canvas) {
    std::weak_ptr<VqCircuitWatch>& entry = watches[{&circuit, &canvas}];
    std::shared_ptr<VqCircuitWatch> watch = entry.lock();
    // Covers a fresh entry as well as an expired one.
    if (!watch) entry = watch = std::make_shared<VqCircuitWatch>(circuit, canvas);
    return watch;
}

VqCircuitWatch::VqCircuitWatch(VqDevice& circuit, uiCanvas& canvas) : circuit_(circuit), canvas_(canvas) {
    ListenTo(circuit.GetLabelsList().GetEventNode(), KTEVT_CHANGED);
}

VqCircuitWatch::~VqCircuitWatch() {
    watches.erase({&circuit_, &canvas_});
}

// One label that comes or goes changes the numbers of others.
void VqCircuitWatch::OnEvent(ktEvent&, int) {
    canvas_.Refresh(false);
}

const VqSection* VqCircuitWatch::GetZStepSection() {
    VqDeviceNode* node = circuit_.GetCircuitNode();
    const auto* whole = node ? static_cast<const VqDevice*>(node->GetDevice()) : nullptr;
    if (!whole) return nullptr;

    const TDCalculator& calculator = node->GetTDCalculator();
    const KTString& name = calculator.settings.zstepsectionname;
    // The section pointer is reused only while device, change count and name all match, since an
    // edit may have removed the section. A null result is remembered too.
    if (whole != zStep_.circuit || whole->GetChangeCount() != zStep_.changeCount || name != zStep_.name)
        zStep_ = {whole, whole->GetChangeCount(), name, calculator.FindZStepRefSection(false)};
    return zStep_.section;
}

wxSize VqCircuitWatch::GetTextSize(const KTString& text) {
    auto found = textSizes_.find(text.View());
    if (found == textSizes_.end()) found = textSizes_.emplace(text.View(), canvas_.GetTextExtent(ToWx(text))).first;
    return found->second;
}

// There is one entry for each source and angle, and another size replaces its fitted bitmap, so
// zooming does not lengthen the list. Use the returned reference before the next call, which may
// move or refit the entries.
const wxBitmap& VqCircuitWatch::GetPicture(const wxBitmap& source, const wxSize& size, double degrees) {
    const auto found = std::ranges::find_if(
        pictures_, [&](const Picture& each) { return each.source.IsSameAs(source) && each.degrees == degrees; });
    Picture& picture = found != pictures_.end() ? *found : pictures_.emplace_back(Picture{source, degrees});
    // The size is the one before turning. A new entry starts at 0 by 0, so its first real size
    // always differs and fills it.
    if (std::exchange(picture.size, size) != size)
        picture.fitted = RotateBitmap90(ScaleBitmap(source, size.x, size.y), degrees);
    return picture.fitted;
}
