#include "editor/history/trial.h"

#include <utility>
#include <vector>

#include "common/errors/kterror.h"
#include "common/parameters/ktnamespace.h"
#include "editor/document/ktdevice.h"
#include "editor/history/replay.h"
#include "editor/objects/ktcopymap.h"
#include "editor/objects/ktdeviceowner.h"
#include "ui/projects/ktprojnode.h"

namespace {

/// While it lives, statements are tried. What they print is kept back, since they say it again when they run.
class Trial {
public:
    Trial() : outer_(std::exchange(innermost, this)), hook_(SetPrintHook(KeepBack)) {}
    ~Trial() {
        SetPrintHook(hook_);
        innermost = outer_;
    }
    Trial(const Trial&) = delete;
    Trial& operator=(const Trial&) = delete;

    static bool IsGoingOn() { return innermost != nullptr; }
    void PrintLines() const {
        for (const auto& [channel, line] : lines_)
            if (hook_) hook_(channel, line);
    }

private:
    static void KeepBack(int channel, const char* line) { innermost->lines_.emplace_back(channel, line); }

    static constinit inline Trial* innermost = nullptr;

    std::vector<std::pair<int, KTString>> lines_;
    Trial* outer_;
    PrintHook hook_;
};

}  // namespace

bool ktWouldRun(const ktAppObject& object, const KTString& statements) {
    auto* owner = dynamic_cast<ktDeviceOwner*>(object.GetProjectNode());
    ktDevice* document = owner ? owner->GetDevice() : nullptr;
    auto replayable = document ? ktGetReplayableStatements(statements, owner->GetDevicePath(document)) : std::nullopt;
    if (!replayable) return true;

    const Trial trial;
    ktNameSpace* scope = document->GetNameSpace();
    const ktVariablesSnapshot variables = scope ? std::make_shared<ktNameSpaceSnapshot>(scope) : nullptr;
    ktReplay replay(*owner, variables, variables);
    ktCopyMap map;
    const std::unique_ptr<ktDevice> copy = ktCopyOf(*document, map);
    copy->ListenToNameSpace(false);
    const bool runs = replay.Run(
        {.statements = std::move(*replayable), .variables = variables, .nextIdentity = ktIdentity::Get()}, *copy);
    if (!runs) trial.PrintLines();
    return runs;
}

bool ktIsTrialGoingOn() {
    return Trial::IsGoingOn();
}
