#include "ui/nodes/textnode.h"

#include "common/commands/ktcommand.h"
#include "common/files/textblock.h"

namespace {

constexpr char kLineMark = '>';

/// A carriage return alone ends a line too when a file is read: what follows it would stand there without its mark.
FBuff InLines(KTString text) {
    text.GSub("\r\n", "\n");
    text.GSub('\r', "\n");
    return FBuff(text.Str());
}

}  // namespace

ktTextNode& ktTextNode::operator=(const ktTextNode& other) {
    Assign(other);
    text_ = other.text_;
    return *this;
}

void ktTextNode::setText(KTString text) {
    text_ = std::move(text);
    RaisePropChanged(getEventNode());
}

void ktTextNode::AppendText(const KTString& text) {
    CollectEdits();
    text_ += text;
    RaisePropChanged(getEventNode());
}

void ktTextNode::CollectEdits() const {
    if (editCollector_) editCollector_();
}

void ktTextNode::PublishText() {
    PublishVar("text", text_, "entire text", kReadOnly);
    PublishFunction("appendtext", &ktTextNode::AppendText, "(string): append a string");
    PublishFunction("cleartext", &ktTextNode::ClearText, "(): clear contents");
}

bool ktTextNode::StartReading(TextBlock& block, const TBlockSig& sig) {
    block.StartRead(sig);
    return block.IsType(sig) && block.IsVersion(sig);
}

void ktTextNode::FinishReading(TextBlock& block) {
    ClearNodes();
    text_ = "";
    while (!block.EOB()) {
        if (KeepBlockAmongLines(block)) continue;
        const std::string_view line = block.NextLine();
        const std::size_t mark = line.find(kLineMark);
        if (mark != line.npos) text_ += line.substr(mark + 1);
        KeepUnreadLine(line.substr(0, mark));
    }
    block.EndRead();
}

void ktTextNode::StartWriting(TextBlock& block, const TBlockSig& sig) const {
    CollectEdits();
    block.unalloc();  // comments of an earlier text are not carried over
    block.StartWrite(sig, getName());
}

bool ktTextNode::FinishWriting(TextBlock& block) {
    const FBuff lines = InLines(text_);
    for (std::string_view line; !(line = lines.NextLine()).empty();) block.Append(KTString(kLineMark) + line);
    const bool written = WriteChildNodes(block);
    block.EndWrite();
    return written;
}
