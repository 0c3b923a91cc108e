/*
 * Cuts blocks out of a text, reads their headers and writes new ones. Nesting is decided by
 * ktNestingStep alone, from the first word of each line, so loading, searching for the end and
 * writing all depend on "begin" and "end" standing first on their lines. LoadBlock finds the end
 * line, shares that stretch of the source's text and parses the header; the Check and Start
 * methods then compare the header and move to the body. Writing runs from StartWrite through the
 * body to EndWrite, with the previous text held in oldCopy_ as the source of comments. Body
 * positions count from the block's own start.
 */
#include "common/files/textblock.h"

#include "common/errors/kterror.h"
#include "common/files/blocklines.h"
#include "common/text/ascii.h"
#include "common/text/excerpt.h"
#include "common/text/numbertext.h"
#include "common/text/utf8.h"

#include <algorithm>
#include <vector>

namespace {

constexpr std::size_t npos = std::string_view::npos;
constexpr std::size_t kMaxTypeLength = 31;
constexpr std::size_t kMaxNameLength = 255;
constexpr int kBodyIndent = 2;
constexpr std::string_view kBegin = "begin";
constexpr std::string_view kEnd = "end";

/// With its line end.
std::string_view FirstLine(std::string_view text) {
    const std::size_t lineFeed = text.find('\n');
    return lineFeed == npos ? text : text.substr(0, lineFeed + 1);
}

// The word has to be followed by white space or the end of the text, so "endless" and "begin<" do
// not count. Only the text is lowered, which is why the word must be passed in lower case.
bool StartsWithWord(std::string_view text, std::string_view lowerCaseWord) {
    if (text.size() < lowerCaseWord.size()) return false;
    for (std::size_t i = 0; i < lowerCaseWord.size(); ++i)
        if (ToAsciiLower(text[i]) != lowerCaseWord[i]) return false;
    return text.size() == lowerCaseWord.size() || IsAsciiSpace(text[lowerCaseWord.size()]);
}

/// Has a buffer deliver every line, and then skip comments again if it did before.
class CommentSkippingOff {
public:
    // wasOn_ gets its value in the initializer list, before the body switches skipping off; read
    // any later, the old setting would be lost.
    explicit CommentSkippingOff(const FBuff& buffer) : buffer_(buffer), wasOn_(buffer.SkipsComments()) {
        buffer_.SkipComments(false);
    }
    ~CommentSkippingOff() { buffer_.SkipComments(wasOn_); }

private:
    const FBuff& buffer_;
    bool wasOn_;
};

/// The name in quotes that the text begins with. Quotes inside a name are written as they are, so the closing one is
/// the first that only a comment follows; failing that, the first of all.
std::string_view QuotedName(std::string_view text) {
    text = Trimmed(text);
    if (!text.starts_with('"')) return {};
    text.remove_prefix(1);
    // With "a "b" c" // note, the quotes around b are passed over because more name follows them,
    // and the one after c is taken because only a comment does, which gives a "b" c.
    for (std::size_t quote = text.find('"'); quote != npos; quote = text.find('"', quote + 1)) {
        const std::string_view rest = WithoutLeadingSpace(text.substr(quote + 1));
        if (rest.empty() || rest.starts_with("//")) return text.substr(0, quote);
    }
    // Without a closing quote, find gives npos and the whole rest of the line becomes the name.
    return text.substr(0, text.find('"'));
}

/// The first line of a text, cut so that a message which quotes it stays readable.
KTString HeaderForMessage(std::string_view text) {
    return Excerpt(FirstLine(text));
}

}  // namespace

int ktNestingStep(std::string_view line) {
    line = WithoutLeadingSpace(line);
    // The difference of two bools: 1 for a "begin" line, -1 for an "end" line, 0 for any other.
    return StartsWithWord(line, kBegin) - StartsWithWord(line, kEnd);
}

bool ktIsBlankOrComment(std::string_view line) {
    return Trimmed(line).empty() || Trimmed(line).starts_with("//");
}

std::optional<TextBlock> ktTakeBlock(FBuff& source) {
    const unsigned start = source.getPosn();
    if (TextBlock block; block.LoadBlock(source)) return block;
    // LoadBlock consumes a line that is no header. Going back lets the caller read that line as
    // ordinary data.
    source.setPosn(start);
    return std::nullopt;
}

std::string ktDefinitionText(std::string_view name, std::string_view value) {
    std::string text(name);
    // A definition named end, written as "end = 5", would be taken for an end line. In "end= 5"
    // the word is followed by '=' and not by white space, so the nesting stays intact.
    text += ktNestingStep(name) == 0 ? " = " : "= ";
    return text.append(value);
}

std::string ktUnindented(const TextBlock& block) {
    const std::string_view text = block.Text();
    // The search starts before the final line feed and so finds the one that precedes the last
    // line. When there is none, npos + 1 wraps to 0 and the text is a single line.
    const std::string_view endLine = text.substr(text.rfind('\n', text.size() - 2) + 1);
    const std::size_t indent = endLine.find_first_not_of(' ');

    std::string result;
    for (std::size_t start = 0, end; start < text.size(); start = end + 1) {
        end = std::min(text.find('\n', start), text.size());
        std::string_view line = text.substr(start, end - start);
        // The end line sets how much is cut, but no more than a line's own leading spaces. With
        // the end line indented by 4, a line indented by 6 keeps 2 and one indented by 3 keeps
        // none. The size is the limit for a line of spaces only, where find_first_not_of gives
        // npos.
        line.remove_prefix(std::min({indent, line.find_first_not_of(' '), line.size()}));
        result.append(line).push_back('\n');
    }
    return result;
}

// oldCopy_ has a single owner and stays behind, so a copy starts without a previous text of its
// own.
TextBlock::TextBlock(const TextBlock& other)
    : FBuff(other), header_(other.header_), bodyPosn_(other.bodyPosn_), bodyEndPosn_(other.bodyEndPosn_) {}

TextBlock& TextBlock::operator=(const TextBlock& other) {
    // Without this test, assigning a block to itself while it is being written would drop its
    // oldCopy_.
    if (this == &other) return *this;
    FBuff::operator=(other);
    header_ = other.header_;
    bodyPosn_ = other.bodyPosn_;
    bodyEndPosn_ = other.bodyEndPosn_;
    oldCopy_.reset();
    return *this;
}

// Loading

/// Where the end line starts of the block whose header was just read. The blocks inside are noted on the way, so that a
/// text is searched once however deep they nest.
std::optional<std::size_t> TextBlock::FindEndLine(const FBuff& source) {
    const std::string_view text = source.Text();
    const char* const body = text.data() + source.getPosn();
    // Keys and values are addresses in the text, not offsets, so they hold for any buffer that
    // views the same memory, wherever its own text starts.
    EndLines& endLines = KnownEndLines(source);
    if (const auto known = endLines.find(body); known != endLines.end()) return known->second - text.data();

    // A stack of the bodies still open, with the wanted block at the bottom. An end line met while
    // others are open closes the innermost, which is noted and popped; met with only the bottom
    // one left, it is the answer.
    std::vector<const char*> openBodies{body};
    for (std::string_view rest = text.substr(source.getPosn()); !rest.empty();) {
        const std::string_view line = FirstLine(rest);
        rest.remove_prefix(line.size());
        const int step = ktNestingStep(line);
        if (step > 0) openBodies.push_back(rest.data());
        if (step >= 0) continue;
        if (openBodies.size() == 1) return line.data() - text.data();
        endLines.emplace(openBodies.back(), line.data());
        openBodies.pop_back();
    }
    return std::nullopt;
}

bool TextBlock::LoadBlock(FBuff& source) {
    const CommentSkippingOff everyLine(source);
    const std::size_t start = source.getPosn();
    // The header line is consumed here even when it turns out to be none; ktTakeBlock relies on
    // being able to undo that by position.
    if (ktNestingStep(TextView(source.gets())) != 1) return false;

    const std::size_t body = source.getPosn();
    // FindEndLine expects the position at the start of the body, where gets has just left it. It
    // searches the text directly and reads no line from the source, so the header can still be
    // quoted below.
    const std::optional<std::size_t> endLine = FindEndLine(source);
    if (!endLine) {
        source.setPosn(start);
        error.set("Missing \"end\" in block beginning\r\n%s\r\n", HeaderForMessage(source.getLastLine()).Chars());
        return false;
    }
    const std::size_t end = *endLine + FirstLine(source.Text().substr(*endLine)).size();
    source.setPosn(end);
    // Holds only until the return, when everyLine puts the caller's own setting back.
    source.SkipComments(true);

    ShareText(source, start, end - start);
    // Positions become relative to the block. If it starts at 100 in the source, with the body at
    // 120 and the end line at 150, they are 20 and 50.
    bodyPosn_ = body - start;
    bodyEndPosn_ = *endLine - start;
    ParseHeader(Text().substr(0, bodyPosn_));
    return true;
}

bool TextBlock::LoadBlock(const char* text) {
    FBuff source{std::string(TextView(text))};
    return LoadBlock(source);
}

void TextBlock::ParseHeader(std::string_view line) {
    header_.type.clear();
    // Version 0.0 stands for a header without a signature. It also makes Loaded() true, which
    // takes -1 in both numbers to mean that nothing was loaded.
    header_.major = header_.minor = 0;
    // The cut by length assumes that the line starts with "begin", as LoadBlock has checked.
    const std::string_view rest = WithoutLeadingSpace(WithoutLeadingSpace(line).substr(kBegin.size()));
    const std::size_t close = rest.find('>');
    if (!rest.starts_with('<') || close == npos) return;

    // From <cell(2.13)> this leaves cell(2.13). The type is cell, the version text is "2.13)", and
    // the numbers are read from "2.13)" and from "13)" behind the point. A signature without a
    // parenthesis is all type and keeps 0.0; one without a point gets minor 0.
    const std::string_view signature = rest.substr(1, close - 1);
    const std::size_t parenthesis = signature.find('(');
    header_.type = Utf8Prefix(signature.substr(0, parenthesis), kMaxTypeLength);
    if (parenthesis != npos) {
        const std::string_view version = signature.substr(parenthesis + 1);
        const std::size_t point = version.find('.');
        header_.major = atoI(version);
        header_.minor = point == npos ? 0 : atoI(version.substr(point + 1));
    }
    header_.name = Utf8Prefix(QuotedName(rest.substr(close + 1)), kMaxNameLength);
}

char* TextBlock::getHeader() const {
    return KeepAsLastLine(FirstLine(Text()));
}

// Type and version

bool TextBlock::IsType(const char* type) const {
    return EqualsIgnoringCase(header_.type, type);
}

bool TextBlock::IsVersion(int major, int minLo, int minHi) const {
    if (header_.major != major) return false;
    // For 2.3, the limits (2, 3) and (2, 0, 4) both fit, while (2, 0, 2) does not.
    return minLo < 0 || (header_.minor >= minLo && header_.minor <= (minHi < 0 ? minLo : minHi));
}

bool TextBlock::VersionAtLeast(int major, int minor) const {
    // Minors count only between equal majors: 3.0 is at least 2.9, although its minor is smaller.
    return header_.major != major ? header_.major > major : header_.minor >= minor;
}

void TextBlock::eCheckType(const char* type) const {
    if (error || IsType(type)) return;
    error.set("Expected \"begin <%s(?.?)>\" in block beginning\r\n%s\r\n", type, HeaderForMessage(Text()).Chars());
}

void TextBlock::eCheckVersion(int major, int minLo, int minHi) const {
    if (error || IsVersion(major, minLo, minHi)) return;
    // For a range the message names its upper end, so limits of 0 to 4 in major 2 are reported as
    // (2.4).
    error.set("Expected version (%d.%d) in block beginning\r\n%s\r\n", major, minHi < 0 ? minLo : minHi,
              HeaderForMessage(Text()).Chars());
}

void TextBlock::eCheckSig(const TBlockSig& sig) const {
    if (error) return;
    // The type is compared first, since a version says nothing about a block of another type.
    if (!IsType(sig))
        error.set("Expected \"begin <%s(%d.%d)>\" in block beginning\r\n%s\r\n", sig.type, sig.major, sig.minor,
                  HeaderForMessage(Text()).Chars());
    else if (!IsVersion(sig))
        error.set("Expected block version (%d.%d) in block beginning\r\n%s\r\n", sig.major, sig.minor,
                  HeaderForMessage(Text()).Chars());
}

// Reading

bool TextBlock::CheckLoaded() const {
    if (!Loaded()) CodeError("TextBlock::LoadBlock not called?", __FILE__, __LINE__);
    return Loaded();
}

void TextBlock::GotoFirstDataLine() const {
    GotoBody();
    SkipComments(true);
}

bool TextBlock::CheckStartRead(const TBlockSig& sig, bool checkVersion) {
    if (!CheckLoaded()) return false;
    if (!IsType(sig)) {
        SyntaxErr("Unexpected type in block beginning: %s   required type: %s\n", HeaderForMessage(Text()).Chars(),
                  sig.type);
        return false;
    }
    if (checkVersion && !IsVersion(sig)) {
        SyntaxErr("Unexpected version in block beginning: %s   required version: %d.%d\n",
                  HeaderForMessage(Text()).Chars(), sig.major, sig.minor);
        return false;
    }
    GotoFirstDataLine();
    return true;
}

bool TextBlock::CheckStartReadUpTo(const TBlockSig& current, int oldestMinor) {
    // The version is left out of this check so that older minors get through to the range test.
    // With a current version of 3.4 and oldestMinor 2, 3.2 to 3.4 pass, while 3.1, 3.5 and 2.4 are
    // refused.
    if (!CheckStartRead(current, false)) return false;
    return IsVersion(current.major, oldestMinor, current.minor) || RefuseVersion(current);
}

bool TextBlock::RefuseVersion(const TBlockSig& current) const {
    SyntaxErr("Unsupported version in block beginning: %s   current version: %d.%d\n", HeaderForMessage(Text()).Chars(),
              current.major, current.minor);
    return false;
}

// After a mismatch the position stays where it was, so callers have to look at `error` before they
// read the body.
void TextBlock::StartRead(const TBlockSig& sig, bool checkVersion) {
    if (!CheckLoaded()) return;
    if (!IsType(sig))
        eCheckType(sig.type);
    else if (checkVersion && !IsVersion(sig))
        eCheckVersion(sig.major, sig.minor);
    else
        GotoFirstDataLine();
}

int TextBlock::getNBodyLines() const {
    // Counting moves the block's one read position, so it is saved here and restored below.
    // Comment lines are counted unless the block is skipping them.
    const std::size_t position = getPosn();
    GotoBody();
    if (SkipsComments()) GotoFirstDataLine();
    int count = 0;
    for (; !EOB(); NextLine()) ++count;
    setPosn(position);
    return count;
}

// Writing

void TextBlock::StartWrite(const TBlockSig& sig, const char* name, const char* templateText) {
    // The arguments may point into this block's last line.
    const KTString newName = name;
    // The copy has to be made before unalloc drops the text that it is taken from.
    oldCopy_ = getLen() > 0 ? std::make_unique<FBuff>(*this) : std::make_unique<FBuff>(KTString(templateText).Str());
    oldCopy_->setPosn(0);
    oldCopy_->SkipComments(false);
    oldCopy_->SkipWhitespace(true);
    // Moves past the old header line, so that the comments taken over start with those of the
    // body.
    oldCopy_->NextLine();

    unalloc();
    // The header is written without a comment source and without indent; both are set for the body
    // only afterwards.
    setCommentSrc(nullptr);
    setBlockIndent(0);
    setHeader(sig, newName);

    setBlockIndent(kBodyIndent);
    setCommentSrc(oldCopy_.get());
    CarryCommentLines();
}

void TextBlock::setHeader(const TBlockSig& sig, const char* name) {
    WriteLine(MakeTBlockHeader(sig, name));
    // The body is taken to start right behind this line, so the header must be the first thing
    // written into the text.
    bodyPosn_ = getLen();
    setName(name);
    setType(sig.type);
    header_.major = sig.major;
    header_.minor = sig.minor;
}

void TextBlock::setName(const char* name) {
    header_.name = TextView(name);
}

void TextBlock::setType(const char* type) {
    header_.type = Utf8Prefix(TextView(type), kMaxTypeLength);
}

void TextBlock::EndWrite() {
    // The comment source points into oldCopy_, so it is detached before the copy is freed.
    setCommentSrc(nullptr);
    oldCopy_.reset();
    AppendEnd();
}

void TextBlock::AppendEnd() {
    // An unfinished body line is closed first; "end" written behind it would not be the first word
    // of its line, and the block would have no end when loaded.
    FinishLine();
    bodyEndPosn_ = getLen();
    setBlockIndent(0);
    Append("end\n");
}

char* TextBlock::MakeTBlockHeader(const TBlockSig& sig, const char* name) {
    std::string line = ktFormat("begin <%s(%d.%d)>", sig.type, sig.major, sig.minor).Str();
    if (!TextView(name).empty()) line.append(" \"").append(name).append("\"");
    // A line break in the name would turn its rest into lines of the body.
    std::ranges::replace_if(
        line, [](char c) { return c == '\n' || c == '\r'; }, ' ');

    static std::string header;
    // Assigned only once the line is complete, so the name may itself point into the result of the
    // previous call.
    header = std::move(line) + '\n';
    return header.data();
}
