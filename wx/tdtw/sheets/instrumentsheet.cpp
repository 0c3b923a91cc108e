#include "wx/tdtw/sheets/instrumentsheet.h"

#include "ui/sheets/propertysheet.h"
#include "ui/toolkit/wxtext.h"
#include "wx/tdtw/instruments/driveinstruments.h"
#include "wx/tdtw/instruments/junctioninstruments.h"
#include "wx/tdtw/instruments/portinstruments.h"

namespace {

/// It makes the sheet as wide as its longest title.
constexpr int kValueColumnWidth = 320;

/// What stands before "Instrument Properties" in the title; null for a kind that has no sheet.
const char* GetKindTitle(const Instrument& instrument) {
    switch (instrument.GetType()) {
        using enum InstrumentType;
        case contact:
            switch (static_cast<const ContactInstrument&>(instrument).what) {
                case ContactInstrument::kVoltage: return "Contact Voltage";
                case ContactInstrument::kLongitudinalCurrent: return "Contact Current";
                default: return "Contact Junction Current";
            }
        case driveNode:
            return static_cast<const DrvNodeInstrument&>(instrument).VorI == DrvNodeInstrument::kVoltage ? "Voltage"
                                                                                                         : "Current";
        case optoSignal:
            return static_cast<const OptoSignalInstrument&>(instrument).PorLam == OptoSignalInstrument::kPower
                       ? "Optical Power"
                       : "Optical Wavelength";
        case junctionN: return "Junction Carrier Density";
        case junctionG: return "Junction Gain";
        case junctionT: return "Junction Temperature";
        case junctionJ: return "Junction Current Density";
        case junctionI: return "Junction Current";
        case junctionV: return "Junction Voltage";
        case facetPower: return "Facet Power";
        case facetWavelength: return "Facet Wavelength";
        case smsr: return "SMSR";
        case quantumEfficiency: return "Quantum Efficiency";
        case elecSignal: break;
    }
    return nullptr;
}

class InstrumentRows {
public:
    InstrumentRows(ktPropertyEditor& sheet, ktNameSpace* nameSpace) : sheet_(sheet), nameSpace_(nameSpace) {}

    void AddAll(Instrument& instrument) {
        sheet_.AddProp("plotInMonitor", "enable in run-time preview window of TDTW calculation", instrument.preplot,
                       "False;True", nullptr);
        AddIfOfKind<ContactInstrument, JuncInstrument, FacetPInstrument, FacetLInstrument, SMSRInstrument,
                    QuantumEfficInstrument, ModeInstrument>(instrument);
    }

private:
    template <class... Kinds>
    void AddIfOfKind(Instrument& instrument) {
        const auto add = [this](auto* ofKind) {
            if (ofKind) AddOwn(*ofKind);
        };
        (add(dynamic_cast<Kinds*>(&instrument)), ...);
    }

    void AddOwn(ContactInstrument& instrument) {
        Add("zFrac", "fractional position along contact - 0=lhs 1=rhs", instrument.zFrac);
    }

    void AddOwn(JuncInstrument& instrument) {
        Add("zFraction", "z-fraction from LHS facet of the section", instrument.zFrac);
        Add("aLayer1", "active layer range (top)", instrument.layer1);
        Add("aLayer2", "active layer range (bottom)", instrument.layer2);
        Add("xLateral1", "lateral range (left)", instrument.x1, ktMicronsString);
        Add("xLateral2", "lateral range (right)", instrument.x2, ktMicronsString);
    }

    void AddOwn(FacetPInstrument& instrument) {
        AddDirection(instrument.dirn);
        AddResponseTime(instrument.responseTime);
        Add("dlambda",
            "0.0 gives broadband instrument, otherwise sense only given wavelength. n.b. dlambda is relative to "
            "lambda0",
            instrument.dlambda, "nm");
    }

    void AddOwn(FacetLInstrument& instrument) {
        AddDirection(instrument.dirn);
        AddResponseTime(instrument.responseTime);
    }

    void AddOwn(SMSRInstrument& instrument) {
        Add("fftSize", "FFT size, power of 2", instrument.fftSize);
        Add("filterWidth", "filter width", instrument.filterWidth);
        Add("skipStep", "evaluates only at every skipStep graphSteps", instrument.skipStep);
    }

    void AddOwn(QuantumEfficInstrument& instrument) { AddResponseTime(instrument.responseTime); }

    void AddOwn(ModeInstrument& instrument) {
        sheet_.AddProp("modePol", "mode polarisation", instrument.modepol, "TE-like;TM-like", nullptr);
        Add("modeIndex", "index of the mode of polarisation given by modePol, counting from 1", instrument.modeIdx);
    }

    void AddDirection(int& direction) {
        static constexpr int kCodes[] = {kLeavingField, kEnteringField};
        sheet_.AddProp("inOrOut", "1==output 2==input", direction, "Output;Input", kCodes);
    }

    void AddResponseTime(ktParameter<double>& time) {
        Add("responseTime", "This instrument filters the signal using this time constant", time, "ns");
    }

    template <class T>
    void Add(const char* name, const char* help, ktParameter<T>& parameter, const char* units = "") {
        sheet_.AddProp(name, help, parameter, units, nameSpace_);
    }

    ktPropertyEditor& sheet_;
    ktNameSpace* nameSpace_;
};

}  // namespace

bool CreateInstPropertyEditor(ktPropertyEditor& sheet, Instrument& instrument, ktNameSpace* nameSpace) {
    const char* kind = GetKindTitle(instrument);
    if (!kind) {
        CodeError("::CreateInstPropertyEditor : incorrect type of instrument", __FILE__, __LINE__);
        error.display();
        return false;
    }
    sheet.SetTitle(ToWx(kind) + " Instrument Properties");
    sheet.SetValueColumnWidth(kValueColumnWidth);
    InstrumentRows(sheet, nameSpace).AddAll(instrument);
    return true;
}

std::unique_ptr<ktPropertyEditor> CreateInstPropertyEditor(wxWindow* parent, Instrument& instrument,
                                                           ktNameSpace* nameSpace) {
    auto sheet = std::make_unique<ktPropertyEditor>(parent, "");
    return CreateInstPropertyEditor(*sheet, instrument, nameSpace) ? std::move(sheet) : nullptr;
}
