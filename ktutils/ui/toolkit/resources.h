#pragma once

// The files of the folder "resources", compiled into the library, the program or a plug-in. See resources/README.md.

#include <optional>
#include <span>
#include <string>
#include <string_view>

enum class ktResourceKind { kLayout, kPicture };

struct ktResourceFile {
    ktResourceKind kind;
    std::string_view name;  ///< the file's name without folder and extension
    std::string_view text;
};

/// All resources of one binary.
struct ktResourceModule {
    std::span<const ktResourceFile> files;
};

/// Says whose resources are meant. Null is the program, never the core library.
using ktModuleHandle = const ktResourceModule*;

extern const ktModuleHandle ktCoreDLLInstanceHandle;

/// Makes `module` what a null handle stands for. The program's resources do this themselves as they are loaded.
void ktSetProgramModule(ktModuleHandle module);

std::span<const ktResourceFile> ktGetResourceFiles(ktModuleHandle module);

/// Names are matched without regard to case. Null when the module has no such file.
const ktResourceFile* ktFindResource(ktResourceKind kind, std::string_view name, ktModuleHandle module);

/// The resource type of a chapter, that is, of one file of layouts.
inline constexpr char ktLayoutResourceType[] = "WXRDATA";

/// A copy of a chapter's text (type ktLayoutResourceType) or of a picture's (type "SVG").
std::optional<std::string> ktLoadUserResource(std::string_view name, std::string_view type, ktModuleHandle module);
