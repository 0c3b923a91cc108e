#pragma once

#include <wx/arrstr.h>
#include <wx/variant.h>

/// The typed value of one cell. The variant's name is the data type, by which the grid finds the cell's handler.
class wxPropCellValue : public wxVariant {
public:
    static constexpr const char* kStringType = "string";
    static constexpr const char* kBoolType = "bool";
    static constexpr const char* kIntegerType = "integer";
    static constexpr const char* kRealType = "real";
    static constexpr const char* kChoiceType = "choice";
    static constexpr const char* kNoneType = "none";

    wxPropCellValue() = default;
    wxPropCellValue(double value) : wxVariant(value, kRealType) {}
    wxPropCellValue(long value) : wxVariant(value, kIntegerType) {}
    wxPropCellValue(int value) : wxPropCellValue(long{value}) {}
    wxPropCellValue(bool value) : wxVariant(value, kBoolType) {}
    wxPropCellValue(const wxString& text) : wxVariant(text, kStringType) {}
    wxPropCellValue(const char* utf8);
    wxPropCellValue(const wxArrayString& labels) : wxVariant(labels, kChoiceType) {}
    wxPropCellValue(void* data, const wxString& type) : wxVariant(data, type) {}

    // These change the value and its type; format, index and client data stay.
    wxPropCellValue& operator=(double value) { return Replace(value); }
    wxPropCellValue& operator=(long value) { return Replace(value); }
    wxPropCellValue& operator=(int value) { return Replace(value); }
    wxPropCellValue& operator=(bool value) { return Replace(value); }
    wxPropCellValue& operator=(const wxString& text) { return Replace(text); }
    wxPropCellValue& operator=(const char* utf8) { return Replace(utf8); }
    wxPropCellValue& operator=(const wxArrayString& labels) { return Replace(labels); }

    /// The printf format of a real number.
    void SetFormat(const wxString& format) { format_ = format; }
    const wxString& GetFormat() const { return format_; }
    /// The chosen label of a choice, from 0.
    void SetIndex(unsigned index) { index_ = index; }
    unsigned GetIndex() const { return index_; }
    void SetClientData(void* data) { clientData_ = data; }
    void* GetClientData() const { return clientData_; }

private:
    wxPropCellValue& Replace(const wxPropCellValue& source) {
        wxVariant::operator=(source);
        return *this;
    }

    wxString format_;
    unsigned index_ = 0;
    void* clientData_ = nullptr;
};
