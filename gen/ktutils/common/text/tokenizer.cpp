#include "common/text/tokenizer.h"

KTStringTokenizer::KTStringTokenizer(TextView text, TextView delimiters, bool returnDelimiters) {
    while (!text.empty()) {
        const std::size_t end = text.find_first_of(delimiters);
        if (end != 0) append(text.substr(0, end));
        if (end == text.npos) return;
        if (returnDelimiters) append(text[end]);
        text.remove_prefix(end + 1);
    }
}
