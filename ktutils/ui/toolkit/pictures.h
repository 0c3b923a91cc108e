#pragma once

// Bitmaps, icons and cursors by name, without regard to case. Any picture serves as any of the three.
// A name that the module lacks gives an invalid object and a warning in the toolkit's log.

#include <wx/bitmap.h>
#include <wx/bmpbndl.h>
#include <wx/cursor.h>
#include <wx/icon.h>

#include <string_view>

#include "ui/toolkit/resources.h"

class wxAuiToolBar;
class wxToolBar;

inline constexpr int ktSmallIconSize = 16;

/// Sharp at every screen scale: the form to prefer for tools, menus and buttons.
wxBitmapBundle ktGetBitmapBundle(std::string_view name, ktModuleHandle module);

/// At the size that the picture states, with its own transparency.
wxBitmap ktGetBitmap(std::string_view name, ktModuleHandle module);

/// Pixels of exactly the mask colour (pure red when none is given) are transparent too.
wxBitmap ktGetMaskedBitmap(std::string_view name, const wxColour* maskColour, ktModuleHandle module);
wxBitmap ktGetMaskedBitmap(std::string_view name, ktModuleHandle module);

wxIcon ktGetIcon(std::string_view name, ktModuleHandle module, int size = ktSmallIconSize);

/// The hot spot is the picture's attribute data-hotspot="x y".
wxCursor ktGetCursor(std::string_view name, ktModuleHandle module);

/// Adds a plain tool; `help` is its tool tip and its text in the status bar.
void ktAddTool(wxToolBar* toolBar, int id, std::string_view bitmapName, const wxString& help, ktModuleHandle module);
void ktAddTool(wxToolBar* toolBar, int id, std::string_view bitmapName, const wxColour* maskColour,
               const wxString& help, ktModuleHandle module);
void ktAddTool(wxAuiToolBar* toolBar, int id, std::string_view bitmapName, const wxString& help, ktModuleHandle module);
