#pragma once

class wxWindow;

/// Opens a line, array or vector chart file in a new window. Failures go to vzError.
void vzLoadChart(wxWindow* parent, const char* path);
