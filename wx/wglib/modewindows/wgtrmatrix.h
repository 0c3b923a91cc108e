#pragma once

#include <complex>

#include "common/objects/ktobject.h"
#include "ktnr/matrices/ktmatrix.h"

/// The transmissions and reflections of a junction, each as [output mode][input mode], from 1.
class wgTRmatrix : public KTObject {
    KT_DECLARE_CLASS(wgTRmatrix)
public:
    Matrix<std::complex<double>> lr;  ///< from left to right
    Matrix<std::complex<double>> ll;
    Matrix<std::complex<double>> rl;
    Matrix<std::complex<double>> rr;

protected:
    void OnPublish() override;
};
