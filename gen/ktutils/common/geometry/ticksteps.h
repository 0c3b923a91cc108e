#pragma once

/// The step of the sequence ... 0.5, 1, 2, 5, 10 ... that divides the span of an axis or a ruler into about
/// `count` intervals; 1 unless both are positive and finite.
double vzIncrement(double span, double count);

/// Into how many minor intervals a step is divided.
int vzSubIncrement(double step);
