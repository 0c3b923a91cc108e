/*
 * Checks which path an export gets from a typed name and which folder a save dialog starts in.
 * Both are taken from the project that the asking window belongs to, so the fixture saves a
 * project and opens the window of one of its sheets. Questions are answered by replies queued
 * beforehand, and one without a reply fails the test.
 */
#include "ui/mainwindow/exportfile.h"

#include <wx/filedlg.h>

#include <filesystem>

#include "mainwindow.h"
#include "ui/toolkit/savedialog.h"

namespace {

/// The project "P" is saved in "é 1.2" below the test's folder; the window of a sheet of it is open.
class Exports : public MainWindow {
protected:
    Exports() {
        MakeProject();
        // The folder must exist before the project is saved into it, and saving gives the project
        // the place that the tests expect.
        std::filesystem::create_directory(projectFolder);
        EXPECT_TRUE(ProjectAt("P").SaveToFile(File("p.prj")));
        views.ShowView(At("P/a"), true);
        EXPECT_TRUE(ShowAndActivate(*FrameOf("P/a")));
    }

    std::string File(const std::string& name) { return projectFolder + "/" + name; }
    /// Empty when the user keeps the file.
    std::string PathFor(const std::string& typedName) {
        wxDialog dialog(FrameOf("P/a"), wxID_ANY, "Export");
        return ktAskExportPath(dialog, typedName).value_or("").Str();
    }

    // The accent, the blank and the dot in the name would show up any careless handling of paths.
    const std::string projectFolder = folder.File("é 1.2");
};

TEST_F(Exports, ATypedNameWithoutAFolderLiesBesideTheProjectAndReplacesNoFileUnasked) {
    for (const std::string name : {"out", "a \"b\", c.v1.2", "sub/λ.txt"})
        EXPECT_EQ(PathFor(" " + name + " "), File(name));
    EXPECT_EQ(PathFor(folder.File("out")), folder.File("out"));

    // A link counts as an existing file too, so it is not replaced without a question.
    std::filesystem::create_symlink(File("p.prj"), File("link"));
    for (const std::string name : {"p.prj", "link"}) {
        user.Presses(wxID_NO, "\"" + name + "\" already exists");
        EXPECT_EQ(PathFor(name), "");
        user.Presses(wxID_YES, name);
        EXPECT_EQ(PathFor(name), File(name));
    }
}

TEST_F(Exports, ASaveDialogOpensBesideTheProject) {
    wxFrame chartOfMainWindow(frame, wxID_ANY, "");
    // The plain frame belongs to no sheet, so the project is found through the selection in the
    // tree.
    Select("P/b");
    for (wxWindow* window : {static_cast<wxWindow*>(FrameOf("P/a")), static_cast<wxWindow*>(&chartOfMainWindow)}) {
        user.Answers([&](wxDialog& dialog) {
            EXPECT_EQ(FromWx(dynamic_cast<wxFileDialog&>(dialog).GetDirectory()), projectFolder);
            return wxID_CANCEL;
        });
        // Cancelling must give no path.
        EXPECT_FALSE(ktAskSaveFile(window, {}));
    }
}

}  // namespace
