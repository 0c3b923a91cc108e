#pragma once

// The two signals at the right end of the main tool bar.

#include <wx/bmpbndl.h>
#include <wx/control.h>

#include <array>

#include "common/containers/points.h"
#include "common/process/ktrun.h"

/// The gear that turns while a calculation runs.
class ktRunGadget {
public:
    /// The gear is drawn at the left and top of `bitmapRect`.
    void Init(wxWindow* window, const RectT<int>& background, const RectT<int>& bitmapRect, bool withBitmaps);

    /// Also clears the application's warnings.
    void Start();
    void Stop();
    bool IsRunning() const { return running_; }
    void Percent(int percent);
    int getPercent() const { return percent_; }
    /// Turns the gear by one frame.
    void Click();
    /// Turns it by a hundred.
    void Spin();

    /// Has the window painted again.
    void DoPaint(bool withBackground);
    void DoPaint(wxDC* dc, bool withBackground);

private:
    static constexpr int kRestFrame = 0;
    static constexpr int kFrameCount = 4;

    wxWindow* window_ = nullptr;
    RectT<int> background_{};
    RectT<int> bitmapRect_{};
    std::array<wxBitmapBundle, kFrameCount> frames_;
    int frame_ = kRestFrame;
    int percent_ = 100;
    bool running_ = false;
};

/// Shows the gear and stops the calculation at a click. Runs are counted only while one of these exists.
class ktRunCtrl : public wxControl, private RunDisplay {
public:
    ktRunCtrl(wxWindow* parent, int id, const wxPoint& pos = wxDefaultPosition, const wxSize& size = wxDefaultSize,
              long style = 0);
    ~ktRunCtrl() override;

    ktRunGadget& GetRunGadget() { return gadget_; }
    void Start() { gadget_.Start(); }
    void Stop() { gadget_.Stop(); }
    void Percent(int percent) { gadget_.Percent(percent); }
    void Click() { gadget_.Click(); }
    void Spin() { gadget_.Spin(); }

    bool AcceptsFocus() const override { return false; }
    void OnPaint(wxPaintEvent& event);
    void OnLeftClick(wxMouseEvent& event);

private:
    void OnRunStarted() override;
    void OnRunEnded(bool wasLong) override;
    void OnRunTick() override { Click(); }
    void OnRunProgress(int percent) override;

    ktRunGadget gadget_;
};

/// Lit while there are warnings that the user has not looked at; a click brings them to the front.
class ktWarnSignal : public wxControl {
public:
    ktWarnSignal(wxWindow* parent, int id, const wxPoint& pos = wxDefaultPosition, const wxSize& size = wxDefaultSize,
                 long style = 0);

    void ShowWarnSignal() { Light(true); }
    void HideWarnSignal() { Light(false); }
    bool IsLit() const { return lit_; }

    /// Has the window painted again.
    void DoPaint() { Refresh(); }

    bool AcceptsFocus() const override { return false; }
    void OnPaint(wxPaintEvent& event);
    void OnLeftClick(wxMouseEvent& event);

private:
    void Light(bool lit);

    bool lit_ = false;
    wxBitmapBundle litPicture_;
    wxBitmapBundle darkPicture_;
};
