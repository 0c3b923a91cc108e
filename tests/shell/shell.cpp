#include "shell/shell.h"

#include "ui/scripting/ktcommandobject.h"

std::string Shell::Run(const std::string& statement) {
    return ktAppBase::getCommandObj()->ExecuteFromRemote(statement.c_str());
}
