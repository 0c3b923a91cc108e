#pragma once

// What the program is made of, as far as the framework must be told. Nothing here needs the toolkit.

#include <vector>

#include "common/files/textblock.h"

class KTObject;
class ktClassInfo;
class MaterB;

/// Classes are given by name, so that a line can name one that this build does not have.
struct NodeType {
    /// Those that exist, and a null behind them.
    std::vector<const ktClassInfo*> ParentClasses() const;

    const char* className;
    const char* typeName;
    TBlockSig signature;
    std::vector<TBlockSig> aliases{};
    const char* suffix = "";
    std::vector<const char*> parents{};
    const char* viewClass = "";
    const char* treeItemClass = "ktTNView";
    const char* icon;
    bool isCoreIcon = false;
};

/// In the order of the menus and tools which add nodes.
std::vector<NodeType> ProgramNodeTypes();

/// Installs the mode solvers, the reader of old waveguides and the material factory. Calling it again does no harm.
void RegisterModels();

/// For the OnPublish of the application.
void PublishSolverSettings(KTObject& application);

/// The material factory: the caller owns the result.
MaterB* VqNewMater(const char* name);
