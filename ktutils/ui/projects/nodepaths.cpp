// The names and paths of nodes.

#include <algorithm>
#include <span>
#include <vector>

#include "ui/projects/ktproject.h"
#include "ui/projects/ktprojman.h"

namespace {

/// From below `top` down to the node.
std::vector<std::string_view> NamesBetween(const ktProjectNode* top, const ktProjectNode* node) {
    std::vector<std::string_view> names;
    for (; node && node != top; node = node->getParent()) names.push_back(node->getName().View());
    std::ranges::reverse(names);
    return names;
}

std::vector<std::string_view> NamesDownTo(const ktProjectNode* node) {
    return NamesBetween(ktProjectManager::getProjectManager(), node);
}

/// Whose file holds the node. Not always below the project manager: the libraries that circuits use lie elsewhere.
const ktProjectNode* TopmostProject(const ktProjectNode* node) {
    const ktProjectNode* project = nullptr;
    for (; node && node != ktProjectManager::getProjectManager(); node = node->getParent())
        if (dynamic_cast<const ktProject*>(node)) project = node;
    return project;
}

KTString Joined(std::span<const std::string_view> names) {
    KTString path = "";
    for (const std::string_view& name : names) {
        if (&name != names.data()) path += '/';
        path += name;
    }
    return path;
}

}  // namespace

bool ktIsNodeNameValid(TextView name) {
    return !name.empty() && name.find_first_of("<>|?:,;\"\\/\n=") == name.npos;
}

KTString getAbsolutePathName(const ktProjectNode* node) {
    const auto names = NamesDownTo(node);
    return names.empty() ? "" : "/" + Joined(names);
}

KTString getRelativePathName(const ktProjectNode* node, const ktProjectNode* base) {
    const auto target = NamesDownTo(node);
    const auto start = NamesDownTo(base);
    if (target.empty()) return "";

    // A path must end in a name, so the node itself never counts as a part of the common way.
    const auto [down, up] = std::mismatch(target.begin(), target.end() - 1, start.begin(), start.end());
    return KT_Replicate("../", static_cast<int>(start.end() - up)) + Joined({down, target.end()});
}

KTString getSFHandlerName(const ktProjectNode* node) {
    return Joined(NamesBetween(TopmostProject(node), node));
}
