#include "wx/tdtw/instruments/junctioninstruments.h"

#include <algorithm>
#include <cmath>

#include "common/commands/ktcommand.h"
#include "common/text/numbertext.h"
#include "wx/tdtw/device/cldevice.h"
#include "wx/tdtw/signals/instructions.h"

KT_IMPLEMENT_CLASS_NO_FACTORY(JuncInstrument, Instrument)
KT_IMPLEMENT_CLASS(JuncNInstrument, JuncInstrument)
KT_IMPLEMENT_CLASS(JuncGInstrument, JuncInstrument)
KT_IMPLEMENT_CLASS(JuncTInstrument, JuncInstrument)
KT_IMPLEMENT_CLASS(JuncIInstrument, JuncInstrument)
KT_IMPLEMENT_CLASS(JuncJInstrument, JuncInstrument)
KT_IMPLEMENT_CLASS(JuncVInstrument, JuncInstrument)

namespace {

using enum InstrumentType;

struct Quantity {
    char letter;
    const char* unit;
    double fromEngineUnit;
};

/// The engine has 1/um3, 1/um, degrees Celsius, A/um, A/um2 and V.
const Quantity& QuantityOf(InstrumentType type) {
    static constexpr Quantity kQuantities[] = {
        {'N', " [1E18/cm3]", 1e-6}, {'G', " [1/cm]", 1e4},  {'T', "[C]", 1},
        {'I', " [mA/um]", 1e3},     {'J', " [A/cm2]", 1e8}, {'V', " [V]", 1},
    };
    return kQuantities[static_cast<int>(type) - static_cast<int>(junctionN)];
}

/// A range is written as one number when its ends are equal.
KTString RangeText(const char* format, double first, double last) {
    return "[" + (first == last ? NumbersText(format, {first}) : NumbersText(format, {first, last})) + "]";
}

template <class T>
void ReadRange(const char* text, T none, ktParameter<T>& first, ktParameter<T>& last) {
    first = none;
    if (TakeValues(text, first, last) < 2) last = first;
}

/// How much of a cell of the layer lies within the range; for a point, all of the cell that holds it.
double WidthWithin(const ALDscr& layer, int cell, double x1, double x2) {
    if (x1 == x2) return std::floor((x1 - layer.xStart) / layer.cellWidth) == cell ? layer.cellWidth : 0;
    const double left = layer.xStart + cell * layer.cellWidth;
    return std::min(left + layer.cellWidth, x2) - std::max(left, x1);
}

double ValueOfCell(InstrumentType type, const ZElt& zCell, int cell) {
    switch (type) {
        case junctionN: return zCell.density[cell];
        case junctionG: return zCell.gain[cell];
        case junctionT: return zCell.temperature;
        case junctionV: return CalcJunctionVoltage(zCell.density[cell], zCell.temperature, zCell.dscr.cells[cell]);
        default: return zCell.current[cell];
    }
}

}  // namespace

void JuncInstrument::OnPublish() {
    PublishVar("zfrac", zFrac, "[-] z-position");
    PublishVar("layer1", layer1, "[-] layerRange start");
    PublishVar("layer2", layer2, "[-] layerRange end");
    PublishVar("x1", x1, "[um] xRange start");
    PublishVar("x2", x2, "[um] xRange end");
    Instrument::OnPublish();
}

KTString JuncInstrument::DefaultValueName(const char* owner) const {
    const Quantity& quantity = QuantityOf(GetType());
    return ktFormat("%s Junction%c(z=%.3g)%s", owner, quantity.letter, zFrac.GetValue(), quantity.unit);
}

void JuncInstrument::CopySettings(const Instrument& other) {
    const auto& source = static_cast<const JuncInstrument&>(other);
    zFrac.CopyFrom(GetNameSpace(), source.zFrac);
    layer1.CopyFrom(GetNameSpace(), source.layer1);
    layer2.CopyFrom(GetNameSpace(), source.layer2);
    x1.CopyFrom(GetNameSpace(), source.x1);
    x2.CopyFrom(GetNameSpace(), source.x2);
}

bool JuncInstrument::HasSameSettings(const Instrument& other) const {
    const auto& same = static_cast<const JuncInstrument&>(other);
    return zFrac == same.zFrac && layer1 == same.layer1 && layer2 == same.layer2 && x1 == same.x1 && x2 == same.x2;
}

KTString JuncInstrument::WriteSettings() const {
    return NumbersText("%.5g", {zFrac}) + " " + RangeText("%.0f", layer1, layer2) + " " + RangeText("%.5g", x1, x2) +
           " // type valueName version prePlot z [layers] [x-range]";
}

void JuncInstrument::ReadSettings(const char* text, int version) {
    if (GetType() == junctionG && version != 1) return;
    double z = 0;
    char layers[64], places[64];
    if (ktScan(text, "%lf [%63[^]]] [%63[^]]]", &z, layers, places) != 3) return;
    zFrac = z;
    ReadRange(layers, 1, layer1, layer2);
    ReadRange(places, 0.0, x1, x2);
}

bool JuncInstrument::Start(const CLDevice& device, const TDRunData&) {
    const auto refuse = [&](const char* reason) { return Refuse("instrument/%s: %s\n", GetKeyword(), reason); };
    if (sectionNumber < 1 || sectionNumber > device.GetNumSections()) return refuse("z or sec was out of range");
    if (!device.stateDscrs[sectionNumber - 1].IsActive()) return refuse("section was passive");
    zCell_ = device.FindStep(sectionNumber, zFrac, true);
    if (zCell_ == 0) return refuse("z or sec was out of range");

    const ZEltDscr& zCell = device.GetZElt(sectionNumber, zCell_)->dscr;
    const auto isLayer = [&](int layer) { return layer >= 1 && layer <= std::ssize(zCell.layers); };
    if (!isLayer(layer1) || !isLayer(layer2)) return refuse("layer indices were out of range");
    FindShares(zCell);
    return true;
}

/// Currents add up; the other quantities are means over the volume.
void JuncInstrument::FindShares(const ZEltDscr& zCell) {
    shares_.clear();
    double crossSection = 0, firstLayerWidth = 0;
    for (int number = layer1; number <= layer2; ++number) {
        const ALDscr& layer = zCell.layers[number - 1];
        for (int cell = 0; cell < layer.numCells; ++cell) {
            const double width = WidthWithin(layer, cell, x1, x2);
            if (width <= 1e-9 * layer.cellWidth) continue;
            crossSection += width * layer.thickness;
            if (number == layer1) firstLayerWidth += layer.cellWidth;
            const double weight = GetType() == junctionI   ? width / layer.cellWidth
                                  : GetType() == junctionJ ? 1
                                                           : width * layer.thickness;
            shares_.push_back({layer.firstCell + cell, weight});
        }
    }
    const double divisor = GetType() == junctionI   ? zCell.dz
                           : GetType() == junctionJ ? firstLayerWidth * zCell.dz
                                                    : crossSection;
    for (Share& share : shares_) share.weight *= QuantityOf(GetType()).fromEngineUnit / (divisor > 0 ? divisor : 1);
}

double JuncInstrument::Measure(const CLDevice& device, const TDRunData&) {
    const ZElt zCell = *device.GetZElt(sectionNumber, zCell_);
    double sum = 0;
    for (const Share& share : shares_) sum += share.weight * ValueOfCell(GetType(), zCell, share.cell);
    return sum;
}
