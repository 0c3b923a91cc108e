#pragma once

#include "wx/wglib/modewindows/modedialog.h"
#include "wx/wglib/modewindows/smatrixtext.h"

/// Shows a matrix of mode coefficients, one input mode at a time, and writes it as S-matrix text.
class wgMatrixInspectDlg : public wgModeDialog {
public:
    /// The matrix is [output mode][input mode], from 1.
    wgMatrixInspectDlg(wxWindow* parent, const char* title, Matrix<std::complex<double>> matrix);

    void SetData() override;

private:
    void Step(int direction);
    void WriteSMatrixFile();
    void WriteSMatrixClipboard();

    // Shared by all inspectors while the program runs.
    static inline KTString fileName_;
    static inline KTString format_ = kwgDefaultCoefficientFormat;

    Matrix<std::complex<double>> matrix_;
    int inputMode_ = 1;
    int kind_ = kAmplitudeAndPhase;
};
