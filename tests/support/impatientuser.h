#pragma once

#include "common/process/ktrun.h"

/// A user who presses Stop at the first sign of life.
class ImpatientUser final : public RunDisplay {
public:
    ImpatientUser() { Install(this); }
    ~ImpatientUser() { Install(nullptr); }

    void OnRunStarted() override {}
    void OnRunEnded(bool) override {}
    void OnRunTick() override { error.code = kErrorUserAbort; }
    void OnRunProgress(int) override {}
};
