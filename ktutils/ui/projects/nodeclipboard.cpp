#include "ui/projects/nodeclipboard.h"

#include <wx/app.h>
#include <wx/clipbrd.h>

#include <optional>

#include "common/errors/kterror.h"
#include "common/ktglobals.h"
#include "ui/projects/ktprojman.h"
#include "ui/toolkit/wxtext.h"

namespace {

constinit KTString copiedNodePath;
ktCopiedNode copiedNode;

/// The system clipboard, open for as long as this lives. A program without windows has none.
class OpenSystemClipboard {
public:
    OpenSystemClipboard() : open_(Exists() && !wxTheClipboard->IsOpened() && wxTheClipboard->Open()) {}
    ~OpenSystemClipboard() {
        if (open_) wxTheClipboard->Close();
    }
    OpenSystemClipboard(const OpenSystemClipboard&) = delete;
    OpenSystemClipboard& operator=(const OpenSystemClipboard&) = delete;

    static bool Exists() { return wxAppConsole::GetInstance() && wxAppConsole::GetInstance()->IsGUI(); }

    void SetText(std::string_view text) const {
        if (open_) wxTheClipboard->SetData(new wxTextDataObject(ToWx(text)));
    }

    std::optional<std::string> Text() const {
        wxTextDataObject data;
        const bool offersText =
            open_ && (wxTheClipboard->IsSupported(wxDF_UNICODETEXT) || wxTheClipboard->IsSupported(wxDF_TEXT));
        if (!offersText || !wxTheClipboard->GetData(data)) return std::nullopt;
        return FromWx(data.GetText());
    }

private:
    bool open_;
};

}  // namespace

const ktCopiedNode& ktGetCopiedNode() {
    static const ktCopiedNode none;
    return copiedNode.block.Text() == localClipboardBlock.Text() ? copiedNode : none;
}

void ktSetCopiedNode(ktCopiedNode copied) {
    copiedNode = std::move(copied);
}

bool ktCopyBlockToLocalClipboard(const TextBlock& block) {
    localClipboardBlock = block;
    return true;
}

bool ktGetBlockFromLocalClipboard(TextBlock& block) {
    block = localClipboardBlock;
    return true;
}

void ktClearClipboard() {
    if (OpenSystemClipboard::Exists() && wxTheClipboard->IsOpened()) wxTheClipboard->Close();
    localClipboardBlock = TextBlock();
    copiedNodePath = "";
    copiedNode = {};
}

bool ktCopyPrjNodeRefToClipboard(const ktProjectNode* node) {
    if (!node) return false;
    copiedNodePath = getAbsolutePathName(node);
    return !copiedNodePath.Empty();
}

ktProjectNode* ktGetPrjNodeRefFromClipboard() {
    const ktProjectManager* manager = ktProjectManager::getProjectManager();
    return manager && !copiedNodePath.Empty() ? manager->FindNode(copiedNodePath) : nullptr;
}

KTString ktGetClipboardNodePath() {
    return copiedNodePath;
}

void ktSetClipboardNodePath(const KTString& path) {
    copiedNodePath = path;
}

bool ktExportCB() {
    if (!localClipboardBlock.Text().empty()) OpenSystemClipboard().SetText(localClipboardBlock.Text());
    return false;
}

bool ktImportCB() {
    const std::optional<std::string> text = OpenSystemClipboard().Text();
    return text && ktLoadIntoBlock(localClipboardBlock, *text);
}

TextBlock ktReadSystemClipboard() {
    const ErrorSetAside earlier;
    TextBlock block;
    if (const std::optional<std::string> text = OpenSystemClipboard().Text(); text && !ktLoadIntoBlock(block, *text))
        block = TextBlock();
    error.reset();  // any text may lie there
    return block;
}

bool ktCopyBlockToClipboard(const TextBlock& block) {
    ktCopyBlockToLocalClipboard(block);
    return ktExportCB();
}

bool ktGetBlockFromClipboard(TextBlock& block) {
    return ktImportCB() && ktGetBlockFromLocalClipboard(block);
}

bool ktLoadIntoBlock(TextBlock& block, TextView text) {
    block.LoadBlock(ktConvertFromClipboardFormat(text).Chars());
    return !error;
}

KTString ktConvertFromClipboardFormat(TextView text) {
    KTString converted = text;
    converted.GSub("\r\n", "\n");
    return converted;
}
