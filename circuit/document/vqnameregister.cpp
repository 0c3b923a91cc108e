#include "circuit/document/vqnameregister.h"

#include <algorithm>
#include <charconv>

#include "common/text/numbertext.h"

void VqNameRegister::Remove(const KTString& name) {
    const auto entry = counts_.find(name);
    if (entry == counts_.end() || --entry->second > 0) return;
    counts_.erase(entry);

    const int hyphen = name.Last('-');
    const auto series = hyphen < 0 ? takenUpTo_.end() : takenUpTo_.find(name.View().substr(0, hyphen));
    if (series == takenUpTo_.end()) return;
    int number = 0;
    std::from_chars(name.Chars() + hyphen + 1, name.Chars() + name.Length(), number);
    if (number > 0) series->second = std::min(series->second, number - 1);
}

KTString VqNameRegister::FirstFree(const KTString& prefix) {
    for (int& taken = takenUpTo_[prefix];; ++taken)
        if (KTString name = prefix + "-" + numtoA(taken + 1); !Holds(name)) return name;
}
