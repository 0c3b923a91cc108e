/*
 * Opens a top-level window around one chart canvas, keeps its menu bar in step with the current
 * widget and finds a place on the screen for new windows. Constructing and opening are separate
 * steps: until OpenWindow has made the canvas, inserting, removing and routing commands do
 * nothing. Construction enters the frame's address in a set and the destructor takes it out, so a
 * pointer can be tested without being dereferenced. Closing first stops the canvas from painting
 * and then leaves the deletion to the toolkit.
 */
#include "ui/charts/windows/vzframe.h"

#include <wx/app.h>
#include <wx/menu.h>
#include <wx/settings.h>
#include <wx/utils.h>

#include <algorithm>
#include <set>

#include "common/text/ktstring.h"
#include "ui/charts/engine/vzlibrary.h"
#include "ui/charts/engine/vzmenu.h"
#include "ui/toolkit/windowowner.h"
#include "ui/toolkit/wxtext.h"

namespace {

constexpr int kLastChartCommand = 11100;
constexpr int kGapOnTheRight = 3, kGapOnTheLeft = 4;

vzFrame* mostRecent = nullptr;

std::set<const wxWindow*>& LivingFrames() {
    // Made at the first call, so it exists however early the first frame is constructed.
    static std::set<const wxWindow*> frames;
    return frames;
}

/// Moves a new window's place towards the middle of the screen until no other window vanishes under it.
wxPoint ClearOfOtherWindows(wxPoint place, const wxSize& size, const wxWindow& parent) {
    constexpr int kTitleHeight = 30;
    const int step = parent.FromDIP(kTitleHeight);
    const auto vanishes = [&](wxWindow* other) {
        if (!other->IsShown() || wxTheApp->IsScheduledForDestruction(other)) return false;
        const wxPoint distance = other->GetPosition() - place;
        // A window counts as hidden only if both offsets are below the step: with a step of 30,
        // one at (10, 20) vanishes and one at (40, 0) does not.
        return std::max(std::abs(distance.x), std::abs(distance.y)) < step;
    };
    const wxSize room = wxGetDisplaySize() - size;
    // The direction is fixed once, so the search cannot go back and forth. On a 1920 by 1080
    // screen an 800 by 600 window has room 1120 by 480; from (1000, 100) it moves left and down.
    const wxPoint shift(place.x > room.x / 2 ? -step : step, place.y > room.y / 2 ? -step : step);
    while (std::ranges::any_of(wxTopLevelWindows, vanishes)) place += shift;
    // The inner max keeps the upper bound from falling below 0 for a window larger than the
    // screen, which std::clamp does not allow.
    return {std::clamp(place.x, 0, std::max(room.x, 0)), std::clamp(place.y, 0, std::max(room.y, 0))};
}

}  // namespace

// clang-format off
wxBEGIN_EVENT_TABLE(vzFrame, wxFrame)
    EVT_CLOSE(vzFrame::OnCloseWindow)
    EVT_MENU_RANGE(kvzCmPrint, kLastChartCommand, vzFrame::OnMenuCommand)
wxEND_EVENT_TABLE();
// clang-format on

vzFrame::vzFrame() {
    LivingFrames().insert(this);
}

// Delegating registers the frame. The qualified call shows that no override runs, since virtual
// calls in a constructor stop at this class.
vzFrame::vzFrame(wxWindow* parent, const char* title, int width, int height, bool suggestPosition) : vzFrame() {
    vzFrame::OpenWindow(parent, title, width, height, suggestPosition);
}

vzFrame::~vzFrame() {
    LivingFrames().erase(this);
    if (mostRecent == this) mostRecent = nullptr;
    if (!canvas_) return;
    // The bar came from a widget, and wxFrame deletes a bar that is still attached. It is detached
    // while the canvas and its owned widgets still exist.
    SetMenuBar(nullptr);
    // The member is null before the deletion starts, so a call that comes back to the frame
    // meanwhile finds no canvas.
    delete std::exchange(canvas_, nullptr);
}

bool vzFrame::ValidObject(const wxWindow* window) {
    return LivingFrames().contains(window);
}

vzFrame* vzFrame::MostRecent() {
    return mostRecent;
}

void vzFrame::OpenWindow(wxWindow* parent, const char* title, int width, int height, bool suggestPosition) {
    if (!vzIsInitialised()) return vzError("vzinitialise() not called", parent);
    // Set before the check below, so opening an open frame again still makes it the most recent
    // one.
    mostRecent = this;
    if (canvas_) return;

    const wxSize size(width > 0 ? width : vzp().winx, height > 0 ? height : vzp().winy);
    Create(parent, wxID_ANY, ToWx(TextView(title)),
           suggestPosition ? getSuggestedPosition(parent, size) : wxDefaultPosition, size, ktFrameStyle(parent));
    SetExtraStyle(GetExtraStyle() | wxWS_EX_BLOCK_EVENTS);  // else Escape would cancel the dialog that plots
    canvas_ = new vzCanvas(this, size.x, size.y);
    canvas_->SetMinSize(wxDefaultSize);
    Show();
}

void vzFrame::Insert(vzPlotraneW* widget, bool owned, int place) {
    // A refused widget leaves the menus as they are.
    if (canvas_ && canvas_->InsertWidget(widget, owned, place)) {
        widget->CreateMenus();
        ShowMenuBarOf(*canvas_->GetCurWidget());
    }
}

void vzFrame::Remove(vzPlotraneW* widget) {
    if (canvas_) canvas_->RemoveWidget(widget);
}

void vzFrame::ShowMenuBarOf(vzPlotraneW& widget) {
    widget.CreateMenus();
    if (GetMenuBar() != widget.GetMenuBar()) SetMenuBar(widget.GetMenuBar());
}

void vzFrame::setDoubleBuffering(bool on) {
    if (canvas_) canvas_->setDoubleBuffering(on);
}

void vzFrame::OnCloseWindow(wxCloseEvent&) {
    // Destroy only schedules a top-level window for deletion, so paint events can still arrive
    // after it.
    if (canvas_) canvas_->SetClosing();
    Destroy();
}

void vzFrame::OnMenuCommand(wxCommandEvent& event) {
    if (event.GetId() == kvzCmClose)
        CmVZClose();
    else if (canvas_)
        canvas_->RouteCommand(event.GetId());
}

wxPoint getSuggestedScreenPosition(const wxRect& parentRect, const wxSize& size) {
    const int screenWidth = wxSystemSettings::GetMetric(wxSYS_SCREEN_X);
    const int screenHeight = wxSystemSettings::GetMetric(wxSYS_SCREEN_Y);
    // Level with the parent's top, moved up if the bottom would leave the screen, and 0 for a
    // window taller than the screen.
    const int y = std::max(0, std::min(parentRect.y, screenHeight - size.y));

    const int right = parentRect.x + parentRect.width;
    if (right + kGapOnTheRight + size.x < screenWidth) return {right + kGapOnTheRight, y};
    if (const int x = parentRect.x - kGapOnTheLeft - size.x; x > 0) return {x, y};
    // Neither side has room, so compare how much of the parent each screen edge would hide. With a
    // screen 1920 wide, a parent from 300 to 1700 and a window of 800, the right gives 579 and the
    // left 500, so x is 0.
    const bool hidesLessOnTheLeft = right + size.x - screenWidth - 1 > size.x - parentRect.x;
    return {hidesLessOnTheLeft ? 0 : screenWidth - size.x, y};
}

wxPoint getSuggestedPosition(wxWindow* parent, const wxSize& size) {
    if (!parent) return wxDefaultPosition;
    return ClearOfOtherWindows(getSuggestedScreenPosition(parent->GetScreenRect(), size), size, *parent);
}

vzFrame* vzGetChildPlot(wxWindow* window) {
    if (!window) return nullptr;
    for (wxWindow* child : window->GetChildren()) {
        auto* frame = dynamic_cast<vzFrame*>(child);
        // A closed frame stays among the children until the toolkit deletes it, hence the check
        // for scheduled destruction.
        if (frame && frame->GetWidgetPart() && !wxTheApp->IsScheduledForDestruction(frame)) return frame;
    }
    return nullptr;
}

wxWindow* vzDecidePlotParent(wxWindow* window, bool useTop) {
    if (vzFrame* plot = vzGetChildPlot(window)) plot->Close(true);
    if (!useTop) return window;
    return wxTheApp ? wxTheApp->GetTopWindow() : nullptr;
}
