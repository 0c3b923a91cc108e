#pragma once

#include "ui/projects/ktproject.h"

/// A project of waveguides, and the base of the waveguide nodes.
class wgProject : public ktProject {
    KT_DECLARE_CLASS(wgProject)
protected:
    void OnPublish() override;
};

/// The base of the nodes of the waveguide library that cannot be a project.
class wgProjectNode : public ktProjectNode {
    KT_DECLARE_CLASS(wgProjectNode)
protected:
    void OnPublish() override;
};
