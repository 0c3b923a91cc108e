#include "wx/wglib/profiles/modecommandscope.h"

#include "common/commands/ktcommandargs.h"
#include "wx/wglib/guides/wguide.h"
#include "wx/wglib/modes/wgevlist.h"

wgModeCommandScope::wgModeCommandScope(const KTCommandArgList& call, wgEval* mode)
    : mode_(mode),
      guide_(call.data ? static_cast<wgEVlist*>(call.data)->guide : nullptr),
      lock_(guide_ ? guide_->getOwnerNode() : nullptr),
      engines_(guide_) {
    if (!guide_ || !mode_)
        error.set("cannot evaluate this profile");
    else if (guide_->CheckFormulas())
        mode_->profile.engineCache = &engines_;
}

wgModeCommandScope::~wgModeCommandScope() {
    if (mode_) mode_->profile.UseEngine(nullptr);
}
