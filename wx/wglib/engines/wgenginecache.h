#pragma once

#include <map>
#include <memory>

class WGuide;
class wgCalcEngine;

/// Builds each engine for a guide once, and owns it.
class wgEngineCache {
public:
    /// The guide must outlive the cache.
    explicit wgEngineCache(WGuide* guide = nullptr);
    ~wgEngineCache();

    void SetGuide(WGuide* guide);
    WGuide* GetGuide() const { return guide_; }
    /// Also forgets the guide.
    void Clear();

    /// Never null: a solver that is missing or refuses the guide sets `error` and gives the null engine.
    wgCalcEngine* GetEngine(int solverId);

private:
    wgCalcEngine* GetNullEngine();

    WGuide* guide_;
    std::map<int, std::unique_ptr<wgCalcEngine>> engines_;
};
