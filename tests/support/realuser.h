#pragma once

// A user at the display. The steps run on a thread of their own and reach the program only through the X server, so
// they read straight on through menus and modal dialogs. They touch windows only inside Look and Await.

#include <gtest/gtest.h>
#include <wx/evtloop.h>
#include <wx/timer.h>
#include <wx/window.h>

#include <atomic>
#include <chrono>
#include <deque>
#include <future>
#include <mutex>
#include <string>
#include <thread>

class RealUser : private wxTimer {
public:
    /// Runs the program's event loop until the steps are done. A step that throws fails the test.
    void Perform(const std::function<void()>& steps) {
        wxEventLoop loop;
        loop_ = &loop;
        done_ = false;
        Start(kPollMs);
        const std::jthread thread([&] {
            try {
                steps();
            } catch (const std::exception& failure) {
                // Nothing can unwind the dialogs and menus that are open on the other thread.
                ADD_FAILURE() << failure.what();
                if (const char* folder = std::getenv("KT_SCREENSHOTS"))
                    std::ignore = std::system(("import -window root '" + std::string(folder) + "/stuck.png'").c_str());
                std::fflush(nullptr);
                std::_Exit(EXIT_FAILURE);
            }
            done_ = true;
        });
        loop.Run();
        Stop();
    }

    /// Runs `look` on the program's thread.
    template <class Function>
    auto Look(Function look) {
        std::packaged_task<decltype(look())()> task(look);
        auto answer = task.get_future();
        {
            const std::lock_guard lock(mutex_);
            looks_.emplace_back(std::move(task));
        }
        return answer.get();
    }

    /// Looks until the answer is true, or not null.
    template <class Function>
    auto Await(const std::string& what, Function look) {
        const auto deadline = std::chrono::steady_clock::now() + std::chrono::seconds(90);
        while (std::chrono::steady_clock::now() < deadline)
            if (auto answer = Look(look)) return answer;
        throw std::runtime_error("waited in vain for " + what);
    }

    /// The window manager places a new window in several steps: looks until the answer stays the same.
    template <class Function>
    void AwaitRest(Function look) {
        auto answer = Look(look);
        for (bool moved = true; moved;) {
            std::this_thread::sleep_for(std::chrono::milliseconds(kRestMs));
            const auto before = std::exchange(answer, Look(look));
            moved = answer != before;
        }
    }

    // Points are on the screen; keys have the names that the X server gives them, such as "ctrl+z Return".

    void MoveTo(const wxPoint& point) { Send("mousemove " + std::to_string(point.x) + " " + std::to_string(point.y)); }
    void Click(const wxPoint& point, const std::string& button = "1") {
        MoveTo(point);
        Send("click " + button);
    }
    void RightClick(const wxPoint& point) { Click(point, "3"); }
    void Click(const wxWindow& control) {
        Click(Look([&] { return CentreOf(control.GetScreenRect()); }));
    }
    void Press(const std::string& keys) { Send("key " + keys); }
    void Type(const std::string& text) { Send("type -- '" + text + "'"); }

    static wxPoint CentreOf(const wxRect& rect) { return rect.GetPosition() + rect.GetSize() / 2; }

private:
    static constexpr int kPollMs = 10;
    static constexpr int kRestMs = 100;

    void Send(const std::string& command) {
        if (std::system(("xdotool " + command).c_str()) != 0) throw std::runtime_error("failed: xdotool " + command);
        Look([] {});
    }

    void Notify() override {
        if (done_) return loop_->ScheduleExit();
        std::unique_lock lock(mutex_);
        if (looks_.empty()) return;
        std::packaged_task<void()> look = std::move(looks_.front());
        looks_.pop_front();
        lock.unlock();
        look();
    }

    wxEventLoopBase* loop_ = nullptr;
    std::atomic<bool> done_ = false;
    std::mutex mutex_;
    std::deque<std::packaged_task<void()>> looks_;
};
