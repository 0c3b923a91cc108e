#pragma once

#include "ui/charts/maps/vzvectorw.h"
#include "ui/charts/windows/vzframe.h"

/// The window of a vector chart. Like all frames it is made with new and goes when it is closed.
class vzVector : public vzWidgetFrame<vzVectorW> {
public:
    vzVector(wxWindow* parent, const char* title, int width = 0, int height = 0)
        : vzWidgetFrame(parent, title, width, height) {}
};
