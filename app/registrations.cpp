#include "app/registrations.h"

#include <cblas.h>

#include "app/editorproject.h"
#include "common/commands/ktcommand.h"
#include "common/commands/valuelimits.h"
#include "common/materials/materbase.h"
#include "wx/tdtw/materials/mater.h"
#include "wx/tdtw/models/legacywaveguide.h"
#include "wx/wglib/engines/wgengineregistry.h"
#include "wx/wglib/engines/wgsolversettings.h"
#include "wx/wglib/nodes/wguidenode.h"

// A new type goes to the end.
std::vector<NodeType> ProgramNodeTypes() {
    return {
        // Without a block type no file can create a second manager; without a tree item class it is the tree's root.
        {.className = "ktProjectManager",
         .typeName = "Projects",
         .signature = {"", 1, 0},
         .treeItemClass = "",
         .icon = "tree",
         .isCoreIcon = true},
        {.className = "vqEditorProject",
         .typeName = "Project",
         .signature = vqEditorProject::kSignature,
         .aliases = {vqEditorProject::kOldSignature},
         .suffix = "prj",
         .parents = {"ktProjectManager"},
         .icon = "IDI_project",
         .isCoreIcon = true},
        {.className = "ktVariablesNode",
         .typeName = "Variables",
         .signature = {"ktVariablesNode", 1, 0},
         .parents = {"vqEditorProject"},
         .viewClass = "ktVariablesNodeView",
         .icon = "variables",
         .isCoreIcon = true},
        {.className = "ktNotesNode",
         .typeName = "Notes",
         .signature = {"notesTB", 1, 0},
         .parents = {"vqEditorProject", "VqBB"},
         .viewClass = "ktNotesNodeView",
         .icon = "notes",
         .isCoreIcon = true},
        {.className = "ktScriptNode",
         .typeName = "Script",
         .signature = {"scriptTB", 1, 0},
         .parents = {"vqEditorProject"},
         .viewClass = "VqScriptNodeView",
         .icon = "script",
         .isCoreIcon = true},
        {.className = "wgSlabWGNode",
         .typeName = "Slab Waveguide",
         .signature = {"slabwgNode", 1, 1},
         .parents = {"vqEditorProject"},
         .viewClass = "wgNodeFrameView",
         .icon = "IDI_slabwg"},
        {.className = "RWGuideNode",
         .typeName = "Rectangular Waveguide",
         .signature = {"rwguideNode", 1, 0},
         .aliases = {{"rwg_wguide", 1, 1}},
         .parents = {"vqEditorProject", "VqBBDeviceNode"},
         .viewClass = "wgNodeFrameView",
         .icon = "IDI_rwguide"},
        {.className = "FWGuideNode",
         .typeName = "Fibre Waveguide",
         .signature = {"fwguideNode", 1, 0},
         .parents = {"vqEditorProject", "VqBBDeviceNode"},
         .viewClass = "wgNodeFrameView",
         .icon = "IDI_fwguide"},
        {.className = "MWGuideNode",
         .typeName = "General Waveguide",
         .signature = {"mwguideNode", 1, 0},
         .parents = {"vqEditorProject"},
         .viewClass = "wgNodeFrameView",
         .icon = "IDI_mwguide"},
        {.className = "GratingDefNode",
         .typeName = "Grating Set",
         .signature = {"clgratingnode", 1, 0},
         .parents = {"vqEditorProject", "VqBBDeviceNode"},
         .viewClass = "GratingDefNodeView",
         .icon = "IDB_gratingdef"},
        {.className = "VqDeviceNode",
         .typeName = "Trelion Circuit",
         .signature = {"VqDevice", 1, 10},
         .parents = {"vqEditorProject"},
         .viewClass = "VqDeviceNodeView",
         .icon = "IDI_circuit"},
        {.className = "VqBBLibProject",
         .typeName = "BB Library Project",
         .signature = {"VqBBLibProject", 1, 1},
         .suffix = "bbl",
         .parents = {"ktProjectManager"},
         .viewClass = "VqBBLibProjView",
         .icon = "IDI_bblibrary"},
        {.className = "VqBB",
         .typeName = "Trelion Building Block",
         .signature = {"VqBB", 1, 1},
         .parents = {"VqBBLibProject"},
         .viewClass = "VqBBView",
         .icon = "IDI_bb"},
        {.className = "VqBBDeviceNode",
         .typeName = "Trelion BB Circuit",
         .signature = {"VqBBDevice", 1, 0},
         .parents = {"VqBB"},
         .viewClass = "VqBBDeviceNodeView",
         .icon = "IDI_bbcircuit"},
        {.className = "FsDeviceNode",
         .typeName = "Trelion Structure",
         .signature = {"FsDevice", 1, 10},
         .parents = {"vqEditorProject"},
         .viewClass = "FsDeviceNodeView",
         .icon = "IDI_structure"},
    };
}

std::vector<const ktClassInfo*> NodeType::ParentClasses() const {
    std::vector<const ktClassInfo*> classes;
    for (const char* name : parents)
        if (const ktClassInfo* found = FindClass(name)) classes.push_back(found);
    classes.push_back(nullptr);
    return classes;
}

void RegisterModels() {
    // The blocks of a mode search are so small that further threads mostly wait for each other. Beside other work, such
    // as a sweep in several copies of the program, they took it several times as long.
    openblas_set_num_threads(1);
    wgRegisterEngines();
    Materbase::setNewMaterFn(VqNewMater);
    WGuideNode::legacyReaderFn = ReadLegacyRWGuide;
}

void PublishSolverSettings(KTObject& application) {
    const auto setDefaults = [] { WgSolverSettings.maxvmpcachesize = 0; };
    ktPublishInRange(application, "errlim", WgSolverSettings.errlim, ktPositive, "tollerance in eigenvalue finders");
    ktPublishInRange(application, "homer_opt", WgSolverSettings.homer_opt, {0, 1},
                     "manual root finder type in WG-Solver: 0=fast , 1=stable");
    ktPublishInRange(application, "evaltype", WgSolverSettings.evaltype, {0, 1},
                     "display type for eigenvalues: 0=propagation const.,1=eff.idx.");
    application.PublishFunction("setdefaults", setDefaults, "(): set defaults");
}

MaterB* VqNewMater(const char* name) {
    return new Mater(name);
}
