#include "shell/shell.h"

#include "ui/scripting/ktcommandobject.h"

wxIMPLEMENT_APP_NO_MAIN(VqApp);

std::string Shell::Run(const std::string& statement) {
    return ktAppBase::getCommandObj()->ExecuteFromRemote(statement.c_str());
}
