#include "common/records/blocktypes.h"

#include <algorithm>

#include "common/files/textblock.h"
#include "common/objects/ktclassinfo.h"
#include "common/records/recordline.h"

namespace {

/// Besides the names of classes.
constexpr const char* kTypes[] = {
    "clgrating",         "clgratingnode",
    "clgratingset",      "couplingparms",
    "csmodela",          "dispmodel",
    "eamodela",          "evals",
    "fwguide",           "GainFitSettings",
    "gratparms",         "gratUserfile",
    "instrument_list",   "ktActiveFDTDParameters",
    "ktApplicationInfo", "ktObjectList",
    "LorentzGainModel",  "LorentzGainModelDBase",
    "mwgshape",          "mwguide",
    "notesTB",           "optosignal",
    "Poly2DFunc",        "rivex_parms",
    "rixprofile",        "rwg_wguide",
    "rwgslice",          "rwguide",
    "scriptTB",          "slabwg",
    "slabwgNode",        "SMatSpectrum",
    "SMFuncData",        "SMModelA",
    "ss_calc",           "td_calc",
    "tdsignal",          "thermmodela",
    "UserDefFunc",       "VqBB",
    "VqBBLibraryList",   "VqBBVariablesList",
    "VqContactsList",    "vqEditorProject",
    "VqPortsList",       "VqSMatrix",
};

}  // namespace

bool ktCheckBlockType(const TextBlock& block, const char* readerName) {
    const bool isKnown =
        std::ranges::any_of(kTypes, [&](const char* type) { return block.IsType(type); }) || FindClass(block.getType());
    return isKnown || ktRefuseLine("Unknown block in %s: %s", readerName, block.getHeader());
}

bool ktCheckStrayLine(const TextBlock& block, const char* readerName) {
    const std::string_view line = Trimmed(block.getLastLine());
    return line.empty() || line.starts_with("//") ||
           ktRefuseLine("Unexpected line in %s:\n   %s\n", readerName, KTString(line).Chars());
}
