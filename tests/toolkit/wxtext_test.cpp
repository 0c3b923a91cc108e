#include "ui/toolkit/wxtext.h"

#include <gtest/gtest.h>
#include <wx/frame.h>
#include <wx/textctrl.h>

#include "support/windows.h"

TEST(ToolkitText, SurvivesAControl) {
    const std::string text = "λ = 1.55 µm at 25 °C";
    auto* frame = new wxFrame(nullptr, wxID_ANY, "Text");
    auto* field = new wxTextCtrl(frame, wxID_ANY, ToWx(text));
    ASSERT_TRUE(ShowAndActivate(*frame));
    KeepScreenshot(*frame, "text");
    EXPECT_EQ(field->GetLastPosition(), 20);
    EXPECT_EQ(FromWx(field->GetValue()), text);
}
