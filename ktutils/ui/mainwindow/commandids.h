#pragma once

// The ids that the main frame, its menus and the project tree share. Exit, cut, copy, paste and delete have the
// toolkit's wxID_EXIT, wxID_CUT, wxID_COPY, wxID_PASTE and wxID_CLEAR.

enum ktMainWindowId : int {
    kIdProjectPane = 1050,
    kIdProjectTree = 1051,
    kIdNotebook = 1052,
    kIdWarningsList = 1053,
    kIdMessagesList = 1054,
    kIdCommandPane = 1058,
};

enum ktMainCommandId : int {
    kIdCloseAllWindows = 1530,
    kIdShowCommandWindow = 1531,
    kIdShowProjectWindow = 1532,
    kIdCommandLineOptions = 1533,
    kIdApplicationOptions = 1540,

    kIdShowMenu = 1600,
    kIdShowDefault = 1601,
    kIdShowAsText = 1602,
    kIdShowProperties = 1603,
    kIdHide = 1604,

    kIdAddMenu = 2000,
    kIdNewProject = 2010,
    kIdOpenProject = 2011,
    kIdSaveProject = 2012,
    kIdSaveProjectAs = 2013,
    kIdCloseProject = 2015,
    kIdCloseAllProjects = 2016,
    kIdRename = 2050,

    kIdFirstRecentProject = 2060,
    kIdLastRecentProject = 2070,

    /// One for each type of child that the selected node may have, in the registry's order.
    kIdFirstAddSubnode = 2200,
    kIdLastAddSubnode = 2299,
};
