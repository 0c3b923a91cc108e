#pragma once

/// Finds the peaks of the curve y(x), whose n values of x rise evenly, and refines them between the samples. Of each
/// `window` samples only the highest can be a peak, and of peaks nearer than half a window only the highest counts.
///
/// The maxPeaks highest come to the END of the two arrays, in rising order of position or height; slots before them
/// hold zeros. A null array is made with new[] and belongs to the caller.
///
/// Returns the number of peaks found, which may exceed maxPeaks; or -1 for bad arguments and for a peak that no
/// parabola fits.
int getLargestPeaks(const float* x, const float* y, int n, float*& positions, float*& heights, int maxPeaks, int window,
                    bool sortByHeight);
