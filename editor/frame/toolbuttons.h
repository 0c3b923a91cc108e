#pragma once

#include <span>
#include <vector>

#include "ui/toolkit/dropdowntool.h"

struct ktToolButton {
    int id;
    const char* picture;
    const char* shortHelp;
    const char* longHelp;
};

/// For a button that opens a palette of them. The pictures are the program's own, not the core library's.
std::vector<ktDropDownItem> ktDropDownItemsOf(std::span<const ktToolButton> buttons);
