#include "common/materials/orientation.h"

#include "common/errors/kterror.h"
#include "common/text/ascii.h"
#include "common/text/excerpt.h"
#include "common/text/numbertext.h"

namespace {

std::optional<CrystalOrientation> NamedCut(std::string_view content) {
    constexpr std::pair<std::string_view, CrystalCut> kCuts[] = {
        {"XCUT", kCrystalXCut}, {"YCUT", kCrystalYCut}, {"ZCUT", kCrystalZCut}};
    for (const auto& [word, cut] : kCuts) {
        if (!EqualsIgnoringCase(content.substr(0, word.size()), word)) continue;
        CrystalOrientation orientation;
        orientation.cut = cut;
        CrystalCutMatrix(orientation.axes, cut);
        return orientation;
    }
    error.append("unexpected string \"%s\"\n", Excerpt(content).Chars());
    return std::nullopt;
}

std::optional<CrystalOrientation> ExplicitAxes(const std::string& content) {
    CrystalOrientation orientation;
    Matrix<double>& m = orientation.axes;
    m.alloc(3, 3);
    if (ktScan(content.c_str(), " (%lf %lf %lf ) (%lf %lf %lf ) (%lf %lf %lf", &m(1, 1), &m(1, 2), &m(1, 3), &m(2, 1),
               &m(2, 2), &m(2, 3), &m(3, 1), &m(3, 2), &m(3, 3)) != 9) {
        error.append("Expected 9 params in orientation matrix\n");
        return std::nullopt;
    }
    // The scale of the axes does not matter: it cancels in Rotate.
    if (det(m) == 0) {
        error.append("zero matrix determinant!\n");
        return std::nullopt;
    }
    return orientation;
}

}  // namespace

std::optional<CrystalOrientation> CrystalOrientation::Take(std::string_view& text) {
    text = Trimmed(text);
    const std::size_t close = text.find('>');
    const std::string_view content =
        text.starts_with('<') && close != std::string_view::npos ? Trimmed(text.substr(1, close - 1)) : "";
    if (content.empty()) {
        error.append("Expected <orientation>\n");
        return std::nullopt;
    }
    text.remove_prefix(close + 1);
    return IsAsciiLetter(content.front()) ? NamedCut(content) : ExplicitAxes(std::string(content));
}

void CrystalOrientation::Rotate(MaterialDefinition::CouplingTable& table) const {
    const Matrix<double> block = {{table[1][1], table[1][2], table[1][3]},
                                  {table[2][1], table[2][2], table[2][3]},
                                  {table[3][1], table[3][2], table[3][3]}};
    const Matrix<double> inverse = inv(axes);
    if (error) return;
    const Matrix<double> turned = inverse * block * axes;
    for (int i = 1; i <= 3; ++i)
        for (int j = 1; j <= 3; ++j) table[i][j] = turned(i, j);
}
