#pragma once

#include "common/records/recordline.h"

/// Reads a line of numbers and texts, none of them a formula, for records that keep some of their lines outside of the
/// object. False unless it has just these.
bool ktReadPlainValues(const FBuff& in, auto&... values) {
    KTString line = ktNextRecordLine(in);
    return (ktRecordField::Take(values, line) && ...) && ktIsEndOfLine(line);
}
