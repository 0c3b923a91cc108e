/*
 * Takes the grid's colours from the desktop's list and highlight colours, mixes the softer shades
 * from them, and picks fixed colours by dark or light theme.
 */
#include "ui/grid/gridcolours.h"

#include <wx/settings.h>

#include "ui/toolkit/theme.h"

// ground and text are declared first and so initialised first; the mixed colours depend on that
// order.
ktGridColours::ktGridColours()
    : ground(wxSystemSettings::GetColour(wxSYS_COLOUR_LISTBOX)),
      text(wxSystemSettings::GetColour(wxSYS_COLOUR_LISTBOXTEXT)),
      dimText(ktMixColours(ground, text, 0.55)),
      editableText(ktIsDarkTheme() ? wxColour(153, 193, 241) : wxColour(20, 70, 180)),
      wrongText(ktIsDarkTheme() ? wxColour(255, 140, 130) : wxColour(180, 20, 30)),
      line(ktMixColours(ground, text, 0.13)),
      header(ktMixColours(ground, text, 0.11)),
      subheader(ktMixColours(ground, text, 0.055)),
      selection(wxSystemSettings::GetColour(wxSYS_COLOUR_HIGHLIGHT)),
      selectionText(wxSystemSettings::GetColour(wxSYS_COLOUR_HIGHLIGHTTEXT)),
      expression(ktExpressionFieldColour()) {}
