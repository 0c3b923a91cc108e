#pragma once

#include <cstdint>
#include <memory>
#include <vector>

class AviWriter;
class KTString;
class wxBitmap;
class wxImage;

/// Records pictures as the frames of an AVI file. A failure is in `error` and closes the recording; the frames written
/// before it stay playable.
class KtVideoCapture {
public:
    static constexpr int kUncompressed = -1;

    KtVideoCapture();
    ~KtVideoCapture();
    KtVideoCapture(const KtVideoCapture&) = delete;
    KtVideoCapture& operator=(const KtVideoCapture&) = delete;

    /// `codec` is a four-character code, the first character in the lowest byte. There are no compressors: only
    /// kUncompressed and its code "DIB " succeed.
    bool Initialise(const KTString& fileName, int width, int height, int frameRate, int codec);
    /// The frame must have the size given to Initialise. False without a message when nothing is being recorded.
    bool AddNextFrame(const wxImage& frame);
    bool AddNextFrame(const wxBitmap& frame);
    /// Completes the file. May be called at any time.
    void Release();

    bool IsOpen() const { return file_ != nullptr; }

private:
    void CopyToBuffer(const wxImage& frame);

    std::unique_ptr<AviWriter> file_;
    int width_ = 0;
    int height_ = 0;
    std::vector<std::uint8_t> buffer_;  ///< one padded frame: rows from the bottom, pixels as blue, green, red, 0
};
