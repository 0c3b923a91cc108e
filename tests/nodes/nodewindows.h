#pragma once

#include "mainwindow/mainwindow.h"
#include "support/griduser.h"
#include "ui/nodes/ktnotesnode.h"
#include "ui/nodes/ktscriptnode.h"
#include "ui/projects/ktvariablesnode.h"

/// The main window's test program with the node windows, and in it the project "P": the variables "v", the notes "n"
/// and the script "s". It counts as unmodified.
class NodeWindows : public MainWindow {
protected:
    NodeWindows();

    template <class Node>
    Node& NodeAt(const char* path) {
        return dynamic_cast<Node&>(*At(path));
    }
    /// Runs a command of the node, which must succeed.
    void DoOn(const char* path, const std::string& command);

    template <class Frame>
    Frame& Open(const char* path) {
        views.ShowView(At(path), true);
        auto& shown = dynamic_cast<Frame&>(*views.FindNodeViewForObject(At(path))->getFrame());
        EXPECT_TRUE(ShowAndActivate(shown));
        return shown;
    }

    /// The next dialog is really shown; the steps must close it.
    template <class Dialog>
    void InDialog(std::function<void(Dialog&)> steps) {
        user.Answers([steps](wxDialog& dialog) {
            dialog.CallAfter([steps, &dialog] {
                EXPECT_TRUE(WaitFor([&] { return dialog.IsActive(); }));
                steps(dynamic_cast<Dialog&>(dialog));
            });
            return wxID_NONE;
        });
    }

    CapturedLines lines;
};

/// As a menu item or a tool does.
void Command(wxWindow& window, int id);
bool IsEnabled(wxWindow& window, int id);
/// At the end of the text, as an edit of the user's.
void Type(wxTextCtrl& field, const std::string& text);
std::string TextOf(const wxTextCtrl& field);
std::string BlockText(ktProjectNode& node);
/// Starts the command server; returns its port.
int ListenOnFreePort();
