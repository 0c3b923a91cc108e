/*
 * Keeps one table of layout names for the whole program, in front of the toolkit's wxXmlResource.
 * Entering a text parses it, notes class and name of the root's children and hands the document to
 * the toolkit. The create functions look up the spelling in the table and load by that, since the
 * toolkit itself compares names exactly. The first access to the table also sets up the toolkit's
 * handlers, the picture provider and the standard button ids, so the toolkit must be ready by
 * then.
 */
#include "ui/toolkit/layouts.h"

#include <wx/artprov.h>
#include <wx/dialog.h>
#include <wx/log.h>
#include <wx/menu.h>
#include <wx/mstream.h>
#include <wx/panel.h>
#include <wx/xml/xml.h>
#include <wx/xrc/xmlres.h>

#include <filesystem>
#include <fstream>
#include <iterator>
#include <map>
#include <unordered_set>

#include "ui/toolkit/pictures.h"
#include "ui/toolkit/wxtext.h"

namespace {

/// Lets a layout name our pictures as stock pictures.
class NamedPictures : public wxArtProvider {
    wxBitmapBundle CreateBitmapBundle(const wxArtID& id, const wxArtClient&, const wxSize&) override {
        const std::string name = FromWx(id);
        // Looks under the default handle first and then in the core library, so the former wins
        // when both have the name. The empty bundle at the end tells the toolkit that this
        // provider has nothing.
        for (const ktModuleHandle module : {ktModuleHandle(), ktCoreDLLInstanceHandle})
            if (ktFindResource(ktResourceKind::kPicture, name, module)) return ktGetBitmapBundle(name, module);
        return {};
    }
};

class LayoutTable {
public:
    // Built at the first call rather than at program start, because the constructor already uses
    // the toolkit.
    static LayoutTable& Get() {
        static LayoutTable table;
        return table;
    }

    bool Enter(std::string_view xml) {
        // The whole text is the key, so a single changed character makes it a new one. A text that
        // failed is not remembered and is tried again.
        if (texts_.contains(std::string(xml))) return true;

        std::unique_ptr<wxXmlDocument> document = Parse(xml);
        if (!document) return false;
        for (const wxXmlNode* node = document->GetRoot()->GetChildren(); node; node = node->GetNext()) {
            const wxString name = node->GetAttribute("name");
            // When two layouts share a key, the spelling of the first one stays.
            spellings_.try_emplace(Key(node->GetAttribute("class"), name), name);
        }
        // The toolkit takes over the document here, so the names have to be read before this call.
        if (!wxXmlResource::Get()->LoadDocument(document.release())) return false;
        texts_.emplace(xml);
        return true;
    }

    /// The name as the layout spells it; null when there is no such layout.
    const wxString* Find(const wxString& className, std::string_view name) const {
        const auto found = spellings_.find(Key(className, ToWx(name)));
        // The pointer stays valid when more layouts are entered, as a std::map does not move its
        // elements and none is erased.
        return found == spellings_.end() ? nullptr : &found->second;
    }

private:
    LayoutTable() {
        wxXmlResource::Get()->InitAllHandlers();
        // The toolkit owns the provider from here on and asks it last, after those already there.
        wxArtProvider::PushBack(new NamedPictures);
        // These calls must not go through Get, which is still constructing this table.
        ktSetControlId("IDOK", wxID_OK);
        ktSetControlId("IDCANCEL", wxID_CANCEL);
        ktSetControlId("IDYES", wxID_YES);
        ktSetControlId("IDNO", wxID_NO);
    }

    // Only the name is lowered: class wxDialog with name About gives "wxDialog about". The class
    // keeps apart a dialog and a menu of the same name.
    static wxString Key(const wxString& className, const wxString& name) { return className + " " + name.Lower(); }

    static std::unique_ptr<wxXmlDocument> Parse(std::string_view xml) {
        // Silences the toolkit's log until the method returns; the null result is the only sign of
        // failure.
        const wxLogNull callerReportsFailure;
        wxMemoryInputStream stream(xml.data(), xml.size());
        auto document = std::make_unique<wxXmlDocument>();
        // The root may be read only after a successful Load, hence the order of the two tests.
        if (!document->Load(stream) || document->GetRoot()->GetName() != "resource") return nullptr;
        return document;
    }

    std::unordered_set<std::string> texts_;
    std::map<wxString, wxString> spellings_;  // by Key
};

}  // namespace

// Stops at the first chapter that fails. Those before it stay entered, and a later call passes
// over them, as Enter returns true for known texts.
bool ktLoadLayouts(ktModuleHandle module, std::string* failedChapter) {
    for (const ktResourceFile& file : ktGetResourceFiles(module)) {
        if (file.kind != ktResourceKind::kLayout || ktResourceParseData(file.text)) continue;
        if (failedChapter) *failedChapter = file.name;
        return false;
    }
    return true;
}

bool ktResourceParseData(std::string_view xml) {
    return LayoutTable::Get().Enter(xml);
}

bool ktResourceParseFile(std::string_view fileName) {
    const std::filesystem::path path(fileName);
    std::error_code ignored;
    // The overload with an error code returns false for a missing path instead of throwing.
    if (!is_regular_file(path, ignored)) return false;
    std::ifstream file(path);
    return ktResourceParseData(std::string(std::istreambuf_iterator<char>(file), {}));
}

void ktSetControlId(std::string_view controlName, int id) {
    // GetXRCID uses the given id only for a name it does not know yet; otherwise it returns the
    // earlier id, which the assertion reports. Without assertions the variable is unused.
    [[maybe_unused]] const int given = wxXmlResource::GetXRCID(ToWx(controlName), id);
    wxASSERT_MSG(given == id, ToWx(controlName) + " already has another id");
}

bool ktCreateFromLayout(wxDialog& dialog, wxWindow* parent, std::string_view name) {
    const wxString* layout = LayoutTable::Get().Find("wxDialog", name);
    return layout && wxXmlResource::Get()->LoadDialog(&dialog, parent, *layout);
}

bool ktCreateFromLayout(wxPanel& panel, wxWindow* parent, std::string_view name) {
    const wxString* layout = LayoutTable::Get().Find("wxPanel", name);
    return layout && wxXmlResource::Get()->LoadPanel(&panel, parent, *layout);
}

// The caller owns the result and has to release it when handing it to a frame, which deletes its
// own menu bar.
std::unique_ptr<wxMenuBar> ktCreateMenuBar(std::string_view name) {
    const wxString* layout = LayoutTable::Get().Find("wxMenuBar", name);
    return std::unique_ptr<wxMenuBar>(layout ? wxXmlResource::Get()->LoadMenuBar(*layout) : nullptr);
}

std::unique_ptr<wxMenu> ktCreateMenu(std::string_view name) {
    const wxString* layout = LayoutTable::Get().Find("wxMenu", name);
    return std::unique_ptr<wxMenu>(layout ? wxXmlResource::Get()->LoadMenu(*layout) : nullptr);
}
