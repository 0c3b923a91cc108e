#pragma once

#include <vector>

#include "wx/tdtw/states/cells.h"
#include "wx/tdtw/states/devicestate.h"

/// Carriers spread from core cell to core cell within their layer: dN/dt = d/dx (D dN/dx).
class Diffusion {
public:
    /// In the cells of one section, whose carriers live through so many ps in one step.
    Diffusion(const SectionStateDscr& dscr, double picoseconds);

    /// Adds to the new densities what flows between the previous ones.
    void Advance(WGSectionState& state);

private:
    /// The core cells of one layer in one z-cell, two at least.
    struct Row {
        int first, last;
        bool endsLeft, endsRight;  // see ALDscr
    };

    void FindCoefficients(const WGSectionState& state);
    void FindExchange();
    bool IsFast() const;
    void SpreadProfile();
    void Flow(std::vector<double>& density);

    const SectionStateDscr& dscr_;
    std::vector<Row> rows_;
    bool isLinear_ = true;                  // else a material has a law of its own for D
    std::vector<double> constant_, slope_;  // by core cell: D = constant + slope * N
    std::vector<double> profile_, coefficient_;

    // The share of their difference that a cell exchanges in a step with the one before it, and what makes D that
    // share: 0 from layer to layer. The cells at the edges of a layer lose a share beyond it.
    std::vector<double> exchange_, scale_, lost_;
    std::vector<double> flow_;  // into a cell from the one before it
    std::vector<double> fromNext_;
};
