#pragma once

// Library versions and plug-ins. A version tag has the form name(major.minor).
//
// A plug-in is a shared library beside the program whose name carries the core library's major version, such as
// tools(31_0).plugin, and which defines ktInitPlugin.

#include "common/containers/list.h"
#include "common/text/ktstring.h"

inline constexpr char ktCoreVersionTag[] = "ktcore(31.2)";
inline constexpr char ktToolkitVersionTag[] = "wxwindows(3.2)";

/// Null when the library serves a caller that was built against the tag, or when the tag names another library.
/// Else the reason, which is valid until the next check fails.
using ktVersionCheck = const char* (*)(const char* requiredTag);

/// Checks the toolkit as well.
const char* CheckKtcoreDll(const char* requiredTag);
const char* CheckWxwindowsDll(const char* requiredTag);

struct ktDLLInfo {
    ktVersionCheck check = nullptr;
    const char* tag = nullptr;
};

/// What a plug-in says of itself.
struct PluginInfo {
    KTString name;
    KTString details;  ///< for the plug-in's own use
};

/// The entry of a plug-in. `tags` are those of the program's libraries, ended by a null. A plug-in refuses to start by
/// setting `errorText`.
extern "C" void ktInitPlugin(PluginInfo& info, const char** tags, const char*& errorText, void* applicationData);

/// Starts the plug-ins of a folder and appends those that agreed to `loaded`. When one refuses, `error` has the code
/// kErrorPlugin afterwards. False when the folder cannot be read.
bool ktLoadPlugins(const KTString& folder, const List<ktDLLInfo>& libraries, void* applicationData,
                   List<PluginInfo>& loaded);
