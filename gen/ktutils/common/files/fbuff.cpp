/*
 * Holds text that is written and read line by line. Copies of an FBuff share one storage and each
 * sees its part through text_; appending first gives the buffer a storage of its own, unless it
 * already owns all of one. Reading moves position_, and the calls that return char* keep their
 * line in a single buffer that the next such call overwrites. With a comment source set, WriteLine
 * weaves the comments of that text into the new one.
 */
#include "common/files/fbuff.h"

#include "common/files/ktfiles.h"
#include "common/files/replacefile.h"
#include "common/text/numbertext.h"

#include <algorithm>
#include <cstdarg>
#include <utility>

namespace {

constexpr std::size_t npos = std::string_view::npos;
constexpr std::string_view kCommentStart = "//";

bool IsBlank(int c) {
    return c == ' ' || c == '\t';
}

bool IsBlankOrLineEnd(int c) {
    return IsBlank(c) || c == '\n' || c == '\r';
}

std::string_view WithoutTrailingBlanks(std::string_view text) {
    while (!text.empty() && IsBlank(text.back())) text.remove_suffix(1);
    return text;
}

/// The position behind the line end that comes next, or the end of the text.
std::size_t EndOfLine(std::string_view text, std::size_t position) {
    const std::size_t lineFeed = text.find('\n', position);
    return lineFeed == npos ? text.size() : lineFeed + 1;
}

/// With the line's end; just a line end when it has no comment.
std::string_view TrailingComment(std::string_view line) {
    const std::size_t start = line.rfind(kCommentStart);
    return start == npos ? "\n" : line.substr(start);
}

void SkipRestOfLine(FILE* file) {
    for (int c = 0; c != '\n' && c != EOF;) c = std::getc(file);
}

}  // namespace

// Copies nothing and empties the target; copyfrom is what copies the characters.
CBuff& CBuff::operator=(const CBuff&) {
    setlen(0);
    return *this;
}

void CBuff::setlen(int n) {
    n = std::max(n, 0);
    // Compared with the average before this request is added to it: with an average of 800 a
    // request for 100 is below 200 and shrinks the storage, and the average becomes 712. A resize
    // drops the old characters.
    const bool resize = n > capacity_ || n < averageRequest_ / 4 || n == 0;
    averageRequest_ = static_cast<int>((7LL * averageRequest_ + n) / 8);
    if (!resize || n == capacity_) return;
    storage_ = n > 0 ? std::make_unique<char[]>(n) : nullptr;
    capacity_ = n;
}

void CBuff::copyfrom(const CBuff& other) {
    if (this == &other) return;
    setlen(other.len());
    std::copy_n(other.str(), other.len(), str());
}

FBuff::FBuff(std::string text) : storage_(std::make_shared<Storage>(std::move(text))), text_(storage_->text) {}

FBuff::FBuff(const FBuff& other)
    : storage_(other.storage_),
      text_(other.text_),
      position_(other.position_),
      indent_(other.indent_),
      skipComments_(other.skipComments_),
      skipWhitespace_(other.skipWhitespace_) {}

// Keeps its own indent and skip settings, unlike the copy constructor, and lets go of its comment
// source.
FBuff& FBuff::operator=(const FBuff& other) {
    storage_ = other.storage_;
    text_ = other.text_;
    position_ = other.position_;
    commentSource_ = nullptr;
    return *this;
}

void FBuff::unalloc() {
    storage_.reset();
    text_ = {};
    position_ = 0;
    FreeLastLine();
}

void FBuff::ShareText(const FBuff& other, std::size_t first, std::size_t length) {
    storage_ = other.storage_;
    text_ = other.text_.substr(first, length);
    position_ = text_.size();
}

void FBuff::LoadFile(const char* path) {
    if (auto text = ReadTextFile(path)) {
        ShareText(FBuff(std::move(*text)), 0, npos);
        position_ = 0;
    }
}

void FBuff::SaveFile(const char* path) const {
    ReplaceFile(path, text_);
}

// Writing

void FBuff::AppendIndented(std::size_t indent, std::string_view text) {
    // `text` may lie in the storage, so that must outlive its copying.
    std::shared_ptr<Storage> previous;
    // Other buffers may look into the same storage, or this one may see only part of it; either
    // way the text is copied to a storage of its own before it changes.
    const bool ownsAll = storage_.use_count() == 1 && storage_->text.size() == text_.size();
    if (!ownsAll) previous = std::exchange(storage_, std::make_shared<Storage>(std::string(text_)));

    if (!storage_->endLines.empty()) storage_->endLines.clear();
    storage_->text.append(text);
    // The indent goes in after the text, because text may view this very string, which an
    // insertion before the append would shift. text_.size() is still the old length here.
    if (indent > 0) storage_->text.insert(text_.size(), indent, ' ');
    text_ = storage_->text;
    position_ = text_.size();
}

void FBuff::Append(TextView text) {
    AppendIndented(indent_, text);
}

void FBuff::Append(const FBuff& other) {
    other.SkipComments(false);
    other.setPosn(other.getLen());
    // When it is, the shared storage forces the first append to copy, so the lines are read from
    // text that stays unchanged.
    const FBuff lines = other;  // it may be this buffer
    lines.setPosn(0);
    if (lines.text_.size() > text_.size()) {
        // Room for a large block at once, its indents and what closes it too, in place of many doublings.
        AppendIndented(0, "");
        // The empty append has made the storage this buffer's own, so moving its characters breaks
        // no other buffer's view.
        storage_->text.reserve(text_.size() + lines.text_.size() + lines.text_.size() / 4);
        text_ = storage_->text;
    }
    for (std::string_view line; !(line = lines.NextLine()).empty();) Append(line);
}

void FBuff::WriteLine(TextView text) {
    Append(text);
    if (!commentSource_) return;
    // Each written line uses up one line of the source, so both texts have to run in step for the
    // comments to land on their lines.
    AppendComment(0, TrailingComment(commentSource_->NextLine()));
    CarryCommentLines();
}

int FBuff::writeline(const char* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    const KTString text = ktFormatV(format, arguments);
    va_end(arguments);
    WriteLine(text);
    return text.Length();
}

void FBuff::CarryCommentLines() {
    for (std::string_view comment; !(comment = commentSource_->NextCommentLine()).empty();)
        AppendComment(indent_, comment);
}

/// A comment from the very end of a text has no line end, and would swallow what is written next.
void FBuff::AppendComment(std::size_t indent, std::string_view comment) {
    AppendIndented(indent, comment);
    FinishLine();
}

void FBuff::FinishLine() {
    if (!text_.empty() && !text_.ends_with('\n')) AppendIndented(0, "\n");
}

// Reading

char* FBuff::KeepAsLastLine(std::string_view line) const {
    // One more for the closing zero. The result lasts until the next line is kept, and line must
    // not view lineBuff_ itself, which setlen may free.
    lineBuff_.setlen(static_cast<int>(line.size()) + 1);
    *std::ranges::copy(line, lineBuff_.str()).out = '\0';
    return lineBuff_.str();
}

char* FBuff::getLastLine() const {
    return lineBuff_.str() ? lineBuff_.str() : KeepAsLastLine("");
}

std::string_view FBuff::NextLine() const {
    if (skipWhitespace_) DoSkipWhitespace();
    const std::size_t start = std::exchange(position_, EndOfLine(text_, position_));
    const std::string_view line = text_.substr(start, position_ - start);
    // The line is cut first, so the position then rests on the next text to read; SkipComments
    // does the same when it turns skipping on.
    if (skipComments_) SkipCommentLines();
    return line;
}

char* FBuff::gets() const {
    return alloced() ? KeepAsLastLine(NextLine()) : nullptr;
}

int FBuff::scanline(const char* format, ...) const {
    va_list arguments;
    va_start(arguments, format);
    const int stored = ktScanV(gets(), format, arguments);
    va_end(arguments);
    return stored;
}

/// Returns what it skipped.
std::string_view FBuff::SkipCommentLines() const {
    std::size_t next = position_;
    for (;; next = EndOfLine(text_, next)) {
        while (next < text_.size() && IsBlankOrLineEnd(text_[next])) ++next;
        if (!text_.substr(next).starts_with(kCommentStart)) break;
    }
    const std::size_t start = std::exchange(position_, next);
    return text_.substr(start, next - start);
}

/// From its slashes on. When the next line is no comment line: empty, and the position stays.
std::string_view FBuff::NextCommentLine() const {
    const std::size_t start = position_;
    DoSkipWhitespace();
    if (text_.substr(position_).starts_with(kCommentStart)) return NextLine();
    position_ = start;
    return {};
}

char* FBuff::getcl() const {
    if (skipWhitespace_) DoSkipWhitespace();
    const std::string_view skipped = SkipCommentLines();
    // Trailing blanks here are the indent of the text that follows, not part of the comment.
    return KeepAsLastLine(position_ < text_.size() ? WithoutTrailingBlanks(skipped) : skipped);
}

char* FBuff::getclB(bool trailing) {
    return KeepAsLastLine(trailing ? TrailingComment(NextLine()) : NextCommentLine());
}

char* FBuff::getnlc(int offset) {
    if (!alloced()) return KeepAsLastLine("\n");
    const std::size_t start = std::clamp<std::ptrdiff_t>(std::ptrdiff_t{offset} + getPosn(), 0, getLen());
    position_ = EndOfLine(text_, start);
    const std::string_view rest = text_.substr(start, position_ - start);
    // The rest of the line counts from its comment, or else from its line end; with neither, the
    // size makes the piece empty. getcl then adds the comment lines that follow.
    const std::size_t comment = std::min({rest.find(kCommentStart), rest.find('\n'), rest.size()});
    const std::string comments = std::string(rest.substr(comment)) + getcl();
    return KeepAsLastLine(WithoutTrailingBlanks(comments));
}

void FBuff::SkipComments(bool on) const {
    skipComments_ = on;
    if (on) SkipCommentLines();
}

void FBuff::DoSkipWhitespace() const {
    while (position_ < text_.size() && IsBlank(text_[position_])) ++position_;
}

int getcl(FILE* file) {
    int c = std::getc(file);
    while (c == '/' || IsBlankOrLineEnd(c)) {
        const int previous = std::exchange(c, std::getc(file));
        if (previous == '/' && c == '/') {
            SkipRestOfLine(file);
            c = std::getc(file);
        }
    }
    // The character goes back so that the next read gets it; for EOF ungetc does nothing.
    std::ungetc(c, file);
    return c;
}

int getnlc(FILE* file) {
    // A comment at the end of the current line is dropped here, while FBuff::getnlc returns it.
    SkipRestOfLine(file);
    return getcl(file);
}
