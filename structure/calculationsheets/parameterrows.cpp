/*
 * Makes sheet rows from published parameters, found by name. ktAddRow and ktAddRows lead to
 * AddRow, which looks the value up in its set and chooses the kind of row by the value's type.
 * Numbers that may be expressions get a RangedProperty, which checks entries against the published
 * range. ktAddPopUpRow serves what needs a window of its own.
 */
#include "structure/calculationsheets/parameterrows.h"

#include <algorithm>

#include "common/text/ascii.h"
#include "ui/sheets/properties.h"
#include "ui/toolkit/wxtext.h"

namespace {

using Row = wxPropEditorRow;

template <class T>
class RangedProperty : public KTPropParam<T> {
public:
    RangedProperty(const char* name, const char* help, const char* units, ktParameter<T>& number,
                   ktNameSpace* nameSpace, ktLimits range)
        : KTPropParam<T>(name, help, units, false, &number, nameSpace), nameSpace_(nameSpace), range_(range) {}

    wxString CheckEntry(const wxPropCellValue& value) const override {
        if (const wxString fault = KTPropParam<T>::CheckEntry(value); !fault.empty()) return fault;
        const wxString text = value.GetString();
        ktParameter<T> entered;
        // Anything from " = " on is cut off before evaluation, so "2*0.5 = 1" is read as "2*0.5".
        // Without that mark, find gives npos and substr keeps the whole text.
        entered.SetValueOrExpression(nameSpace_, FromWx(text.substr(0, text.find(" = "))));
        if (!entered.GetFault().Empty() || range_.Admit(entered.GetValue())) return {};
        return wxString::Format("The number must be %s.", range_.Describe().Chars());
    }

private:
    ktNameSpace* nameSpace_;
    ktLimits range_;
};

class RowPopUp : public PopEditor {
public:
    RowPopUp(wxWindow* sheet, std::function<KTString()> summary, std::function<bool(wxWindow*, const wxPoint&)> edit)
        : PopEditor(sheet, ""), summary_(std::move(summary)), edit_(std::move(edit)) {}

    bool Execute(bool) override { return edit_(getParent(), GetEditorPosn()); }
    // The summary is asked for on each call, so the text follows the data after an edit.
    wxString GetValueString() override { return ToWx(summary_()); }

private:
    std::function<KTString()> summary_;
    std::function<bool(wxWindow*, const wxPoint&)> edit_;
};

std::string PublishedName(std::string name) {
    std::ranges::transform(name, name.begin(), ToAsciiLower);
    return name;
}

Row* AddRow(ktPropertyRows& rows, ktParameterSet& set, const ktParameterRow& row, const KTString& prefix,
            const KTString& note) {
    const ktParameterSet::Value& value = set.GetDeclared(PublishedName(row.name));
    const KTString name = prefix + row.name;
    const KTString range = value.range.Describe();
    const KTString help = value.description + note + (range.Empty() ? "" : "; " + range);
    // The explicit return type gives std::visit the same result for each alternative, and `if
    // constexpr` leaves out calls that would not compile for T. A KTObject gets no row, and the
    // caller gets null. Only the last branch passes the range on for checking; the others just
    // mention it in the help.
    const auto add = [&]<class T>(T* variable) -> Row* {
        if constexpr (std::same_as<T, KTObject>)
            return nullptr;
        else if constexpr (std::same_as<T, bool>)
            return rows.AddProp(name, help, *variable);
        else if constexpr (std::same_as<T, int>)
            return rows.AddProp(name, help, *variable, row.labels, row.codes);
        else if constexpr (std::same_as<T, KTString>)
            return rows.AddProp(name, help, *variable, row.units);
        else
            return ktAddRangedRow(rows, name, help, *variable, row.units, set.GetNameSpace(), value.range);
    };
    return std::visit(add, value.address);
}

}  // namespace

template <class T>
Row* ktAddRangedRow(ktPropertyRows& rows, const char* name, const char* help, ktParameter<T>& number, const char* units,
                    ktNameSpace* nameSpace, ktLimits range) {
    return rows.AddProp(std::make_unique<RangedProperty<T>>(name, help, units, number, nameSpace, range));
}

// The header only declares the template, so other source files link against this instance. Another
// number type needs a line of its own.
template Row* ktAddRangedRow(ktPropertyRows&, const char*, const char*, ktParameter<double>&, const char*, ktNameSpace*,
                             ktLimits);

Row* ktAddRow(ktPropertyRows& rows, ktParameterSet& set, const ktParameterRow& row) {
    return AddRow(rows, set, row, "", "");
}

void ktAddRows(ktPropertyRows& rows, ktParameterSet& part, std::initializer_list<ktParameterRow> list,
               const KTString& prefix, const KTString& note) {
    for (const ktParameterRow& row : list) AddRow(rows, part, row, prefix, note);
}

void ktAddPopUpRow(ktPropertyRows& rows, wxWindow* sheet, const char* name, const char* help,
                   std::function<KTString()> summary, std::function<bool(wxWindow*, const wxPoint&)> edit) {
    // The row keeps both functions, so whatever they hold by reference must live as long as the
    // sheet.
    rows.AddProp(name, help, nullptr, std::make_unique<RowPopUp>(sheet, std::move(summary), std::move(edit)));
}
