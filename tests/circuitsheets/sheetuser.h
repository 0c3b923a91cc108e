#pragma once

#include <gmock/gmock.h>

#include "support/runningprogram.h"
#include "support/scriptedcircuit.h"
#include "support/sheetuser.h"

class VqEditorFrame;

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

/// In a list, a choice or a radio box; from 0.
void Pick(DDialog& dialog, const char* control, int item);
std::vector<std::string> LinesOf(DDialog& dialog, const char* list);

/// A circuit in its editor, in a project with the variable `w`, which is 0.25.
class CircuitSheets : public testing::Test, public CircuitIn<RunningProgram> {
protected:
    CircuitSheets();
    ~CircuitSheets() override;

    VqEditorFrame& Editor();
    /// Opens the sheet of the object or contact at the path as its menu does, and closes it after the steps.
    void Edit(const std::string& path, SheetSteps steps);
    std::vector<std::string> TakeMessages() { return std::exchange(boxes.texts, {}); }
    /// Places a building block, known as `r`, with the variables Len (real), Gain (complex) and Taps (integer).
    void PlaceBlock();

    MessageBoxes boxes;

private:
    VqEditorFrame* editor_ = nullptr;
};
