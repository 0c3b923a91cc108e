/*
 * Checks how pictures and layouts are found, drawn and loaded, both from the library's module and
 * from a small one defined here with known contents. A lookup goes by kind and name within the
 * module it is given, so the same name can succeed in one and fail in another. Layouts are read
 * first and created by name afterwards.
 */
#include <gmock/gmock.h>
#include <wx/wx.h>

#include "support/scratchfolder.h"
#include "support/windows.h"
#include "ui/toolkit/layouts.h"
#include "ui/toolkit/pictures.h"
#include "ui/toolkit/splashwindow.h"

namespace {

// The two halves of the picture differ by a single step of red, which the mask test relies on, and
// its 400 by 300 pixels give the size of the splash window. The layout breaks off in mid-element
// so that loading it fails.
constexpr ktResourceFile kFiles[] = {
    {ktResourceKind::kPicture, "Stripes",
     R"(<svg width="400" height="300"><path d="M0 0h200v300H0z" fill="#f00"/><path d="M200 0h200v300H200z" fill="#fe0000"/></svg>)"},
    {ktResourceKind::kLayout, "broken", "<resource><object"}};
constexpr ktResourceModule kModule{kFiles};

}  // namespace

TEST(Resources, EveryPictureOfTheLibraryDrawsSomething) {
    auto* frame = new wxFrame(nullptr, wxID_ANY, "Pictures");
    auto* panel = new wxPanel(frame);
    auto* icons = new wxGridSizer(16, 8, 8);
    auto* all = new wxBoxSizer(wxVERTICAL);
    all->Add(icons, wxSizerFlags().Border());
    for (const ktResourceFile& file : ktGetResourceFiles(ktCoreDLLInstanceHandle)) {
        if (file.kind != ktResourceKind::kPicture || file.name == "idb_blank") continue;
        const wxBitmap bitmap = ktGetBitmap(file.name, ktCoreDLLInstanceHandle);
        const wxImage image = bitmap.ConvertToImage();
        // Has to end the test on failure, because GetAlpha returns null for an image without alpha
        // and the next line would read through it.
        ASSERT_TRUE(image.HasAlpha()) << file.name;
        // A picture that draws nothing still gives a valid bitmap, so the largest alpha value is
        // what tells.
        EXPECT_GT(std::ranges::max(std::span(image.GetAlpha(), image.GetWidth() * image.GetHeight())), 0) << file.name;
        (bitmap.GetWidth() <= 32 ? static_cast<wxSizer*>(icons) : all)
            ->Add(new wxStaticBitmap(panel, wxID_ANY, bitmap));
    }
    panel->SetSizerAndFit(all);
    frame->Fit();
    ASSERT_TRUE(ShowAndActivate(*frame));
    KeepScreenshot(*frame, "pictures");
}

TEST(Resources, NamesBelongToTheirModuleInAnyCase) {
    EXPECT_EQ(ktGetBitmap("COPY", ktCoreDLLInstanceHandle).GetSize(), wxSize(16, 16));
    // The picture is 400 by 300, yet the icon comes in icon size.
    EXPECT_EQ(ktGetIcon("stripes", &kModule).GetSize(), wxSize(16, 16));
    EXPECT_TRUE(ktGetCursor("IDC_magnifier_minus", ktCoreDLLInstanceHandle).IsOk());
    EXPECT_EQ(ktLoadUserResource("BROKEN", "WXRDATA", &kModule), kFiles[1].text);
    // The name exists, but as a picture and not as a layout.
    EXPECT_EQ(ktLoadUserResource("stripes", "WXRDATA", &kModule), std::nullopt);

    // Silences the log up to the end of the test, so it stands behind the lookups that must
    // succeed.
    const wxLogNull expectedWarnings;
    EXPECT_FALSE(ktGetBitmap("COPY", nullptr).IsOk());
    EXPECT_FALSE(ktGetMaskedBitmap("COPY", &kModule).IsOk());
    EXPECT_FALSE(ktGetIcon("COPY", &kModule).IsOk());
    EXPECT_FALSE(ktGetCursor("COPY", &kModule).IsOk());
}

TEST(Resources, ATintKeepsItsHue) {
    const wxImage folder = ktGetBitmap("folder", ktCoreDLLInstanceHandle).ConvertToImage();
    EXPECT_LT(folder.GetAlpha(8, 9), 100);
    // Were the red still multiplied by an alpha below 100, it could not exceed 90; 0xe5 is 229.
    // The margin leaves room for rounding at so faint a pixel.
    EXPECT_NEAR(folder.GetRed(8, 9), 0xe5, 6);
}

TEST(Resources, OnlyTheExactMaskColourIsTransparent) {
    const wxImage image = ktGetMaskedBitmap("stripes", &kModule).ConvertToImage();
    // The left half has the mask colour #f00; the right one, #fe0000, stays opaque.
    EXPECT_TRUE(image.IsTransparent(100, 100));
    EXPECT_FALSE(image.IsTransparent(300, 100));
}

TEST(Resources, LayoutsComeFromFilesAndBadOnesAreNamed) {
    const ScratchFolder folder;
    EXPECT_TRUE(ktResourceParseFile(folder.Write("menu.xrc", R"(<resource version="2.5.3.0">
        <object class="wxMenu" name="Menu_One"><object class="wxMenuItem" name="4711">
        <label>One</label><bitmap stock_id="apply"/></object></object></resource>)")));
    const std::unique_ptr<wxMenu> menu = ktCreateMenu("MENU_ONE");
    ASSERT_TRUE(menu);
    EXPECT_TRUE(menu->FindItem(4711)->GetBitmap().IsOk());
    // The name belongs to a menu, which does not serve as a menu bar.
    EXPECT_FALSE(ktCreateMenuBar("MENU_ONE"));
    EXPECT_FALSE(ktResourceParseFile(folder.File("missing.xrc")));

    std::string chapter;
    EXPECT_FALSE(ktLoadLayouts(&kModule, &chapter));
    EXPECT_EQ(chapter, "broken");
}

TEST(Resources, TheSplashWindowStandsAboveTheCentre) {
    // The splash window is given no module, so its picture comes from the program's. The setting
    // is taken back at once to keep it from the other tests.
    ktSetProgramModule(&kModule);
    const ktSplashWindow splash("stripes", 0.5, 0);
    ktSetProgramModule(nullptr);

    const wxSize screen = wxGetDisplaySize();
    // The factor 0.5 puts the left edge at half the width, and the top lies a sixteenth of the
    // height above centre. On 1920 by 1080 that is x 960 and y 390 - 67 = 323.
    const wxRect expected(screen.x / 2, (screen.y - 300) / 2 - screen.y / 16, 400, 300);
    EXPECT_TRUE(WaitFor([&] { return splash.IsShownOnScreen() && splash.GetScreenRect() == expected; }));
}
