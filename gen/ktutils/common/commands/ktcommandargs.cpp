#include "common/commands/ktcommandargs.h"

#include <limits>

#include "common/commands/callchecks.h"
#include "common/commands/statementtext.h"
#include "common/errors/kterror.h"
#include "common/numbers/ktnumeric.h"
#include "common/text/excerpt.h"

namespace {

template <class T>
T ParseNumber(const KTString& text) {
    double value = 0;
    if (ktStringToNumber(text, value) && std::abs(value) <= std::numeric_limits<T>::max()) return static_cast<T>(value);
    error.set("parse error: \"%s\" is no number\n", Excerpt(text).Chars());
    return 0;
}

}  // namespace

int KTCommandArg::to_int() const {
    return ParseNumber<int>(text_);
}

float KTCommandArg::to_float() const {
    return ParseNumber<float>(text_);
}

double KTCommandArg::to_double() const {
    return ParseNumber<double>(text_);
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
    else
        ktRefuseCall("insufficient arguments");
    return kDefault;
}
