// Where the fitter finds the spectra of a material.

#include "common/errors/kterror.h"
#include "common/files/ktfiles.h"
#include "common/materials/materbase.h"
#include "wx/tdtw/gain/gainfitter.h"
#include "wx/tdtw/materials/mater.h"

namespace {

std::optional<GainSpectra> FromDataBlock(const Mater& material, const GainSpectrumLaw& law, KTString& message) {
    const std::string_view text = law.spectraText;  // its first line holds the block's type and name
    // Without a line break, find gives npos, and adding 1 wraps to 0, so the whole text is parsed.
    auto spectra = GainSpectra::Parse(text.substr(text.find('\n') + 1), message);
    if (!spectra)
        message = ktFormat("Error: Could not load spectra for \"%s\" from datablock \"%s\". \n%s",
                           material.name.Chars(), law.spectraName.Chars(), message.Chars());
    return spectra;
}

std::optional<GainSpectra> FromFile(const Mater& material, const GainSpectrumLaw& law, KTString& message) {
    // Must precede sFullPath, so that a relative name is resolved from the material database's
    // folder.
    const WorkingFolderScope besideDatabase(material.database ? sPathOnly(material.database->fileName) : "");
    const KTString path = sFullPath(law.spectraName);
    const ErrorSetAside pendingError;
    const std::optional<std::string> text = ReadTextFile(path);
    // A failed read is reported through `message` instead, with its own text for a missing file,
    // so the error it raised is dropped here.
    error.reset();
    auto spectra = text ? GainSpectra::Parse(*text, message) : std::nullopt;
    if (!text)
        message = ktFormat("Error: Could not find any valid spectra datablock or spectra file with the name: \"%s\"\n",
                           law.spectraName.Chars());
    else if (!spectra)
        message = ktFormat("Error: Could not load spectra for \"%s\" from file \"%s\"\n%s", material.name.Chars(),
                           path.Chars(), message.Chars());
    return spectra;
}

}  // namespace

// Replaces the fitter's spectra with those the material's law names for this polarisation; any
// value but kGainTE selects the TM law. The old spectra go first, so each failure leaves the
// fitter with none rather than with those of an earlier material. Every outcome, success included,
// puts its text in `message` and returns through Tell.
bool TdtwGainFitter::LoadSpectra(const Mater& material, int polarisation, KTString& message) {
    const GainSpectrumLaw& law = polarisation == kGainTE ? material.gainTE : material.gainTM;
    spectra_.reset();
    if (!law.import) {
        message = ktFormat("Error: material \"%s\" not set to import %s spectra data", material.name.Chars(),
                           polarisation == kGainTE ? "TE" : "TM");
        return Tell(message, false);
    }
    // Text held by the law itself takes precedence; only without it is spectraName read as a file
    // name.
    std::optional<GainSpectra> spectra = (law.spectraText ? FromDataBlock : FromFile)(material, law, message);
    if (!spectra) return Tell(message, false);
    // The data carry their own polarisation flag. It is compared before SetSpectra, so TE data
    // cannot end up in a TM fit.
    if (spectra->polarisation != polarisation) {
        message = ktFormat(
            "Error: Mismatch between polarisation of \"%s\" model and spectra data in \"%s\"\nCheck "
            "polarisation flag in spectra data.\n",
            material.name.Chars(), law.spectraName.Chars());
        return Tell(message, false);
    }
    SetSpectra(std::move(*spectra));
    return Tell(message = ktFormat("Spectra data successfully loaded for:\n%s\n", material.name.Chars()), true);
}
