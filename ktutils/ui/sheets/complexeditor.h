#pragma once

#include <wx/dialog.h>

#include <array>
#include <complex>

class wxChoice;
class wxRadioBox;
class wxStaticText;
class wxTextCtrl;

/// Edits a complex number as real and imaginary part, norm and phase, or magnitude and phase. Run it with ShowModal;
/// OK writes the variable. A part whose text is left alone keeps all its digits.
class ktComplexEditor : public wxDialog {
public:
    enum Representation { kAsLastUsed = -1, kRealImaginary, kNormPhase, kMagnitudePhase };
    enum AngleUnit { kDegrees, kRadians };
    enum ControlId {
        kFirstFieldId = 6003,
        kSecondFieldId = 6004,
        kFirstLabelId = 6006,
        kSecondLabelId = 6007,
        kOkId = 6008,
        kCancelId = 6009,
        kRepresentationId = 6010,
        kUnitId = 6012,
    };

    /// `format` is a printf format of one number. Numbers are never cut to `textLength`, which would falsify them.
    /// With a null value the window is not created.
    ktComplexEditor(wxWindow* parent, std::complex<double>* value, const char* title, bool readOnly = false,
                    const char* format = nullptr, int textLength = 0, int type = kAsLastUsed);

    /// OK gave the variable another value.
    bool getChanged() const { return changed_; }

private:
    struct Part {
        wxTextCtrl* field = nullptr;
        double number = 0;
        wxString shownText;
    };

    template <class Control>
    Control* Adopt(const char* name, int id);
    void ConnectControls(bool readOnly);
    void ShowValue();
    bool TakeEntries();
    bool Refuse(const Part& part, const wxString& fault);
    void OnFormChosen(wxCommandEvent& event);
    void OnOk(wxCommandEvent& event);

    // Remembered from one editor to the next.
    static inline Representation representation_ = kRealImaginary;
    static inline AngleUnit unit_ = kDegrees;

    std::complex<double>* variable_;
    std::complex<double> value_;
    wxString format_;
    bool edited_ = false;
    bool changed_ = false;

    std::array<Part, 2> parts_;
    wxStaticText* firstLabel_ = nullptr;
    wxStaticText* secondLabel_ = nullptr;
    wxStaticText* message_ = nullptr;
    wxRadioBox* representationBox_ = nullptr;
    wxChoice* unitChoice_ = nullptr;
};
