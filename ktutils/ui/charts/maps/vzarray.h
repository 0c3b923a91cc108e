#pragma once

// The windows of array charts. Like all frames they are made with new and go when they are closed.

#include "ui/charts/maps/vzarrayw.h"
#include "ui/charts/windows/vzframe.h"

class vzArray : public vzWidgetFrame<vzArrayW> {
public:
    vzArray(wxWindow* parent, const char* title, vzArrayCfg* cfg = nullptr, int width = 0, int height = 0)
        : vzWidgetFrame(parent, title, width, height, cfg) {}
};

class vzarray : public vzWidgetFrame<vzarrayW> {
public:
    vzarray(wxWindow* parent, const char* title, vzArrayCfg* cfg = nullptr, int width = 0, int height = 0)
        : vzWidgetFrame(parent, title, width, height, cfg) {}
};
