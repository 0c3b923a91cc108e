#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <filesystem>

#include "common/files/ktfiles.h"
#include "common/files/sfhandler.h"
#include "solver.h"
#include "support/errors.h"
#include "support/scratchfolder.h"

namespace {

namespace fs = std::filesystem;
using namespace std::string_literals;
using testing::HasSubstr;

/// Two objects that share a state file, as one object does with itself in the next session.
class StateFiles : public testing::Test {
protected:
    StateFiles() {
        SFHandler::InitialiseCacheDir(folder.Path().c_str());
        writer.setSFHandle(handler, "solver");
        reader.setSFHandle(handler, "solver");
        path = handler.RegisterSFHandle("solver");
    }
    ~StateFiles() override { SFHandler::InitialiseCacheDir(""); }

    int OutcomeForReader() {
        reader.SetCheckSum({});
        reader.Update();
        EXPECT_EQ(reader.result, reader.input);
        return reader.outcome;
    }

    ScratchFolder folder;
    SFHandler handler;
    Solver writer, reader;
    std::string path;
};

TEST_F(StateFiles, HoldTheHeaderAndTheData) {
    const CheckSum::Words words = writer.Update().GetWords();
    const std::string inputs(reinterpret_cast<const char*>(words.data()), sizeof words);
    const std::string one = "\0\0\0\0\0\0\xF0\x3F"s;
    EXPECT_EQ(ReadBinaryFile(path.c_str()), "\1\0\0\0Updatable\0\0\0\0\0\0\0\1\0\0\0"s + inputs + one);
}

TEST_F(StateFiles, StandInForTheCalculationOfTheSameInputsOnly) {
    writer.Update();
    EXPECT_EQ(OutcomeForReader(), KTMessage::kLoaded);
    writer.ResetTop();
    EXPECT_EQ(OutcomeForReader(), KTMessage::kRecomputed);
    reader.input = 2;
    EXPECT_EQ(OutcomeForReader(), KTMessage::kRecomputed);
}

TEST_F(StateFiles, OfOlderVersionsAreReadAndOfNewerOnesRefused) {
    writer.stateVersion = 2;
    writer.Update();
    EXPECT_FALSE(reader.LoadState());
    reader.stateVersion = 3;
    EXPECT_TRUE(reader.LoadState());
    EXPECT_EQ(reader.loadedVersion, 2);
    EXPECT_FALSE(reader.IsOutOfDate());
}

TEST_F(StateFiles, CutAnywhereAreNotLoaded) {
    writer.Update();
    for (auto size = fs::file_size(path); size-- > 0;) {
        fs::resize_file(path, size);
        EXPECT_FALSE(reader.LoadState()) << size;
        EXPECT_EQ(OutcomeForReader(), KTMessage::kRecomputed) << size;
    }
}

TEST_F(StateFiles, LeftUnfinishedAreNeverCurrent) {
    writer.failsToSave = true;
    writer.Update();
    EXPECT_EQ(TakeError(), "not saved");
    EXPECT_EQ(OutcomeForReader(), KTMessage::kRecomputed);
}

TEST_F(StateFiles, OnAFullDiskCostTheSavingButNotTheResults) {
    fs::remove(path);
    fs::create_symlink("/dev/full", path);
    CapturedLines lines;
    EXPECT_FALSE(writer.Update().IsZero());
    EXPECT_FALSE(writer.SaveState());
    EXPECT_THAT(lines.warnings, HasSubstr("State not saved\n"));
}

TEST_F(StateFiles, NeedANameAndAVersion) {
    writer.DeleteSFHandle();
    EXPECT_FALSE(writer.SaveState());
    EXPECT_EQ(TakeError(), "no state file specified\n");
    reader.stateVersion = 0;
    EXPECT_TRUE(reader.Update().IsZero());
    EXPECT_THAT(TakeError(), HasSubstr("Updatable::Update"));
}

}  // namespace
