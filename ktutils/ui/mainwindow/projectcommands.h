#pragma once

// Saving and closing projects on the user's behalf: these ask their questions in dialogs and act through statements.

class ktMetaData;
class ktMetaDataTable;
class ktProject;
class ktProjectManager;
class ktProjectNode;
class wxString;
class wxWindow;

/// Hands what is being typed in the windows of the node, and of all below it, over to them. False when some of it is
/// wrong: the user has been told, and sees the entry. The node may be null.
bool CommitOpenEdits(ktProjectNode* node);

/// Asks for a file when the project has none. False when cancelled or when an open entry is wrong, or with the reason
/// in `error` for the caller to show.
bool ProjectSave(ktProject* project);
bool ProjectSaveAs(ktProject* project);

/// Offers to save a modified project. True when it may close.
bool QuerySaveProject(ktProject* project);
/// QuerySaveProject for each open project, up to the first refusal.
bool CanClose(ktProjectManager* manager);

/// One of the types that have files of their own; asks only when there are several. Null when cancelled.
ktMetaData* ChooseProjectType(const ktMetaDataTable& types, wxWindow* parent, const wxString& message,
                              const wxString& caption);
