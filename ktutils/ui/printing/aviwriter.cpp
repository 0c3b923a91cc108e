#include "ui/printing/aviwriter.h"

#include <fcntl.h>
#include <unistd.h>

#include <cerrno>
#include <initializer_list>

using namespace std::string_literals;

namespace {

constexpr std::uint64_t kChunkHeadBytes = 8;
constexpr std::uint64_t kIndexEntryBytes = 16;
/// All that stands before the first frame.
constexpr std::uint64_t kHeaderBytes = 248;

constexpr std::uint64_t kHasIndex = 0x10;
constexpr std::uint64_t kKeyFrame = 0x10;
constexpr std::uint64_t kDefaultQuality = 0xffffffff;
constexpr char kFrameTag[] = "00db";

/// Numbers of so many bytes each, lowest byte first.
std::string Numbers(int bytesEach, std::initializer_list<std::uint64_t> values) {
    std::string bytes;
    for (const std::uint64_t value : values)
        for (int i = 0; i < bytesEach; ++i) bytes += static_cast<char>(value >> 8 * i);
    return bytes;
}

std::string Shorts(std::initializer_list<std::uint64_t> values) {
    return Numbers(2, values);
}

std::string Longs(std::initializer_list<std::uint64_t> values) {
    return Numbers(4, values);
}

std::string Chunk(const char* tag, const std::string& content) {
    return tag + Longs({content.size()}) + content;
}

}  // namespace

AviWriter::~AviWriter() {
    if (file_ < 0) return;
    if (WriteAt(OffsetOf(frames_), Index()))
        WriteAt(0, Header(true));
    else
        CutBehindLastFrame();
    close(file_);
}

bool AviWriter::Open(const char* path) {
    file_ = open(path, O_WRONLY | O_CREAT | O_TRUNC | O_CLOEXEC, 0666);
    return file_ >= 0 && WriteAt(0, Header(false));
}

bool AviWriter::HasRoomForFrame() const {
    return OffsetOf(frames_ + 1) + kChunkHeadBytes + (frames_ + 1) * kIndexEntryBytes <= largestFile_;
}

bool AviWriter::AddFrame(std::span<const std::uint8_t> pixels) {
    const std::uint64_t offset = OffsetOf(frames_);
    if (!WriteAt(offset, kFrameTag + Longs({pixels.size()})) ||
        !WriteAt(offset + kChunkHeadBytes, {reinterpret_cast<const char*>(pixels.data()), pixels.size()})) {
        CutBehindLastFrame();
        return false;
    }
    ++frames_;
    return WriteAt(0, Header(false));
}

std::uint64_t AviWriter::OffsetOf(std::uint32_t frame) const {
    return kHeaderBytes + frame * (kChunkHeadBytes + FrameBytes());
}

std::string AviWriter::Header(bool withIndex) const {
    const std::uint64_t width = width_, height = height_, rate = frameRate_;
    const std::uint64_t microsecondsPerFrame = 1'000'000 / rate;
    const std::uint64_t bytesPerSecond = std::min(FrameBytes() * rate, kLargestFile);

    const std::string fileHeader = Longs({microsecondsPerFrame, bytesPerSecond, 0, withIndex ? kHasIndex : 0, frames_,
                                          0, /*streams*/ 1, FrameBytes(), width, height, 0, 0, 0, 0});
    const std::string streamHeader =
        "vidsDIB " + Longs({0, 0, 0, /*scale*/ 1, rate, /*start*/ 0, frames_, FrameBytes(), kDefaultQuality, 0}) +
        Shorts({0, 0, width, height});
    const std::string bitmapHeader = Longs({/*its own size*/ 40, width, height}) +
                                     Shorts({/*planes*/ 1, 8 * kBytesPerPixel}) +
                                     Longs({/*no compression*/ 0, FrameBytes(), 0, 0, 0, 0});
    const std::string stream = Chunk("LIST", "strl" + Chunk("strh", streamHeader) + Chunk("strf", bitmapHeader) +
                                                 Chunk("strn", "kt video stream\0"s));

    const std::uint64_t end = OffsetOf(frames_);
    const std::uint64_t fileBytes = withIndex ? end + kChunkHeadBytes + frames_ * kIndexEntryBytes : end;
    return "RIFF" + Longs({fileBytes - kChunkHeadBytes}) + "AVI " +
           Chunk("LIST", "hdrl" + Chunk("avih", fileHeader) + stream) + "LIST" + Longs({4 + end - kHeaderBytes}) +
           "movi";
}

/// Its offsets count from the word "movi".
std::string AviWriter::Index() const {
    std::string entries;
    for (std::uint32_t frame = 0; frame < frames_; ++frame)
        entries += kFrameTag + Longs({kKeyFrame, 4 + OffsetOf(frame) - kHeaderBytes, FrameBytes()});
    return Chunk("idx1", entries);
}

bool AviWriter::WriteAt(std::uint64_t offset, std::string_view bytes) const {
    while (!bytes.empty()) {
        const ssize_t written = pwrite(file_, bytes.data(), bytes.size(), static_cast<off_t>(offset));
        if (written < 0 && errno == EINTR) continue;
        if (written <= 0) return false;
        bytes.remove_prefix(written);
        offset += written;
    }
    return true;
}

/// Should this fail too, the header still says where the frames end.
void AviWriter::CutBehindLastFrame() const {
    const int reason = errno;
    [[maybe_unused]] const int result = ftruncate(file_, static_cast<off_t>(OffsetOf(frames_)));
    errno = reason;
}
