#pragma once

// Numbers to and from text. Every decimal number that the system reads goes through ScanDecimal, and every number that
// must read back exactly is written by LosslessText.

#include "common/text/ktstring.h"

#include <complex>
#include <cstdarg>
#include <optional>
#include <string_view>

enum class ExponentLetters { e, eOrD };

template <class T>
struct ScannedNumber {
    T value;
    std::size_t length;  ///< characters taken from the text
};

/// The longest decimal number (sign, digits, point, exponent) at the very start of the text, correctly rounded. White
/// space is not skipped; "inf", "nan" and hexadecimal are no numbers, nor is one too large for a double.
std::optional<ScannedNumber<double>> ScanDecimal(std::string_view text, ExponentLetters letters = ExponentLetters::e);

/// sscanf whose %f, %e and %g conversions read with ScanDecimal, and for which "1,5" is no number, unless the format
/// has a comma there.
int ktScan(const char* text, const char* format, ...) __attribute__((format(scanf, 2, 3)));
int ktScanV(const char* text, const char* format, va_list arguments) __attribute__((format(scanf, 2, 0)));

/// The number in the preferred printf format when that reads back equal, else with as many digits as that takes.
KTString LosslessText(double value, const char* preferredFormat = "%lf");
KTString LosslessText(float value, const char* preferredFormat = "%lf");

// These skip leading white space and ignore what follows the number. Without a number they give 0 and set `failed`
// to 1, else they set it to 0.

double atoD(TextView text, int& failed);
float atoF(TextView text, int& failed);
int atoI(TextView text, int& failed);
long atoL(TextView text, int& failed);
/// "(re,im)", with the parenthesis as the very first character.
std::complex<double> atoCx(TextView text, int& failed);
/// Never fails.
int hexatoI(TextView text, int& failed);
long hexatoL(TextView text, int& failed);

double atoD(TextView text);
float atoF(TextView text);
int atoI(TextView text);
long atoL(TextView text);
int hexatoI(TextView text);
long hexatoL(TextView text);

KTString numtoA(int value);
KTString numtoA(long value);
/// "%.16lg"
KTString numtoA(double value);
/// "%g"
KTString numtoA(float value);
/// "(%.16lg,%.16lg)"
KTString numtoA(const std::complex<double>& value);
/// Lower case, no prefix; a negative value shows its 32-bit two's complement.
KTString hexnumtoA(int value);
KTString hexnumtoA(long value);
KTString int_to_str(int value);
/// Six decimals, or as many digits as it takes to read back equal.
KTString dtoa(double value);

// For int, float, double and complex values, the last as "(re, im)"

/// For display: eight digits.
template <class T>
KTString ktNumberToString(T value);
/// For files: six decimals, or as many digits as it takes to read back equal.
template <class T>
KTString ktWriteNumber(T value);
