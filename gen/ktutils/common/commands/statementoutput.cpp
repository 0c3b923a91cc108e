#include "common/commands/statementoutput.h"

#include <algorithm>

#include "common/text/numbertext.h"

namespace {

constexpr const char* kGap = "     ";

KTString ValueText(void* value, int type) {
    KTString text;
    ToString(text, value, type);
    return text;
}

KTString FormatScalar(const KTCommandElt& result, const KTString& comment) {
    KTString output = result.IsEmpty() ? KTString() : ValueText(result.getScalarPtr(), result.getType());
    output += comment;
    if (!output.Empty()) output += '\n';
    return output;
}

KTString FormatTable(const KTCommandElt& result, const KTString& comment) {
    KTString output = comment.Empty() ? comment : comment + '\n';
    const Array2d<void*>& cells = result.getArray();
    if (cells.begin() == cells.end()) return output + kGap + "<EMPTY>\n";

    for (int row = cells.rowLo(); row <= cells.rowHi(); ++row) {
        KTString rowName = kGap + result.getName();
        if (result.getNdims() == 2) rowName += '[' + numtoA(row) + ']';
        for (int column = cells.colLo(); column <= cells.colHi(); ++column)
            output +=
                rowName + '[' + numtoA(column) + ']' + kGap + ValueText(cells[row][column], result.getType()) + '\n';
    }
    return output;
}

}  // namespace

KTString FormatResult(const KTCommandElt& result, const KTString& comment) {
    return result.getNdims() == 0 ? FormatScalar(result, comment) : FormatTable(result, comment);
}

KTString FormatHelp(const KTCommandElt& element) {
    KTString output = GetInfoString(element) + '\n';
    if (!element.getObject()) return output;

    List<KTCommandElt> members;
    element.getChildList(members, true);
    // Of two members with one name, the later comes first.
    members.reverse();
    std::stable_sort(members.begin(), members.end(),
                     [](const KTCommandElt& a, const KTCommandElt& b) { return a.getName() < b.getName(); });

    output += members.empty() ? "Children:\n <NONE>\n" : "Children:\n";
    for (const KTCommandElt& member : members) output += kGap + GetInfoString(member) + '\n';
    return output;
}
