#include <cstdlib>
#include <filesystem>
#include <iostream>
#include <sstream>

#include "common/files/ktfiles.h"
#include "common/geometry/weightfactor.h"
#include "common/materials/materbase.h"
#include "robustness/damage.h"
#include "robustness/wholeprogram.h"
#include "structure/grading/profilefile.h"
#include "support/gainspectra.h"
#include "wx/tdtw/gain/gainspectra.h"
#include "wx/tdtw/gratings/gratingdef.h"
#include "wx/tdtw/materials/mater.h"
#include "wx/wglib/shapes/rixprofile.h"

namespace {

/// The types of the blocks that only the first text has.
std::string LostBlocks(const std::string& before, const std::string& after) {
    std::istringstream lines(before);
    std::string lost;
    for (std::string line; std::getline(lines, line);) {
        const std::string_view type = Trimmed(line).substr(0, Trimmed(line).find('('));
        if (type.starts_with("begin <") && after.find(type) == after.npos) lost.append(type).append("\n");
    }
    return lost;
}

class DamagedFiles : public WholeProgram {
protected:
    DamagedFiles() { random.seed(FromEnvironment("KT_SEED", 1)); }

    const int numRounds = FromEnvironment("KT_ROUNDS", 1);

    /// Opens the file as the only project. It is refused with a reason, or becomes a project that can be saved.
    void OpenDamaged(const std::string& file) {
        Do("app.closeall()");
        lines.warnings.clear();
        const std::string failure = RunToItsEnd("app.openproject(" + file + ")");
        if (Do("app.numsubnodes()") == "0") {
            EXPECT_NE(failure, "");
            return;
        }
        const std::string warnings = std::exchange(lines.warnings, "");
        const std::vector<std::string> saved = SaveAll();
        if (failure.empty() && warnings.empty()) {
            const std::string text = folder.Read(file);
            EXPECT_EQ(LostBlocks(text.substr(text.find("\nend\n") + 5), saved[0]), "");
        }
        // A node that could not be read is kept as text, so it is reported again.
        Do("app.closeall()");
        RunToItsEnd("app.openproject(" + Files()[0] + ")");
        EXPECT_EQ(Difference(saved, SaveAll()), "") << failure << warnings;
    }
};

TEST_F(DamagedFiles, ProjectsAreRefusedOrOpenSoundly) {
    std::vector<std::pair<std::string, std::string>> files;
    for (const char* name : {"1.bbl", "2.prj", "1.prj", "2.bbl"})
        if (std::filesystem::exists(folder.File(name))) files.emplace_back(name, folder.Read(name));
    if (const char* others = std::getenv("KT_FILES"))
        for (const auto& entry : std::filesystem::directory_iterator(others))
            if (entry.path().extension() == ".prj")
                files.emplace_back(entry.path().filename(), *ReadTextFile(entry.path().c_str()));

    for (int i = 0; i < 15 * numRounds; ++i) {
        const auto& [name, text] = OneOf(files);
        const std::string damaged = "damaged" + std::filesystem::path(name).extension().string();
        folder.Write(damaged, Damaged(text, random));
        std::clog << i << " " << name << std::endl;
        OpenDamaged(damaged);
    }
}

struct Reader {
    const char* name;
    std::string sample;
    std::function<void(const char* path)> read;
};

void UseMaterials(const char* path) {
    Materbase* database = LoadMaterbase(path);
    const std::string pending = TakeError();
    if (!database) return;
    for (const MaterB* material : database->maters) {
        const auto& laser = dynamic_cast<const Mater&>(*material);
        MaterGainData gain;
        laser.nr(0.3, 0.5, 1.55, kOwnTemperature);
        laser.ng(0.3, 0.5, 1.55, 25);
        laser.alpha(0.3, 0.5, 1.55, 25, kMaterialTE);
        laser.eps(0.3, 0.5, 1.55, 25);
        laser.mu(0.3, 0.5, 1.55, 25);
        laser.Eg(0.3, 0.5, 1.55, 25);
        laser.Ddif(0.3, 0.5, 1e6, 25);
        laser.EvalParabolicGain(2e6, 1.55, 25, gain);
        laser.EvalNoisePeak(2e6, 25);
        TakeError();
    }
    database->UnRef();
}

TEST_F(DamagedFiles, TablesAndMaterialsAreRefusedOrRead) {
    const std::vector<Reader> readers{
        {"materials", *ReadTextFile("materials.mat"), UseMaterials},
        {"spectra", SpectraText(),
         [](const char* path) {
             KTString message;
             EXPECT_TRUE(GainSpectra::Parse(ReadTextFile(path).value_or(""), message) || !message.Empty());
         }},
        {"index profile", "begin <rixprofile(1.0)>\n0 3 2 1 1\n1 0 1.5 0 1 0\n1 0 1.5 0 1 0\nend\n",
         [](const char* path) {
             RixProfile profile;
             double n, alpha;
             if (profile.ReadFile(path)) profile.Value(0.3, 0.7, n, alpha);
         }},
        {"grating", "begin <gratUserfile(1.0)>\n4\n0.125 1\n0.375 0\n0.625 1\n0.875 0\nend\n",
         [](const char* path) {
             GratingDef grating;
             grating.type = GratingDef::kUserFile;
             if (grating.LoadUserFile(path)) grating.GetFourierCoef(0.3, 1);
         }},
        {"flat profile", "<ktapp-grading-profile-2d(1,0)>\n4 3 3 2 1\n\"W\"\n0 0 1 1\n0 0 1 1\n0 0.5 1 1\n",
         [](const char* path) { FsReadProfileFile(path, FsProfile::k2D); }},
        {"solid profile", "<ktapp-grading-profile-3d(1,0)>\n2 2 2 1 1 1 1 1\n\"W\"\n0 1\n0 1\n0 1\n1 1\n0 1\n0 1\n",
         [](const char* path) { FsReadProfileFile(path, FsProfile::k3D); }},
        {"weights", "title\n0 0\n0.25 1\n0.5 0.5\n1 1\n",
         [](const char* path) {
             DWeightFac weight;
             weight.kind = DWeightFac::kFile;
             weight.fileName = path;
             weight.Value(0.3);
         }},
    };
    for (int i = 0; i < 60 * numRounds; ++i) {
        const Reader& reader = OneOf(readers);
        std::clog << i << " " << reader.name << std::endl;
        const std::string path = folder.Write("damaged.txt", Damaged(reader.sample, random));
        reader.read(path.c_str());
        TakeError();
    }
}

}  // namespace
