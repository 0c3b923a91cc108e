#pragma once

#include <vector>

#include "wx/tdtw/steps/contactplace.h"
#include "wx/tdtw/steps/stepconstants.h"

/// Adds to an error why the contact of a modulator or detector is so far above 0 V.
void ExplainLift(double voltage);

/// What the field sweeps out of the core cells of one modulator or detector. Each of its contacts takes up the carriers
/// under it, an electron for each.
class Photocurrent {
public:
    Photocurrent(CLDevice& device, int section, const std::vector<ContactPlace>& contacts,
                 const StepConstants& constants);

    /// Offers the contacts what can flow in this step at their present voltages.
    void Offer();
    /// Takes from the new densities what the contacts have taken up.
    void TakeFromCells();

private:
    struct Contact {
        ContactPlace place;
        // By core cell
        std::vector<double> share;    // of its carriers that leave to this contact
        std::vector<double> leaving;  // the density that can do so in this step
        double perNs = 0;             // escape rate at its voltage over the present z-cell
    };

    void ShareCells(const CLDevice& device, int section);
    void OfferFrom(std::size_t z);
    /// In V: light lifts no contact further.
    double FindHighestVoltage(std::size_t z) const;

    const SectionStateDscr& dscr_;
    WGSectionState& state_;
    std::vector<Contact> contacts_;
    /// By z-cell: a core cell of each composition that tells its band gap.
    std::vector<std::vector<const CoreCellDscr*>> compositions_;
    double nanoseconds_;  // that the carriers live through in one step
    double perAmpere_;    // carriers
    double photonVoltage_;
};
