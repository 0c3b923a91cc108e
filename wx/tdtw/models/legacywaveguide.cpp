#include "wx/tdtw/models/legacywaveguide.h"

#include <algorithm>
#include <map>

#include "common/files/textblock.h"
#include "common/records/recordline.h"
#include "common/text/numbertext.h"
#include "common/text/taketext.h"
#include "wx/wglib/guides/rwguide.h"
#include "wx/wglib/modes/wgevlist.h"
#include "wx/wglib/nodes/wguidenode.h"

namespace {

constexpr TBlockSig kSignature = {"rwg_wguide", 1, 1};

struct OldSlice {
    double width;
    double etch;
    KTString slabName;
};

struct OldSolver {
    const char* name;
    int id;
};

constexpr OldSolver kOldSolvers[] = {
    {"RRWGEIXTE", solverid::kEffectiveIndex | solverid::kTE},
    {"RRWGEIXTM", solverid::kEffectiveIndex | solverid::kTM},
    {"RRWGEIXTEM", solverid::kEffectiveIndex | solverid::kTEM},
    {"RMANTE", solverid::kEffectiveIndex},
    {"RMANTM", solverid::kEffectiveIndex},
    {"RMANTEM", solverid::kEffectiveIndex},
};

bool RefuseSyntax(const KTString& warning) {
    error.code = kErrorSyntax;
    wlprintf("%s", warning.Chars());
    return false;
}

bool ReadLegacyBoundary(wgBCpars& wall, std::string_view line) {
    const std::string_view word = TakeWord(line);
    const bool isMetal = EqualsIgnoringCase(word, "METALWALL");
    if (!isMetal && !EqualsIgnoringCase(word, "MAGWALL"))
        return RefuseSyntax("Syntax error in rwguide, expected boundary condition\n");
    wall.type = isMetal ? wgBCpars::kMetal : wgBCpars::kMagWall;
    return true;
}

void ReadDatabaseLine(std::string_view line, RWGuide& guide, KTString& matFile) {
    if (const std::string_view word = TakeWord(line); !word.starts_with("//")) matFile = word;
    guide.temp = TakeNumber(line).value_or(kTemperatureNotSet);
}

/// Up to a comment line: slices, with the left wall before them and the right one behind.
bool ReadSliceList(TextBlock& block, RWGuide& guide, std::vector<OldSlice>& slices) {
    block.SkipComments(false);
    while (!block.EOB()) {
        const unsigned lineStart = block.getPosn();
        std::string_view line = WithoutLeadingSpace(block.NextLine());
        if (line.starts_with("//") || line.starts_with("begin")) {
            block.setPosn(lineStart);
            break;
        }
        if (line.empty()) continue;
        if (!IsAsciiDigit(line[0]) && line[0] != '.') {
            if (!ReadLegacyBoundary(slices.empty() ? guide.lhsbc : guide.rhsbc, line)) return false;
            continue;
        }
        slices.push_back({TakeNumber(line).value_or(0), TakeNumber(line).value_or(0), TakeWord(line)});
        if (slices.back().width <= 0) {
            error.set("ERROR in slice list - width is <= zero");
            return false;
        }
    }
    block.SkipComments(true);
    return true;
}

/// The old solvers had the polarisation in their name, where the options now have a range of TE fractions.
void AdoptOldSolver(std::string_view name, wgEVlistParms& parms) {
    const auto solver = std::ranges::find(kOldSolvers, name, &OldSolver::name);
    parms.svp.solvid = solver == std::end(kOldSolvers) ? solverid::kNull : solver->id;
    if (const int variant = solverid::Variant(parms.svp.solvid)) {
        parms.rvp.mintefrac = variant == solverid::kTE ? 50 : 0;
        parms.rvp.maxtefrac = variant == solverid::kTM ? 50 : 100;
    }
}

bool ReadLegacyRivexParms(TextBlock& block, wgEVlist& list) {
    int autorun = 0, unused = 0, minTE = 0, maxTE = 0, maxModes = 0, speed = 0, nx = 0, ny = 0;
    char unit = 0;
    double bound = 0;
    if (!block.CheckStartRead({"rivex_parms", 1, -1}) ||
        block.scanline("%d %d %d %d", &autorun, &unused, &minTE, &maxTE) != 4 ||
        block.scanline(" %c(%lf) %c(%lf)", &unit, &bound, &unit, &bound) != 4 ||
        block.scanline("%d %d %d %d", &maxModes, &speed, &nx, &ny) != 4)
        return false;
    std::string_view line = block.NextLine();
    const auto lambda = TakeNumber(line);
    const std::string_view solverName = TakeWord(line);
    if (!lambda || solverName.empty()) return false;

    wgEVlistParms parms;
    list.GetParms(parms);
    parms.rvp.autorun = autorun > 0;
    parms.rvp.mintefrac = minTE;
    parms.rvp.maxtefrac = maxTE;
    parms.rvp.maxnmodes = maxModes;
    parms.rvp.speed = speed;
    parms.rvp.nx = nx;
    parms.rvp.ny = ny;
    parms.svp.lambda = *lambda;
    parms.svp.buff = Trimmed(line.substr(0, line.find('/')));
    AdoptOldSolver(solverName, parms);
    wgCheckSolverParms(parms.svp, list.guide);
    list.SetParms(parms);
    return true;
}

bool ReadSubBlocks(TextBlock& block, RWGuide& guide, std::map<KTString, wgSlabRef>& localSlabs) {
    for (TextBlock inner; !error && inner.LoadBlock(block);) {
        if (inner.IsType("rivex_parms")) {
            if (!ReadLegacyRivexParms(inner, *guide.evlist))
                return RefuseSyntax("Syntax error in textblock rivex_parms\n");
        } else if (inner.IsType("slabwg")) {
            const wgSlabRef slab = wgSlabRef::New();
            slab->SetNameSpace(guide.GetNameSpace());
            if (!slab->ReadTB(inner)) error.set("SWG load failed\n");
            localSlabs.emplace(inner.getName(), slab);
        } else if (!inner.IsType("wgevlist") && !inner.IsType("notesTB")) {
            return RefuseSyntax(ktFormat("Unexpected block type %s in %s\n", inner.getType(), "rwguide"));
        }
    }
    return !error;
}

/// A slab that the record does not hold is that of a slab node.
void AppendSlice(RWGuide& guide, const OldSlice& old, const std::map<KTString, wgSlabRef>& localSlabs) {
    const auto local = localSlabs.find(old.slabName);
    const int position = guide.slices.size() + 1;
    guide.InsertSlice(position, local == localSlabs.end() ? nullptr : local->second.get());
    guide.SetSliceWidth(position, old.width);
    guide.SetSliceEtch(position, old.etch);
    if (local != localSlabs.end()) return;
    guide.slices[position].slab = {};  // ResolveSlabs looks for those that are missing
    guide.slices[position].slab.setNodeName(old.slabName);
}

bool ReadLegacyRWGuideBlock(RWGuide& guide, TextBlock& block, KTString& matFile) {
    guide.Clear();
    if (!block.CheckStartReadUpTo(kSignature)) return false;
    const ktOlderRecord age(true);
    ReadDatabaseLine(block.NextLine(), guide, matFile);
    if (block.VersionAtLeast(1, 1) &&
        !(ReadLegacyBoundary(guide.topbc, block.NextLine()) && ReadLegacyBoundary(guide.botbc, block.NextLine())))
        return false;

    std::vector<OldSlice> slices;
    std::map<KTString, wgSlabRef> localSlabs;
    if (!ReadSliceList(block, guide, slices) || !ReadSubBlocks(block, guide, localSlabs)) return false;
    for (const OldSlice& slice : slices) AppendSlice(guide, slice, localSlabs);
    return !error;
}

/// A waveguide could hold notes, which it no longer can.
void KeepNotes(WGuideNode& node, TextBlock& block) {
    block.GotoBody();
    while (!block.EOB())
        if (TextBlock inner; inner.LoadBlock(block) && inner.IsType("notesTB")) node.KeepUnreadBlock(inner);
}

}  // namespace

bool ReadLegacyRWGuide(WGuideNode& node, TextBlock& block) {
    auto* guide = dynamic_cast<RWGuide*>(node.GetGuide());
    if (!guide || !block.IsType(kSignature) || !ReadLegacyRWGuideBlock(*guide, block, node.matFile)) return false;
    KeepNotes(node, block);
    return true;
}
