#include <sys/resource.h>

#include <csignal>
#include <cstring>
#include <filesystem>
#include <fstream>

#include "common/files/textblock.h"
#include "guidescripts.h"
#include "wx/wglib/modes/wgevlist.h"
#include "wx/wglib/profiles/wgvmprofile.h"

using testing::HasSubstr;

namespace {

/// No file grows beyond 1000 bytes while it lives.
class FullDisk {
public:
    FullDisk() {
        getrlimit(RLIMIT_FSIZE, &before_);
        const rlimit small{1000, before_.rlim_max};
        setrlimit(RLIMIT_FSIZE, &small);
    }
    ~FullDisk() {
        setrlimit(RLIMIT_FSIZE, &before_);
        std::signal(SIGXFSZ, handler_);
    }

private:
    rlimit before_;
    void (*handler_)(int) = std::signal(SIGXFSZ, SIG_IGN);
};

class Profiles : public GuideScripts {
protected:
    void SetUp() override {
        AddSiliconWire();
        Do("e.rvp.maxnmodes=3; e.rvp.nx=40; e.rvp.ny=20; e.update(); Ref& m = e.list[1]");
    }

    wgEVprofile& ProfileOf(int mode) { return At<wgEVlist>("e").entries[mode].mode.profile; }
    wgVMProfile& Built(int mode) {
        Do(Mode(mode) + ".profile.update()");
        return *ProfileOf(mode).GetVMP();
    }

    /// Three profiles of 0.6 MiB, of which one may stay in memory beside the one in use.
    void LimitTheMemory() {
        WgSolverSettings.maxvmpcachesize = 1;
        for (int mode = 1; mode <= 3; ++mode) ProfileOf(mode).nx = ProfileOf(mode).ny = 150;
    }

    std::vector<std::filesystem::path> CacheFiles() const {
        std::vector<std::filesystem::path> files;
        for (const auto& file : std::filesystem::recursive_directory_iterator(folder.Path() / "cache")) {
            if (file.path().filename().string().starts_with("vmpcache")) files.push_back(file);
        }
        return files;
    }
};

TEST(IntegrationWeights, AreExactForACubic) {
    double sum = 0;
    for (int i = 0; const double weight : IntegWeight(8)) sum += weight * std::pow(i++, 3);
    EXPECT_NEAR(sum, 1024, 1e-12);
    EXPECT_THAT(IntegWeight(3), testing::ElementsAre(0.5, 1, 1, 0.5));
}

TEST_F(Profiles, ArraysAndLinesShowTheSameField) {
    EXPECT_NE(FailureOf("m.profile.data.getfieldarray(1)"), "");
    Do("m.profile.update()");
    for (int component = 1; component <= 6; ++component) {
        Do("Set f = m.profile.data.getfieldarray(" + std::to_string(component) + ")");
        Do("m.profile.setfieldliney(" + std::to_string(component) + ",1.221,0,3,40)");
        const std::complex<double> onLine = ComplexNumber("m.profile.fieldline[22]") * (component > 3 ? 1000.0 : 1.0);
        EXPECT_LE(std::abs(ComplexNumber("f.fieldarray[22][11]") - onLine), 1e-4 * std::abs(onLine)) << component;
        EXPECT_EQ(onLine.imag() != 0, component % 3 == 0);
    }
    EXPECT_EQ(Number("f.xdim()"), 40);
    EXPECT_EQ(Number("f.ydim()"), 20);
}

TEST_F(Profiles, NodesOnTheEdgesOfASymmetricCoreGetEqualValues) {
    Array2d<float> ex, index;
    Built(1).MakeArray(ex, kFlagEx, false);
    Built(1).MakeArray(index, kProfileIndex, false);
    EXPECT_FLOAT_EQ(ex[17][10], ex[23][10]);
    EXPECT_FLOAT_EQ(index[17][10], 3.48f);
    EXPECT_FLOAT_EQ(index[23][10], 3.48f);
    EXPECT_FLOAT_EQ(index[24][10], 1.444f);
}

TEST_F(Profiles, AComplexFactorTurnsEveryComponent) {
    const wgVMProfile& original = Built(1);
    wgVMProfile turned;
    turned.CopyFrom(original);
    turned.Scale({0, 2});

    wgVMPRowBuffer before, after;
    ASSERT_TRUE(original.GetRow(before, 22) && turned.GetRow(after, 22));
    for (const FieldComponent component : kFieldComponents)
        EXPECT_EQ(after.At(component, 11), before.At(component, 11) * std::complex(0.0, 2.0));

    const std::complex<double> power = wgCalcVMPOverlap(original, original);
    EXPECT_LT(std::abs(wgCalcVMPOverlap(turned, turned) + 4.0 * power), 1e-6);
    EXPECT_LT(std::abs(wgCalcVMPOverlap(turned, turned, OverlapType::kHEConjugate) + 4.0 * power), 1e-6);
    Array2d<float> phase;
    turned.MakeArray(phase, kFlagEx | kProfilePhase, false);
    EXPECT_FLOAT_EQ(phase[20][10], 90);
}

TEST_F(Profiles, EqualModesShareOneProfileUntilOneChanges) {
    wgEval twin = At<wgEVlist>("e").entries[1].mode;
    const wgVMProfile& first = Built(1);
    twin.profile.Update();
    EXPECT_EQ(twin.profile.GetVMP(), &first);

    Do("m.profile.nx=10; m.profile.update()");
    EXPECT_EQ(Built(1).GetGrid().nx, 10);
    EXPECT_EQ(twin.getVMP()->GetGrid().nx, 40);
    Do("m.profile.unalloc()");
    EXPECT_EQ(ProfileOf(1).GetVMP(), nullptr);
}

TEST_F(Profiles, BadRequestsAreNamed) {
    const std::pair<const char*, const char*> cases[] = {
        {"m.profile.setfieldlinex(7,1,0,1,4)", "unknown component"},
        {"m.profile.setfieldliney(1,1,0,1,0)", "bad nseg\n"},
        {"m.profile.update(); m.profile.data.getfieldarray(8)", "component out of range\n"},
        {"m.profile.data.writeamf(a,\"%s%n\")", "The format must convert one real number"},
        {"m.profile.data.writebmf(\"no/such/folder\")", "no/such/folder.bmf"},
        {"m.profile.nx=0", "must be at least 1"},
        {"m.profile.nx=2000000000; m.profile.update()", "Not enough memory to build mode profile"},
        {"m.profile.nx=1000000; m.profile.ny=1000000; m.profile.update()", "Not enough memory to build mode profile"},
        {"m.profile.nx=9; m.profile.ny=9; g.slices[2].width=1; m.profile.update()", "unable to build profile\n"},
        {"m.profile.setfieldlinex(1,1,0,1,4)", "mode not up to date\n"},
        {"e.calcevlisterr()", "found no consistent modes"}};
    for (const auto& [statements, message] : cases)
        EXPECT_THAT(FailureOf(statements), HasSubstr(message)) << statements;
}

TEST_F(Profiles, TheBinaryFileHoldsTheGridAndEveryRow) {
    wgVMPRowBuffer row;
    ASSERT_TRUE(Built(1).GetRow(row, 22));
    Do("m.profile.data.writebmf(\"field.txt\")");
    const std::string bytes = folder.Read("field.bmf");
    const auto at = [&]<class T>(std::size_t offset, T value) {
        std::memcpy(&value, &bytes.at(offset), sizeof value);
        return value;
    };
    ASSERT_EQ(bytes.size(), 104 + 41 * 7 * 21 * sizeof(float));
    EXPECT_STREQ(bytes.c_str(), "<vtm_rawprofile(1.2)>");
    EXPECT_EQ(std::tuple(at(32, 0), at(36, 0), at(88, 0.0), at(96, 0), at(100, 0)),
              std::tuple(40, 20, 1.55, 252, 1 << 16));
    EXPECT_DOUBLE_EQ(at(48, 0.0), 3);
    EXPECT_EQ(at(104 + 4 * (22 * 7 * 21 + 10), 0.0f), 3.48f * 3.48f);
    EXPECT_EQ(at(104 + 4 * ((22 * 7 + 5) * 21 + 10), 0.0f), row.re[kHy][10]);
    EXPECT_THAT(lines.messages, HasSubstr("field.bmf mode file written\n"));
}

TEST_F(Profiles, TheTextFileIsABlockWithOneLineForEachColumn) {
    Do("m.profile.nx=2; m.profile.ny=2");
    Built(1).writeAMF("field", kFlagEx | kFlagHx, "%.1f");
    const std::string text = folder.Read("field.amf");
    EXPECT_THAT(text, testing::MatchesRegex("begin <amf\\(1.0\\)>\n"
                                            "  2 2 //nxseg nyseg\n"
                                            "  0.0 3.0 0.0 2.2//xmin xmax ymin ymax\n"
                                            "  1 0 0 1 0 0 //hasEX hasEY hasEZ hasHX hasHY hasHZ\n"
                                            "  9.8 0.0//beta\n"
                                            "  1.6//lambda\n"
                                            "  0 //iscomplex\n"
                                            "  1 //isWGmode\n"
                                            "  //components follow as nyseg by nxseg matrices\n"
                                            "  //Ex components\n"
                                            "  0.0 0.0 0.0 \n  0.0 [1-9][0-9.]+ 0.0 \n  0.0 0.0 0.0 \n"
                                            "  //Hx components\n(  (-?0.0 ){3}\n){3}"
                                            "end\n"));
    EXPECT_TRUE(TextBlock().LoadBlock(text.c_str()));
}

TEST_F(Profiles, AFullDiskKeepsTheOldFileAndSaysSo) {
    Built(1);
    folder.Write("field.amf", "old");
    folder.Write("field.bmf", "old");
    {
        const FullDisk full;
        EXPECT_NE(FailureOf("m.profile.data.writeamf(field)"), "");
        EXPECT_NE(FailureOf("m.profile.data.writebmf(field)"), "");
    }
    EXPECT_EQ(folder.Read("field.amf") + folder.Read("field.bmf"), "oldold");
    EXPECT_THAT(lines.messages, testing::Not(HasSubstr("written")));
}

TEST_F(Profiles, TheOldestWaitInCacheFilesAndComeBackUnchanged) {
    LimitTheMemory();
    const std::complex<double> power = wgCalcVMPOverlap(Built(1), Built(1));
    const wgVMProfile &first = Built(1), &second = Built(2), &third = Built(3);
    EXPECT_TRUE(first.IsCached() && !second.IsCached() && !third.IsCached());

    EXPECT_EQ(wgCalcVMPOverlap(first, first), power);
    EXPECT_TRUE(!first.IsCached() && second.IsCached());
    EXPECT_EQ(CacheFiles().size(), 1u);
    Do("e.unalloc()");
    EXPECT_TRUE(CacheFiles().empty());
}

TEST_F(Profiles, OneThatIsLostWithItsCacheFileIsBuiltAgain) {
    LimitTheMemory();
    const std::pair<int, const char*> damages[] = {
        {0, "signature in vmp cache file"}, {36, "incompatible data in vmp cache file\n"}, {-1, "unable to read from"}};
    for (const auto& [offset, message] : damages) {
        Do("e.list[2].profile.unalloc(); e.list[3].profile.unalloc()");
        for (int mode = 1; mode <= 3; ++mode) Built(mode);
        const std::filesystem::path file = CacheFiles().at(0);
        if (offset < 0)
            std::filesystem::resize_file(file, 5000);
        else
            std::fstream(file, std::ios::in | std::ios::out | std::ios::binary).seekp(offset).put('?');

        EXPECT_THAT(FailureOf("m.profile.data.getfieldarray(1)"), HasSubstr(message));
        EXPECT_EQ(ProfileOf(1).GetVMP(), nullptr);
        EXPECT_NEAR(Built(1).normalise(true).real(), 1, 0.05);
    }
}

TEST_F(Profiles, AFullDiskUnderTheCacheLosesNothing) {
    LimitTheMemory();
    const wgVMProfile& first = Built(1);
    Built(2);
    {
        const FullDisk full;
        EXPECT_THAT(FailureOf("e.list[3].profile.update()"), HasSubstr("unable to write to VMPcachefile"));
    }
    EXPECT_TRUE(CacheFiles().empty());
    EXPECT_NEAR(first.normalise(true).real(), 1, 0.05);
    Built(3);
}

}  // namespace
