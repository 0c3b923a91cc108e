#pragma once

#include "ui/sheets/popeditor.h"

/// The pop-up editor of a row whose variable is a T, a part of the copy that the sheet edits.
template <class T>
class VqPopEditor : public PopEditor {
public:
    using Edited = T;

    /// With this title its window is called like the row.
    explicit VqPopEditor(wxWindow* sheet, const char* title = "Property Editor") : PopEditor(sheet, title) {}

protected:
    T& GetEdited() const { return *static_cast<T*>(getProp()); }
};
