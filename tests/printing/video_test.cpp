#include <gmock/gmock.h>
#include <wx/image.h>

#include "common/text/ktstring.h"
#include "support/avireader.h"
#include "support/errors.h"
#include "support/fulldisk.h"
#include "support/scratchfolder.h"
#include "ui/printing/aviwriter.h"
#include "ui/printing/videocapture.h"

using testing::HasSubstr;

namespace {

class VideoTest : public testing::Test {
protected:
    bool Start(int codec = KtVideoCapture::kUncompressed) {
        return video.Initialise(folder.File("film.avi").c_str(), 101, 75, 25, codec);
    }
    /// Blue, but for the top left pixel.
    static wxImage Frame(unsigned char red) {
        wxImage image(101, 75);
        image.SetRGB(wxRect(image.GetSize()), 0, 0, 255);
        image.SetRGB(0, 0, red, 2, 3);
        return image;
    }
    AviReader Film() const { return AviReader(folder.Read("film.avi")); }

    ScratchFolder folder;
    KtVideoCapture video;
};

TEST_F(VideoTest, FramesArePaddedWithBlackAndIndexed) {
    EXPECT_FALSE(video.AddNextFrame(Frame(0)));
    ASSERT_TRUE(Start());
    EXPECT_TRUE(video.AddNextFrame(Frame(0x10)));
    EXPECT_EQ(Film().Number("avih", 4), 1u) << "playable, should the program end now";
    EXPECT_TRUE(video.AddNextFrame(Frame(0x20)));
    video.Release();

    const AviReader film = Film();
    EXPECT_EQ(film.Width(), 104);
    EXPECT_EQ(film.Height(), 76);
    EXPECT_EQ(film.chunks.at("strh").substr(0, 8), "vidsDIB ");
    EXPECT_EQ(film.Number("strh", 6), 25u);
    EXPECT_EQ(film.Number("strh", 8), 2u);
    EXPECT_EQ(film.Pixel(0, 0, 0), 0x100203u);
    EXPECT_EQ(film.Pixel(1, 0, 0), 0x200203u);
    EXPECT_EQ(film.Pixel(1, 100, 74), 0x0000ffu);
    EXPECT_EQ(film.Pixel(1, 101, 74), 0u);
    EXPECT_EQ(film.Pixel(1, 100, 75), 0u);

    const std::string bytes = folder.Read("film.avi");
    const std::size_t second = bytes.find("movi") + film.Number("idx1", 6);
    EXPECT_EQ(bytes.substr(second + 8, film.Number("idx1", 7)), film.frames[1]);
}

TEST_F(VideoTest, AFullDiskEndsTheRecordingAndKeepsItsFrames) {
    constexpr int kTwoFrames = 248 + 2 * (8 + 104 * 76 * 4);
    for (const int spare : {0, 20, 5000}) {
        ASSERT_TRUE(Start());
        {
            const FullDisk disk(kTwoFrames + spare);
            EXPECT_TRUE(video.AddNextFrame(Frame(1)));
            EXPECT_TRUE(video.AddNextFrame(Frame(2)));
            EXPECT_FALSE(video.AddNextFrame(Frame(3)));
        }
        EXPECT_THAT(TakeError(), HasSubstr("video capture failed."));
        EXPECT_FALSE(video.AddNextFrame(Frame(4)));

        const AviReader film = Film();
        EXPECT_EQ(film.frames.size(), 2u);
        EXPECT_EQ(film.Number("avih", 4), 2u);
        EXPECT_EQ(film.chunks.contains("idx1"), spare == 5000);
        EXPECT_EQ(film.Number("avih", 3) != 0, spare == 5000);
    }
}

TEST_F(VideoTest, AFrameOfAnotherSizeEndsTheRecording) {
    ASSERT_TRUE(Start());
    video.AddNextFrame(Frame(1));
    EXPECT_FALSE(video.AddNextFrame(wxImage(104, 76)));
    EXPECT_THAT(TakeError(), HasSubstr("video capture failed."));
    EXPECT_FALSE(video.IsOpen());
    EXPECT_EQ(Film().frames.size(), 1u);
}

TEST_F(VideoTest, TheFileStaysWithinTheLimitOfItsFormat) {
    constexpr std::size_t kLimit = 1000;
    {
        AviWriter file(4, 2, 25, kLimit);
        ASSERT_TRUE(file.Open(folder.File("film.avi").c_str()));
        while (file.HasRoomForFrame()) ASSERT_TRUE(file.AddFrame(std::vector<std::uint8_t>(32)));
    }
    EXPECT_LE(folder.Read("film.avi").size(), kLimit);
    EXPECT_EQ(Film().frames.size(), 13u);
}

TEST_F(VideoTest, ARecordingThatCannotBeginSaysWhyAndSparesTheOldFile) {
    folder.Write("film.avi", "old");
    EXPECT_FALSE(Start('X' | 'V' << 8 | 'I' << 16 | 'D' << 24));
    EXPECT_THAT(TakeError(), HasSubstr("compression method could not be used"));
    EXPECT_FALSE(video.Initialise(folder.File("film.avi").c_str(), 10, 10, 0, -1));
    EXPECT_THAT(TakeError(), HasSubstr("could not be created"));
    EXPECT_EQ(folder.Read("film.avi"), "old");

    EXPECT_FALSE(video.Initialise(folder.File("no/100%s.avi").c_str(), 10, 10, 25, -1));
    EXPECT_THAT(TakeError(), HasSubstr("no/100%s.avi could not be opened."));
}

}  // namespace
