/*
 * Keeps a section's scattering matrix spectrum, its filter settings and its ports in step. A
 * spectrum arrives from a saved record, the clipboard, a copy or a script, and the port counts are
 * then derived from its left and right sides. Pasting checks first whether the ports may change,
 * stores the spectrum and only then refreshes the ports. Edits made on a copy go back to the
 * original as a script that rebuilds the whole spectrum and ends by refreshing the ports.
 */
#include "circuit/passives/vqfirsection.h"

#include "circuit/elements/clipboardblock.h"
#include "circuit/elements/recordparts.h"
#include "common/commands/statement.h"
#include "common/commands/valuelimits.h"
#include "editor/objects/diffscript.h"
#include "wx/tdtw/filters/firfilter.h"
#include "wx/tdtw/models/modelblocks.h"

KT_IMPLEMENT_CLASS(VqFIRSection, VqSection)

namespace {

constexpr int kLastTailType = 2;

using F = VqFIRSection;
constexpr ktRecordLine kFilter("modepol nummodes firLength tailWidth tailType", &F::modepol, &F::nummodes,
                               &F::firlength, &F::tailwidth, &F::tailtype);
// The first four values of kFilter, without tailtype. ReadContent uses this for text of newer
// versions as well.
constexpr ktRecordLine kFilter12("", &F::modepol, &F::nummodes, &F::firlength, &F::tailwidth);

bool IsTailType(int code) {
    return code >= 0 && code <= kLastTailType;
}

VqPortCounts PortsOf(const SmatSpectrum& spectrum) {
    return {spectrum.CountPortsOfSide(SmatSpectrum::kLeftSide), spectrum.CountPortsOfSide(SmatSpectrum::kRightSide)};
}

/// The statements that make the spectrum at the path equal to this one.
KTString ScriptThatBuilds(const SmatSpectrum& spectrum, const KTString& path) {
    // The calls run from sizes to contents: alloc gives the counts, then come ports, indices,
    // wavelengths and amplitudes. Ports, wavelengths and spectra are numbered from 1.
    KTString script;
    const auto call = [&](const char* command, const auto&... arguments) {
        script += ktScriptLine(Call(path, command, arguments...));
    };
    call("alloc", spectrum.GetNumLambdas(), spectrum.GetNumPorts(), spectrum.GetNumSpectra());
    for (int i = 1; i <= spectrum.GetNumPorts(); ++i) {
        const SmatSpectrum::Port& port = spectrum.GetPortDef(i);
        call("setportdata", i, port.side, port.nModes, port.nTEModes, port.wgID, port.description);
    }
    // The index table is initialised before the setindex calls fill in its entries.
    call("initspecindices");
    for (const auto& [element, index] : spectrum.GetSpectrumIndices())
        call("setindex", element.portIn, element.modeIn, element.portOut, element.modeOut, index);
    for (int w = 0; const double lambda : spectrum.GetLambdas()) call("definewavelength", ++w, lambda);
    // The wavelength counter starts again for each spectrum. With 2 spectra over 3 wavelengths
    // this makes 2 x (1 + 3) = 8 calls.
    for (int index = 1; index <= spectrum.GetNumSpectra(); ++index) {
        call("defineoptlength", index, spectrum.GetOptLength(index));
        for (int w = 0; const auto& amplitude : spectrum.GetSpectrum(index))
            call("defineamplitude", index, ++w, amplitude.real(), amplitude.imag());
    }
    return script;
}

}  // namespace

// The stored counts follow the spectrum in any case, while the base class is asked to refresh the
// ports only when the present counts differ.
void VqFIRSection::RefreshPorts() {
    const VqPortCounts wanted = PortsOf(smatspectrum);
    numlhsports = wanted.lhs;
    numrhsports = wanted.rhs;
    if (wanted != GetPortCounts()) VqSection::RefreshPorts();
}

// Equal counts pass at once, even while the section is connected. Otherwise the reasons are
// gathered into one message: a connected section with 1 and 1 ports that is offered 2 and 0 gets
// both the connection and the missing RHS ports listed.
bool VqFIRSection::CheckPortsCanBecome(VqPortCounts wanted) const {
    if (wanted == GetPortCounts()) return true;
    KTString reasons = "";
    if (ArePortsInUse()) reasons += Capitalize(name_) + " is connected by link(s)/monitor(s)/optical source(s).\n";
    if (wanted.lhs == 0) reasons += "Number of LHS ports should be greater than 0.\n";
    if (wanted.rhs == 0) reasons += "Number of RHS ports should be greater than 0.\n";
    if (!reasons.Empty())
        error.set("Number of ports on %s can not be changed because:\n%s", name_.Chars(), reasons.Chars());
    return reasons.Empty();
}

bool VqFIRSection::CheckValues() const {
    if (!IsTailType(tailtype)) error.set("tailtype of the fir section \"%s\" must be 0, 1 or 2\n", name_.Chars());
    return IsTailType(tailtype);
}

bool VqFIRSection::WriteSMatrixSpectrum(FBuff& out) const {
    return AppendModelBlock(out, smatspectrum, "SMatrix");
}

bool VqFIRSection::ReadSMatrixSpectrum(TextBlock& block) {
    // The block is read into a local spectrum, so a refused one leaves the section's own as it
    // was.
    SmatSpectrum read;
    if (!read.ReadTB(block) || error || !CheckPortsCanBecome(PortsOf(read))) return false;
    // Opened after the last check and before the assignment, so a refusal counts as no change.
    const ktChange change(*this);
    smatspectrum = read;
    return true;
}

void VqFIRSection::CopyFrom(const ktAppObject& source, ktCopyMap& map) {
    VqSection::CopyFrom(source, map);
    CopyLines(*this, source, kFilter);
    const auto& original = static_cast<const VqFIRSection&>(source);
    smatspectrum = original.smatspectrum;
    // The source may itself be a copy outside a circuit; then its stored answer is passed on.
    originalPortsInUse_ = original.ArePortsInUse();
}

KTString VqFIRSection::GetDiffScript(ktAppObject& edited, const ktCopyMap& map) {
    const SmatSpectrum& wanted = static_cast<const VqFIRSection&>(edited).smatspectrum;
    // An unchanged spectrum adds nothing, which spares the script a call for every amplitude.
    if (smatspectrum.EqualsTo(wanted)) return VqSection::GetDiffScript(edited, map);
    const KTString path = GetPath();
    // The refreshports call must come last, because the ports are counted from the spectrum that
    // the calls before it build.
    return VqSection::GetDiffScript(edited, map) + ScriptThatBuilds(wanted, path + ".smatspectrum") +
           ktScriptLine(Call(path, "refreshports"));
}

bool VqFIRSection::WriteContent(FBuff& out) {
    return VqSection::WriteContent(out) && kFilter.Write(out, *this) && WriteSMatrixSpectrum(out);
}

bool VqFIRSection::ReadContent(TextBlock& in) {
    if (!VqSection::ReadContent(in)) return false;
    if (!kFilter12.Read(in, *this)) return RefuseLastLine(in, "physical parameters");
    // From 1.3 on the same line is parsed a second time, now with its fifth value. A tailtype
    // outside 0 to 2, such as 3, refuses the record.
    if (in.VersionAtLeast(1, 3) && !(kFilter.Parse(in.getLastLine(), *this, GetNameSpace()) && IsTailType(tailtype)))
        return RefuseLastLine(in, "parameter : sectionModel");

    TextBlock block;
    if (!LoadNestedBlock(in, block, "Failed to load SMatrixSpectra text block\n")) return false;
    if (!smatspectrum.ReadTB(block) || error) return ktRefuseLine("Cannot read the scattering matrix");
    // Later records name the saved ports, so these stay even when a script has given the spectrum others.
    if (GetNumPorts() == 0) RefreshPorts();
    return true;
}

void VqFIRSection::OnPublish() {
    VqSection::OnPublish();
    // The ports are refreshed only after the block has been accepted, so a refused paste changes
    // neither the spectrum nor the ports.
    const auto paste = [this] {
        if (ReadClipboardBlock([this](TextBlock& block) { return ReadSMatrixSpectrum(block); })) RefreshPorts();
    };
    // The spectrum is published as an object with commands of its own, so changes made through it
    // are reported as changes of the section.
    smatspectrum.onChange = [this] { const ktChange change(*this); };
    ktPublishInRange(*this, "firlength", firlength, {1}, "number of coeffs in FIR filter");
    PublishVar("tailwidth", tailwidth, "width of tail of FIR filter");
    ktPublishInRange(*this, "tailtype", tailtype, {kTailPeriodic, kTailBoth}, "tail type of FIR filter");
    PublishVar("smatspectrum", smatspectrum, "scattering matrix of FIR filter");
    PublishCommand("pastesmat", paste, "(): paste scattering matrix on the clipboard to the FIR section");
}
