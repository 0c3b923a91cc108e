/*
 * Wraps the GNU regular expression engine: the constructor compiles the pattern once, and Match
 * and Search run the result over a text of given length. A pattern that fails to compile leaves
 * compiled_ null, and both then answer -1.
 */
#include "common/text/ktregex.h"

#include "common/text/textfault.h"

#include <regex.h>

#include <cstdlib>
#include <cstring>

namespace {

constexpr std::size_t kByteValues = 256;

}  // namespace

KTRegex::KTRegex(const char* pattern, int fast, int /*bufferSize*/, const char* translate)
    : compiled_(new re_pattern_buffer{}) {
    // The engine frees both tables with the pattern.
    if (fast) compiled_->fastmap = static_cast<char*>(std::malloc(kByteValues));
    if (translate) {
        compiled_->translate = static_cast<unsigned char*>(std::malloc(kByteValues));
        if (compiled_->translate) std::memcpy(compiled_->translate, translate, kByteValues);
    }

    if (!pattern) pattern = "";
    // The syntax is a global setting of the engine, so the former one is put back right after
    // compiling.
    const reg_syntax_t otherSyntax = re_set_syntax(RE_SYNTAX_EMACS);
    const char* fault = re_compile_pattern(pattern, std::strlen(pattern), compiled_.get());
    re_set_syntax(otherSyntax);
    if (fault) {
        ReportTextFault("KTRegex", fault);
        compiled_.reset();
    }
}

void KTRegex::Release::operator()(re_pattern_buffer* compiled) const {
    regfree(compiled);
    delete compiled;
}

int KTRegex::Match(const char* text, int len, int p) const {
    if (!compiled_ || p > len || p < -len) return -1;
    if (p < 0) return re_match(compiled_.get(), text, len + p, 0, nullptr);
    return re_match(compiled_.get(), text, len, p, nullptr);
}

int KTRegex::Search(const char* text, int len, int& matchLength, int start) const {
    matchLength = 0;
    if (!compiled_ || start > len || start < -len) return -1;
    const int from = start >= 0 ? start : len + start;
    // A negative range makes the engine step backwards: with len 10, start -3 gives from 7 and
    // range -7, trying 7 down to 0; start 7 gives range 3.
    const int range = start >= 0 ? len - from : -from;
    const int position = re_search(compiled_.get(), text, len, from, range, nullptr);
    if (position < 0) return -1;
    matchLength = Match(text, len, position);
    return position;
}
