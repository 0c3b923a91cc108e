#pragma once

#include <wx/string.h>

#include <functional>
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
    /// What the question before overwriting adds for the file at a path; may be null.
    std::function<wxString(const wxString& path)> remarkOnFile{};
};

struct ktSaveFileAnswer {
    wxString path;
    int filterIndex = 0;
};

/// Asks where to save. A name that ends in none of the filters' extensions gets that of the chosen filter, and only
/// then is the user asked whether an existing file may be replaced. Nothing when cancelled.
std::optional<ktSaveFileAnswer> ktAskSaveFile(wxWindow* parent, const ktSaveFileRequest& request);

/// Asks about a file that exists. A remark stands between what is said and what is asked.
bool ktMayReplaceFile(wxWindow* parent, const wxString& title, const wxFileName& file, const wxString& remark = {});

/// Finds the folder of the project that a window shows. The main window provides it; after an empty answer, the chooser
/// opens in the working folder.
using ktFolderFinder = wxString (*)(const wxWindow* window);
void ktSetFolderFinder(ktFolderFinder find);
