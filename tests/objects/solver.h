#pragma once

#include <vector>

#include "common/errors/kterror.h"
#include "common/objects/ktchecksum.h"

/// Its result is its input plus the results of its children.
class Solver : public Updatable {
public:
    using KTObject::stateVersion;

    Solver() {
        stateVersion = 1;
        updateCallback = [](KTMessage& message, Updatable* self) {
            static_cast<Solver*>(self)->outcome = message.code;
        };
    }

    double input = 1;
    std::vector<Solver*> children;
    bool failsToEvaluate = false;
    bool failsToSave = false;

    double result = 0;
    int outcome = 0;
    int loadedVersion = 0;

protected:
    void OnDeclareChildren() override {
        if (CheckSum* inputs = getEvtCsum()) inputs->Append(input);
        for (Solver* child : children) DeclareChild(*child);
    }
    void OnEvaluate() override {
        if (failsToEvaluate) error.set("diverged");
        result = input;
        for (const Solver* child : children) result += child->result;
    }
    void OnSaveState(FILE* file) override {
        std::fwrite(&result, sizeof result, 1, file);
        if (failsToSave) error.set("not saved");
    }
    /// Careless, as it does not look at what fread says.
    bool OnLoadState(FILE* file, int version) override {
        loadedVersion = version;
        [[maybe_unused]] const std::size_t count = std::fread(&result, sizeof result, 1, file);
        return true;
    }
};
