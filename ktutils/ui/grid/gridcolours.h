#pragma once

#include <wx/colour.h>

/// The colours of a property grid in the desktop's present theme.
struct ktGridColours {
    ktGridColours();

    wxColour ground;
    wxColour text;
    wxColour dimText;
    wxColour editableText;
    wxColour wrongText;
    wxColour line;
    wxColour header;
    wxColour subheader;
    wxColour selection;
    wxColour selectionText;
    wxColour expression;
};
