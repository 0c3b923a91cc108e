#pragma once

#include <gmock/gmock.h>
#include <wx/textctrl.h>

#include <string>
#include <vector>

#include "ui/dialogs/ddialog.h"
#include "ui/toolkit/layouts.h"

inline std::string Control(const std::string& className, const std::string& name, const std::string& inside = "") {
    return "<object class='" + className + "' name='" + name + "'>" + inside + "</object>";
}

inline std::string Button(const std::string& name, const std::string& label) {
    return Control("wxButton", name, "<label>" + label + "</label>");
}

inline std::string Item(const std::string& control) {
    return "<object class='sizeritem'><flag>wxEXPAND|wxALL</flag><border>2d</border>" + control + "</object>";
}

inline std::string Box(const std::string& orient, const std::vector<std::string>& controls,
                       const std::string& className = "wxBoxSizer") {
    std::string xml = "<object class='" + className + "'><orient>" + orient + "</orient>";
    for (const std::string& control : controls) xml += Item(control);
    return xml + "</object>";
}

/// Enters a dialog or panel that has the controls one under the other, and gives its name.
inline const char* TestLayout(const std::string& className, const char* name,
                              const std::vector<std::string>& controls) {
    EXPECT_TRUE(ktResourceParseData("<resource version='2.5.3.0'>" +
                                    Control(className, name, Box("wxVERTICAL", controls)) + "</resource>"));
    return name;
}

template <class Wanted = wxTextCtrl>
Wanted& Child(const DDialogB& window, const char* name) {
    return dynamic_cast<Wanted&>(*window.FindChild(name));
}
