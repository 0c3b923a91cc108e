#include "ui/toolkit/savedialog.h"

#include <wx/filedlg.h>
#include <wx/filename.h>
#include <wx/msgdlg.h>

namespace {

ktFolderFinder findFolder = nullptr;

/// "cht" for the filter "Charts|*.cht;*.old"; empty when its first pattern allows any extension.
wxString ExtensionOfFilter(const wxString& wildcard, int filterIndex) {
    wxArrayString descriptions;
    wxArrayString patterns;
    const int count = wxParseCommonDialogsFilter(wildcard, descriptions, patterns);
    wxString extension;
    if (filterIndex < 0 || filterIndex >= count || !patterns[filterIndex].BeforeFirst(';').StartsWith("*.", &extension))
        return {};
    return wxIsWild(extension) ? wxString() : extension;
}

bool IsNamedByAnyFilter(const wxString& wildcard, const wxString& extension) {
    return (wildcard + ";").Lower().Contains("*." + extension.Lower() + ";") ||
           wildcard.Lower().Contains("*." + extension.Lower() + "|");
}

wxString WithExtension(const ktSaveFileAnswer& answer, const ktSaveFileRequest& request) {
    const wxString typed = wxFileName(answer.path).GetExt();
    wxString extension = ExtensionOfFilter(request.wildcard, answer.filterIndex);
    // What follows the dot in "ring v1.2" is a part of the name, unless the chosen filter allows any file.
    if (!typed.empty() && (extension.empty() || IsNamedByAnyFilter(request.wildcard, typed))) return answer.path;

    if (extension.empty()) extension = request.extension;
    if (extension.empty()) return answer.path;
    return answer.path + (answer.path.EndsWith(".") ? "" : ".") + extension;
}

}  // namespace

std::optional<ktSaveFileAnswer> ktAskSaveFile(wxWindow* parent, const ktSaveFileRequest& request) {
    ktSaveFileRequest next = request;
    if (next.folder.empty() && findFolder) next.folder = findFolder(parent);
    for (;;) {
        wxFileDialog dialog(parent, next.title, next.folder, next.name, next.wildcard, wxFD_SAVE);
        dialog.SetFilterIndex(next.filterIndex);
        if (dialog.ShowModal() != wxID_OK) return std::nullopt;

        ktSaveFileAnswer answer{dialog.GetPath(), dialog.GetFilterIndex()};
        answer.path = WithExtension(answer, request);
        const wxFileName file(answer.path);
        if (!request.askBeforeOverwriting || !file.Exists()) return answer;
        const wxString remark = request.remarkOnFile ? request.remarkOnFile(answer.path) : wxString();
        if (ktMayReplaceFile(parent, request.title, file, remark)) return answer;

        next.folder = file.GetPath();
        next.name = file.GetFullName();
        next.filterIndex = answer.filterIndex;
    }
}

bool ktMayReplaceFile(wxWindow* parent, const wxString& title, const wxFileName& file, const wxString& remark) {
    const wxString question = "A file named \"" + file.GetFullName() + "\" already exists. " +
                              (remark.empty() ? remark : remark + " ") + "Do you want to replace it?";
    return wxMessageBox(question, title, wxYES_NO | wxNO_DEFAULT | wxICON_WARNING, parent) == wxYES;
}

void ktSetFolderFinder(ktFolderFinder find) {
    findFolder = find;
}
