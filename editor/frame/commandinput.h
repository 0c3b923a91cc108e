#pragma once

#include <wx/event.h>
#include <wx/weakref.h>

#include <vector>

#include "common/text/ktstring.h"
#include "ui/scripting/inputprocessor.h"

class ktCommandManager;

/// Runs a typed line that addresses a document with an open editor through that document's history, so that it can be
/// undone like an edit with the mouse. All other lines run as ever.
class ktEditorFrameCommandInputProcessor : public KtCommandInputProcessor {
public:
    using KtCommandInputProcessor::KtCommandInputProcessor;

    bool OnTermnialTextEntered(const wxString& text, KtCommandInputCtrl* control) override;
    /// A line that holds the word is run without being recorded.
    void AddUnrecordedWord(const KTString& word) { unrecordedWords_.push_back(word); }

private:
    bool Run(ktCommandManager* history, const KTString& statement, const wxWeakRef<KtCommandInputCtrl>& window);

    std::vector<KTString> unrecordedWords_;
};

/// Gives the program's command window such a processor, unless it has one.
void ktInstallEditorCommandInput();
