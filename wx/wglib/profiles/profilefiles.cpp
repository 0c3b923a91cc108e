// The mode files: ".amf" is text, ".bmf" binary.

#include <cstdint>
#include <string>

#include "common/files/replacefile.h"
#include "common/process/ktrun.h"
#include "ui/application/warningskept.h"
#include "ui/charts/windows/chartfiles.h"
#include "wx/wglib/profiles/wgvmprofile.h"

namespace {

// Indexed by FieldComponent value, so the order here must follow that enumeration, or writeAMF
// would put the wrong label above a block.
constexpr std::array kComponentNames{"Ex", "Ey", "Ez", "Hx", "Hy", "Hz"};

// Goes to the file as raw memory, so the order, types and byte order of these members are the file
// format itself. They leave no padding: 32 + 8 + 32 + 16 + 8 + 4 + 4 = 104 bytes. A member that is
// added or resized shifts what a reader finds at each later offset.
struct BinaryHeader {
    char signature[32];
    std::int32_t nx, ny;
    double xmin, xmax, ymin, ymax;
    std::complex<double> beta;
    double lambda;
    std::int32_t flags;
    std::int16_t isComplex, isGuideMode;
};
static_assert(sizeof(BinaryHeader) == 104);

/// `write` fills the file, and leaves a failure in `error`.
template <class Write>
void WriteModeFile(const char* name, const char* suffix, Write write) {
    const ktWarningsKept warnings;
    const RunSignal run;
    const KTString path = sAddSuffix(name, suffix);
    FileReplacement file(path.Chars());
    if (!file) return;
    write(file);
    // `write` has no return value, so `error` alone tells whether it got through. A half-filled
    // file is therefore not committed, and the message appears only after a successful commit.
    if (!error && file.Commit()) lprintf("%s mode file written\n", path.Chars());
}

void WriteValues(FileReplacement& file, std::span<const float> values) {
    // An empty span adds neither bytes nor a marker, so the data itself does not show that a part
    // was left out.
    if (!values.empty()) file.Write({reinterpret_cast<const char*>(values.data()), values.size_bytes()});
}

}  // namespace

void wgVMProfile::writeAMF(const char* fileName, int flags, const char* numberFormat) const {
    if (error) return;
    // The caller's text becomes the format string for a single double, so it is checked before a
    // file is opened.
    if (!vzIsExportFormat(numberFormat))
        return error.set("The format must convert one real number, as %s does.\n", kDefaultNumberFormat);
    if (!MatchesGrid(grid_, flags)) return CodeError("wgVMProfile::writeAMF", __FILE__, __LINE__);

    const auto number = [&](double value) { return ktFormat(numberFormat, value).Str(); };
    WriteModeFile(fileName, ".amf", [&](FileReplacement& file) {
        const auto writeLine = [&](const std::string& text) { file.Write("  " + text + "\n"); };
        file.Write("begin <amf(1.0)>\n");
        // The counts are segments, not points: nx = 2 and ny = 3 lead to 3 lines of 4 numbers in
        // each block below, or of 8 numbers when the profile is complex.
        writeLine(ktFormat("%d %d //nxseg nyseg", grid_.nx, grid_.ny).Str());
        writeLine(number(grid_.xmin) + " " + number(grid_.xmax) + " " + number(grid_.ymin) + " " + number(grid_.ymax) +
                  "//xmin xmax ymin ymax");
        std::string line;
        // One digit per component in the fixed order, present or not: with only Ex and Hy in
        // `flags` the line reads "1 0 0 0 1 0 ".
        for (const FieldComponent component : kFieldComponents) line += flags & FlagOf(component) ? "1 " : "0 ";
        writeLine(line + "//hasEX hasEY hasEZ hasHX hasHY hasHZ");
        writeLine(number(beta_.real()) + " " + number(beta_.imag()) + "//beta");
        writeLine(number(lambda_) + "//lambda");
        writeLine(IsComplex() ? "1 //iscomplex" : "0 //iscomplex");
        writeLine("1 //isWGmode");
        writeLine(IsComplex() ? "//components follow as nyseg by nxseg matrices (real imag real imag ....)"
                              : "//components follow as nyseg by nxseg matrices");

        wgVMPRowBuffer row;
        // Text is grouped by component, so the rows are fetched again for each one; WriteBMF
        // fetches them once and puts the components of a row side by side.
        for (const FieldComponent component : kFieldComponents) {
            if (!(flags & FlagOf(component))) continue;
            writeLine(ktFormat("//%s components", kComponentNames[component]).Str());
            // `error` is tested before GetRow, so no further row is fetched once something has
            // failed.
            for (int i = 0; i <= grid_.nx && !error && GetRow(row, i); ++i) {
                line.clear();
                for (int j = 0; j <= grid_.ny; ++j) {
                    line += number(row.re[component][j]) + " ";
                    if (IsComplex()) line += number(row.im[component][j]) + " ";
                }
                writeLine(line);
                RunSignal::Spin();
            }
        }
        file.Write("end\n");
    });
}

void wgVMProfile::WriteBMF(const char* fileName, int flags) const {
    if (error) return;
    if (!MatchesGrid(grid_, flags)) return CodeError("wgVMProfile::WriteBMF", __FILE__, __LINE__);

    WriteModeFile(fileName, ".bmf", [&](FileReplacement& file) {
        const auto& [nx, ny, xmin, xmax, ymin, ymax] = grid_;
        // The signature's unused bytes are zero-filled by the initialisation. Masking `flags`
        // keeps bits that stand for no field component out of the file.
        const BinaryHeader header{"<vtm_rawprofile(1.2)>", nx,          ny, xmin, xmax, ymin, ymax, beta_, lambda_,
                                  flags & kAllFields,      IsComplex(), 1};
        file.Write({reinterpret_cast<const char*>(&header), sizeof header});

        wgVMPRowBuffer row;
        const auto writeRows = [&](int quantity) {
            WriteValues(file, row.re[quantity]);
            WriteValues(file, row.im[quantity]);
        };
        // For each x index the material comes first, whatever `flags` says, then the chosen
        // components in their fixed order, each as real parts followed by imaginary parts. A part
        // of 61 floats takes 244 bytes.
        for (int i = 0; i <= nx && GetRow(row, i); ++i) {
            writeRows(wgVMPRowBuffer::kMaterial);
            for (const FieldComponent component : kFieldComponents) {
                if (flags & FlagOf(component)) writeRows(component);
            }
        }
    });
}
