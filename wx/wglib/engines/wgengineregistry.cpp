#include "wx/wglib/engines/wgengineregistry.h"

#include <algorithm>

#include "common/errors/kterror.h"
#include "wx/wglib/guides/wguide.h"

wgCalcEngineRegistry wgCalcEngines;

namespace {

struct Suffix {
    std::string_view text;
    int variant;
};
constexpr Suffix kSuffixes[] = {
    {"TEM", solverid::kTEM}, {"TE", solverid::kTE}, {"TM", solverid::kTM}, {"VEC", solverid::kVectorial}};

Suffix SuffixOf(std::string_view name) {
    const auto found = std::ranges::find_if(kSuffixes, [&](const Suffix& s) { return name.ends_with(s.text); });
    return found == std::end(kSuffixes) ? Suffix{"", 0} : *found;
}

}  // namespace

bool wgCalcEngineInfo::AcceptsGuide(const WGuide* guide) const {
    return guide && std::ranges::find(guideKinds, guide->GetKind()) != guideKinds.end();
}

bool wgCalcEngineInfo::AcceptsCurvature(const wgSolverParms& parms) const {
    if (solvesBends || parms.hCurv.GetValue() == 0) return true;
    error.set("%s cannot solve bent waveguides: the curvature must be 0\n", longName);
    return false;
}

void wgCalcEngineRegistry::SetParmsEditor(int id, decltype(wgCalcEngineInfo::EditParms) editor) {
    const auto found = std::ranges::find(engines_, id, &wgCalcEngineInfo::id);
    if (found != engines_.end()) found->EditParms = editor;
}

const wgCalcEngineInfo& wgCalcEngineRegistry::GetInfo(int id) const {
    const auto found = std::ranges::find(engines_, solverid::EngineKey(id), &wgCalcEngineInfo::id);
    return found == engines_.end() ? nullEngine_ : *found;
}

const wgCalcEngineInfo& wgCalcEngineRegistry::GetInfoByClass(const ktClassInfo* classInfo) const {
    const auto found = std::ranges::find(engines_, classInfo, &wgCalcEngineInfo::classInfo);
    return found == engines_.end() ? nullEngine_ : *found;
}

const wgCalcEngineInfo& wgCalcEngineRegistry::FindByName(TextView name) const {
    name.remove_suffix(SuffixOf(name).text.size());
    const auto found = std::ranges::find_if(
        engines_, [&](const wgCalcEngineInfo& e) { return EqualsIgnoringCase(e.shortName, name); });
    return found == engines_.end() ? nullEngine_ : *found;
}

std::vector<const wgCalcEngineInfo*> wgCalcEngineRegistry::ListEngines(bool shortListOnly) const {
    std::vector<const wgCalcEngineInfo*> listed;
    for (const wgCalcEngineInfo& info : engines_)
        if (info.inShortList || !shortListOnly) listed.push_back(&info);
    return listed;
}

KTString wgCalcEngineRegistry::GetName(int id) const {
    const wgCalcEngineInfo& info = GetInfo(id);
    const auto suffix = std::ranges::find(kSuffixes, solverid::Variant(id), &Suffix::variant);
    if (&info == &nullEngine_ || suffix == std::end(kSuffixes)) return info.shortName;
    return KTString(info.shortName) + suffix->text;
}

int wgCalcEngineRegistry::GetId(TextView name) const {
    if (&FindByName(name) == &nullEngine_) {
        const auto alias = std::ranges::find_if(aliases_, [&](const auto& pair) { return pair.first == name; });
        if (alias != aliases_.end()) name = alias->second;
    }
    const wgCalcEngineInfo& info = FindByName(name);
    return &info == &nullEngine_ ? solverid::kNull : info.id | SuffixOf(name).variant;
}
