#include "ui/toolkit/resources.h"

#include <algorithm>

#include "common/text/ktstring.h"

namespace {

constinit ktModuleHandle programModule = nullptr;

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
        files, [&](const ktResourceFile& file) { return file.kind == kind && EqualsIgnoringCase(file.name, name); });
    return found == files.end() ? nullptr : &*found;
}

std::optional<std::string> ktLoadUserResource(std::string_view name, std::string_view type, ktModuleHandle module) {
    const ktResourceFile* file = nullptr;
    if (EqualsIgnoringCase(type, ktLayoutResourceType)) file = ktFindResource(ktResourceKind::kLayout, name, module);
    if (EqualsIgnoringCase(type, "SVG")) file = ktFindResource(ktResourceKind::kPicture, name, module);
    if (!file) return std::nullopt;
    return std::string(file->text);
}
