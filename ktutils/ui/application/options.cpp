// The application's options in the settings file, and its recent files.

#include <wx/confbase.h>
#include <wx/control.h>
#include <wx/menu.h>

#include <algorithm>
#include <climits>
#include <optional>

#include "common/errors/kterror.h"
#include "common/files/ktfiles.h"
#include "common/geometry/calcdiagnostics.h"
#include "ui/application/ktapp.h"
#include "ui/nodes/ktscriptman.h"
#include "ui/projects/ktprojman.h"
#include "ui/scripting/ktcommandobject.h"
#include "ui/toolkit/packedcolour.h"
#include "ui/toolkit/wxtext.h"

namespace {

constexpr char kCommandLineGroup[] = "commandline";
constexpr char kRecentFilesGroup[] = "recentfiles";
constexpr char kScriptManagerGroup[] = "scriptman";

struct Range {
    int lowest = INT_MIN;
    int highest = INT_MAX;
};
constexpr Range kPositions{-100000, 1000000};
constexpr Range kSizes{1, 10000};
constexpr Range kFlags{0, 1};
constexpr Range kColours{0, 0xffffff};
constexpr Range kPointSizes{1, 1000};

/// A group of the settings, which is the current one while this lives. Transfer reads or writes by its direction, so
/// that one list of names serves both.
class Group {
public:
    enum Direction { kRead, kWrite };

    Group(wxConfigBase& config, const char* name, Direction direction)
        : config_(config), outerPath_(config.GetPath()), direction_(direction) {
        config.SetPath(ToWx(name));
    }
    ~Group() { config_.SetPath(outerPath_); }
    Group(const Group&) = delete;
    Group& operator=(const Group&) = delete;

    std::optional<int> Number(const char* key, Range range = {}) const {
        long value = 0;
        if (!config_.Read(key, &value) || value < range.lowest || value > range.highest) return std::nullopt;
        return static_cast<int>(value);
    }

    std::optional<KTString> Text(const wxString& key) const {
        wxString value;
        if (!config_.Read(key, &value)) return std::nullopt;
        return FromWx(value);
    }

    void Write(const char* key, int value) { config_.Write(key, value); }
    void Write(const wxString& key, const KTString& text) { config_.Write(key, ToWx(text)); }

    template <std::integral T>
    void Transfer(const char* key, T& option, Range range = {}) {
        if (direction_ == kWrite)
            Write(key, static_cast<int>(option));
        else
            option = static_cast<T>(Number(key, range).value_or(option));
    }

    void Transfer(const char* key, KTString& text) {
        if (direction_ == kWrite)
            Write(key, text);
        else
            text = Text(key).value_or(text);
    }

private:
    wxConfigBase& config_;
    wxString outerPath_;
    Direction direction_;
};

void TransferLayout(Group& group, ktWindowLayout& layout) {
    group.Transfer("mainX", layout.mainX, kPositions);
    group.Transfer("mainY", layout.mainY, kPositions);
    group.Transfer("mainWidth", layout.mainWidth, kSizes);
    group.Transfer("mainHeight", layout.mainHeight, kSizes);
    group.Transfer("projectWindowWidth", layout.projectWindow.width, kSizes);
    group.Transfer("projectWindowHeight", layout.projectWindow.height, kSizes);
    group.Transfer("projectWindowAlign", layout.projectWindow.align, kSizes);
    group.Transfer("cmdlineWindowWidth", layout.cmdlineWindow.width, kSizes);
    group.Transfer("cmdlineWindowHeight", layout.cmdlineWindow.height, kSizes);
    group.Transfer("cmdlineWindowAlign", layout.cmdlineWindow.align, kSizes);
    group.Transfer("cmdlineWindowShown", layout.cmdlineWindow.shown, kFlags);
    group.Transfer("projectWindowShown", layout.projectWindow.shown, kFlags);
}

void TransferCommandOptions(Group& group, ktCommandOptions& options) {
    group.Transfer("commandLogFile", options.commandLogFile);
    group.Transfer("outputLogFile", options.outputLogFile);
    group.Transfer("stopOnError", options.stopOnError);
    group.Transfer("pauseOnError", options.pauseOnError);
    group.Transfer("stepByStep", options.stepByStep);
    group.Transfer("enableRecord", options.enableRecord);
}

/// All of the style or nothing.
void ReadStyle(const Group& group, ktCommandWindowStyle& style) {
    const auto background = group.Number("bgColour", kColours);
    const auto foreground = group.Number("fgColour", kColours);
    const auto pointSize = group.Number("pointSize", kPointSizes);
    const auto fontStyle = group.Number("fontStyle");
    const auto weight = group.Number("fontWeight", {1, wxFONTWEIGHT_MAX});
    const auto underlined = group.Number("underlined");
    if (!(background && foreground && pointSize && fontStyle && weight && underlined)) return;

    wxFontInfo font(*pointSize);
    font.FaceName(ToWx(group.Text("faceName").value_or(""))).Weight(*weight).Underlined(*underlined != 0);
    if (*fontStyle == wxFONTSTYLE_ITALIC) font.Italic();
    if (*fontStyle == wxFONTSTYLE_SLANT) font.Slant();
    style = {font, int_to_colour(*foreground), int_to_colour(*background)};
}

void WriteStyle(Group& group, const ktCommandWindowStyle& style) {
    group.Write("bgColour", colour_to_int(style.backgroundColour));
    group.Write("fgColour", colour_to_int(style.textColour));
    group.Write("pointSize", style.font.GetPointSize());
    group.Write("fontStyle", style.font.GetStyle());
    group.Write("fontWeight", style.font.GetNumericWeight());
    group.Write("underlined", style.font.GetUnderlined());
    group.Write("faceName", KTString(FromWx(style.font.GetFaceName())));
}

/// From 1; 0 when the list lacks the path.
int PositionOf(const KTString& path, const List<KTString>& paths) {
    const auto found = std::find(paths.begin(), paths.end(), path);
    return found == paths.end() ? 0 : static_cast<int>(found - paths.begin()) + 1;
}

void ReadRecentFiles(wxConfigBase& config, List<KTString>& paths) {
    const Group group(config, kRecentFilesGroup, Group::kRead);
    for (int n = 1; n <= ktApp::kMaxRecentFiles && paths.size() < ktApp::kMaxRecentFiles; ++n) {
        const std::optional<KTString> path = group.Text(wxString() << n);
        if (!path) return;
        if (PositionOf(*path, paths) == 0) paths.append(*path);
    }
}

void WriteRecentFiles(wxConfigBase& config, const List<KTString>& paths) {
    config.DeleteGroup(kRecentFilesGroup);
    Group group(config, kRecentFilesGroup, Group::kWrite);
    for (int n = 1; n <= paths.size(); ++n) group.Write(wxString() << n, paths[n]);
}

void RemoveRecentFilesEntries(wxMenu& menu) {
    std::size_t position = 0;
    if (menu.FindChildItem(kIdFirstRecentProject, &position) && position > 0)
        if (wxMenuItem* before = menu.FindItemByPosition(position - 1); before->IsSeparator()) menu.Destroy(before);
    for (int id = kIdFirstRecentProject; id <= kIdLastRecentProject; ++id)
        if (wxMenuItem* item = menu.FindChildItem(id)) menu.Destroy(item);
}

}  // namespace

bool ktApp::ReadOptions(wxConfigBase& config, const char* groupName) {
    Group group(config, groupName, Group::kRead);
    TransferLayout(group, windowLayout);
    windowLayout.mainX = std::max(windowLayout.mainX, 0);
    windowLayout.mainY = std::max(windowLayout.mainY, 0);
    group.Transfer("SoundsEnabled", soundEnabled_);
    if (const auto priority = group.Number("cpuPriority", {kLowestCPUPriority, kHighestCPUPriority}))
        setCPUPriority(*priority);

    startupDir = group.Text("startupDir").value_or("");
    sSetCWD(startupDir.Empty() ? group.Text("currentDir").value_or("") : startupDir);
    group.Transfer("diagnosticlevel", calcDiagnostics.level);

    {
        Group commandLine(config, kCommandLineGroup, Group::kRead);
        ReadStyle(commandLine, commandWindowStyle);
        TransferCommandOptions(commandLine, *getCommandObj());
    }
    ReadRecentFiles(config, recentFiles_);
    if (scriptManager_) scriptManager_->ReadOptions(config, kScriptManagerGroup);
    return true;
}

bool ktApp::WriteOptions(wxConfigBase& config, const char* groupName) {
    Group group(config, groupName, Group::kWrite);
    TransferLayout(group, windowLayout);
    group.Write("SoundsEnabled", soundEnabled_);
    group.Write("cpuPriority", getCPUPriority());
    group.Write("startupDir", startupDir);
    group.Write("currentDir", sGetCWD());
    group.Write("diagnosticlevel", calcDiagnostics.level);

    {
        Group commandLine(config, kCommandLineGroup, Group::kWrite);
        WriteStyle(commandLine, commandWindowStyle);
        TransferCommandOptions(commandLine, *getCommandObj());
    }
    if (!NoteOpenProjectsAsRecent()) return false;
    WriteRecentFiles(config, recentFiles_);
    if (scriptManager_) scriptManager_->WriteOptions(config, kScriptManagerGroup);
    return true;
}

bool ktApp::NoteOpenProjectsAsRecent() {
    if (!getProjectManager()) return true;
    for (const ktProjectNode* node : getProjectManager()->getNodes()) {
        const auto* project = dynamic_cast<const ktProject*>(node);
        if (!project) {
            CodeError("", __FILE__, __LINE__);
            return false;
        }
        if (ktFileExists(project->getFilename())) MoveToFrontOfRecentFiles(project->getFilename());
    }
    return true;
}

void ktApp::MoveToFrontOfRecentFiles(const KTString& path) {
    if (sFileNameOnly(path).Empty()) return;
    if (const int position = PositionOf(path, recentFiles_))
        recentFiles_.move(1, position);
    else
        recentFiles_.insert(1, path);
    if (recentFiles_.size() > kMaxRecentFiles) recentFiles_.erase(recentFiles_.size());
}

void ktApp::InsertOrReorderRecentList(const KTString& path) {
    MoveToFrontOfRecentFiles(path);
    UpdateRecentFilesEntries(menus_.file);
}

void ktApp::EraseFromRecentList(const KTString& path) {
    if (const int position = PositionOf(path, recentFiles_)) recentFiles_.erase(position);
    UpdateRecentFilesEntries(menus_.file);
}

void ktApp::UpdateRecentFilesEntries(wxMenu* menu) {
    if (!menu) return;
    RemoveRecentFilesEntries(*menu);
    if (!recentFiles_.empty()) menu->AppendSeparator();
    for (int n = 1; n <= recentFiles_.size(); ++n) {
        const wxString path = wxControl::EscapeMnemonics(ToWx(recentFiles_[n]));
        menu->Append(kIdFirstRecentProject + n - 1, wxString::Format("%s%d %s", n < 10 ? "&" : "", n, path));
    }
}
