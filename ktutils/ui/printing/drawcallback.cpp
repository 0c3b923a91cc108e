#include "ui/printing/drawcallback.h"

#include <algorithm>
#include <cmath>

RectT<int> ktFitInto(const RectT<int>& rect, const SizeT<int>& proportions) {
    const int width = rect.right - rect.left, height = rect.bottom - rect.top;
    if (proportions.width < 1 || proportions.height < 1) return rect;
    const double scale =
        std::min(static_cast<double>(width) / proportions.width, static_cast<double>(height) / proportions.height);
    const int usedWidth = static_cast<int>(std::lround(scale * proportions.width));
    const int usedHeight = static_cast<int>(std::lround(scale * proportions.height));
    const int left = rect.left + (width - usedWidth) / 2, top = rect.top + (height - usedHeight) / 2;
    return {left, top, left + usedWidth, top + usedHeight};
}
