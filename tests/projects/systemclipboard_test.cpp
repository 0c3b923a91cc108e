#include <gmock/gmock.h>
#include <wx/clipbrd.h>

#include "support/errors.h"
#include "ui/projects/nodeclipboard.h"
#include "ui/toolkit/wxtext.h"

namespace {

constexpr char kBlock[] = "begin <part(1.0)> \"µ\"\n  a\rb\nend\n";

void Offer(std::string_view text) {
    const wxClipboardLocker open;
    wxTheClipboard->SetData(new wxTextDataObject(ToWx(text)));
}

std::string NodeClipboardText() {
    TextBlock block;
    ktGetBlockFromLocalClipboard(block);
    return std::string(block.Text());
}

TEST(SystemClipboard, CarriesABlockThereAndBack) {
    TextBlock sent, received;
    ASSERT_TRUE(ktLoadIntoBlock(sent, kBlock));
    ktCopyBlockToClipboard(sent);
    ktClearClipboard();
    ktExportCB();  // an empty node clipboard must not wipe the text

    ASSERT_TRUE(ktGetBlockFromClipboard(received));
    EXPECT_EQ(received.Text(), kBlock);
    EXPECT_STREQ(received.getName(), "µ");
}

TEST(SystemClipboard, OnlyAWholeBlockReplacesTheNodeClipboard) {
    Offer("begin <part(1.0)> \"µ\"\r\n  a\rb\r\nend\r\n");
    EXPECT_TRUE(ktImportCB());
    EXPECT_EQ(NodeClipboardText(), kBlock);

    Offer("some words");
    EXPECT_TRUE(ktImportCB());
    Offer("begin <part(1.0)>\n  cut short\n");
    EXPECT_FALSE(ktImportCB());
    EXPECT_THAT(TakeError(), testing::HasSubstr("Missing \"end\""));
    EXPECT_EQ(NodeClipboardText(), kBlock);
}

}  // namespace
