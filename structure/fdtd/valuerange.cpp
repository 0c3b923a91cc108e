/*
 * Tests whether a number lies in a range and puts that range into words; a new bound needs a case
 * in both switches.
 */
#include "structure/fdtd/valuerange.h"

bool ktIsInRange(double number, ktValueRange range) {
    switch (range) {
        case ktValueRange::kPositive: return number > 0;
        case ktValueRange::kNotNegative: return number >= 0;
        default: return true;
    }
}

const char* ktDescribeRange(ktValueRange range) {
    switch (range) {
        case ktValueRange::kPositive: return "greater than 0";
        case ktValueRange::kNotNegative: return "at least 0";
        default: return "";
    }
}
