#pragma once

#include <wx/arrstr.h>
#include <wx/string.h>

class KtCommandInputCtrl;
class ktCommandObject;

/// Decides what a line typed into a KtCommandInputCtrl does, and how it can be completed.
class KtTerminalInputProcessor {
public:
    virtual ~KtTerminalInputProcessor() = default;

    /// False keeps the line out of the history.
    virtual bool OnTermnialTextEntered(const wxString& text, KtCommandInputCtrl* control) = 0;
    /// Adds one line for each name that may end the text: the name, then what there is to say about it.
    virtual bool OnTerminalCmdCompletion(const wxString& text, wxArrayString& candidates) = 0;
    /// The end of the text that a completion replaces.
    virtual wxString OnTerminalGetLastCmdPart(const wxString& text) = 0;
};

/// Writes each line back as output; "cls" clears the output.
class SimpleTerminalInputProcessor : public KtTerminalInputProcessor {
public:
    bool OnTermnialTextEntered(const wxString& text, KtCommandInputCtrl* control) override;
    bool OnTerminalCmdCompletion(const wxString& text, wxArrayString& candidates) override;
    wxString OnTerminalGetLastCmdPart(const wxString& text) override;
};

/// Runs each line as statements, and completes the names of published members.
class KtCommandInputProcessor : public SimpleTerminalInputProcessor {
public:
    explicit KtCommandInputProcessor(ktCommandObject* commandObject) : commandObject_(commandObject) {}

    bool OnTermnialTextEntered(const wxString& text, KtCommandInputCtrl* control) override;
    /// A function before the last "." is called, to learn the members of its result.
    bool OnTerminalCmdCompletion(const wxString& text, wxArrayString& candidates) override;

private:
    ktCommandObject* commandObject_;
};
