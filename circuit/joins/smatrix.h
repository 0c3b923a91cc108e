#pragma once

#include <complex>
#include <vector>

#include "common/files/textblock.h"

/// A square scattering matrix: element (i, j), from 1, is what input j sends to output i.
class VqSMatrix {
public:
    static constexpr TBlockSig kSignature{"VqSMatrix", 1, 1};
    static constexpr int kMaxSize = 4096;

    /// All elements 0.
    explicit VqSMatrix(int size = 0) : size_(size), elements_(static_cast<std::size_t>(size) * size) {}
    bool operator==(const VqSMatrix&) const = default;

    int GetSize() const { return size_; }
    std::complex<double>& operator()(int i, int j) { return elements_[(i - 1) * size_ + j - 1]; }
    const std::complex<double>& operator()(int i, int j) const { return elements_[(i - 1) * size_ + j - 1]; }

private:
    int size_;
    std::vector<std::complex<double>> elements_;
};

/// The block of records and of the clipboard. The matrix is replaced only when all of it was read; `className` is for
/// the message.
void WriteSMatrixBlock(TextBlock& block, const VqSMatrix& matrix);
bool ReadSMatrixBlock(TextBlock& block, VqSMatrix& matrix, const char* className);

/// The calls of `command` on the path that turn one matrix into the other. With another size the first call names it.
KTString SMatrixDiffScript(const KTString& path, const char* command, const VqSMatrix& from, const VqSMatrix& to);
