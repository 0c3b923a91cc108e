#pragma once

// Property records: each binds one row of a property grid to one variable.

#include <wx/colourdata.h>

#include <complex>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "common/text/ktstring.h"
#include "ui/drawing/colourdata.h"
#include "ui/drawing/shading.h"
#include "ui/grid/cellvalue.h"
#include "ui/sheets/popeditor.h"

class ktNameSpace;
template <class T>
class ktParameter;

/// Turns a variable into a cell value and back, and remembers whether that has changed it.
class KTProperty {
public:
    enum Kind {
        kUnknown,
        kFloat,
        kDouble,
        kComplex,
        kInt,
        kBool,
        kChoice,
        kString,
        kCharArray,
        kChar,
        kFile,
        kColour,
        kCustomColour,
        kShading,
        kVoid,
        kParamInt,
        kParamFloat,
        kParamDouble,
        kParamComplex,
    };

    /// Texts are copied and may be null.
    KTProperty(const char* name, const char* help, const char* units, bool readOnly, void* variable,
               Kind kind = kUnknown);
    KTProperty(const KTProperty&) = delete;
    KTProperty& operator=(const KTProperty&) = delete;
    virtual ~KTProperty() = default;

    virtual void CellToProperty(const wxPropCellValue& value) = 0;
    virtual wxPropCellValue PropertyToCell() const = 0;
    /// The cell is edited in another form than it is shown in, and the variable takes it as soon as the edit ends.
    virtual bool ShouldReformatForEdit() const { return false; }
    virtual wxPropCellValue PropertyToCellForEdit() const { return PropertyToCell(); }
    /// Why the variable cannot hold an entered value; empty when it can.
    virtual wxString CheckEntry(const wxPropCellValue&) const { return {}; }
    virtual bool TakesExpression() const { return false; }

    Kind getKind() const { return kind_; }
    void* getVariable() const { return variable_; }
    const char* getName() const { return name_.c_str(); }
    const char* getUnits() const { return units_.c_str(); }
    const char* getHelpString() const { return help_.c_str(); }
    bool getReadOnly() const { return readOnly_; }
    void setReadOnly(bool readOnly) { readOnly_ = readOnly; }
    wxWindow* getOwner() const { return owner_; }
    void setOwner(wxWindow* owner) { owner_ = owner; }

    /// Once set, it stays set.
    bool getChanged() const { return changeCount_ > 0; }
    int getChangeCount() const { return changeCount_; }
    void setChanged() { ++changeCount_; }

protected:
    /// Makes this record the cell's client data.
    wxPropCellValue MakeCell(wxPropCellValue value) const;
    /// For text cells: the cell says what the variable would show.
    bool ShowsVariable(const wxPropCellValue& value) const;
    template <class T>
    T& Value() const {
        return *static_cast<T*>(variable_);
    }
    /// Writes the variable and marks the record changed, unless the value is the same.
    template <class T>
    void Store(const T& value) {
        if (Value<T>() == value) return;
        Value<T>() = value;
        setChanged();
    }

private:
    void* variable_;
    Kind kind_;
    bool readOnly_;
    int changeCount_ = 0;
    std::string name_;
    std::string units_;
    std::string help_;
    wxWindow* owner_ = nullptr;
};

class KTPropBool : public KTProperty {
public:
    KTPropBool(const char* name, const char* help, bool readOnly, bool* variable);
    void CellToProperty(const wxPropCellValue& value) override;
    wxPropCellValue PropertyToCell() const override;
};

class KTPropInt : public KTProperty {
public:
    KTPropInt(const char* name, const char* help, const char* units, bool readOnly, int* variable);
    void CellToProperty(const wxPropCellValue& value) override;
    wxPropCellValue PropertyToCell() const override;
    wxString CheckEntry(const wxPropCellValue& value) const override;
};

template <std::floating_point T>
class KTPropReal : public KTProperty {
public:
    KTPropReal(const char* name, const char* help, const char* units, const char* format, bool readOnly, T* variable);
    void CellToProperty(const wxPropCellValue& value) override;
    wxPropCellValue PropertyToCell() const override;
    wxString CheckEntry(const wxPropCellValue& value) const override;

private:
    wxString format_;
};

using KTPropFloat = KTPropReal<float>;
using KTPropDouble = KTPropReal<double>;

/// Its dialog writes the variable itself.
class KTPropComplex : public KTProperty {
public:
    static constexpr const char* kCellType = "ktComplex";
    /// Any other value shows real and imaginary parts, and lets the dialog open as it was last used.
    enum DisplayMode { kRealImaginary = 1, kNormPhase, kMagnitudePhase };

    KTPropComplex(const char* name, const char* help, const char* units, const char* format, bool readOnly,
                  std::complex<double>* variable, int displayMode);
    void CellToProperty(const wxPropCellValue& value) override;
    wxPropCellValue PropertyToCell() const override;

    int getDisplayMode() const { return displayMode_; }
    wxString GetDisplayText() const;

private:
    wxString format_;
    int displayMode_;
};

class KTPropChoice : public KTProperty {
public:
    /// Labels separated by ";". The variable holds values[i] for label i, or i itself when values is null.
    KTPropChoice(const char* name, const char* help, int* variable, const char* labels, const int* values,
                 bool readOnly);
    /// The same with labels that may hold any character.
    KTPropChoice(const char* name, const char* help, int* variable, const std::vector<KTString>& labels,
                 const int* values, bool readOnly);
    void CellToProperty(const wxPropCellValue& value) override;
    /// A value without a label shows an empty cell, and stays until a label is chosen.
    wxPropCellValue PropertyToCell() const override;

    /// Gives the number of labels; -1 for a null text.
    int PrepareChoiceString(const char* labels);
    bool IsPrepared() const { return !labels_.empty(); }
    int GetNoOfStrings() const { return IsPrepared() ? static_cast<int>(labels_.size()) : -1; }

private:
    wxArrayString labels_;
    std::vector<int> values_;
};

class KTPropString : public KTProperty {
public:
    KTPropString(const char* name, const char* help, const char* units, bool readOnly, KTString* variable,
                 Kind kind = kString);
    void CellToProperty(const wxPropCellValue& value) override;
    wxPropCellValue PropertyToCell() const override;
};

class KTPropCharArray : public KTProperty {
public:
    /// The length counts the terminating zero; a longer text is cut.
    KTPropCharArray(const char* name, const char* help, bool readOnly, char* variable, int length);
    void CellToProperty(const wxPropCellValue& value) override;
    wxPropCellValue PropertyToCell() const override;

private:
    std::size_t length_;
};

class KTPropChar : public KTProperty {
public:
    KTPropChar(const char* name, const char* help, bool readOnly, char* variable);
    void CellToProperty(const wxPropCellValue& value) override;
    wxPropCellValue PropertyToCell() const override;
    wxString CheckEntry(const wxPropCellValue& value) const override;
};

class KTPropFile : public KTPropString {
public:
    static constexpr const char* kCellType = "ktFile";
    /// kWithoutDrive holds over kRelativePath; as paths have no drive here, it stores them as they are chosen.
    enum Flags { kShowNameOnly = 1, kWithoutDrive = 2, kRelativePath = 4 };

    KTPropFile(const char* name, const char* help, bool readOnly, KTString* variable, const char* wildcard,
               const char* defaultExtension, int flags);
    wxPropCellValue PropertyToCell() const override;

    const wxString& getWildcard() const { return wildcard_; }
    void setWildcard(const char* wildcard);
    const wxString& getDefaultExtension() const { return defaultExtension_; }
    int getFlags() const { return flags_; }

private:
    wxString wildcard_;
    wxString defaultExtension_;
    int flags_;
};

/// A colour from the toolkit's dialog. The cell points at the record's wxColourData.
class KTPropColour : public KTProperty {
public:
    static constexpr const char* kCellType = "ktColour";

    KTPropColour(const char* name, const char* help, bool readOnly, wxColour* variable, const wxColourData* data);
    void CellToProperty(const wxPropCellValue& value) override;
    wxPropCellValue PropertyToCell() const override;

private:
    mutable wxColourData data_;
};

/// A colour from our own dialog. The cell points at the record's ktColourData.
class KTPropCustomColour : public KTProperty {
public:
    static constexpr const char* kCellType = "ktCustomColour";

    KTPropCustomColour(const char* name, const char* help, bool readOnly, wxColour* variable, const ktColourData* data);
    void CellToProperty(const wxPropCellValue& value) override;
    wxPropCellValue PropertyToCell() const override;

private:
    mutable ktColourData data_;
};

/// The cell points at the variable.
class KTPropShading : public KTProperty {
public:
    static constexpr const char* kCellType = "ktShading";

    KTPropShading(const char* name, const char* help, bool readOnly, ktShading* variable);
    void CellToProperty(const wxPropCellValue& value) override;
    wxPropCellValue PropertyToCell() const override;
};

/// A variable of any type, changed by a pop-up editor. The cell points at the editor, which may be null.
class KTPropVoid : public KTProperty {
public:
    static constexpr const char* kCellType = "ktVoid";

    KTPropVoid(const char* name, const char* help, const char* units, bool readOnly, void* variable,
               std::unique_ptr<PopEditor> editor);
    void CellToProperty(const wxPropCellValue&) override {}
    wxPropCellValue PropertyToCell() const override;

private:
    std::unique_ptr<PopEditor> editor_;
};

/// A number or an expression. An expression is shown as "expression = value" and edited without the value.
template <class T>
class KTPropParam : public KTProperty {
public:
    /// Without a name space it takes numbers only.
    KTPropParam(const char* name, const char* help, const char* units, bool readOnly, ktParameter<T>* variable,
                ktNameSpace* nameSpace);
    void CellToProperty(const wxPropCellValue& value) override;
    wxPropCellValue PropertyToCell() const override;
    bool ShouldReformatForEdit() const override { return true; }
    wxPropCellValue PropertyToCellForEdit() const override;
    wxString CheckEntry(const wxPropCellValue& value) const override;
    bool TakesExpression() const override { return nameSpace_; }

private:
    /// Nothing when the cell says what the parameter already holds.
    std::optional<KTString> GetNewText(const wxPropCellValue& value) const;

    ktNameSpace* nameSpace_;
};

using KTPropParamInt = KTPropParam<int>;
using KTPropParamFloat = KTPropParam<float>;
using KTPropParamDouble = KTPropParam<double>;
using KTPropParamComplex = KTPropParam<std::complex<double>>;
