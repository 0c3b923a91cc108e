#pragma once

class wxDialog;
class wxEventLoopBase;

/// Runs a dialog modally in such a way that windows opened from it (charts, text frames) still take input, which they
/// do not under the toolkit's ShowModal. The windows that exist at the start are disabled meanwhile.
class ktModalLoop {
public:
    ktModalLoop() = default;
    ktModalLoop(const ktModalLoop&) = delete;
    ktModalLoop& operator=(const ktModalLoop&) = delete;

    /// Shows the dialog, returns after End and leaves it hidden. A wxModalDialogHook sees the dialog as it sees any
    /// other; when it answers, the button of that id is pressed (without one, the dialog is closed) and nothing is
    /// shown.
    void Run(wxDialog& dialog);

    /// Does nothing unless Run is in progress.
    void End();

    bool IsRunning() const { return loop_ != nullptr; }

private:
    enum class Stage { kShowing, kLooping, kEnded };

    wxEventLoopBase* loop_ = nullptr;
    Stage stage_ = Stage::kEnded;
};
