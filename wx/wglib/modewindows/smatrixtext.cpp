/*
 * Turns a matrix of complex coefficients into S-matrix text: a three-line header, then one line
 * per input mode with a pair of numbers per output mode. The kind decides whether a pair holds
 * real and imaginary parts or amplitude and phase.
 */
#include "wx/wglib/modewindows/smatrixtext.h"

#include "common/errors/kterror.h"
#include "ui/charts/windows/chartfiles.h"

std::pair<double, double> wgCoefficientParts(std::complex<double> coefficient, int kind) {
    if (kind == kRealAndImaginary) return {coefficient.real(), coefficient.imag()};
    // Adding 0 turns a negative zero, whose phase would be -pi, into a positive one.
    return {std::abs(coefficient), std::atan2(coefficient.imag() + 0.0, coefficient.real() + 0.0)};
}

KTString wgSMatrixText(const Matrix<std::complex<double>>& matrix, int kind, const char* format) {
    // The format later reaches ktFormat with two doubles, so one with other conversions would not
    // match its arguments.
    if (!vzIsExportFormat(format, 2)) {
        error.set("The format must convert exactly two real numbers, such as \"%s\".\n", kwgDefaultCoefficientFormat);
        return "";
    }
    const int outputs = matrix.rows(), inputs = matrix.cols();
    KTString text = "// SOLVARIX S matrix\n";
    text += ktFormat("%d %d %d // input_modes output_modes coef_type\n", inputs, outputs, kind);
    text += kind == kRealAndImaginary ? "// coefficients {real,imag}   - one row per input mode\n"
                                      : "// coefficients {ampl,phase}  - one row per input mode\n";
    for (int input = 1; input <= inputs; ++input) {
        text += ktFormat("%-2d ", input);
        for (int output = 1; output <= outputs; ++output) {
            // Lines of the text are columns of the matrix: 3 rows and 2 columns give two lines of
            // three pairs.
            const auto [first, second] = wgCoefficientParts(matrix[output][input], kind);
            text += ktFormat(format, first, second);
        }
        text += "\n";
    }
    return text;
}
