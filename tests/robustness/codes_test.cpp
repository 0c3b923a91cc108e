#include <set>

#include "common/commands/valuelimits.h"
#include "robustness/wholeprogram.h"

namespace {

constexpr double kOpen = ktLimits::kNone;

/// What statements can assign to the whole numbers that objects publish: codes, switches, counts and indices. Other
/// numbers may have an entry.
struct Accepted {
    ktLimits limits;
    std::string_view members;  ///< by name, or by class and name where classes differ
};

constexpr Accepted kAccepted[] = {
    {{0, 1},
     "attemptMergeActLayers cfseg cornerp enelecnoise ennenoise enoptonoise evaltype fileImport fileimport homer_opt "
     "allsameperiod inistatetype interfaceposn language preplot speed usef1 wgdef xaxistype "
     "priority volrunavgwgt VqOptoSource.modepol FacetPInstrument.modepol FacetLInstrument.modepol "
     "SMSRInstrument.modepol"},
    {{0, 2},
     "cfunctype enablespecmeas fillgraded magnitudetype mask2dgraded modepol profiletype subtype tailtype "
     "tRangeAlign twmodel GratingDef.type"},
    {{0, 3}, "font hsymmetry signalspec vsymmetry VqFacet.type"},
    {{0, 4}, "carrieraccelfactor"},
    {{0, 5}, "mumodel spectrumtype"},
    {{0, 6}, "transparencymode"},
    {{0, 7}, "epsmodel model"},
    {{0, 8}, "xalign yalign"},
    {{0, 10}, "hfunctype vfunctype"},
    {{0, 100}, "maxtefrac mintefrac voltimerange"},
    {{0, 1000}, "numcontacts numlhsports numrhsports"},
    {{0, kOpen},
     "algainkappa errlim etch fftsize1D fftsize2D maxiter modeorder monitorchoice numrings nummodeste nummodestm "
     "numsubsecs "
     "nxhint "
     "nyhint pmlthickness pmlthicknessxneg pmlthicknessxpos pmlthicknessyneg pmlthicknessypos pmlthicknesszneg "
     "pmlthicknesszpos referencechoice roundingresolution"},
    {{1, 2},
     "boundaryconditionsbottom boundaryconditionsleft boundaryconditionsright boundaryconditionstop dirn "
     "discretisation gridtype intensityprofile pmlstructure polarisation profilemethod transformtype"},
    {{1, 3},
     "boundarycondition boundaryconditionxneg boundaryconditionxpos boundaryconditionyneg boundaryconditionypos "
     "boundaryconditionzneg boundaryconditionzpos chirpswitch durationspec fourierspec modesolver operation "
     "phasefront pivotxalign pivotzalign ktDipoleExcitor.polarisation"},
    {{1, 4}, "coherencespec fourierwindow profile timeenvwidthspec"},
    {{1, 5}, "wgBCpars.type"},
    {{1, 6}, "timeenvshape"},
    {{1, 9}, "alignment domalignment grading subalignment"},
    {{1, 10000}, "nmodes"},
    {{1, 100000}, "skipstep"},
    {{1, kOpen},
     "axis1numobjects axis2numobjects filterWidth firlength gorder layer1 layer2 modeIdx modeindex ncellw nummodes nx "
     "ny referencemode sensortimeundersample spline_nseg"},
    {{2, 2}, "srctype"},  // of the power of a light source
    {{2, 3}, "numdimensions"},
    {{16, 100000}, "fftsize"},
    // Anything: random seeds, engines (which have a refusal of their own), counts that mean "all" or "none" below 1,
    // and copies of what the program counts itself.
    {{},
     "currinstidx filterwidth holepolygonresolution maxnmodes nelt npointsfit powrinstidx randseed seed solvid "
     "FacetPInstrument.modeindex"},
};

/// Null without an entry.
const ktLimits* FindAccepted(const std::string& className, const std::string& member) {
    const ktLimits* found = nullptr;
    for (const auto& [limits, members] : kAccepted) {
        const std::string all = " " + std::string(members) + " ";
        if (all.find(" " + className + "." + member + " ") != all.npos) return &limits;
        if (all.find(" " + member + " ") != all.npos) found = &limits;
    }
    return found;
}

class PublishedNumbers : public WholeProgram {
protected:
    struct Target {
        std::string name;  ///< with its class
        std::string path;
        const ktLimits* accepted;
    };

    /// What chance has left out.
    void AddTheRest() {
        for (const PublishedObject& object : Tree()) {
            const std::string kind = object.object->getClassName(), &path = object.path;
            if (kind == "RWGuideNode") Run(path + ".insertslice(1); " + path + ".slices[1].insertlayer(1)");
            if (kind == "MWGuideNode")
                for (const char* shape : {"rectangle", "holeyfibre"}) Run(path + ".insertshape(1," + shape + ")");
            if (kind == "VqWGSection") Run(path + ".instrumentlist.insert(junctionN,1)");
            if (kind == "VqMonitor")
                for (const char* instrument : {"facetP", "facetL", "smsr", "quantumEffic"})
                    Run(path + ".instrumentlist.insert(" + instrument + ",1)");
        }
    }

    /// One of each class that has members of the type.
    std::vector<Target> Members(std::initializer_list<KTValueType> types) {
        constexpr int kPracticallyAll = 500;
        std::vector<Target> targets;
        std::set<std::string> seen;
        for (const PublishedObject& object : Tree(kPracticallyAll)) {
            for (const PublishedMember& member : object.members) {
                const std::string kind = object.object->getClassName(), name = kind + "." + member.name;
                if (!member.isReadOnly && member.numDimensions == 0 && std::ranges::count(types, member.type) > 0 &&
                    seen.insert(name).second)
                    targets.push_back({name, object.path + "." + member.name, FindAccepted(kind, member.name)});
            }
        }
        return targets;
    }

    /// A value may have a meaning and yet not suit the object as it is.
    bool HasMeaning(const std::string& path, double value) {
        return Run(path + "=" + std::to_string(static_cast<int>(value))).find("\" must be ") == std::string::npos;
    }
};

TEST_F(PublishedNumbers, TakeOnlyValuesWithAMeaning) {
    AddTheRest();
    std::vector<Target> targets = Members({kTypeShort, kTypeInt, kTypeIntParameter});
    std::ranges::copy_if(Members({kTypeFloat, kTypeDouble, kTypeFloatParameter, kTypeDoubleParameter}),
                         std::back_inserter(targets), &Target::accepted);
    for (const auto& [name, path, accepted] : targets) {
        if (!accepted) {
            ADD_FAILURE() << name << " has no entry: what may it be?";
            continue;
        }
        const std::string before = Do(path);
        const double least = std::max(accepted->least, -7.0), most = std::min(accepted->most, 1e5);
        for (const double value : {least - 1, least, most, most + 1})
            EXPECT_EQ(HasMeaning(path, value), accepted->Admit(value)) << name << "=" << value;
        Run(path + "=" + before);
    }
    std::clog << targets.size() << " members\n";
}

/// Where a blank has a meaning, and what it then reads as.
const std::map<std::string, std::string> kBlanks{
    {"T", "-1000"}, {"temp", "-1000"}, {"evstart", "1e+50"}, {"evend", "-1e+50"}, {"sponbetana", ""}};

TEST_F(PublishedNumbers, CannotBeEmptied) {
    AddTheRest();
    for (const auto& [name, path, accepted] :
         Members({kTypeIntParameter, kTypeFloatParameter, kTypeDoubleParameter, kTypeComplexParameter})) {
        const std::string before = Do(path);
        const auto blank = kBlanks.find(name.substr(name.find('.') + 1));
        const bool hasMeaning = blank != kBlanks.end();
        EXPECT_EQ(Run(path + "="), hasMeaning ? "" : "\"" + path + "\" needs a value\n") << name;
        EXPECT_EQ(Do(path), hasMeaning ? blank->second : before) << name;
    }
}

}  // namespace
