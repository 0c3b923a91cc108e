#include "structure/grading/profilefile.h"

#include <algorithm>

#include "common/errors/kterror.h"
#include "common/files/ktfiles.h"
#include "common/text/ascii.h"
#include "common/text/numbertext.h"

namespace {

/// Tables grow with the numbers that are really there, so no count in the file can exhaust the memory.
class ProfileReader {
public:
    ProfileReader(const KTString& path, std::string_view text, FsProfile::Dimension dimension)
        : path_(path), rest_(text), is3D_(dimension == FsProfile::k3D) {}

    std::optional<FsProfileFile> Read() {
        if (ReadSignature() && ReadParameters() && CheckParameters() && ReadFormat() && ReadData())
            return std::move(file_);
        return std::nullopt;
    }

private:
    /// Each message names the file between these two texts.
    bool Refuse(const KTString& before, const char* behind = ".\n") const {
        error.set("%s: \"%s\"%s", before.Chars(), path_.Chars(), behind);
        return false;
    }
    KTString InFile() const { return is3D_ ? " in 3D profile file" : " in 2D profile file"; }
    bool RefuseEarlyEnd() const { return Refuse("too few rows in profile file", "\n"); }

    std::optional<std::string_view> TakeLine() {
        if (rest_.empty()) return std::nullopt;
        const std::string_view line = rest_.substr(0, rest_.find('\n'));
        rest_.remove_prefix(std::min(line.size() + 1, rest_.size()));
        return line;
    }

    void SkipComments() {
        while ((rest_ = WithoutLeadingSpace(rest_)).starts_with('/')) {
            if (rest_.starts_with("//"))
                TakeLine();
            else
                rest_.remove_prefix(1);
        }
    }

    bool ReadSignature() {
        SkipComments();
        return TakeLine() == (is3D_ ? "<ktapp-grading-profile-3d(1,0)>" : "<ktapp-grading-profile-2d(1,0)>") ||
               Refuse("appropriate signature not found in the profile file");
    }

    bool ReadParameters() {
        SkipComments();
        const std::optional<std::string_view> line = TakeLine();
        if (!line)
            return Refuse(KTString("data missing in parameters line of ") + (is3D_ ? "3D profile file" : "2D profile"));
        const KTString text = *line;
        auto& [x, y, z] = file_.axes;
        if (is3D_)
            return ktScan(text, "%d %d %d %lf %lf %lf %d %d", &x.count, &y.count, &z.count, &x.size, &y.size, &z.size,
                          &interpolation_, &dataBlock2D_) == 8 ||
                   Refuse("invlid parameters in 3D profile file");
        return ktScan(text, "%d %d %lf %lf %d", &x.count, &y.count, &x.size, &y.size, &interpolation_) == 5 ||
               Refuse("invalid parameters in parameters line of 2D profile file");
    }

    bool CheckParameters() const {
        const int numAxes = is3D_ ? 3 : 2;
        for (int i = 0; i < numAxes; ++i)
            if (file_.axes[i].count < 2)
                return Refuse(ktFormat("n%c is < 2", "xyz"[i]) + InFile(), is3D_ ? "." : ".\n");
        if (interpolation_ < kCellValue || interpolation_ > (is3D_ ? kLinearInterpolation : kBicubicSpline))
            return Refuse(ktFormat("invalid interpolation type: %d", interpolation_) + InFile());
        if (dataBlock2D_ != 0 && dataBlock2D_ != 1)
            return Refuse(ktFormat("invalid dataBlock2D value: %d", dataBlock2D_) + InFile());
        for (int i = 0; i < numAxes; ++i)
            if (!(file_.axes[i].size > 0)) return Refuse(ktFormat("size%c is not above 0", "XYZ"[i]) + InFile());
        return true;
    }

    bool ReadFormat() {
        SkipComments();
        const std::optional<std::string_view> line = TakeLine();
        if (!line) return RefuseEarlyEnd();
        const std::size_t opening = line->find('"'), closing = line->find('"', opening + 1);
        if (closing == line->npos) return Refuse("format string in profile file", " is not bounded with quotes.\n");
        const auto format = FsProfileFormat::Parse(line->substr(opening + 1, closing - opening - 1));
        if (!format) return Refuse("the format string is invalid in profile file", "\n");
        file_.format = *format;
        return !format->MixesWeightsAndValues() ||
               Refuse("absolute and weighted values are defined in the profile file", "");
    }

    bool ReadData() {
        SkipComments();
        if (is3D_ && !ReadGrids(file_.axes, file_.solidGrids)) return false;
        return (is3D_ && !dataBlock2D_) || ReadGrids({file_.axes[0], file_.axes[1], {}}, file_.flatGrids);
    }

    bool ReadGrids(const FsProfileGrid::Axes& axes, std::vector<FsProfileGrid>& grids) {
        std::vector<std::vector<double>> tables(file_.format.GetQuantities().size());
        for (long long row = 0; row < 1LL * axes[1].count * axes[2].count; ++row)
            if (!ReadRow(tables)) return false;
        for (std::vector<double>& table : tables)
            grids.emplace_back(axes, static_cast<FsInterpolation>(interpolation_), std::move(table));
        return true;
    }

    bool ReadRow(std::vector<std::vector<double>>& tables) {
        std::optional<std::string_view> line = TakeLine();
        if (!line) return RefuseEarlyEnd();
        std::vector<double> cell(tables.size());
        for (int i = 0; i < file_.axes[0].count; ++i) {
            if (!file_.format.ReadCell(*line, cell)) {
                const std::size_t row = tables.front().size() / file_.axes[0].count;
                return Refuse(ktFormat("input format is invalid at cell %d of data line %zu", i + 1, row + 1) +
                              InFile());
            }
            for (std::size_t q = 0; q < cell.size(); ++q) tables[q].push_back(cell[q]);
        }
        return true;
    }

    const KTString& path_;
    std::string_view rest_;
    const bool is3D_;
    int interpolation_ = -1;
    int dataBlock2D_ = 0;
    FsProfileFile file_;
};

}  // namespace

std::optional<FsProfileFile> FsReadProfileFile(const KTString& path, FsProfile::Dimension dimension) {
    const std::optional<std::string> text = ReadTextFile(path);
    return text ? ProfileReader(path, *text, dimension).Read() : std::nullopt;
}
