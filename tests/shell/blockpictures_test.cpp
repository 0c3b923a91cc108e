#include <gmock/gmock.h>
#include <wx/image.h>

#include "circuit/blocks/vqbbbitmaps.h"
#include "support/errors.h"
#include "support/scratchfolder.h"

namespace {

/// Black, 32 x 20, with a red top left corner.
wxImage Marked() {
    wxImage image(32, 20);
    image.SetRGB(wxRect(0, 0, 4, 4), 255, 0, 0);
    return image;
}

TEST(BlockPictures, AToolIsScaledAndAFileThatIsNoPictureChangesNothing) {
    const ScratchFolder folder;
    Marked().SaveFile(folder.File("tool.bmp"), wxBITMAP_TYPE_BMP);
    folder.Write("text.bmp", "BM but no more");

    VqBBPicture picture(VqBBPicture::Kind::kTool);
    ASSERT_TRUE(picture.Load(folder.File("tool.bmp"), folder.Path().string()));
    EXPECT_FALSE(picture.Load("text.bmp", folder.Path().string()));
    EXPECT_THAT(TakeError(), testing::EndsWith("/text.bmp\nFile is non-existent or invalid.\n"));
    EXPECT_EQ(picture.GetPath(), "tool.bmp");
    EXPECT_EQ(picture.GetBitmap()->GetSize(), wxSize(16, 16));

    EXPECT_TRUE(picture.Load("", ""));
    EXPECT_EQ(picture.GetBitmap(), nullptr);
}

TEST(BlockPictures, TurnAnticlockwiseByWholeQuarters) {
    const std::pair<double, wxPoint> cases[] = {
        {100, {0, 31}}, {-270, {0, 31}}, {180, {31, 19}}, {-90, {19, 0}}, {360, {0, 0}}};
    for (const auto& [degrees, corner] : cases)
        EXPECT_EQ(RotateBitmap90(Marked(), degrees).ConvertToImage().GetRed(corner.x, corner.y), 255) << degrees;
}

}  // namespace
