#pragma once

#include <optional>

#include "common/files/sfhandler.h"
#include "common/objects/ktchecksum.h"
#include "common/parameters/ktparameter.h"
#include "wx/tdtw/filters/firfilter.h"
#include "wx/tdtw/models/announcing.h"

class IntWGList;
class TextBlock;
class WGuide;

/// The transmission of a dispersive section, mode by mode, from its waveguide solved at every wavelength of a filter.
/// Update() computes it anew when the section, its waveguide or the run's time step have changed.
class DispModel : public Announcing<Updatable> {
public:
    static constexpr const char* kBlockType = "dispmodel";
    /// Of its sub-file in its handler.
    static constexpr const char* kStateName = "DispModel";

    /// What the transmission depends on.
    struct Inputs {
        KTString sectionName;
        WGuide* guide = nullptr;
        IntWGList* cache = nullptr;
        double length = 0;  ///< um
        int numTEModes = 0;
        int numTMModes = 0;
        double lambdaCentre = 0;  ///< um
        double timeStep = 0;      ///< ns
        double indexRatio = 0;    ///< of the solved guide, see GetIndexRatio
    };
    /// The owner of a model.
    class Section {
    public:
        /// Nothing, with the reason in `error`, when there is no waveguide or no time step.
        virtual std::optional<Inputs> GetDispersionInputs() = 0;

    protected:
        ~Section() = default;
    };

    DispModel();
    DispModel(const DispModel&) = delete;
    DispModel& operator=(const DispModel&) = delete;
    ~DispModel() override;

    void SetSection(Section* section) { section_ = section; }
    /// The root of its state file, for the project's side file.
    SFHandler& GetSFHandler() { return handler_; }
    /// The copy is up to date exactly when the other is.
    void CopyFrom(ktNameSpace* newNameSpace, const DispModel& other);
    bool ReadTB(TextBlock& block);
    bool WriteTB(TextBlock& block) const;

    /// Two ports; mode i passes from port 1 to 2 by spectrum 2i - 1 and back by spectrum 2i.
    const SmatSpectrum& GetSpectrum() const { return spectrum_; }
    /// Tells the cache that the waveguides of the present spectrum are still in use.
    void TouchIntermediateWGs();
    /// Updates the spectrum and makes the filters of a run with the time step dt (ns). False with the reason in
    /// `error`.
    bool BuildFilters(FirFilterBank& bank, double dt, double lambdaCentre);

    ktParameter<int> firlength = 64;  ///< also the number of wavelengths
    ktParameter<double> tailwidth = 0.0;
    int tailtype = kTailPeriodic;

protected:
    void OnPublish() override;
    void OnDeclareChildren() override;
    void OnEvaluate() override;
    void OnSaveState(FILE* file) override;
    bool OnLoadState(FILE* file, int version) override;

private:
    /// With the waveguide solved at the centre wavelength. Nothing, with the reason in `error`, when they are unusable.
    std::optional<Inputs> GetInputs();

    SFHandler handler_;
    SmatSpectrum spectrum_;
    Section* section_ = nullptr;
};
