#pragma once

#include <gmock/gmock.h>

#include <string>

#include "app/vqapp.h"
#include "support/scratchfolder.h"
#include "ui/projects/ktprojman.h"

/// The started program, with no project open.
class Shell : public testing::Test {
protected:
    void TearDown() override { projects.ProjectCloseAll(); }

    /// The reply that a remote client would get.
    static std::string Run(const std::string& statement);

    VqApp& app = dynamic_cast<VqApp&>(*wxTheApp);
    ktProjectManager& projects = *app.getProjectManager();
    ScratchFolder folder;
};
