#pragma once

class wxWindow;

/// Enables the button that ends a calculation, and brings it onto the screen before that goes on: it may leave the
/// windows no time to paint for long.
void ktShowStopButton(wxWindow& button);
