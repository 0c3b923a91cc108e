#pragma once

#include <complex>
#include <cstdio>
#include <span>
#include <vector>

/// One mode of a stack of layers, in the short form that is stored. makeSWGModeRecord turns it into a field.
struct wgEvswg {
    static constexpr double kUnused = 1e50;

    std::complex<double> betaSquared;  ///< 1/um^2
    /// The flux at the lowest interface of the region. The end values of a layer that is a whole number of half waves
    /// thick do not tell how much sine is mixed with the cosine in it; this does.
    std::complex<double> mixing = kUnused;
    /// The layers, from 1 at the bottom, outside which the field is 0. Both 0: the whole slab.
    int firstLayer = 0;
    int lastLayer = 0;
    /// The field at every interface of the slab, from the bottom: one more than there are layers.
    std::vector<std::complex<double>> nodalValues;
};

// The binary record. Reading fails for one that is cut short or whose counts are impossible.
bool wgWriteEvswg(const wgEvswg& mode, FILE* file);
bool wgReadEvswg(wgEvswg& mode, FILE* file);

// The records of a row, one after another, without a count.
bool effIdxWriteTableRow(std::span<const wgEvswg> row, FILE* file);
bool effIdxReadTableRow(std::span<wgEvswg> row, FILE* file);
