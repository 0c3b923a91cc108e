#pragma once

#include <wx/string.h>

#include <optional>

class wxFileName;
class wxWindow;

struct ktSaveFileRequest {
    wxString title{};
    wxString folder{};  ///< if empty, that of the parent's project
    wxString name{};
    wxString wildcard = "*";  ///< in the toolkit's form: "Charts (*.cht)|*.cht|All files|*"
    wxString extension{};     ///< without the dot; for when the chosen filter names none
    int filterIndex = 0;
    bool askBeforeOverwriting = true;
};

struct ktSaveFileAnswer {
    wxString path;
    int filterIndex = 0;
};

/// Asks where to save. A name that ends in none of the filters' extensions gets that of the chosen filter, and only
/// then is the user asked whether an existing file may be replaced. Nothing when cancelled.
std::optional<ktSaveFileAnswer> ktAskSaveFile(wxWindow* parent, const ktSaveFileRequest& request);

/// Asks about a file that exists.
bool ktMayReplaceFile(wxWindow* parent, const wxString& title, const wxFileName& file);

/// Finds the folder of the project that a window shows. The main window provides it; after an empty answer, the chooser
/// opens in the working folder.
using ktFolderFinder = wxString (*)(const wxWindow* window);
void ktSetFolderFinder(ktFolderFinder find);
