/*
 * Checks the settings of a recording, then turns each picture into the padded, bottom-up layout of
 * a frame and passes it to an AviWriter. Initialise must succeed first: it sets the file, the
 * picture size and the one buffer that the frames reuse. A set `file_` marks an open recording, so
 * a frame that fails ends it, and later ones are refused without a message.
 */
#include "ui/printing/videocapture.h"

#include <wx/bitmap.h>
#include <wx/image.h>

#include <cerrno>
#include <cstring>

#include "common/errors/kterror.h"
#include "common/text/ktstring.h"
#include "ui/printing/aviwriter.h"

namespace {

constexpr int kDibCode = 'D' | 'I' << 8 | 'B' << 16 | ' ' << 24;
constexpr int kLongestSide = 16384;
constexpr char kFramesKept[] = "The frames recorded so far are kept.";

// Rounds up to a multiple of 4: 637 becomes 640, and 640 stays.
int PaddedWidth(int width) {
    return (width + 3) / 4 * 4;
}

int PaddedHeight(int height) {
    return height + height % 2;
}

}  // namespace

KtVideoCapture::KtVideoCapture() = default;
KtVideoCapture::~KtVideoCapture() = default;

bool KtVideoCapture::Initialise(const KTString& fileName, int width, int height, int frameRate, int codec) {
    Release();

    // These come first, so that a recording that cannot begin leaves an existing file alone.
    if (width <= 0 || height <= 0 || width > kLongestSide || height > kLongestSide || frameRate <= 0) {
        error.set("a video stream could not be created.");
        return false;
    }
    if (codec != kUncompressed && codec != kDibCode) {
        error.set(
            "the chosen compression method could not be used.\n"
            "Check if the specified codec is available on your system.");
        return false;
    }

    // Stays local until it is open, so that a failed Open leaves no recording behind.
    auto file = std::make_unique<AviWriter>(PaddedWidth(width), PaddedHeight(height), frameRate);
    const char* path = fileName;
    if (!file->Open(path)) {
        error.set("the file %s could not be opened.", path);
        return false;
    }
    file_ = std::move(file);
    width_ = width;
    height_ = height;
    // The zeros last: CopyToBuffer never writes the padding or the fourth byte of a pixel.
    buffer_.assign(std::size_t{AviWriter::kBytesPerPixel} * PaddedWidth(width) * PaddedHeight(height), 0);
    return true;
}

bool KtVideoCapture::AddNextFrame(const wxBitmap& frame) {
    // An invalid bitmap becomes an invalid image, for which the other overload sets the error and
    // closes the recording.
    return IsOpen() && AddNextFrame(frame.IsOk() ? frame.ConvertToImage() : wxImage());
}

bool KtVideoCapture::AddNextFrame(const wxImage& frame) {
    if (!IsOpen()) return false;

    if (!frame.IsOk() || frame.GetSize() != wxSize(width_, height_)) {
        error.set(
            "video capture failed.\nMake sure that the chosen codec is available on your system.\n"
            "The window must keep its size while it is recorded.");
    } else if (!file_->HasRoomForFrame()) {
        error.set("video capture failed.\nThe file has reached the 2 GB that its format allows. %s", kFramesKept);
    } else {
        CopyToBuffer(frame);
        if (file_->AddFrame(buffer_)) return true;
        error.set("video capture failed.\n%s. %s", std::strerror(errno), kFramesKept);
    }
    Release();
    return false;
}

void KtVideoCapture::CopyToBuffer(const wxImage& frame) {
    const std::size_t rowBytes = std::size_t{AviWriter::kBytesPerPixel} * PaddedWidth(width_);
    const unsigned char* rgb = frame.GetData();
    for (int row = 0; row < height_; ++row) {
        // Row 0 goes last. With a height of 479, padded to 480, it lands in buffer row 479 and row
        // 478 in buffer row 1; buffer row 0 stays zero.
        std::uint8_t* pixel = &buffer_[(PaddedHeight(height_) - 1 - row) * rowBytes];
        for (int x = 0; x < width_; ++x, rgb += 3, pixel += AviWriter::kBytesPerPixel) {
            pixel[0] = rgb[2];
            pixel[1] = rgb[1];
            pixel[2] = rgb[0];
        }
    }
}

void KtVideoCapture::Release() {
    file_.reset();
    // Unlike clear(), this gives the memory back.
    buffer_ = std::vector<std::uint8_t>();
}
