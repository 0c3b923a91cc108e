// The library's global objects that need a constructor to run. They stand in one file because C++ orders
// initialisation only within a file: each may use those above it. Everything else is constant-initialised.

#include "common/ktglobals.h"

#include <iostream>

#include "common/expressions/ktfuncparser.h"
#include "common/files/ktstreambuf.h"
#include "common/files/textblock.h"
#include "common/geometry/calcdiagnostics.h"
#include "common/network/ktserver.h"
#include "common/text/ktregex.h"
#include "common/text/ktstring.h"

// Program texts
KTString ktProgTitle;
KTString ktApplicationInfo;

// Unit texts
const KTString ktMuString = "µ";
const KTString ktDegreesString = "°";
const KTString ktMicronsString = "µm";
const KTString ktDegreesCString = "°C";

// Regular expressions
const KTRegex KTRegexWhite("[ \n\t\r\v\f]+", true);
const KTRegex KTRegexInt("-?[0-9]+", true);
const KTRegex KTRegexDouble(R"re(-?\(\([0-9]+\.[0-9]*\)\|\([0-9]+\)\|\(\.[0-9]+\)\)\([eE][---+]?[0-9]+\)?)re", true);
const KTRegex KTRegexAlpha("[A-Za-z]+", true);
const KTRegex KTRegexLowercase("[a-z]+", true);
const KTRegex KTRegexUppercase("[A-Z]+", true);
const KTRegex KTRegexAlphanum("[0-9A-Za-z]+", true);
const KTRegex KTRegexIdentifier("[A-Za-z_][A-Za-z0-9_]*", true);

// Function parsers
template <>
KTFuncParserR KTFuncParserR::TheFuncParser{};
template <>
KTFuncParserC KTFuncParserC::TheFuncParser{};

// Project nodes and their clipboard
const KTString emptyTypeName = "";
TextBlock localClipboardBlock;

// Calculation diagnostics
CalcDiagnostics calcDiagnostics;

// Command server
Server commandServer;

// Stream redirectors
ktStreambuf ktClogRedirector(&std::clog);
ktStreambuf ktCoutRedirector(&std::cout);
ktStreambuf ktCerrRedirector(&std::cerr);
