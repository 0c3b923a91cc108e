#include "ui/application/plugins.h"

#include <dlfcn.h>
#include <wx/utils.h>
#include <wx/versioninfo.h>

#include <algorithm>
#include <filesystem>
#include <vector>

#include "common/errors/kterror.h"
#include "common/text/numbertext.h"

namespace {

namespace fs = std::filesystem;

struct Version {
    explicit Version(const char* tag) { ktScan(tag, "%63[^(]( %63[^. ] . %d )", name, major, &minor); }

    char name[64] = {};
    char major[64] = {};
    int minor = 0;
};

const char* CompareVersions(const char* ownTag, const char* requiredTag) {
    static KTString mismatch;
    const Version own(ownTag);
    const Version required(requiredTag);
    if (TextView(own.name) != required.name) return nullptr;

    if (TextView(own.major) != required.major)
        mismatch.sprintf("DLL \"%s\" loaded by this module has wrong major version %s. Required version is %s\n",
                         ownTag, own.major, required.major);
    else if (own.minor < required.minor)
        mismatch.sprintf("loaded DLL %s has wrong minor version %d. Required at least %d\n", ownTag, own.minor,
                         required.minor);
    else
        return nullptr;
    return mismatch;
}

bool IsPluginForThisLibrary(const fs::directory_entry& file) {
    std::error_code unreadable;
    if (file.path().extension() != ".plugin" || !file.is_regular_file(unreadable)) return false;
    char major[64] = {};
    int minor = 0;
    return ktScan(file.path().filename().c_str(), "%*[^0-9]%63[0-9a]_%d )", major, &minor) == 2 &&
           TextView(major) == Version(ktCoreVersionTag).major;
}

/// False when the plug-in refuses to start. Its library is never unloaded, since loading has registered its classes.
bool StartPlugin(const fs::path& file, std::vector<const char*> tags, void* applicationData, List<PluginInfo>& loaded) {
    void* library = dlopen(file.c_str(), RTLD_NOW);
    if (!library) return true;
    const auto entry = reinterpret_cast<decltype(&ktInitPlugin)>(dlsym(library, "ktInitPlugin"));
    if (!entry) {
        wlprintf("\"%s\" is not a plugin! Ignoring...\n", file.filename().c_str());
        return true;
    }

    PluginInfo info;
    const char* errorText = nullptr;
    entry(info, tags.data(), errorText, applicationData);
    if (errorText) {
        wlprintf("plugin \"%s\" load failed:\n  %s\n", info.name.Chars(), errorText);
        error.reset();
        return false;
    }
    lprintf("loaded plugin \"%s\"\n", info.name.Chars());
    loaded.append(std::move(info));
    return true;
}

}  // namespace

const char* CheckKtcoreDll(const char* requiredTag) {
    const char* mismatch = CompareVersions(ktCoreVersionTag, requiredTag);
    return mismatch ? mismatch : CheckWxwindowsDll(ktToolkitVersionTag);
}

const char* CheckWxwindowsDll(const char* requiredTag) {
    const wxVersionInfo toolkit = wxGetLibraryVersionInfo();
    return CompareVersions(ktFormat("wxwindows(%d.%d)", toolkit.GetMajor(), toolkit.GetMinor()), requiredTag);
}

bool ktLoadPlugins(const KTString& folder, const List<ktDLLInfo>& libraries, void* applicationData,
                   List<PluginInfo>& loaded) {
    std::error_code unreadable;
    std::vector<fs::path> files;
    for (const fs::directory_entry& file : fs::directory_iterator(folder.Str(), unreadable))
        if (IsPluginForThisLibrary(file)) files.push_back(file.path());
    if (unreadable) {
        wlprintf("plugin dir \"%s\" does not exist", folder.Chars());
        return false;
    }
    std::ranges::sort(files);

    std::vector<const char*> tags;
    for (const ktDLLInfo& library : libraries) tags.push_back(library.tag);
    tags.push_back(nullptr);

    bool allStarted = true;
    for (const fs::path& file : files) allStarted &= StartPlugin(file, tags, applicationData, loaded);
    if (!allStarted) {
        error.set("a plugin failed to load - see Warnings");
        error.code = kErrorPlugin;
    }
    return true;
}
