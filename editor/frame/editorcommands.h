#pragma once

/// The commands of every editor window. A menu item and a toolbar button with one id share handler and rule.
/// The ids up to 426 that are not named belong to the structure editor.
enum ktEditorCommand : int {
    kCmdCopy = 100,
    kCmdCut,
    kCmdPaste,
    kCmdSelectAll,
    kCmdDelete,
    kCmdUndo,
    kCmdRedo,
    kCmdSaveProject,
    kCmdSaveProjectAs,
    kCmdPrint,
    kCmdPrintSetup,
    kCmdPrintPreview,
    kCmdClose,
    kCmdGridSettings,
    kCmdOptions,
    kCmdCrop,

    kCmdSelectTool = 119,
    kCmdZoomTool,
    kCmdScrollTool,

    kCmdZoomMenu = 124,
    kCmdZoomPrevious,
    kCmdZoomIn,
    kCmdZoomOut,
    kCmdZoomToFit,
    kCmdZoomOneToOne,
    kCmdZoomAspectRatio,

    kCmdRotateTool = 132,
    kCmdProperties,
    kCmdSelectedConstraints,
    kCmdClickedConstraints,
    kCmdShowSelected,
    kCmdShowClicked,
    kCmdInsertVertex,
    kCmdRemoveVertex,

    /// The fifteen alignments, row by row of a table whose columns are none, left, centre, right and whose rows are
    /// none, top, centre, bottom: as items of the button's palette, and as commands of the menus.
    kCmdFirstAlignItem = 142,
    kCmdLastAlignItem = 156,
    kCmdAlignMenu = 159,
    kCmdAlignButton,
    kCmdAlignLeft,
    kCmdAlignRight = 163,
    kCmdAlignTop,
    kCmdAlignCentre = 170,
    kCmdAlignBottom = 172,
    kCmdAlignBottomRight = 175,
    kCmdAlignMore,
    kCmdBlankItem = 178,
    kCmdAlignTools = 182,
    kCmdRotateAlignTool = 187,
    kCmdResizeAlignTool,

    /// Forward, backward, to the front, to the back: in the button's palette, for the selected and the clicked object.
    kCmdFirstOrderItem = 191,
    kCmdLastOrderItem = 194,
    kCmdOrderMenu = 197,
    kCmdOrderButton,
    kCmdBringForward,
    kCmdSendBackward,
    kCmdBringToFront,
    kCmdSendToBack,
    kCmdContextOrderMenu = 205,
    kCmdBringClickedForward,
    kCmdSendClickedBackward,
    kCmdBringClickedToFront,
    kCmdSendClickedToBack,

    kCmdTextTool = 211,
    kCmdInstrumentTools,
    kCmdConstraintMenu = 260,
    kCmdConstraintTools = 276,
    kCmdSectionTools = 289,
    kCmdSectionMenu = 294,
    kCmdSideSection,
    kCmdEndSection,
    kCmdGenericSection,

    kCmdPhysicalLayerPalette = 300,
    kCmdObjectLayerPalette3D,
    kCmdObjectLayerPalette2D,

    /// A view may put these into the background menu for one click.
    kCmdFirstObjectCommand = 316,
    kCmdLastObjectCommand = 415,
    kCmdRemoveSubGridRegion,
    kCmdPlotStructure,
    kCmdPlotField,

    kCmdHideStructure = 420,
    kCmdHideField,

    kCmdPreview = 423,
    kCmdPreviewMaterials,
};
