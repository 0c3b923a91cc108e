#pragma once

class wxWindow;

/// Spares the button the fading with which the theme enables it, over more frames than a calculation leaves time for.
void ktChangeAtOnce(wxWindow& button);

/// Enables the button that ends a calculation, and brings it onto the screen before that goes on: it may leave the
/// windows no time to paint for long. Takes up to 0.1 s, so it is for what the user starts, not for scripts.
void ktShowStopButton(wxWindow& button);
