#include "wx/tdtw/instruments/instrumentkinds.h"

#include <algorithm>

#include "common/errors/kterror.h"
#include "common/text/ascii.h"
#include "common/text/taketext.h"
#include "wx/tdtw/instruments/driveinstruments.h"
#include "wx/tdtw/instruments/junctioninstruments.h"
#include "wx/tdtw/instruments/portinstruments.h"

namespace {

using enum InstrumentKind::Home;

template <class Class>
constexpr InstrumentKind Kind(InstrumentKind::Home home, const char* keyword, const char* name, const char* label,
                              const char* help) {
    const auto create = []() -> std::unique_ptr<Instrument> { return std::make_unique<Class>(); };
    return {&Class::getStaticClassInfo, create, home, keyword, name, label, help};
}

constexpr char kJunctionHelp[] = "zFrac [layers] [x-range]";

constexpr InstrumentKind kKinds[] = {
    Kind<DrvNodeInstrument>(kMember, "drivenode", "Current", "Drive Node", "VorI"),
    Kind<ContactInstrument>(kMember, "contact", "Contact Voltage", "Contact", "what(0=V 1=Ilong 2=Ijunc) zFrac"),
    Kind<ElecSignalInstrument>(kMember, "elecsignal", nullptr, "ElecSignal", ""),
    Kind<OptoSignalInstrument>(kMember, "optosignal", "Optical Power", "OptoSignal", "PorLam (1=P 2=lambda)"),
    Kind<JuncNInstrument>(kSection, "junctionN", "Junction Carrier Density", "Junction Ne", kJunctionHelp),
    Kind<JuncGInstrument>(kSection, "junctionG", "Junction Gain", "Junction Gain", kJunctionHelp),
    Kind<JuncTInstrument>(kSection, "junctionT", "Junction Temperature", "Junction Temperature", kJunctionHelp),
    Kind<JuncIInstrument>(kSection, "junctionI", "Junction Current", "Junction Current", kJunctionHelp),
    Kind<JuncJInstrument>(kSection, "junctionJ", "Junction Current Density", "Junction Current Density", kJunctionHelp),
    Kind<JuncVInstrument>(kSection, "junctionV", "Junction Voltage", "Junction Voltage", kJunctionHelp),
    Kind<FacetPInstrument>(kMonitor, "facetP", "Facet Power", "Facet Power",
                           "dirn(1=out 2=in) responseTime[ns] dlambda[nm] modeIdx"),
    Kind<FacetLInstrument>(kMonitor, "facetL", "Facet Wavelength", "Facet Wavelength",
                           "dirn(1=out 2=in) responseTime[ns] modeIdx"),
    Kind<SMSRInstrument>(kMonitor, "smsr", "SMSR", "SMSR", "fftSize (pow of 2) skipStep (>=1) modeIdx (>=1)"),
    Kind<QuantumEfficInstrument>(kMonitor, "quantumEffic", "Quantum Efficiency", "Quantum Efficiency",
                                 "responseTime[ns]"),
};

constexpr bool HasOwnKeyword(const InstrumentKind& kind) {
    const std::string_view keyword = kind.keyword;
    return std::ranges::count_if(kKinds, [&](const InstrumentKind& other) {
               return std::ranges::equal(keyword, std::string_view(other.keyword), {}, ToAsciiLower, ToAsciiLower);
           }) == 1;
}
static_assert(std::ranges::all_of(kKinds, HasOwnKeyword), "two kinds share a keyword: one would reopen as the other");

}  // namespace

const InstrumentKind& Instrument::GetKind() const {
    const auto classOf = [](const InstrumentKind& kind) { return kind.classInfo(); };
    const auto found = std::ranges::find(kKinds, getClassInfo(), classOf);
    if (found == std::end(kKinds)) exitfn(EXIT_FAILURE, "code error: %s has no line among the kinds", getClassName());
    return *found;
}

std::vector<const InstrumentKind*> GetInstrumentKinds(InstrumentKind::Home home) {
    std::vector<const InstrumentKind*> found;
    for (const InstrumentKind& kind : kKinds)
        if (kind.home == home) found.push_back(&kind);
    return found;
}

std::unique_ptr<Instrument> CreateInstrumentByName(const char* text) {
    std::string_view rest = TextView(text);
    const std::string_view word = TakeWord(rest);
    const auto found =
        std::ranges::find_if(kKinds, [&](const auto& kind) { return EqualsIgnoringCase(word, kind.keyword); });
    return found != std::end(kKinds) ? found->create() : nullptr;
}
