#pragma once

#include "common/files/fbuff.h"

#include <memory>
#include <optional>
#include <string>

/// The type and version of a text block. In a check, a negative minor accepts any.
struct TBlockSig {
    const char* type;
    int major;
    int minor;
};

/// One block of a state file, which may hold further blocks:
///
///     begin <type(major.minor)> "name"
///       body lines
///     end
///
/// To read: LoadBlock, CheckStartRead, the body with gets, scanline and nested LoadBlock, EndRead.
/// To write: StartWrite, the body with writeline (formats carry no line end) and Append of nested blocks, EndWrite.
class TextBlock : public FBuff {
public:
    TextBlock() = default;
    TextBlock(const TextBlock& other);
    TextBlock& operator=(const TextBlock& other);

    /// Cuts the next block out of the source, sharing its text. False when the next line is no header (that line is
    /// consumed), or when the block has no end (then `error` is set and the source is where it was).
    bool LoadBlock(FBuff& source);
    bool LoadBlock(const char* text);
    bool Loaded() const { return header_.major != -1 || header_.minor != -1; }

    const char* getType() const { return header_.type.c_str(); }
    /// Empty when the block has no name.
    const char* getName() const { return header_.name.c_str(); }
    int getMajorVer() const { return header_.major; }
    int getMinorVer() const { return header_.minor; }
    /// The first line with its line end, as the last line read.
    char* getHeader() const;

    /// Ignores case.
    bool IsType(const char* type) const;
    bool IsType(const TBlockSig& sig) const { return IsType(sig.type); }
    /// A negative minLo accepts any minor; a negative minHi stands for minLo.
    bool IsVersion(int major, int minLo, int minHi = -1) const;
    bool IsVersion(const TBlockSig& sig) const { return IsVersion(sig.major, sig.minor); }
    bool VersionAtLeast(int major, int minor) const;
    bool VersionAtLeast(const TBlockSig& sig) const { return VersionAtLeast(sig.major, sig.minor); }
    bool IsBeforeVersion(int major, int minor) const { return !VersionAtLeast(major, minor); }
    bool IsBeforeVersion(const TBlockSig& sig) const { return !VersionAtLeast(sig); }
    bool IsAfterVersion(int major, int minor) const { return VersionAtLeast(major, minor + 1); }
    bool IsAfterVersion(const TBlockSig& sig) const { return IsAfterVersion(sig.major, sig.minor); }

    /// Checks the type, and with checkVersion the version, and goes to the first data line, skipping comments from
    /// then on. A mismatch is reported with SyntaxErr.
    bool CheckStartRead(const TBlockSig& sig, bool checkVersion = true);
    /// The same for a class that reads its own version and the older ones of that major, down to `oldestMinor`.
    /// Any other is reported as "Unsupported version in block beginning".
    bool CheckStartReadUpTo(const TBlockSig& current, int oldestMinor = 0);
    /// Makes that report, and answers false.
    bool RefuseVersion(const TBlockSig& current) const;
    /// Like CheckStartRead, but a mismatch goes into `error`.
    void StartRead(const TBlockSig& sig, bool checkVersion = true);
    /// These record a mismatch in `error`, unless that is already set.
    void eCheckType(const char* type) const;
    void eCheckVersion(int major, int minLo, int minHi = -1) const;
    void eCheckSig(const TBlockSig& sig) const;

    void GotoBody() const { setPosn(bodyPosn_); }
    /// True when the position has reached the end line.
    bool EOB() const { return getPosn() >= bodyEndPosn_ || getPosn() >= getLen(); }
    int getNBodyLines() const;
    void EndRead() { FreeLastLine(); }

    /// Begins a new text, which takes over the comments of the block's previous text, or else of the template.
    void StartWrite(const TBlockSig& sig, const char* name = nullptr, const char* templateText = nullptr);
    void setHeader(const TBlockSig& sig, const char* name = nullptr);
    void setName(const char* name);
    void setType(const char* type);
    void EndWrite();
    /// Writes the end line but keeps the comment source.
    void AppendEnd();

    /// The header line; valid until the next call.
    static char* MakeTBlockHeader(const TBlockSig& sig, const char* name = nullptr);

private:
    struct Header {
        std::string type;
        std::string name;
        int major = -1;
        int minor = -1;
    };

    static std::optional<std::size_t> FindEndLine(const FBuff& source);
    void ParseHeader(std::string_view line);
    bool CheckLoaded() const;
    void GotoFirstDataLine() const;

    Header header_;
    std::size_t bodyPosn_ = 0;
    std::size_t bodyEndPosn_ = 0;
    std::unique_ptr<FBuff> oldCopy_;  ///< while writing: the previous text, as the comment source
};

inline char* MakeTBlockHeader(const TBlockSig& sig, const char* name = nullptr) {
    return TextBlock::MakeTBlockHeader(sig, name);
}
