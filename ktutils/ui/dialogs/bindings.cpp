// The kinds of binding, and the DConnect operations that make them.

#include <wx/checkbox.h>
#include <wx/choice.h>
#include <wx/msgdlg.h>
#include <wx/radiobox.h>
#include <wx/slider.h>
#include <wx/stattext.h>
#include <wx/textctrl.h>

#include <cmath>
#include <cstring>
#include <limits>

#include "common/numbers/ktnumeric.h"
#include "common/parameters/expressionfault.h"
#include "common/parameters/ktnamespace.h"
#include "common/parameters/tensors.h"
#include "common/parameters/usednames.h"
#include "common/text/utf8.h"
#include "ui/dialogs/controls.h"
#include "ui/dialogs/ddparm.h"
#include "ui/dialogs/entries.h"
#include "ui/toolkit/wxtext.h"

namespace {

template <class T>
bool Change(T& variable, const T& value) {
    return std::exchange(variable, value) != value;
}

template <class T>
std::optional<T> ParseNumber(const std::string& text) {
    using Limits = std::numeric_limits<T>;
    double value = 0;
    if (!ktStringToNumber(KTString(text), value) || !(value >= Limits::lowest() && value <= Limits::max())) return {};
    if (Limits::is_integer && value != std::trunc(value)) return {};
    return static_cast<T>(value);
}

std::string NotA(const char* what, const std::string& text) {
    if (Trimmed(text).empty()) return std::string("A ") + what + " is needed.";
    return '"' + text + "\" is not a " + what + ".";
}

template <class T>
std::string NumberFault(const std::string& text) {
    if (ParseNumber<T>(text)) return {};
    const std::optional<double> number = ParseNumber<double>(text);
    if (number && *number == std::trunc(*number)) return '"' + text + "\" is out of range.";
    return NotA(std::is_integral_v<T> ? "whole number" : "number", text);
}

std::string ExpressionFault(const std::string& text, ktNameSpace* nameSpace) {
    for (const std::string_view name : UsedNames(text))
        if (nameSpace->FindVariable(name) < 0) return "There is no variable named \"" + std::string(name) + "\".";
    return ktFindExpressionFault(text);
}

/// A variable that is shown as a text, and is stored only when that text was changed.
class TextBinding : public DDparm {
public:
    using DDparm::DDparm;

    void Set(wxWindow& window) const override { SetControlText(window, Text()); }

    std::string FindFault(const wxWindow& window) const override {
        const std::optional<std::string> typed = ChangedText(window);
        return typed ? FaultOfText(*typed) : std::string();
    }

    bool Get(wxWindow& window) override {
        const std::optional<std::string> typed = ChangedText(window);
        return typed && Store(*typed);
    }

private:
    virtual std::string FaultOfText(const std::string&) const { return {}; }
    virtual bool Store(const std::string& text) = 0;

    std::optional<std::string> ChangedText(const wxWindow& window) const {
        std::optional<std::string> typed = GetEntryText(window);
        return typed == Text() ? std::nullopt : typed;
    }
};

template <class T>
class NumberBinding : public TextBinding {
public:
    NumberBinding(T& variable, DControlRef controlRef, const char* format)
        : TextBinding(std::move(controlRef)), variable_(variable), format_(format ? format : "%g") {}

protected:
    T& variable_;

private:
    std::string Text() const override { return ktFormat(format_.c_str(), variable_).Str(); }
    std::string FaultOfText(const std::string& text) const override { return NumberFault<T>(text); }
    bool Store(const std::string& text) override { return Change(variable_, ParseNumber<T>(text).value()); }

    std::string format_;
};

/// A whole number: an item's index, a check state, a slider's position or a text, whichever the control offers.
template <class T>
class IntegerBinding : public NumberBinding<T> {
public:
    IntegerBinding(T& variable, DControlRef controlRef) : NumberBinding<T>(variable, std::move(controlRef), "%d") {}

    void Setup(wxWindow& window) override {
        if (HasItems(window) || dynamic_cast<wxCheckBox*>(&window) || dynamic_cast<wxSlider*>(&window) ||
            dynamic_cast<wxTextCtrl*>(&window) || dynamic_cast<wxStaticText*>(&window))
            return;
        const DControlRef& ref = this->control;
        DDFatal((ref.name.empty() ? "window with ID " + std::to_string(ref.id) : ref.name) + " is wrong window class");
    }

    void Set(wxWindow& window) const override {
        if (HasItems(window))
            SelectItem(window, this->variable_);
        else if (auto* box = dynamic_cast<wxCheckBox*>(&window))
            box->SetValue(this->variable_ != 0);
        else if (auto* slider = dynamic_cast<wxSlider*>(&window))
            slider->SetValue(this->variable_);
        else
            TextBinding::Set(window);
    }

    std::string FindFault(const wxWindow& window) const override {
        return HasItems(window) ? std::string() : TextBinding::FindFault(window);
    }

    bool Get(wxWindow& window) override {
        if (HasItems(window)) return GetSelectedItem(window) >= 0 && Take(GetSelectedItem(window));
        if (const auto* box = dynamic_cast<wxCheckBox*>(&window)) return Take(box->GetValue());
        if (const auto* slider = dynamic_cast<wxSlider*>(&window)) return Take(slider->GetValue());
        return TextBinding::Get(window);
    }

private:
    bool Take(int value) { return Change(this->variable_, static_cast<T>(value)); }
};

class LabelledIndexBinding : public DDparm {
public:
    LabelledIndexBinding(int& index, DControlRef controlRef, const std::vector<std::string>& labels)
        : DDparm(std::move(controlRef)), index_(index) {
        for (const std::string& label : labels) labels_.Add(ToWx(label));
    }

    void Setup(wxWindow& window) override {
        auto* box = dynamic_cast<wxRadioBox*>(&window);
        if (!box) return DDTrapClass<wxChoice>(window).Set(labels_);
        for (unsigned i = 0; i < box->GetCount() && i < labels_.size(); ++i) box->SetString(i, labels_[i]);
        box->InvalidateBestSize();
    }

    void Set(wxWindow& window) const override { SelectItem(window, index_); }
    bool Get(wxWindow& window) override { return Change(index_, GetSelectedItem(window)); }

private:
    int& index_;
    wxArrayString labels_;
};

class CheckBinding : public DDparm {
public:
    CheckBinding(bool& variable, DControlRef controlRef) : DDparm(std::move(controlRef)), variable_(variable) {}

    void Set(wxWindow& window) const override { DDTrapClass<wxCheckBox>(window).SetValue(variable_); }
    bool Get(wxWindow& window) override { return Change(variable_, DDTrapClass<wxCheckBox>(window).GetValue()); }

private:
    bool& variable_;
};

template <class T>
class ParameterBinding : public TextBinding {
public:
    ParameterBinding(ktParameter<T>& parameter, DControlRef controlRef, const DDialogB& dialog, bool mayBeBlank = false)
        : TextBinding(std::move(controlRef)), parameter_(parameter), dialog_(dialog), mayBeBlank_(mayBeBlank) {}

    void Set(wxWindow& window) const override {
        TextBinding::Set(window);
        window.SetToolTip(ToWx(parameter_.GetValueString()));
    }

    bool TakesExpression() const override { return true; }

protected:
    bool Store(const std::string& text) override {
        parameter_.SetValueOrExpression(NameSpace(), text);
        return true;
    }

private:
    ktNameSpace* NameSpace() const {
        return IsNameSpace(dialog_.GetNameSpace()) ? dialog_.GetNameSpace() : parameter_.GetNameSpace();
    }

    std::string Text() const override { return parameter_.GetExpression().Str(); }

    std::string FaultOfText(const std::string& text) const override {
        if (ktParameter<T>().SetValue(KTString(text)) || (mayBeBlank_ && Trimmed(text).empty())) return {};
        if (!NameSpace() || ParseNumber<double>(text) || Trimmed(text).empty()) return NumberFault<T>(text);
        return ExpressionFault(text, NameSpace());
    }

    ktParameter<T>& parameter_;
    const DDialogB& dialog_;
    bool mayBeBlank_;
};

class TensorBinding : public ParameterBinding<double> {
public:
    TensorBinding(DStensor& tensor, DControlRef controlRef, const DDialogB& dialog)
        : ParameterBinding(tensor.xx, std::move(controlRef), dialog), tensor_(tensor) {}

private:
    bool Store(const std::string& text) override {
        ParameterBinding::Store(text);
        tensor_.yy = tensor_.zz = tensor_.xx;
        return true;
    }

    DStensor& tensor_;
};

class StringBinding : public TextBinding {
public:
    using FaultFinder = std::function<std::string(const std::string&)>;

    StringBinding(KTString& variable, DControlRef controlRef, FaultFinder findFault = nullptr)
        : TextBinding(std::move(controlRef)), variable_(variable), findFault_(std::move(findFault)) {}

private:
    std::string Text() const override { return ToUtf8(variable_.Str()); }
    std::string FaultOfText(const std::string& text) const override { return findFault_ ? findFault_(text) : ""; }
    bool Store(const std::string& text) override { return Change(variable_, KTString(text)); }

    KTString& variable_;
    FaultFinder findFault_;
};

class BufferBinding : public TextBinding {
public:
    BufferBinding(char* buffer, DControlRef controlRef, int length)
        : TextBinding(std::move(controlRef)), buffer_(buffer), length_(std::max(length, 0)) {}

private:
    std::string Text() const override { return ToUtf8(buffer_); }

    bool Store(const std::string& text) override {
        const std::string cut(Utf8Prefix(text, length_));
        if (cut == buffer_) return false;
        std::strcpy(buffer_, cut.c_str());
        return true;
    }

    char* buffer_;
    std::size_t length_;
};

class FixedTextBinding : public DDparm {
public:
    FixedTextBinding(const char* text, DControlRef controlRef) : DDparm(std::move(controlRef)), text_(text) {}

    void Set(wxWindow& window) const override { SetControlText(window, TextView(text_)); }

private:
    const char* text_;
};

template <class Flag>
class EnableBinding : public DDparm {
public:
    EnableBinding(const Flag& flag, DControlRef controlRef) : DDparm(std::move(controlRef)), flag_(flag) {}

    void Set(wxWindow& window) const override { DDTrapClass<wxControl>(window).Enable(flag_ != 0); }

private:
    const Flag& flag_;
};

}  // namespace

void DDialogB::DConnect(bool& variable, DControlRef control) {
    AddDDparm(std::make_unique<CheckBinding>(variable, std::move(control)));
}

void DDialogB::DConnect(int& variable, DControlRef control) {
    AddDDparm(std::make_unique<IntegerBinding<int>>(variable, std::move(control)));
}

void DDialogB::DConnect(short& variable, DControlRef control) {
    AddDDparm(std::make_unique<IntegerBinding<short>>(variable, std::move(control)));
}

void DDialogB::DConnect(int& index, DControlRef control, int count, const char* const* labels) {
    DConnect(index, std::move(control), std::vector<std::string>(labels, labels + count));
}

void DDialogB::DConnect(int& index, DControlRef control, std::vector<std::string> labels) {
    AddDDparm(std::make_unique<LabelledIndexBinding>(index, std::move(control), labels));
}

void DDialogB::DConnect(double& variable, DControlRef control, const char* format) {
    AddDDparm(std::make_unique<NumberBinding<double>>(variable, std::move(control), format));
}

void DDialogB::DConnect(float& variable, DControlRef control, const char* format) {
    AddDDparm(std::make_unique<NumberBinding<float>>(variable, std::move(control), format));
}

void DDialogB::DConnect(std::complex<double>& variable, const char* name, const char* format) {
    if (TextView(name).empty()) {
        wxMessageBox("cannot set complex nod with ID's yet...");
        return;
    }
    auto& parts = reinterpret_cast<double(&)[2]>(variable);  // the standard guarantees this layout
    DConnect(parts[1], name + 1, format);
    DConnect(parts[0], name, format);
}

void DDialogB::DConnect(ktParameter<int>& variable, DControlRef control) {
    AddDDparm(std::make_unique<ParameterBinding<int>>(variable, std::move(control), *this));
}

void DDialogB::DConnect(ktParameter<double>& variable, DControlRef control, const char*) {
    AddDDparm(std::make_unique<ParameterBinding<double>>(variable, std::move(control), *this));
}

void DDialogB::DConnect(ktParameter<float>& variable, DControlRef control, const char*) {
    AddDDparm(std::make_unique<ParameterBinding<float>>(variable, std::move(control), *this));
}

void DDialogB::DConnectOptional(ktParameter<double>& variable, DControlRef control) {
    AddDDparm(std::make_unique<ParameterBinding<double>>(variable, std::move(control), *this, true));
}

void DDialogB::DConnect(DStensor& variable, DControlRef control, const char*) {
    AddDDparm(std::make_unique<TensorBinding>(variable, std::move(control), *this));
}

void DDialogB::DConnect(KTString& variable, DControlRef control) {
    AddDDparm(std::make_unique<StringBinding>(variable, std::move(control)));
}

void DDialogB::DConnect(KTString& variable, DControlRef control,
                        std::function<std::string(const std::string&)> findFault) {
    AddDDparm(std::make_unique<StringBinding>(variable, std::move(control), std::move(findFault)));
}

void DDialogB::DConnectLimit(KTString& limit, DControlRef control) {
    DConnect(limit, std::move(control), [](const std::string& text) {
        const bool isRight = Trimmed(text).empty() || ktReadNumberEntry(ToWx(text));
        return isRight ? std::string()
                       : '"' + text + "\" is not a number. Type one, such as 1.5, or nothing for the automatic one.";
    });
}

void DDialogB::DConnect(char* buffer, DControlRef control, int length) {
    AddDDparm(std::make_unique<BufferBinding>(buffer, std::move(control), length));
}

void DDialogB::DConnect(const char* text, DControlRef control) {
    AddDDparm(std::make_unique<FixedTextBinding>(text, std::move(control)));
}

void DDialogB::DConnectEnable(int& flag, DControlRef control) {
    AddDDparm(std::make_unique<EnableBinding<int>>(flag, std::move(control)));
}

void DDialogB::DConnectEnable(bool& flag, DControlRef control) {
    AddDDparm(std::make_unique<EnableBinding<bool>>(flag, std::move(control)));
}
