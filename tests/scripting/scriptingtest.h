#pragma once

#include <gmock/gmock.h>

#include "application/testapp.h"
#include "support/errors.h"
#include "support/scratchfolder.h"
#include "support/userinput.h"
#include "support/windows.h"
#include "ui/scripting/ktcmdinput.h"
#include "ui/scripting/ktcommandobject.h"

/// The test program's command object and command window, as they are at start-up.
class ScriptingTest : public testing::Test {
protected:
    ScriptingTest() {
        window.ClearOutput();
        app.x = 0;
    }
    ~ScriptingTest() override {
        commands.CloseConnection();
        static_cast<ktCommandOptions&>(commands) = {};
        app.onCall = nullptr;
    }

    std::string Shown() { return FromWx(window.GetValue()); }
    std::string Input() { return FromWx(window.getInputText()); }
    void Type(const std::string& text) { window.setInputText(window.getPrompt() + ToWx(text)); }
    void Enter(const std::string& text) {
        Type(text);
        SendKey(window, WXK_RETURN);
    }

    TestApp& app = TestApp::Get();
    ktCommandObject& commands = *ktApp::getCommandObj();
    KtCommandInputCtrl& window = *app.getCommandInputCtrl();
    MessageBoxes boxes;
    ScratchFolder folder;
};
