#include "wx/wglib/engines/wgenginecache.h"

#include "common/errors/kterror.h"
#include "wx/wglib/engines/wgcalcengine.h"
#include "wx/wglib/engines/wgengineregistry.h"

wgEngineCache::wgEngineCache(WGuide* guide) : guide_(guide) {}

wgEngineCache::~wgEngineCache() = default;

void wgEngineCache::SetGuide(WGuide* guide) {
    engines_.clear();
    guide_ = guide;
}

void wgEngineCache::Clear() {
    SetGuide(nullptr);
}

wgCalcEngine* wgEngineCache::GetEngine(int solverId) {
    const wgCalcEngineInfo& info = wgCalcEngines.GetInfo(solverId);
    if (!info.available) {
        error.set("%s solver not available\n", info.longName);
        return GetNullEngine();
    }
    if (!info.AcceptsGuide(guide_)) {
        error.set("solver incompatible with waveguide type\n");
        return GetNullEngine();
    }
    std::unique_ptr<wgCalcEngine>& engine = engines_[solverid::EngineKey(solverId)];
    if (!engine && info.factory) engine = info.factory(guide_);
    return engine ? engine.get() : GetNullEngine();
}

wgCalcEngine* wgEngineCache::GetNullEngine() {
    std::unique_ptr<wgCalcEngine>& engine = engines_[solverid::kNull];
    if (!engine) engine = std::make_unique<wgCalcEngine>(guide_);
    return engine.get();
}
