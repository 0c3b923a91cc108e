#pragma once

#include <optional>
#include <string_view>
#include <vector>

namespace formula {

/// One item of a formula in postfix order, its names not yet bound.
struct Element {
    enum Kind {
        kToken,          ///< A number or a name.
        kVectorElement,  ///< After its index.
        kCall,           ///< After its arguments.
        kSum,            ///< After its two bounds; the name is that of the index variable.
        kProduct,
        kAdd,
        kSubtract,
        kMultiply,
        kDivide,
        kPlusSign,
        kMinusSign,
        kAfterCondition,
        kAfterFirstBranch,
        kAfterSecondBranch,
        kEqual,
        kNotEqual,
        kLess,
        kLessOrEqual,
        kGreater,
        kGreaterOrEqual,
    };

    Kind kind;
    std::string_view name = {};
    int argumentCount = 0;
    std::string_view body = {};  ///< Of a sum or product, still untranslated.
    int nesting = 0;             ///< How deep that body lies in the whole formula.
};

/// Translates a text without blanks, to which the elements then refer. A failure goes to `error`.
/// `nesting` is the number of brackets that are open around the text.
std::optional<std::vector<Element>> Translate(std::string_view text, int nesting);

}  // namespace formula
