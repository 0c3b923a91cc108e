#pragma once

#include "editor/constraintwindows/uiconstrainteditors.h"
#include "editor/frame/editorcommands.h"
#include "editor/tools/uialigneditors.h"
#include "editor/tools/uirotationeditor.h"
#include "editor/tools/uitextplacementeditor.h"

class ktDropDownTool;

enum ktConstraintCommand : int {
    kCmdLock = kCmdConstraintMenu + 1,
    kCmdCartesianDual,
    kCmdCartesianHorizontal,
    kCmdCartesianVertical,
    /// The items of a stacking menu have the four ids that follow the menu's own.
    kCmdHorizontalStackMenu,
    kCmdVerticalStackMenu = 270,
    kCmdLastConstraint = 274,
};

/// The mouse tools that an editor window has besides those of its canvas and the shape tool.
struct ktFrameTools {
    explicit ktFrameTools(ktEditorFrame& frame) : text(frame), constraintPlacement(frame) {}

    uiRotationEditor rotation;
    uiResizeAlignEditor resizeAlign;
    uiRotateAlignEditor rotateAlign;
    uiTextPlacementEditor text;
    uiConstraintEditor constraint;
    uiConstraintPlacementEditor constraintPlacement;

    /// The one of the two align tools that their button stands for. The button may be null.
    int currentAlignTool = kCmdResizeAlignTool;
    ktDropDownTool* alignButton = nullptr;
};
