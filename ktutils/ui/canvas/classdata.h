#pragma once

#include <wx/brush.h>
#include <wx/menu.h>
#include <wx/pen.h>
#include <wx/weakref.h>

/// What all canvas objects of one class share. Safe as a static object.
class UICClassData {
public:
    UICClassData() = default;
    UICClassData(const UICClassData&) = delete;
    UICClassData& operator=(const UICClassData&) = delete;
    ~UICClassData();

    /// The right-click menu: made empty on first use, released before the toolkit ends.
    wxMenu& getMenu();

    wxPen pen;
    wxBrush brush;

private:
    wxWeakRef<wxMenu> menu_;
};
