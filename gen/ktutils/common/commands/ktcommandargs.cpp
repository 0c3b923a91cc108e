#include "common/commands/ktcommandargs.h"

#include "common/commands/statementtext.h"
#include "common/errors/kterror.h"
#include "common/text/numbertext.h"

namespace {

template <class T>
T ParseNumber(T (*parse)(TextView, int&), const KTString& text) {
    int failed = 0;
    const T value = parse(text, failed);
    if (failed) error.set("parse error\n");
    return value;
}

}  // namespace

int KTCommandArg::to_int() const {
    return ParseNumber<int>(atoI, text_);
}

float KTCommandArg::to_float() const {
    return ParseNumber<float>(atoF, text_);
}

double KTCommandArg::to_double() const {
    return ParseNumber<double>(atoD, text_);
}

KTCommandArgList::KTCommandArgList(TextView text, KTObject* owner, void* data) : owner(owner), data(data) {
    if (text.empty()) return;
    for (std::size_t start = 0; start <= text.size();) {
        const std::size_t end = std::min(FindUnquoted(text, ",", start), text.size());
        args_.emplace_back(Unquoted(Trimmed(text.substr(start, end - start))));
        start = end + 1;
    }
}

const KTCommandArg& KTCommandArgList::operator[](int i) const {
    static const KTCommandArg kDefault("0");
    if (i >= 1 && i <= nargs()) return args_[i - 1];
    if (i < 1)
        CodeError("KTCommandArgList::operator[]", __FILE__, __LINE__);
    else if (!error)
        error.set("insufficient arguments\n");
    return kDefault;
}
