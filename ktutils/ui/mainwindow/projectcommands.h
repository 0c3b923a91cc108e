#pragma once

// Saving and closing projects on the user's behalf: these ask their questions in dialogs and act through statements.

class ktMetaData;
class ktMetaDataTable;
class ktProject;
class ktProjectManager;
class wxString;
class wxWindow;

/// Asks for a file when the project has none. False when cancelled, or with the reason in `error` for the caller to
/// show.
bool ProjectSave(ktProject* project);
bool ProjectSaveAs(ktProject* project);

/// Offers to save a modified project. True when it may close.
bool QuerySaveProject(ktProject* project);
/// QuerySaveProject for each open project, up to the first refusal.
bool CanClose(ktProjectManager* manager);

/// One of the types that have files of their own; asks only when there are several. Null when cancelled.
ktMetaData* ChooseProjectType(const ktMetaDataTable& types, wxWindow* parent, const wxString& message,
                              const wxString& caption);
