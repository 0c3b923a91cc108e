#pragma once

#include <array>
#include <deque>
#include <memory>
#include <utility>
#include <vector>

#include "wx/wglib/engines/wgsolverparms.h"

class WGuide;
class wgCalcEngine;
class wgEval;
class wgRivexParms;
class wxWindow;
struct wgRWGGenParms;

/// What the program knows of one engine. As it is constructed, it describes the null engine.
struct wgCalcEngineInfo {
    template <class Engine>
    static std::unique_ptr<wgCalcEngine> FactoryOf(WGuide* guide) {
        return std::make_unique<Engine>(guide);
    }

    bool AcceptsGuide(const WGuide* guide) const;
    /// False, with the reason in `error`, for a bend that the engine would take for a straight guide.
    bool AcceptsCurvature(const wgSolverParms& parms) const;

    std::unique_ptr<wgCalcEngine> (*factory)(WGuide*) = nullptr;
    bool (*ParmsValid)(const wgSolverParms&) = [](const wgSolverParms&) { return false; };
    /// Whether two sets give the same modes.
    bool (*ParmsEqual)(const wgSolverParms&, const wgSolverParms&) = [](const wgSolverParms&, const wgSolverParms&) {
        return false;
    };
    /// Brings the engine's text into range; one that is empty or does not decode takes the defaults, without an error.
    void (*NormaliseParms)(wgSolverParms&, bool oneDimensional) = [](wgSolverParms&, bool) {};
    /// Writes into the engine's text what the search options decide, such as the grid. Twice is the same as once.
    void (*AdoptOptions)(wgSolverParms&, const wgRivexParms&) = [](wgSolverParms&, const wgRivexParms&) {};
    void (*GetGenParms)(const wgSolverParms&, int& dimension, wgRWGGenParms&) = [](const wgSolverParms&, int&,
                                                                                   wgRWGGenParms&) {};
    /// Of everything in the set that affects the modes.
    CheckSum (*ParmsCheckSum)(const wgSolverParms&) = [](const wgSolverParms&) { return CheckSum(); };
    /// Called from the mode's OnPublish.
    void (*PublishParms)(wgEval&) = [](wgEval&) {};
    KTString (*DescribeParms)(const wgEval&) = [](const wgEval&) { return KTString(); };
    void (*EditEngineOptions)(wxWindow*, wgCalcEngine*, void*) = [](wxWindow*, wgCalcEngine*, void*) {};
    /// Opens the engine's dialog: 1 when it was confirmed, 2 when cancelled, 0 when there is none.
    int (*EditParms)(wxWindow*, wgSolverParms&, bool lambdaEditable, bool reduced,
                     ktNameSpace*) = [](wxWindow*, wgSolverParms&, bool, bool, ktNameSpace*) { return 0; };

    const ktClassInfo* classInfo = nullptr;
    bool available = false;
    int id = solverid::kNull;  ///< the family, with the complex bit
    int defaultVariant = 0;    ///< the polarisation of a solver that is newly chosen
    const char* shortName = "?";
    const char* longName = "Null Engine";
    std::vector<int> guideKinds{};  ///< of WGuide::Kind
    bool refinable = false;         ///< FindRoot works, and with it polishing and the group index
    bool directSolver = false;      ///< there is nothing to scan by hand
    bool solvesBends = false;
    bool heedsSymmetries = false;  ///< else it finds modes of all
    bool inShortList = false;
    std::vector<const char*> optionNames{};
};

/// The engines by id and by name. What is not found gives the record of the null engine.
class wgCalcEngineRegistry {
public:
    void Register(const wgCalcEngineInfo& info) { engines_.push_back(info); }
    /// The engines know nothing of windows, so these bring the dialogs.
    void SetParmsEditor(int id, decltype(wgCalcEngineInfo::EditParms) editor);
    void AddAlias(const char* name, const char* target) { aliases_.emplace_back(name, target); }

    const wgCalcEngineInfo& GetInfo(int id) const;
    const wgCalcEngineInfo& GetInfoByClass(const ktClassInfo* classInfo) const;
    /// The name may have a polarisation suffix.
    const wgCalcEngineInfo& FindByName(TextView name) const;
    /// In the order of their registration.
    std::vector<const wgCalcEngineInfo*> ListEngines(bool shortListOnly) const;

    /// With the polarisation suffix, such as "RFDMVEC".
    KTString GetName(int id) const;
    /// Aliases count too. 0 for an unknown name.
    int GetId(TextView name) const;

private:
    std::deque<wgCalcEngineInfo> engines_;
    std::vector<std::pair<KTString, KTString>> aliases_;
    wgCalcEngineInfo nullEngine_;
};

extern wgCalcEngineRegistry wgCalcEngines;

/// Fills wgCalcEngines with the program's engines and aliases; later calls do nothing.
void wgRegisterEngines();
