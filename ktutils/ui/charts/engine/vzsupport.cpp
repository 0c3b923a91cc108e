/*
 * Reads and checks signature lines of chart files and allocates float arrays, handing checks and
 * allocation to shared routines that know one global error object, and exchanging that object with
 * the charts' own for the length of each such call.
 */
#include "ui/charts/engine/vzsupport.h"

#include <cstring>

#include "common/errors/kterror.h"
#include "common/files/ktfiles.h"
#include "common/numbers/ktalloc.h"
#include "common/text/utf8.h"
#include "ui/charts/engine/vzlibrary.h"

namespace {

/// While it lives, the routines that know only the global `error` work with the library's error object.
class LibraryErrorScope {
public:
    LibraryErrorScope() { Exchange(); }
    ~LibraryErrorScope() { Exchange(); }

private:
    // Swapping twice puts both objects back, also when an exception leaves the call. Where both
    // names mean one object there is nothing to exchange.
    static void Exchange() {
        if (&vzErrorObject() != &error) std::swap(vzErrorObject(), error);
    }
};

}  // namespace

int getnl(FILE* file) {
    int c = std::getc(file);
    while (c != '\n' && c != EOF) c = std::getc(file);
    return c;
}

void vzParseSignature(const char* line, char* name, char* version, int length) {
    const std::string_view text = line + std::strspn(line, " \t");
    CopyToBuffer(name, length, text.substr(0, text.find_first_of("()")));
    // Without an opening bracket, open is npos, the search from there gives npos too, and the
    // version becomes empty, just as when the closing bracket is absent.
    const std::size_t open = text.find('('), close = text.find(')', open);
    CopyToBuffer(version, length, close == text.npos ? "" : text.substr(open + 1, close - open - 1));
}

int vzCompareSignature(const char* read, const char* expected, const char* path) {
    const LibraryErrorScope scope;
    return checksig(read, expected, path);
}

int vzCheckFileSignature(FILE* file, const char* expected, const char* path) {
    const LibraryErrorScope scope;
    return checksig(file, expected, path);
}

float* vzAllocFloatArray1D(int lo, int hi) {
    const LibraryErrorScope scope;
    return farray1D(lo, hi);
}

float** vzAllocFloatArray2D(int rowLo, int rowHi, int columnLo, int columnHi) {
    const LibraryErrorScope scope;
    return farray2D(rowLo, rowHi, columnLo, columnHi);
}
