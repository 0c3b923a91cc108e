#include "structure/fdtd/valuerange.h"

KTString ktFindRangeFault(ktValueRange range, double number) {
    if (range == ktValueRange::kPositive && !(number > 0)) return "must be greater than 0";
    if (range == ktValueRange::kNotNegative && !(number >= 0)) return "must not be less than 0";
    return "";
}
