#pragma once

/// The commands of the circuit editor, beside those that all editor windows have.
enum VqCommandId : int {
    // The entries of a monitor's instruments menu
    kVqIdFirstInstrument = 1001,
    kVqIdLastInstrument = 1101,

    // Placement tools: for each group its sub-menu, its button, and its tools
    kVqIdConnectorMenu = 4428,
    kVqIdConnectorButton,
    kVqIdLink,
    kVqIdWire,

    kVqIdJoinMenu = 4434,
    kVqIdJoinButton,
    kVqIdFacet,
    kVqIdPowerSplitter,
    kVqIdPowerCoupler,
    kVqIdGeneralJoin,

    kVqIdSectionMenu = 4442,
    kVqIdSectionButton,
    kVqIdWGSection,
    kVqIdDispWGSection,
    kVqIdTaperSection,
    kVqIdYJunction,
    kVqIdDireCoupler,
    kVqIdWGCross,
    kVqIdMZI,
    kVqIdFIRSection,

    kVqIdDrivenSectionMenu = 4453,
    kVqIdDrivenSectionButton,
    kVqIdGainWGSection,
    kVqIdEAModulator,
    kVqIdSimpleModulator,
    kVqIdGainTaperSection,
    kVqIdTaperEAModulator,

    kVqIdAttachmentMenu = 4462,
    kVqIdAttachmentButton,
    kVqIdOptoSource,
    kVqIdCurrDrive,
    kVqIdVoltDrive,
    kVqIdMonitor,

    kVqIdBlockButton = 4469,
    kVqIdDeviceRefTool,
    kVqIdLabelTool,
    kVqIdSubDevicePalette,

    // The circuit as a whole
    kVqIdDeviceProperties = 4473,
    kVqIdPreferences,
    kVqIdBBLibraries,
    kVqIdCalculator,
    kVqIdGainFitter,

    // Building blocks. The toolkit's own ids (4999 to 5999) overlap the upper part of this range.
    kVqIdBlockMenu = 4478,
    kVqIdFirstBlock,
    kVqIdLastBlock = 5478,

    // The menus of the objects on the canvas
    kVqIdPasteWGRef = 7909,
    kVqIdSetZStepRefSection,
    kVqIdPasteLhsWGRef,
    kVqIdPasteRhsWGRef,
    kVqIdEditWG,
    kVqIdEditLhsWG,
    kVqIdEditRhsWG,
    kVqIdEditWGAtZ,

    kVqIdRotateMenu = 7918,
    kVqIdRotateLeft,
    kVqIdRotateRight,
    kVqIdRotate180,

    kVqIdZProfileMenu = 7922,
    kVqIdActiveLayerData,
    kVqIdModePower,
    kVqIdModeData,
    kVqIdContactData,
    kVqIdXSectionState,

    kVqIdPasteSMatrix = 7929,
    kVqIdPasteSMatrixTE,
    kVqIdPasteSMatrixTM,
    kVqIdInspectFilters,
    kVqIdRivexOptions,
    kVqIdSpectraResults,
    kVqIdInstrumentsMenu,
};
