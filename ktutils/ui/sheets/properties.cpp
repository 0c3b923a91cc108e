/*
 * Moves values between variables and the cells of a property grid. PropertyToCell makes a cell
 * that carries its record as client data, and CellToProperty takes an edited cell back and counts
 * a change where the value differs. Complex numbers, colours, shadings and pop-up editors travel
 * as pointers into the variable or the record, so both must outlive the cell; their changes are
 * counted by the code that runs the dialog. CheckEntry has to come before CellToProperty for
 * numbers and single characters, which are converted there without a test, while parameters check
 * once more themselves.
 */
#include "ui/sheets/properties.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <utility>

#include "common/numbers/ktnumeric.h"
#include "common/parameters/expressionfault.h"
#include "common/parameters/ktparameter.h"
#include "common/text/utf8.h"
#include "ui/dialogs/entries.h"
#include "ui/toolkit/wxtext.h"

namespace {

/// Stands between an expression and its value.
constexpr char kValueSeparator[] = " = ";

// The cast is unchecked: T must be the type whose address PropertyToCell put into the cell, and
// the pointer must not be null.
template <class T>
const T& PointedAt(const wxPropCellValue& value) {
    return *static_cast<const T*>(value.GetVoidPtr());
}

// An empty result means that the number fits. NaN fails both comparisons and so gets the message,
// as does an infinity, because the limits passed in are finite.
wxString CheckRange(double number, double lowest, double highest, const char* format) {
    if (number >= lowest && number <= highest) return {};
    return "The number must lie between " + wxString::Format(format, lowest) + " and " +
           wxString::Format(format, highest) + ".";
}

}  // namespace

KTProperty::KTProperty(const char* name, const char* help, const char* units, bool readOnly, void* variable, Kind kind)
    : variable_(variable),
      kind_(kind),
      readOnly_(readOnly),
      name_(TextView(name)),
      units_(TextView(units)),
      help_(TextView(help)) {}

// The cast drops const because the cell handlers call setChanged on the record they find here. The
// cell does not own the record.
wxPropCellValue KTProperty::MakeCell(wxPropCellValue value) const {
    value.SetClientData(const_cast<KTProperty*>(this));
    return value;
}

// Compares what the user sees, not the stored bytes. A text that was not edited is therefore never
// written back, even if its conversion to wxString and back would not give the same bytes.
bool KTProperty::ShowsVariable(const wxPropCellValue& value) const {
    return value.GetString() == PropertyToCell().GetString();
}

// Flags and numbers

KTPropBool::KTPropBool(const char* name, const char* help, bool readOnly, bool* variable)
    : KTProperty(name, help, "", readOnly, variable, kBool) {}

void KTPropBool::CellToProperty(const wxPropCellValue& value) {
    Store(value.GetBool());
}

wxPropCellValue KTPropBool::PropertyToCell() const {
    return MakeCell(Value<bool>());
}

KTPropInt::KTPropInt(const char* name, const char* help, const char* units, bool readOnly, int* variable)
    : KTProperty(name, help, units, readOnly, variable, kInt) {}

// The cast to int would wrap a larger long, for instance 4294967297 to 1, so the range must have
// been checked with CheckEntry.
void KTPropInt::CellToProperty(const wxPropCellValue& value) {
    Store(static_cast<int>(value.GetLong()));
}

wxPropCellValue KTPropInt::PropertyToCell() const {
    return MakeCell(Value<int>());
}

// The check reads the cell as a double, which can hold numbers beyond the range of int and
// represents both limits of int exactly. An entry of 3000000000 is above 2147483647 and is
// refused.
wxString KTPropInt::CheckEntry(const wxPropCellValue& value) const {
    using Limits = std::numeric_limits<int>;
    return CheckRange(value.GetDouble(), Limits::lowest(), Limits::max(), "%.0f");
}

template <std::floating_point T>
KTPropReal<T>::KTPropReal(const char* name, const char* help, const char* units, const char* format, bool readOnly,
                          T* variable)
    : KTProperty(name, help, units, readOnly, variable, std::same_as<T, float> ? kFloat : kDouble),
      format_(ToWx(TextView(format))) {}

template <std::floating_point T>
void KTPropReal<T>::CellToProperty(const wxPropCellValue& value) {
    // Rounding to T comes before the comparison in Store. A float that holds 0.1f thus counts as
    // unchanged when 0.1 is entered, although the double 0.1 differs from it.
    const T number = static_cast<T>(value.GetDouble());
    // NaN never equals itself, so Store would count a change each time a NaN cell came back. Only
    // the case of NaN on both sides is skipped; going from NaN to 3, or back, is stored.
    if (!std::isnan(number) || !std::isnan(Value<T>())) Store(number);
}

template <std::floating_point T>
wxPropCellValue KTPropReal<T>::PropertyToCell() const {
    wxPropCellValue cell = MakeCell(static_cast<double>(Value<T>()));
    cell.SetFormat(format_);
    return cell;
}

template <std::floating_point T>
wxString KTPropReal<T>::CheckEntry(const wxPropCellValue& value) const {
    // lowest() is the most negative number; min() would be the smallest positive one and would
    // shut out zero and all negative entries.
    return CheckRange(value.GetDouble(), std::numeric_limits<T>::lowest(), std::numeric_limits<T>::max(), "%.2g");
}

// The member bodies stand in this source file, so other sources can link only against the types
// instantiated here.
template class KTPropReal<float>;
template class KTPropReal<double>;

KTPropComplex::KTPropComplex(const char* name, const char* help, const char* units, const char* format, bool readOnly,
                             Complex* variable, int displayMode)
    : KTProperty(name, help, units, readOnly, variable, kComplex),
      format_(ToWx(TextView(format))),
      displayMode_(displayMode) {}

// The cell from PropertyToCell points at the variable itself, so this assigns the variable to
// itself once the dialog has written it. No change can be detected here; the cell handler counts
// it.
void KTPropComplex::CellToProperty(const wxPropCellValue& value) {
    Value<Complex>() = PointedAt<Complex>(value);
}

wxPropCellValue KTPropComplex::PropertyToCell() const {
    wxPropCellValue cell = MakeCell({getVariable(), kCellType});
    cell.SetFormat(format_);
    return cell;
}

wxString KTPropComplex::GetDisplayText() const {
    const Complex z = Value<Complex>();
    // A zero with a negative real part sign, -0.0 + 0i, has the argument pi and would show 180
    // degrees; the test gives every zero the angle 0.
    const double degrees = z == 0.0 ? 0 : ktRadiansToDegrees(std::arg(z));
    // std::norm is the square of the magnitude: 3+4i shows 25 norm in one mode and 5 abs in the
    // next, both with 53.1 degrees.
    switch (displayMode_) {
        case kNormPhase: return ktFormat("(%.3g norm,%.3g%s)", std::norm(z), degrees, ktDegreesString.Chars());
        case kMagnitudePhase: return ktFormat("(%.3g abs,%.3g%s)", std::abs(z), degrees, ktDegreesString.Chars());
        default: return ktFormat("(%.3g,%.3g)", z.real(), z.imag());
    }
}

// Choices

KTPropChoice::KTPropChoice(const char* name, const char* help, int* variable, const char* labels, const int* values,
                           bool readOnly)
    : KTProperty(name, help, "", readOnly, variable, kChoice) {
    PrepareChoiceString(labels);
    // The labels must be split first, as their number tells how many values to copy. The caller's
    // array needs at least that many entries.
    if (values) values_.assign(values, values + labels_.size());
}

KTPropChoice::KTPropChoice(const char* name, const char* help, int* variable, const std::vector<KTString>& labels,
                           const int* values, bool readOnly)
    : KTProperty(name, help, "", readOnly, variable, kChoice) {
    for (const KTString& label : labels) labels_.Add(ToWx(label));
    if (values) values_.assign(values, values + labels_.size());
}

int KTPropChoice::PrepareChoiceString(const char* labels) {
    constexpr char kNoEscape = '\0';
    // wxSplit would by default take a backslash as an escape for the separator. Without an escape,
    // backslashes stay in the labels and each ";" separates.
    labels_ = wxSplit(ToWx(TextView(labels)), ';', kNoEscape);
    // An empty text gives one empty label and the count 1, which keeps it apart from a null text,
    // where the list stays empty and the count is -1.
    if (labels && labels_.empty()) labels_.Add("");
    return GetNoOfStrings();
}

// With a value table, an index past its end is ignored. PropertyToCell gives just that index to a
// value without a label, so an untouched cell leaves the variable alone.
void KTPropChoice::CellToProperty(const wxPropCellValue& value) {
    if (values_.empty())
        Store(static_cast<int>(value.GetIndex()));
    else if (value.GetIndex() < values_.size())
        Store(values_[value.GetIndex()]);
}

wxPropCellValue KTPropChoice::PropertyToCell() const {
    wxPropCellValue cell = MakeCell(labels_);
    // With the values 10, 20 and 40, a variable of 20 gives index 1. For 30 the search ends at the
    // end of the table and gives 3, which no label has.
    cell.SetIndex(values_.empty() ? Value<int>() : std::ranges::find(values_, Value<int>()) - values_.begin());
    return cell;
}

// Texts

KTPropString::KTPropString(const char* name, const char* help, const char* units, bool readOnly, KTString* variable,
                           Kind kind)
    : KTProperty(name, help, units, readOnly, variable, kind) {}

void KTPropString::CellToProperty(const wxPropCellValue& value) {
    if (!ShowsVariable(value)) Store(KTString(FromWx(value.GetString())));
}

wxPropCellValue KTPropString::PropertyToCell() const {
    return MakeCell(ToWx(Value<KTString>()));
}

// A negative length becomes 0 before it turns into an unsigned size, where it would be huge.
KTPropCharArray::KTPropCharArray(const char* name, const char* help, bool readOnly, char* variable, int length)
    : KTProperty(name, help, "", readOnly, variable, kCharArray), length_(std::max(length, 0)) {}

void KTPropCharArray::CellToProperty(const wxPropCellValue& value) {
    // A buffer of length 0 has no room even for the terminating zero, so nothing may be written.
    if (length_ == 0 || ShowsVariable(value)) return;
    CopyToBuffer(&Value<char>(), length_, FromWx(value.GetString()));
    // The array is copied without Store, so the change is counted here; the test above has already
    // ruled out an equal text.
    setChanged();
}

wxPropCellValue KTPropCharArray::PropertyToCell() const {
    // The view is bounded by the length, so a buffer without a terminating zero is read to its end
    // and no further; find then gives npos and substr keeps everything.
    const std::string_view buffer(&Value<char>(), length_);
    return MakeCell(ToWx(buffer.substr(0, buffer.find('\0'))));
}

KTPropChar::KTPropChar(const char* name, const char* help, bool readOnly, char* variable)
    : KTProperty(name, help, "", readOnly, variable, kChar) {}

void KTPropChar::CellToProperty(const wxPropCellValue& value) {
    // A variable of '\0' shows as an empty cell. Without this test, leaving that cell untouched
    // would turn the variable into a space, which is what an emptied cell stores.
    if (ShowsVariable(value)) return;
    const std::string text = FromWx(value.GetString());
    Store(text.empty() ? ' ' : text.front());
}

wxPropCellValue KTPropChar::PropertyToCell() const {
    const char text[] = {Value<char>(), '\0'};
    return MakeCell(ToWx(text));
}

wxString KTPropChar::CheckEntry(const wxPropCellValue& value) const {
    // Only the first character is stored, so only that one is checked: "ab" passes and stores 'a'.
    // A character outside ASCII takes several bytes in UTF-8 and would be cut to its first. An
    // empty entry passes.
    return value.GetString().Left(1).IsAscii() ? "" : "Enter a plain (ASCII) character.";
}

KTPropFile::KTPropFile(const char* name, const char* help, bool readOnly, KTString* variable, const char* wildcard,
                       const char* defaultExtension, int flags)
    : KTPropString(name, help, "", readOnly, variable, kFile),
      wildcard_(ToWx(TextView(wildcard))),
      defaultExtension_(ToWx(TextView(defaultExtension))),
      flags_(flags) {}

wxPropCellValue KTPropFile::PropertyToCell() const {
    wxPropCellValue cell = KTPropString::PropertyToCell();
    // The name links this text cell to the file handler, which is registered under the same name.
    cell.SetName(kCellType);
    return cell;
}

void KTPropFile::setWildcard(const char* wildcard) {
    wildcard_ = ToWx(TextView(wildcard));
}

// Values that are chosen in a dialog

KTPropColour::KTPropColour(const char* name, const char* help, bool readOnly, wxColour* variable,
                           const wxColourData* data)
    : KTProperty(name, help, "", readOnly, variable, kColour) {
    if (data) data_ = *data;
    data_.SetChooseFull(true);
}

void KTPropColour::CellToProperty(const wxPropCellValue& value) {
    Value<wxColour>() = PointedAt<wxColourData>(value).GetColour();
}

// The record's colour data is refreshed from the variable on each call, hence mutable. Earlier
// cells of this record point at the same data and follow along. What else the dialog left in the
// data is kept for its next opening.
wxPropCellValue KTPropColour::PropertyToCell() const {
    data_.SetColour(Value<wxColour>());
    return MakeCell({&data_, kCellType});
}

KTPropCustomColour::KTPropCustomColour(const char* name, const char* help, bool readOnly, wxColour* variable,
                                       const ktColourData* data)
    : KTProperty(name, help, "", readOnly, variable, kCustomColour), data_(data ? *data : ktColourData()) {}

void KTPropCustomColour::CellToProperty(const wxPropCellValue& value) {
    Value<wxColour>() = PointedAt<ktColourData>(value).colour;
}

wxPropCellValue KTPropCustomColour::PropertyToCell() const {
    data_.colour = Value<wxColour>();
    return MakeCell({&data_, kCellType});
}

KTPropShading::KTPropShading(const char* name, const char* help, bool readOnly, ktShading* variable)
    : KTProperty(name, help, "", readOnly, variable, kShading) {}

// A cell made below points at the variable itself, so Store finds both sides equal and counts
// nothing. The shading handler has then already written the variable and counted the change.
void KTPropShading::CellToProperty(const wxPropCellValue& value) {
    Store(PointedAt<ktShading>(value));
}

wxPropCellValue KTPropShading::PropertyToCell() const {
    return MakeCell({getVariable(), kCellType});
}

KTPropVoid::KTPropVoid(const char* name, const char* help, const char* units, bool readOnly, void* variable,
                       std::unique_ptr<PopEditor> editor)
    : KTProperty(name, help, units, readOnly, variable, kVoid), editor_(std::move(editor)) {
    // The editor reaches the variable only through this pointer, which has to be set before its
    // first Execute.
    if (editor_) editor_->variable_ = variable;
}

// The cell points at the editor, not at the variable. The record owns the editor, so the pointer
// is good only while the record lives.
wxPropCellValue KTPropVoid::PropertyToCell() const {
    return MakeCell({editor_.get(), kCellType});
}

// Parameters

template <class T>
constexpr KTProperty::Kind kParameterKind = std::same_as<T, int>      ? KTProperty::kParamInt
                                            : std::same_as<T, float>  ? KTProperty::kParamFloat
                                            : std::same_as<T, double> ? KTProperty::kParamDouble
                                                                      : KTProperty::kParamComplex;

// A name space that IsNameSpace does not accept counts as none, and the row then takes numbers
// only.
template <class T>
KTPropParam<T>::KTPropParam(const char* name, const char* help, const char* units, bool readOnly,
                            ktParameter<T>* variable, ktNameSpace* nameSpace)
    : KTProperty(name, help, units, readOnly, variable, kParameterKind<T>),
      nameSpace_(IsNameSpace(nameSpace) ? nameSpace : nullptr) {}

// The cell may come in its shown or its edit form. If the parameter holds "a+b", both "a+b" and
// "a+b = 3" mean no change, while "a*2 = 3" gives the new text "a*2". Without a separator the
// whole text is taken.
template <class T>
std::optional<KTString> KTPropParam<T>::GetNewText(const wxPropCellValue& value) const {
    const wxString held = ToWx(Value<ktParameter<T>>().GetExpression());
    const wxString text = value.GetString();
    if (text == held || text.StartsWith(held + kValueSeparator)) return std::nullopt;
    return KTString(FromWx(text.substr(0, text.find(kValueSeparator))));
}

template <class T>
void KTPropParam<T>::CellToProperty(const wxPropCellValue& value) {
    const std::optional<KTString> text = GetNewText(value);
    // A faulty text leaves the parameter as it was, even when the caller has not asked CheckEntry.
    if (!text || !CheckEntry(value).empty()) return;
    Value<ktParameter<T>>().SetValueOrExpression(nameSpace_, *text);
    setChanged();
}

template <class T>
wxPropCellValue KTPropParam<T>::PropertyToCell() const {
    const auto& parameter = Value<ktParameter<T>>();
    KTString text = parameter.GetExpression();
    // Only a defined expression gets its value appended. A plain number would otherwise appear
    // twice, as in "5 = 5".
    if (!parameter.IsValue() && !parameter.IsUndefined()) text += kValueSeparator + parameter.GetValueString();
    return MakeCell(ToWx(text));
}

template <class T>
wxPropCellValue KTPropParam<T>::PropertyToCellForEdit() const {
    return MakeCell(ToWx(Value<ktParameter<T>>().GetExpression()));
}

// The order of the tests matters. An unchanged text or a number passes with or without a name
// space, a blank text is refused before the expression check sees it, and anything else needs a
// name space and an expression without a fault.
template <class T>
wxString KTPropParam<T>::CheckEntry(const wxPropCellValue& value) const {
    const std::optional<KTString> text = GetNewText(value);
    T number;
    if (!text || ktStringToNumber(*text, number)) return {};
    if (Trimmed(*text).empty()) return "A number is needed.";
    if (nameSpace_) return ToWx(ktFindExpressionFault(text->Str()));
    return "\"" + ToWx(*text) + "\" is not a number, and this row takes no expression.";
}

template class KTPropParam<int>;
template class KTPropParam<float>;
template class KTPropParam<double>;
template class KTPropParam<Complex>;
