#include "ui/toolkit/resources.h"

#include <strings.h>

#include <algorithm>

namespace {

constinit ktModuleHandle programModule = nullptr;

bool SameName(std::string_view a, std::string_view b) {
    return a.size() == b.size() && strncasecmp(a.data(), b.data(), a.size()) == 0;
}

}  // namespace

void ktSetProgramModule(ktModuleHandle module) {
    programModule = module;
}

std::span<const ktResourceFile> ktGetResourceFiles(ktModuleHandle module) {
    if (!module) module = programModule;
    return module ? module->files : std::span<const ktResourceFile>();
}

const ktResourceFile* ktFindResource(ktResourceKind kind, std::string_view name, ktModuleHandle module) {
    const auto files = ktGetResourceFiles(module);
    const auto found = std::ranges::find_if(
        files, [&](const ktResourceFile& file) { return file.kind == kind && SameName(file.name, name); });
    return found == files.end() ? nullptr : &*found;
}

std::optional<std::string> ktLoadUserResource(std::string_view name, std::string_view type, ktModuleHandle module) {
    const ktResourceFile* file = nullptr;
    if (SameName(type, ktLayoutResourceType)) file = ktFindResource(ktResourceKind::kLayout, name, module);
    if (SameName(type, "SVG")) file = ktFindResource(ktResourceKind::kPicture, name, module);
    if (!file) return std::nullopt;
    return std::string(file->text);
}
