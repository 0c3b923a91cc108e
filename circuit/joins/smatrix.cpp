/*
 * Turns a scattering matrix into a text block and back, and into the script calls that change one
 * matrix into another. Writer and reader agree on the loop order: a text row belongs to one input
 * and runs over the outputs, so it holds a column of the matrix. The reader gathers all elements
 * in a local list and assigns the caller's matrix last, so a refused block leaves that matrix as
 * it was.
 */
#include "circuit/joins/smatrix.h"

#include <set>

#include "common/commands/statement.h"
#include "common/errors/kterror.h"
#include "common/records/blocktypes.h"
#include "common/records/recordline.h"
#include "common/text/numbertext.h"
#include "editor/objects/diffscript.h"

namespace {

constexpr ktRecordLine kSize("numModePorts ", std::identity());

/// Nine decimals, or as many as it takes: a lossless matrix that was rounded would gain power.
KTString CoefficientText(double value) {
    return LosslessText(value, "%12.9f");
}

/// The line of one input: a label, then what it sends to each output.
bool ParseRow(const char* line, int size, int& label, std::vector<std::complex<double>>& elements) {
    int length = 0;
    if (ktScan(line, " %d%n", &label, &length) != 1) return false;
    for (int output = 1; output <= size; ++output) {
        // Clearing length before the scan reveals a missing closing brace: for "{1 0" both numbers
        // still count, but %n is not reached and length stays 0.
        line += std::exchange(length, 0);
        double real = 0, imaginary = 0;
        if (ktScan(line, " {%lf %lf}%n", &real, &imaginary, &length) != 2 || length == 0) return false;
        elements.emplace_back(real, imaginary);
    }
    return ktIsEndOfLine(line + length);
}

}  // namespace

void WriteSMatrixBlock(TextBlock& block, const VqSMatrix& matrix) {
    block = TextBlock();
    block.StartWrite(VqSMatrix::kSignature, "SMatrix");
    kSize.Write(block, matrix.GetSize());
    block.Append("// coefficients {real imag} - one row per input mode\n");
    for (int input = 1; input <= matrix.GetSize(); ++input) {
        KTString line = ktFormat("%-2d ", input);
        for (int output = 1; output <= matrix.GetSize(); ++output)
            line += "{" + CoefficientText(matrix(output, input).real()) + " " +
                    CoefficientText(matrix(output, input).imag()) + "} ";
        block.Append(line + "\n");
    }
    block.EndWrite();
}

bool ReadSMatrixBlock(TextBlock& block, VqSMatrix& matrix, const char* className) {
    block.eCheckType(VqSMatrix::kSignature.type);
    block.eCheckVersion(VqSMatrix::kSignature.major, 0, VqSMatrix::kSignature.minor);
    if (error || !block.CheckStartRead(VqSMatrix::kSignature, false)) return false;

    int size = 0;
    // Bounded before anything is sized by it; at the limit, 4096 * 4096 = 16777216 elements, the
    // index still fits an int.
    bool complete = kSize.Read(block, size) && size >= 0 && size <= VqSMatrix::kMaxSize;
    std::vector<std::complex<double>> elements;
    std::set<int> labels;
    for (int input = 1; complete && input <= size; ++input) {
        int label = 0;
        complete = ParseRow(block.gets(), size, label, elements);
        // Any labels will do that tell the rows apart.
        if (complete && !labels.insert(label).second)
            return ktRefuseLine("Row %d of the scattering matrix stands twice:\n   %s", label, block.getLastLine());
    }
    if (!complete) return ktRefuseLine("Invalid %s parameter in line:\n   %s", className, block.getLastLine());

    if (!ktCheckAllRead(block, VqSMatrix::kSignature.type)) return false;

    matrix = VqSMatrix(size);
    auto element = elements.begin();
    // Rows fill the inputs in the order they were read; a label does not place its row, so rows
    // labelled 2 and 1 become inputs 1 and 2.
    for (int input = 1; input <= size; ++input)
        for (int output = 1; output <= size; ++output) matrix(output, input) = *element++;
    return true;
}

KTString SMatrixDiffScript(const KTString& path, const char* command, const VqSMatrix& from, const VqSMatrix& to) {
    const bool resized = from.GetSize() != to.GetSize();
    KTString script = "";
    for (int i = 1; i <= to.GetSize(); ++i) {
        for (int j = 1; j <= to.GetSize(); ++j) {
            // The size test must come first: with another size, from(i, j) could lie outside its
            // elements.
            if (!resized && from(i, j) == to(i, j)) continue;
            const double real = to(i, j).real(), imaginary = to(i, j).imag();
            // Only the first call may name the size, because that clears the matrix. From 2 x 2 to
            // 3 x 3 there are nine calls, and the one for (1,1) alone ends in 3.
            script += ktScriptLine(resized && script.Empty() ? Call(path, command, i, j, real, imaginary, to.GetSize())
                                                             : Call(path, command, i, j, real, imaginary));
        }
    }
    return script;
}
