#include "wx/tdtw/sheets/instrumentsheet.h"

#include "ui/sheets/propertysheet.h"
#include "ui/toolkit/wxtext.h"
#include "wx/tdtw/instruments/driveinstruments.h"
#include "wx/tdtw/instruments/junctioninstruments.h"
#include "wx/tdtw/instruments/portinstruments.h"

namespace {

/// It makes the sheet as wide as its longest title.
constexpr int kValueColumnWidth = 320;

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
    const char* quantity = instrument.GetQuantityName();
    if (!quantity) {
        CodeError("::CreateInstPropertyEditor : incorrect type of instrument", __FILE__, __LINE__);
        error.display();
        return false;
    }
    sheet.SetTitle(ToWx(quantity) + " Instrument Properties");
    sheet.SetValueColumnWidth(kValueColumnWidth);
    InstrumentRows(sheet, nameSpace).AddAll(instrument);
    return true;
}

std::unique_ptr<ktPropertyEditor> CreateInstPropertyEditor(wxWindow* parent, Instrument& instrument,
                                                           ktNameSpace* nameSpace) {
    auto sheet = std::make_unique<ktPropertyEditor>(parent, "");
    return CreateInstPropertyEditor(*sheet, instrument, nameSpace) ? std::move(sheet) : nullptr;
}
