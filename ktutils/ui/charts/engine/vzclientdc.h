#pragma once

#include <memory>

class vzPlotraneW;
class wxBitmap;
class wxDC;
class wxMemoryDC;

/// What a canvas that keeps a picture of its widgets offers them. Such a canvas derives from this too.
class vzPictureOwner {
public:
    /// With everything in it that the widgets have recorded so far.
    virtual wxBitmap& GetPicture() = 0;

protected:
    ~vzPictureOwner() = default;
};

/// What is drawn into a widget during this object's life shows when it ends.
class vzClientDC {
public:
    /// A widget on no canvas is reported. With `share`, an enclosing object's toolkit context is used.
    explicit vzClientDC(vzPlotraneW* widget, bool share = true);
    vzClientDC(const vzClientDC&) = delete;
    vzClientDC& operator=(const vzClientDC&) = delete;
    ~vzClientDC();

    bool IsOK() const { return widget_ != nullptr; }
    /// Draws in widget units into the canvas's picture, unrecorded; null unless IsOK.
    wxDC* GetWXDC();

private:
    vzPlotraneW* widget_ = nullptr;
    vzClientDC* enclosing_ = nullptr;
    bool shared_ = false;
    std::unique_ptr<wxMemoryDC> dc_;
};
