#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>

/// Writes an AVI file with one stream of uncompressed 32-bit frames. After every frame the file is playable as it is.
class AviWriter {
public:
    static constexpr int kBytesPerPixel = 4;
    /// Many players read the format's 32-bit sizes as signed.
    static constexpr std::uint64_t kLargestFile = 0x7fffffff;

    AviWriter(int width, int height, int frameRate, std::uint64_t largestFile = kLargestFile)
        : width_(width), height_(height), frameRate_(frameRate), largestFile_(largestFile) {}
    /// Adds the index, if there is room for it.
    ~AviWriter();
    AviWriter(const AviWriter&) = delete;
    AviWriter& operator=(const AviWriter&) = delete;

    /// These two leave the reason for a failure in errno.
    bool Open(const char* path);
    /// Rows from the bottom, each pixel as blue, green, red and a spare byte.
    bool AddFrame(std::span<const std::uint8_t> pixels);

    bool HasRoomForFrame() const;

private:
    std::uint64_t FrameBytes() const { return std::uint64_t{kBytesPerPixel} * width_ * height_; }
    /// Where the chunk of a frame begins, or the index after so many frames.
    std::uint64_t OffsetOf(std::uint32_t frame) const;
    std::string Header(bool withIndex) const;
    std::string Index() const;
    bool WriteAt(std::uint64_t offset, std::string_view bytes) const;
    void CutBehindLastFrame() const;

    int width_;
    int height_;
    int frameRate_;
    std::uint64_t largestFile_;
    std::uint32_t frames_ = 0;
    int file_ = -1;
};
