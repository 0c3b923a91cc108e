#pragma once

#include "common/text/ktstring.h"

#include <cstdio>
#include <memory>
#include <string>
#include <string_view>
#include <unordered_map>

/// A scratch buffer that follows the sizes asked of it. Copying one gives an empty one.
class CBuff {
public:
    CBuff() = default;
    CBuff(const CBuff&) {}
    CBuff& operator=(const CBuff&);

    /// Makes room for n bytes, or frees the storage for 0. The contents are lost when the storage changes.
    void setlen(int n);
    void copyfrom(const CBuff& other);
    /// Null without storage.
    char* str() const { return storage_.get(); }
    int len() const { return capacity_; }

private:
    std::unique_ptr<char[]> storage_;
    int capacity_ = 0;
    int averageRequest_ = 0;
};

/// A whole text in memory, read line by line from one position and written by appending.
///
/// The `char*` that reading returns is a copy that lives until the next read. Copies of a buffer, and blocks cut out
/// of it, share its text until one of them is written to.
class FBuff {
public:
    FBuff() = default;
    /// Holds the text, with the position at its start.
    explicit FBuff(std::string text);
    /// Takes the flags and the indent too, but no comment source.
    FBuff(const FBuff& other);
    /// Takes text and position, keeps its own flags and indent, and drops its comment source.
    FBuff& operator=(const FBuff& other);

    void unalloc();
    bool alloced() const { return storage_ != nullptr; }
    /// The whole text, without a terminating NUL; valid until the buffer is written to.
    std::string_view Text() const { return text_; }

    /// Reads the file as ReadTextFile does. On failure `error` has the reason and the buffer is as it was.
    void LoadFile(const char* path);
    /// Replaces the file whole or not at all; a failure is in `error`.
    void SaveFile(const char* path) const;

    // Writing. It leaves the position at the end.

    /// Appends the block indent and the text.
    void Append(TextView text);
    /// Appends each line of the other after the block indent. The other is left at its end, not skipping comments.
    void Append(const FBuff& other);
    /// Appends the text and then, only when there is a comment source, the trailing comment (or just a line end) of the
    /// source's next line and the comment lines after it.
    void WriteLine(TextView text);
    /// WriteLine with a format; returns the formatted length.
    int writeline(const char* format, ...) __attribute__((format(printf, 2, 3)));
    void setBlockIndent(int blanks) { indent_ = static_cast<unsigned char>(blanks); }
    /// An older version of the text, whose comments writing carries over; null for none.
    void setCommentSrc(FBuff* source) { commentSource_ = source; }

    // Reading

    /// The next line with its line end; empty at the end of the text, null when there is no text.
    char* gets() const;
    /// Like gets, but a view into the text: nothing is copied and getLastLine stays as it is.
    std::string_view NextLine() const;
    /// Reads the next line and parses it with ktScan.
    int scanline(const char* format, ...) const __attribute__((format(scanf, 2, 3)));
    /// Skips white space and comment lines and returns them.
    char* getcl() const;
    /// With `trailing`: reads a line and returns its last comment, or "\n". Without: reads and returns the next line
    /// only if it is a comment line, else returns "".
    char* getclB(bool trailing);
    /// Skips the rest of the line, looking from `offset` behind the position, and the comment lines after it; returns
    /// the comments.
    char* getnlc(int offset = 0);
    /// What the last read returned, for messages; never null.
    char* getLastLine() const;

    /// When on, reading a line also skips the white space and comment lines after it. Switching on skips at once.
    void SkipComments(bool on) const;
    bool SkipsComments() const { return skipComments_; }
    /// When on, reading first skips blanks and tabs.
    void SkipWhitespace(bool on) { skipWhitespace_ = on; }
    void DoSkipWhitespace() const;

    /// A position beyond the end is ignored.
    void setPosn(std::size_t position) const {
        if (position <= text_.size()) position_ = position;
    }
    unsigned getPosn() const { return static_cast<unsigned>(position_); }
    unsigned getLen() const { return static_cast<unsigned>(text_.size()); }

protected:
    /// From the first body line of a text block to its end line.
    using EndLines = std::unordered_map<const char*, const char*>;

    /// Those found so far in the buffer's text, by any buffer that shares it. There must be a text.
    static EndLines& KnownEndLines(const FBuff& buffer) { return buffer.storage_->endLines; }
    /// Makes a stretch of the other's text the text of this buffer, without copying it.
    void ShareText(const FBuff& other, std::size_t first, std::size_t length);
    /// Appends the comment lines that come next in the comment source.
    void CarryCommentLines();
    /// Appends a line end unless the last line has one.
    void FinishLine();
    char* KeepAsLastLine(std::string_view line) const;
    void FreeLastLine() { lineBuff_.setlen(0); }

private:
    struct Storage {
        explicit Storage(std::string text) : text(std::move(text)) {}

        std::string text;
        EndLines endLines;
    };

    void AppendIndented(std::size_t indent, std::string_view text);
    void AppendComment(std::size_t indent, std::string_view comment);
    std::string_view SkipCommentLines() const;
    std::string_view NextCommentLine() const;

    std::shared_ptr<Storage> storage_;
    std::string_view text_;  ///< all of the storage or a stretch of it
    mutable std::size_t position_ = 0;
    mutable CBuff lineBuff_;
    FBuff* commentSource_ = nullptr;
    unsigned char indent_ = 0;
    mutable bool skipComments_ = false;
    bool skipWhitespace_ = false;
};

/// Skips white space and "//" comments and returns the next character, which is left unread, or EOF.
int getcl(FILE* file);
/// Skips the rest of the line, then does getcl.
int getnlc(FILE* file);
