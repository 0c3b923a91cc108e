#pragma once

#include <memory>

#include "support/statementrunner.h"

/// The program without its windows, with one empty project.
class ScriptedProgram : public StatementRunner {
public:
    ScriptedProgram();
    ~ScriptedProgram() override;

private:
    class Application;

    Outcome Execute(const std::string& statements) override;

    std::unique_ptr<Application> application_;
};
