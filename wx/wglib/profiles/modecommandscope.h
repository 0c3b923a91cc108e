#pragma once

#include "common/process/ktrun.h"
#include "ui/projects/ktprojnode.h"
#include "wx/wglib/engines/wgenginecache.h"

class KTCommandArgList;
class wgEval;

/// Held by a command that computes something of a mode in a list. It locks the project and lends the mode's profile the
/// engines of the list's guide.
class wgModeCommandScope {
public:
    /// The call's data word is the list. Without one, or without a mode, it sets `error`.
    wgModeCommandScope(const KTCommandArgList& call, wgEval* mode);
    ~wgModeCommandScope();

    /// False while an error is pending.
    explicit operator bool() const { return !error; }

private:
    wgEval* mode_;
    WGuide* guide_;
    ktProjNodeLock lock_;
    RunSignal run_;
    wgEngineCache engines_;
};
