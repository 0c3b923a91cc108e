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

constinit bool isGoingOn = false;

/// Keeps back what is printed while it lives: the statements say it again when they run.
class HeldBackLines {
public:
    HeldBackLines() : hook_(SetPrintHook([](int channel, const char* line) { lines_.emplace_back(channel, line); })) {
        lines_.clear();
    }
    ~HeldBackLines() { SetPrintHook(hook_); }
    HeldBackLines(const HeldBackLines&) = delete;
    HeldBackLines& operator=(const HeldBackLines&) = delete;

    void Print() const {
        for (const auto& [channel, line] : lines_)
            if (hook_) hook_(channel, line);
    }

private:
    static inline std::vector<std::pair<int, KTString>> lines_;
    PrintHook hook_;
};

}  // namespace

bool ktWouldRun(const ktAppObject& object, const KTString& statements) {
    auto* owner = dynamic_cast<ktDeviceOwner*>(object.GetProjectNode());
    ktDevice* document = owner ? owner->GetDevice() : nullptr;
    auto replayable = document ? ktGetReplayableStatements(statements, owner->GetDevicePath(document)) : std::nullopt;
    if (!replayable) return true;

    const HeldBackLines lines;
    ktNameSpace* scope = document->GetNameSpace();
    const ktVariablesSnapshot variables = scope ? std::make_shared<ktNameSpaceSnapshot>(scope) : nullptr;
    ktReplay replay(*owner, variables, variables);
    ktCopyMap map;
    const std::unique_ptr<ktDevice> copy = ktCopyOf(*document, map);
    copy->ListenToNameSpace(false);
    isGoingOn = true;
    const bool runs = replay.Run(
        {.statements = std::move(*replayable), .variables = variables, .nextIdentity = ktIdentity::Get()}, *copy);
    isGoingOn = false;
    if (!runs) lines.Print();
    return runs;
}

bool ktIsTrialGoingOn() {
    return isGoingOn;
}
